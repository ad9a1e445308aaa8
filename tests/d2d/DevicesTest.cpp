/*
 * Checks which adapter a context is made on, how long the shared factory lives, and what is
 * reported when a call fails. Adapters are described with SetGraphics before MakeContext, and the
 * chosen one is read back through dxgiDevice. Debug output is gathered in trace.
 */
#include "tests/d2d/DrawingTest.h"

#include "foundation/text/ResourceStrings.h"
#include "platform/text/Unicode.h"

namespace {

using platform::Utf8;

class DevicesTest : public DrawingTest {
 protected:
  DevicesTest() {
    platform::SetDebugSink([this](const std::u16string& text) { trace += Utf8(text); });
  }
  // The sink holds a pointer to this object and must be gone before the object is.
  ~DevicesTest() override { platform::SetDebugSink({}); }

  std::string GetAdapterName() {
    ComPtr<IDXGIAdapter> adapter;
    DXGI_ADAPTER_DESC description = {};
    if (!dxgiDevice || FAILED(dxgiDevice->GetAdapter(adapter.Put()))) return {};
    adapter->GetDesc(&description);
    return Utf8(description.Description);
  }

  std::string trace;
};

TEST_F(DevicesTest, ACardOfItsOwnIsPreferred) {
  // The software device is asked for first, to learn its name for the rows below whatever the
  // driver calls it.
  MakeContext(true);
  const std::string software = GetAdapterName();
  // The first card is given up only if it is Intel's and a card of NVIDIA, ATI or AMD has more
  // memory. Equal memory changes nothing: of AMD Y and AMD Z with 300 each, the earlier one stays.
  struct {
    const char* name;
    std::vector<platform::GraphicsAdapter> adapters;
    bool useWarp;
    std::string expected;
  } rows[] = {
      {"more memory", {{u"Intel Iris", 100}, {u"NVIDIA Quadro", 200}}, false, "NVIDIA Quadro"},
      {"the most", {{u"INTEL", 100}, {u"ATI X", 200}, {u"AMD Y", 300}, {u"AMD Z", 300}}, false, "AMD Y"},
      {"no more memory", {{u"Intel Iris", 200}, {u"NVIDIA Quadro", 200}}, false, "Intel Iris"},
      {"another maker", {{u"Intel Iris", 100}, {u"Matrox", 200}}, false, "Intel Iris"},
      {"first not Intel", {{u"AMD Y", 100}, {u"NVIDIA Quadro", 200}}, false, "AMD Y"},
      {"software on demand", {{u"Intel Iris", 100}, {u"NVIDIA Quadro", 200}}, true, software},
      {"no card", {}, false, software},
  };
  for (auto& row : rows) {
    trace.clear();
    platform::SetGraphics({.adapters = row.adapters});
    EXPECT_TRUE(MakeContext(row.useWarp)) << row.name;
    EXPECT_EQ(GetAdapterName(), row.expected) << row.name;
    // The warning is for a system without a card, not for software that was asked for.
    EXPECT_EQ(trace,
              row.adapters.empty() ? "      ********     USING WARP FOR DIRECT2D     ************" : "");
  }
}

TEST_F(DevicesTest, TheFactoryLivesWhileItIsHeld) {
  CD2DFactoryHandle held = GetD2DFactory();
  // A second call succeeds and keeps the factory, and a single release still lets go of it.
  EXPECT_TRUE(CreateD2DFactory());
  EXPECT_EQ(GetD2DFactory(), held);
  ReleaseD2DFactory();
  EXPECT_FALSE(GetD2DFactory());
  EXPECT_FALSE(MakeContext());
  ComPtr<ID2D1Device> drawing;
  // By now only the handle in held keeps the factory alive.
  EXPECT_EQ(held->factory->CreateDevice(dxgiDevice.Get(), drawing.Put()), S_OK);
}

TEST_F(DevicesTest, FailuresAreToldOnceAndOldSystemsHearWhy) {
  std::string box;
  platform::SetMessageBoxAnswer([&](const std::u16string& text, UINT) {
    box += Utf8(text);
    return 1;
  });
  trace.clear();
  constexpr D2DPlace kHere = {"Unit", "Function"};
  EXPECT_TRUE(kHere.Succeeded(S_FALSE));
  // The 7 is the line that the message names.
  EXPECT_FALSE(kHere.Succeeded(E_NOINTERFACE, 7));
  EXPECT_EQ(trace, "   *** D2D ERROR *** 0x80004002 occurred in Unit at line 7 in function Function\n");
  EXPECT_EQ(box, "");
  // On this older system E_NOINTERFACE brings up the box, while E_FAIL stays without one.
  platform::SetSystemVersion(6, 1);
  EXPECT_FALSE(kHere.Succeeded(E_FAIL));
  EXPECT_EQ(box, "");
  EXPECT_FALSE(kHere.Succeeded(E_NOINTERFACE));
  EXPECT_NE(box.find("Direct2D 1.1"), box.npos);
  // Version and answer outlive the test, so both are put back.
  platform::SetSystemVersion(10, 0);
  platform::SetMessageBoxAnswer({});
}

}  // namespace
