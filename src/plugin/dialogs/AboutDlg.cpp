#include "plugin/dialogs/AboutDlg.h"

#include <cstdio>

#include "platform/Unicode.h"
#include "plugin/UploaderTexts.h"
#include "plugins/FileVersionInfo.h"

CAboutDlg::CAboutDlg(CWnd* parent) : CDialog(IDD_ABOUT, parent) {}

BOOL CAboutDlg::OnInitDialog() {
  CDialog::OnInitDialog();
  DWORD version[4] = {};
  CFileVersionInfo(AfxGetResourceHandle()).GetFileVersion(version);
  char text[64];
  std::snprintf(text, sizeof(text), "%u.%u.%u.%.4u", version[0], version[1], version[2], version[3]);
  // The label says where the version goes.
  CWnd* label = GetDlgItem(IDC_VERSION);
  CString format = label->GetWindowText();
  if (size_t place = format.find(u"%s"); place != format.npos)
    format.replace(place, 2, platform::Utf16(text));
  label->SetWindowText(format);
  return TRUE;
}
