// The one factory of all drawing on graphics devices, device contexts made with it, and how failures are
// told.
#pragma once

#include <memory>
#include <vector>

#include "platform/graphics/Direct2D.h"

class CDirect2DContextWrapper;
using platform::ComPtr;

struct CD2DFactoryHolder {
  CD2DFactoryHolder();
  ComPtr<ID2D1Factory1> factory;  // empty when it couldn't be made
};

// Keeps the factory alive while it is used; empty before CreateD2DFactory and after ReleaseD2DFactory.
using CD2DFactoryHandle = std::shared_ptr<CD2DFactoryHolder>;

// False when there is no factory afterwards.
bool CreateD2DFactory();
bool ReleaseD2DFactory();
CD2DFactoryHandle GetD2DFactory();

// A context on the best adapter or, where there is none, on the software rasteriser; null when it fails. The
// devices behind it go to the caller, also those that were made before a failure.
std::shared_ptr<CDirect2DContextWrapper> CreateDirect2DDeviceContext(ComPtr<ID3D11Device1>& device,
                                                                     ComPtr<IDXGIDevice>& dxgiDevice,
                                                                     bool useWarp, bool verbose = false);

// The same; with `needs16Bits` the rasteriser also stands in for adapters whose bitmaps have 8 bits at most.
std::shared_ptr<CDirect2DContextWrapper> CreateDirect2DDeviceContextForDepth(ComPtr<ID3D11Device1>& device,
                                                                             ComPtr<IDXGIDevice>& dxgiDevice,
                                                                             bool needs16Bits);

std::vector<ComPtr<IDXGIAdapter1>> EnumerateAdapters();
// A graphics card of its own where the first adapter belongs to the processor; null leaves the choice to the
// system.
ComPtr<IDXGIAdapter1> ChooseAdapterByVendor();

void ReportD2DError(HRESULT code, const char* file, int line, const char* function);
// Tells the user of systems where the interfaces can be missing.
void ShowDirect2DUnsupportedMessage();

// Where a call stands, for the report: the source unit and the function.
struct D2DPlace {
  const char *file, *function;

  // Whether the call succeeded; a failure is reported, and the user hears of a missing interface.
  bool Succeeded(HRESULT result, int line = __builtin_LINE()) const;
};
