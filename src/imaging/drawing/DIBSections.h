// Images and the platform's own bitmaps: both ways.
#pragma once

#include "platform/gdi/Bitmaps.h"

// A header with room for every colour.
struct SectionInfo {
  BITMAPINFOHEADER header = {};
  RGBQUAD colors[256] = {};

  const BITMAPINFO* Get() const { return reinterpret_cast<const BITMAPINFO*>(this); }
};

// Header and colours of a section; false for every other object.
bool GetSectionInfo(HBITMAP bitmap, DIBSECTION& section, SectionInfo& info);

// A fixed global block with header, colours and pixels of a section, which the caller frees; null on failure.
HGLOBAL CopyBitmapToGlobal(HBITMAP bitmap);

// Frees the packed bitmap, unless it fails.
HBITMAP CreateDIBSectionFromGlobal(HGLOBAL block);
