// Dialog templates in memory, in the classic and the extended form: a copy whose font can be changed before
// the dialog is shown.
#pragma once

#include <string>

#include "platform/Types.h"

struct DLGTEMPLATE;

class CDlgTemplateBlock {
 public:
  CDlgTemplateBlock() = default;
  explicit CDlgTemplateBlock(const DLGTEMPLATE* dialog);
  explicit CDlgTemplateBlock(HGLOBAL dialog);
  CDlgTemplateBlock(const CDlgTemplateBlock&) = delete;
  CDlgTemplateBlock& operator=(const CDlgTemplateBlock&) = delete;
  ~CDlgTemplateBlock();

  // These answer 0 when there is no whole template to copy.
  int LoadFromResource(HMODULE module, const char16_t* name);
  int CopyFrom(const DLGTEMPLATE* dialog, DWORD size);

  // The block, which belongs to the caller from then on.
  HGLOBAL Release();

  bool HasFontInfo() const;
  int ReadFont(std::u16string& face, WORD& pointSize) const;
  int ReplaceFont(const char16_t* face, WORD pointSize);
  // Sets the font that the system uses for dialogs; a point size of 0 takes the font's own.
  int UseSystemFont(WORD pointSize);
  void GetDialogUnitSize(SIZE* size) const;
  void GetPixelSize(SIZE* size) const;

 private:
  HGLOBAL m_hBlock = nullptr;  // fixed, with spare bytes behind the template
  DWORD m_nSize = 0;           // of the template
};

// How large so many dialog units are in this font.
void DialogUnitsToPixels(const char16_t* face, int pointSize, int width, int height, SIZE* size);

DWORD MeasureDialogTemplate(const DLGTEMPLATE* dialog);

// Where the font stands, or would stand: just behind the caption.
const WORD* GetDialogFontField(const DLGTEMPLATE* dialog);
