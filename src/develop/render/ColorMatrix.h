// A matrix over linear colours, with tables before and behind it: how raw pictures get from one space to
// another.
#pragma once

#include "develop/dng/DngMatrix.h"
#include "develop/render/ChannelTables.h"

class ColorMatrix {
 public:
  // Passes the first three channels on, as an empty one does.
  ColorMatrix() = default;
  explicit ColorMatrix(const dng_matrix& matrix);

  // One pixel without tables.
  using Channels = std::array<int, 4>;
  Rgba64 Map(const Channels& channels) const { return ToPixel(Multiply(channels)); }
  // The colour that the second has, with the light that the first has.
  Rgba64 MixLight(const Channels& light, const Channels& color) const;

  // Of 65536 entries; null changes nothing. The fourth one before is for cameras of four colours: without it
  // that channel doesn't count.
  struct Tables {
    const uint16_t* before[4] = {};
    const uint16_t* behind[3] = {};

    void SetBefore(const ChannelTables<Rgba64>& tables) { Set(tables, before); }
    void SetBehind(const ChannelTables<Rgba64>& tables) { Set(tables, behind); }

   private:
    static void Set(const ChannelTables<Rgba64>& tables, const uint16_t** pointers) {
      for (int i = 0; i < 3; ++i) pointers[i] = tables ? tables[i].data() : nullptr;
    }
  };
  // Source and target may be one; the alpha becomes 0.
  void Map(const Tables& tables, const Rgba64* from, Rgba64* to, int count) const;

 private:
  using Color = std::array<float, 3>;
  Color Multiply(const Channels& channels) const;
  static Rgba64 ToPixel(const Color& color);

  float m_rows[3][4] = {{1}, {0, 1}, {0, 0, 1}};
};
