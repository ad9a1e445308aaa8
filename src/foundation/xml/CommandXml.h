// Command documents: a named command with typed parameters, each found by its type and its id. Develop
// settings are stored in this form.
#pragma once

#include <array>
#include <map>
#include <vector>

#include "foundation/Fields.h"
#include "foundation/drawing/Points.h"
#include "foundation/xml/XmlParser.h"
#include "platform/Types.h"
#include "platform/text/Format.h"

class CCommandXMLParser : public qel::CXMLParser {
 public:
  // Replaces the document by a command without parameters.
  bool CreateCommand(const char16_t* name);

  // Null when the document isn't a command.
  CXMLNode* GetParameters() const;

  // The first parameter of that type and id, or null. With `create` a missing one is appended. Parameters
  // stay in the tree as long as it lives.
  CXMLNode* FindParameter(const char16_t* id, const char16_t* type, bool create);

  // Answer false when the document isn't a command; nothing is stored then.
  bool SetInt(const char16_t* id, int value);
  bool SetDWord(const char16_t* id, DWORD value);
  bool SetFloat(const char16_t* id, double value);
  bool SetString(const char16_t* id, const char16_t* text);

  // Answer false when the parameter is missing, and leave the value as it was. One without text is 0.
  bool GetInt(const char16_t* id, int& value);
  bool GetDWord(const char16_t* id, DWORD& value);
  bool GetFloat(const char16_t* id, double& value);
  // Copies at most `length` characters, with the terminator only when the text is shorter.
  bool GetString(const char16_t* id, char16_t* buffer, size_t length);
  bool GetString(const char16_t* id, std::u16string& text);
  // A copy that the caller deletes, or null.
  char16_t* GetStringDup(const char16_t* id);

  // Takes what the document has of a record's fields; the others keep their values.
  template <class Record>
  void GetFields(Record& record) {
    AllFields(record, [&](auto& field, auto& value) {
      if (field.command) this->GetField(field.command, value);
      return true;
    });
  }

  bool SetFloatArray(const char16_t* id, const double* values, int count);
  bool SetFloatingPointArray(const char16_t* id, const float* values, int count);
  bool SetIntArray(const char16_t* id, const int* values, int count);
  bool SetByteArray(const char16_t* id, const uint8_t* values, int count);

  // Read at most `capacity` values and report their count. A text that ends early answers false; what was
  // read before stays.
  bool GetFloatArray(const char16_t* id, double* values, int capacity, int& count);
  bool GetFloatingPointArray(const char16_t* id, float* values, int capacity, int& count);
  bool GetIntArray(const char16_t* id, int* values, int capacity, int& count);
  // `count` holds the capacity first; a longer array is refused.
  bool GetByteArray(const char16_t* id, uint8_t* values, int& count);
  bool GetByteArrayCount(const char16_t* id, int& count);

  // Stored as third, first, fourth and second number of each record; the count is that of the numbers.
  using Rect = std::array<double, 4>;
  bool SetRectArray(const char16_t* id, const std::vector<Rect>& rects);
  bool GetRectArray(const char16_t* id, std::vector<Rect>& rects, int& count);

  void SetRoot(CXMLNode* root) override;

 private:
  // Documents may hold thousands of parameters, and each is looked for by itself.
  using Key = std::pair<std::u16string_view, std::u16string_view>;  // id and type, as the tree has them
  std::map<Key, CXMLNode*> m_index;
  CXMLNode* m_lastIndexed = nullptr;

  void GetField(const char16_t* id, int& value) { GetInt(id, value); }
  void GetField(const char16_t* id, double& value) { GetFloat(id, value); }
  void GetField(const char16_t* id, float& value) {
    double number = value;
    GetFloat(id, number);
    value = static_cast<float>(number);
  }
  void GetField(const char16_t* /*id*/, std::vector<DoublePoint>& /*points*/) {}  // have no such form
  // Arrays keep their size.
  void GetField(const char16_t* id, std::vector<int>& values) {
    int count;
    GetIntArray(id, values.data(), static_cast<int>(values.size()), count);
  }
  void GetField(const char16_t* id, std::vector<float>& values) {
    int count;
    GetFloatingPointArray(id, values.data(), static_cast<int>(values.size()), count);
  }
};

// Formats at `*position` and answers the number of characters, by which the caller moves on. The room must be
// there.
template <class... Arguments>
int FormatAtPointer(char16_t* const* position, const char16_t* format, Arguments... arguments) {
  return swprintf(*position, format, arguments...);
}
