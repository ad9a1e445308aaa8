// Pictures or rows to look through and choose from: windows of the class "SysListView32".
#pragma once

#include "platform/controls/Notify.h"

inline constexpr char16_t WC_LISTVIEWW[] = u"SysListView32";

inline constexpr DWORD LVS_ICON = 0x0000;
inline constexpr DWORD LVS_REPORT = 0x0001;  // rows under columns with titles
inline constexpr DWORD LVS_SINGLESEL = 0x0004;
inline constexpr DWORD LVS_SHOWSELALWAYS = 0x0008;
inline constexpr DWORD LVS_TYPEMASK = 0x0003;

inline constexpr UINT LVIF_TEXT = 0x01, LVIF_IMAGE = 0x02, LVIF_PARAM = 0x04, LVIF_STATE = 0x08;
inline constexpr UINT LVIS_FOCUSED = 0x01, LVIS_SELECTED = 0x02;
// With LVS_EX_CHECKBOXES: 1 is a clear box, 2 a ticked one.
inline constexpr UINT LVIS_STATEIMAGEMASK = 0xF000;
constexpr UINT INDEXTOSTATEIMAGEMASK(UINT index) { return index << 12; }

// In place of a text: the list asks for it with LVN_GETDISPINFOW whenever it needs it. That holds for all
// texts of the item that aren't set.
inline char16_t* const LPSTR_TEXTCALLBACKW = reinterpret_cast<char16_t*>(intptr_t{-1});

struct LVITEMW {
  UINT mask;
  int iItem, iSubItem;
  UINT state, stateMask;
  char16_t* pszText;
  int cchTextMax, iImage;
  LPARAM lParam;
};

inline constexpr int LVSIL_NORMAL = 0, LVSIL_SMALL = 1;  // for icons; for rows
inline constexpr UINT LVM_SETIMAGELIST = 0x1003;         // the list stays the caller's
inline constexpr UINT LVM_GETITEMCOUNT = 0x1004;
inline constexpr UINT LVM_DELETEITEM = 0x1008;
inline constexpr UINT LVM_DELETEALLITEMS = 0x1009;

inline constexpr UINT LVNI_FOCUSED = 0x01, LVNI_SELECTED = 0x02;
inline constexpr UINT LVM_GETNEXTITEM = 0x100C;  // after the item in wParam; -1 begins

inline constexpr int LVIR_BOUNDS = 0;
inline constexpr UINT LVM_GETITEMRECT = 0x100E;

inline constexpr UINT LVHT_NOWHERE = 0x01, LVHT_ONITEMICON = 0x02, LVHT_ONITEMLABEL = 0x04;
inline constexpr UINT LVHT_ONITEMSTATEICON = 0x08;
inline constexpr UINT LVHT_ONITEM = LVHT_ONITEMICON | LVHT_ONITEMLABEL | LVHT_ONITEMSTATEICON;
struct LVHITTESTINFO {
  POINT pt;
  UINT flags;
  int iItem, iSubItem;
};
inline constexpr UINT LVM_HITTEST = 0x1012;

inline constexpr UINT LVM_ENSUREVISIBLE = 0x1013;
inline constexpr UINT LVM_REDRAWITEMS = 0x1015;
inline constexpr UINT LVM_GETCOLUMNWIDTH = 0x101D;
inline constexpr int LVSCW_AUTOSIZE = -1;  // as wide as what is in it
inline constexpr UINT LVM_SETCOLUMNWIDTH = 0x101E;
inline constexpr UINT LVM_GETCOUNTPERPAGE = 0x1028;
inline constexpr UINT LVM_SETITEMSTATE = 0x102B;
inline constexpr UINT LVM_GETITEMSTATE = 0x102C;
inline constexpr UINT LVM_GETSELECTEDCOUNT = 0x1032;
// `data` goes with every call; the order of equal items stays.
using PFNLVCOMPARE = int (*)(LPARAM first, LPARAM second, LPARAM data);
inline constexpr UINT LVM_SORTITEMS = 0x1030;       // the data, the function
inline constexpr UINT LVM_SETICONSPACING = 0x1035;  // width and height in lParam
inline constexpr DWORD LVS_EX_SUBITEMIMAGES = 0x02;
inline constexpr DWORD LVS_EX_CHECKBOXES = 0x04;     // in rows that are inserted from then on
inline constexpr DWORD LVS_EX_FULLROWSELECT = 0x20;  // as it always is here
inline constexpr UINT LVM_SETEXTENDEDLISTVIEWSTYLE = 0x1036;
inline constexpr UINT LVM_GETEXTENDEDLISTVIEWSTYLE = 0x1037;
inline constexpr UINT LVM_GETITEMW = 0x104B;
inline constexpr UINT LVM_SETITEMW = 0x104C;
inline constexpr UINT LVM_INSERTITEMW = 0x104D;
inline constexpr UINT LVM_SETITEMTEXTW = 0x1074;

inline constexpr UINT LVCF_FMT = 0x01, LVCF_WIDTH = 0x02, LVCF_TEXT = 0x04, LVCF_SUBITEM = 0x08;
inline constexpr int LVCFMT_LEFT = 0;
struct LVCOLUMNW {  // shows the text of its own number unless LVCF_SUBITEM names another
  UINT mask;
  int fmt, cx;
  char16_t* pszText;
  int cchTextMax, iSubItem;
};
inline constexpr UINT LVM_INSERTCOLUMNW = 0x1061;

inline constexpr UINT LVN_ITEMCHANGED = static_cast<UINT>(-101);
struct NMLISTVIEW {
  NMHDR hdr;
  int iItem, iSubItem;
  UINT uNewState, uOldState, uChanged;
  POINT ptAction;
  LPARAM lParam;
};
inline constexpr UINT LVN_GETDISPINFOW = static_cast<UINT>(-177);
struct NMLVDISPINFOW {
  NMHDR hdr;
  LVITEMW item;  // the text goes into its buffer, which holds an empty one
};
// Goes with NM_CUSTOMDRAW.
struct NMLVCUSTOMDRAW {
  NMCUSTOMDRAW nmcd;
  COLORREF clrText, clrTextBk;
  int iSubItem;
};
