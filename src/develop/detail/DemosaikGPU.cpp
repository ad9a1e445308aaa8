// The demosaicing filter on a graphics card, with the passes of BayerPasses as kernels.
#include "develop/detail/BayerPasses.h"
#include "develop/detail/CFAPattern.h"
#include "develop/detail/Demosaik.h"
#include "filters/framework/OpenCLContext.h"
#include "foundation/system/DebugOutput.h"
#include "foundation/system/DeltaTimer.h"
#include "imaging/core/PixelMemory.h"

using opencl::g_functions;

namespace {

// Indexes kNames and Kernels::all, so the names must keep this order.
enum KernelIndex {
  kInterpolateGreen,
  kInterpolateOther,
  kInterpolateAtGreen,
  kEnhanceGreen,
  kMedian,
  kColorBalance,
  kInterpolateBorder,
  kKernels
};
// clCreateKernel looks these up in the program, so they must match its kernels to the letter. One
// that isn't found makes the whole set unusable.
constexpr const char* kNames[kKernels] = {"InterpolateGreen",
                                          "InterpolateInterpolateRedAtBlueBlueAtRed",
                                          "InterpolateRedAndBlueAtGreen",
                                          "EnhanceGreen",
                                          "Median",
                                          "ColorBalance",
                                          "InterpolateBorder"};

struct Launch {
  KernelIndex kernel;
  const char16_t* timing;
};
// Run in this order. Red and blue are interpolated both before and after green is enhanced, and
// the border comes last, when the balance is undone already.
constexpr Launch kLaunches[] = {{kColorBalance, u"Timing Color Balance = %d\n"},
                                {kInterpolateGreen, u"Timing Part 1 = %d\n"},
                                {kInterpolateOther, u"Timing Part 2 = %d\n"},
                                {kInterpolateAtGreen, u"Timing Part 3 = %d\n"},
                                {kEnhanceGreen, u"Timing Part 4 = %d\n"},
                                {kInterpolateOther, u"Timing Part 5 = %d\n"},
                                {kInterpolateAtGreen, u"Timing Part 6 = %d\n"},
                                {kMedian, u"Timing Part 7 = %d\n"},
                                {kColorBalance, u"Timing Undo Color Balance = %d\n"},
                                {kInterpolateBorder, u"Timing Border Interp = %d\n"}};
// Step 1 is the upload, 2 to 11 are the ten launches and 12 is the read; one more launch needs one
// more step.
constexpr int kSteps = 12;  // of the progress: the upload, the launches and the read

// The context for one filter, and what a run has on the card.
class Session {
 public:
  // Doesn't wait for the context: when TryLock fails, IsLocked says so and the card must be left
  // alone. The context has to outlive the session, which keeps just a reference.
  explicit Session(COpenCLContext& context) : m_context(context), m_isLocked(context.TryLock()) {}
  ~Session() {
    // The event and the buffer go before the lock does, so that no other session holds the context
    // while they are released.
    if (m_event) g_functions.clReleaseEvent(m_event);
    if (m_buffer) g_functions.clReleaseMemObject(m_buffer);
    if (m_isLocked) m_context.Unlock();
  }
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

  bool IsLocked() const { return m_isLocked; }
  bool HasFailed() const { return m_error != 0; }

  void CreateBuffer(size_t size) {
    int32_t error = 0;
    m_buffer =
        g_functions.clCreateBuffer(m_context.GetContext(), opencl::kMemoryReadWrite, size, nullptr, &error);
    // A null buffer counts as a failure even when the error code is 0.
    m_error |= m_buffer ? error : -1;
  }
  void Write(const uint8_t* pixels, size_t size) {
    // The 1 makes the call blocking, so the pixels may change once it returns. Finish has to run
    // before the next command, which stores its own event over this one.
    m_error |= g_functions.clEnqueueWriteBuffer(m_context.GetQueue(), m_buffer, 1, 0, size, pixels, 0,
                                                nullptr, &m_event);
  }
  void Read(uint8_t* pixels, size_t size) {
    m_error |= g_functions.clEnqueueReadBuffer(m_context.GetQueue(), m_buffer, 1, 0, size, pixels, 0, nullptr,
                                               &m_event);
  }

