// What a control asks of the window that hosts it. The host implements these, so each is complete.
#pragma once

#include "platform/web/Variants.h"

// Used only through pointers below, so the names are enough.
struct IOleObject;
struct IMoniker;
struct IOleContainer;
struct IDataObject;
struct IDropTarget;
struct IOleInPlaceActiveObject;
struct IOleCommandTarget;
struct MSG;

// The browser keeps this one pointer to its host and asks it by QueryInterface for the others it
// needs, IOleInPlaceSite and IDocHostUIHandler. In all these interfaces the order of the methods
// is the order of the table that callers use: don't sort them or insert between them.
struct IOleClientSite : IUnknown {
  // Ask in the browser finds the identifier under this name, so an interface without kIid can't be
  // asked for.
  static constexpr GUID kIid{0x00000118, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT SaveObject() = 0;
  virtual HRESULT GetMoniker(DWORD assign, DWORD which, IMoniker** moniker) = 0;
  virtual HRESULT GetContainer(IOleContainer** container) = 0;
  virtual HRESULT ShowObject() = 0;
  virtual HRESULT OnShowWindow(BOOL show) = 0;
  virtual HRESULT RequestNewObjectLayout() = 0;
};
inline constexpr GUID IID_IOleClientSite = IOleClientSite::kIid;

struct IOleWindow : IUnknown {
  static constexpr GUID kIid{0x00000114, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  // Activation depends on this: unless it answers S_OK with a window that is known, no page is
  // made.
  virtual HRESULT GetWindow(HWND* window) = 0;
  virtual HRESULT ContextSensitiveHelp(BOOL enterMode) = 0;
};
inline constexpr GUID IID_IOleWindow = IOleWindow::kIid;

struct IOleInPlaceUIWindow : IOleWindow {
  static constexpr GUID kIid{0x00000115, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT GetBorder(RECT* border) = 0;
  virtual HRESULT RequestBorderSpace(const RECT* widths) = 0;
  virtual HRESULT SetBorderSpace(const RECT* widths) = 0;
  virtual HRESULT SetActiveObject(IOleInPlaceActiveObject* object, const char16_t* name) = 0;
};
inline constexpr GUID IID_IOleInPlaceUIWindow = IOleInPlaceUIWindow::kIid;

struct OLEMENUGROUPWIDTHS {
  LONG width[6];
};

// The methods of IOleWindow and IOleInPlaceUIWindow come first in the table, then these.
struct IOleInPlaceFrame : IOleInPlaceUIWindow {
  static constexpr GUID kIid{0x00000116, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT InsertMenus(HMENU shared, OLEMENUGROUPWIDTHS* widths) = 0;
  virtual HRESULT SetMenu(HMENU shared, HGLOBAL menu, HWND active) = 0;
  virtual HRESULT RemoveMenus(HMENU shared) = 0;
  virtual HRESULT SetStatusText(const char16_t* text) = 0;
  // IDocHostUIHandler has a method of the same name and parameters; in a class that implements
  // both, one override serves both.
  virtual HRESULT EnableModeless(BOOL enable) = 0;
  // Same name but other parameters than in IOleControlSite and IDocHostUIHandler, so a class that
  // implements several needs an override for each.
  virtual HRESULT TranslateAccelerator(MSG* message, WORD id) = 0;
};
inline constexpr GUID IID_IOleInPlaceFrame = IOleInPlaceFrame::kIid;

struct OLEINPLACEFRAMEINFO {
  UINT cb;
  BOOL fMDIApp;
  HWND hwndFrame;
  HANDLE haccel;
  UINT cAccelEntries;
};
// The members take 4 + 4 + 8 + 8 + 4 = 28 bytes, and the alignment of the handles rounds that up
// to 32. The check fails where handles have 4 bytes.
static_assert(sizeof(OLEINPLACEFRAMEINFO) == 32);

// The browser must get this from its client site, or activation fails. It calls only GetWindow;
// the notifications below don't come from it.
struct IOleInPlaceSite : IOleWindow {
  static constexpr GUID kIid{0x00000119, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
  virtual HRESULT CanInPlaceActivate() = 0;
  virtual HRESULT OnInPlaceActivate() = 0;
  virtual HRESULT OnUIActivate() = 0;
  virtual HRESULT GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT* place,
                                   RECT* clip, OLEINPLACEFRAMEINFO* info) = 0;
  virtual HRESULT Scroll(SIZE distance) = 0;
  virtual HRESULT OnUIDeactivate(BOOL undoable) = 0;
  virtual HRESULT OnInPlaceDeactivate() = 0;
  virtual HRESULT DiscardUndoState() = 0;
  virtual HRESULT DeactivateAndUndo() = 0;
  virtual HRESULT OnPosRectChange(const RECT* place) = 0;
};
inline constexpr GUID IID_IOleInPlaceSite = IOleInPlaceSite::kIid;

struct POINTF {
  float x, y;
};

struct IOleControlSite : IUnknown {
  static constexpr GUID kIid{0xB196B289, 0xBAB4, 0x101A, {0xB6, 0x9C, 0, 0xAA, 0, 0x34, 0x1D, 0x07}};
  virtual HRESULT OnControlInfoChanged() = 0;
  virtual HRESULT LockInPlaceActive(BOOL lock) = 0;
  virtual HRESULT GetExtendedControl(IDispatch** control) = 0;
  // Himetric units are hundredths of a millimetre, 2540 to the inch, and whole numbers; the
  // container's side may have fractions. The flags tell the direction, so either pointer can be
  // the input.
  virtual HRESULT TransformCoords(POINT* himetric, POINTF* container, DWORD flags) = 0;
  virtual HRESULT TranslateAccelerator(MSG* message, DWORD modifiers) = 0;
  virtual HRESULT OnFocus(BOOL gotFocus) = 0;
  virtual HRESULT ShowPropertyFrame() = 0;
};
inline constexpr GUID IID_IOleControlSite = IOleControlSite::kIid;

// Single bits, to be combined: 0x1 and 0x8 give 0x9. The browser tests only
// DOCHOSTUIFLAG_SCROLL_NO and passes over the others.
inline constexpr DWORD DOCHOSTUIFLAG_DIALOG = 0x1;
inline constexpr DWORD DOCHOSTUIFLAG_NO3DBORDER = 0x4;
inline constexpr DWORD DOCHOSTUIFLAG_SCROLL_NO = 0x8;
inline constexpr DWORD DOCHOSTUIFLAG_OVERRIDEBEHAVIORFACTORY = 0x400;

// Whoever asks sets cbSize and clears the rest, so a member the host leaves alone reads as zero or
// null.
struct DOCHOSTUIINFO {
  ULONG cbSize;
  DWORD dwFlags, dwDoubleClick;
  char16_t *pchHostCss, *pchHostNS;
};

// Optional for a host: without it the page keeps its own menu and may scroll.
struct IDocHostUIHandler : IUnknown {
  static constexpr GUID kIid{0xBD3F23C0, 0xD43E, 0x11CF, {0x89, 0x3B, 0, 0xAA, 0, 0xBD, 0xCE, 0x1A}};
  // The browser passes null for the last two arguments, so an implementation has to check them
  // before use.
  virtual HRESULT ShowContextMenu(DWORD id, POINT* place, IUnknown* commandTarget, IDispatch* object) = 0;
  virtual HRESULT GetHostInfo(DOCHOSTUIINFO* info) = 0;
  virtual HRESULT ShowUI(DWORD id, IOleInPlaceActiveObject* object, IOleCommandTarget* commandTarget,
                         IOleInPlaceFrame* frame, IOleInPlaceUIWindow* document) = 0;
  virtual HRESULT HideUI() = 0;
  virtual HRESULT UpdateUI() = 0;
  virtual HRESULT EnableModeless(BOOL enable) = 0;
  virtual HRESULT OnDocWindowActivate(BOOL activate) = 0;
  virtual HRESULT OnFrameWindowActivate(BOOL activate) = 0;
  virtual HRESULT ResizeBorder(const RECT* border, IOleInPlaceUIWindow* window, BOOL isFrame) = 0;
  virtual HRESULT TranslateAccelerator(MSG* message, const GUID* group, DWORD id) = 0;
  virtual HRESULT GetOptionKeyPath(char16_t** key, DWORD reserved) = 0;
  virtual HRESULT GetDropTarget(IDropTarget* own, IDropTarget** target) = 0;
  virtual HRESULT GetExternal(IDispatch** object) = 0;
  virtual HRESULT TranslateUrl(DWORD reserved, char16_t* address, char16_t** translated) = 0;
  virtual HRESULT FilterDataObject(IDataObject* data, IDataObject** filtered) = 0;
};
inline constexpr GUID IID_IDocHostUIHandler = IDocHostUIHandler::kIid;
