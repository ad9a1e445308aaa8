/*
 * Runs two small filters on several threads and checks how their work is cut up, joined, failed
 * and stopped. One filter receives strips of the source with the overlap it asks for; the other
 * sees the whole source and fills a band of output rows. Both note what they were given in a
 * shared log, which a test reads after the run and compares with the expected cuts. Results are
 * compared with a run in which threads are forbidden. The log has to be emptied between runs, or
 * old entries end up in the next comparison.
 */
#include "filters/framework/StripRunner.h"

#include <atomic>
#include <mutex>
#include <thread>

#include "filters/FilterTable.h"
#include "filters/framework/FilterOf.h"
#include "filters/framework/ForRows.h"
#include "tests/imaging/ImagingTest.h"

namespace {

// In the strip filter kFails and kThrows need a row of zeros, while kLosesARow shortens the output
// of any strip. In the band filter only kFails acts, on the band that starts at row 0.
enum Fault { kNone, kFails, kThrows, kLosesARow };

struct StripFields {
  int reach = 0;        // the rows above and below that count
  Fault fault = kNone;  // of the strip that has a row of zeros
  bool operator==(const StripFields&) const = default;
};
class CStripParams : public TFilterParams<CStripParams, StripFields> {
 public:
  using TFilterParams::TFilterParams;
};

// What the filters of a run were given: heights of strips, or bands. In the order of their rows.
class Given {
 public:
  // Called from several threads at once and in any order, hence the lock and the sorting by place.
  void Add(uintptr_t place, const std::string& text) {
    std::lock_guard guard(m_lock);
    m_texts.emplace(place, text);
  }
  // Empties the log as it reads. It takes no lock, so call it only when no run is under way.
  std::string Take() {
    std::string all;
    for (auto& [place, text] : std::exchange(m_texts, {})) all += (all.empty() ? "" : " ") + text;
    return all;
  }

 private:
  std::mutex m_lock;
  std::multimap<uintptr_t, std::string> m_texts;
} g_given;

template <class Filter>
class TTestFilter : public TFilter<Filter, CStripParams> {
 public:
  explicit TTestFilter(int threads = 1) : m_threads(threads) {}
  int GetThreadCount() const override { return m_threads; }
  // Hands on the reach as it is, even below zero, so that the runner has to deal with it.
  int GetStripOverlap(int, const CFilterParams* params) const override { return this->Own(params).reach; }

 private:
  int m_threads;
};

bool IsZero(const CDIB& image, int y) {
  const BYTE* row = image.GetRow(y);
  return std::all_of(row, row + image.GetWidth() * image.GetBytesPerPixel(), [](BYTE b) { return b == 0; });
}

// Each byte is the sum of those above and below it.
class CSpread : public TTestFilter<CSpread> {
 public:
  static constexpr FilterInfo kInfo = {
      .id = 1, .formats = {kFormatGrey8, kFormatGrey16, kFormat24, kFormat32, kFormat64}, .threads = true};
  using TTestFilter::TTestFilter;

  bool Render(const CDIB& source, const CDIB& output, const CStripParams& params) override {
    auto place = reinterpret_cast<uintptr_t>(source.GetBits());
    // Strips point into the source's memory, so addresses give their order. Two can start at row 0
    // when the overlap is larger than a strip; the added height then puts the shorter, earlier one
    // first.
    g_given.Add(place + source.GetHeight(), std::to_string(source.GetHeight()));
    bool isFaulty = false;
    for (int y = 0; y < source.GetHeight(); ++y) isFaulty = isFaulty || IsZero(source, y);
    if (isFaulty && params.fault == kThrows) throw std::bad_alloc();
    if (isFaulty && params.fault == kFails) return false;
    int reach = std::max(params.reach, 0);
    return ForRows(params, output, [&](int y) {
      for (int x = 0; x < source.GetWidth() * source.GetBytesPerPixel(); ++x) {
        int sum = 0;
        // Rows are clipped at the ends of the strip. A strip with too little overlap would
        // therefore sum fewer rows than the whole picture does, and the results would differ.
        for (int i = std::max(y - reach, 0); i <= std::min(y + reach, source.GetHeight() - 1); ++i)
          sum += source.GetRow(i)[x];
        output.GetRow(y)[x] = static_cast<BYTE>(sum);
      }
    });
  }
  DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const override {
    DIBShape shape = CImageFilter::GetOutputShape(source, params);
    // The strip's result is then one row short of its place in the picture, which has to fail the
    // run.
    if (Own(params).fault == kLosesARow) --shape.height;
    return shape;
  }
};

// Upside down: every band needs rows from elsewhere.
class CFlipOver : public TTestFilter<CFlipOver> {
 public:
  // With bands set the filter isn't given strips but the whole source, which it needs: row 0 of
  // the output comes from the last row.
  static constexpr FilterInfo kInfo = {
      .id = 2, .formats = {kFormat24, kFormatGrey8}, .threads = true, .bands = true};
  using TTestFilter::TTestFilter;

