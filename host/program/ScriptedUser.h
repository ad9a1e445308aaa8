// Somebody who uses the dialogs on the desktop in memory: goes through a list of steps, each as soon as it
// can be done.
#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <string>

#include "platform/desktop/MemoryDesktop.h"

class CScriptedUser {
 public:
  explicit CScriptedUser(platform::MemoryDesktop& desktop) : m_desktop(desktop) {}
  CScriptedUser(const CScriptedUser&) = delete;

  // A step is tried whenever the windows have come to rest, until it answers true. After too long, the user
  // gives up.
  CScriptedUser& Do(std::string what, std::function<bool()> step);
  CScriptedUser& Click(int control);
  CScriptedUser& Type(int control, const std::string& text);
  // Takes the entry with this text from a combo box.
  CScriptedUser& Choose(int control, const std::string& entry);
  CScriptedUser& Close();  // the window in front

  // The controls of the window in front that the user can see; null for others.
  HWND GetFront() const;
  HWND Find(int control) const;
  std::string GetText(int control) const;
  // Whether one of its controls has this text.
  bool Says(const std::string& text) const;

  bool IsDone() const { return m_steps.empty(); }

  // Gets what couldn't be done. The dialogs stay open, so it should not return.
  std::function<void(const std::string& what)> onStuck;
  std::chrono::seconds patience{30};

 private:
  struct Step {
    std::string what;
    std::function<bool()> act;
  };
  void Continue();

  platform::MemoryDesktop& m_desktop;
  std::deque<Step> m_steps;
  std::chrono::steady_clock::time_point m_since;
};
