// A combo box in colours that its owner chooses, without raised edges.
#pragma once

#include "platform/classlib/Controls.h"
#include "platform/classlib/GdiObjects.h"
#include "ui/BlendColor.h"

inline constexpr COLORREF kNoColor = 0xFFFFFFFF;

struct FlatComboColors {
  COLORREF background = kNoColor;    // else the parent answers WM_CTLCOLOREDIT
  COLORREF text = kNoColor;          // else that of the context
  COLORREF disabledText = kNoColor;  // also while nothing is chosen; else between text and background
  COLORREF border = 0x6E6E6E;
  COLORREF buttonBottom = 0xACACAC, buttonTop = 0xACACAC;
  COLORREF buttonFrame = 0x808080;
  COLORREF arrow = 0xFFFFFF;
};

class CFlatComboBox : public CComboBox {
 public:
  CFlatComboBox();

  // These three don't repaint.
  void SetColors(const FlatComboColors* colors);
  void SetBorderColor(COLORREF color) { m_colors.border = color; }
  void SetDisabledTextColor(COLORREF color) { m_colors.disabledText = color; }

  // Without it the control looks like any other.
  void SetFlat(BOOL flat);
  int SetCurSel(int index);
  void ResetContent();
  // What stands there while nothing is chosen.
  BOOL SetCueBanner(const char16_t* text);
  CString GetCueBanner() const { return m_strCueBanner; }
  int GetButtonWidth() const;

  // Bands of solid colour at both ends, so many per cent, and a gradient between them.
  static void GradientFill(HDC context, RECT* area, COLORREF from, COLORREF to, BOOL vertical,
                           int startPercent, int endPercent);

  // Shows a choice that has the keyboard in the system's colours.
  BOOL m_bHighlightFocus = TRUE;

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  BOOL PreTranslateMessage(MSG* message) override;

  CString m_strDisplayText;  // in place of the choice, until the next one
  HFONT m_pFont = nullptr;   // in place of the control's own

 private:
  struct Entries;
  LRESULT OnPaint(WPARAM, LPARAM);
  LRESULT OnSize(WPARAM, LPARAM);
  LRESULT OnCtlColor(WPARAM context, LPARAM);
  LRESULT OnEraseBkgnd(WPARAM, LPARAM) { return TRUE; }
  BOOL OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) override;

  void ApplyTheme();
  void WidenList();
  HBRUSH AskParent(HDC context) const;
  void PaintText(HDC context, const RECT& item);
  void PaintButton(HDC context, RECT button);

  BOOL m_bFlat = TRUE;
  FlatComboColors m_colors;
  CBrush m_brBackground;
  CString m_strCueBanner;
};