  bool Render(const CDIB& source, const CDIB& output, const CStripParams& params) override {
    int first = params.m_nFirstRow, end = params.m_nEndRow;
    g_given.Add(first, std::to_string(first) + "-" + std::to_string(end));
    if (params.fault == kFails && first == 0) return false;
    return ForRows(params, output, [&](int y) {
      std::memcpy(output.GetRow(y), source.GetRow(source.GetHeight() - 1 - y),
                  source.GetWidth() * source.GetBytesPerPixel());
    });
  }
};

class Strips : public ImagingTest {
 protected:
  // Clears what an earlier test left in the log.
  Strips() { g_given.Take(); }
};

template <class Filter>
CDIBHandle RunWith(int threads, const CDIBHandle& source, CStripParams params) {
  // Zero threads means that threading is forbidden, which gives the plain run the others are
  // compared with.
  params.m_bAllowThreads = threads > 0;
  return Filter(threads).Run(source, &params);
}

TEST_F(Strips, AreCutWithWhatTheyNeedOfTheirNeighbours) {
  // 100 rows for 4 threads are strips of 25: the outer ones get 3 more rows, the inner ones 6.
  // With 23 rows the strips are 5 high and the last takes 8. Below 20 rows, or with more threads
  // than rows, the picture stays whole, as it does when overlaps of 41 instead of 40 would make up
  // most of the work.
  struct {
    const char* name;
    int height, threads, reach;
    const char* heights;
  } rows[] = {{"overlaps end with the picture", 100, 4, 3, "28 31 31 28"},
              {"overlaps beyond the next strip", 40, 4, 12, "22 32 32 22"},
              {"the last takes what remains", 23, 4, 0, "5 5 5 8"},
              {"more threads than rows", 20, 32, 0, "20"},
              {"too low", 19, 4, 0, "19"},
              {"enough outside the overlaps", 100, 4, 40, "65 90 90 65"},
              {"mostly overlap", 100, 4, 41, "100"},
              {"an overlap below zero", 40, 2, -5, "20 20"},
              {"one thread", 100, 1, 0, "100"},
              {"threads forbidden", 100, 0, 0, "100"}};
  for (auto& r : rows) {
    CDIBHandle source = MakePattern({.width = 7, .height = r.height});
    EXPECT_TRUE(RunWith<CSpread>(r.threads, source, CStripParams({.reach = r.reach}))) << r.name;
    EXPECT_EQ(g_given.Take(), r.heights) << r.name;
  }
}

TEST_F(Strips, OfEveryFormatMakeTheSamePictureAsTheWhole) {
  for (DIBShape shape : {DIBShape{.bits = 8}, DIBShape{.bits = 16, .grey16 = true}, DIBShape{.bits = 24},
                         DIBShape{.bits = 32}, DIBShape{.bits = 64}}) {
    // 101 rows don't divide evenly by 2, 5 or 8, so the last strip is always higher than the
    // others.
    shape.width = 37, shape.height = 101;
    CDIBHandle source = MakePattern(shape), whole = RunWith<CSpread>(0, source, CStripParams({.reach = 3}));
    for (int threads : {2, 5, 8}) {
      EXPECT_TRUE(SamePixels(RunWith<CSpread>(threads, source, CStripParams({.reach = 3})), whole))
          << shape.bits << " bits, " << threads << " threads";
    }
  }
}

TEST_F(Strips, FailTogether) {
  CDIBHandle source = MakePattern({.width = 7, .height = 100});
  // One row each in the first, third and last of the four strips: a single bad strip must fail the
  // run wherever it is.
  for (int row : {3, 50, 99}) {
    CDIBHandle faulty = factory->CopyDIB(source);
    std::memset(faulty->GetRow(row), 0, 7 * 3);
    for (Fault fault : {kFails, kThrows, kLosesARow})
      EXPECT_FALSE(RunWith<CSpread>(4, faulty, CStripParams({.fault = fault}))) << row << ", " << fault;
    // Another run at the same time goes on.
    std::thread other([&] { EXPECT_FALSE(RunWith<CSpread>(4, faulty, CStripParams({.fault = kThrows}))); });
    // No fault is set here, so the row of zeros does no harm, and the failure of the run beside it
    // must not spill over.
    EXPECT_TRUE(RunWith<CSpread>(4, faulty, CStripParams({.reach = 2})));
    other.join();
  }
}

TEST_F(Strips, StopWhenTheCallerAsks) {
  CDIBHandle source = MakePattern({.width = 7, .height = 100});
  CStripParams params;
  // Progress may only be told on the thread that started the run, never on a worker. The answer 0
  // asks for a stop, and then neither strips nor bands give a result.
  params.m_pfnProgress = [](void* context, int32_t, int32_t) {
    EXPECT_EQ(*static_cast<std::thread::id*>(context), std::this_thread::get_id());
    return 0;
  };
  auto caller = std::this_thread::get_id();
  params.m_pProgressContext = &caller;
  EXPECT_FALSE(RunWith<CSpread>(4, source, params));
  EXPECT_FALSE(RunWith<CFlipOver>(4, source, params));
}

TEST_F(Strips, BandsCoverEachRowOnce) {
  // Each band starts where the last one ended, though heights may differ, as in 34, 32, 34.
  // Pictures below 20 rows aren't cut, and 0-0 then stands for all rows.
  struct {
    int height, threads;
    const char* bands;
  } rows[] = {{100, 3, "0-34 34-66 66-100"},
              {20, 16, "0-2 2-4 4-6 6-8 8-10 10-12 12-14 14-16 16-18 18-20"},
              {20, 100,
               "0-1 1-2 2-3 3-4 4-5 5-6 6-7 7-8 8-9 9-10 10-11 11-12 12-13 13-14 14-15 15-16 16-17 "
               "17-18 18-19 19-20"},
              {21, 2, "0-10 10-21"},
              {19, 4, "0-0"}};
  for (auto& r : rows) {
    CDIBHandle source = MakePattern({.width = 7, .height = r.height});
    CDIBHandle result = RunWith<CFlipOver>(r.threads, source, {});
    EXPECT_EQ(g_given.Take(), r.bands);
    EXPECT_TRUE(SamePixels(result, RunWith<CFlipOver>(0, source, {}))) << r.bands;
    // The unthreaded run for the comparison has logged its own 0-0, which must not reach the next
    // row of the table.
    g_given.Take();
  }
  EXPECT_FALSE(RunWith<CFlipOver>(4, MakePattern({7, 100}), CStripParams({.fault = kFails})));
}

TEST_F(Strips, BandsGoIntoThePresetImage) {
  CDIBHandle source = MakePattern({.width = 7, .height = 100});
  CStripParams params;
  params.m_dibOutput = NewDIB({.width = 7, .height = 100});
  // The run returns the preset image itself, not a new one.
  EXPECT_EQ(RunWith<CFlipOver>(3, source, params), params.m_dibOutput);
  EXPECT_TRUE(SamePixels(params.m_dibOutput, RunWith<CFlipOver>(0, source, {})));
  g_given.Take();
  // The caller has already chosen a band, so three threads don't divide it further.
  params.m_nFirstRow = 20, params.m_nEndRow = 90;
  EXPECT_TRUE(RunWith<CFlipOver>(3, source, params));
  EXPECT_EQ(g_given.Take(), "20-90") << "a band of the caller's stays whole";
  // One row too low for the source, which is refused with and without threads.
  params.m_dibOutput = NewDIB({.width = 7, .height = 99});
  for (int threads : {0, 3}) EXPECT_FALSE(RunWith<CFlipOver>(threads, source, params)) << threads;

  // Indices mean what they did.
  RGBQUAD blacks[256] = {};
  CStripParams greys;
  // The preset palette is all black. After the run it has to be the source's grey one, or the
  // copied indices would show as black.
  greys.m_dibOutput = NewDIB({.width = 7, .height = 100, .bits = 8, .colors = 256, .palette = blacks});
  EXPECT_TRUE(RunWith<CFlipOver>(3, MakePattern({.width = 7, .height = 100, .bits = 8}), greys));
  EXPECT_EQ(greys.m_dibOutput->GetPalette()[200].rgbRed, 200);
}

TEST_F(Strips, JobsWithoutAllThatTheyNeedHaveNoResult) {
  CStripParams params;
  CDIBHandle source = MakePattern({.width = 7, .height = 9});
  struct {
    const char* name;
    FilterStripJob job;
    bool works;
  } rows[] = {{"whole", {source, {}, &params, 1}, true},
              {"no source", {{}, {}, &params, 1}, false},
              {"no parameters", {source, {}, nullptr, 1}, false},
              {"no such filter", {source, {}, &params, 44}, false}};
  for (auto& r : rows) {
    // The return value is 0 either way; only an empty m_dibResult tells that the job failed.
    EXPECT_EQ(CImageFilter::StripThreadProc(&r.job), 0u);
    EXPECT_EQ(!r.job.m_dibResult.IsNull(), r.works) << r.name;
  }
}

}  // namespace

// The library's own table isn't linked in.
std::unique_ptr<CImageFilter> MakeFilter(int id) {
  // The numbers match the ids in kInfo. An unknown one gives null, which leaves the job for filter
  // 44 without a result.
  if (id == 1) return std::make_unique<CSpread>();
  if (id == 2) return std::make_unique<CFlipOver>();
  return nullptr;
}
