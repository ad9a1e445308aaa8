/*
 * Reads the version resource of a module and puts its numbers into dialog texts. The constructor
 * loads the whole block into m_data, and later questions are answered from that memory, so m_fixed
 * is valid only as long as the block. Numbers go through Ask, which finds the fixed part once and
 * keeps it. Strings need a language and code page first, which QueryString has chosen at its first
 * use. Failures are kept in m_error.
 */
#include "plugins/FileVersionInfo.h"

#include <algorithm>
#include <cstring>

#include "platform/dialog/Dialogs.h"
#include "platform/modules/Modules.h"
#include "platform/text/CodePages.h"
#include "platform/text/Format.h"
#include "platform/text/Locale.h"
#include "plugins/PlugInTexts.h"

CFileVersionInfo::CFileVersionInfo(HMODULE module) {
  char16_t path[MAX_PATH];
  DWORD length = GetModuleFileNameW(module, path, MAX_PATH);
  // A path that doesn't fit is cut and reported with the full buffer size, so that length counts
  // as a failure too.
  if (length == 0 || length >= MAX_PATH)
    m_error = kNoFileName;
  else
    Read(path);
}

void CFileVersionInfo::Read(const char16_t* path) {
  DWORD handle, size = GetFileVersionInfoSizeW(path, &handle);
  if (size == 0) {
    m_error = kNoVersion;
    return;
  }
  m_data = std::make_unique<uint8_t[]>(size);
  m_size = size;
  if (GetFileVersionInfoW(path, handle, size, m_data.get())) return;
  // QueryString looks at m_data and not at m_error, so a block that wasn't filled must go.
  m_data.reset();
  m_error = kNotRead;
}

// Hands the fixed part of the block to `use`.
template <class Use>
int CFileVersionInfo::Ask(const Use& use) {
  // An earlier error gives 1 without calling use, so the caller's variables stay as they were.
  if (m_error) return 1;
  if (!m_fixed) {
    void* value;
    UINT length;
    if (!VerQueryValueW(m_data.get(), u"\\", &value, &length) || length < sizeof(VS_FIXEDFILEINFO))
      return m_error = kNotFound;
    m_fixed = static_cast<VS_FIXEDFILEINFO*>(value);
  }
  use(*m_fixed);
  return 0;
}

namespace {

// Each DWORD holds two numbers: 0x000A0003 gives 10 and 3.
void SplitVersion(DWORD high, DWORD low, DWORD version[4]) {
  version[0] = high >> 16;
  version[1] = high & 0xFFFF;
  version[2] = low >> 16;
  version[3] = low & 0xFFFF;
}

using Info = VS_FIXEDFILEINFO;

}  // namespace

int CFileVersionInfo::GetFileVersion(DWORD version[4]) {
  return Ask([&](const Info& info) { SplitVersion(info.dwFileVersionMS, info.dwFileVersionLS, version); });
}

int CFileVersionInfo::GetProductVersion(DWORD version[4]) {
  return Ask(
      [&](const Info& info) { SplitVersion(info.dwProductVersionMS, info.dwProductVersionLS, version); });
}

int CFileVersionInfo::GetFileFlags(DWORD* mask, DWORD* flags) {
  return Ask([&](const Info& info) { *mask = info.dwFileFlagsMask, *flags = info.dwFileFlags; });
}

int CFileVersionInfo::GetFileOS(DWORD* os) {
  return Ask([&](const Info& info) { *os = info.dwFileOS; });
}

int CFileVersionInfo::GetFileType(DWORD* type) {
  return Ask([&](const Info& info) { *type = info.dwFileType; });
}

int CFileVersionInfo::GetFileSubtype(DWORD* subtype) {
  return Ask([&](const Info& info) { *subtype = info.dwFileSubtype; });
}

int CFileVersionInfo::GetFileDate(DWORD* high, DWORD* low) {
  return Ask([&](const Info& info) { *high = info.dwFileDateMS, *low = info.dwFileDateLS; });
}

