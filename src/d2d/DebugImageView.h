// Shows pictures of the imaging code to its developers: one beside the other on the screen itself, each with
// a name, its size and its depth.
#pragma once

#include <memory>
#include <string>

#include "imaging/core/DIBHandle.h"
#include "platform/graphics/Direct2D.h"

class CDirect2DContextWrapper;

// For one thread.
class CDebugImageView {
 public:
  CDebugImageView(int cellHeight, int cellWidth) : m_cellHeight(cellHeight), m_cellWidth(cellWidth) {}
  ~CDebugImageView();
  CDebugImageView(const CDebugImageView&) = delete;
  CDebugImageView& operator=(const CDebugImageView&) = delete;

  // In the next cell; an empty picture takes none.
  void DrawImage(const CDIBHandle& image, const std::u16string& caption, int top = 0);
  void DrawD2DBitmap(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                     const platform::ComPtr<ID2D1Bitmap1>& bitmap, const std::u16string& caption);
  // The next picture comes first again, over the earlier ones.
  void ResetPosition() { m_x = 0; }

 private:
  static constexpr int kCaptionUnit = 30, kSpacing = 10;

  // Both come with the first picture: the font starts all that draws text.
  void Open();

  HDC m_screen = nullptr;
  HFONT m_font = nullptr;
  int m_cellHeight, m_cellWidth;
  int m_x = 0;
};

// For all that has no view of its own.
extern CDebugImageView g_debugImageView;

void DebugDrawImage(const CDIBHandle& image);
void DebugDrawD2DBitmap(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                        const platform::ComPtr<ID2D1Bitmap1>& bitmap);
