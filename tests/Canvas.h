// A picture that tests draw on and read back.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/gdi/Blits.h"
#include "platform/gdi/DeviceContexts.h"

namespace tests {

// `depth` is 1 for a monochrome bitmap or 32. All pixels are 0.
class Picture {
 public:
  Picture(int width, int height, UINT depth = 32)
      : m_width(width), m_height(height), m_bitmap(CreateBitmap(width, height, 1, depth, nullptr)) {
    m_old = SelectObject(m_dc, m_bitmap);
  }
  ~Picture() {
    SelectObject(m_dc, m_old);
    DeleteObject(m_bitmap);
    DeleteDC(m_dc);
  }
  Picture(const Picture&) = delete;
  Picture& operator=(const Picture&) = delete;

  operator HDC() const { return m_dc; }
  HBITMAP Bitmap() const { return m_bitmap; }

  // One character for each pixel: "." is black, "#" red, "o" white, "?" anything else.
  std::vector<std::string> Rows() const {
    std::vector<std::string> rows;
    for (int y = 0; y < m_height; ++y) {
      std::string& row = rows.emplace_back();
      for (int x = 0; x < m_width; ++x) {
        COLORREF color = GetPixel(m_dc, x, y);
        row += color == 0 ? '.' : color == 0xFF ? '#' : color == 0xFFFFFF ? 'o' : '?';
      }
    }
    return rows;
  }

 private:
  int m_width, m_height;
  HDC m_dc = CreateCompatibleDC(nullptr);
  HBITMAP m_bitmap;
  HGDIOBJ m_old;
};

using Rows = std::vector<std::string>;

}  // namespace tests
