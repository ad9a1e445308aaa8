#include "uploader/dialogs/FacebookDialogBase.h"

#include "platform/dialog/MessageBox.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "ui/DpiInfo.h"
#include "uploader/UploaderTexts.h"
#include "uploader/dialogs/FacebookMainDlg.h"
#include "uploader/host/Help.h"

namespace {

constexpr int kBandPercent = 20;
constexpr DWORD kHelpContext = 1020;
constexpr UINT ID_HELP = 57670;

}  // namespace

struct CFacebookDialogBase::Entries {
  static constexpr MessageEntry kEntries[] = {
      OnMessage<&CFacebookDialogBase::OnEraseBkgnd>(WM_ERASEBKGND),
      OnMessage<&CFacebookDialogBase::OnCtlColor>(WM_CTLCOLOR),
      OnCommandId<&CFacebookDialogBase::OnHelp>(ID_HELP),
      OnCommandId<&CFacebookDialogBase::OnHelp>(IDC_PAGE_HELP),
  };
};
constinit const MessageMap CFacebookDialogBase::messageMap = {&CDialog::messageMap, Entries::kEntries};

CFacebookDialogBase::CFacebookDialogBase(CFacebookMainDlg* owner, UINT id)
    : CDialog(id, owner), m_owner(owner), m_brBackground(CreateSolidBrush(kPageColor)) {}

namespace {

int BandHeight(int clientHeight) { return clientHeight * kBandPercent / 100; }

}  // namespace

LRESULT CFacebookDialogBase::OnEraseBkgnd(WPARAM wParam, LPARAM) {
  auto context = reinterpret_cast<HDC>(wParam);
  CRect client = GetClientRect();
  FillRect(context, &client, m_brBackground);
  int groove = client.bottom - BandHeight(client.Height());
  FillSolidRect(context, {3, groove, client.right - 3, groove + 1}, 0x191919);
  FillSolidRect(context, {3, groove + 1, client.right - 3, groove + 2}, 0x303030);
  return TRUE;
}

void CFacebookDialogBase::PlaceInBand(std::initializer_list<int> controls) {
  int height = GetClientRect().Height(), band = BandHeight(height);
  int button = GetDlgItem(*controls.begin())->GetWindowRect().Height();
  int top = height - band + (band - button) / 2;
  for (int id : controls) {
    CWnd* control = GetDlgItem(id);
    CRect place = ScreenToClient(control->GetWindowRect());
    // A text stands on the same line as the buttons' captions.
    int y = top + (button - place.Height()) / 2;
    control->MoveWindow({place.left, y, place.right, y + place.Height()});
  }
}

LRESULT CFacebookDialogBase::OnCtlColor(WPARAM context, LPARAM control) {
  return reinterpret_cast<LRESULT>(CtlColor(reinterpret_cast<HDC>(context),
                                            FromHandle(reinterpret_cast<HWND>(control)),
                                            GetCurrentMessage().message - WM_CTLCOLORMSGBOX));
}

HBRUSH CFacebookDialogBase::CtlColor(HDC context, CWnd* control, UINT kind) {
  constexpr UINT kButton = 3, kDialog = 4, kStatic = 6;
  if (kind == kStatic) {
    int id = GetDlgCtrlID(*control);
    SetTextColor(context, id == IDC_DETAILS                  ? 0x3983FA
                          : m_isGrey && id != IDC_ITEM_COUNT ? 0x646464
                                                             : 0xFFFFFF);
    SetBkColor(context, kPageColor);
    return m_brBackground;
  }
  auto usual = reinterpret_cast<HBRUSH>(Default());
  // Light corners would show around the buttons.
  return kind == kDialog || kind == kButton ? static_cast<HBRUSH>(m_brBackground) : usual;
}

BOOL CFacebookDialogBase::OnNotify(WPARAM, LPARAM, LRESULT*) { return FALSE; }

void CFacebookDialogBase::OnCancel() { m_owner->SendMessage(WM_COMMAND, IDCANCEL); }

void CFacebookDialogBase::OnHelp() {
  SetHelpModule(AfxGetResourceHandle());
  ShowHelpTopic(kHelpContext, HandleOf(m_owner));
}

HFONT CreateButtonFont() {
  return CreateFontW(g_dpiInfo.ScaleYStepped(16), 0, 0, 0, 100, 0, 0, 0, ANSI_CHARSET, 3, 2, 2, 6, u"Arial");
}

void StyleUploaderButton(CQELButtonST& button, HFONT font) {
  button.SetDrawBorder(TRUE);
  button.SetFont(font);
  button.SetRoundedCorners(TRUE);
  button.SetGradient(TRUE);
  button.SetColors(0x2D2D2D, 0xC8C8C8, 0x0A0A0A, 0x2A2A2A);
  button.SetFocusRectInFlat(TRUE);
}

void CFacebookDialogBase::StyleButton(CQELButtonST& button, const CString& caption) {
  if (!m_fontButtons) m_fontButtons.Attach(CreateButtonFont());
  if (!caption.empty()) button.SetWindowText(caption);
  StyleUploaderButton(button, m_fontButtons);
}
