/*
 * Turns a GDK key event into the number that windows use for the key. The event is first
 * translated anew from its hardware code, then letters, digits and function keys are computed from
 * their ranges, and the rest is looked up in kKeys.
 */
#include "platform/desktop/KeyNumbers.h"

#include "platform/window/Input.h"

namespace platform {

namespace {

// Left and right keys share one number, and so do the keypad's arrows and the separate ones.
// Keypad digits are not listed: with Num Lock, keypad 7 gives 0 here and arrives as text; without
// it, VK_HOME.
constexpr struct {
  guint name;
  int number;
} kKeys[] = {
    {GDK_KEY_BackSpace, VK_BACK},
    {GDK_KEY_Tab, VK_TAB},
    {GDK_KEY_Return, VK_RETURN},
    {GDK_KEY_KP_Enter, VK_RETURN},
    {GDK_KEY_Shift_L, VK_SHIFT},
    {GDK_KEY_Shift_R, VK_SHIFT},
    {GDK_KEY_Control_L, VK_CONTROL},
    {GDK_KEY_Control_R, VK_CONTROL},
    {GDK_KEY_Alt_L, VK_MENU},
    {GDK_KEY_Alt_R, VK_MENU},
    {GDK_KEY_Escape, VK_ESCAPE},
    {GDK_KEY_space, VK_SPACE},
    {GDK_KEY_Page_Up, VK_PRIOR},
    {GDK_KEY_KP_Page_Up, VK_PRIOR},
    {GDK_KEY_Page_Down, VK_NEXT},
    {GDK_KEY_KP_Page_Down, VK_NEXT},
    {GDK_KEY_End, VK_END},
    {GDK_KEY_KP_End, VK_END},
    {GDK_KEY_Home, VK_HOME},
    {GDK_KEY_KP_Home, VK_HOME},
    {GDK_KEY_Left, VK_LEFT},
    {GDK_KEY_KP_Left, VK_LEFT},
    {GDK_KEY_Up, VK_UP},
    {GDK_KEY_KP_Up, VK_UP},
    {GDK_KEY_Right, VK_RIGHT},
    {GDK_KEY_KP_Right, VK_RIGHT},
    {GDK_KEY_Down, VK_DOWN},
    {GDK_KEY_KP_Down, VK_DOWN},
    {GDK_KEY_Insert, VK_INSERT},
    {GDK_KEY_KP_Insert, VK_INSERT},
    {GDK_KEY_Delete, VK_DELETE},
    {GDK_KEY_KP_Delete, VK_DELETE},
};

}  // namespace

int ToKeyNumber(const GdkEventKey& event) {
  // The first layout without Shift: so Ctrl+C is the same key for somebody who writes Greek. Num Lock stays,
  // for the keys that are either digits or arrows.
  guint key = event.keyval;
  GdkKeymap* map = gdk_keymap_get_for_display(gdk_display_get_default());
  // Leaving Shift out also keeps Shift+Tab a plain Tab.
  gdk_keymap_translate_keyboard_state(map, event.hardware_keycode,
                                      GdkModifierType(event.state & GDK_MOD2_MASK), 0, &key, nullptr, nullptr,
                                      nullptr);
  // Ctrl+Shift+C is translated to a small c, and 'A' + 2 gives 'C'.
  if (key >= GDK_KEY_a && key <= GDK_KEY_z) return static_cast<int>('A' + key - GDK_KEY_a);
  if (key >= GDK_KEY_0 && key <= GDK_KEY_9) return static_cast<int>('0' + key - GDK_KEY_0);
  if (key >= GDK_KEY_F1 && key <= GDK_KEY_F12) return static_cast<int>(VK_F1 + key - GDK_KEY_F1);
  for (const auto& known : kKeys)
    if (known.name == key) return known.number;
  return 0;
}

}  // namespace platform
