// An edit field with a thin frame in a colour of its own, which can hold one line in the middle of its
// height.
#pragma once

#include "platform/classlib/Controls.h"

class CQELEdit : public CEdit {
 public:
  static const CRuntimeClass classCQELEdit;
  const CRuntimeClass* GetRuntimeClass() const override { return &classCQELEdit; }

  // None of these repaints.
  void SetDrawFrame(BOOL draw) { m_bDrawFrame = draw; }
  // Without one it lies between the colours of text and background.
  void SetFrameColor(COLORREF color) { m_crFrame = color; }
  // Tells the parent of texts that the program sets, as a field of one line does by itself.
  void SetNotifyOnSetText(BOOL notify) { m_bNotifyOnSetText = notify; }
  void SetEraseBackground(BOOL erase) { m_bEraseBackground = erase; }
  void SetVCenter(BOOL center) { m_bVCenter = center; }
  // The next look at the field finds its middle anew.
  void ResetBands();

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  BOOL PreTranslateMessage(MSG* message) override;

 private:
  struct Entries;
  LRESULT OnNcPaint(WPARAM, LPARAM);
  LRESULT OnSetText(WPARAM, LPARAM);
  LRESULT OnFocus(WPARAM, LPARAM);
  LRESULT OnEraseBkgnd(WPARAM, LPARAM);
  LRESULT OnNcCalcSize(WPARAM, LPARAM sizes);
  LRESULT OnGetDlgCode(WPARAM, LPARAM);

  void AskColors(HDC context) const;
  void ComputeBands();
  int MeasureText() const;

  BOOL m_bDrawFrame = TRUE, m_bNotifyOnSetText = FALSE, m_bEraseBackground = TRUE, m_bVCenter = FALSE;
  COLORREF m_crFrame = 0xFFFFFFFF;
  CRect m_rcBandBottom, m_rcBandTop;  // outside the text, in the window's own coordinates
  bool m_hasBands = false;
};
