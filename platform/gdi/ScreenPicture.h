// What programs draw on the screen itself, outside all windows. It stays when their context goes.
#pragma once

#include "platform/gdi/Objects.h"

namespace platform {

// Makes the screen's context ready to be drawn on, by one thread at a time, and gives it back; null where
// there is no desktop. The desktop shows what was drawn as soon as the result is dropped.
std::shared_ptr<DeviceContext> DrawOnScreen(std::shared_ptr<DeviceContext> context);

// Another desktop is in use, on which nothing has been drawn.
void ForgetScreenPicture();

}  // namespace platform
