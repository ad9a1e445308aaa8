// The devices under the names by which callers choose among them.
#pragma once

#include "platform/ComObject.h"
#include "platform/graphics/GlDevice.h"

namespace platform {

struct AdapterInfo {
  std::u16string name;
  size_t memory = 0;
  bool has16Bits = true;
  GlDevice* device = nullptr;
};

// What D3D11CreateDevice gives: all that callers find behind it is the adapter that draws.
class GraphicsDevice : public ComObject<ID3D11Device1, IDXGIDevice> {
 public:
  explicit GraphicsDevice(AdapterInfo adapter) : m_adapter(std::move(adapter)) {}

  HRESULT GetAdapter(IDXGIAdapter** adapter) override;
  const AdapterInfo& GetInfo() const { return m_adapter; }

 private:
  AdapterInfo m_adapter;
};

}  // namespace platform
