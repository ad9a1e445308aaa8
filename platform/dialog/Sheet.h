// A dialog without a template: its controls are made as it opens, in the sizes that their texts need. They
// lie on a light sheet, and the buttons in a grey row below it.
#pragma once

#include <vector>

#include "platform/Types.h"

namespace platform {

class Sheet {
 public:
  Sheet() = default;
  virtual ~Sheet() = default;
  Sheet(const Sheet&) = delete;
  Sheet& operator=(const Sheet&) = delete;

  // What EndDialog was given; 0 where nobody can see it.
  int Show(HWND owner, const char16_t* caption);

 protected:
  struct Button {
    int id;
    const char16_t* text;
    bool isOnLeft = false;  // else on the right, in their order
  };

  // Ends with AddButtons.
  virtual void AddControls() = 0;
  // As a dialog procedure does, once the controls are there.
  virtual INT_PTR Handle(UINT message, WPARAM wParam, LPARAM lParam) = 0;

  HWND Add(const char16_t* className, const char16_t* text, DWORD style, const RECT& place, int id,
           DWORD exStyle = 0) const;
  // Gives the dialog its size as well: so wide, and so high without the buttons. Enter presses the first one.
  void AddButtons(int width, int height, const std::vector<Button>& buttons);
  // What that many buttons need at least.
  static int GetButtonsWidth(size_t count);
  // Of a text that breaks at that width.
  static SIZE Measure(const char16_t* text, int width);

  static constexpr int kMargin = 20;  // around everything

  HWND m_dialog = nullptr;

 private:
  void Erase(HDC context) const;
  static INT_PTR Procedure(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

  const char16_t* m_caption = nullptr;
  int m_footerTop = 0;
};

}  // namespace platform
