// What a dialog template says, in the classic or the extended form.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/gdi/LogFont.h"

struct DLGTEMPLATE;

namespace platform {

// A class, a title or a menu: a number, or a text.
struct TemplateName {
  WORD number = 0;
  std::u16string text;
};

struct TemplateItem {
  DWORD style, exStyle, id;
  int x, y, width, height;  // in dialog units, as in the template itself
  TemplateName windowClass, title;
  std::span<const BYTE> data;  // goes to the control as it is made, in the template's own memory
};

struct DialogTemplate {
  DWORD style, exStyle;
  int x, y, width, height;
  TemplateName windowClass;
  std::u16string title;
  std::optional<LOGFONTW> font;  // its height is in points
  std::vector<TemplateItem> items;
};

// A template in memory ends where it says.
std::span<const BYTE> TemplateBytes(const DLGTEMPLATE* dialog);

// In pixels, without a frame.
SIZE MeasureDialog(const DialogTemplate& source);

// Nothing for bytes that end before the template does.
std::optional<DialogTemplate> ReadDialogTemplate(std::span<const BYTE> bytes);

}  // namespace platform
