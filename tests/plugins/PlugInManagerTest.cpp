#include "plugins/PlugInManager.h"

#include <sys/stat.h>

#include "PlugInsTest.h"

namespace {

class Manager : public PlugInsTest {
 protected:
  Manager() { Start(); }
  void Start() {
    manager = std::make_unique<PlugInManager>();
    manager->Init({.hostText2 = u"Host", .silent = 1}, false);
    manager->AddFolder(folder.Drive());
  }
  int CountLoads(const std::function<void()>& work) {
    int loads = 0;
    platform::SetDebugSink([&](const std::u16string& text) { loads += text.starts_with(u"PIM: Loading"); });
    work();
    platform::SetDebugSink({});
    return loads;
  }

  std::unique_ptr<PlugInManager> manager;
};

TEST_F(Manager, RegistersAModuleOnceForEachKindThatItServes) {
  Install("good", "Good.qpx");
  EXPECT_EQ(manager->RegisterPlugIn(63, u"GOOD.qpx"), 1) << "found in its folder in any case of letters";
  EXPECT_EQ(manager->GetPlugIns().size(), 1u);
  EXPECT_EQ(manager->RegisterPlugIn(63, u"good.qpx"), 0);
  EXPECT_EQ(manager->RegisterPlugIn(63, u"absent.qpx"), 0);
}

TEST_F(Manager, RemembersWhatAModuleOffersWithoutLoadingIt) {
  std::u16string path = Install("good");
  EXPECT_EQ(CountLoads([&] { manager->RegisterPlugIn(63, path); }), 6);
  manager->Shutdown();
  Start();
  EXPECT_EQ(CountLoads([&] { EXPECT_EQ(manager->RegisterPlugIn(63, path), 1); }), 0);
  EXPECT_TRUE(manager->IsDecodableExtension(u"TST"));

  // Another file under that name is described anew.
  std::filesystem::last_write_time(folder.path + "/good.qpx",
                                   std::filesystem::file_time_type::clock::now() + std::chrono::hours(1));
  manager->Shutdown();
  Start();
  EXPECT_EQ(CountLoads([&] { manager->RegisterPlugIn(kDecoderPlugIns, path); }), 1);
}

TEST_F(Manager, FindsTheDecoderThatOpensAFile) {
  manager->RegisterPlugIn(kDecoderPlugIns, Install("good"));
  void* image = nullptr;
  IDP_OpenRequestS request = Request(u"C:\\x\\a.tst");
  ID_PlugIn* decoder = manager->FindDecoderForFile(request, nullptr, &image);
  ASSERT_TRUE(decoder);
  decoder->CloseImage(image);
  EXPECT_FALSE(manager->FindDecoderForFile(Request(u"C:\\x\\a.other"), nullptr, nullptr));
  EXPECT_TRUE(manager->FindDecoderForFile(Request(nullptr), nullptr, nullptr))
      << "a loaded module tries any bytes";
  decoder->Unload();
  EXPECT_FALSE(manager->FindDecoderForFile(Request(nullptr), nullptr, nullptr));
}

TEST_F(Manager, TheOrderOfTheUserDecides) {
  Install("good", "b.qpx");
  Install("good", "a.qpx");
  EXPECT_EQ(manager->ScanFolders(kDecoderPlugIns), 4) << "with the two beside this program";
  EXPECT_EQ(platform::Utf8(manager->FindDecoderByExtension(u"tst")->GetFileName()), "a.qpx");
  manager->GetPlugIns()[0]->m_orderKey = 5;
  EXPECT_EQ(platform::Utf8(manager->FindDecoderByExtension(u"tst")->GetFileName()), "b.qpx");
  manager->DisablePlugIn(u"B.QPX");
  EXPECT_EQ(platform::Utf8(manager->FindDecoderByExtension(u"tst")->GetFileName()), "a.qpx");
  EXPECT_EQ(manager->UnregisterPlugIn(63, u"a.qpx"), 1);
  EXPECT_FALSE(manager->FindDecoderByExtension(u"tst"));
}

TEST_F(Manager, OnlyFilesAreModules) {
  std::filesystem::create_directory(folder.path + "/folder.qpx");
  const std::string pipe = folder.path + "/pipe.qpx";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  std::filesystem::create_symlink(pipe, folder.path + "/link.qpx");
  std::filesystem::create_symlink(std::string(FIXTURES) + "/good.qpx", folder.path + "/good.qpx");
  EXPECT_EQ(CountLoads([&] { manager->ScanFolders(kDecoderPlugIns); }), 3)
      << "with the two beside this program";
  EXPECT_TRUE(manager->FindDecoderByExtension(u"tst"));
  EXPECT_EQ(manager->RegisterPlugIn(kDecoderPlugIns, folder.Drive() + u"\\pipe.qpx"), 0);
}

TEST_F(Manager, TheNewestFileOfANameCounts) {
  std::filesystem::create_directories(folder.path + "/a");
  std::filesystem::create_directories(folder.path + "/b");
  Install("good", "a/x.qpx");  // which has no version
  auto program = std::filesystem::read_symlink("/proc/self/exe");
  std::filesystem::copy_file(program.parent_path() / "PlugIns/IDE_QELStd.qpx", folder.path + "/b/x.qpx");
  manager->AddFolder(folder.Drive() + u"\\a");
  manager->AddFolder(folder.Drive() + u"\\b\\");
  ASSERT_EQ(manager->RegisterPlugIn(kDecoderPlugIns, u"X.qpx"), 1);
  EXPECT_EQ(platform::Utf8(manager->GetPlugIns()[0]->GetPath()),
            platform::Utf8(folder.Drive()) + "\\b\\x.qpx");
}

TEST(ReadFileExact, WantsEveryByte) {
  tests::TempFolder folder;
  std::u16string path = folder.Drive() + u"\\a";
  char bytes[4] = {};
  EXPECT_EQ(ReadFileExact(path.c_str(), bytes, 1), -1);
  EXPECT_EQ(tests::ReadText(folder.path + "/a"), "") << "it is made";
  tests::WriteText(folder.path + "/a", "abc");
  EXPECT_EQ(ReadFileExact(path.c_str(), bytes, 4), -1);
  EXPECT_EQ(ReadFileExact(path.c_str(), bytes, 2), 1);
  EXPECT_EQ(bytes[1], 'b');
}

TEST_F(Manager, WordsFormatsAndErrors) {
  manager->RegisterPlugIn(kDecoderPlugIns, Install("good"));
  std::u16string filter = manager->BuildDecoderFilter(true);
  std::replace(filter.begin(), filter.end(), u'\0', u'|');
  EXPECT_EQ(platform::Utf8(filter), "TST Test picture (*.tst;*.test)|*.tst;*.test||");
  PlugIn* decoder = manager->GetPlugIns()[0];
  EXPECT_EQ(platform::Utf8(manager->GetErrorText(kDecoderKind, decoder, -2000)),
            "The test picture is tired.");

  EXPECT_EQ(platform::Utf8(manager->BuildDecoderFilter(false).c_str()), "所有支持的格式");
  EXPECT_EQ(platform::Utf8(manager->GetErrorText(kDecoderKind, decoder, -9)), "文件中没有此页面。");
  for (auto* kind : {&kDecoderKind, &kEncoderKind, &kArchiveKind, &kDeviceKind, &kCommandKind})
    for (int code = 0; code > -15; --code)
      EXPECT_FALSE(manager->GetErrorText(*kind, nullptr, code).empty()) << kind->prefix << code;
}

}  // namespace
