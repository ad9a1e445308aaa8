// Somebody who uses the dialogs: goes through a list of steps, each as soon as it can be done.
#pragma once

#include <chrono>
#include <deque>
#include <functional>
#include <string>

#include "platform/Types.h"

class CScriptedUser {
 public:
  CScriptedUser() = default;
  virtual ~CScriptedUser() = default;
  CScriptedUser(const CScriptedUser&) = delete;

  // A step is tried until it answers true. After too long, the user gives up.
  CScriptedUser& Do(std::string what, std::function<bool()> step);
  CScriptedUser& Click(int control);
  CScriptedUser& Type(int control, const std::string& text);
  // Takes the entry with this text from a combo box.
  CScriptedUser& Choose(int control, const std::string& entry);
  CScriptedUser& Close();  // the window in front

  virtual HWND GetFront() const = 0;
  // The controls of the window in front that the user can see; null for others.
  HWND Find(int control) const;
  std::string GetText(int control) const;
  HWND FindText(const std::string& text) const;
  bool Says(const std::string& text) const { return FindText(text) != nullptr; }

  bool IsDone() const { return m_steps.empty(); }

  // Gets what couldn't be done. The dialogs stay open, so it should not return.
  std::function<void(const std::string& what)> onStuck;
  std::chrono::seconds patience{30};

  virtual void ClickOn(HWND window) = 0;

 protected:
  virtual void TypeText(const std::string& text) = 0;
  // Runs it a little later, once, whatever dialogs are open.
  virtual void Later(std::function<void()> action) = 0;

 private:
  struct Step {
    std::string what;
    std::function<bool()> act;
  };
  void Continue();

  std::deque<Step> m_steps;
  std::chrono::steady_clock::time_point m_since;
};
