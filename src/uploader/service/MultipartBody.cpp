#include "uploader/service/MultipartBody.h"

#include <cstdio>
#include <random>

#include "platform/text/Unicode.h"

std::string MakeMultipartBoundary() {
  std::random_device random;
  auto part = [&] { return random() & 0xFFFF; };
  char digits[13];
  std::snprintf(digits, sizeof(digits), "%04X%04X%04X", part(), part(), part());
  return std::string(27, '-') + digits;
}

namespace {

// A name can't end its own line, nor its quotation marks.
std::string EscapeFileName(const std::u16string& file) {
  std::string escaped;
  for (char c : platform::Utf8(file))
    if (c == '"')
      escaped += "%22";
    else if (c == '\r')
      escaped += "%0D";
    else if (c == '\n')
      escaped += "%0A";
    else
      escaped += c;
  return escaped;
}

}  // namespace

std::string BuildMultipartHead(const std::string& boundary, const std::u16string& message,
                               const std::u16string& file) {
  const std::string start = "--" + boundary + "\r\nContent-disposition: form-data; name=";
  std::string head;
  if (!message.empty()) head = start + "\"message\"\r\n\r\n" + platform::Utf8(message) + "\r\n";
  return head + start + "\"source\"; filename=\"" + EscapeFileName(file) +
         "\"\r\nContent-type: image/jpeg\r\n\r\n";
}

std::string BuildMultipartTail(const std::string& boundary) { return "\r\n--" + boundary + "--\r\n"; }
