// Graphics devices: which there are, and making one to draw with. A software rasteriser stands in where there
// is no graphics card.
#pragma once

#include "platform/Com.h"

inline constexpr HRESULT DXGI_ERROR_NOT_FOUND = static_cast<HRESULT>(0x887A0002);
inline constexpr HRESULT DXGI_ERROR_UNSUPPORTED = static_cast<HRESULT>(0x887A0004);

struct DXGI_ADAPTER_DESC {
  char16_t Description[128];
  size_t DedicatedVideoMemory;  // 0 where the driver doesn't tell
};

struct IDXGIAdapter : IUnknown {
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x01}};
  virtual HRESULT GetDesc(DXGI_ADAPTER_DESC* description) = 0;
  virtual HRESULT GetParent(const GUID& iid, void** factory) = 0;
};
struct IDXGIAdapter1 : IDXGIAdapter {
  using Base = IDXGIAdapter;
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x02}};
};

struct IDXGIFactory1 : IUnknown {
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x03}};
  // The graphics cards; the software rasteriser isn't among them.
  virtual HRESULT EnumAdapters1(UINT index, IDXGIAdapter1** adapter) = 0;
};

struct IDXGIDevice : IUnknown {
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x04}};
  virtual HRESULT GetAdapter(IDXGIAdapter** adapter) = 0;
};

// Callers only pass these on.
struct ID3D11Device : IUnknown {
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x05}};
};
struct ID3D11Device1 : ID3D11Device {
  using Base = ID3D11Device;
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x06}};
};
struct IDXGISurface : IUnknown {
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x09}};
};
struct ID3D11Texture2D : IUnknown {
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x0A}};
};

// Nobody makes one here; hosts bring their own.
struct ID3D11DeviceContext : IUnknown {
  static constexpr GUID kIid{0x5B1D0A01, 0x3C52, 0x4E0B, {0x9A, 0x41, 0x0C, 0x6E, 0x52, 0x77, 0x10, 0x0B}};
  virtual void ClearState() = 0;
  virtual void Flush() = 0;
};

enum D3D_DRIVER_TYPE : int {
  D3D_DRIVER_TYPE_UNKNOWN = 0,   // the given adapter
  D3D_DRIVER_TYPE_HARDWARE = 1,  // the first graphics card
  D3D_DRIVER_TYPE_WARP = 5,      // the software rasteriser
};
enum D3D_FEATURE_LEVEL : int {
  D3D_FEATURE_LEVEL_10_0 = 0xA000,
  D3D_FEATURE_LEVEL_10_1 = 0xA100,
  D3D_FEATURE_LEVEL_11_0 = 0xB000,
};
inline constexpr UINT D3D11_CREATE_DEVICE_BGRA_SUPPORT = 0x20;
inline constexpr UINT D3D11_SDK_VERSION = 7;

HRESULT CreateDXGIFactory1(const GUID& iid, void** factory);

// Every device has all feature levels that callers ask for. DXGI_ERROR_UNSUPPORTED without such a device.
HRESULT D3D11CreateDevice(IDXGIAdapter* adapter, D3D_DRIVER_TYPE type, HMODULE software, UINT flags,
                          const D3D_FEATURE_LEVEL* levels, UINT levelCount, UINT version,
                          ID3D11Device** device, D3D_FEATURE_LEVEL* level, ID3D11DeviceContext** context);
