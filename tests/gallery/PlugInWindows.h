// What the plug-in manager shows, with a few modules to look at.
#pragma once

#include <string>

namespace platform {
class MemoryDesktop;
}

// On the screen one after the other: modules being loaded, the manager's pages, one that crashes. With a
// desktop in memory each becomes a picture in the folder. Answers what the program ends with.
int ShowPlugInWindows(platform::MemoryDesktop* memory, const std::string& folder);
