// A progress bar with round ends. It glides to the place that it is given; while nobody knows how long
// something takes, a piece of it runs from left to right.
#pragma once

#include "platform/classlib/GdiObjects.h"
#include "platform/classlib/Wnd.h"

class CQELProgress : public CWnd {
 public:
  // The caller shows it.
  virtual BOOL Create(const RECT& place, CWnd* parent, UINT id);

  void SetBarColor(COLORREF color);
  void SetTrackColor(COLORREF color);
  // Both do nothing while it is busy.
  void SetRange(int lower, int upper);
  void SetPos(int position);

  void StartAnimation();
  void StopAnimation();

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  // From the left end up to that length.
  virtual void DrawBar(HDC context, const CRect& bounds, int length, COLORREF color) const;
  virtual void RecreateBackBuffer();

 private:
  struct Entries;
  LRESULT OnPaint(WPARAM, LPARAM);
  LRESULT OnTimer(WPARAM id, LPARAM);
  LRESULT OnDestroy(WPARAM, LPARAM);
  LRESULT OnSize(WPARAM, LPARAM);

  COLORREF m_crBar = 0x0066FF, m_crTrack = 0xFFFFFF;
  int m_nUpper = 100, m_nLower = 0, m_nShown = 0, m_nTarget = 0;
  bool m_bBusy = false;
  CBitmap m_bmpBack;
};
