// A screen that nobody sees, there from the first test on, and somebody who uses it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/Types.h"

namespace tests {

// Runs the windows until it is so. False when that takes too long.
bool WaitUntil(const std::function<bool()>& isSo);

// Has xdotool do something, such as {"key", "Escape"}.
void Use(std::vector<std::string> orders);
// The same, while the windows stand still.
void UseAtOnce(std::vector<std::string> orders);
// On the middle of a window, or on a place in its client area.
void Click(HWND window);
void Click(HWND window, POINT place);

// What lies on the screen there, as 0xRRGGBB.
uint32_t ScreenPixel(POINT place);
// The same for a row of them.
std::vector<uint32_t> ScreenRow(POINT start, int width);

}  // namespace tests
