// A push button that draws itself: a face, a frame, a picture and the caption, in colours for each state. It
// can be flat and light up below the mouse, act as a check box, drop down a menu, open a link and play
// sounds.
#pragma once

#include <array>
#include <span>

#include "platform/classlib/Controls.h"
#include "platform/classlib/GdiObjects.h"
#include "ui/buttons/ButtonPictures.h"
#include "ui/menu/BCMenu.h"

class CButtonST : public CButton {
 public:
  CButtonST();
  ~CButtonST() override;

  // What the setters answer.
  enum Result : DWORD {
    kOk = 0,
    kNoImage = 1,
    kNoMask = 2,
    kWrongColor = 3,
    kWrongAlignment = 4,
    kWrongArgument = 5,
    kWrongPressedStyle = 6
  };

  // For each of the three states a face and, after it, a caption.
  enum ColorIndex : uint8_t { kHotFace, kHotText, kNormalFace, kNormalText, kFocusFace, kFocusText, kColors };
  DWORD ResetColors(BOOL repaint = TRUE);
  DWORD SetColor(uint8_t index, COLORREF color, BOOL repaint = TRUE);
  DWORD GetColor(uint8_t index, COLORREF* color) const;
  // Lighter or darker by up to 255, as far as the hue stays.
  DWORD ShiftColor(uint8_t index, short shift, BOOL repaint = TRUE);

  // Only as a check box.
  DWORD SetChecked(int checked, BOOL repaint = TRUE);
  int IsChecked() const { return m_nCheck; }
  BOOL IsDefaultButton() const { return m_bIsDefault; }

  DWORD SetFlat(BOOL flat, BOOL repaint = TRUE);
  // The picture: 0 beside the caption, 1 above it, 2 on its right, 3 below it.
  DWORD SetImageAlignment(uint8_t alignment, BOOL repaint = TRUE);
  // How far a pressed button's content moves: 0 to the lower right, 1 only down.
  DWORD SetPressedShift(uint8_t style, BOOL repaint = TRUE);
  DWORD SetDrawBorder(BOOL draw, BOOL repaint = TRUE);
  DWORD SetFocusRectInFlat(BOOL draw, BOOL repaint = TRUE);
  // Whether it lights up while another program is in front.
  DWORD SetTrackWhenInactive(BOOL track);

  // The parent shows through.
  void EnableTransparency(BOOL repaint = TRUE);
  void SetPressedBackground(BOOL paint, BOOL repaint = TRUE);
  DWORD CaptureBackground(HDC context);
  void SetTransparentFill(COLORREF color);

  DWORD SetLink(const char16_t* link);
  // A menu of the resources, whose first part drops down at a click; 0 takes it away. The owner gets its
  // commands. The style is 1 for flat, else 0; a toolbar can lend its pictures, without their background.
  DWORD LoadDropDownMenu(int menu, HWND owner, int style, int toolbar, SIZE image, COLORREF background,
                         BOOL repaint = TRUE);
  // Told before the menu shows, with the menu object as wParam.
  DWORD SetMenuNotify(HWND window, UINT message, LPARAM parameter);
  DWORD SetCursorResource(int number, BOOL repaint = TRUE);
  // A file's name, or a resource of the module.
  DWORD SetSound(const char16_t* sound, HMODULE module, BOOL onClick, BOOL async);
  void SetTipText(const char16_t* text, BOOL activate = TRUE);
  void SetTipText(int number, BOOL activate = TRUE);
  void ActivateTip(BOOL active);
  DWORD UseBalloonTip();
  void CancelHover();

  // The button owns the pictures from here on. In place of the second one it can make a copy of the first.
  static inline const HICON kGreyIcon = reinterpret_cast<HICON>(intptr_t{-2});
  static inline const HICON kDarkerIcon = reinterpret_cast<HICON>(intptr_t{-3});
  static inline const HBITMAP kGreyBitmap = reinterpret_cast<HBITMAP>(intptr_t{-2});
  static inline const HBITMAP kDarkerBitmap = reinterpret_cast<HBITMAP>(intptr_t{-3});
  DWORD SetIcons(HICON hot, HICON normal = nullptr);
  DWORD SetIcons(int hot, int hotWidth, int hotHeight, int normal, int normalWidth, int normalHeight);
  DWORD SetIcons(int hot, int normal = 0) { return SetIcons(hot, 0, 0, normal, 0, 0); }
  DWORD SetBitmaps(HBITMAP hot, COLORREF hotTransparent, HBITMAP normal = nullptr,
                   COLORREF normalTransparent = 0);
  DWORD SetBitmaps(int hot, COLORREF hotTransparent, int normal = 0, COLORREF normalTransparent = 0);
  void SetDisabledIcon(int number, SIZE size);
  void FitToImage();
  void ReleaseImages();

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  void PreSubclassWindow() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void DrawItem(DRAWITEMSTRUCT* item) override;

