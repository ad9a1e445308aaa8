/*
 * Keeps the process's Direct2D factory behind a lock and builds device contexts with it.
 * CreateD2DFactory has to succeed first, since context creation starts from a copy of the handle,
 * which also keeps the factory alive if another thread releases it meanwhile. A context comes from
 * a chain: adapter, Direct3D device, its DXGI interface, Direct2D device, context, wrapper. Once
 * there is a factory, each link goes through D2DPlace::Succeeded, which reports a failure and ends
 * the chain.
 */
#include "d2d/Direct2DUtils.h"

#include <algorithm>
#include <mutex>
#include <string>

#include "d2d/Direct2DContextWrapper.h"
#include "foundation/StartOrder.h"
#include "foundation/system/DebugOutput.h"
#include "foundation/text/ResourceStrings.h"
#include "platform/dialog/MessageBox.h"
#include "platform/system/Debug.h"
#include "platform/system/SystemVersion.h"
#include "platform/text/CodePages.h"

namespace {

// Threads copy the handle while another one empties it.
struct FactorySlot {
  std::mutex lock;
  CD2DFactoryHandle handle;
};
START_ORDER(kStartD2DFactory) FactorySlot g_d2dFactory;

// Shifts only A to Z by 32, so "Intel(R)" becomes "intel(r)" and other characters stay.
std::u16string GetLowerDescription(const DXGI_ADAPTER_DESC& description) {
  std::u16string text = description.Description;
  for (char16_t& c : text) c += c >= 'A' && c <= 'Z' ? 'a' - 'A' : 0;
  return text;
}

// Finds the words as substrings and minds case, so the text has to be lowered first and the words
// written in lower case.
bool Contains(const std::u16string& text, std::initializer_list<std::u16string_view> words) {
  return std::any_of(words.begin(), words.end(), [&](auto word) { return text.find(word) != text.npos; });
}

// The length -1 converts the terminator too, so `wide` ends properly. Null, and text that needs
// more than 300 units with its terminator, give "(null)".
std::u16string FromAnsi(const char* text) {
  char16_t wide[300] = {};
  return text && MultiByteToWideChar(CP_ACP, 0, text, -1, wide, static_cast<int>(std::size(wide)))
             ? wide
             : u"(null)";
}

// Tries the levels from 11.0 down to 10.0. Direct2D can only work on a device made with BGRA
// support.
HRESULT CreateD3DDevice(IDXGIAdapter1* adapter, D3D_DRIVER_TYPE type, ComPtr<ID3D11Device>& device) {
  constexpr D3D_FEATURE_LEVEL kLevels[] = {D3D_FEATURE_LEVEL_11_0, D3D_FEATURE_LEVEL_10_1,
                                           D3D_FEATURE_LEVEL_10_0};
  return D3D11CreateDevice(adapter, type, nullptr, D3D11_CREATE_DEVICE_BGRA_SUPPORT, kLevels,
                           static_cast<UINT>(std::size(kLevels)), D3D11_SDK_VERSION, device.Put(), nullptr,
                           nullptr);
}

void PrintAdapter(IDXGIDevice& dxgiDevice, ID2D1DeviceContext& context) {
  ComPtr<IDXGIAdapter> adapter;
  DXGI_ADAPTER_DESC description = {};
  if (FAILED(dxgiDevice.GetAdapter(adapter.Put())) || FAILED(adapter->GetDesc(&description))) return;
  DebugPrintf(u"Description = %s\n", description.Description);
  DebugPrintf(u"Dedicated Video Mem = %f\n", static_cast<double>(description.DedicatedVideoMemory));
  DebugPrintf(u"Max Bitmap Size = %d\n", context.GetMaximumBitmapSize());
}

}  // namespace

