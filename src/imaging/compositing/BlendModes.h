// How one pixel is blended onto another, in place.
//
// A pixel of 8-bit channels is blue, green, red and alpha, one of 16-bit channels red, green, blue and alpha.
// An opacity of 255, or 65535 with 16 bits, takes the whole source. The functions of 16 bits know no
// OverlayScreenMix: there it counts as Normal, like all numbers that name no mode.
#pragma once

#include "platform/Types.h"

enum class BlendMode : uint32_t {
  Normal,
  Screen,
  Multiply,
  LinearDodge,
  LinearBurn,
  Overlay,
  Difference,
  Darken,
  Lighten,
  HardLight,
  SoftLight,
  Hue,
  Saturation,
  Color,
  Luminosity,
  Dissolve,          // takes the whole source at so many pixels as the opacity says
  OverlayScreenMix,  // 8 bits only: from Overlay, with a weight of 0, to Screen with 255; Normal without one
};

// What happens to the fourth channel of pixels that have one.
enum class AlphaHandling : uint32_t {
  KeepAlpha,
  SourceOver,  // a translucent pixel lies over a translucent one
  BlendAlpha,  // it blends like a colour
  AlphaOnly,   // with Normal the colours stay; the other modes keep alpha
};

// Pixels of 3 or 4 channels, which all blend alike.
void BlendPixel8(uint8_t* to, const uint8_t* from, int opacity, BlendMode mode, int channels,
                 const int32_t* modeWeight = nullptr);
void BlendPixel16(WORD* to, const WORD* from, int opacity, BlendMode mode, int channels);
void BlendGrey8(uint8_t* to, const uint8_t* from, int opacity, BlendMode mode,
                const int32_t* modeWeight = nullptr);
void BlendGrey16(WORD* to, const WORD* from, int opacity, BlendMode mode);

// Pixels of 1, 3 or 4 channels.
void BlendPixelAlpha8(uint8_t* to, const uint8_t* from, int opacity, BlendMode mode, int channels,
                      AlphaHandling alpha, const int32_t* modeWeight = nullptr);
void BlendPixelAlpha16(WORD* to, const WORD* from, int opacity, BlendMode mode, int channels,
                       AlphaHandling alpha);

// Mode Normal.
void BlendNormalPixel8(uint8_t* to, const uint8_t* from, int opacity, int channels, AlphaHandling alpha);
void BlendNormalPixel16(WORD* to, const WORD* from, int opacity, int channels, AlphaHandling alpha);
// The same of two pixels that stay as they are, with 4 channels.
void BlendNormalPixelTo8(uint8_t* to, const uint8_t* top, const uint8_t* base, int opacity,
                         AlphaHandling alpha);

// For filters that blend single pixels: 3 bytes, and 4 words.
void BlendPixelRGB8(uint8_t* to, const uint8_t* from, int opacity, BlendMode mode);
void BlendPixelRGBA16(WORD* to, const WORD* from, int opacity, BlendMode mode, AlphaHandling alpha);