  // With the code of the pattern or four factors as the last argument.
  void Run(opencl::Kernel* kernel, SIZE size, const void* last, size_t lastSize) {
    auto set = [&](uint32_t index, size_t bytes, const void* value) {
      m_error |= g_functions.clSetKernelArg(kernel, index, bytes, value);
    };
    // clSetKernelArg copies the values, so locals will do.
    const int32_t width = size.cx, height = size.cy;
    set(0, sizeof m_buffer, &m_buffer);
    set(1, sizeof width, &width);
    set(2, sizeof height, &height);
    set(3, lastSize, last);
    size_t group = 1;
    m_error |= g_functions.clGetKernelWorkGroupInfo(
        kernel, m_context.GetFirstDevice(), opencl::kKernelWorkGroupSize, sizeof group, &group, nullptr);
    // The width is divided by this below, so it mustn't be 0.
    group = std::max<size_t>(group, 1);
    // The global size has to be a multiple of the group, so the width is rounded up: 1000 columns
    // in groups of 256 make 1024 items. The true width, argument 1, tells a kernel which items lie
    // beyond the last column.
    const size_t local[] = {group, 1},
                 global[] = {(width + group - 1) / group * group, static_cast<size_t>(height)};
    m_error |= g_functions.clEnqueueNDRangeKernel(m_context.GetQueue(), kernel, 2, nullptr, global, local, 0,
                                                  nullptr, &m_event);
    g_functions.clFinish(m_context.GetQueue());
  }

  // Waits for the last command and tells how many milliseconds it took.
  void Finish(const char16_t* timing) {
    if (!m_event) return;
    g_functions.clWaitForEvents(1, &m_event);
    // Both stay 0 when the queue doesn't profile, and 0 is printed then. Such an error isn't added
    // to m_error, so it doesn't end the run.
    uint64_t start = 0, end = 0;
    g_functions.clGetEventProfilingInfo(m_event, opencl::kCommandStart, sizeof start, &start, nullptr);
    g_functions.clGetEventProfilingInfo(m_event, opencl::kCommandEnd, sizeof end, &end, nullptr);
    // Nanoseconds become whole milliseconds, cut off: 2700000 gives 2.
    DebugPrintf(timing, static_cast<int>(static_cast<double>(end - start) * 1e-6));
    g_functions.clReleaseEvent(m_event);
    m_event = nullptr;
  }

 private:
  COpenCLContext& m_context;
  const bool m_isLocked;
  opencl::Buffer* m_buffer = nullptr;
  opencl::Event* m_event = nullptr;
  // The codes are ORed, so a failure stays visible whatever follows, but the number itself no
  // longer names one error.
  int32_t m_error = 0;  // of all calls together
};

}  // namespace

// They belong to their context and keep it.
struct CDemosaik::Kernels {
  explicit Kernels(const OpenCLContextHolder& context) : context(context) {
    opencl::Program* program = context->BuildProgram(0);
    int32_t error = 0;
    // Without a program all entries stay null, and AreReady says no.
    for (int i = 0; program && i < kKernels; ++i)
      all[i] = g_functions.clCreateKernel(program, kNames[i], &error);
  }
  ~Kernels() {
    // The functions come from the library, so they can't be called once it is unloaded.
    for (opencl::Kernel* kernel : all)
      if (kernel && context->IsLibraryLoaded()) g_functions.clReleaseKernel(kernel);
  }
  Kernels(const Kernels&) = delete;
  Kernels& operator=(const Kernels&) = delete;

  bool AreReady() const { return std::find(all.begin(), all.end(), nullptr) == all.end(); }

  const OpenCLContextHolder context;
  std::array<opencl::Kernel*, kKernels> all = {};
};

