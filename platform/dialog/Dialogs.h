// Dialogs: windows made from templates, with the keyboard's way through their controls.
#pragma once

#include "platform/Types.h"

struct MSG;
struct DLGTEMPLATE;

// Answers TRUE for what it has handled. What the sender is to get goes to DWLP_MSGRESULT, but for the colours
// of controls and WM_INITDIALOG, where the answer itself counts.
using DLGPROC = INT_PTR (*)(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

inline constexpr DWORD DS_3DLOOK = 0x0004;
inline constexpr DWORD DS_SETFONT = 0x0040;
inline constexpr DWORD DS_MODALFRAME = 0x0080;
inline constexpr DWORD DS_CONTROL = 0x0400;
inline constexpr DWORD DS_CENTER = 0x0800;

inline constexpr int DWLP_MSGRESULT = 0, DWLP_DLGPROC = 8, DWLP_USER = 16;

inline constexpr UINT DM_GETDEFID = 0x0400;  // the number and DC_HASDEFID, or 0
inline constexpr UINT DM_SETDEFID = 0x0401;
inline constexpr WORD DC_HASDEFID = 0x534B;

// Dialogs live on the windows' thread, whichever asks for them.
HWND CreateDialogParamW(HINSTANCE module, const char16_t* name, HWND parent, DLGPROC procedure,
                        LPARAM parameter);
// On the windows' thread only.
HWND CreateDialogIndirectParamW(HINSTANCE module, const DLGTEMPLATE* dialog, HWND parent, DLGPROC procedure,
                                LPARAM parameter);

// Shows the dialog and waits for its end, while the owner can't be used. The result of EndDialog, or -1 when
// there was no dialog to show.
INT_PTR DialogBoxParamW(HINSTANCE module, const char16_t* name, HWND owner, DLGPROC procedure,
                        LPARAM parameter);
INT_PTR DialogBoxIndirectParamW(HINSTANCE module, const DLGTEMPLATE* dialog, HWND owner, DLGPROC procedure,
                                LPARAM parameter);
BOOL EndDialog(HWND dialog, INT_PTR result);

LRESULT DefDlgProcW(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam);

// F1 brings this to the control that has the keyboard, with WM_HELP. Who doesn't want it hands it to what is
// around.
struct HELPINFO {
  UINT cbSize;
  int iContextType, iCtrlId;
  HANDLE hItemHandle;  // the control
  DWORD_PTR dwContextId;
  POINT MousePos;
};
inline constexpr int HELPINFO_WINDOW = 1;

// Takes the keys that move between controls or press a button, and hands everything else to its window. FALSE
// for a message that isn't the dialog's. It may be any window with controls.
BOOL IsDialogMessageW(HWND dialog, MSG* message);
// The next control that the Tab key reaches; the given one when there is no other.
HWND GetNextDlgTabItem(HWND dialog, HWND control, BOOL previous);
HWND GetNextDlgGroupItem(HWND dialog, HWND control, BOOL previous);

BOOL SetDlgItemTextW(HWND dialog, int id, const char16_t* text);
UINT GetDlgItemTextW(HWND dialog, int id, char16_t* text, int size);
BOOL CheckDlgButton(HWND dialog, int id, UINT check);
UINT IsDlgButtonChecked(HWND dialog, int id);
