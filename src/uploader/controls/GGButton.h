// A radio button, check box or push button made of icons and a caption, on whatever ground its page has.
#pragma once

#include "ui/buttons/ButtonST.h"

class CGGButton : public CButtonST {
 public:
  CGGButton();

  // Checked or hot, unchecked or at rest, then both for a disabled button. The button owns them from here on.
  int SetIcons(HICON checked, HICON unchecked, HICON checkedDisabled, HICON uncheckedDisabled);
  void LoadRadioIcons();
  // One more than the base has: 6 is the text of a disabled radio button or check box. 3 for what is none.
  int SetColor(uint8_t index, COLORREF color);
  void SetDefaultColors();
  void SetDrawTransparent(BOOL transparent);
  int SetCheck(int state);
  int GetCheck() const { return IsChecked(); }

 protected:
  void PreSubclassWindow() override;
  void DrawItem(DRAWITEMSTRUCT* item) override;

 private:
  const ButtonIcon& ChooseIcon() const;
  void DrawImage(HDC context, bool hasCaption, const CRect& item, CRect& caption) const;
  void DrawText(HDC context, const CString& text, CRect area);

  COLORREF m_crDisabledText;
  CFont m_font;
  std::array<ButtonIcon, 4> m_stateIcons;
};
