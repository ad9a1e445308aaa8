// Tells the module's version.
#pragma once

#include "platform/classlib/Dialog.h"

class CAboutDlg : public CDialog {
 public:
  explicit CAboutDlg(CWnd* parent);

 protected:
  BOOL OnInitDialog() override;
};
