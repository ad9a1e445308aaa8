#include "imaging/processing/AlphaChannel.h"

#include <algorithm>
#include <limits>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/processing/AlphaRows.h"

namespace {

constexpr int kAlpha = 3;  // the last channel in both formats

template <class T>
constexpr T kOpaque = std::numeric_limits<T>::max();

template <class T>
T* RowOf(const CDIBHandle& dib, int y) {
  return reinterpret_cast<T*>(dib->GetRow(y));
}

// Calls body(T{}, y) for every row, T being what a channel of the image is.
template <class Body>
bool ForEachRow(const CDIBHandle& dib, const Body& body) {
  bool wide = dib->Is16BitPerChannel();
  return ParallelRows(LoopOver(*dib), [&](int y, int) { wide ? body(WORD{}, y) : body(BYTE{}, y); });
}

bool HasAlpha(const CDIBHandle& dib) { return dib && dib->HasAlpha(); }

// A new image like the source, from kernel(source row, new row, width).
template <class Kernel>
CDIBHandle MapToNew(const CDIBHandle& source, const Kernel& kernel) {
  CDIBHandle result = HasAlpha(source) ? NewDIB(source->GetShape()) : CDIBHandle();
  if (!result) return {};
  bool done = ForEachRow(source, [&]<class T>(T, int y) {
    kernel(RowOf<const T>(source, y), RowOf<T>(result, y), source->GetWidth());
  });
  return done ? result : CDIBHandle();
}

template <class Plane, class T>
void MergeRow(const Plane* plane, T* target, int width) {
  constexpr double kFraction = 1.0 / kOpaque<Plane>;
  for (int x = 0; x < width; ++x) {
    if constexpr (sizeof(Plane) == sizeof(T)) {
      target[4 * x + kAlpha] = plane[x];
    } else {
      target[4 * x + kAlpha] = static_cast<T>(plane[x] * kFraction * kOpaque<T>);
    }
  }
}

CDIBHandle MaskAlpha(const CDIBHandle& image, const CDIBHandle& mask, bool cut) {
  if (!HasAlpha(image) || !mask || mask->GetBitCount() != 8 || !image->IsSameSize(mask)) return {};
  CDIBHandle result = NewDIB(image->GetShape());
  if (!result) return {};
  ForEachRow(image, [&]<class T>(T, int y) {
    const BYTE* under = mask->GetRow(y);
    auto* from = RowOf<T>(image, y);
    auto* to = RowOf<T>(result, y);
    for (int x = 0, width = image->GetWidth(); x < width; ++x, from += 4, to += 4) {
      std::copy_n(from, 4, to);
      if (!under[x]) {
        to[kAlpha] = 0;
      } else if (cut) {
        from[kAlpha] = 0;
      }
    }
  });
  return result;
}

}  // namespace

bool CopyAlphaChannel(const CDIBHandle& source, const CDIBHandle& target) {
  if (!HasAlpha(source) || !target || !source->IsSameSize(target)) return false;
  if (source->GetPixelFormat() != target->GetPixelFormat()) return false;
  return ForEachRow(target, [&]<class T>(T, int y) {
    auto* from = RowOf<const T>(source, y);
    auto* to = RowOf<T>(target, y);
    for (int i = kAlpha, end = 4 * target->GetWidth(); i < end; i += 4) to[i] = from[i];
  });
}

bool SetAlphaConstant(const CDIBHandle& image, float alpha) {
  if (!HasAlpha(image)) return false;
  return ForEachRow(image, [&]<class T>(T, int y) {
    constexpr float kMost = kOpaque<T>;
    auto value = static_cast<T>(std::min(kMost, std::max(0.0f, alpha * kMost)));
    T* row = RowOf<T>(image, y);
    for (int i = kAlpha, end = 4 * image->GetWidth(); i < end; i += 4) row[i] = value;
  });
}

