// A colour table for the photo effect.
#pragma once

#include "d2d/effects/PhotoEffect.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/Pixels.h"

// Hands out one table with 16 levels for each channel, for any number but 0.
class ColorCube : public IColorLUTProvider {
 public:
  // `change` makes the new colour of each.
  template <class Change>
  explicit ColorCube(const Change& change) : m_table(NewDIB({.width = 256, .height = 16})) {
    for (int x = 0; x < 256; ++x) {
      for (int green = 0; green < 16; ++green) {
        auto level = [](int index) { return static_cast<uint8_t>(index * 17); };
        PixelRow<Bgr24>(*m_table, 15 - green)[x] = change(Bgr24{level(x / 16), level(green), level(x % 16)});
      }
    }
    CD2DEffectPhotoEffect::SetLUTProvider(this);
  }
  ~ColorCube() override { CD2DEffectPhotoEffect::SetLUTProvider(nullptr); }

  CDIBHandle GetColorLUT(uint32_t colorLUTID) override { return colorLUTID ? m_table : CDIBHandle(); }

 private:
  CDIBHandle m_table;
};
