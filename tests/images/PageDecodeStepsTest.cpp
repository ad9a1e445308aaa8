// Pages that fill while the user watches.
#include <atomic>
#include <thread>

#include "PageDecodeTest.h"
#include "platform/gdi/DeviceContexts.h"

namespace {

constexpr DWORD kGrey = 0x02, kScalable = 0x10;

struct Fill {
  std::string pixels;  // as the reported rectangles showed them
  int result = 0, steps = 0, largestProgress = 0;
};

// Steps until the page is complete or fails, and copies only what was reported to have changed.
Fill Watch(IImage& image, int budget = 3) {
  Fill fill;
  CDIBHandle shown = image.GetPageDisplayImage(-1);
  const int width = shown ? shown->GetWidth() : 0;
  fill.pixels.assign(size_t{3} * width * (shown ? shown->GetHeight() : 0), '\0');
  RECT rects[64];
  for (; !image.IsDecodeComplete() && fill.steps < 1000; ++fill.steps) {
    int count = -1;
    const bool went = image.DecodeStep(budget, &count, rects);
    EXPECT_LE(count, budget);
    const std::string pixels = ReadPixels(image);
    for (int i = 0; i < count; ++i) {
      const RECT& r = rects[i];
      EXPECT_TRUE(r.left >= 0 && r.top >= 0 && r.right <= width && r.bottom <= shown->GetHeight());
      for (int y = r.top; y < r.bottom; ++y) {
        const size_t start = size_t{3} * (size_t{1} * y * width + r.left);
        fill.pixels.replace(start, size_t{3} * (r.right - r.left), pixels, start,
                            size_t{3} * (r.right - r.left));
      }
    }
    fill.result = image.GetLastResult();
    if (!went) break;
    EXPECT_GE(image.GetDecodeProgress(), fill.largestProgress);
    fill.largestProgress = image.GetDecodeProgress();
  }
  return fill;
}

constexpr struct {
  const char* name;
  DWORD order;
} kOrders[] = {{"decoded whole", 0},
               {"rows from the top", IDP_ROWS_DOWN},
               {"rows from the bottom", IDP_ROWS_UP},
               {"columns from the left", IDP_COLUMNS_RIGHT},
               {"columns from the right", IDP_COLUMNS_LEFT},
               {"single rows", IDP_SINGLE_ROWS}};

TEST_F(PageDecodeTest, FillsInEveryOrder) {
  for (auto& order : kOrders) {
    const bool isColumn = order.order & (IDP_COLUMNS_RIGHT | IDP_COLUMNS_LEFT);
    for (int bits : {1, 4, 8, 16, 24, 32}) {
      for (DWORD flags : {DWORD{0}, kGrey}) {
        if (flags && bits > 8) continue;
        CPages pages(
            {{.info = {.flags = flags}, .width = 37, .height = 21, .bits = bits, .order = order.order}});
        ASSERT_TRUE(pages->Decode({}));
        const std::string whole = ReadPixels(*pages.image);
        for (bool topDown : {false, true}) {
          for (DWORD box : {0, 9}) {
            for (bool fast : {false, true}) {
              SCOPED_TRACE(std::string(order.name) + ", " + std::to_string(bits) + " bits, box " +
                           std::to_string(box) + (topDown ? ", top-down" : "") + (fast ? ", fast" : ""));
              IImageDecodeRequest request = {.maxWidth = box, .topDown = topDown, .fastScaling = fast};
              ASSERT_TRUE(pages->DecodeStart(request)) << pages->GetLastResult();
              Fill fill = Watch(*pages.image);
              EXPECT_EQ(fill.result, 0);
              EXPECT_TRUE(pages->IsDecodeComplete());
              EXPECT_TRUE(fill.pixels == ReadPixels(*pages.image)) << "not all changes were reported";
              EXPECT_EQ(pages->DecodeStop(1), 1);
              EXPECT_TRUE(pages->IsPageReady(0));
              if (!box) {
                EXPECT_TRUE(fill.pixels == whole);
                continue;
              }
              EXPECT_EQ(pages->GetPageDecodedHeight(0), 5u);
              // Rows in turn make the same picture as a whole decode, from either side.
              const bool isSingle = order.order == IDP_SINGLE_ROWS;
              if (isSingle || isColumn || bits == 32 || (fast && bits <= 16)) continue;
              ASSERT_TRUE(pages->Decode(request));
              EXPECT_TRUE(fill.pixels == ReadPixels(*pages.image));
            }
          }
        }
      }
    }
  }
}

// The mean of the differences of all bytes.
double Compare(const std::string& a, const std::string& b) {
  EXPECT_EQ(a.size(), b.size());
  double sum = 0;
  for (size_t i = 0; i < std::min(a.size(), b.size()); ++i)
    sum += std::abs(static_cast<BYTE>(a[i]) - static_cast<BYTE>(b[i]));
  return sum / static_cast<double>(a.size());
}

TEST_F(PageDecodeTest, ReducesColoursInOneAndTwoPasses) {
  struct {
    int bitCount, method, passes;
    double worst;  // mean difference from the picture itself
  } rows[] = {{8, 0, 1, 16}, {8, 1, 1, 22}, {8, 2, 1, 20}, {8, 3, 2, 14}, {16, 0, 1, 5}, {16, 1, 1, 5}};
  for (auto& order : kOrders) {
    for (int bits : {16, 24, 32}) {
      for (bool topDown : {false, true}) {
        for (auto& r : rows) {
          if (r.bitCount == bits) continue;
          SCOPED_TRACE(std::string(order.name) + ", " + std::to_string(bits) + " bits to " +
                       std::to_string(r.bitCount) + ", method " + std::to_string(r.method));
          CPages pages({{.width = 40, .height = 30, .bits = bits, .order = order.order}});
          ASSERT_TRUE(pages->Decode({}));
          const std::string whole = ReadPixels(*pages.image);
          ASSERT_TRUE(
              pages->DecodeStart({.bitCount = r.bitCount, .colorMethod = r.method, .topDown = topDown}));
          const HPALETTE first = pages->GetPagePalette(0);
          Fill fill = Watch(*pages.image);
          EXPECT_EQ(fill.steps, (order.order & 0x0C ? 14 : 10) + (r.passes == 2 ? 30 : 0));
          EXPECT_EQ(pages->GetPagePalette(0) != first, r.passes == 2);
          EXPECT_TRUE(fill.pixels == ReadPixels(*pages.image));
          EXPECT_LT(Compare(fill.pixels, whole), r.worst);
          CDIBHandle image = pages->GetPageDisplayImage(0);
          const int colors = image->GetNumColors();
          if (r.passes == 2)
            EXPECT_TRUE(colors > 60 && colors <= 236) << colors;
          else
            EXPECT_EQ(colors, r.bitCount == 16 ? 0 : 240);
          EXPECT_EQ(pages->GetPage(0)->flags & IImage::kOwnsPalette,
                    r.bitCount == 8 ? IImage::kOwnsPalette : 0u);
        }
      }
    }
  }
}

TEST_F(PageDecodeTest, BearsWhatDecodersGetWrong) {
  constexpr int kInvalid = -2;
  const IDP_DecodeStepS good{.area = {0, 1, 6, 2}, .done = 2, .total = 4};
  auto lie = [&](auto change) {
    IDP_DecodeStepS step = good;
    change(step);
    return step;
  };
  using S = IDP_DecodeStepS;
  struct {
    const char* name;
    PageScript page;
    int result;
  } rows[] = {
      {"nothing", {.lie = good}, 0},
      {"a failure of its own", {.lie = lie([](S& s) { s.result = -1; })}, kInvalid},
      {"no total", {.lie = lie([](S& s) { s.total = 0; })}, kInvalid},
      {"no pixels", {.lie = good, .lieHasPixels = false}, kInvalid},
      {"too low", {.lie = lie([](S& s) { s.area.bottom = 5; })}, kInvalid},
      {"too wide", {.lie = lie([](S& s) { s.area.right = 7; })}, kInvalid},
      {"too narrow", {.lie = lie([](S& s) { s.area.right = 5; })}, kInvalid},
      {"left of all", {.lie = lie([](S& s) { s.area.left = -1; })}, kInvalid},
      {"inside out", {.lie = lie([](S& s) { s.area.top = 3; })}, kInvalid},
      {"an empty step", {.lie = lie([](S& s) { s.area = {}; }), .lieHasPixels = false}, 0},
      {"done too early", {.lie = lie([](S& s) { s.done = 4; })}, 0},
      {"done more than all", {.lie = lie([](S& s) { s.done = 1 << 30; })}, 0},
      {"fewer rows than told", {.startHeight = 9}, 0},
      {"no width", {.startWidth = -1}, 0},
      {"unknown depth", {.startBits = 12}, 0},
      {"a giant", {.startWidth = INT32_MAX, .startBits = 32}, -1},
      {"too many colours", {.bits = 8, .colorCount = 4000}, 0},
  };
  for (DWORD order : {IDP_ROWS_DOWN, IDP_ROWS_UP, IDP_SINGLE_ROWS}) {
    for (DWORD box : {0, 3}) {
      for (auto& r : rows) {
        SCOPED_TRACE(std::string(r.name) + " " + std::to_string(order) + " " + std::to_string(box));
        PageScript page = r.page;
        page.width = 6, page.height = 4;
        page.order = order;
        if (page.lie.total || page.lie.area.right) page.lieAt = 1;
        if (std::string(r.name) == "no total") page.lieAt = 1;
        CPages pages({page});
        if (pages->DecodeStart({.maxWidth = box})) Watch(*pages.image, 1);
        EXPECT_EQ(pages->GetLastResult(), r.result);
        EXPECT_EQ(pages->IsDecodeComplete(), r.result == 0);
      }
    }
  }
}

TEST_F(PageDecodeTest, CompletesPagesWithoutRowsAtTheFirstStep) {
  struct {
    const char* name;
    PageScript page;
    bool hasImage;
  } rows[] = {
      {"drawn at any size",
       {.info = {.flags = kScalable, .width = 9, .height = 9}, .isMetafile = true},
       false},
      {"a drawing", {.info = {.width = 9, .height = 9}, .isMetafile = true}, false},
      {"pixels at any size", {.info = {.flags = kScalable}, .width = 9, .height = 9}, true},
  };
  for (auto& r : rows) {
    SCOPED_TRACE(r.name);
    CPages pages({r.page});
    ASSERT_TRUE(pages->DecodeStart({}));
    EXPECT_TRUE(pages->DecodeStep(0));
    EXPECT_FALSE(pages->IsDecodeComplete());
    RECT rect;
    int count;
    EXPECT_TRUE(pages->DecodeStep(1, &count, &rect));
    EXPECT_TRUE(pages->IsDecodeComplete());
    EXPECT_EQ(count, r.hasImage ? 1 : 0);
    EXPECT_EQ(!pages->GetPageDisplayImage(0).IsNull(), r.hasImage);
    EXPECT_EQ(pages->GetPageMetafile(0) != nullptr, !r.hasImage);
  }
}

TEST_F(PageDecodeTest, GoesOnWithTheNextPage) {
  const PageScript good{.width = 5, .height = 4, .order = IDP_ROWS_DOWN}, whole{.width = 5, .height = 4},
      torn{.decodeResult = -2000, .width = 5, .height = 4}, unknown{.infoResult = -1002};
  struct {
    const char* name;
    std::vector<PageScript> pages;
    int result, count, current;
  } rows[] = {{"all", {good, whole, good}, 0, 3, 2},
              {"torn", {good, torn, good}, -2000, 3, 0},
              {"not described", {good, unknown, good}, -1002, 1, 0}};
  for (auto& r : rows) {
    SCOPED_TRACE(r.name);
    CPages pages(r.pages);
    ASSERT_TRUE(pages->DecodeStart({.allPages = true}));
    EXPECT_FALSE(pages->DecodeStart({.maxWidth = 1})) << "one is on its way";
    for (int steps = 0; pages->IsDecoding() && steps < 100; ++steps) EXPECT_TRUE(pages->DecodeStep(2));
    EXPECT_EQ(pages->GetLastResult(), r.result);
    EXPECT_EQ(pages->IsDecodeComplete(), r.result == 0);
    EXPECT_EQ(pages->GetPageCount(), r.count);
    EXPECT_EQ(pages->GetCurrentPage(), r.current);
    for (int i = 0; i <= r.current; ++i) EXPECT_TRUE(pages->GetPage(i)->flags & IImage::kDecoded);
  }
}

TEST_F(PageDecodeTest, LeavesToThePageWhatItShows) {
  for (int way = 0; way < 4; ++way) {
    SCOPED_TRACE(way);
    CPages pages({{.width = 6, .height = 4, .bits = 8, .order = IDP_ROWS_DOWN}});
    ASSERT_TRUE(pages->DecodeStart({}));
    const HPALETTE palette = pages->GetPagePalette(0);
    EXPECT_FALSE(pages->TakePagePalette(0)) << "not the page's yet";
    ASSERT_TRUE(pages->DecodeStep(way == 3 ? 4 : 2));
    RECT filled = pages->GetUpdatedRect();
    EXPECT_EQ(filled.bottom, way == 3 ? 4 : 2);
    if (way == 0) pages->Close();
    EXPECT_TRUE((way != 1 && way != 2) || pages->DecodeStop(way == 1) == 1);
    if (way == 3) {
      ASSERT_TRUE(pages->RotatePage(90));
      EXPECT_TRUE(pages->TakePagePalette(0));
      EXPECT_EQ(pages->DecodeStop(1), 1);
      EXPECT_EQ(pages->GetPageRotation(), 90) << "turned when it was complete";
      EXPECT_FALSE(pages->TakePagePalette(0));
    }
    EXPECT_EQ(pages->DecodeStop(1), IImage::kNotPossible);
    EXPECT_FALSE(pages->DecodeStep(1));
    EXPECT_EQ(pages->GetPagePalette(0), palette);
    EXPECT_EQ(pages->IsPageReady(0), way >= 2);
    if (way == 3) DeleteObject(palette);
    EXPECT_FALSE(ReadPixels(*pages.image).empty());
  }
}

TEST_F(PageDecodeTest, ShowsThePictureWhileItsColoursAreReplaced) {
  CPages pages({{.width = 40, .height = 30, .order = IDP_ROWS_DOWN}});
  ASSERT_TRUE(pages->Decode({}));
  const std::string whole = ReadPixels(*pages.image);
  ASSERT_TRUE(pages->DecodeStart({.bitCount = 8, .colorMethod = 3}));
  const HPALETTE first = pages->GetPagePalette(0);
  while (pages->GetPagePalette(0) == first) ASSERT_TRUE(pages->DecodeStep(1));
  EXPECT_FALSE(pages->IsDecodeComplete());
  EXPECT_LT(Compare(ReadPixels(*pages.image), whole), 30);
}

TEST_F(PageDecodeTest, TellsOtherThreadsHowFarItIs) {
  CPages pages({{.width = 60, .height = 200, .order = IDP_ROWS_DOWN}});
  constexpr int kTimes = 20;
  std::atomic<bool> isOver = false;
  int falls = 0;
  std::thread other([&] {
    int last = 0;
    while (!isOver) {
      int progress = pages->GetDecodeProgress();
      falls += progress < last;
      last = progress;
      pages->IsDecodeComplete();
    }
  });
  for (int times = 0; times < kTimes; ++times) {
    ASSERT_TRUE(pages->DecodeStart({.bitCount = 8, .colorMethod = 3}));
    while (!pages->IsDecodeComplete()) ASSERT_TRUE(pages->DecodeStep(7));
    pages->DecodeStop(1);
  }
  isOver = true;
  other.join();
  EXPECT_LE(falls, kTimes) << "only a new decode begins anew";
}

}  // namespace
