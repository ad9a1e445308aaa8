/*
 * Shows the program's windows on an X11 screen through GTK. Show creates or changes a ScreenWindow
 * for each handle in m_windows, where the other calls look it up. Wait, Look and Finish turn
 * GLib's default loop, which brings in events. When a GTK program is already running its loop
 * around this code, the first window blocks that program's input and closing the last one releases
 * it. Callers count in device pixels from the monitor's corner, GDK in scaled units, and m_scale
 * and m_origin convert between them.
 */
#include "platform/desktop/GtkDesktop.h"

#include <algorithm>

#include "platform/Setup.h"
#include "platform/gdi/IconPicture.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Objects.h"
#include "platform/text/Unicode.h"
#include "platform/web/WebKitView.h"

namespace platform {

namespace {

// Only there to end the wait when its time has come.
GSource* NewAlarm() {
  // Without functions for prepare and check, the source becomes ready by its ready time alone. The
  // table is static because the source keeps a pointer to it.
  static GSourceFuncs s_functions = {nullptr,
                                     nullptr,
                                     [](GSource* alarm, GSourceFunc, void*) -> gboolean {
                                       // A ready time in the past would make the source ready at
                                       // every turn, and no later wait would last.
                                       g_source_set_ready_time(alarm, -1);
                                       return G_SOURCE_CONTINUE;
                                     },
                                     nullptr,
                                     nullptr,
                                     nullptr};
  GSource* alarm = g_source_new(&s_functions, sizeof(GSource));
  g_source_attach(alarm, nullptr);
  return alarm;
}

}  // namespace

GtkDesktop::GtkDesktop() : m_alarm(NewAlarm()), m_block(gtk_invisible_new()) {
  GdkDisplay* display = gdk_display_get_default();
  GdkMonitor* monitor = gdk_display_get_primary_monitor(display);
  if (!monitor) monitor = gdk_display_get_monitor(display, 0);
  GdkRectangle area = {0, 0, 1024, 768};
  if (monitor) {
    gdk_monitor_get_geometry(monitor, &area);
    m_scale = gdk_monitor_get_scale_factor(monitor);
  }
  m_origin = {area.x, area.y};
  // GDK measures in scaled units: 1920 by 1080 at scale 2 gives 3840 by 2160 pixels. m_origin
  // stays in GDK's units.
  m_size = {area.width * m_scale, area.height * m_scale};

  int dpi = -1;  // in 1024ths
  g_object_get(gtk_settings_get_default(), "gtk-xft-dpi", &dpi, nullptr);
  // Rounds to whole dots: 98304 / 1024 is 96, and scale 2 makes it 192. An unset value counts as
  // 96.
  SetScreenDpi((dpi > 0 ? (dpi + 512) / 1024 : 96) * m_scale);
}

bool GtkDesktop::TakeThread() {
  std::thread::id me = std::this_thread::get_id(), nobody;
  if (m_thread == me) return true;
  // A program that runs its own loop on another thread needs the screen there.
  if (!g_main_context_acquire(nullptr)) return false;
  // Acquiring was only a test of whether another thread runs the loop; each turn of the loop
  // acquires it for itself.
  g_main_context_release(nullptr);
  // Succeeds only while no thread is entered, so the first one keeps the screen and others get
  // false. A thread refused above is not entered and may ask again.
  return m_thread.compare_exchange_strong(nobody, me);
}

ScreenWindow* GtkDesktop::Find(HWND window) {
  auto found = m_windows.find(window);
  return found == m_windows.end() ? nullptr : &found->second;
}

GtkWindow* GtkDesktop::FindOwner(HWND owner) {
  ScreenWindow* window = Find(owner);
  // A window without a known owner is put over the caller's window, if there is one.
  return window ? window->GetWindow() : m_caller;
}

void GtkDesktop::BlockCaller() {
  // Depth 0 means that no GLib callback is running around this call, so there is no GTK caller to
  // block.
  if (g_main_depth() == 0) return;
  GList* windows = gtk_window_list_toplevels();
  for (GList* w = windows; w; w = w->next)
    if (gtk_window_is_active(GTK_WINDOW(w->data))) m_caller = GTK_WINDOW(w->data);
  g_list_free(windows);
  // GTK sets m_caller to null if that window is destroyed while ours are open.
  if (m_caller) g_object_add_weak_pointer(G_OBJECT(m_caller), reinterpret_cast<void**>(&m_caller));
  gtk_grab_add(m_block);
}

bool GtkDesktop::Show(HWND handle, const WindowLook& look) {
  // Must come before the insertion: an empty map marks the first window, and the list of toplevels
  // must not hold ours yet.
  if (m_windows.empty()) BlockCaller();
  auto [place, isNew] = m_windows.try_emplace(handle, handle, look, m_origin);
  ScreenWindow& window = place->second;
  if (isNew) window.SetCursor(m_cursor);
  window.Change(look, FindOwner(look.owner));
  return true;
}

void GtkDesktop::Close(HWND handle) {
  m_windows.erase(handle);
  if (m_windows.empty()) {
    // The weak pointer goes first, while m_caller still names the object; otherwise GTK would
    // write into this field later.
    if (m_caller) g_object_remove_weak_pointer(G_OBJECT(m_caller), reinterpret_cast<void**>(&m_caller));
    m_caller = nullptr;
    // Does nothing if BlockCaller returned early and took no grab.
    gtk_grab_remove(m_block);
    // Nobody may be there to hand out the text later.
    gtk_clipboard_store(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD));
  }
  // The caller may have no loop that would tell the screen.
  gdk_display_flush(gdk_display_get_default());
}

