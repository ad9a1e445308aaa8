#include "uploader/dialogs/FacebookMessageDlg.h"

#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "uploader/UploaderTexts.h"

struct CFacebookMessageDlg::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CFacebookMessageDlg::OnEraseBkgnd>(WM_ERASEBKGND),
      OnMessage<&CFacebookMessageDlg::OnCtlColor>(WM_CTLCOLOR),
  };
};
constinit const MessageMap CFacebookMessageDlg::messageMap = {&CDialog::messageMap, Entries::kEntries};

CFacebookMessageDlg::CFacebookMessageDlg(CString text, CWnd* owner)
    : CDialog(IDD_QUESTION, owner),
      m_strText(std::move(text)),
      m_brLight(CreateSolidBrush(0xF0F0F0)),
      m_brWhite(CreateSolidBrush(0xFFFFFF)) {}

BOOL CFacebookMessageDlg::OnInitDialog() {
  CDialog::OnInitDialog();
  GetDlgItem(IDC_QUESTION)->SetWindowText(m_strText);
  return TRUE;
}

LRESULT CFacebookMessageDlg::OnEraseBkgnd(WPARAM wParam, LPARAM) {
  auto context = reinterpret_cast<HDC>(wParam);
  CRect upper = GetClientRect(), lower = upper;
  upper.bottom = lower.top = upper.top + upper.Height() * 60 / 100;
  FillRect(context, &upper, m_brWhite);
  FillRect(context, &lower, m_brLight);
  return TRUE;
}

LRESULT CFacebookMessageDlg::OnCtlColor(WPARAM context, LPARAM control) {
  LRESULT usual = Default();
  if (GetDlgCtrlID(reinterpret_cast<HWND>(control)) != IDC_QUESTION) return usual;
  SetBkColor(reinterpret_cast<HDC>(context), 0xFFFFFF);
  return reinterpret_cast<LRESULT>(static_cast<HBRUSH>(m_brWhite));
}
