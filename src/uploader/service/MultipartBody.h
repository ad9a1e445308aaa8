// The body that carries a photo: a head, the file, a tail.
#pragma once

#include <string>

// A new one that no text can hold by chance.
std::string MakeMultipartBoundary();

// `message` is left out when it is empty. The file goes out under its full path.
std::string BuildMultipartHead(const std::string& boundary, const std::u16string& message,
                               const std::u16string& file);
std::string BuildMultipartTail(const std::string& boundary);
