/*
 * Checks that demosaicing runs on an OpenCL card when it can and falls back to the processor when
 * it can't. The fixture loads the library at IDLE_CARDS, hands it a CardLog through WatchCards and
 * opens the shared context. The log then records calls, names the call that has to fail and counts
 * what is still held. Run tells who made a picture, and for the processor it repeats the work with
 * the context disabled and compares. The library must be loaded before the context is opened, and
 * the log must outlive both.
 */
#include <thread>

#include "filters/framework/OpenCLContext.h"
#include "platform/modules/Modules.h"
#include "platform/text/Unicode.h"
#include "tests/develop/IdleCards.h"
#include "tests/develop/Mosaics.h"

namespace {

constexpr int kCode = 0x49494949;

class DemosaikGPU : public ImagingTest {
 protected:
  DemosaikGPU() {
    std::u16string path = platform::Utf16(IDLE_CARDS);
    EXPECT_EQ(LoadOpenCLLibrary(path.c_str()), 0);
    // Loading the same path again gives the module that is already in use, so the log reaches that
    // one. FreeLibrary only drops this second reference.
    HMODULE library = LoadLibraryW(path.c_str());
    reinterpret_cast<CardWatcher*>(GetProcAddress(library, "WatchCards"))(&log);
    FreeLibrary(library);
    InitOpenCLContext(GetModuleHandleW(nullptr));
    GetOpenCLContext()->SetEnabled(true);
  }
  ~DemosaikGPU() override {
    // Unloading comes first, as the count has to be zero only after the context has released its
    // objects. The log is a member, so it still exists here.
    UnloadOpenCLLibrary();
    EXPECT_EQ(log.held, 0) << "something was left behind";
  }

  enum Way { kNone, kCard, kProcessor };
  // Who made the result. Where it's nobody, the samples are still there.
  Way Run(CDemosaik& filter, const CDIBHandle& mosaic, const CDemosaikParams& params) {
    // The run may change its input in place, so it gets one copy and the other stays untouched for
    // the comparison.
    CDIBHandle source = factory->CopyDIB(mosaic), expected = factory->CopyDIB(mosaic);
    CDIBHandle result = filter.Run(source, &params);
    if (!result) return kNone;
    if (*WordsAt(result, 0, 0) == 0xCACA && WordsAt(result, 0, 0)[3] == 0xCACA) return kCard;
    OpenCLContextHolder context = GetOpenCLContext();
    // With the context disabled the second run can't use the card. The progress callback is taken
    // out as well, or its reports would be counted twice.
    context->SetEnabled(false);
    CDemosaikParams silent = params;
    silent.m_pfnProgress = nullptr;
    EXPECT_TRUE(SamePixels(CDemosaik().Run(expected, &silent), result)) << "the samples had changed before";
    context->SetEnabled(true);
    return kProcessor;
  }
  Way Run(const DemosaikFields& fields) {
    CDIBHandle mosaic = MakeMosaic(40, 30);
    // A new filter for each call, so that no kernels kept by an earlier one are used.
    CDemosaik filter;
    return Run(filter, mosaic, MakeDemosaikParams(mosaic, fields));
  }

