// A list of rows in one of the plug-in manager's dialogs.
#pragma once

#include <string>

#include "foundation/text/ResourceStrings.h"
#include "platform/controls/ListView.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

// Holds no rows itself: each call is a message to the dialog's list view, so the control must
// exist before this is made and outlive its use. The window stays the dialog's.
class CListRows {
 public:
  CListRows(HWND dialog, int id) : m_window(GetDlgItem(dialog, id)) {}

  // The title only has to last until the message returns, since the control keeps its own copy.
  void AddColumn(int index, HMODULE resources, int titleNumber, int subItem, int width = 100) {
    std::u16string title;
    LoadResourceString(title, titleNumber, resources);
    LVCOLUMNW column = {
        LVCF_FMT | LVCF_WIDTH | LVCF_TEXT | LVCF_SUBITEM, LVCFMT_LEFT, width, title.data(), 0, subItem};
    Send(LVM_INSERTCOLUMNW, index, &column);
  }
  // Measures the rows that are there, so call it after filling the list.
  void FitColumns(int count) {
    for (int column = 0; column < count; ++column)
      SendMessageW(m_window, LVM_SETCOLUMNWIDTH, static_cast<WPARAM>(column), LVSCW_AUTOSIZE);
  }

  int Count() const { return static_cast<int>(SendMessageW(m_window, LVM_GETITEMCOUNT, 0, 0)); }
  // The first row with that state; -1 for none.
  int Find(UINT state) const {
    return static_cast<int>(
        SendMessageW(m_window, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), static_cast<LPARAM>(state)));
  }
  // Only bits in `mask` change. A row of -1 addresses all rows.
  void SetState(int row, UINT state, UINT mask) {
    LVITEMW item = {};
    item.state = state;
    item.stateMask = mask;
    Send(LVM_SETITEMSTATE, row, &item);
  }

 protected:
  LRESULT Send(UINT message, int index, void* record) const {
    return SendMessageW(m_window, message, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(record));
  }

  const HWND m_window;
};
