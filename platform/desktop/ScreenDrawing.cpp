/*
 * Shows a picture on the screen in an X window that the server can repaint alone. Show opens the
 * connection and the window on its first call and keeps both; each call copies the drawn part into
 * a pixmap, makes that the window's background, then places and raises the window.
 */
#include "platform/desktop/ScreenDrawing.h"

#include <cairo-xlib.h>

#include "platform/gdi/Surface.h"

#include <X11/extensions/shape.h>  // last: it takes words such as None for itself

namespace platform {

namespace {

// Above the others, without a frame, and letting all clicks through to what lies below.
Window NewWindow(Display* display) {
  XSetWindowAttributes attributes = {};
  attributes.override_redirect = True;
  Window window = XCreateWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, CopyFromParent,
                                InputOutput, CopyFromParent, CWOverrideRedirect, &attributes);
  // A list of no rectangles leaves the window no area that takes input.
  XShapeCombineRectangles(display, window, ShapeInput, 0, 0, nullptr, 0, ShapeSet, YXBanded);
  return window;
}

}  // namespace

void ScreenDrawing::Show(const Surface& picture, const RECT& drawn, POINT corner) {
  // Without a display nothing is shown, and the next call tries again.
  if (!m_display && !(m_display = XOpenDisplay(nullptr))) return;
  if (!m_window) m_window = NewWindow(m_display);
  const int screen = DefaultScreen(m_display), width = drawn.right - drawn.left,
            height = drawn.bottom - drawn.top;
  Pixmap background =
      XCreatePixmap(m_display, m_window, static_cast<unsigned>(width), static_cast<unsigned>(height),
                    static_cast<unsigned>(DefaultDepth(m_display, screen)));
  cairo_surface_t* from = cairo_image_surface_create_for_data(
      picture.top, CAIRO_FORMAT_RGB24, picture.width, picture.height, static_cast<int>(picture.stride));
  cairo_surface_t* to =
      cairo_xlib_surface_create(m_display, background, DefaultVisual(m_display, screen), width, height);
  cairo_t* drawing = cairo_create(to);
  // If the drawn part begins at (100, 50), that pixel of the picture lands on (0, 0) of the
  // pixmap.
  cairo_set_source_surface(drawing, from, -drawn.left, -drawn.top);
  cairo_paint(drawing);
  cairo_destroy(drawing);
  cairo_surface_destroy(to);
  cairo_surface_destroy(from);

  // The screen repaints a background by itself.
  XSetWindowBackgroundPixmap(m_display, m_window, background);
  // The server keeps the pixels as long as the window uses them.
  XFreePixmap(m_display, background);
  XMoveResizeWindow(m_display, m_window, corner.x + drawn.left, corner.y + drawn.top,
                    static_cast<unsigned>(width), static_cast<unsigned>(height));
  XMapRaised(m_display, m_window);
  // A new background does not show by itself on a window already mapped.
  XClearWindow(m_display, m_window);
  // No loop would send the waiting requests later.
  XSync(m_display, False);
}

}  // namespace platform
