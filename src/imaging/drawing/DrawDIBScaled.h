// Draws a part of a picture at another size: the pixels are built in memory at exactly that size, corrected,
// and handed to the context in one call. All answer the rows drawn, 0 when nothing was.
#pragma once

#include "imaging/core/CountedRef.h"
#include "imaging/core/PixelMemory.h"
#include "platform/gdi/Bitmaps.h"

class CColorTransform;
class CGammaTable;

struct DrawPlace {
  HDC context;
  int x, y, width, height;
};

// The part to draw. With `fromTop`, y is counted from the upper edge of a picture that is stored bottom-up;
// without, rows are drawn downwards in the order in which they are stored.
struct DrawPart {
  int x, y, width, height;
  bool fromTop;
};

// Pixels of 1, 4, 8, 16 (5-5-5) or 24 bits; others aren't drawn.
struct DrawSource {
  const BITMAPINFOHEADER* header;
  const void* bits;
  const RGBQUAD* colors;  // up to 8 bits: one for every index
};

// Shows where channels have reached their end: bright pixels turn red, dark ones green.
struct ClippingDisplay {
  bool highlights = false, shadows = false;  // either one shows both
  int low = 1, high = 254;
};

struct DrawCorrections {
  ClippingDisplay clipping;
  const CGammaTable* gamma = nullptr;
  CountedRef<CColorTransform> transform;
};

// Draws a part as large as the place as it is, and then always from the picture's corner on. Where one side
// grows and the other shrinks, nothing is drawn.
int DrawDIBScaled(const DrawPlace& place, const BITMAPINFO* info, const void* bits, const DrawPart& part);

// The part is at least as large as the place. The pixels drawn go to `keep` if wanted.
int DrawDIBShrunk(const DrawPlace& place, const DrawSource& source, const DrawPart& part,
                  const DrawCorrections& corrections = {}, PixelBlock* keep = nullptr);
// The part is at most as large. Colours run smoothly from one pixel to the next; clipping isn't shown.
int DrawDIBEnlarged(const DrawPlace& place, const DrawSource& source, const DrawPart& part,
                    const DrawCorrections& corrections = {});
// The part is at most as large. Pixels become blocks.
int DrawDIBReplicated(const DrawPlace& place, const DrawSource& source, const DrawPart& part,
                      const DrawCorrections& corrections = {});

// The same for a section. Up to 8 bits, its colours are those of the context's palette.
int DrawDIBSectionShrunk(const DrawPlace& place, HBITMAP bitmap, const DrawPart& part,
                         const DrawCorrections& corrections = {}, PixelBlock* keep = nullptr);
int DrawDIBSectionEnlarged(const DrawPlace& place, HBITMAP bitmap, const DrawPart& part,
                           const DrawCorrections& corrections = {});
int DrawDIBSectionReplicated(const DrawPlace& place, HBITMAP bitmap, const DrawPart& part,
                             const DrawCorrections& corrections = {});
