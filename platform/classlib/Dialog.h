// Dialogs of the class library, and what goes between their members and their controls.
#pragma once

#include "platform/classlib/Wnd.h"

class CDialog : public CWnd {
 public:
  CDialog() = default;
  explicit CDialog(UINT id, CWnd* parent = nullptr) : m_id(id), m_pParentWnd(parent) {}

  // What EndDialog was given, or -1 when the dialog can't be shown.
  virtual INT_PTR DoModal();
  // Not modal: a page inside another window, or one beside it.
  BOOL Create(UINT id, CWnd* parent = nullptr);
  void EndDialog(int result);

 protected:
  // FALSE when it has set the focus itself.
  virtual BOOL OnInitDialog();
  virtual void OnOK();
  virtual void OnCancel();

  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

  UINT m_id = 0;
  CWnd* m_pParentWnd = nullptr;
};

class CDataExchange {
 public:
  CWnd* m_pDlgWnd;
  BOOL m_bSaveAndValidate;  // from the controls to the members
  bool m_hasFailed = false;
  HWND m_lastControl = nullptr;  // whose text was exchanged last
};

// Ties the object to the control, the first time.
void DDX_Control(CDataExchange* exchange, int id, CWnd& control);
void DDX_Text(CDataExchange* exchange, int id, CString& text);
// Follows DDX_Text: so many characters can be typed.
void DDV_MaxChars(CDataExchange* exchange, const CString& text, int length);

// The module that texts, dialogs and pictures come from.
HINSTANCE AfxGetResourceHandle();
void AfxSetResourceHandle(HINSTANCE module);
