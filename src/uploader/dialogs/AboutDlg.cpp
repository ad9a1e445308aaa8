#include "uploader/dialogs/AboutDlg.h"

#include "plugins/FileVersionInfo.h"
#include "uploader/UploaderTexts.h"

CAboutDlg::CAboutDlg(CWnd* parent) : CDialog(IDD_ABOUT, parent) {}

BOOL CAboutDlg::OnInitDialog() {
  CDialog::OnInitDialog();
  SetDlgItemVersionText(AfxGetResourceHandle(), m_hWnd, IDC_VERSION);
  return TRUE;
}
