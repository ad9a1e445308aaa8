// Signs the user in. IDOK when the service has given a token.
#pragma once

#include <memory>

#include "platform/classlib/Dialog.h"
#include "uploader/signin/FacebookWebCtrl.h"

class CFacebookLoginDlg : public CDialog {
 public:
  CFacebookLoginDlg();

  CString m_strAccessToken, m_strExpiresIn;

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  BOOL OnInitDialog() override;
  // Only a token ends it well.
  void OnOK() override {}
  BOOL PreTranslateMessage(MSG* message) override;

 private:
  struct Entries;
  LRESULT OnTokenReceived(WPARAM, LPARAM);
  LRESULT OnSize(WPARAM, LPARAM);

  std::unique_ptr<CFacebookWebCtrl> m_pWebCtrl;
};
