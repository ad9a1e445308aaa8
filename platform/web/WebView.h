// A browser inside a window, whichever engine shows it.
#pragma once

#include <string>

#include "platform/Types.h"

namespace platform {

struct PageOptions {
  bool hasScrollBars = true;
  bool isSilent = false;  // the engine asks the user nothing; a page's own questions stay
  bool takesDrops = true;
};

// What a page does. Called on the windows' thread; a view must not be destroyed from inside a call.
class WebViewListener {
 public:
  virtual ~WebViewListener() = default;
  // Before a page or one of its frames goes somewhere. True cancels it.
  virtual bool OnBeforeNavigate(const std::string& address) = 0;
  // The page is there, its address with the fragment; also when only the fragment has changed.
  virtual void OnNavigated(const std::string& address) = 0;
  // A status of the server from 400 up, or 0 when it wasn't reached or can't be trusted.
  virtual void OnNavigateError(const std::string& address, int status) = 0;
  virtual void OnDownload(bool begins) = 0;
  virtual void OnHistoryChanged(bool canGoBack, bool canGoForward) = 0;
  virtual void OnTitle(const std::string& title) = 0;
  virtual void OnStatusText(const std::string& text) = 0;
  // The page asks to be closed.
  virtual void OnClosing() = 0;
  // The page wants a new window for this address; it gets none.
  virtual void OnNewWindow(const std::string& address) = 0;
  virtual bool WantsContextMenu() = 0;
  // Asked before each Load and before each question of the engine's.
  virtual PageOptions GetPageOptions() { return {}; }
};

class WebView {
 public:
  virtual ~WebView() = default;
  // An address or a local path; what follows a "?" stays as it is.
  virtual void Load(const std::string& address) = 0;
  virtual void Stop() = 0;
  virtual void Reload() = 0;
  virtual void SetZoom(double factor) = 0;
  virtual double GetZoom() = 0;
  // In the window's picture.
  virtual void Place(const RECT& rect) = 0;
  virtual void Show(bool visible) = 0;
  virtual void Focus() = 0;
};

}  // namespace platform
