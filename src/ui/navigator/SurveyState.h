// What a navigator knows. It lasts from WM_CREATE to WM_DESTROY.
#pragma once

#include <memory>
#include <optional>

#include "imaging/core/DIBHandle.h"
#include "platform/classlib/GdiObjects.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Metafiles.h"
#include "ui/navigator/SurveyDirect2D.h"

// A bitmap to draw on. Without memory for it, what is drawn goes nowhere.
struct SurveySheet {
  SurveySheet(HDC like, SIZE wanted)
      : size(wanted),
        context(like),
        bitmap(CreateCompatibleBitmap(like, size.cx, size.cy)),
        used(context, bitmap) {}

  const SIZE size;
  CMemoryDC context;
  CBitmap bitmap;
  SelectedObject used;
};

// What the view shows, as parts of all that it can scroll to.
struct SurveyArea {
  double left, top, right, bottom;
};

enum class SurveyPicture { None, Shrunk, Display, Metafile, Layers };

struct SurveyState {
  SurveyPicture shown = SurveyPicture::None;
  int nWidth = 0, nHeight = 0;
  CDIBHandle source, preview;  // a photo, and what it was shrunk to
  int request = 0;             // the preview that is on its way
  CDIBHandle display;
  HENHMETAFILE hEmf = nullptr;
  std::unique_ptr<SurveyLayers> layers;

  HWND hWndView = nullptr;
  POINT ptScroll = {0, 0};
  SIZE szRange = {0, 0};
  uint64_t nUser64 = 0;  // the view's own
  bool bLive = true;
  bool bDragging = false, bDragNotified = false;

  int nCentreOffset = 0;
  bool hasNewShape = false;  // and hasn't been laid out since
  bool isFitting = false;

  COLORREF crGradientTop, crGradientBottom;
  bool bCloseBox = false;
  // In the window's size, made when they are needed: the picture, and the last that was painted of it.
  std::unique_ptr<SurveySheet> miniature, painted;

  // Nothing without a picture or a view that shows some of it: there is nothing to outline and to drag.
  std::optional<SurveyArea> FindVisibleArea() const;
};
