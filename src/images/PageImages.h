// The images that pages are drawn from: sections, which contexts draw by themselves.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// An image of the section, which is freed when that fails.
CDIBHandle TakeSection(HBITMAP section);
// What a context draws of the image. One with an alpha channel has no counterpart there, stays as it is and
// is drawn by us.
CDIBHandle MakeDisplayImage(const CDIBHandle& image, bool topDown = false);
