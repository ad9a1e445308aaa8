/*
 * Turns paths into file addresses and back, and tells addresses from paths. SchemeOf decides for
 * the others: they read its lowercase result, where empty means the text is no address. ToAddress
 * escapes a path byte by byte and FileOfAddress undoes that, so the two must keep to the same
 * rules.
 */
#include "platform/web/Addresses.h"

#include <algorithm>
#include <charconv>

#include "platform/files/Paths.h"
#include "platform/text/Unicode.h"

namespace platform {

namespace {

constexpr std::string_view kFile = "file://";

bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

std::string SchemeOf(std::string_view text) {
  size_t length = text.find(':');
  // One letter before the colon is a drive: "C:\a" gives length 1 and stays a path.
  if (length == text.npos || length < 2 || !IsLetter(text[0])) return {};
  std::string scheme(text.substr(0, length));
  for (char& c : scheme) {
    if (!IsLetter(c) && !IsDigit(c) && c != '+' && c != '-' && c != '.') return {};
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 32);
  }
  return scheme;
}

}  // namespace

bool IsAddress(std::string_view text) { return !SchemeOf(text).empty(); }

bool IsWebAddress(std::string_view text) {
  std::string scheme = SchemeOf(text);
  return scheme == "http" || scheme == "https";
}

std::string ToAddress(std::string_view text) {
  if (IsAddress(text)) return std::string(text);
  // Without a "?" find gives npos; min makes that the size, so the last substr is empty instead of
  // throwing.
  size_t end = std::min(text.find('?'), text.size());
  std::string path = LocalPath(Utf16(text.substr(0, end)));
  if (path.empty()) return {};
  std::string address(kFile);
  for (char c : path) {
    if (IsLetter(c) || IsDigit(c) || std::string_view("/-._~").find(c) != std::string_view::npos) {
      address += c;
    } else {
      constexpr char kDigits[] = "0123456789ABCDEF";
      // A negative char would index before the table. A space, 0x20, becomes "%20".
      auto byte = static_cast<unsigned char>(c);
      address += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
    }
  }
  return address.append(text.substr(end));
}

std::string FileOfAddress(std::string_view address) {
  if (SchemeOf(address) != "file" || !address.substr(5).starts_with("///")) return {};
  address = address.substr(kFile.size());
  address = address.substr(0, address.find_first_of("?#"));
  std::string path;
  for (size_t i = 0; i < address.size(); ++i) {
    int byte = 0;
    const char* digits = address.data() + i + 1;
    // A "%" without two hex digits after it stays as it is.
    if (address[i] == '%' && i + 2 < address.size() &&
        std::from_chars(digits, digits + 2, byte, 16).ptr == digits + 2) {
      path += static_cast<char>(byte);
      i += 2;
    } else {
      path += address[i];
    }
  }
  return path;
}

}  // namespace platform
