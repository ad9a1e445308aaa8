// Message maps: which member function handles what. A class lists its entries in a table and names its
// base's.
//
//   const MessageMap CPage::messageMap = {&CDialog::messageMap, s_entries};
//   static const MessageEntry s_entries[] = {OnMessage<&CPage::OnSize>(WM_SIZE),
//   OnCommandId<&CPage::OnUpload>(5035)};
//
// Handlers are LRESULT f(WPARAM, LPARAM), or void f() where the message says nothing more, or
// void f(NMHDR*, LRESULT*) for notifications.
#pragma once

#include <span>

#include "platform/Types.h"

struct NMHDR;
class CWnd;

struct MessageEntry {
  using Handler = LRESULT (*)(CWnd& window, WPARAM wParam, LPARAM lParam);
  UINT message, code, firstId, lastId;
  Handler handler;
};

struct MessageMap {
  const MessageMap* base;
  std::span<const MessageEntry> entries;
};

// In a map it stands for all the WM_CTLCOLOR… messages.
inline constexpr UINT WM_CTLCOLOR = 0x0019;

// Added to a message that a control sends to its parent when it comes back to the control.
inline constexpr UINT kReflected = 0xBC00;

namespace classlib {

template <auto kMethod>
struct Call;
template <class T, LRESULT (T::*kMethod)(WPARAM, LPARAM)>
struct Call<kMethod> {
  static LRESULT Run(CWnd& window, WPARAM wParam, LPARAM lParam) {
    return (static_cast<T&>(window).*kMethod)(wParam, lParam);
  }
};
template <class T, void (T::*kMethod)()>
struct Call<kMethod> {
  static LRESULT Run(CWnd& window, WPARAM, LPARAM) {
    (static_cast<T&>(window).*kMethod)();
    return 0;
  }
};
template <class T, void (T::*kMethod)(NMHDR*, LRESULT*)>
struct Call<kMethod> {
  static LRESULT Run(CWnd& window, WPARAM, LPARAM lParam) {
    LRESULT result = 0;
    (static_cast<T&>(window).*kMethod)(reinterpret_cast<NMHDR*>(lParam), &result);
    return result;
  }
};

}  // namespace classlib

template <auto kMethod>
constexpr MessageEntry OnMessage(UINT message) {
  return {message, 0, 0, 0, classlib::Call<kMethod>::Run};
}
// A button that was clicked, or another control that tells this code.
template <auto kMethod>
constexpr MessageEntry OnCommandId(UINT id, UINT code = 0) {
  return {0x0111, code, id, id, classlib::Call<kMethod>::Run};
}
// In the control's own map: what it tells its parent by WM_NOTIFY.
template <auto kMethod>
constexpr MessageEntry OnReflectedNotify(UINT code) {
  return {0x004E + kReflected, code, 0, 0, classlib::Call<kMethod>::Run};
}
// And what it asks it: WM_CTLCOLOR… and the like.
template <auto kMethod>
constexpr MessageEntry OnReflectedMessage(UINT message) {
  return {message + kReflected, 0, 0, 0, classlib::Call<kMethod>::Run};
}