// The language counts in steps of two and the code page adds one, so the page only decides between
// equally good languages. For a user with 0x0409, a block in 0x0809 with the right page gets 5 and
// loses to 0x0409 with another page, which gets 6. A neutral language gets 2, still ahead of a
// foreign one.
int ScoreTranslation(WORD language, WORD codePage) {
  constexpr WORD kPrimary = 0x3FF;
  WORD user = GetUserDefaultLangID();
  int samePage = codePage == GetACP();
  if (language == user) return 6 + samePage;
  if ((language & kPrimary) == (user & kPrimary)) return 4 + samePage;
  return ((language & kPrimary) == 0 ? 2 : 0) + samePage;
}

bool CFileVersionInfo::ChooseTranslation() {
  struct Translation {
    WORD language, codePage;
  };
  void* value;
  UINT length;
  if (!VerQueryValueW(m_data.get(), u"\\VarFileInfo\\Translation", &value, &length)) {
    m_error = kNotFound;
    return false;
  }
  auto* first = static_cast<Translation*>(value);
  // The length is in bytes: 8 bytes hold two translations.
  auto* end = first + length / sizeof(Translation);
  if (first == end) {
    m_error = kNoTranslation;
    return false;
  }
  // Among equal scores the first translation in the block wins.
  auto best = std::max_element(first, end, [](const Translation& a, const Translation& b) {
    return ScoreTranslation(a.language, a.codePage) < ScoreTranslation(b.language, b.codePage);
  });
  m_language = best->language;
  m_codePage = best->codePage;
  return m_translationChosen = true;
}

int CFileVersionInfo::QueryString(void* buffer, DWORD size, const char16_t* name) {
  if (!m_data || (!m_translationChosen && !ChooseTranslation())) return 0;
  char16_t path[256];
  // The block names its tables by eight hex digits: language 0x0409 with code page 1200 gives
  // 040904b0.
  _snwprintf(path, std::size(path), u"\\StringFileInfo\\%04x%04x\\%s", m_language, m_codePage, name);
  void* value;
  UINT length;
  if (!VerQueryValueW(m_data.get(), path, &value, &length)) {
    m_error = kNotFound;
    return 0;
  }
  // Without a buffer the result is the length that the block states; with one it is the number of
  // bytes copied.
  if (length == 0 || !buffer) return static_cast<int>(length);
  // Some blocks count the bytes of a text, not its characters.
  auto room = static_cast<size_t>(m_data.get() + m_size - static_cast<uint8_t*>(value));
  // A length of 10 asks for 20 bytes, but a buffer of 16 gets 16, and then no terminating zero.
  // The limit by room keeps a doubled byte count from reading past the block.
  size_t copied = std::min({2 * size_t{length}, size_t{size}, room});
  std::memcpy(buffer, value, copied);
  return static_cast<int>(copied);
}

namespace {

void FillItemText(HWND dialog, int id, const char16_t* version) {
  char16_t format[80];
  // The item's own text is the pattern, so this works once per dialog: afterwards the place for
  // the version is filled.
  GetDlgItemTextW(dialog, id, format, std::size(format));
  SetDlgItemTextW(dialog, id, FillText(format, {version}).c_str());
}

}  // namespace

void SetDlgItemVersionText(HMODULE module, HWND dialog, int id) {
  // The zeros remain if the version can't be read, and the text is then 0.0.0.0000.
  DWORD version[4] = {};
  CFileVersionInfo(module).GetProductVersion(version);
  char16_t text[40];
  _snwprintf(text, std::size(text), u"%d.%d.%d.%.4d", version[0], version[1], version[2], version[3]);
  FillItemText(dialog, id, text);
}

void SetDlgItemShortVersionText(HMODULE module, HWND dialog, int id, const char16_t* extra) {
  DWORD version[4] = {};
  CFileVersionInfo(module).GetProductVersion(version);
  char16_t text[80];
  _snwprintf(text, std::size(text), u"%d.%d (%s %d)", version[0], version[1], extra ? extra : u"",
             version[3]);
  FillItemText(dialog, id, text);
}
