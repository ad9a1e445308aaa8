#include "uploader/upload/UploadItem.h"

#include <cstring>

#include "metadata/MetadataItems.h"
#include "platform/GlobalMemory.h"
#include "tests/host/StandardDecoderTest.h"

namespace {

using UploadItems = StandardDecoderTest;

// A host that knows photos whose name holds "said", and says something else than a text of those with
// "number".
int GetMetadataValue(const char* path, int, HostMetadataRequest* request) {
  bool isNumber = std::strstr(path, "number");
  if (!isNumber && !std::strstr(path, "said")) return -1;
  request->value = HeapAlloc(GetProcessHeap(), 0, 4);
  std::strcpy(static_cast<char*>(request->value), "She");
  request->type = isNumber ? 2 : 1;
  return 0;
}

TEST_F(UploadItems, TellWhatTheHostOrThePhotoSays) {
  struct {
    const char *file, *content, *converted, *description;
  } rows[] = {
      {"said.jpg", "described.jpg", "", "She"},       {"a.jpg", "described.jpg", "", "Evening"},
      {"number.jpg", "described.jpg", "", "Evening"}, {"a.jpg", "colours.jpg", "", ""},
      {"a.jpg", "colours.jpg", "said.jpg", "She"},    {"a.tif", "described.tif", "colours.jpg", "Evening"},
      {"a.jpg", "colours.jpg", "described.jpg", ""},  {"missing.jpg", nullptr, "", ""},
      {"camera.jpg", "described.jpg", "", ""},
  };
  HostCallbacks host = {};
  host.GetMetadataValue = GetMetadataValue;
  for (auto& r : rows) {
    SCOPED_TRACE(std::string(r.file) + " " + r.converted);
    std::string content = r.content ? ReadPicture(r.content) : "";
    // Programs make a caption of what the camera wrote.
    if (std::strstr(r.file, "camera")) content.replace(content.find("Evening"), 7, "DCF 1.0");
    if (r.content) tests::WriteText(folder.path + "/" + r.file, content);
    CUploadItem item(&host, folder.Drive() + u'\\' + platform::Utf16(r.file));
    if (*r.converted) item.SetConvertedPath(platform::DrivePath(std::string(PICTURES "/") + r.converted));
    std::u16string description = u"old";
    EXPECT_TRUE(item.GetDescription(&description));
    EXPECT_EQ(platform::Utf8(description), r.description);
  }
}

TEST(IptcValues, StandOnLinesOfTheirOwn) {
  std::u16string text = u"old";
  IptcMetadataItem item(0x780002);
  JoinIptcValues(nullptr, &text);
  JoinIptcValues(&item, &text);
  EXPECT_EQ(platform::Utf8(text), "old");
  constexpr std::string_view kTexts[] = {"a", "é"};
  item.SetValues(kTexts);
  JoinIptcValues(&item, &text);
  EXPECT_EQ(platform::Utf8(text), "a\né");
}

}  // namespace
