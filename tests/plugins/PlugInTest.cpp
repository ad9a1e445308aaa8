/*
 * Runs small modules through ID_PlugIn and checks what the host sees when they are sound,
 * incomplete, lying or crashing. Except in the ordering test, which needs no module, a test copies
 * a fixture with Install, builds an ID_PlugIn on the returned path and drives it through loading,
 * opening, calls for the image and closing. Two fixtures take their orders from the environment
 * variables LIE and CRASH_IN, which works because the modules run in the test's own process.
 * Message box answers, the debug sink and the settings are shared by the whole process, so the
 * base class puts them back after each test.
 */
#include <algorithm>
#include <atomic>
#include <thread>

#include "PlugInsTest.h"
#include "metadata/MetadataList.h"
#include "plugins/DecoderPlugIn.h"
#include "plugins/Quarantine.h"

namespace {

using PlugIns = PlugInsTest;

TEST_F(PlugIns, TellWhyTheyDoNotLoad) {
  struct {
    const char* fixture;
    int result;
  } rows[] = {{"good", PlugIn::kLoaded},
              {"entry_missing", PlugIn::kEntryMissing},
              {"init_fails", PlugIn::kInitFailed},
              {"info_fails", PlugIn::kNoInformation},
              {"info_crashes", PlugIn::kNoInformation}};
  for (auto& r : rows) {
    ID_PlugIn plugIn(Install(r.fixture));
    EXPECT_EQ(plugIn.Load(), r.result) << r.fixture;
    // A load that fails late, at init or at the information, must leave no entry points behind,
    // just like one that stops at a missing entry.
    EXPECT_EQ(plugIn.AreEntryPointsResolved(), r.result == PlugIn::kLoaded) << r.fixture;
    EXPECT_EQ(plugIn.HasFlag(PlugIn::kInfoValid), r.result == PlugIn::kLoaded) << r.fixture;
  }
  // This case stands outside the table because Install copies a file that exists, and here there
  // must be none.
  EXPECT_EQ(ID_PlugIn(folder.Drive() + u"\\missing.qpx").Load(), PlugIn::kNotLoaded);
}

TEST_F(PlugIns, AreNotBelieved) {
  std::u16string path = Install("lies_where_told");
  struct {
    const char* lie;
    int loads, reads;
  } rows[] = {{"", PlugIn::kLoaded, 0},
              {"info", PlugIn::kNoInformation, 0},
              {"count", PlugIn::kNoInformation, 0},
              {"records", PlugIn::kNoInformation, 0},
              {"extensions", PlugIn::kNoInformation, 0},
              {"note", PlugIn::kNoInformation, 0},
              {"kinds", PlugIn::kNoInformation, 0},
              {"items", PlugIn::kLoaded, -14},
              {"value", PlugIn::kLoaded, -14},
              {"chain", PlugIn::kLoaded, -14}};
  // The lies up to "kinds" make the load itself fail. The last three pass the load and show up
  // when metadata is read, as -14.
  for (auto& r : rows) {
    setenv("LIE", r.lie, 1);
    ID_PlugIn plugIn(path);
    EXPECT_EQ(plugIn.Load(), r.loads) << r.lie;
    if (r.loads != PlugIn::kLoaded) continue;
    // Starts at a value that no row expects, so a call that leaves it unwritten fails the check.
    int result = 1;
    MD_MetadataList* list = plugIn.ReadMetadataList(nullptr, 0, &result);
    EXPECT_EQ(result, r.reads) << r.lie;
    // The comparison turns into 1 or 0: a good read gives exactly one entry, a failed one an empty
    // list. The list is there in both cases and has to be released.
    EXPECT_EQ(list->GetCount(), result == 0) << r.lie;
    list->Release();
  }
  unsetenv("LIE");
}

// Four threads open, ask and close 500 times each while the main thread keeps calling Unload. It
// passes only if an Unload that falls between opening and closing leaves the image usable.
TEST_F(PlugIns, EndOnceTheirLastImageIsClosed) {
  ID_PlugIn plugIn(Install("starts_once"));
  std::atomic<int> readers = 4, failures = 0;
  std::vector<std::thread> threads;
  // The count is copied from readers once, since threads already started may lower readers while
  // the loop still runs.
  for (int i = readers; i > 0; --i) {
    threads.emplace_back([&] {
      for (int times = 0; times < 500; ++times) {
        void* image = nullptr;
        IDP_ImageInfoS info{};
        // The chain stops at the first call that fails, so a round adds at most one failure and an
        // image that wasn't opened isn't closed.
        failures += plugIn.OpenImage(Request(u"C:\\a.tst"), &image) != 0 ||
                    plugIn.CallForImage(IDP_GetImageInfo, image, &info) != 0 || plugIn.CloseImage(image) != 0;
      }
      --readers;
    });
  }
  while (readers) plugIn.Unload();
  // A thread lowers readers shortly before it returns, so zero readers doesn't mean that the
  // threads are gone. They use the locals above and must be joined first.
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(failures, 0);
}

TEST_F(PlugIns, DescribeTheirFormats) {
  ID_PlugIn plugIn(Install("good"));
  ASSERT_EQ(plugIn.Load(), PlugIn::kLoaded);
  auto description = plugIn.GetDescription();
  // Unloading comes before the checks on purpose: the description has to stay readable without the
  // module.
  plugIn.Unload();
  EXPECT_EQ(description->name, "Fixture");
  ASSERT_EQ(description->formats.size(), 1u);
  const IDP_FormatInfoS& format = description->formats[0];
  EXPECT_EQ(format.extensions, (std::vector<std::string>{"tst", "test"}));
  // The module lists "tst", and the question in capitals must still find it.
  EXPECT_TRUE(format.HasExtension("TST"));
  EXPECT_EQ(format.metadataKinds.size(), 2u);
  char16_t text[8] = {};
  plugIn.GetInfoText(3, text, 8);
  EXPECT_EQ(platform::Utf8(text), "TST");
}

// Nothing here calls Load. OpenImage has to do it, and the calls after it rely on that.
TEST_F(PlugIns, LoadWhenTheyAreCalled) {
  ID_PlugIn plugIn(Install("good"));
  std::u16string name = folder.Drive() + u"\\a.tst";
  void* image = nullptr;
  EXPECT_EQ(plugIn.OpenImage(Request(name.c_str()), &image), 0);
  IDP_ImageInfoS info{};
  EXPECT_EQ(plugIn.CallForImage(IDP_GetImageInfo, image, &info), 0);
  EXPECT_EQ(info.width, 4u);
  EXPECT_EQ(plugIn.Call(IDP_CreateView, nullptr), -4) << "no such entry";
  EXPECT_EQ(plugIn.CloseImage(image), 0);

  plugIn.Unload();
  // With the flag cleared, the calls below must not bring the module back. They get an image that
  // is closed already, so they have to end in the host: -14 for the call, and -1 as an answer that
  // is neither yes nor no.
  plugIn.SetFlag(PlugIn::kEnabled, false);
  EXPECT_EQ(plugIn.CallForImage(IDP_GetImageInfo, image, &info), -14);
  EXPECT_FALSE(plugIn.AreEntryPointsResolved());
  EXPECT_EQ(plugIn.IsAutoRotated(image), -1);
}

TEST_F(PlugIns, AreDescribedAnewWhileTheyAreDisabled) {
  ID_PlugIn plugIn(Install("good"));
  ASSERT_EQ(plugIn.Load(), PlugIn::kLoaded);
  plugIn.SetFlag(PlugIn::kEnabled, false);
  // Being disabled keeps a module from being loaded for a call, but not from being asked for its
  // information.
  EXPECT_TRUE(plugIn.RefreshInfo());
  EXPECT_EQ(plugIn.GetDescription()->formats.at(0).metadataKinds.size(), 2u);
}

TEST_F(PlugIns, OldOnesGetNarrowNames) {
  ID_PlugIn plugIn(Install("narrow"));
  void* image = nullptr;
  ASSERT_EQ(plugIn.OpenImage(Request(u"C:\\narrow.tst"), &image), 0);
  plugIn.CloseImage(image);
}

// Both fixtures fail with -12 and both questions are answered with no. The one that crashes ends
// up disabled, while the one that throws stays enabled.
TEST_F(PlugIns, ACrashAsksTheModuleWhatIsToBecomeOfIt) {
  struct {
    const char* fixture;
    int result;
    bool enabled;
  } rows[] = {{"open_crashes", -12, false}, {"open_throws", -12, true}};
  platform::SetMessageBoxAnswer([](auto&, UINT) { return 7; });  // no
  std::u16string told;
  platform::SetDebugSink([&](const std::u16string& text) { told += text; });
  for (auto& r : rows) {
    ID_PlugIn plugIn(Install(r.fixture));
    void* image = nullptr;
    EXPECT_EQ(plugIn.OpenImage(Request(u"C:\\bad.tst"), &image), r.result) << r.fixture;
    EXPECT_EQ(plugIn.HasFlag(PlugIn::kEnabled), r.enabled) << r.fixture;
  }
  // The text was gathered over both rows. "Host" at its start is the name that the base class
  // wrote into the settings.
  EXPECT_NE(told.find(u"Host：插件 open_throws.qpx 出现严重错误。"), told.npos) << platform::Utf8(told);
}

TEST_F(PlugIns, TheHostOutlivesACrashInAnyEntry) {
  platform::SetMessageBoxAnswer([](auto&, UINT) { return 7; });  // no
  std::u16string path = Install("crashes_where_told");
  for (const char* entry : {"IDP_Init", "IDP_GetPlugInInfo", "IDP_GetSupportedMetadata", "IDP_OpenImageW",
                            "IDP_GetImageInfo", "IDP_GetPageInfo", "IDP_PageDecode", "IDP_GetMetadataList",
                            "IDP_GetError", "IDP_CloseImage", "IDP_Free"}) {
    // Set before the module is loaded, as some of the entries are called during loading. In those
    // rows OpenImage may fail, and the calls that need an image are left out.
    setenv("CRASH_IN", entry, 1);
    std::u16string told;
    platform::SetDebugSink([&](const std::u16string& text) { told += text; });
    {
      ID_PlugIn plugIn(path);
      void* image = nullptr;
      IDP_ImageInfoS info{};
      IDP_PageInfoS page{};
      IDP_DecodeParamsS params{};
      IDP_DecodeResultS result{};
      char text[8];
      if (plugIn.OpenImage(Request(u"C:\\a.tst"), &image) == 0) {
        plugIn.CallForImage(IDP_GetImageInfo, image, &info);
        plugIn.CallForImage(IDP_GetPageInfo, image, 0, &page);
        plugIn.CallForImage(IDP_PageDecode, image, &params, &result);
        plugIn.Call(IDP_GetMetadataList, image, 0, 0, 0, nullptr);
        plugIn.Call(IDP_GetError, -2000, text, sizeof text);
        plugIn.CloseImage(image);
      }
      // Unload belongs inside the part that is listened to, because nothing above calls IDP_Free
      // directly.
      plugIn.Unload();
    }
    // The sink refers to told, which ends with this round, so it has to be taken away first.
    platform::SetDebugSink({});
    // The module is expected to remove the variable when it crashes. If it is still set, the entry
    // was not reached and the row proves nothing.
    EXPECT_FALSE(std::getenv("CRASH_IN")) << entry << " didn't crash";
    EXPECT_NE(told.find(u"出现严重错误"), told.npos) << entry << ": nobody is told";
  }
  void* image = nullptr;
  ID_PlugIn good(Install("good"));
  ASSERT_EQ(good.OpenImage(Request(u"C:\\a.tst"), &image), 0) << "others go on working";
  good.CloseImage(image);
}

// The counterpart to answering no: yes puts the blame on the file, so the module stays enabled and
// the file is refused to other modules too.
TEST_F(PlugIns, AFileThatCrashesThemGoesIntoQuarantine) {
  ID_PlugIn crashing(Install("open_crashes")), good(Install("good"));
  std::u16string name = folder.Drive() + u"\\bad.tst", other = folder.Drive() + u"\\BAD.TST";
  std::string question;
  platform::SetMessageBoxAnswer([&](const std::u16string& text, UINT) {
    question = platform::Utf8(text);
    return 6;  // yes
  });
  void* image = nullptr;
  EXPECT_EQ(crashing.OpenImage(Request(name.c_str()), &image), -12);
  EXPECT_NE(question.find("The file bad.tst is corrupt"), question.npos) << question;
  EXPECT_TRUE(crashing.HasFlag(PlugIn::kEnabled)) << "the file is to blame";
  EXPECT_EQ(good.OpenImage(Request(other.c_str()), &image), -7) << "in any case of letters";
  // The refusal comes before loading, so the second module isn't even started for such a file.
  EXPECT_FALSE(good.AreEntryPointsResolved());
}

// CallForImage gets no file name. The host has to remember from OpenImage which file the image
// belongs to, or it couldn't quarantine it. In unattended mode this happens without an answer
// being set.
TEST_F(PlugIns, ACrashInALaterCallNamesTheFileOfItsImage) {
  ID_PlugIn plugIn(Install("image_info_crashes"));
  std::u16string name = folder.Drive() + u"\\later.tst";
  g_plugInSettings.unattended = true;
  void* image = nullptr;
  ASSERT_EQ(plugIn.OpenImage(Request(name.c_str()), &image), 0);
  IDP_ImageInfoS info{};
  EXPECT_EQ(plugIn.CallForImage(IDP_GetImageInfo, image, &info), -14);
  EXPECT_TRUE(Quarantine::Get().Contains(Request(name.c_str())));
  // Frees the image's memory directly, without calling the module again after its crash.
  std::free(image);
}

// With equal keys the file name decides, without folder or case: A.qpx comes before b.qpx although
// C:\x sorts before C:\y, and b.qpx equals B.QPX. Once a has key 1 the key outweighs the name and
// a comes first.
TEST_F(PlugIns, AreOrderedByKeyAndThenByName) {
  ID_PlugIn a(u"C:\\x\\b.qpx"), b(u"C:\\y\\A.qpx"), c(u"C:\\y\\B.QPX");
  EXPECT_TRUE(b < a);
  EXPECT_TRUE(a == c);
  a.m_orderKey = 1;
  EXPECT_TRUE(a < b);
}

}  // namespace
