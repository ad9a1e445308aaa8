// The uploader's combo box: nothing happens below a passing mouse.
#pragma once

#include "ui/FlatComboBox.h"

class CQELFlatComboBox : public CFlatComboBox {
 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    return message == WM_MOUSEMOVE ? 0 : CFlatComboBox::WindowProc(message, wParam, lParam);
  }
};
