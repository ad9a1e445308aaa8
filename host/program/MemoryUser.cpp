#include "host/program/MemoryUser.h"

#include "platform/text/Unicode.h"

HWND CMemoryUser::GetFront() const {
  HWND front = nullptr;
  for (HWND window : m_desktop.GetWindows()) {
    const platform::WindowLook* look = m_desktop.GetLook(window);
    if (look && look->hasFrame && look->isEnabled) front = window;
  }
  return front;
}

void CMemoryUser::TypeText(const std::string& text) { m_desktop.Type(platform::Utf16(text)); }
