#include "d2d/effects/Denoise.h"

#include "d2d/effects/DenoiseNLM.h"
#include "d2d/effects/GraphBuilder.h"

HRESULT CD2DEffectDenoise::SetGraph(ID2D1TransformGraph* graph) {
  using Source = GraphBuilder::Source;
  const float strength = std::sqrt(GetScale());
  const float luma = strength * GetLumaAmount(), color = strength * GetColorAmount();

  // A layer without an image has no size.
  auto side = [](float length) { return length >= 1 && std::isfinite(length) ? length : 1; };
  const D2D1_VECTOR_2F full = {side(GetImageSize().x), side(GetImageSize().y)};
  auto part = [&](float share) {
    return D2D1_VECTOR_2F{std::ceil(full.x * share), std::ceil(full.y * share)};
  };
  const D2D1_VECTOR_2F half = part(0.5f), quarter = part(0.25f);

  GraphBuilder builder(GetContext(), graph, Here("SetGraph"));
  auto scale = [&](const Source& picture, const D2D1_VECTOR_2F& from, const D2D1_VECTOR_2F& to) {
    return builder.AddScale(picture, {to.x / from.x, to.y / from.y});
  };
  auto combine = [&](const Source& first, const Source& second, const D2D1_VECTOR_4F& coefficients) {
    auto effect =
        builder.Create(CLSID_D2D1ArithmeticComposite,
                       GraphBuilder::Property{D2D1_ARITHMETICCOMPOSITE_PROP_COEFFICIENTS, coefficients});
    return builder.Add(effect.Get(), {first, second});
  };
  // What a photo has beyond its smaller copy, around a half; and the photo from both.
  constexpr D2D1_VECTOR_4F kDetail = {0, -0.5f, 0.5f, 0.5f}, kRebuilt = {0, 1, 2, -1};
  auto clean = [&](const Source& picture, float share) {
    platform::ComPtr pass(new CD2DTransformDenoiseNLM(GetContext()));
    pass->SetLumaAmount(luma * share);
    pass->SetColorAmount(color);
    pass->SetShaderParameter0(1);
    pass->SetShaderParameter1(1);
    return builder.Add(pass.Get(), {picture});
  };

  const Source photo, smaller = scale(photo, full, half);
  const Source detail = combine(scale(smaller, half, full), photo, kDetail);
  const Source smallest = scale(smaller, half, quarter);
  const Source coarseDetail = combine(scale(smallest, quarter, half), smaller, kDetail);
  const Source coarse = scale(clean(smallest, 0.25f), quarter, half);
  const Source middle = scale(clean(combine(coarse, coarseDetail, kRebuilt), 0.5f), half, full);
  builder.SetOutput(clean(combine(middle, detail, kRebuilt), 1));
  return builder.GetResult();
}
