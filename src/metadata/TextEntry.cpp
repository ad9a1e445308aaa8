// What IPTC datasets and host fields share: their texts.
#include <string>
#include <vector>

#include "foundation/Containers.h"
#include "foundation/text/TextConvert.h"
#include "metadata/MetadataItems.h"
#include "platform/text/Unicode.h"

bool TextEntry::IsEmpty() const {
  for (int i = 0; i < count; ++i)
    if (GetAt(i) && *GetAt(i)) return false;
  return true;
}

int TextEntry::GetTexts(Table<char16_t>& out) const {
  if (count <= 0 || (count == 1 && !value.text)) return 0;
  out.m_bOwnsItems = TRUE;
  // The table gets its own duplicates, which it must free. Null texts are left out, so it may end
  // up shorter than count.
  for (int i = 0; i < count; ++i)
    if (GetAt(i)) out.Add(DuplicateStringW(platform::Utf16(GetAt(i)).c_str()));
  return 1;
}

void TextEntry::SetTexts(const Table<char16_t>& texts, size_t limit) {
  // All strings must be in place before views of them are taken, as a growing vector moves its
  // strings.
  std::vector<std::string> utf8;
  for (int i = 0; i < texts.m_nCount; ++i) utf8.push_back(platform::Utf8(texts.GetAt(i)));
  SetValues(std::vector<std::string_view>(utf8.begin(), utf8.end()), limit);
}
