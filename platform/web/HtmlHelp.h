// The window that shows a module's help: a folder of pages with the name that callers know as the help file.
#pragma once

#include "platform/Types.h"

inline constexpr UINT HH_DISPLAY_TOC = 1;
inline constexpr UINT HH_HELP_CONTEXT = 15;
inline constexpr UINT HH_GET_LAST_ERROR = 20;

struct HH_LAST_ERROR {
  int cbStruct;
  HRESULT hr;
  char16_t* description;  // the caller frees it with SysFreeString
};

// Shows the first page, or that of a topic's number where there is one. Answers the window, or null when
// there is no such help. The last error's record is filled by its own command, which answers something else
// than null then.
HWND HtmlHelpW(HWND caller, const char16_t* file, UINT command, DWORD_PTR data);
