// The standard controls as objects.
#pragma once

#include "platform/classlib/Wnd.h"
#include "platform/controls/Button.h"
#include "platform/controls/ComboBox.h"
#include "platform/controls/Edit.h"
#include "platform/controls/ListBox.h"
#include "platform/controls/ListView.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/controls/ToolTip.h"

// Wraps the standard controls in thin classes over CWnd that add no data to an object: most
// methods send one message and convert the answer. The state lives in the control, so a call means
// something only once the object is tied to a window. CButton also works the other way, since a
// WM_DRAWITEM that reaches OnChildNotify ends in DrawItem, which draws nothing unless overridden.
class CButton : public CWnd {
 public:
  // For buttons of the owner-drawn kind.
  virtual void DrawItem(DRAWITEMSTRUCT*) {}
  int GetCheck() const { return static_cast<int>(SendMessage(BM_GETCHECK)); }
  void SetCheck(int check) const { SendMessage(BM_SETCHECK, static_cast<WPARAM>(check)); }

 protected:
  BOOL OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) override;
};

class CComboBox : public CWnd {
 public:
  int GetCount() const { return static_cast<int>(SendMessage(CB_GETCOUNT)); }
  // Answers -1 when nothing is selected.
  int GetCurSel() const { return static_cast<int>(SendMessage(CB_GETCURSEL)); }
  // An index of -1 clears the selection.
  int SetCurSel(int index) const {
    return static_cast<int>(SendMessage(CB_SETCURSEL, static_cast<WPARAM>(index)));
  }
  // An index of -1 appends. The answer is the place of the new entry, or negative on failure.
  int InsertString(int index, const CString& text) const {
    return static_cast<int>(
        SendMessage(CB_INSERTSTRING, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(text.c_str())));
  }
  void ResetContent() const { SendMessage(CB_RESETCONTENT); }
  CString GetLBText(int index) const;
};

class CEdit : public CWnd {
 public:
  static const CRuntimeClass classCEdit;
  const CRuntimeClass* GetRuntimeClass() const override { return &classCEdit; }
};

class CListCtrl : public CWnd {
 public:
  int GetItemCount() const { return static_cast<int>(SendMessage(LVM_GETITEMCOUNT)); }
};

class CToolTipCtrl : public CWnd {
 public:
  BOOL Create(CWnd* parent, DWORD style = 0);
  // The text belongs to the whole window, or to a part of it that has a number.
  BOOL AddTool(CWnd* window, const CString& text, const RECT* area = nullptr, UINT_PTR id = 0);
  void UpdateTipText(const CString& text, CWnd* window, UINT_PTR id = 0);
  void Activate(BOOL active) const { SendMessage(TTM_ACTIVATE, static_cast<WPARAM>(active)); }
  // Setting a width also lets a long tip break into several lines.
  void SetMaxTipWidth(int width) const { SendMessage(TTM_SETMAXTIPWIDTH, 0, width); }
  int GetToolCount() const { return static_cast<int>(SendMessage(TTM_GETTOOLCOUNT)); }
  // AddTool doesn't ask the tooltip to watch the tool's window, so its mouse messages have to be
  // passed on here.
  void RelayEvent(MSG* message) const { SendMessage(TTM_RELAYEVENT, 0, reinterpret_cast<LPARAM>(message)); }
};