  CardLog log;
};

TEST_F(DemosaikGPU, TenLaunchesComeInOrder) {
  CDIBHandle mosaic = MakeMosaic(1000, 30);
  CDemosaikParams params = MakeDemosaikParams(mosaic, {.m_nCFAPattern = kCode, .m_dFactors = {{2, 1, 1, 1}}});
  std::vector<int> reports;
  params.m_pProgressContext = &reports;
  params.m_pfnProgress = [](void* list, int32_t done, int32_t) {
    static_cast<std::vector<int>*>(list)->push_back(done);
    return 1;
  };
  CDemosaik filter;
  EXPECT_EQ(Run(filter, mosaic, params), kCard);
  // The width is rounded up to a multiple of the group size: 1000 becomes 4 * 256 = 1024. The
  // pattern code is logged in hexadecimal before each launch that takes it.
  const std::string size = " 1024 x 30 by 256", code = "49494949";
  EXPECT_EQ(log.calls, (std::vector<std::string>{"2 cards from 2",
                                                 "clCreateContext",
                                                 "card 3",
                                                 "clCreateCommandQueue",
                                                 "// What",
                                                 "clCreateProgramWithSource",
                                                 "InterpolateGreen",
                                                 "InterpolateInterpolateRedAtBlueBlueAtRed",
                                                 "InterpolateRedAndBlueAtGreen",
                                                 "EnhanceGreen",
                                                 "Median",
                                                 "ColorBalance",
                                                 "InterpolateBorder",
                                                 "clCreateBuffer",
                                                 "1.00",
                                                 "ColorBalance" + size,
                                                 code,
                                                 "InterpolateGreen" + size,
                                                 code,
                                                 "InterpolateInterpolateRedAtBlueBlueAtRed" + size,
                                                 code,
                                                 "InterpolateRedAndBlueAtGreen" + size,
                                                 code,
                                                 "EnhanceGreen" + size,
                                                 code,
                                                 "InterpolateInterpolateRedAtBlueBlueAtRed" + size,
                                                 code,
                                                 "InterpolateRedAndBlueAtGreen" + size,
                                                 code,
                                                 "Median" + size,
                                                 "1.00",
                                                 "ColorBalance" + size,
                                                 code,
                                                 "InterpolateBorder" + size}));
  // Twelve steps, two more than there are launches. Step n reports n * 100 / 12 rounded to the
  // nearest number, so step 2 gives 17 and step 5 gives 42.
  EXPECT_EQ(reports, (std::vector{8, 17, 25, 33, 42, 50, 58, 67, 75, 83, 92, 100}));

  // The same filter once more makes no new kernels; for a new context it does.
  log.calls.clear();
  EXPECT_EQ(Run(filter, mosaic, params), kCard);
  EXPECT_EQ(log.calls.front(), "clCreateBuffer");
  ReleaseOpenCLContext();
  InitOpenCLContext(GetModuleHandleW(nullptr));
  GetOpenCLContext()->SetEnabled(true);
  log.calls.clear();
  EXPECT_EQ(Run(filter, mosaic, params), kCard);
  EXPECT_EQ(log.calls.front(), "// What");
}

TEST_F(DemosaikGPU, EveryFailureLeavesTheWorkToTheProcessor) {
  // InterpolateBorder is the last kernel to be made, so when it fails the others exist already and
  // have to be released.
  for (const char* failing : {"clCreateProgramWithSource", "clBuildProgram", "InterpolateBorder",
                              "clCreateBuffer", "clEnqueueWriteBuffer", "clSetKernelArg",
                              "clGetKernelWorkGroupInfo", "clEnqueueNDRangeKernel", "clEnqueueReadBuffer"}) {
    log.failing = failing;
    EXPECT_EQ(Run({.m_nCFAPattern = kCode}), kProcessor) << failing;
  }
  log.failing = "";
  EXPECT_EQ(Run({.m_nCFAPattern = kCode}), kCard);
  // The card works again here, but these two cases are left to the processor, and the two after
  // them are refused altogether.
  EXPECT_EQ(Run({.m_nCFAPattern = 9}), kProcessor);
  EXPECT_EQ(Run({.m_nCFAPattern = kCode, .m_nDecimationX = 2}), kProcessor);
  EXPECT_EQ(Run({.m_nCFAPattern = 0}), kNone);
  EXPECT_EQ(Run({.m_nCFAPattern = kCode, .m_nParam2 = 1}), kNone);

  OpenCLContextHolder context = GetOpenCLContext();
  ASSERT_TRUE(context->TryLock());
  // The thread must come back while the lock is still held. If Run waited for the card, join would
  // never return.
  std::thread([&] { EXPECT_EQ(Run({.m_nCFAPattern = kCode}), kProcessor) << "the card is taken"; }).join();
  context->Unlock();
}

TEST_F(DemosaikGPU, StopsAtAnyReport) {
  // One turn for each of the twelve reports. With left = 2 the answers are 2, 1 and 0, so the
  // third report stops the run and the counter ends at -1.
  for (int left = 0; left < 12; ++left) {
    CDIBHandle mosaic = MakeMosaic(40, 30), before = factory->CopyDIB(mosaic);
    CDemosaikParams params = MakeDemosaikParams(mosaic, {.m_nCFAPattern = kCode});
    int remaining = left;
    params.m_pProgressContext = &remaining;
    params.m_pfnProgress = [](void* count, int32_t, int32_t) { return (*static_cast<int*>(count))--; };
    EXPECT_FALSE(CDemosaik().Run(mosaic, &params)) << left;
    EXPECT_TRUE(SamePixels(mosaic, before)) << left;
    EXPECT_EQ(remaining, -1) << "asked again after it had said no";
  }
}

// As when the module goes while an application still has the context.
TEST_F(DemosaikGPU, TheLibraryGoesAfterItsContext) {
  EXPECT_EQ(Run({.m_nCFAPattern = kCode}), kCard);
  // The destructor unloads once more, so a second call has to do no harm.
  UnloadOpenCLLibrary();
  EXPECT_FALSE(GetOpenCLContext());
  EXPECT_EQ(log.held, 0);
}

TEST(OpenCLLibrary, IsNotNeeded) {
  EXPECT_EQ(LoadOpenCLLibrary(u"C:\\no\\such.dll"), -1);
  EXPECT_EQ(LoadOpenCLLibrary(u"libm.so.6"), -1) << "a library without the functions";
  // Numbers without a name give an empty text, whether they are positive, past the last name or in
  // the gap between.
  struct {
    int code;
    const char* name;
  } rows[] = {{0, "CL_SUCCESS"},
              {-5, "CL_OUT_OF_RESOURCES"},
              {-12, "CL_MAP_FAILURE"},
              {-20, ""},
              {1, ""},
              {-30, "CL_INVALID_VALUE"},
              {-64, ""},
              {-63, "CL_INVALID_GLOBAL_WORK_SIZE"}};
  for (auto& row : rows) EXPECT_EQ(platform::Utf8(GetOpenCLErrorName(row.code)), row.name) << row.code;

  std::string source;
  EXPECT_FALSE(LoadProgramSource("/no/such/file", "", source));
  EXPECT_TRUE(LoadProgramSource(IDLE_CARDS, "// first\n", source));
  // Nine characters of prefix and the first four of the file. The literal is split because the E
  // would otherwise belong to the hexadecimal escape.
  EXPECT_EQ(source.substr(0, 13),
            "// first\n\x7f"
            "ELF");
}

}  // namespace