  virtual LRESULT OnSysColorChange(WPARAM, LPARAM);
  // Reduces the area to what is left for picture and caption.
  virtual DWORD DrawFace(HDC context, CRect& area);
  virtual DWORD DrawFrame(HDC context, const RECT& area);
  virtual void DrawIconImage(HDC context, bool hasCaption, const CRect& item, CRect& caption, bool isPressed,
                             bool isDisabled);
  virtual void DrawDisabledIconImage(HDC context, bool hasCaption, const CRect& item, CRect& caption,
                                     bool isPressed, bool isDisabled);
  virtual void DrawBitmapImage(HDC context, bool hasCaption, const CRect& item, CRect& caption,
                               bool isPressed, bool isDisabled);
  virtual void DrawCaption(HDC context, const CString& caption, const CRect& item, CRect& area,
                           bool isPressed, bool isDisabled);

  LRESULT OnNoBrush(WPARAM, LPARAM);
  bool IsHot() const { return m_bMouseOnButton || m_bIsPressed; }
  // The face's colour for the present state; the caption's is the next one.
  uint8_t GetStateColor() const { return IsHot() ? kHotFace : m_bIsFocused ? kFocusFace : kNormalFace; }
  DWORD Repaint(BOOL wanted, DWORD result = kOk);
  // What lies below the button, as the parent paints it.
  void PaintParent(HDC context);

  POINT m_ptImageOrg = {3, 3}, m_ptPressedOffset = {1, 1};
  BOOL m_bIsFlat = TRUE, m_bMouseOnButton = FALSE;
  BOOL m_bTransparent = FALSE, m_bPressedBackground = FALSE;
  BOOL m_bIsPressed = FALSE, m_bIsFocused = FALSE, m_bIsDisabled = FALSE;  // as it is being drawn
  BOOL m_bIsDefault = FALSE, m_bIsCheckBox = FALSE;
  uint8_t m_byAlign = 0;
  BOOL m_bDrawBorder = TRUE, m_bDrawFlatFocus = FALSE;
  BOOL m_bDrawArrow = FALSE;  // downwards, at the right
  COLORREF m_crArrow = 0;
  std::array<COLORREF, kColors> m_crColors;

 private:
  struct Entries;
  LRESULT OnSetCursor(WPARAM, LPARAM);
  LRESULT OnLeaveState(WPARAM, LPARAM);
  LRESULT OnMouseMove(WPARAM, LPARAM);
  LRESULT OnActivate(WPARAM state, LPARAM);
  LRESULT OnEnable(WPARAM isEnabled, LPARAM);
  LRESULT OnGetDlgCode(WPARAM, LPARAM);
  LRESULT OnSetStyle(WPARAM style, LPARAM redraw);
  LRESULT OnMouseLeave(WPARAM, LPARAM);
  LRESULT OnSetCheck(WPARAM check, LPARAM);
  LRESULT OnGetCheck(WPARAM, LPARAM) { return m_nCheck; }
  LRESULT OnMenuChar(WPARAM letter, LPARAM menu);
  LRESULT OnMeasureItem(WPARAM, LPARAM request);
  BOOL OnChildNotify(UINT message, WPARAM wParam, LPARAM lParam, LRESULT* result) override;
  void Click();
  void ShowMenu();

  struct Sound {
    CString name;
    const char16_t* resource = nullptr;
    HMODULE module = nullptr;
    DWORD flags = 0;
    void Play() const;
  };

  void EnsureTip();
  void DropBackground();
  bool MakeBackground(HDC like);
  void DrawArrow(HDC context, const CRect& box) const;
  int WhichImage(bool isPressed, bool hasSecond) const;
  CRect PlaceImage(bool hasCaption, const CRect& item, CRect& caption, bool isPressed, SIZE image) const;

  BCMenu m_menuPopup;
  HWND m_hMenuOwner = nullptr;
  struct ButtonMenuNotify {
    HWND hWnd = nullptr;
    UINT nMessage = 0;
    LPARAM lParam = 0;
  } m_menuNotify;
  BOOL m_bMenuDisplayed = FALSE;
  COLORREF m_crTransparentFill = 0;
  BOOL m_bTransparentFill = FALSE;
  HCURSOR m_hCursor = nullptr;
  CToolTipCtrl m_tipCtrl;
  HDC m_dcBk = nullptr;
  CBitmap m_bmpBk;
  HGDIOBJ m_pbmpOldBk = nullptr;
  SIZE m_backgroundSize = {0, 0};
  BOOL m_bTrackWhenInactive = TRUE;
  int m_nCheck = 0;
  DWORD m_dwTipStyle = TTS_NOPREFIX;
  CString m_szLink;
  ButtonIcon m_disabledIcon;
  std::array<ButtonIcon, 2> m_icons;      // while it is hot, and at rest
  std::array<ButtonBitmap, 2> m_bitmaps;  // the same; a button has either
  std::array<Sound, 2> m_sounds;          // as the mouse comes, and at a click
};
