/*
 * Collects a page in 24 bits and then chooses up to 236 colours for it. The picture has to be
 * filled before FindColors, and MapRow gives useful indices only after that.
 */
#include "images/PaletteMapping.h"

#include <cstring>

#include "imaging/core/DIBFactory.h"

std::unique_ptr<CPaletteMapping> CPaletteMapping::Make(SIZE size) {
  CDIBHandle picture = NewDIB({.width = size.cx, .height = size.cy});
  if (!picture) return nullptr;
  // What the decoder leaves out is black, as in the image itself.
  for (int y = 0; y < size.cy; ++y)
    std::memset(picture->GetRow(y), 0, static_cast<size_t>(picture->GetStride()));
  return std::unique_ptr<CPaletteMapping>(new CPaletteMapping(std::move(picture)));
}

// The quantizer takes its width from m_picture, which therefore has to stay declared before it.
CPaletteMapping::CPaletteMapping(CDIBHandle picture)
    : m_picture(std::move(picture)), m_quantizer(236, true, m_picture->GetWidth()) {}

int CPaletteMapping::FindColors(RGBQUAD colors[256]) {
  for (int y = 0; y < m_picture->GetHeight(); ++y) m_quantizer.AddRowToHistogram(m_picture->GetRow(y));
  m_quantizer.BuildPalette();
  return m_quantizer.GetPalette(colors);
}
