#include "foundation/registry/IniValues.h"

#include <algorithm>
#include <string>
#include <string_view>

#include "foundation/text/TextConvert.h"
#include "platform/gdi/BitmapHeaders.h"
#include "platform/registry/Profile.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"

namespace {

// Takes what stands before the separator off the text.
std::u16string NextToken(std::u16string_view& text, char16_t separator) {
  std::u16string token(text.substr(0, text.find(separator)));
  text.remove_prefix(std::min(token.size() + 1, text.size()));
  return token;
}

}  // namespace

BOOL WriteIniInteger(const char16_t* section, const char16_t* key, int value, const char16_t* file) {
  char16_t text[16];
  swprintf(text, u"%d", value);
  return WritePrivateProfileStringW(section, key, text, file);
}

BOOL ReadIniNumbers(const char16_t* section, const char16_t* key, std::span<int> numbers,
                    const char16_t* file) {
  char16_t text[256];
  std::u16string_view rest(text, GetPrivateProfileStringW(section, key, u"", text, 256, file));
  if (rest.empty()) return FALSE;
  for (int& number : numbers) {
    rest.remove_prefix(std::min(rest.find_first_not_of(u' '), rest.size()));
    number = _wtoi(NextToken(rest, u' ').c_str());
  }
  return TRUE;
}

BOOL WriteIniColor(const char16_t* section, const char16_t* key, COLORREF color, const char16_t* file) {
  char16_t text[16];
  swprintf(text, u"%03u %03u %03u", GetRValue(color), GetGValue(color), GetBValue(color));
  return WritePrivateProfileStringW(section, key, text, file);
}

COLORREF ReadIniColor(const char16_t* section, const char16_t* key, COLORREF missing, const char16_t* file) {
  int channels[3];
  if (!ReadIniNumbers(section, key, channels, file)) return missing;
  return RGB(channels[0], channels[1], channels[2]);
}

BOOL WriteIniFont(const char16_t* section, const char16_t* key, const LOGFONTW& font, const char16_t* file) {
  char16_t text[80];
  _snwprintf(text, 80, u"%d:%d:%d:%s", font.lfHeight, font.lfWeight, font.lfItalic, font.lfFaceName);
  return WritePrivateProfileStringW(section, key, text, file);
}

LOGFONTW ReadIniFont(const char16_t* section, const char16_t* key, const LOGFONTW& missing,
                     const char16_t* file) {
  char16_t text[256];
  std::u16string_view rest(text, GetPrivateProfileStringW(section, key, u"", text, 256, file));
  LOGFONTW font = missing;
  if (!rest.empty()) font.lfHeight = _wtoi(NextToken(rest, u':').c_str());
  if (!rest.empty()) font.lfWeight = _wtoi(NextToken(rest, u':').c_str());
  if (!rest.empty()) font.lfItalic = static_cast<uint8_t>(_wtoi(NextToken(rest, u':').c_str()));
  if (!rest.empty()) font.lfFaceName[rest.copy(font.lfFaceName, LF_FACESIZE - 1)] = 0;
  return font;
}

BOOL WriteIniSection(const char16_t* section, const Table<char16_t>& lines, const char16_t* file) {
  std::u16string block;
  for (int i = 0; i < lines.m_nCount; ++i) block.append(lines.GetAt(i)) += u'\0';
  return WritePrivateProfileSectionW(section, block.c_str(), file);
}

BOOL ReadIniSection(const char16_t* section, Table<char16_t>& lines, const char16_t* file) {
  lines.DeleteAll();
  lines.m_bOwnsItems = TRUE;
  std::u16string block(32768, 0);
  DWORD size;
  // A section that was cut would lose its end when it is written back.
  while ((size = GetPrivateProfileSectionW(section, block.data(), block.size(), file)) == block.size() - 2)
    block.resize(block.size() * 2);
  for (const char16_t* line = block.data(); *line; line += std::char_traits<char16_t>::length(line) + 1)
    lines.Add(DuplicateStringW(line));
  return size > 0;
}
