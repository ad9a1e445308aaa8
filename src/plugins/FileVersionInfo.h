// What a module's version block says.
#pragma once

#include <memory>

#include "platform/modules/VersionInfo.h"

class CFileVersionInfo {
 public:
  enum Error { kNone, kNoTranslation, kNoFileName, kNoVersion, kNotRead, kNotFound };

  explicit CFileVersionInfo(HMODULE module);
  explicit CFileVersionInfo(const char16_t* path) { Read(path); }

  int GetError() const { return m_error; }

  // Major, minor, build, revision. These answer 0; after any failed question they answer 1 and write nothing.
  int GetFileVersion(DWORD version[4]);
  int GetProductVersion(DWORD version[4]);
  int GetFileFlags(DWORD* mask, DWORD* flags);
  int GetFileOS(DWORD* os);
  int GetFileType(DWORD* type);
  int GetFileSubtype(DWORD* subtype);
  int GetFileDate(DWORD* high, DWORD* low);

  // A text such as "CompanyName", in the language that suits the user best. Without a buffer the answer is
  // its length in characters, else the number of bytes that were copied: all of them, or as many as fit.
  int QueryString(void* buffer, DWORD size, const char16_t* name);
  int GetCompanyName(void* buffer, DWORD size) {
    return m_error ? 0 : QueryString(buffer, size, u"CompanyName");
  }

 private:
  void Read(const char16_t* path);
  template <class Use>
  int Ask(const Use& use);
  bool ChooseTranslation();

  int m_error = kNone;
  std::unique_ptr<uint8_t[]> m_data;
  DWORD m_size = 0;
  const VS_FIXEDFILEINFO* m_fixed = nullptr;
  bool m_translationChosen = false;
  WORD m_language = 0, m_codePage = 0;
};

// Put a module's product version into a control, where the control's own text says %s: "1.2.3.0004", or in
// short "1.2 (beta 4)", whose middle is `extra` or nothing. What can't be read is shown as zeros.
void SetDlgItemVersionText(HMODULE module, HWND dialog, int id);
void SetDlgItemShortVersionText(HMODULE module, HWND dialog, int id, const char16_t* extra);

// How well a translation suits the user: language first, then the code page.
int ScoreTranslation(WORD language, WORD codePage);