CDIBHandle SplitAlphaChannel(const CDIBHandle& source) {
  if (!HasAlpha(source)) return {};
  bool wide = source->Is16BitPerChannel();
  CDIBHandle plane = NewDIB(
      {.width = source->GetWidth(), .height = source->GetHeight(), .bits = wide ? 16 : 8, .grey16 = wide});
  if (!plane) return {};
  ForEachRow(source, [&]<class T>(T, int y) {
    auto* from = RowOf<const T>(source, y);
    auto* to = RowOf<T>(plane, y);
    for (int x = 0, width = plane->GetWidth(); x < width; ++x) to[x] = from[4 * x + kAlpha];
  });
  return plane;
}

bool MergeAlphaChannel(const CDIBHandle& plane, const CDIBHandle& target) {
  if (!plane || !HasAlpha(target) || !plane->IsSameSize(target)) return false;
  auto format = plane->GetPixelFormat();
  if (format != kFormatGrey8 && format != kFormatGrey16) return false;
  return ForEachRow(target, [&]<class T>(T, int y) {
    if (format == kFormatGrey8) {
      MergeRow(RowOf<const BYTE>(plane, y), RowOf<T>(target, y), target->GetWidth());
    } else {
      MergeRow(RowOf<const WORD>(plane, y), RowOf<T>(target, y), target->GetWidth());
    }
  });
}

CDIBHandle FlattenAlphaOntoColor(const CDIBHandle& source, COLORREF background) {
  if (!source || source->GetPixelFormat() != kFormat32) return {};
  CDIBHandle result = NewDIB({.width = source->GetWidth(), .height = source->GetHeight()});
  if (!result) return {};
  const float bgr[] = {static_cast<float>(background >> 16 & 255), static_cast<float>(background >> 8 & 255),
                       static_cast<float>(background & 255)};
  ForEachRow(source,
             [&](auto, int y) { FlattenRow(source->GetRow(y), result->GetRow(y), source->GetWidth(), bgr); });
  return result;
}

CDIBHandle PremultiplyAlpha(const CDIBHandle& source) {
  return MapToNew(source, [](auto* from, auto* to, int width) { PremultiplyRow(from, to, width); });
}

CDIBHandle UnpremultiplyAlpha(const CDIBHandle& source) {
  return MapToNew(source, [](auto* from, auto* to, int width) { UnpremultiplyRow(from, to, width); });
}

CDIBHandle CopyMaskedAlpha(const CDIBHandle& image, const CDIBHandle& mask) {
  return MaskAlpha(image, mask, false);
}

CDIBHandle CutMaskedAlpha(const CDIBHandle& image, const CDIBHandle& mask) {
  return MaskAlpha(image, mask, true);
}

CDIBHandle CreateCheckerboardDIB(int size, BYTE level1, BYTE level2) {
  CDIBHandle tile = NewDIB({.width = size, .height = size, .bits = 32});
  if (!tile) return {};
  for (int y = 0; y < size; ++y) {
    BYTE* pixel = tile->GetRow(y);
    for (int x = 0; x < size; ++x, pixel += 4) {
      bool onDiagonal = (x < size / 2) == (y < size / 2);
      pixel[0] = pixel[1] = pixel[2] = onDiagonal ? level1 : level2;
      pixel[kAlpha] = 255;
    }
  }
  return tile;
}

CDIBHandle CreateAlphaPatternImage(const CDIBHandle& source) {
  if (!source || source->GetPixelFormat() != kFormat24) return {};
  int width = source->GetWidth(), height = source->GetHeight();
  CDIBHandle result = NewDIB({.width = width, .height = height, .bits = 32});
  if (!result) return {};
  int band = static_cast<int>(0.3 * height), half = static_cast<int>(0.1 * width);
  int holeX = static_cast<int>(0.25 * width), holeY = static_cast<int>(0.25 * height);
  for (int y = 0; y < height; ++y) {
    int distance = std::abs(height / 2 - y);
    auto rowAlpha = static_cast<BYTE>(distance < band ? static_cast<double>(distance) / band * 255 : 255);
    const BYTE* from = source->GetRow(y);
    BYTE* to = result->GetRow(y);
    for (int x = 0; x < width; ++x, from += 3, to += 4) {
      bool inHole = std::abs(y - holeY) < half && std::abs(x - holeX) < half;
      std::copy_n(from, 3, to);
      to[kAlpha] = inHole ? 0 : rowAlpha;
    }
  }
  return result;
}
