/*
 * Turns calls on control objects into window messages, and a button's WM_DRAWITEM back into a
 * virtual call. The tooltip methods share Describe, where window and number together name a tool,
 * so updating a text needs the same pair as adding it.
 */
#include "platform/classlib/Controls.h"

constinit const CRuntimeClass CEdit::classCEdit = {"CEdit", &CWnd::classCWnd};

BOOL CButton::OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) {
  if (message != WM_DRAWITEM) return CWnd::OnChildNotify(message, wParam, lParam, result);
  DrawItem(reinterpret_cast<DRAWITEMSTRUCT*>(lParam));
  *result = TRUE;
  return TRUE;
}

CString CComboBox::GetLBText(int index) const {
  LRESULT length = SendMessage(CB_GETLBTEXTLEN, static_cast<WPARAM>(index));
  if (length < 0) return {};
  // The length leaves out the closing null, which CB_GETLBTEXT writes as well.
  CString text(static_cast<size_t>(length), u'\0');
  SendMessage(CB_GETLBTEXT, static_cast<WPARAM>(index), reinterpret_cast<LPARAM>(text.data()));
  return text;
}

BOOL CToolTipCtrl::Create(CWnd* parent, DWORD style) {
  return CreateEx(WS_EX_TOPMOST, TOOLTIPS_CLASSW, nullptr, WS_POPUP | style, {0, 0, 0, 0}, parent, 0);
}

namespace {

TOOLINFOW Describe(CWnd* window, UINT_PTR id, const CString& text) {
  // The flags stay 0, so uId is a plain number and not a window handle.
  TOOLINFOW tool = {};
  tool.cbSize = sizeof(tool);
  tool.hwnd = window->m_hWnd;
  tool.uId = id;
  // Only borrowed: `text` must live until the message has been sent.
  tool.lpszText = const_cast<char16_t*>(text.c_str());
  return tool;
}

}  // namespace

BOOL CToolTipCtrl::AddTool(CWnd* window, const CString& text, const RECT* area, UINT_PTR id) {
  TOOLINFOW tool = Describe(window, id, text);
  tool.rect = area ? *area : window->GetClientRect();
  return static_cast<BOOL>(SendMessage(TTM_ADDTOOLW, 0, reinterpret_cast<LPARAM>(&tool)));
}

void CToolTipCtrl::UpdateTipText(const CString& text, CWnd* window, UINT_PTR id) {
  TOOLINFOW tool = Describe(window, id, text);
  SendMessage(TTM_UPDATETIPTEXTW, 0, reinterpret_cast<LPARAM>(&tool));
}
