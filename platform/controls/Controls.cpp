#include "platform/controls/Controls.h"

namespace platform {

void RegisterControls() {}

}  // namespace platform
