#include "imaging/scaling/RowSharpener.h"

#include <algorithm>
#include <cstring>

#include "imaging/core/DIB.h"
#include "platform/GlobalMemory.h"
#include "platform/Wide.h"
#include "platform/gdi/Bitmaps.h"

namespace {

// The pixels between the first and the last of a row.
WIDE void SharpenInside(const uint8_t* above, const uint8_t* row, const uint8_t* below, int bytes, int step,
                        uint8_t* target) {
  for (int i = step; i < bytes - step; ++i) {
    int sides = row[i - step] + row[i + step] + above[i] + below[i];
    int corners = above[i - step] + above[i + step] + below[i - step] + below[i + step];
    int sum = 28 * row[i] - 2 * sides - corners;
    target[i] = static_cast<uint8_t>((std::clamp(sum, 0, 4080) + 7) >> 4);
  }
}

}  // namespace

void CRowSharpener::Init(SIZE size, int bits) {
  m_height = size.cy;
  m_pixelBytes = bits / 8;
  m_rowBytes = size.cx * m_pixelBytes;
  m_calls = 0;
  m_tooSmall = size.cx < 3 || size.cy < 3;
  m_rows.assign(m_tooSmall ? 0 : static_cast<size_t>(m_rowBytes) * 3, 0);
}

bool CRowSharpener::ProcessRow(const uint8_t* row, uint8_t* target) {
  if (m_tooSmall) {
    std::memcpy(target, row, m_rowBytes);
    return true;
  }
  if (m_calls > m_height) return false;
  if (m_calls < m_height) std::memcpy(GetRow(m_calls), row, m_rowBytes);
  int y = m_calls++ - 1;  // the row that is due
  if (y < 0) return false;
  std::memcpy(target, GetRow(y), m_rowBytes);
  if (y > 0 && y < m_height - 1)
    SharpenInside(GetRow(y - 1), GetRow(y), GetRow(y + 1), m_rowBytes, m_pixelBytes, target);
  return true;
}

bool CRowSharpener::SharpenPackedDIB(HGLOBAL bitmap) {
  auto* header = static_cast<BITMAPINFOHEADER*>(bitmap ? GlobalLock(bitmap) : nullptr);
  if (!header) return false;
  auto sharpen = [&] {
    size_t size = GlobalSize(bitmap);
    if (size < sizeof *header || header->biCompression != BI_RGB) return false;
    if (header->biBitCount != 8 && header->biBitCount != 24) return false;
    int64_t width = header->biWidth, height = std::abs(int64_t{header->biHeight});
    int64_t stride = RowBytes(width, header->biBitCount);
    int64_t pixels = header->biSize + int64_t{4} * GetHeaderColorCount(header);
    if (width <= 0 || height > INT32_MAX || pixels + stride * height > static_cast<int64_t>(size))
      return false;

    CRowSharpener sharpener;
    sharpener.Init({header->biWidth, static_cast<LONG>(height)}, header->biBitCount);
    uint8_t *row = reinterpret_cast<uint8_t*>(header) + pixels, *target = row;
    for (int64_t done = 0; done < height; row += stride) {
      if (!sharpener.ProcessRow(row, target)) continue;
      target += stride;
      ++done;
    }
    return true;
  };
  bool done = sharpen();
  GlobalUnlock(bitmap);
  return done;
}
