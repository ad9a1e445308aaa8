// The host's own fields, and what they say.
#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "foundation/Containers.h"
#include "metadata/DngString.h"
#include "metadata/MetadataItems.h"
#include "platform/text/Strings.h"
#include "platform/text/Unicode.h"

namespace {

constexpr uint32_t kRating = 5, kKeywords = 8, kSnapshots = 16;

// These fields hold their yes or no as the texts "True" and "False".
bool IsFlag(uint32_t id) { return id == 6 || (id >= 10 && id <= 13); }

}  // namespace

int QelMetadataItem::GetText(char* out, uint32_t outLength) const {
  if (count <= 0 || (count == 1 && !value.text)) return 0;
  if (count == 1) {
    size_t length = std::strlen(value.text);
    if (length < outLength) std::copy_n(value.text, length + 1, out);
    return 1;
  }
  std::string joined;
  for (int i = 0; i < count; ++i) {
    std::string_view text = value.texts[i] ? value.texts[i] : "";
    // Leaves room for a comma or the zero. A text that is too long is passed over, while a shorter
    // one behind it may still fit: with outLength 8, "abc", "defgh" and "ij" become "abc,ij".
    if (text.size() + joined.size() + 1 >= outLength) continue;
    joined += text;
    if (i + 1 < count) joined += ',';
  }
  std::copy_n(joined.c_str(), joined.size() + 1, out);
  return 1;
}

int QelMetadataItem::GetNumber(uint32_t* out) const {
  *out = 0;
  if (count != 1 || !value.text) return 0;
  if (IsFlag(id)) {
    *out = _stricmp(value.text, "True") == 0;
    // "False" and an unreadable text both leave 0 in *out; only the return value tells them apart.
    return *out || _stricmp(value.text, "False") == 0;
  }
  // Accepts exactly one digit from 0 to 5, so "4" gives 4 and "10" fails at its second character.
  // An empty text fails the first comparison, before text[1] is read.
  if (id != kRating || value.text[0] < '0' || value.text[0] > '5' || value.text[1]) return 0;
  *out = value.text[0] - '0';
  return 1;
}

uint32_t QelMetadataItem::GetLength() const {
  return count == 1 && value.text ? static_cast<uint32_t>(std::strlen(value.text)) : 0;
}

int QelMetadataItem::SetText(const char16_t* text) { return SetText(platform::Utf8(text).c_str()); }

int QelMetadataItem::SetText(const char* text) {
  const std::string_view one = text;
  SetValues({&one, 1}, GetMaxTextLength());
  return 1;
}

// Null changes nothing and answers 0, while an empty text clears the field and counts as success.
int QelMetadataItem::SetNonEmptyText(const char* text) {
  if (!text) return 0;
  if (*text) return SetText(text);
  Clear();
  return 1;
}

int QelMetadataItem::SetTexts(const Table<char16_t>& texts) {
  if (id != kKeywords) return 0;
  TextEntry::SetTexts(texts, GetMaxTextLength());
  return 1;
}

int QelMetadataItem::SetBool(int flag) { return IsFlag(id) && SetText(flag ? "True" : "False"); }

int QelMetadataItem::SetStrings(const dng_string_list* list) {
  if ((id != kKeywords && id != kSnapshots) || !list) return 0;
  // The views borrow the list's strings, which outlive the call to SetValues. If all are empty,
  // SetValues gets no texts and the answer is still 1.
  std::vector<std::string_view> texts;
  for (int i = 0; i < list->Count(); ++i)
    if (std::string_view text = (*list)[i].Get(); !text.empty()) texts.push_back(text);
  SetValues(texts, GetMaxTextLength());
  return 1;
}
