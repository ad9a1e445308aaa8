// Push buttons, check boxes, radio buttons and group boxes: windows of the class "Button".
#pragma once

#include "platform/Types.h"

// The kind is in the style's low four bits.
inline constexpr DWORD BS_PUSHBUTTON = 0x00;
inline constexpr DWORD BS_DEFPUSHBUTTON = 0x01;
inline constexpr DWORD BS_CHECKBOX = 0x02;
inline constexpr DWORD BS_AUTOCHECKBOX = 0x03;
inline constexpr DWORD BS_RADIOBUTTON = 0x04;
inline constexpr DWORD BS_GROUPBOX = 0x07;
inline constexpr DWORD BS_AUTORADIOBUTTON = 0x09;
inline constexpr DWORD BS_OWNERDRAW = 0x0B;
inline constexpr DWORD BS_TYPEMASK = 0x0F;
inline constexpr DWORD BS_MULTILINE = 0x2000;

inline constexpr UINT BM_GETCHECK = 0x00F0;
inline constexpr UINT BM_SETCHECK = 0x00F1;
inline constexpr UINT BM_SETSTYLE = 0x00F4;  // lParam: whether to paint it anew
inline constexpr UINT BM_CLICK = 0x00F5;

inline constexpr int BST_UNCHECKED = 0, BST_CHECKED = 1, BST_INDETERMINATE = 2;
inline constexpr int BN_CLICKED = 0;
