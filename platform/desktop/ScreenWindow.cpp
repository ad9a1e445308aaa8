/*
 * Puts one window of the program on the screen as a GTK window, and turns what GTK tells about it
 * into posted input. Change and Present bring look and picture in, and OnDraw paints the latest
 * picture when GTK asks for it. The signal handlers go the other way, converting GTK's units to
 * pixels before they post under m_handle. Both directions share m_look: TellPlace and OnState
 * record there what happened on the screen, so that the next Change compares with that and does
 * not undo it.
 */
#include "platform/desktop/ScreenWindow.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/desktop/KeyNumbers.h"
#include "platform/desktop/Signals.h"
#include "platform/gdi/Objects.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/InputEvents.h"
#include "platform/window/Windows.h"

namespace platform {

namespace {

// A popup bypasses the window manager, which therefore neither frames it nor gives it the focus.
GtkWidget* NewWindow(bool hasFrame) {
  GtkWidget* window = gtk_window_new(hasFrame ? GTK_WINDOW_TOPLEVEL : GTK_WINDOW_POPUP);
  // Of a group of their own: what the calling program does to its windows leaves ours alone.
  static GtkWindowGroup* s_group = gtk_window_group_new();
  gtk_window_group_add_window(s_group, GTK_WINDOW(window));
  gtk_window_set_type_hint(GTK_WINDOW(window),
                           hasFrame ? GDK_WINDOW_TYPE_HINT_DIALOG : GDK_WINDOW_TYPE_HINT_COMBO);
  // Places are those of the picture, whatever frame is around it.
  gtk_window_set_gravity(GTK_WINDOW(window), GDK_GRAVITY_STATIC);
  return window;
}

}  // namespace

ScreenWindow::ScreenWindow(HWND handle, const WindowLook& look, GdkPoint origin)
    : m_handle(handle),
      m_origin(origin),
      m_window(NewWindow(look.hasFrame)),
      m_overlay(gtk_overlay_new()),
      m_area(gtk_drawing_area_new()),
      m_typing(gtk_im_multicontext_new()) {
  gtk_container_add(GTK_CONTAINER(m_window), m_overlay);
  gtk_container_add(GTK_CONTAINER(m_overlay), m_area);
  gtk_widget_set_can_focus(m_area, TRUE);
  gtk_widget_add_events(m_area, GDK_POINTER_MOTION_MASK | GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK |
                                    GDK_SCROLL_MASK | GDK_LEAVE_NOTIFY_MASK | GDK_KEY_PRESS_MASK |
                                    GDK_KEY_RELEASE_MASK | GDK_FOCUS_CHANGE_MASK);

  Connect<&ScreenWindow::OnDraw>(m_area, "draw", this);
  Connect<&ScreenWindow::OnMouseMove>(m_area, "motion-notify-event", this);
  Connect<&ScreenWindow::OnMouseButton>(m_area, "button-press-event", this);
  Connect<&ScreenWindow::OnMouseButton>(m_area, "button-release-event", this);
  Connect<&ScreenWindow::OnWheel>(m_area, "scroll-event", this);
  Connect<&ScreenWindow::OnMouseLeave>(m_area, "leave-notify-event", this);
  Connect<&ScreenWindow::OnResize>(m_area, "size-allocate", this);
  // A window without a frame gets no keyboard, place or state signals: it draws and takes the
  // mouse, and the keyboard stays with a framed window.
  if (look.hasFrame) {
    Connect<&ScreenWindow::OnKey>(m_area, "key-press-event", this);
    Connect<&ScreenWindow::OnKey>(m_area, "key-release-event", this);
    Connect<&ScreenWindow::OnTypingHere>(m_area, "focus-in-event", this);
    Connect<&ScreenWindow::OnTypingHere>(m_area, "focus-out-event", this);
    Connect<&ScreenWindow::OnText>(m_typing, "commit", this);
    Connect<&ScreenWindow::OnComposing>(m_typing, "preedit-start", this);
    Connect<&ScreenWindow::OnComposed>(m_typing, "preedit-end", this);
    // Comes after GTK has offered the key to the widget with the focus. OnKey accepts all keys of
    // the drawing area, so what arrives here was left over by another widget.
    Connect<&ScreenWindow::OnKeyOfPage>(m_window, "key-press-event", this, Order::AfterDefault);
    Connect<&ScreenWindow::OnActivation>(m_window, "focus-in-event", this);
    Connect<&ScreenWindow::OnActivation>(m_window, "focus-out-event", this);
    Connect<&ScreenWindow::OnState>(m_window, "window-state-event", this);
    Connect<&ScreenWindow::OnMove>(m_window, "configure-event", this);
    Connect<&ScreenWindow::OnCloseButton>(m_window, "delete-event", this);
  }
  // Shows the contents but not the window, which stays hidden until Change finds it visible in the
  // look.
  gtk_widget_show_all(m_overlay);
  // The area has no GdkWindow before this, and the input method needs one.
  gtk_widget_realize(m_area);
  gtk_im_context_set_client_window(m_typing, gtk_widget_get_window(m_area));
  gtk_widget_grab_focus(m_area);
}

ScreenWindow::~ScreenWindow() {
  // First, since a window that goes still loses the focus.
  for (void* sender :
       {static_cast<void*>(m_window), static_cast<void*>(m_area), static_cast<void*>(m_typing)})
    Disconnect(sender, this);
  // The input method must let go of the area's window before that is destroyed.
  gtk_im_context_set_client_window(m_typing, nullptr);
  g_object_unref(m_typing);
  // A view may outlive the window, and goes with its owner.
  gtk_container_remove(GTK_CONTAINER(m_window), m_overlay);
  gtk_widget_destroy(m_window);
}

// Takes pixels, while GTK counts in its own units. Sizes round up so that the whole picture fits:
// 301 pixels at scale 2 become (301 + 1) / 2 = 151 units. GTK accepts no size below 1.
void ScreenWindow::Place(const RECT& place) {
  int scale = ScaleFactor();
  int width = std::max(1, (place.right - place.left + scale - 1) / scale);
  int height = std::max(1, (place.bottom - place.top + scale - 1) / scale);
  if (m_look.hasFrame && !m_look.canResize) {
    // Equal limits keep the user from resizing it.
    GdkGeometry size = {};
    size.min_width = size.max_width = width;
    size.min_height = size.max_height = height;
    gtk_window_set_geometry_hints(GetWindow(), nullptr, &size,
                                  GdkWindowHints(GDK_HINT_MIN_SIZE | GDK_HINT_MAX_SIZE));
  }
  gtk_window_resize(GetWindow(), width, height);
  gtk_window_move(GetWindow(), m_origin.x + place.left / scale, m_origin.y + place.top / scale);
}

void ScreenWindow::Change(const WindowLook& look, GtkWindow* owner) {
  // Stored first, because Place reads m_look.
  WindowLook old = std::exchange(m_look, look);
  gtk_window_set_title(GetWindow(), Utf8(look.title).c_str());
  gtk_window_set_deletable(GetWindow(), look.canClose);
  gtk_window_set_decorated(GetWindow(), look.hasFrame);
  gtk_window_set_transient_for(GetWindow(), owner);
  // A new title alone must not move the window. The old place is the one TellPlace last recorded,
  // so a window that the user moved stays there if the look agrees.
  if (look.place != old.place) Place(look.place);
  if (look.isMinimized != old.isMinimized)
    look.isMinimized ? gtk_window_iconify(GetWindow()) : gtk_window_deiconify(GetWindow());
  // Has to be set before the window appears, as GTK looks at it when mapping.
  gtk_window_set_focus_on_map(GetWindow(), !look.isQuiet);
  // Asks the widget and not the old look, so it is also right on the first call, when the widget
  // is still hidden.
  if (look.isVisible != static_cast<bool>(gtk_widget_get_visible(m_window)))
    gtk_widget_set_visible(m_window, look.isVisible);
}

void ScreenWindow::Present(std::shared_ptr<Bitmap> picture, const RECT& changed) {
  m_picture = std::move(picture);
  m_isOutdated = true;
  int scale = ScaleFactor();
  // Both ends may be rounded down, hence the 2. At scale 3, pixels 2 to 4 give start 0 and width
  // 0; two units more cover pixels 0 to 6.
  gtk_widget_queue_draw_area(m_area, changed.left / scale, changed.top / scale,
                             (changed.right - changed.left) / scale + 2,
                             (changed.bottom - changed.top) / scale + 2);
}

bool ScreenWindow::OnDraw(cairo_t* context) {
  if (!m_picture) return true;
  m_isOutdated = false;
  const Surface& surface = m_picture->surface;
  // Wraps the pixels without a copy; m_picture keeps them alive until the surface is destroyed
  // below.
  cairo_surface_t* picture = cairo_image_surface_create_for_data(
      surface.top, CAIRO_FORMAT_RGB24, surface.width, surface.height, static_cast<int>(surface.stride));
  // Its pixels are the screen's own.
  cairo_surface_set_device_scale(picture, ScaleFactor(), ScaleFactor());
  cairo_set_source_surface(context, picture, 0, 0);
  // With the scale set, one pixel of the picture meets one of the screen, and nothing is blended.
  cairo_pattern_set_filter(cairo_get_source(context), CAIRO_FILTER_NEAREST);
  cairo_paint(context);
  cairo_surface_destroy(picture);
  return true;
}

void ScreenWindow::SetCursor(GdkCursor* cursor) {
  gdk_window_set_cursor(gtk_widget_get_window(m_area), cursor);
}

void ScreenWindow::GrabMouse() {
  GdkSeat* seat = gdk_display_get_default_seat(gtk_widget_get_display(m_window));
  // FALSE has all mouse events reported to the area, even those over other windows of the program.
  gdk_seat_grab(seat, gtk_widget_get_window(m_area), GDK_SEAT_CAPABILITY_ALL_POINTING, FALSE, nullptr,
                nullptr, nullptr, nullptr);
}

// Where the user or the window manager put it.
void ScreenWindow::TellPlace() {
  // Popups lie where we put them, and an unmapped window has no place that the user chose.
  if (!m_look.hasFrame || !gtk_widget_get_mapped(m_window)) return;
  int scale = ScaleFactor(), x = 0, y = 0;
  gdk_window_get_origin(gtk_widget_get_window(m_area), &x, &y);
  // The reverse of Place: with the origin at 10 and scale 2, a window at 60 gives (60 - 10) * 2 =
  // 100.
  x = (x - m_origin.x) * scale, y = (y - m_origin.y) * scale;
  const RECT& old = m_look.place;
  int width = old.right - old.left, height = old.bottom - old.top;
  // A fixed size is kept from the look, since the way back is not exact: 301 pixels became 151
  // units, which would return as 302.
  if (m_look.canResize) {
    width = gtk_widget_get_allocated_width(m_area) * scale;
    height = gtk_widget_get_allocated_height(m_area) * scale;
  }
  RECT place = {x, y, x + width, y + height};
  // Moves that we asked for come back as events too. When they bring the known place, nothing is
  // posted.
  if (place == old) return;
  m_look.place = place;
  PostPlace(m_handle, place);
}

// False lets GTK go on with its own handling of the event.
bool ScreenWindow::OnMove(GdkEventConfigure*) {
  TellPlace();
  return false;
}

void ScreenWindow::OnResize(GdkRectangle*) { TellPlace(); }

template <class Event>
POINT ScreenWindow::PlaceOf(const Event& event) const {
  int scale = ScaleFactor();
  // Rounds down below zero as well, where a cast would go towards zero: -0.25 at scale 2 is pixel
  // -1, not 0.
  auto pixel = [&](double at) { return static_cast<int>(std::floor(at * scale)); };
  if (m_look.hasFrame) return {pixel(event.x), pixel(event.y)};
  // With the mouse grabbed, the release of a click that began elsewhere still counts from there.
  return {pixel(event.x_root - m_origin.x) - m_look.place.left,
          pixel(event.y_root - m_origin.y) - m_look.place.top};
}

bool ScreenWindow::OnMouseMove(GdkEventMotion* event) {
  PostMouse(m_handle, {MouseAction::Move, PlaceOf(*event)});
  return true;
}

bool ScreenWindow::OnMouseButton(GdkEventButton* event) {
  // Indexed by GTK's button number; the check for more than 3 has to stay before its use.
  static constexpr int kButtons[] = {0, VK_LBUTTON, VK_MBUTTON, VK_RBUTTON};
  // GTK tells of a double click besides its two presses.
  bool isPress = event->type == GDK_BUTTON_PRESS;
  if (event->button > 3 || (!isPress && event->type != GDK_BUTTON_RELEASE)) return true;
  // A click on the picture takes the keyboard back from a page.
  if (isPress && m_look.hasFrame) gtk_widget_grab_focus(m_area);
  PostMouse(m_handle,
            {isPress ? MouseAction::Press : MouseAction::Release, PlaceOf(*event), kButtons[event->button]});
  return true;
}

bool ScreenWindow::OnWheel(GdkEventScroll* event) {
  // One notch is 120, positive away from the user. Sideways scrolling gives 0 and is dropped.
  int wheel = event->direction == GDK_SCROLL_UP ? 120 : event->direction == GDK_SCROLL_DOWN ? -120 : 0;
  if (wheel) PostMouse(m_handle, {MouseAction::Wheel, PlaceOf(*event), 0, wheel});
  return true;
}

bool ScreenWindow::OnMouseLeave(GdkEventCrossing* event) {
  // Grabs also cause crossing events, with other modes, though the mouse has not moved away.
  if (event->mode == GDK_CROSSING_NORMAL) PostMouse(m_handle, {MouseAction::Leave});
  return true;
}

// Posts the key before the input method sees the event, so the key comes ahead of the text that
// OnText posts for it. Releases are passed to the input method as well.
bool ScreenWindow::OnKey(GdkEventKey* event) {
  // The keys of a letter that is being composed belong to the input method. It shows its choice by the
  // control.
  if (int key = m_isComposing ? 0 : ToKeyNumber(*event)) PostKey(m_handle, key, event->type == GDK_KEY_PRESS);
  RECT control;
  if (GetWindowRect(GetFocus(), &control)) {
    int scale = ScaleFactor();
    // In GTK's units from the area's corner: at scale 2, a control 40 pixels right of the window's
    // left lies at 20.
    GdkRectangle place = {(control.left - m_look.place.left) / scale,
                          (control.top - m_look.place.top) / scale, 1,
                          (control.bottom - control.top) / scale};
    gtk_im_context_set_cursor_location(m_typing, &place);
  }
  gtk_im_context_filter_keypress(m_typing, event);
  return true;
}

// A page that has the keyboard leaves some keys, such as Escape.
bool ScreenWindow::OnKeyOfPage(GdkEventKey* event) {
  if (int key = ToKeyNumber(*event)) {
    // This handler is connected to presses alone, so it posts the release itself.
    PostKey(m_handle, key, true);
    PostKey(m_handle, key, false);
  }
  return true;
}

void ScreenWindow::OnText(char* text) { PostText(m_handle, Utf16(text)); }

// The input method follows the focus of the area, not of the window: it rests while a page in the
// same window has the keyboard.
bool ScreenWindow::OnTypingHere(GdkEventFocus* event) {
  if (event->in)
    gtk_im_context_focus_in(m_typing);
  else
    gtk_im_context_focus_out(m_typing);
  return false;
}

bool ScreenWindow::OnActivation(GdkEventFocus* event) {
  PostActivation(m_handle, event->in);
  return false;
}

bool ScreenWindow::OnState(GdkEventWindowState* event) {
  // Other changes of state, such as maximizing, are not passed on.
  if (!(event->changed_mask & GDK_WINDOW_STATE_ICONIFIED)) return false;
  // Recorded before posting, so that a Change with the same state does not minimize or restore
  // once more.
  m_look.isMinimized = event->new_window_state & GDK_WINDOW_STATE_ICONIFIED;
  PostMinimized(m_handle, m_look.isMinimized);
  return false;
}

// True keeps GTK from destroying the window; whether it closes is up to whoever handles the
// request.
bool ScreenWindow::OnCloseButton(GdkEvent*) {
  if (m_look.canClose) PostCloseRequest(m_handle);
  return true;
}

}  // namespace platform
