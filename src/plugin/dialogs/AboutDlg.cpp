/*
 * Shows the About box and fills its version item from the module that holds the resources.
 */
#include "plugin/dialogs/AboutDlg.h"

#include "plugin/UploaderTexts.h"
#include "plugins/FileVersionInfo.h"

CAboutDlg::CAboutDlg(CWnd* parent) : CDialog(IDD_ABOUT, parent) {}

BOOL CAboutDlg::OnInitDialog() {
  CDialog::OnInitDialog();
  SetDlgItemVersionText(AfxGetResourceHandle(), m_hWnd, IDC_VERSION);
  return TRUE;
}
