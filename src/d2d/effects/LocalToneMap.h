// Smooths a photo and keeps its edges, also over large distances. Other effects compare photos with this.
#pragma once

#include "d2d/effects/CustomEffect.h"

// What SetGraph reads while it builds the graph: Radius and MultiscaleLevels decide the levels,
// and LuminanceMode is handed to the smoothing in each of them.
struct LocalToneMapValues {
  float Radius = 64;  // the largest distance, in pixels
  BOOL LuminanceMode = TRUE;
  uint32_t MultiscaleLevels = 4;
};

class CD2DEffectLocalToneMap : public CustomEffect<CD2DEffectLocalToneMap, LocalToneMapValues, GraphEffect> {
 public:
  // No shader is named, since the nodes that SetGraph puts together do all the drawing.
  static constexpr EffectInfo kInfo = {
      .id = {0xDA149F50, 0x71C1, 0x4DCA, {0x9E, 0x14, 0x6D, 0x82, 0x1A, 0x59, 0x24, 0xE4}},
      .displayName = u"Local Tone Map",
      .texts = {u"Applies an edge-preserving smooth", u"Filter"},
      .unit = "D2DEffectLocalToneMap"};
  // The order is fixed by its users: the setters below name the properties by their place, and
  // CD2DEffectLCE sets the radius as property 0.
  static constexpr std::tuple kProperties = {
      EffectProperty{u"Radius", &LocalToneMapValues::Radius, Limit{1, INFINITY}, {u"Radius", u"1.0"}},
      EffectProperty{u"LuminanceMode",
                     &LocalToneMapValues::LuminanceMode,
                     AnyValue{},
                     {.displayName = u"Luminance Mode", .initial = u"true"}},
      EffectProperty{u"MultiscaleLevels",
                     &LocalToneMapValues::MultiscaleLevels,
                     NotZero{},
                     {.displayName = u"Multiscale Levels", .min = u"1", .initial = u"4"}}};

  // Goes by the rule of the property, so a radius of 0.5 becomes 1.
  HRESULT SetRadius(float radius) { return Set<0>(radius); }
  float GetRadius() const { return GetValues().Radius; }
  HRESULT SetLuminanceMode(BOOL isLuminance) { return Set<1>(isLuminance); }
  BOOL GetLuminanceMode() const { return GetValues().LuminanceMode; }
  // Unlike a radius that is too small, 0 is refused and not raised to 1.
  HRESULT SetMultiscaleLevels(uint32_t levels) { return Set<2>(levels); }
  uint32_t GetMultiscaleLevels() const { return GetValues().MultiscaleLevels; }

  HRESULT SetGraph(ID2D1TransformGraph* graph) override;
};
