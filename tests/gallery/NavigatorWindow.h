// A view of a photo with its navigators: beside it, without a picture, and in a window of its own.
#pragma once

#include <string>

namespace platform {
class MemoryDesktop;
}

// On the screen until it is closed; with a desktop in memory it becomes a picture. Answers what the program
// ends with.
int ShowNavigator(platform::MemoryDesktop* memory, const std::string& file);
