// Thumbnails that the host makes.
#pragma once

#include <string>

#include "imaging/core/DIBHandle.h"
#include "plugin/host/HostContract.h"

// What thumbnails lie on.
inline constexpr COLORREF kThumbnailGround = 0x555555;

// Fits into that size; empty when the host has none. From any thread.
CDIBHandle GetHostThumbnail(const HostCallbacks& host, const std::u16string& file, SIZE size);
