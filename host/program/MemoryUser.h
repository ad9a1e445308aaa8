// Somebody who uses the dialogs on the desktop in memory, whenever the windows have come to rest.
#pragma once

#include "host/program/ScriptedUser.h"
#include "platform/desktop/MemoryDesktop.h"

class CMemoryUser : public CScriptedUser {
 public:
  explicit CMemoryUser(platform::MemoryDesktop& desktop) : m_desktop(desktop) {}

  HWND GetFront() const override;
  void ClickOn(HWND window) override { m_desktop.Click(window); }

 private:
  void TypeText(const std::string& text) override;
  void Later(std::function<void()> action) override { m_desktop.WhenIdle(std::move(action)); }

  platform::MemoryDesktop& m_desktop;
};
