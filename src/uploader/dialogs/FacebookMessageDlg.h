// Asks whether to go on; the answer is IDOK or IDCANCEL.
#pragma once

#include "platform/classlib/Dialog.h"
#include "platform/classlib/GdiObjects.h"

class CFacebookMessageDlg : public CDialog {
 public:
  CFacebookMessageDlg(CString text, CWnd* owner);

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  BOOL OnInitDialog() override;

 private:
  struct Entries;
  LRESULT OnEraseBkgnd(WPARAM context, LPARAM);
  LRESULT OnCtlColor(WPARAM context, LPARAM control);

  CString m_strText;
  CBrush m_brLight, m_brWhite;
};
