// What a control tells its parent with WM_NOTIFY.
#pragma once

#include "platform/Types.h"

struct NMHDR {
  HWND hwndFrom;
  UINT_PTR idFrom;
  UINT code;
};

inline constexpr UINT NM_CLICK = static_cast<UINT>(-2);
inline constexpr UINT NM_DBLCLK = static_cast<UINT>(-3);
inline constexpr UINT NM_CUSTOMDRAW = static_cast<UINT>(-12);

// The steps of a control's own drawing. The answer says which more the parent wants to see, and whether it
// has drawn the item itself.
inline constexpr DWORD CDDS_PREPAINT = 1, CDDS_POSTPAINT = 2, CDDS_ITEMPREPAINT = 0x10001;
inline constexpr LRESULT CDRF_DODEFAULT = 0, CDRF_SKIPDEFAULT = 0x04;
inline constexpr LRESULT CDRF_NOTIFYPOSTPAINT = 0x10, CDRF_NOTIFYITEMDRAW = 0x20;

inline constexpr UINT CDIS_SELECTED = 0x01, CDIS_FOCUS = 0x10;
struct NMCUSTOMDRAW {
  NMHDR hdr;
  DWORD dwDrawStage;
  HDC hdc;
  RECT rc;
  UINT_PTR dwItemSpec;
  UINT uItemState;
  LPARAM lItemlParam;
};
