#include "uploader/service/QueryString.h"

#include "platform/text/Unicode.h"

namespace {

void AppendEscaped(std::u16string& out, char byte) {
  constexpr char16_t kDigits[] = u"0123456789abcdef";
  auto value = static_cast<unsigned char>(byte);
  out += {u'%', kDigits[value >> 4], kDigits[value & 15]};
}

}  // namespace

std::u16string BuildQueryString(const RequestParameters& parameters) {
  std::u16string query;
  for (const auto& [key, value] : parameters) {
    if (!query.empty()) query += u'&';
    query += key + u'=' + EscapeQueryValue(value);
  }
  return query;
}

std::u16string EscapeQueryValue(const std::u16string& value) {
  constexpr std::string_view kEscaped = " \"#$&+,;<=>?@[\\]^`{|}~";
  std::u16string escaped;
  for (char c : platform::Utf8(value))
    if (c == '%')
      escaped += u"%25";
    else if (c == '\r')
      escaped += u"%0D";
    else if (c == '\n')
      escaped += u"%0A";
    else if (c < 0x20 || c > 0x7E || kEscaped.find(c) != kEscaped.npos)
      AppendEscaped(escaped, c);
    else
      escaped += static_cast<char16_t>(c);
  return escaped;
}

std::u16string EscapePathPart(const std::u16string& part) {
  std::u16string escaped;
  for (char c : platform::Utf8(part)) {
    bool isPlain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
                   std::string_view("-._~").find(c) != std::string_view::npos;
    if (isPlain)
      escaped += static_cast<char16_t>(c);
    else
      AppendEscaped(escaped, c);
  }
  return escaped;
}
