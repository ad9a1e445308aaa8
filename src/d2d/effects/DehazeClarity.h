// Gives a photo the details back that it has lost with its haze, in levels of growing size.
#pragma once

#include "d2d/effects/CustomEffect.h"

struct DehazeClarityValues {
  float Amount = 0;
  float Radius = 8;  // the largest level's, in pixels
  uint32_t MultiscaleLevels = 4;
};

class CD2DEffectDehazeClarity
    : public CustomEffect<CD2DEffectDehazeClarity, DehazeClarityValues, GraphEffect> {
 public:
  static constexpr EffectInfo kInfo = {
      .id = {0xD5C698CE, 0xCADB, 0x4B66, {0x90, 0xC7, 0x5A, 0x80, 0x31, 0xDA, 0x67, 0xD0}},
      .displayName = u"Dehaze Clarity",
      .texts = {u"Increases detail after applying the tone-mapping portion of the dehaze correction",
                u"Filter"},
      .inputs = {u"Source", u"AmountMask"},
      .unit = "D2DEffectDehazeClarity"};
  static constexpr std::tuple kProperties = {
      EffectProperty{
          u"Amount", &DehazeClarityValues::Amount, AnyValue{}, {u"Amount", u"0.0", u"1.0", u"0.0"}},
      EffectProperty{
          u"Radius", &DehazeClarityValues::Radius, Limit{1, INFINITY}, {u"Radius", u"1.0", nullptr, u"8.0"}},
      EffectProperty{u"MultiscaleLevels",
                     &DehazeClarityValues::MultiscaleLevels,
                     NotZero{},
                     {u"Multiscale Levels", u"1", nullptr, u"4"}}};

  HRESULT SetAmount(float amount) { return Set<0>(amount); }
  float GetAmount() const { return GetValues().Amount; }
  HRESULT SetRadius(float radius) { return Set<1>(radius); }
  float GetRadius() const { return GetValues().Radius; }
  HRESULT SetMultiscaleLevels(uint32_t levels) { return Set<2>(levels); }
  uint32_t GetMultiscaleLevels() const { return GetValues().MultiscaleLevels; }

  HRESULT SetGraph(ID2D1TransformGraph* graph) override;
};

// One level: input 0 is the photo, 1 its blurred copy, and 2 tells by its brightness how much is raised.
class CD2DTransformDehazeClarity : public ShaderTransform<> {
 public:
  explicit CD2DTransformDehazeClarity(ID2D1EffectContext* context);

  // Both count when the transform is put into a graph.
  void SetAmount(float amount) { m_constants.amount = amount; }
  float GetAmount() const { return m_constants.amount; }
  void SetRadius(float radius) { m_constants.radius = std::fmax(1.0f, radius); }
  float GetRadius() const { return m_constants.radius; }

 protected:
  float GetReach(uint32_t input) const override { return input == 1 ? m_constants.radius : 0; }

 private:
  struct {
    float radius = 8, amount = 0;
  } m_constants;
};
