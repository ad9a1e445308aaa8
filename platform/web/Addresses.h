// Addresses of pages and files, as browsers and the shell take them.
#pragma once

#include <string>
#include <string_view>

namespace platform {

// Whether the text begins with "http:", "file:" or the like; "C:" is a drive.
bool IsAddress(std::string_view text);
// Only these may leave for another program when a page chose them.
bool IsWebAddress(std::string_view text);

// A file's address from its path, in either form; what follows a "?" stays as it is. An address is its own.
std::string ToAddress(std::string_view addressOrPath);
// Empty when the address is none of a file.
std::string FileOfAddress(std::string_view address);

}  // namespace platform
