// Descriptions that nobody wrote.
#pragma once

#include <string_view>

// Whether the text is one that cameras put into each photo by themselves, be it nothing but spaces. Programs
// hand such texts on as captions.
bool IsCameraText(std::string_view text);