void GtkDesktop::Present(HWND handle, std::shared_ptr<Bitmap> picture, const RECT& changed) {
  if (ScreenWindow* window = Find(handle)) window->Present(std::move(picture), changed);
}

// The screen makes room for a new window first, and draws at its own pace.
void GtkDesktop::Finish(HWND handle) {
  using namespace std::chrono_literals;
  const Time end = std::chrono::steady_clock::now() + 100ms;
  for (Time now; (now = std::chrono::steady_clock::now()) < end;) {
    // Looked up anew in each round, because events handled in Wait may close the window. The waits
    // of 5 ms make sure that the state is checked even when no event comes, and 100 ms is the
    // limit for all.
    ScreenWindow* window = Find(handle);
    if (!window || !window->IsWaitingToDraw()) break;
    Wait(std::min(end, now + 5ms));
  }
  gdk_display_flush(gdk_display_get_default());
}

void GtkDesktop::ShowDrawing(std::shared_ptr<Bitmap> screen, const RECT& drawn) {
  m_drawing.Show(screen->surface, drawn, {m_origin.x * m_scale, m_origin.y * m_scale});
}

void GtkDesktop::Activate(HWND handle) {
  if (ScreenWindow* window = Find(handle)) gtk_window_present(window->GetWindow());
}

namespace {

GdkCursor* NewCursor(HCURSOR handle) {
  static const struct {
    const char16_t* number;
    const char* name;
  } kNames[] = {{IDC_ARROW, "default"},
                {IDC_IBEAM, "text"},
                {IDC_WAIT, "wait"},
                {IDC_HAND, "pointer"},
                {IDC_SIZEALL, "move"}};
  GdkDisplay* display = gdk_display_get_default();
  auto icon = std::dynamic_pointer_cast<Icon>(FindObject(handle));
  // A handle that isn't an icon, such as null, hides the mouse pointer.
  if (!icon) return gdk_cursor_new_from_name(display, "none");
  if (icon->systemCursor) {
    // The IDC_ values are numbers in the form of pointers, so they are compared as numbers and
    // never read as text.
    for (const auto& known : kNames)
      if (reinterpret_cast<uintptr_t>(known.number) == static_cast<uintptr_t>(icon->systemCursor))
        return gdk_cursor_new_from_name(display, known.name);
    return gdk_cursor_new_from_name(display, "default");
  }
  Picture picture = ReadIcon(*icon, icon->Width(), icon->Height());
  // The surface uses the pixels in place, so `picture` has to live until the surface is destroyed.
  cairo_surface_t* surface = cairo_image_surface_create_for_data(
      reinterpret_cast<unsigned char*>(picture.pixels.data()), CAIRO_FORMAT_ARGB32, picture.width,
      picture.height, picture.width * static_cast<int>(sizeof(Argb)));
  GdkCursor* cursor = gdk_cursor_new_from_surface(display, surface, icon->hotSpot.x, icon->hotSpot.y);
  cairo_surface_destroy(surface);
  return cursor;
}

}  // namespace

