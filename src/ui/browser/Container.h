// The place in a window where a control lives: makes it, places it, and answers what it asks.
#pragma once

#include "platform/web/BrowserControl.h"

// One object with one count of references behind all six interfaces. It starts with one.
class CContainer final : public IOleClientSite,
                         public IOleInPlaceSite,
                         public IOleInPlaceFrame,
                         public IOleControlSite,
                         public IDocHostUIHandler,
                         public IDispatch {
 public:
  // Belongs before CreateControl and ShowControl: the control gets this window as its parent and
  // asks for it while it is being activated.
  void SetHostWindow(HWND window) { m_hWndHost = window; }
  // Without success there is no control, and whatever is asked of it does nothing.
  void CreateControl(const char16_t* name);
  // Uses the place from the last SetLocation, an empty rectangle if there was none.
  void ShowControl(BOOL show);
  void UIActivateControl(BOOL activate);
  // Must be called before the last reference is dropped, as the destructor doesn't close the
  // control. Afterwards the container has no control, and calls that would reach one do nothing.
  void CloseControl();
  // Edges in the client coordinates of the host window, not a width and height.
  void SetLocation(int left, int top, int right, int bottom);
  // Nonzero when the control used the key.
  int TranslateAccelerator(MSG* message);

  // How the control is to behave: 0, or anything else for yes.
  void SetContextMenu(int value) { m_bContextMenu = value; }
  // This and the next setting work in reverse: 0 is what adds a flag to the answer of GetHostInfo.
  // A new value counts from the next time the control asks.
  void SetScrollBars(int value) { m_bScrollBars = value; }
  void SetNotDialog(int value) { m_bNotDialog = value; }
  void SetDropTarget(int value) { m_bDropTarget = value; }
  void SetNo3DBorder(int value) { m_bNo3DBorder = value; }
  // May be null or already destroyed; SetStatusText checks the window each time and still answers
  // S_OK.
  void SetStatusWindow(HWND window) { m_hWndStatus = window; }

  // Both with a reference for the caller, or null.
  IUnknown* GetControlUnknown();
  // Null also when the control exists but offers no IDispatch.
  IDispatch* GetDispatch();

  HRESULT QueryInterface(const GUID& iid, void** object) override;
  // A plain increment, so references have to be taken and released on one thread.
  ULONG AddRef() override { return ++m_cRef; }
  ULONG Release() override;

  // IOleClientSite
  HRESULT SaveObject() override { return E_NOTIMPL; }
  HRESULT GetMoniker(DWORD, DWORD, IMoniker**) override { return E_NOTIMPL; }
  // There is no surrounding object to enumerate, so the answer is null with an error.
  HRESULT GetContainer(IOleContainer** container) override;
  HRESULT ShowObject() override { return S_OK; }
  HRESULT OnShowWindow(BOOL) override { return S_OK; }
  HRESULT RequestNewObjectLayout() override { return E_NOTIMPL; }

  // IOleInPlaceSite, and the first two of IOleInPlaceFrame
  HRESULT GetWindow(HWND* window) override;
  HRESULT ContextSensitiveHelp(BOOL) override { return E_NOTIMPL; }
  // S_OK is the permission to activate in place; S_FALSE would refuse it.
  HRESULT CanInPlaceActivate() override { return S_OK; }
  HRESULT OnInPlaceActivate() override { return S_OK; }
  HRESULT OnUIActivate() override { return S_OK; }
  // Names this same object as the frame and no separate document window. The place is the host's
  // whole client area, whatever SetLocation said.
  HRESULT GetWindowContext(IOleInPlaceFrame** frame, IOleInPlaceUIWindow** document, RECT* place, RECT* clip,
                           OLEINPLACEFRAMEINFO* info) override;
  HRESULT Scroll(SIZE) override { return E_NOTIMPL; }
  HRESULT OnUIDeactivate(BOOL) override { return E_NOTIMPL; }
  HRESULT OnInPlaceDeactivate() override { return S_OK; }
  HRESULT DiscardUndoState() override { return E_NOTIMPL; }
  HRESULT DeactivateAndUndo() override { return E_NOTIMPL; }
  // The control's wish is acknowledged but not followed: m_rcPos changes through SetLocation only.
  HRESULT OnPosRectChange(const RECT*) override { return S_OK; }

  // IOleInPlaceFrame
  HRESULT GetBorder(RECT*) override { return E_NOTIMPL; }
  // The frame has no room for tool bars of the control, nor a menu to share, so the calls for
  // these are declined.
  HRESULT RequestBorderSpace(const RECT*) override { return E_NOTIMPL; }
  HRESULT SetBorderSpace(const RECT*) override { return E_NOTIMPL; }
  HRESULT SetActiveObject(IOleInPlaceActiveObject*, const char16_t*) override { return E_NOTIMPL; }
  HRESULT InsertMenus(HMENU, OLEMENUGROUPWIDTHS*) override { return E_NOTIMPL; }
  HRESULT SetMenu(HMENU, HGLOBAL, HWND) override { return E_NOTIMPL; }
  HRESULT RemoveMenus(HMENU) override { return E_NOTIMPL; }
  HRESULT SetStatusText(const char16_t* text) override;
  HRESULT EnableModeless(BOOL) override { return E_NOTIMPL; }
  // Three interfaces have a method of this name, told apart by their parameters: WORD for the
  // frame, DWORD for the control site, a GUID for the document host.
  HRESULT TranslateAccelerator(MSG*, WORD) override { return S_OK; }

  // IOleControlSite
  HRESULT OnControlInfoChanged() override { return E_NOTIMPL; }
  HRESULT LockInPlaceActive(BOOL) override { return E_NOTIMPL; }
  // Hands out the container itself, with a reference, as the object that extends the control.
  HRESULT GetExtendedControl(IDispatch** control) override;
  HRESULT TransformCoords(POINT*, POINTF*, DWORD) override { return E_NOTIMPL; }
  // S_FALSE says the site had no use for the key, so the control goes on with it.
  HRESULT TranslateAccelerator(MSG*, DWORD) override { return S_FALSE; }
  HRESULT OnFocus(BOOL) override { return E_NOTIMPL; }
  HRESULT ShowPropertyFrame() override { return E_NOTIMPL; }

  // IDocHostUIHandler: S_OK takes the question over, E_NOTIMPL leaves it to the control
  HRESULT ShowContextMenu(DWORD, POINT*, IUnknown*, IDispatch*) override {
    // S_OK claims that the host has shown a menu. As it shows none, a right click then brings up
    // nothing.
    return m_bContextMenu ? E_NOTIMPL : S_OK;
  }
  HRESULT GetHostInfo(DOCHOSTUIINFO* info) override;
  HRESULT ShowUI(DWORD, IOleInPlaceActiveObject*, IOleCommandTarget*, IOleInPlaceFrame*,
                 IOleInPlaceUIWindow*) override {
    return E_NOTIMPL;
  }
  HRESULT HideUI() override { return E_NOTIMPL; }
  HRESULT UpdateUI() override { return E_NOTIMPL; }
  HRESULT OnDocWindowActivate(BOOL) override { return E_NOTIMPL; }
  HRESULT OnFrameWindowActivate(BOOL) override { return E_NOTIMPL; }
  HRESULT ResizeBorder(const RECT*, IOleInPlaceUIWindow*, BOOL) override { return E_NOTIMPL; }
  HRESULT TranslateAccelerator(MSG*, const GUID*, DWORD) override { return E_NOTIMPL; }
  HRESULT GetOptionKeyPath(char16_t**, DWORD) override { return E_NOTIMPL; }
  HRESULT GetDropTarget(IDropTarget*, IDropTarget** target) override;
  // Leaves window.external in a page without an object of the host.
  HRESULT GetExternal(IDispatch**) override { return E_NOTIMPL; }
  HRESULT TranslateUrl(DWORD, char16_t*, char16_t**) override { return E_NOTIMPL; }
  HRESULT FilterDataObject(IDataObject*, IDataObject**) override { return E_NOTIMPL; }

  // IDispatch: the control's surroundings are all as it expects them
  HRESULT GetTypeInfoCount(UINT*) override { return E_NOTIMPL; }
  HRESULT GetTypeInfo(UINT, LCID, ITypeInfo**) override { return E_NOTIMPL; }
  HRESULT GetIDsOfNames(const GUID&, char16_t**, UINT, LCID, LONG* ids) override {
    *ids = DISPID_UNKNOWN;
    return DISP_E_UNKNOWNNAME;
  }
  // Controls ask for ambient properties this way. "Not found" lets them keep their own defaults.
  HRESULT Invoke(LONG, const GUID&, LCID, WORD, DISPPARAMS*, VARIANT*, EXCEPINFO*, UINT*) override {
    return DISP_E_MEMBERNOTFOUND;
  }

 private:
  // Private, so that the object can live only on the heap and go only through Release.
  ~CContainer() = default;
  void DoVerb(LONG verb, const RECT* place);

  ULONG m_cRef = 1;
  // Both windows belong to others; nothing here destroys them.
  HWND m_hWndHost = nullptr, m_hWndStatus = nullptr;
  // Null before CreateControl, after its failure and after CloseControl.
  platform::ComPtr<IUnknown> m_pUnknown;
  // Last place from SetLocation, handed over again with the verbs that show or activate.
  RECT m_rcPos = {};
  // Callers may pass a masked option bit, so test these for zero and don't compare them with 1.
  int m_bContextMenu = 0, m_bScrollBars = 0, m_bNotDialog = 0, m_bDropTarget = 0, m_bNo3DBorder = 0;
};
