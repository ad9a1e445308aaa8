// One window on the real screen: GTK's window around a picture, and what the user does there.
#pragma once

#include <gtk/gtk.h>

#include <memory>

#include "platform/desktop/Desktop.h"

namespace platform {

class ScreenWindow {
 public:
  // `origin` is where GTK has the upper left corner of our screen.
  ScreenWindow(HWND handle, const WindowLook& look, GdkPoint origin);
  ~ScreenWindow();
  ScreenWindow(const ScreenWindow&) = delete;

  const WindowLook& GetLook() const { return m_look; }
  GtkWindow* GetWindow() const { return GTK_WINDOW(m_window); }
  // Views lie in it above the picture.
  GtkOverlay* GetOverlay() const { return GTK_OVERLAY(m_overlay); }

  void Change(const WindowLook& look, GtkWindow* owner);
  void Present(std::shared_ptr<Bitmap> picture, const RECT& changed);
  bool IsWaitingToDraw() const { return m_isOutdated && m_look.isVisible && !m_look.isMinimized; }
  void SetCursor(GdkCursor* cursor);
  // All clicks come here, from anywhere on the screen, until the mouse is let go.
  void GrabMouse();

 private:
  void Place(const RECT& place);
  void TellPlace();
  int ScaleFactor() const { return gtk_widget_get_scale_factor(m_area); }
  template <class Event>
  POINT PlaceOf(const Event& mouse) const;

  bool OnDraw(cairo_t* context);
  bool OnMouseMove(GdkEventMotion* event);
  bool OnMouseButton(GdkEventButton* event);
  bool OnWheel(GdkEventScroll* event);
  bool OnMouseLeave(GdkEventCrossing* event);
  bool OnKey(GdkEventKey* event);
  bool OnKeyOfPage(GdkEventKey* event);
  void OnText(char* text);
  void OnComposing() { m_isComposing = true; }
  void OnComposed() { m_isComposing = false; }
  bool OnTypingHere(GdkEventFocus* event);
  bool OnActivation(GdkEventFocus* event);
  bool OnState(GdkEventWindowState* event);
  bool OnMove(GdkEventConfigure* event);
  void OnResize(GdkRectangle* place);
  bool OnCloseButton(GdkEvent* event);

  HWND m_handle;
  GdkPoint m_origin;
  WindowLook m_look = {};
  GtkWidget *m_window, *m_overlay, *m_area;
  GtkIMContext* m_typing;  // letters come from there: one may take several keys
  bool m_isComposing = false;
  std::shared_ptr<Bitmap> m_picture;
  bool m_isOutdated = false;  // on the screen
};

}  // namespace platform
