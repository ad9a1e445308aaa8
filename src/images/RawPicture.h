// What came with a raw picture besides its pixels.
#pragma once

#include <array>
#include <string>

#include "develop/render/RAWImageInfo.h"

struct IDP_RawDecodeInfoS;

struct RawPicture {
  std::u16string text;                          // settings of the camera
  std::array<float, 4> factors = {1, 1, 1, 1};  // the white as the camera saw it
  RAWImageInfo info;

  // Takes over those parts that the decoder marks.
  void Copy(const IDP_RawDecodeInfoS& from);
};
