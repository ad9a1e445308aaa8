#include "plugins/MetadataWriteSupport.h"

#include <signal.h>
#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>

#include <chrono>

#include "tests/host/StandardDecoderTest.h"

namespace {

using MetadataWriteSupport = StandardDecoderTest;

TEST_F(MetadataWriteSupport, IsWhatTheEncoderSays) {
  struct {
    const char16_t* name;
    bool readOnly;
  } rows[] = {{u"C:\\a.jpg", false}, {u"C:\\a.TIFF", false},  {u"C:\\a.gif", true},
              {u"C:\\a.xyz", true},  {u"C:\\a.b\\jpg", true}, {nullptr, true}};
  for (auto& r : rows)
    EXPECT_EQ(IsMetadataReadOnlyFormat(r.name), r.readOnly) << platform::Utf8(r.name ? r.name : u"");
}

TEST_F(MetadataWriteSupport, OfATiffFileDependsOnWhatIsInIt) {
  const std::u16string fixtures = platform::DrivePath(FIXTURES);
  ASSERT_EQ(manager.RegisterPlugIn(kDecoderPlugIns, fixtures + u"\\raw_decoder.qpx"), 1);
  ASSERT_EQ(manager.RegisterPlugIn(kEncoderPlugIns, fixtures + u"\\raw_encoder.qpx"), 1);
  struct {
    const char16_t* name;
    bool exif, iptc, xmp;
  } rows[] = {{u"C:\\raw.TIFF", false, true, false}, {u"C:\\a.TIFF", true, true, true}};
  for (auto& r : rows) {
    bool exif, iptc, xmp;
    GetMetadataWriteSupport(r.name, true, &exif, &iptc, &xmp, nullptr, false);
    EXPECT_EQ(exif, r.exif) << platform::Utf8(r.name);
    EXPECT_EQ(iptc, r.iptc) << platform::Utf8(r.name);
    EXPECT_EQ(xmp, r.xmp) << platform::Utf8(r.name);
  }
}

TEST_F(MetadataWriteSupport, TakesAFileThatCanBeWritten) {
  const std::string local = folder.path + "/a.jpg";
  const std::u16string path = folder.Drive() + u"\\a.jpg";
  auto takes = [&] {
    bool writable = false;
    bool result =
        QueryMetadataWriteSupport(path.c_str(), {&MetadataType::Iptc, 1}, &writable, false, true, nullptr);
    EXPECT_TRUE(writable);
    return result;
  };
  // A program can't be written while it runs, which may soon be over.
  std::filesystem::copy_file("/bin/sleep", local);
  char name[] = "sleep", seconds[] = "60";
  char* arguments[] = {name, seconds, nullptr};
  pid_t process = 0;
  ASSERT_EQ(posix_spawn(&process, local.c_str(), nullptr, nullptr, arguments, nullptr), 0);
  auto start = std::chrono::steady_clock::now();
  EXPECT_FALSE(takes());
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(200));
  kill(process, SIGKILL);
  waitpid(process, nullptr, 0);
  EXPECT_TRUE(takes());
  chmod(local.c_str(), 0444);
  EXPECT_FALSE(takes());
}

}  // namespace
