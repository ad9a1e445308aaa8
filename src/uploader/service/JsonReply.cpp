#include "uploader/service/JsonReply.h"

#include <json/reader.h>

#include <charconv>
#include <memory>

#include "platform/text/Unicode.h"

namespace {

// The code unit of "\uXXXX" at this place; 0 for anything else.
unsigned ReadUnit(const std::string& text, size_t at) {
  unsigned unit = 0;
  if (text.compare(at, 2, "\\u") != 0 || text.size() - at < 6) return 0;
  const char* digits = text.data() + at + 2;
  return std::from_chars(digits, digits + 4, unit, 16).ptr == digits + 4 ? unit : 0;
}

// Services cut a long name in the middle of an emoji. What is left of one would make all of the reply
// unreadable.
void ReplaceHalfPairs(std::string& text) {
  for (size_t at = text.find('\\'); at != text.npos; at = text.find('\\', at)) {
    unsigned unit = ReadUnit(text, at);
    bool isHigh = (unit & 0xFC00) == 0xD800, isLow = (unit & 0xFC00) == 0xDC00;
    if (isHigh && (ReadUnit(text, at + 6) & 0xFC00) == 0xDC00)
      at += 12;
    else if (isHigh || isLow)
      text.replace(at, 6, "\\ufffd");  // of the same length
    else
      at += 2;
  }
}

}  // namespace

std::optional<JsonReply> JsonReply::Parse(std::string text) {
  ReplaceHalfPairs(text);
  Json::Value root;
  std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
  try {
    if (!reader->parse(text.data(), text.data() + text.size(), &root, nullptr)) return std::nullopt;
  } catch (const Json::Exception&) {
    return std::nullopt;  // nested too deeply
  }
  return JsonReply(std::move(root));
}

std::u16string JsonReply::GetText(const char* key, const char16_t* missing) const {
  if (!m_value.isObject() || !m_value.isMember(key)) return missing;
  const Json::Value& value = m_value[key];
  return value.isConvertibleTo(Json::stringValue) ? platform::Utf16(value.asString()) : missing;
}

bool JsonReply::GetBool(const char* key) const {
  const Json::Value value = Get(key).m_value;
  return value.isConvertibleTo(Json::booleanValue) && value.asBool();
}

int JsonReply::GetInt(const char* key) const {
  const Json::Value value = Get(key).m_value;
  return value.isNumeric() && value.isConvertibleTo(Json::intValue) ? value.asInt() : 0;
}
