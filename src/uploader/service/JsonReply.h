// A reply of the photo service. What it says in another form than expected is no reason to stop.
#pragma once

#include <json/value.h>

#include <optional>
#include <string>

class JsonReply {
 public:
  // Nothing for what is no JSON.
  static std::optional<JsonReply> Parse(std::string text);
  explicit JsonReply(Json::Value value) : m_value(std::move(value)) {}

  bool IsObject() const { return m_value.isObject(); }
  // Null for what isn't there.
  JsonReply Get(const char* key) const {
    return JsonReply(m_value.isObject() ? m_value[key] : Json::Value());
  }
  const Json::Value& GetValue() const { return m_value; }

  // The default for what is missing, and for lists and objects.
  std::u16string GetText(const char* key, const char16_t* missing) const;
  bool GetBool(const char* key) const;
  // 0 for what is no number.
  int GetInt(const char* key) const;

 private:
  Json::Value m_value;
};
