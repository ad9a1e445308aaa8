/*
 * Runs dialogs from templates as CDialog objects and moves text between members and controls.
 * DoModal and Create arrange for the next window to be tied to the object and then make it, so
 * that its messages arrive in WindowProc. WM_INITDIALOG fills the controls, and OK reads them back
 * before the dialog closes. The DDX and DDV functions serve both directions, told apart by
 * m_bSaveAndValidate.
 */
#include "platform/classlib/Dialog.h"

#include <atomic>

#include "platform/controls/Edit.h"
#include "platform/dialog/Dialogs.h"
#include "platform/dialog/MessageBox.h"
#include "platform/window/Input.h"
#include "platform/window/WindowObject.h"

namespace {

std::atomic<HINSTANCE> s_resources = nullptr;

}  // namespace

HINSTANCE AfxGetResourceHandle() { return s_resources; }
void AfxSetResourceHandle(HINSTANCE module) { s_resources = module; }

namespace {

constexpr UINT kOk = IDOK, kCancel = IDCANCEL;

// The handlers are virtual and protected; the map reaches them through the class itself.
struct DialogEntries : CDialog {
  static constexpr MessageEntry kEntries[] = {OnCommandId<&DialogEntries::OnOK>(kOk),
                                              OnCommandId<&DialogEntries::OnCancel>(kCancel)};
};
}  // namespace

constinit const MessageMap CDialog::messageMap = {&CWnd::messageMap, DialogEntries::kEntries};

INT_PTR CDialog::DoModal() {
  AttachToNext();
  HWND owner = HandleOf(m_pParentWnd);
  // Without a parent the active window becomes the owner, which a modal dialog disables while it
  // runs.
  INT_PTR result = DialogBoxParamW(AfxGetResourceHandle(), MAKEINTRESOURCEW(static_cast<int>(m_id)),
                                   owner ? owner : GetActiveWindow(), nullptr, 0);
  // Had no window been made, the request would still stand and tie this object to some later,
  // unrelated one.
  platform::WhenNextWindowIsMade(nullptr);
  return result;
}

BOOL CDialog::Create(UINT id, CWnd* parent) {
  m_id = id;
  // A null parent leaves the one given to the constructor.
  if (parent) m_pParentWnd = parent;
  AttachToNext();
  HWND dialog = CreateDialogParamW(AfxGetResourceHandle(), MAKEINTRESOURCEW(static_cast<int>(id)),
                                   HandleOf(m_pParentWnd), nullptr, 0);
  platform::WhenNextWindowIsMade(nullptr);
  return dialog != nullptr;
}

void CDialog::EndDialog(int result) { ::EndDialog(m_hWnd, result); }

BOOL CDialog::OnInitDialog() {
  UpdateData(FALSE);
  return TRUE;
}

void CDialog::OnOK() {
  // A failed exchange leaves the dialog open, so that the user can correct the entry.
  if (UpdateData(TRUE)) EndDialog(IDOK);
}

void CDialog::OnCancel() { EndDialog(IDCANCEL); }

LRESULT CDialog::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
  return message == WM_INITDIALOG ? OnInitDialog() : CWnd::WindowProc(message, wParam, lParam);
}

void DDX_Control(CDataExchange* exchange, int id, CWnd& control) {
  // The exchange is repeated, at the start and again on OK; a control already tied must not be
  // subclassed twice.
  if (!control.m_hWnd) control.SubclassDlgItem(static_cast<UINT>(id), exchange->m_pDlgWnd);
}

namespace {

CWnd* Item(CDataExchange* exchange, int id) { return exchange->m_pDlgWnd->GetDlgItem(id); }

}  // namespace

void DDX_Text(CDataExchange* exchange, int id, CString& text) {
  CWnd* control = Item(exchange, id);
  if (!control) return;
  if (exchange->m_bSaveAndValidate)
    text = control->GetWindowText();
  else
    control->SetWindowText(text);
  exchange->m_lastControl = control->m_hWnd;
}

void DDV_MaxChars(CDataExchange* exchange, const CString& text, int length) {
  // Filling limits what can be typed, and reading back checks the size. With a length of 10, a
  // size of 10 passes and 11 fails.
  if (!exchange->m_bSaveAndValidate)
    SendMessageW(exchange->m_lastControl, EM_LIMITTEXT, static_cast<WPARAM>(length), 0);
  else if (text.size() > static_cast<size_t>(length))
    exchange->m_hasFailed = true;
}
