#include "imaging/processing/ImagePlacement.h"

#include "ImagingTest.h"

namespace {

struct ImagePlacement : ImagingTest {};

TEST_F(ImagePlacement, CopiesRowsThatBothImagesHave) {
  struct {
    int first, end, source;
    bool copied;
  } rows[] = {{1, 3, 4, true},  {0, 6, 0, true},  {2, 2, 0, true},   {-1, 2, 0, false},
              {3, 7, 0, false}, {0, 3, 4, false}, {0, 2, -1, false}, {0, 1, INT32_MAX, false}};
  for (auto& r : rows) {
    CDIBHandle source = MakePattern({.width = 9, .height = 6}),
               target = MakePattern({.width = 5, .height = 6});
    CDIBHandle before = factory->CopyDIB(target);
    EXPECT_EQ(CopyDIBRows(source, target, r.first, r.end, r.source), r.copied) << r.first << " to " << r.end;
    for (int y = 0; y < 6; ++y) {
      bool isCopied = r.copied && y >= r.first && y < r.end;
      const BYTE* expected = isCopied ? source->GetRow(r.source + y - r.first) : before->GetRow(y);
      EXPECT_EQ(std::memcmp(target->GetRow(y), expected, 15), 0) << y;
    }
  }
  EXPECT_FALSE(CopyDIBRows({}, MakePattern({.width = 5, .height = 6}), 0, 1, 0));
}

}  // namespace
