// What the two pages of the main dialog share: their dark ground, the colours of their texts, Cancel and
// Help.
#pragma once

#include "platform/classlib/Dialog.h"
#include "platform/classlib/GdiObjects.h"
#include "ui/buttons/QELButtonST.h"

class CFacebookMainDlg;

class CFacebookDialogBase : public CDialog {
 public:
  CFacebookDialogBase(CFacebookMainDlg* owner, UINT id);

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  // Enter presses no button here that isn't chosen.
  void OnOK() override {}
  void OnCancel() override;
  BOOL OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* result) override;
  virtual HBRUSH CtlColor(HDC context, CWnd* control, UINT kind);
  void OnHelp();

  // In the middle of the band below the groove, as high as they are.
  void PlaceInBand(std::initializer_list<int> controls);
  // The uploader's look for a push button; an empty caption stays as it is.
  void StyleButton(CQELButtonST& button, const CString& caption);

  bool m_isGrey = false;  // the labels
  CFacebookMainDlg* m_owner;
  CBrush m_brBackground;
  CFont m_fontButtons;

 private:
  struct Entries;
  LRESULT OnEraseBkgnd(WPARAM context, LPARAM);
  LRESULT OnCtlColor(WPARAM context, LPARAM control);
};

// Arial, as high as the screen's steps make 16.
HFONT CreateButtonFont();
void StyleUploaderButton(CQELButtonST& button, HFONT font);
