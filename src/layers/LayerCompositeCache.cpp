#include "layers/LayerCompositeCache.h"

#include <algorithm>

#include "layers/LentBitmap.h"

namespace {

CDIBHandle MakePreview(CDirect2DContextWrapper& wrapper, const ComPtr<ID2D1Bitmap1>& bitmap) {
  const ComPtr<ID2D1DeviceContext> context = wrapper.GetDeviceContext();
  const D2D1_SIZE_F size = bitmap->GetSize();
  const SIZE small = GetLayerPreviewSize({static_cast<LONG>(size.width), static_cast<LONG>(size.height)});
  const LentBitmap preview(
      wrapper, wrapper.GetBlankD2DBitmap({static_cast<uint32_t>(small.cx), static_cast<uint32_t>(small.cy)},
                                         DXGI_FORMAT_B8G8R8A8_UNORM, D2D1_BITMAP_OPTIONS_TARGET, true));
  ComPtr<ID2D1Effect> effect;
  if (!preview || FAILED(context->CreateEffect(CLSID_D2D1Scale, effect.Put()))) return {};
  effect->SetValue(D2D1_SCALE_PROP_SCALE, D2D1_VECTOR_2F{static_cast<float>(small.cx) / size.width,
                                                         static_cast<float>(small.cy) / size.height});
  effect->SetInput(0, bitmap.Get());
  ComPtr<ID2D1Image> target, output;
  effect->GetOutput(output.Put());
  context->GetTarget(target.Put());
  context->SetTarget(preview.Get().Get());
  context->Clear();
  context->DrawImage(output.Get());
  context->SetTarget(target.Get());
  return SUCCEEDED(wrapper.Flush()) ? wrapper.GetDIBFromD2DBitmap(preview.Get()) : CDIBHandle();
}

}  // namespace

SIZE GetLayerPreviewSize(SIZE size) {
  constexpr int64_t kShorterSide = 300, kLongestSide = 8192;
  const int64_t shorter = std::min(size.cx, size.cy), longer = std::max(size.cx, size.cy);
  if (shorter < 1) return {};
  auto fit = [&](int64_t side) {
    const int64_t length = longer * kShorterSide > kLongestSide * shorter ? side * kLongestSide / longer
                                                                          : side * kShorterSide / shorter;
    return static_cast<LONG>(std::max<int64_t>(length, 1));
  };
  return {fit(size.cx), fit(size.cy)};
}

void CLayerCompositeCache::Clear() {
  Content old;  // goes after the lock
  std::lock_guard guard(m_lock);
  std::swap(old, m_content);
}

void CLayerCompositeCache::InvalidateFrom(int index) {
  Content old;
  std::lock_guard guard(m_lock);
  if (index <= m_content.composite.layerIndex) std::swap(old, m_content);
}

void CLayerCompositeCache::Store(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                                 const Composite& composite, const LayerView& view, bool makePreview) {
  Content content = {composite, wrapper, view, {}};
  std::lock_guard guard(m_lock);
  if (makePreview && wrapper && composite.bitmap) content.preview = MakePreview(*wrapper, composite.bitmap);
  std::swap(content, m_content);
}

CLayerCompositeCache::Composite CLayerCompositeCache::Lookup(
    const std::shared_ptr<CDirect2DContextWrapper>& wrapper, const LayerView& view) const {
  std::lock_guard guard(m_lock);
  return m_content.wrapper == wrapper && m_content.view == view ? m_content.composite : Composite();
}

int CLayerCompositeCache::GetLayerIndex() const {
  std::lock_guard guard(m_lock);
  return m_content.composite.layerIndex;
}

CDIBHandle CLayerCompositeCache::GetPreviewDIB() const {
  std::lock_guard guard(m_lock);
  return m_content.preview;
}
