/*
 * Wraps a parsed JSON answer so that a missing or unfit value gives a default instead of an
 * exception: each getter checks the type before it converts.
 */
#include "plugin/service/JsonReply.h"

#include <json/reader.h>

#include <memory>

#include "platform/Unicode.h"

std::optional<JsonReply> JsonReply::Parse(const std::string& text) {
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
  // Numbers and booleans come out as text and a JSON null as an empty one; objects and arrays give
  // the default.
  return value.isConvertibleTo(Json::stringValue) ? platform::Utf16(value.asString()) : missing;
}

bool JsonReply::GetBool(const char* key) const {
  const Json::Value value = Get(key).m_value;
  return value.isConvertibleTo(Json::booleanValue) && value.asBool();
}

int JsonReply::GetInt(const char* key) const {
  const Json::Value value = Get(key).m_value;
  // A number inside quotes gives 0, as does one beyond the range of int; 2.7 gives 2.
  return value.isNumeric() && value.isConvertibleTo(Json::intValue) ? value.asInt() : 0;
}