// The result of the call isn't kept: an empty `factory` is the sign of failure that
// CreateD2DFactory tests.
CD2DFactoryHolder::CD2DFactoryHolder() {
  constexpr D2D1_FACTORY_OPTIONS kOptions = {D2D1_DEBUG_LEVEL_NONE};
  D2D1CreateFactory(D2D1_FACTORY_TYPE_MULTI_THREADED, ID2D1Factory1::kIid, &kOptions, factory.PutVoid());
}

bool CreateD2DFactory() {
  std::lock_guard guard(g_d2dFactory.lock);
  if (!g_d2dFactory.handle) {
    auto made = std::make_shared<CD2DFactoryHolder>();
    // Only a holder with a factory is stored, so a later call tries again after a failure.
    if (made->factory) g_d2dFactory.handle = std::move(made);
  }
  return g_d2dFactory.handle != nullptr;
}

bool ReleaseD2DFactory() {
  std::unique_lock guard(g_d2dFactory.lock);
  // Moving empties the slot under the lock. `last` would be destroyed before `guard`, so the
  // explicit unlock is what lets the factory's release run without blocking other threads. Whoever
  // still has a handle delays that release.
  CD2DFactoryHandle last = std::move(g_d2dFactory.handle);
  guard.unlock();
  return true;
}

CD2DFactoryHandle GetD2DFactory() {
  std::lock_guard guard(g_d2dFactory.lock);
  return g_d2dFactory.handle;
}

std::shared_ptr<CDirect2DContextWrapper> CreateDirect2DDeviceContext(ComPtr<ID3D11Device1>& device,
                                                                     ComPtr<IDXGIDevice>& dxgiDevice,
                                                                     bool useWarp, bool verbose) {
  constexpr D2DPlace kHere = {"Direct2DUtils", "CreateDirect2DDeviceContext"};
  CD2DFactoryHandle factory = GetD2DFactory();
  if (!factory) return {};

  ComPtr<IDXGIAdapter1> adapter = useWarp ? ComPtr<IDXGIAdapter1>() : ChooseAdapterByVendor();
  // Direct3D rejects an explicit adapter together with any driver type but UNKNOWN; HARDWARE
  // without an adapter means the system's default one.
  D3D_DRIVER_TYPE type = useWarp   ? D3D_DRIVER_TYPE_WARP
                         : adapter ? D3D_DRIVER_TYPE_UNKNOWN
                                   : D3D_DRIVER_TYPE_HARDWARE;
  ComPtr<ID3D11Device> d3dDevice;
  HRESULT result = CreateD3DDevice(adapter.Get(), type, d3dDevice);
  // Only this code leads to the software rasteriser. If that fails too, `result` still holds the
  // first error, which is then reported.
  if (result == DXGI_ERROR_UNSUPPORTED) {
    if (SUCCEEDED(CreateD3DDevice(nullptr, D3D_DRIVER_TYPE_WARP, d3dDevice))) {
      OutputDebugStringW(u"      ********     USING WARP FOR DIRECT2D     ************");
      result = S_OK;
    }
  }
  if (!kHere.Succeeded(result)) return {};

  ComPtr<ID2D1Device> d2dDevice;
  ComPtr<ID2D1DeviceContext> context;
  if (!kHere.Succeeded(d3dDevice->QueryInterface(ID3D11Device1::kIid, device.PutVoid())) ||
      !kHere.Succeeded(device->QueryInterface(IDXGIDevice::kIid, dxgiDevice.PutVoid())) ||
      !kHere.Succeeded(factory->factory->CreateDevice(dxgiDevice.Get(), d2dDevice.Put())) ||
      !kHere.Succeeded(d2dDevice->CreateDeviceContext(D2D1_DEVICE_CONTEXT_OPTIONS_NONE, context.Put())))
    return {};
  // Coordinates and sizes count in pixels from here on, whatever the DPI of the target.
  context->SetUnitMode(D2D1_UNIT_MODE_PIXELS);
  if (verbose) PrintAdapter(*dxgiDevice.Get(), *context.Get());
  return MakeSharedDirect2DContextWrapper(context);
}

