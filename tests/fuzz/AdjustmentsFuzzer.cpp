// Any text as the stored form of each kind of adjustment, and as a command: what was read is written, reads
// the same from then on, and makes an effect.
#include <cstdlib>

#include "d2d/Direct2DContextWrapper.h"
#include "d2d/Direct2DUtils.h"
#include "platform/text/Unicode.h"
#include "tests/d2d/DeviceContextRecorder.h"
#include "tests/layers/AllKinds.h"

namespace {

std::u16string Write(const CAdjustmentLayerSettings& settings) {
  CXMLNode root(u"root");
  settings.WriteXml(&root);
  std::u16string text;
  qel::CXMLParser().Serialize(text, &root);
  return text;
}

void UseAll(const CAdjustmentLayerSettings& settings) {
  static const auto context =
      MakeSharedDirect2DContextWrapper(ComPtr<ID2D1DeviceContext>(new RecordedDeviceContext));
  const LayerEffectParams params = {0.5f, {600, 400}};
  settings.GetAdjustmentEffect(context, &params);
  if (!settings.IsEqual(settings.Clone().get())) std::abort();

  // Writing loses digits, but only once.
  auto readAgain = [&](const std::u16string& text) {
    qel::CXMLParser document;
    auto read = settings.Clone();
    if (!document.Parse(text) || !read->ReadXml(*document.GetRoot()->GetChildren().begin())) std::abort();
    return Write(*read);
  };
  const std::u16string written = readAgain(Write(settings));
  if (readAgain(written) != written) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
  constexpr static PhotoEffectInfo kLooks[] = {{u"Old", 0, 7}, {u"Faded", 0, 9}, {}};
  PhotoEffectTable = kLooks;
  CreateD2DFactory();
  return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::u16string text = platform::Utf16({reinterpret_cast<const char*>(bytes), size});
  qel::CXMLParser document;
  const bool isDocument = document.Parse(text);
  size_t kind = 0;
  ForAllKinds([&](auto settings) {
    if (isDocument) {
      CXMLNode own;
      document.GetRoot()->SetName(settings.WriteXml(&own)->m_pszName);
      settings.ReadXml(document.GetRoot());
    }
    auto loaded = settings;
    loaded.LoadFromString(text);
    // Reading takes little time, the rest a thousand times as much: the kinds take turns.
    if (kind++ != size % 27) return;
    UseAll(settings);
    UseAll(loaded);
  });
  return 0;
}
