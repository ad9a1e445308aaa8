#include "plugins/MetadataWriteSupport.h"

#include <sys/stat.h>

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

TEST_F(MetadataWriteSupport, TakesAFileThatCanBeWritten) {
  tests::WriteText(folder.path + "/a.jpg", "");
  std::u16string path = folder.Drive() + u"\\a.jpg";
  bool writable = false;
  EXPECT_TRUE(
      QueryMetadataWriteSupport(path.c_str(), {&MetadataType::Iptc, 1}, &writable, false, true, nullptr));
  EXPECT_TRUE(writable);
  chmod((folder.path + "/a.jpg").c_str(), 0444);
  EXPECT_FALSE(
      QueryMetadataWriteSupport(path.c_str(), {&MetadataType::Iptc, 1}, &writable, false, true, nullptr));
}

}  // namespace
