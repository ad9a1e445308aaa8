// Drawings that are kept as what was drawn, and can be repeated at any size. They hold filled shapes; text
// and pictures leave no trace in them.
#pragma once

#include "platform/Types.h"

using HENHMETAFILE = struct MetafileHandle*;

// A context that records. Decoder modules hand over such drawings; the module itself only shows them. There
// is only the plain kind: in memory, with the frame that the drawing fills.
HDC CreateEnhMetaFileW(HDC reference, const char16_t* file, const RECT* frame, const char16_t* description);
// Ends the context and hands over what it has recorded.
HENHMETAFILE CloseEnhMetaFile(HDC context);
BOOL DeleteEnhMetaFile(HENHMETAFILE metafile);

struct ENHMETAHEADER {
  DWORD iType, nSize;
  RECT rclBounds;   // the frame that the drawing fills
  BYTE others[84];  // callers ask for nothing else
};
static_assert(sizeof(ENHMETAHEADER) == 108);
// Answers the header's size, 0 on failure.
UINT GetEnhMetaFileHeader(HENHMETAFILE metafile, UINT size, ENHMETAHEADER* header);

// Draws it so that its frame fills the rectangle.
BOOL PlayEnhMetaFile(HDC context, HENHMETAFILE metafile, const RECT* area);
