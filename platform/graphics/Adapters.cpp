#include "platform/graphics/Adapters.h"

#include <algorithm>

#include "platform/graphics/GraphicsBitmap.h"
#include "platform/graphics/GraphicsSetup.h"
#include "platform/graphics/SwapChain.h"
#include "platform/text/Unicode.h"

namespace platform {
namespace {

GraphicsSetup& Setup() {
  static auto* setup = new GraphicsSetup;
  return *setup;
}

class Adapter : public ComObject<IDXGIAdapter1> {
 public:
  explicit Adapter(AdapterInfo info) : m_info(std::move(info)) {}

  HRESULT GetDesc(DXGI_ADAPTER_DESC* description) override {
    *description = {};
    m_info.name.copy(description->Description, std::size(description->Description) - 1);
    description->DedicatedVideoMemory = m_info.memory;
    return S_OK;
  }
  HRESULT GetParent(const GUID& iid, void** factory) override;
  const AdapterInfo& GetInfo() const { return m_info; }

 private:
  AdapterInfo m_info;
};

AdapterInfo Describe(GlDevice& device) {
  return {.name = Utf16(device.GetName()), .memory = device.GetMemory(), .device = &device};
}

std::vector<AdapterInfo> GraphicsCards() {
  std::vector<AdapterInfo> cards;
  if (auto& adapters = Setup().adapters) {
    GlDevice* software = GlDevice::GetSoftware();
    if (!software) return {};
    for (auto& adapter : *adapters)
      cards.push_back({adapter.name, adapter.memory, adapter.has16Bits, software});
    return cards;
  }
  for (GlDevice* device : GlDevice::GetHardware()) cards.push_back(Describe(*device));
  return cards;
}

class AdapterList : public ComObject<IDXGIFactory2> {
 public:
  HRESULT EnumAdapters1(UINT index, IDXGIAdapter1** adapter) override {
    *adapter = index < m_cards.size() ? new Adapter(m_cards[index]) : nullptr;
    return *adapter ? S_OK : DXGI_ERROR_NOT_FOUND;
  }
  HRESULT CreateSwapChainForHwnd(IUnknown* device, HWND window, const DXGI_SWAP_CHAIN_DESC1* description,
                                 const DXGI_SWAP_CHAIN_FULLSCREEN_DESC*, IDXGIOutput*,
                                 IDXGISwapChain1** swapChain) override {
    *swapChain = nullptr;
    auto* own = dynamic_cast<GraphicsDevice*>(device);
    if (!own) return E_INVALIDARG;
    return Answer([&] { *swapChain = NewSwapChain(*own->GetInfo().device, window, *description).Detach(); });
  }

 private:
  std::vector<AdapterInfo> m_cards = GraphicsCards();
};

HRESULT Adapter::GetParent(const GUID& iid, void** factory) { return CreateDXGIFactory1(iid, factory); }

}  // namespace

void SetGraphics(GraphicsSetup setup) { Setup() = std::move(setup); }
const GraphicsSetup& GetGraphicsSetup() { return Setup(); }

HRESULT GraphicsDevice::GetAdapter(IDXGIAdapter** adapter) {
  *adapter = new Adapter(m_adapter);
  return S_OK;
}

}  // namespace platform

using namespace platform;

HRESULT CreateDXGIFactory1(const GUID& iid, void** factory) {
  ComPtr<AdapterList> list(new AdapterList);
  return list->QueryInterface(iid, factory);
}

HRESULT D3D11CreateDevice(IDXGIAdapter* adapter, D3D_DRIVER_TYPE type, HMODULE, UINT,
                          const D3D_FEATURE_LEVEL*, UINT, UINT, ID3D11Device** device, D3D_FEATURE_LEVEL*,
                          ID3D11DeviceContext**) {
  *device = nullptr;
  AdapterInfo info;
  if (auto* chosen = dynamic_cast<Adapter*>(adapter)) {
    info = chosen->GetInfo();
  } else if (type == D3D_DRIVER_TYPE_WARP) {
    if (GlDevice* software = GlDevice::GetSoftware()) info = Describe(*software);
  } else if (auto cards = GraphicsCards(); !cards.empty()) {
    info = cards.front();
  }
  if (!info.device) return DXGI_ERROR_UNSUPPORTED;
  *device = new GraphicsDevice(std::move(info));
  return S_OK;
}
