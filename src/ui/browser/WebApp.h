// A child window with a browser in it. Derived classes override the handlers to follow what its pages do.
#pragma once

#include <optional>
#include <string>

#include "platform/web/BrowserControl.h"
#include "platform/window/Messages.h"
#include "ui/browser/Container.h"
#include "ui/browser/EventSink.h"

struct ITEMIDLIST;

// Knows where addresses of the module's own scheme lead.
class IWebAppCallback {
 public:
  virtual void Reserved() {}
  // Gets what follows the scheme. Nonzero when it has taken care of it; what it writes is then shown.
  virtual int TranslateSchemeUrl(const char16_t* address, char16_t* target, int size) = 0;

 protected:
  ~IWebAppCallback() = default;
};

class CWebApp {
 public:
  enum Option : DWORD {
    kContextMenu = 1,
    kScrollBars = 2,
    kNotDialog = 4,
    kDropTarget = 8,
    kNo3DBorder = 16,
  };

  CWebApp(DWORD options, IWebAppCallback* callback);
  virtual ~CWebApp() { TearDown(); }
  CWebApp(const CWebApp&) = delete;
  CWebApp& operator=(const CWebApp&) = delete;

  void RegisterWindowClass(HINSTANCE instance);
  void Create(HWND parent, int show);

  // Whether what a page leads to opens in the user's own browser. Pages that the program asks for stay here.
  void SetOpenLinksExternally(BOOL open);
  // Whether pages grow with the screen's resolution.
  void SetDpiZoom(BOOL zoom) { m_bDpiZoom = zoom; }

  void Navigate(const char16_t* address) { NavigateTo(address); }
  void NavigateTo(const char16_t* address);
  void NavigateToPidl(const ITEMIDLIST* list);
  void Stop();
  void Refresh();

  // Nonzero when the browser used the key.
  int TranslateAccelerator(MSG* message);
  int TranslateAccelerator(UINT message, WPARAM wParam, LPARAM lParam);
  void SetLocation(int width, int height);
  int UIActivate();

  // With a reference for the caller, or null.
  IConnectionPoint* FindConnectionPoint(const GUID& events);
  void AdviseEvents();
  void UnadviseEvents();

  virtual int IsSilent() { return 0; }
  virtual void OnStatusTextChange(const char16_t* text);
  virtual void OnTitleChange(const char16_t* title);
  virtual void OnDownloadBegin() {}
  virtual void OnDownloadComplete() {}
  virtual void OnPropertyChange(const char16_t*) {}
  virtual void OnCommandStateChange(int command, int enable);
  virtual void OnBeforeNavigate2(IDispatch* frame, VARIANT* address, VARIANT* flags, VARIANT* target,
                                 VARIANT* postData, VARIANT* headers, VARIANT_BOOL* cancel);
  virtual void OnNavigateComplete2(IDispatch* frame, VARIANT* address);
  virtual void OnNavigateError(IDispatch*, VARIANT*, VARIANT*, VARIANT*, VARIANT_BOOL*) {}
  virtual void OnWindowClosing(int, VARIANT_BOOL*) {}

  HWND m_hWnd = nullptr;

 protected:
  // None for what isn't text and can't be made it.
  static std::optional<std::u16string> TextOf(const VARIANT* value);

  int m_bCanGoForward = 0, m_bCanGoBack = 0;

 private:
  static LRESULT WindowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
  void OnCreate(HWND window);
  void TearDown();
  bool TranslateScheme(const VARIANT* address, VARIANT_BOOL* cancel);
  // The next navigation is the program's own.
  void KeepNextInside() {
    if (m_nOpenExternalState == 1) m_nOpenExternalState = 0;
  }

  HINSTANCE m_hInstance = nullptr;
  platform::ComPtr<CContainer> m_pContainer;
  platform::ComPtr<IWebBrowser> m_pBrowser;
  platform::ComPtr<IWebBrowser2> m_pBrowser2;  // null for an old browser, which can do less
  platform::ComPtr<CEventSink> m_pEventSink;
  DWORD m_dwCookie = 0;
  int m_nOpenExternalState = 0;  // -1 off, 0 the next navigation stays, 1 all others leave
  BOOL m_bDpiZoom = FALSE;
  int m_nZoom = 0;  // the browser's own, in percent; 0 until it is known
  DWORD m_dwOptions;
  IWebAppCallback* m_pCallback;
};
