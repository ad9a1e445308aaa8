// The class library's view of a window: an object whose message map says what it does.
#pragma once

#include <span>
#include <string>

#include "platform/classlib/MessageMap.h"
#include "platform/classlib/Rect.h"
#include "platform/controls/Notify.h"
#include "platform/window/Messages.h"
#include "platform/window/Repaint.h"
#include "platform/window/Windows.h"

using CString = std::u16string;

class CDataExchange;

// A class's name and its base, for those who ask what an object is.
struct CRuntimeClass {
  const char* m_lpszClassName;
  const CRuntimeClass* m_pBaseClass;
};

class CWnd {
 public:
  CWnd() = default;
  // Ends the window if it still stands.
  virtual ~CWnd();
  CWnd(const CWnd&) = delete;
  CWnd& operator=(const CWnd&) = delete;

  static const CRuntimeClass classCWnd;
  virtual const CRuntimeClass* GetRuntimeClass() const { return &classCWnd; }

  // A window without an object of its own gets one that only passes calls on, and that lasts as long as the
  // window.
  static CWnd* FromHandle(HWND window);
  // Null for a window without an object of its own.
  static CWnd* FromHandlePermanent(HWND window);
  operator HWND() const { return m_hWnd; }

  // A null class name is that of plain windows.
  BOOL CreateEx(DWORD exStyle, const char16_t* className, const char16_t* text, DWORD style,
                const RECT& place, CWnd* parent, UINT id, void* parameter = nullptr);
  BOOL Create(const char16_t* className, const char16_t* text, DWORD style, const RECT& place, CWnd* parent,
              UINT id) {
    return CreateEx(0, className, text, style | WS_CHILD, place, parent, id);
  }
  virtual BOOL DestroyWindow();

  // The object sees the window's messages from here on, before whoever did until now.
  BOOL SubclassWindow(HWND window);
  BOOL SubclassDlgItem(UINT id, CWnd* parent) {
    return SubclassWindow(::GetDlgItem(*parent, static_cast<int>(id)));
  }
  HWND UnsubclassWindow();

  LRESULT SendMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
    return SendMessageW(m_hWnd, message, wParam, lParam);
  }
  BOOL PostMessage(UINT message, WPARAM wParam = 0, LPARAM lParam = 0) const {
    return PostMessageW(m_hWnd, message, wParam, lParam);
  }
  DWORD GetStyle() const { return static_cast<DWORD>(GetWindowLongPtrW(m_hWnd, GWL_STYLE)); }
  BOOL ModifyStyle(DWORD remove, DWORD add, UINT positionFlags = 0);
  void SetWindowText(const CString& text) const { SetWindowTextW(m_hWnd, text.c_str()); }
  CString GetWindowText() const;
  CRect GetClientRect() const;
  CRect GetWindowRect() const;
  // From the screen's places to this window's.
  CRect ScreenToClient(CRect rect) const;
  void MoveWindow(const RECT& place, BOOL repaint = TRUE) const {
    ::MoveWindow(m_hWnd, place.left, place.top, place.right - place.left, place.bottom - place.top, repaint);
  }
  BOOL ShowWindow(int how) const { return ::ShowWindow(m_hWnd, how); }
  BOOL EnableWindow(BOOL enable = TRUE) const { return ::EnableWindow(m_hWnd, enable); }
  BOOL IsWindowVisible() const { return ::IsWindowVisible(m_hWnd); }
  BOOL IsWindowEnabled() const { return ::IsWindowEnabled(m_hWnd); }
  void Invalidate(BOOL erase = TRUE) const { InvalidateRect(m_hWnd, nullptr, erase); }
  CWnd* GetParent() const { return FromHandle(::GetParent(m_hWnd)); }
  CWnd* GetDlgItem(int id) const { return FromHandle(::GetDlgItem(m_hWnd, id)); }
  void SetFont(HFONT font, BOOL redraw = TRUE) const {
    SendMessage(WM_SETFONT, reinterpret_cast<WPARAM>(font), redraw);
  }
  HFONT GetFont() const { return reinterpret_cast<HFONT>(SendMessage(WM_GETFONT)); }
  // On its owner, or on the screen.
  void CenterWindow() const;

  // From the members to the controls, or back. False when something that was typed can't be taken.
  BOOL UpdateData(BOOL saveAndValidate = TRUE);

  // Null for no object, too.
  static HWND HandleOf(const CWnd* window) { return window ? window->m_hWnd : nullptr; }

  HWND m_hWnd = nullptr;

 protected:
  virtual const MessageMap* GetMessageMap() const;
  static const MessageMap messageMap;

  virtual LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam);
  // What happens with a message that the map doesn't name. Colours and drawing are offered to the child
  // first.
  virtual LRESULT DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam);
  // The same for the message that is being handled.
  LRESULT Default();
  static const MSG& GetCurrentMessage();

  // TRUE for what is done with. Both ask the child's own map before this window's.
  virtual BOOL OnCommand(WPARAM wParam, LPARAM lParam);
  virtual BOOL OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* result);
  // What this window told its parent comes back to it here.
  virtual BOOL OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result);

  virtual void PreSubclassWindow() {}
  virtual void PostNcDestroy() {}
  virtual void DoDataExchange(CDataExchange*) {}

 public:
  // Sees the messages of this window and of those in it before they get there. TRUE takes them away.
  virtual BOOL PreTranslateMessage(MSG*) { return FALSE; }

 private:
  friend class CDialog;
  static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
  void Attach(HWND window);
  void AttachToNext();
  bool CallMap(UINT message, UINT code, UINT id, WPARAM wParam, LPARAM lParam, LRESULT& result);

  WNDPROC m_pfnSuper = nullptr;
};
