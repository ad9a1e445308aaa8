// The browser as a control, "Shell.Explorer": how its host embeds it, drives it, and hears from it. Only what
// hosts call is here.
#pragma once

#include "platform/web/ControlSite.h"

inline constexpr DWORD OLECLOSE_NOSAVE = 1;
inline constexpr LONG OLEIVERB_SHOW = -1, OLEIVERB_HIDE = -3, OLEIVERB_UIACTIVATE = -4,
                      OLEIVERB_INPLACEACTIVATE = -5;

struct IOleObject : IUnknown {
  static constexpr GUID kIid{0x00000112, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT SetClientSite(IOleClientSite* site) = 0;
  virtual HRESULT Close(DWORD saveOption) = 0;
  virtual HRESULT DoVerb(LONG verb, MSG* message, IOleClientSite* site, LONG index, HWND parent,
                         const RECT* place) = 0;
};
inline constexpr GUID IID_IOleObject = IOleObject::kIid;

struct IPersistStreamInit : IUnknown {
  static constexpr GUID kIid{0x7FD52380, 0x4E07, 0x101B, {0xAE, 0x2D, 0x08, 0, 0x2B, 0x2E, 0xC7, 0x13}};
  virtual HRESULT InitNew() = 0;
};
inline constexpr GUID IID_IPersistStreamInit = IPersistStreamInit::kIid;

struct IOleInPlaceObject : IUnknown {
  static constexpr GUID kIid{0x00000113, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT InPlaceDeactivate() = 0;
  virtual HRESULT UIDeactivate() = 0;
  // In the host window.
  virtual HRESULT SetObjectRects(const RECT* place, const RECT* clip) = 0;
};
inline constexpr GUID IID_IOleInPlaceObject = IOleInPlaceObject::kIid;

struct IOleInPlaceActiveObject : IUnknown {
  static constexpr GUID kIid{0x00000117, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  // S_OK when the control used the key.
  virtual HRESULT TranslateAccelerator(MSG* message) = 0;
};
inline constexpr GUID IID_IOleInPlaceActiveObject = IOleInPlaceActiveObject::kIid;

// One sink at a time hears the events.
struct IConnectionPoint : IUnknown {
  static constexpr GUID kIid{0xB196B286, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 0x07}};
  virtual HRESULT Advise(IUnknown* sink, DWORD* cookie) = 0;
  virtual HRESULT Unadvise(DWORD cookie) = 0;
};

struct IConnectionPointContainer : IUnknown {
  static constexpr GUID kIid{0xB196B284, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 0x07}};
  virtual HRESULT FindConnectionPoint(const GUID& events, IConnectionPoint** point) = 0;
};
inline constexpr GUID IID_IConnectionPointContainer = IConnectionPointContainer::kIid;

struct IWebBrowser : IDispatch {
  static constexpr GUID kIid{0xEAB22AC1, 0x30C1, 0x11CF, {0xA7, 0xEB, 0, 0, 0xC0, 0x5B, 0xAE, 0x0B}};
  virtual HRESULT Navigate(BSTR address, VARIANT* flags, VARIANT* frame, VARIANT* postData,
                           VARIANT* headers) = 0;
  virtual HRESULT Refresh() = 0;
  virtual HRESULT Stop() = 0;
};
inline constexpr GUID IID_IWebBrowser = IWebBrowser::kIid;

inline constexpr int OLECMDID_OPTICAL_ZOOM = 63;
inline constexpr int OLECMDEXECOPT_DODEFAULT = 0;

struct IWebBrowser2 : IWebBrowser {
  static constexpr GUID kIid{0xD30C1661, 0xCDAF, 0x11D0, {0x8A, 0x3E, 0, 0xC0, 0x4F, 0xC9, 0xE2, 0x6E}};
  // An address; lists of shell items lead nowhere here.
  virtual HRESULT Navigate2(VARIANT* address, VARIANT* flags, VARIANT* frame, VARIANT* postData,
                            VARIANT* headers) = 0;
  // The zoom in percent: set from the first value, told in the second.
  virtual HRESULT ExecWB(int command, int option, VARIANT* in, VARIANT* out) = 0;
  // The browser asks the user nothing.
  virtual HRESULT put_Silent(VARIANT_BOOL silent) = 0;
  virtual HRESULT put_RegisterAsDropTarget(VARIANT_BOOL accept) = 0;
};
inline constexpr GUID IID_IWebBrowser2 = IWebBrowser2::kIid;

// The events, which come as calls by number.
inline constexpr GUID DIID_DWebBrowserEvents2{
    0x34A715A0, 0x6587, 0x11D0, {0x92, 0x4A, 0, 0x20, 0xAF, 0xC7, 0xAC, 0x4D}};
inline constexpr LONG DISPID_STATUSTEXTCHANGE = 102, DISPID_DOWNLOADCOMPLETE = 104,
                      DISPID_COMMANDSTATECHANGE = 105, DISPID_DOWNLOADBEGIN = 106,
                      DISPID_PROPERTYCHANGE = 112, DISPID_TITLECHANGE = 113, DISPID_BEFORENAVIGATE2 = 250,
                      DISPID_NAVIGATECOMPLETE2 = 252, DISPID_WINDOWCLOSING = 263, DISPID_NAVIGATEERROR = 271;
inline constexpr LONG CSC_NAVIGATEFORWARD = 1, CSC_NAVIGATEBACK = 2;

inline constexpr GUID CLSID_WebBrowser{
    0x8856F961, 0x340A, 0x11D0, {0xA9, 0x6B, 0, 0xC0, 0x4F, 0xD7, 0x05, 0xA2}};

namespace platform {

IUnknown* NewBrowserObject();

}  // namespace platform
