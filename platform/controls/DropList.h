// The list that drops down from a combo box: a window of its own that takes the mouse while it is open.
#pragma once

#include "platform/controls/ListBoxControl.h"

namespace platform {

// Tells a combo box that the user has chosen (wParam TRUE) or gone elsewhere.
inline constexpr UINT kDropListClosed = 0x0400 + 1;

class DropList : public ListBoxControl {
 public:
  using ListBoxControl::ListBoxControl;
  // Made for the combo box that is passed as the parameter.
  static HWND Make(HWND combo);
  // Below the field, or above it where the screen ends. As high as its entries, up to 30.
  static void Open(HWND list, const RECT& field, int width);

  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 protected:
  HWND GetListener() const override { return m_combo; }

 private:
  void End(bool isChosen);

  HWND m_combo = nullptr;
};

void RegisterDropList();

}  // namespace platform
