#include "uploader/dialogs/WaitDlg.h"

#include <system_error>

#include "platform/dialog/MessageBox.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "uploader/UploaderTexts.h"

namespace {

constexpr UINT kAnimation = 2000;

}  // namespace

struct CWaitDlg::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CWaitDlg::OnEraseBkgnd>(WM_ERASEBKGND),
      OnMessage<&CWaitDlg::OnCtlColor>(WM_CTLCOLOR),
  };
};
constinit const MessageMap CWaitDlg::messageMap = {&CDialog::messageMap, Entries::kEntries};

CWaitDlg::CWaitDlg(IFacebookAPI* api, CWnd* parent)
    : CDialog(IDD_WAIT, parent), m_pApi(api), m_brBackground(CreateSolidBrush(0)) {}

int CWaitDlg::RunCommand(UINT command, WaitData* data, UINT text) {
  m_nCommand = command;
  m_pData = data;
  m_strText = LoadUploaderText(text);
  m_isDone = false;
  m_pApi->SetCancel(false);
  try {
    std::jthread worker([this] { Work(); });
    DoModal();
    m_shown = nullptr;
    // The record is the caller's: nobody may write into it once this returns. The window may have gone with
    // the host's, while the service was silent.
    if (!m_isDone) m_pApi->SetCancel(true);
  } catch (const std::system_error&) {
    return kServiceRefused;
  }
  m_animation.StopAnimation();
  return m_nResult;
}

void CWaitDlg::Work() {
  try {
    m_nResult = Request();
  } catch (...) {
    m_nResult = kServiceRefused;
  }
  m_isDone = true;
  // A box that isn't there yet looks itself whether there is something to wait for.
  if (HWND shown = m_shown) PostMessageW(shown, WM_CLOSE, 0, 0);
}

int CWaitDlg::Request() {
  bool wantsAlbums = m_nCommand == kReadUserAndAlbums;
  if (!m_pData || m_pData->token.empty() || (!wantsAlbums && m_nCommand != kReadUser)) return m_nResult;
  FacebookUser user;
  int result = m_pApi->GetUserInfo(m_pData->token, &user);
  m_pData->userName = user.name;
  if (!wantsAlbums) return result;
  m_pData->userId = user.id;
  return result ? result : m_pApi->GetAlbums(user.id, m_pData->token, m_pData->albums);
}

BOOL CWaitDlg::OnInitDialog() {
  CDialog::OnInitDialog();
  CenterWindow();
  SetWindowText(m_strText);
  CWnd* place = GetDlgItem(IDC_WAIT_BAR);
  CRect bar = ScreenToClient(place->GetWindowRect());
  place->ShowWindow(SW_HIDE);
  m_animation.Create(bar, this, kAnimation);
  m_animation.ShowWindow(SW_SHOW);
  m_animation.StartAnimation();
  m_shown = m_hWnd;
  if (m_isDone) PostMessage(WM_CLOSE);
  return TRUE;
}

void CWaitDlg::OnCancel() {
  if (m_isDone) EndDialog(IDCANCEL);
}

LRESULT CWaitDlg::OnEraseBkgnd(WPARAM context, LPARAM) {
  CRect client = GetClientRect();
  FillRect(reinterpret_cast<HDC>(context), &client, m_brBackground);
  return TRUE;
}

LRESULT CWaitDlg::OnCtlColor(WPARAM wParam, LPARAM) {
  auto context = reinterpret_cast<HDC>(wParam);
  SetTextColor(context, 0xFFFFFF);
  SetBkColor(context, 0);
  return reinterpret_cast<LRESULT>(static_cast<HBRUSH>(m_brBackground));
}
