// The uploader's push button: a face that darkens downwards, a glow below the mouse, and a thin frame, all in
// shades of four colours.
#pragma once

#include "ui/buttons/ButtonST.h"

class CQELButtonST : public CButtonST {
 public:
  CQELButtonST();

  void SetColors(COLORREF face, COLORREF text, COLORREF border, COLORREF hoverBorder, BOOL repaint = TRUE);
  void SetHoverBorderColor(COLORREF color, BOOL repaint = TRUE);
  void SetRoundedCorners(BOOL rounded, BOOL repaint = TRUE);
  // Else each face has one colour.
  void SetGradient(BOOL gradient, BOOL repaint = TRUE);
  // No face, only its outline.
  void SetOutlineOnly(BOOL outlineOnly, BOOL repaint = TRUE);
  void SetNoErase(BOOL noErase) { m_bNoErase = noErase; }

  // Two sets of five, of the hover border's and of the face's colour: the glow, then top and bottom at rest,
  // then top and bottom when pressed. As 0xAARRGGBB.
  using Shades = std::array<DWORD, 10>;
  void SetShades(const std::array<COLORREF, 10>& colors);
  void GetShades(Shades* shades) const { *shades = m_argbShades; }

  // When the frame takes the hover border's colour.
  BOOL m_bFocusHighlight = FALSE, m_bPressedHighlight = FALSE, m_bHoverHighlight = FALSE;
  // The face in the shades of the hover border's colour, and whether those change with the state.
  BOOL m_bHoverColorFace = FALSE, m_bStateEffects = TRUE;
  BOOL m_bNoGlow = FALSE;
  BOOL m_bBreakLongHyphenated = FALSE;  // lets a long word break behind its hyphen
  UINT m_nNotifyMessage = 0;            // tells the parent of the mouse button: 1 down, 0 up
  CWnd* m_pHoverNotifyWnd = nullptr;    // hears at every painting whether the mouse is there

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  // Colours of one's own stay.
  LRESULT OnSysColorChange(WPARAM, LPARAM) override { return 0; }
  DWORD DrawFace(HDC context, CRect& area) override;
  DWORD DrawFrame(HDC context, const RECT& area) override;
  void DrawCaption(HDC context, const CString& caption, const CRect& item, CRect& area, bool isPressed,
                   bool isDisabled) override;

 private:
  struct Entries;
  LRESULT OnMouseButton(WPARAM, LPARAM);
  LRESULT OnCtlColor(WPARAM, LPARAM) { return 0; }
  LRESULT OnEraseBkgnd(WPARAM, LPARAM) { return m_bNoErase ? TRUE : Default(); }
  void Outline(HDC context, const RECT& area, COLORREF color) const;

  COLORREF m_crBorder, m_crHoverBorder, m_crFace, m_crText;
  BOOL m_bRoundedCorners = FALSE, m_bGradient = TRUE, m_bOutlineOnly = FALSE, m_bNoErase = FALSE;
  Shades m_argbShades;
};