void GtkDesktop::SetCursor(HCURSOR handle) {
  g_clear_object(&m_cursor);
  m_cursor = NewCursor(handle);
  for (auto& [name, window] : m_windows) window.SetCursor(m_cursor);
}

void GtkDesktop::MoveMouseTo(POINT screen) {
  GdkSeat* seat = gdk_display_get_default_seat(gdk_display_get_default());
  // With the origin at 1920 and scale 2, the pixel 300 becomes 1920 + 150 = 2070.
  gdk_device_warp(gdk_seat_get_pointer(seat), gdk_screen_get_default(), m_origin.x + screen.x / m_scale,
                  m_origin.y + screen.y / m_scale);
}

void GtkDesktop::SetCapture(HWND handle) {
  ScreenWindow* window = Find(handle);
  // A window with a frame takes the mouse only while a button is down, and so it has it already.
  if (window && !window->GetLook().hasFrame)
    window->GrabMouse();
  else if (!window)
    gdk_seat_ungrab(gdk_display_get_default_seat(gdk_display_get_default()));
}

namespace {

// Lines end with LF alone in other programs.
std::u16string WithoutReturns(std::u16string text) {
  std::erase(text, u'\r');
  return text;
}

}  // namespace

std::u16string GtkDesktop::GetClipboardText() {
  // This turns the main loop until the owner of the clipboard answers, so other events may be
  // handled before it returns. Null, when there is no text, becomes an empty string.
  char* read = gtk_clipboard_wait_for_text(gtk_clipboard_get(GDK_SELECTION_CLIPBOARD));
  std::string text = read ? read : "";
  g_free(read);
  // If the clipboard still holds what was copied here, the answer is the original with its
  // returns: "a\r\nb" went out as "a\nb" and comes back as "a\r\nb". Text from elsewhere is passed
  // on as it is.
  return text == Utf8(WithoutReturns(m_copied)) ? m_copied : Utf16(text);
}

void GtkDesktop::SetClipboardText(const std::u16string& text) {
  m_copied = text;
  GtkClipboard* clipboard = gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
  gtk_clipboard_set_text(clipboard, Utf8(WithoutReturns(text)).c_str(), -1);
  // Allows every format to be stored, which gtk_clipboard_store in Close relies on.
  gtk_clipboard_set_can_store(clipboard, nullptr, 0);
}

std::unique_ptr<WebView> GtkDesktop::MakeWebView(HWND handle, WebViewListener& listener) {
  ScreenWindow* window = Find(handle);
  return window ? std::make_unique<WebKitView>(window->GetOverlay(), handle, listener) : nullptr;
}

void GtkDesktop::Wait(Time deadline) {
  using namespace std::chrono;
  // GLib wants ready times in microseconds of its monotonic clock, which on Linux is the clock
  // behind steady_clock.
  auto time = duration_cast<microseconds>(deadline.time_since_epoch()).count();
  // -1 switches the alarm off, so a wait without deadline ends only through some other source.
  g_source_set_ready_time(m_alarm, deadline == Time::max() ? -1 : time);
  g_main_context_iteration(nullptr, TRUE);
}

void GtkDesktop::Look() {
  // A page can have events without end.
  constexpr int kMost = 50;
  // Stops as soon as nothing is pending, or after 50 turns.
  for (int i = 0; i < kMost && g_main_context_iteration(nullptr, FALSE); ++i) {
  }
}

}  // namespace platform

extern "C" platform::Desktop* CreateDesktop() {
  // The module places its windows itself, and only this kind of screen lets it.
  gdk_set_allowed_backends("x11");
  // Unlike gtk_init, this returns when the screen can't be opened instead of ending the process,
  // so the caller gets null.
  if (!gtk_init_check(nullptr, nullptr)) return nullptr;
  return new platform::GtkDesktop;
}
