// A bitmap of a context's that goes back to it, unless it is taken or belongs to somebody else.
#pragma once

#include <utility>

#include "d2d/Direct2DContextWrapper.h"

class LentBitmap {
 public:
  LentBitmap() = default;
  LentBitmap(CDirect2DContextWrapper& home, ComPtr<ID2D1Bitmap1> bitmap)
      : m_home(&home), m_bitmap(std::move(bitmap)) {}
  explicit LentBitmap(ComPtr<ID2D1Bitmap1> others) : m_bitmap(std::move(others)) {}
  LentBitmap(LentBitmap&& other) noexcept { *this = std::move(other); }
  LentBitmap& operator=(LentBitmap&& other) noexcept {
    std::swap(m_home, other.m_home);
    std::swap(m_bitmap, other.m_bitmap);
    return *this;
  }
  ~LentBitmap() {
    if (m_home && m_bitmap) m_home->DeleteD2DBitmap(m_bitmap);
  }

  explicit operator bool() const { return static_cast<bool>(m_bitmap); }
  const ComPtr<ID2D1Bitmap1>& Get() const { return m_bitmap; }
  bool IsOthers() const { return !m_home; }
  ComPtr<ID2D1Bitmap1> Take() { return std::exchange(m_bitmap, {}); }

 private:
  CDirect2DContextWrapper* m_home = nullptr;
  ComPtr<ID2D1Bitmap1> m_bitmap;
};
