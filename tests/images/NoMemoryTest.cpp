#include <functional>
#include <memory>
#include <utility>

#include "images/Image.h"
#include "metadata/MetadataLookup.h"
#include "metadata/MetadataSets.h"
#include "platform/files/AtomicFile.h"
#include "tests/MissingMemory.h"
#include "tests/host/StandardDecoderTest.h"

namespace {

using ImagesWithoutMemory = StandardDecoderTest;

// Whichever block is missing, the others are given back.
TEST_F(ImagesWithoutMemory, LeaveNothingBehind) {
  const std::u16string path = Copy("described.tif");
  const struct {
    const char* name;
    std::function<void()> run;
  } rows[] = {
      {"a file's content", [&] { platform::ReadFileContent(path.c_str()); }},
      {"pages and their metadata",
       [&] {
         IImage image(path.c_str());
         image.GetPageCount();
         const std::unique_ptr<MD_MetadataList, void (*)(MD_MetadataList*)> list(
             image.GetMetadataList(0, 0, nullptr), [](MD_MetadataList* given) { given->Release(); });
         const IptcMetadata captions(list ? GetIptcFromMetadataList(list.get()) : nullptr);
         const std::unique_ptr<IptcMetadata> copy(captions.Clone());
         for (auto* item = captions.ToChain(); item;) delete std::exchange(item, item->next);
       }},
  };
  for (auto& row : rows) {
    bool isEnough = false;
    for (int blocks = 0; !isEnough; ++blocks) {
      int held = 0;
      // What is made once for all is there after the first time.
      for (int i = 0; i < 2; ++i) {
        held = t_blocksHeld;
        t_isOneMissing = true, t_blocksLeft = blocks;
        try {
          row.run();
        } catch (const std::bad_alloc&) {
        }
        isEnough = t_blocksLeft > 0;
        t_isOneMissing = false, t_blocksLeft = INT32_MAX;
      }
      EXPECT_EQ(t_blocksHeld, held) << row.name << ", block " << blocks;
    }
  }
}

}  // namespace