// Builds when the context has changed and otherwise returns the set it has. The pointer holds
// until a later call replaces the set. A failed build is dropped, so the next call tries again.
// ProcessGPU calls this with the context locked.
const CDemosaik::Kernels* CDemosaik::CreateKernels(const OpenCLContextHolder& context) {
  if (m_kernels && m_kernels->context == context) return m_kernels.get();
  DeltaTimer timer(u"Build Programs & Kernels");
  m_kernels = std::make_shared<const Kernels>(context);
  if (!m_kernels->AreReady()) m_kernels = nullptr;
  return m_kernels.get();
}

// Null and parameters of another type fail the cast and give false.
bool CDemosaik::CanUseGPU(const CFilterParams* params) const {
  auto* own = dynamic_cast<const CDemosaikParams*>(params);
  return own && own->m_nCFAPattern != kCFA6x6;
}

// Returns the source when the picture is done. An empty handle with *fallsBack at 1 leaves the
// work to the processor, and with 0 it means that the caller has stopped it. Without a context the
// flag keeps the value it came with.
CDIBHandle CDemosaik::ProcessGPU(const CDIBHandle& source, const CFilterParams* params, int32_t* fallsBack) {
  DeltaTimer timer(u"CDemosaik_OpenCL::Run");
  const OpenCLContextHolder context = GetOpenCLContext();
  if (!context) return {};
  *fallsBack = 1;
  const CDemosaikParams& own = Own(params);
  if (own.m_nDecimationX > 1 || own.m_nDecimationY > 1 || !PlanBayerPasses(own) || source->IsStriped() ||
      source->GetPixelFormat() != kFormat64 || !context->IsLibraryLoaded())
    return {};
  Session session(*context);
  const Kernels* kernels = session.IsLocked() ? CreateKernels(context) : nullptr;
  if (!kernels) return {};

  const Progress progress = own;
  auto goesOn = [&](int step) {
    if (!progress.ReportShare(step, kSteps, PerCents::kNearest)) *fallsBack = 0;
    return *fallsBack != 0;
  };
  const size_t size = size_t(source->GetStride()) * source->GetHeight();
  session.CreateBuffer(size);
  if (session.HasFailed() || !goesOn(1)) return {};
  session.Write(source->GetBits(), size);

  const ColorBalance balance = ComputeBalanceFactors(own);
  const char16_t* timing = u"Timing Write = %d\n";
  bool isBalanced = false;
  // Finish ends the command of the round before, so timing lags one launch behind and begins with
  // the upload.
  for (int step = 2; const Launch& launch : kLaunches) {
    if (session.HasFailed()) return {};
    session.Finish(timing);
    timing = launch.timing;
    const void* last = &own.m_nCFAPattern;
    if (launch.kernel == kColorBalance) {
      // The first balance launch applies the factors and the second one takes them back. Both
      // arrays are passed with the size of factors, so inverse must be as large.
      last = isBalanced ? balance.inverse.data() : balance.factors.data();
      isBalanced = true;
    }
    session.Run(kernels->all[launch.kernel], source->GetSize(), last,
                launch.kernel == kColorBalance ? sizeof balance.factors : sizeof own.m_nCFAPattern);
    if (!goesOn(step++)) return {};
  }
  // The loop looks for errors at the start of a round, so the last launch is checked here.
  if (session.HasFailed()) return {};
  session.Finish(timing);

  // The samples stay until the result is whole: the processor may have to start from them.
  PixelBlock result(AllocatePixels(size));
  if (!result) return {};
  session.Read(result.get(), size);
  // A stop or an error at this point still leaves the samples as they were, since the copy comes
  // afterwards.
  if (!goesOn(kSteps) || session.HasFailed()) return {};
  session.Finish(u"Timing Read = %d\n");
  std::memcpy(source->GetBits(), result.get(), size);
  *fallsBack = 0;
  return source;
}
