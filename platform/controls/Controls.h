// The window classes that are there from the start.
#pragma once

namespace platform {

void RegisterControls();

}  // namespace platform
