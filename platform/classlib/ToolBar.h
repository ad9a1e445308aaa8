// Rows of buttons as data: which commands they have, and with which pictures. No window shows them.
#pragma once

#include <vector>

#include "platform/Types.h"

inline const char16_t* const RT_TOOLBAR = MAKEINTRESOURCEW(241);

inline constexpr UINT TBBS_BUTTON = 0, TBBS_SEPARATOR = 1;

class CToolBar {
 public:
  virtual ~CToolBar() = default;

  // From the resource of that number. False for one that isn't there or isn't whole.
  BOOL LoadToolBar(UINT id);
  // 0 is a gap. The buttons have the pictures of a strip in turn.
  BOOL SetButtons(const UINT* commands, int count);

  int GetCount() const { return static_cast<int>(m_commands.size()); }
  // -1 for a command that it lacks.
  int CommandToIndex(UINT command) const;
  void GetButtonInfo(int index, UINT& command, UINT& style, int& picture) const;

 protected:
  SIZE m_sizeImage = {16, 15};

 private:
  std::vector<UINT> m_commands;
};

// The module that holds the resource: the one that texts and dialogs come from, or else the program.
HINSTANCE AfxFindResourceHandle(const char16_t* name, const char16_t* type);

// A bitmap in which black and the greys that buttons are drawn with are the system's colours. Null when it
// can't be read; only colours of its table change.
HBITMAP AfxLoadSysColorBitmap(HINSTANCE module, HRSRC resource);

namespace platform {

// What becomes of one colour there.
COLORREF ToSystemColor(COLORREF color);

}  // namespace platform
