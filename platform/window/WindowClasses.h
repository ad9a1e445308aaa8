// How window classes are found by name or by number.
#pragma once

#include "platform/window/WindowObject.h"

namespace platform {

std::shared_ptr<const WindowClass> FindClass(HINSTANCE module, const char16_t* name);

}  // namespace platform
