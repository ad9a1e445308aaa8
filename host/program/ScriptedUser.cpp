#include "host/program/ScriptedUser.h"

#include <cstdio>
#include <cstdlib>
#include <thread>

#include "platform/controls/ComboBox.h"
#include "platform/text/Unicode.h"
#include "platform/window/Messages.h"
#include "platform/window/Windows.h"

CScriptedUser& CScriptedUser::Do(std::string what, std::function<bool()> step) {
  m_steps.push_back({std::move(what), std::move(step)});
  if (m_steps.size() == 1) {
    m_since = std::chrono::steady_clock::now();
    Later([this] { Continue(); });
  }
  return *this;
}

void CScriptedUser::Continue() {
  if (m_steps.front().act()) {
    m_steps.pop_front();
    m_since = std::chrono::steady_clock::now();
  } else if (std::chrono::steady_clock::now() - m_since > patience) {
    if (onStuck) onStuck(m_steps.front().what);
    std::fprintf(stderr, "Nothing came of: %s\n", m_steps.front().what.c_str());
    std::_Exit(1);
  } else {
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  if (!m_steps.empty()) Later([this] { Continue(); });
}

namespace {

template <class Condition>
HWND FindBelow(HWND parent, const Condition& isIt) {
  for (HWND child = GetWindow(parent, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
    if (!IsWindowVisible(child)) continue;
    if (isIt(child)) return child;
    if (HWND found = FindBelow(child, isIt)) return found;
  }
  return nullptr;
}

}  // namespace

HWND CScriptedUser::Find(int control) const {
  return FindBelow(GetFront(), [=](HWND child) { return GetDlgCtrlID(child) == control; });
}

std::string CScriptedUser::GetText(int control) const {
  return platform::Utf8(platform::TextOf(Find(control)));
}

HWND CScriptedUser::FindText(const std::string& text) const {
  return FindBelow(GetFront(),
                   [wide = platform::Utf16(text)](HWND child) { return platform::TextOf(child) == wide; });
}

CScriptedUser& CScriptedUser::Click(int control) {
  return Do("click on " + std::to_string(control), [=, this] {
    HWND button = Find(control);
    if (!button || !IsWindowEnabled(button)) return false;
    ClickOn(button);
    return true;
  });
}

CScriptedUser& CScriptedUser::Type(int control, const std::string& text) {
  Click(control);
  return Do("type " + text, [=, this] {
    TypeText(text);
    return true;
  });
}

CScriptedUser& CScriptedUser::Choose(int control, const std::string& entry) {
  return Do("choose " + entry, [=, this] {
    HWND list = Find(control);
    if (!list || !IsWindowEnabled(list)) return false;
    std::u16string text = platform::Utf16(entry);
    LRESULT index = SendMessageW(list, CB_FINDSTRINGEXACT, static_cast<WPARAM>(-1),
                                 reinterpret_cast<LPARAM>(text.c_str()));
    if (index < 0) return false;
    SendMessageW(list, CB_SETCURSEL, static_cast<WPARAM>(index), 0);
    return true;
  });
}

CScriptedUser& CScriptedUser::Close() {
  return Do("close the window", [this] {
    HWND front = GetFront();
    if (front) PostMessageW(front, WM_CLOSE, 0, 0);
    return front != nullptr;
  });
}
