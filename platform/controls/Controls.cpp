/*
 * Registers the standard controls' window classes, which must happen before windows of them are
 * made.
 */
#include "platform/controls/Controls.h"

#include "platform/controls/Control.h"

namespace platform {

void RegisterControls() {
  RegisterButton();
  RegisterStatic();
  RegisterEdit();
  RegisterListBox();
  RegisterComboBox();
  RegisterToolTip();
  RegisterListView();
}

}  // namespace platform