std::shared_ptr<CDirect2DContextWrapper> CreateDirect2DDeviceContextForDepth(ComPtr<ID3D11Device1>& device,
                                                                             ComPtr<IDXGIDevice>& dxgiDevice,
                                                                             bool needs16Bits) {
  auto wrapper = CreateDirect2DDeviceContext(device, dxgiDevice, false);
  if (!wrapper || !needs16Bits ||
      wrapper->GetDeviceContext()->IsBufferPrecisionSupported(D2D1_BUFFER_PRECISION_16BPC_UNORM))
    return wrapper;
  // The second call fills both devices again, so they belong to the wrapper that is returned. If
  // it fails the result is null, not the 8-bit context.
  return CreateDirect2DDeviceContext(device, dxgiDevice, true);
}

std::vector<ComPtr<IDXGIAdapter1>> EnumerateAdapters() {
  std::vector<ComPtr<IDXGIAdapter1>> adapters;
  ComPtr<IDXGIFactory1> factory;
  if (FAILED(CreateDXGIFactory1(IDXGIFactory1::kIid, factory.PutVoid()))) return adapters;
  ComPtr<IDXGIAdapter1> adapter;
  // Asking for an index past the last adapter fails, which ends the loop.
  for (UINT i = 0; SUCCEEDED(factory->EnumAdapters1(i, adapter.Put())); ++i) adapters.push_back(adapter);
  return adapters;
}

// Looks further only if the first adapter is an Intel one. With 128 MB there, a 4 GB AMD card and
// an 8 GB NVIDIA card, the last wins; with equal memory the earlier one stays. Null also results
// if no listed card has more memory than the first adapter.
ComPtr<IDXGIAdapter1> ChooseAdapterByVendor() {
  auto adapters = EnumerateAdapters();
  DXGI_ADAPTER_DESC description = {};
  if (adapters.empty() || FAILED(adapters[0]->GetDesc(&description))) return {};
  if (!Contains(GetLowerDescription(description), {u"intel"})) return {};
  ComPtr<IDXGIAdapter1> best;
  size_t mostMemory = description.DedicatedVideoMemory;
  for (size_t i = 1; i < adapters.size(); ++i) {
    if (FAILED(adapters[i]->GetDesc(&description)) || description.DedicatedVideoMemory <= mostMemory)
      continue;
    if (!Contains(GetLowerDescription(description), {u"amd", u"ati", u"nvidia"})) continue;
    best = adapters[i];
    mostMemory = description.DedicatedVideoMemory;
  }
  return best;
}

void ReportD2DError(HRESULT code, const char* file, int line, const char* function) {
  // The converted strings are temporaries that live until the call has returned, so their pointers
  // hold for the printing.
  DebugPrintf(u"   *** D2D ERROR *** 0x%X occurred in %s at line %d in function %s\n", code,
              FromAnsi(file).c_str(), line, FromAnsi(function).c_str());
}

void ShowDirect2DUnsupportedMessage() {
  OSVERSIONINFOW version = {.dwOSVersionInfoSize = sizeof(version)};
  // 6.1 is Windows 7, where the newer interfaces come only with a platform update. Other versions
  // get no message.
  if (!GetVersionExW(&version) || version.dwMajorVersion != 6 || version.dwMinorVersion != 1) return;
  std::u16string text, caption;
  LoadResourceString(text, 8222, g_hResourceModule);
  LoadResourceString(caption, 8221, g_hResourceModule);
  MessageBoxW(nullptr, text.c_str(), caption.c_str(), MB_ICONEXCLAMATION);
}

// The default for `line` is evaluated where the call is written, so the report names the caller's
// line. On Windows 7 a missing interface also opens a message box, and the call returns only after
// the user closes it.
bool D2DPlace::Succeeded(HRESULT result, int line) const {
  if (SUCCEEDED(result)) return true;
  ReportD2DError(result, file, line, function);
  if (result == E_NOINTERFACE) ShowDirect2DUnsupportedMessage();
  return false;
}
