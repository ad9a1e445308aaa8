// Thumbnails that the host makes.
#pragma once

#include <string>

#include "imaging/core/DIBHandle.h"
#include "uploader/host/HostContract.h"

// What thumbnails lie on.
inline constexpr COLORREF kThumbnailGround = 0x555555;

// Fits into that size; null when the host has none. It may take its time. From any thread.
HGLOBAL AskHostForThumbnail(const HostCallbacks& host, const std::u16string& file, SIZE size);
// The image of what the host has answered.
CDIBHandle TakeThumbnail(HGLOBAL bitmap);
