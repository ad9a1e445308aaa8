#include "uploader/signin/FacebookLoginDlg.h"

#include "platform/dialog/MessageBox.h"
#include "resources/UploaderNumbers.h"
#include "uploader/UploaderMessages.h"
#include "uploader/signin/LoginContent.h"

struct CFacebookLoginDlg::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CFacebookLoginDlg::OnTokenReceived>(kTokenReceived),
      OnMessage<&CFacebookLoginDlg::OnSize>(WM_SIZE),
  };
};
constinit const MessageMap CFacebookLoginDlg::messageMap = {&CDialog::messageMap, Entries::kEntries};

CFacebookLoginDlg::CFacebookLoginDlg() : CDialog(IDD_SIGN_IN) {}

BOOL CFacebookLoginDlg::OnInitDialog() {
  CDialog::OnInitDialog();
  m_pWebCtrl = std::make_unique<CFacebookWebCtrl>(m_hWnd);
  m_pWebCtrl->RegisterWindowClass(AfxGetResourceHandle());
  m_pWebCtrl->Create(m_hWnd, SW_SHOW);
  m_pWebCtrl->SetDpiZoom(TRUE);
  m_pWebCtrl->SetOpenLinksExternally(FALSE);
  OnSize(0, 0);
  m_pWebCtrl->Navigate(BuildLoginUrl().c_str());
  return FALSE;
}

LRESULT CFacebookLoginDlg::OnSize(WPARAM, LPARAM) {
  LRESULT result = Default();
  CRect client = GetClientRect();
  if (m_pWebCtrl) ::MoveWindow(m_pWebCtrl->m_hWnd, 0, 0, client.Width(), client.Height(), TRUE);
  return result;
}

BOOL CFacebookLoginDlg::PreTranslateMessage(MSG* message) {
  if (m_pWebCtrl && message->message == WM_KEYDOWN && m_pWebCtrl->TranslateAccelerator(message)) return TRUE;
  return CDialog::PreTranslateMessage(message);
}

LRESULT CFacebookLoginDlg::OnTokenReceived(WPARAM, LPARAM) {
  m_strAccessToken = m_pWebCtrl->m_strAccessToken;
  m_strExpiresIn = m_pWebCtrl->m_strExpiresIn;
  EndDialog(IDOK);
  return 0;
}
