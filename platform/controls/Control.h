// What all standard controls share: an object for each window that lives as long as one of its messages is
// being handled, also when the window goes meanwhile.
#pragma once

#include <memory>
#include <string>

#include "platform/gdi/DeviceContexts.h"
#include "platform/window/Repaint.h"
#include "platform/window/Windows.h"

namespace platform {

class Control {
 public:
  explicit Control(HWND window) : m_window(window) {}
  virtual ~Control() = default;
  Control(const Control&) = delete;
  Control& operator=(const Control&) = delete;

  // Derived classes hand on what isn't theirs.
  virtual LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);

 protected:
  virtual void Paint(HDC) {}
  virtual void FontChanged() { Repaint(); }

  DWORD GetStyle() const { return static_cast<DWORD>(GetWindowLongPtrW(m_window, GWL_STYLE)); }
  bool IsEnabled() const { return IsWindowEnabled(m_window); }
  bool HasFocus() const;
  RECT GetClient() const;
  std::u16string GetText() const { return TextOf(m_window); }
  int GetLineHeight() const;
  void Repaint() const { InvalidateRect(m_window, nullptr, TRUE); }

  // Whoever hears of what happens here.
  virtual HWND GetListener() const { return GetParent(m_window); }

  // By WM_COMMAND.
  void Tell(int code) const;
  // One of the WM_CTLCOLOR messages: the listener may set the context's colours, and answers the background.
  HBRUSH AskColors(UINT message, HDC context) const;
  // The frame of fields and lists, in the colours of what is inside.
  void PaintFrame(COLORREF background) const;
  // By WM_DRAWITEM.
  void LetParentDraw(HDC context, UINT kind, UINT state) const;

  const HWND m_window;
  HFONT m_font = nullptr;
};

// A context with the control's font, as long as it stands.
class ClientContext {
 public:
  ClientContext(HWND window, HFONT font);
  ~ClientContext() { ReleaseDC(m_window, m_context); }
  ClientContext(const ClientContext&) = delete;
  ClientContext& operator=(const ClientContext&) = delete;
  operator HDC() const { return m_context; }

 private:
  HWND m_window;
  HDC m_context;
};

using MakeControl = std::shared_ptr<Control> (*)(HWND window);
LRESULT CallControl(MakeControl make, HWND window, UINT message, WPARAM wParam, LPARAM lParam);
void RegisterControlClass(const char16_t* name, WNDPROC procedure, UINT style, const char16_t* cursor);

template <class T>
LRESULT ControlProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  constexpr MakeControl kMake = [](HWND made) -> std::shared_ptr<Control> {
    return std::make_shared<T>(made);
  };
  return CallControl(kMake, window, message, wParam, lParam);
}

void RegisterButton();
void RegisterStatic();
void RegisterEdit();
void RegisterListBox();
void RegisterComboBox();
void RegisterToolTip();
void RegisterListView();

}  // namespace platform
