/*
 * Runs a filter on an image and brings the result back in the source's format. Run converts the
 * source if need be, hands it to RunWhole or RunOnThreads, converts the result back and then
 * settles its alpha. RunWhole tries the graphics card first and otherwise goes through
 * ProcessSource, which keeps the source in m_dibSource while Process works. The list in
 * m_vecFormats decides when a conversion is needed and whether a filter can handle alpha by
 * itself. BenchmarkThreads repeats Run under different values of m_nMaxThreads.
 */
#include "filters/framework/ImageFilter.h"

#include <algorithm>
#include <chrono>
#include <cstring>

#include "filters/framework/OpenCLContext.h"
#include "foundation/FeatureTable.h"
#include "foundation/system/DebugOutput.h"
#include "foundation/text/ResourceStrings.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/conversion/GreyRamp.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/processing/AlphaChannel.h"
#include "platform/system/Debug.h"
#include "platform/text/Format.h"

CDIBHandle CImageFilter::Run(const CDIBHandle& source, const CFilterParams* params) {
  CDIBHandle result;
  try {
    auto factory = CDIBFactory::GetInstance();
    // AcceptsParams comes before any use of the parameters: it turns down null, and filters built
    // on TFilter later cast them to their own class without a check.
    if (source.IsNull() || !AcceptsParams(params)) return {};
    if (source->GetWidth() < 1 || source->GetHeight() < 1) return {};

    CDIBHandle working = source;
    bool converted = params->m_bConvertFormat && !IsFormatSupported(source->GetPixelFormat(), params);
    if (converted) {
      working = ConvertToSupportedFormat(source, params);
      if (working.IsNull()) return {};
    }
    if (m_bDirectGreys && working->GetPixelFormat() == kFormatGrey8) working = MakeGreysDirect(working);
    if (working.IsNull()) return {};
    // Alpha needs care of its own when the conversion dropped it or the filter can't handle it. A
    // 32-bit source for a filter that knows 24 bits alone comes back without its alpha, which the
    // switch below then restores.
    bool needsAlpha = IsFeatureEnabled(kFilterAlpha) && source->HasAlpha() &&
                      ((converted && !working->HasAlpha()) || !SupportsAlpha(params));

    result = needsAlpha ? RunWhole(working, params) : RunOnThreads(working, params);
    working.Release();
    // Palettes take the colours of the result, as many as they can name.
    if (converted && result)
      result = ConvertDIBToFormat(result, source->GetPixelFormat(), nullptr, nullptr, nullptr, 256);
    // This waits until the result is back in the source's format, as the filter's format may have
    // no room for alpha.
    if (needsAlpha && result) {
      switch (m_nAlphaMode) {
        case kAlphaCopy: CopyAlphaChannel(source, result); break;
        case kAlphaKeep: break;
        case kAlphaSeparate:
          // No picture is better than one that has lost its transparency.
          if (!ProcessAlphaSeparately(source, result, params) && result->HasAlpha()) return {};
          break;
        case kAlphaOpaque: SetAlphaConstant(result, 1); break;
      }
    }
  } catch (...) {
    DebugPrintException(u"CImageFilter::Run");
    // What has been made by now may be in the filter's format, or lack its alpha.
    return {};
  }
  if (result) result->AddFlags(source->GetFlags());
  return result;
}

// An empty result from the graphics card is final unless fallsBack is set; Process isn't tried
// after a plain failure. The local holder keeps the context alive while ProcessGPU works, even if
// the shared one is released meanwhile.
CDIBHandle CImageFilter::RunWhole(const CDIBHandle& source, const CFilterParams* params) {
  if (OpenCLContextHolder context = GetOpenCLContext();
      context && context->IsEnabled() && CanUseGPU(params)) {
    int32_t fallsBack = 0;
    CDIBHandle result = ProcessGPU(source, params, &fallsBack);
    if (!fallsBack) return result;
  }
  return ProcessSource(source, params);
}

// The holder's destructor lets go of the source on every way out, exceptions included, so that the
// filter doesn't keep the image alive after its run.
CDIBHandle CImageFilter::ProcessSource(const CDIBHandle& source, const CFilterParams* params) {
  struct Holder {
    CImageFilter& filter;
    ~Holder() { filter.ReleaseSource(); }
  } holder{*this};
  m_dibSource = source;
  return Process(source, params);
}

CDIBHandle CImageFilter::MakeOutput(const CDIBHandle& source, const CFilterParams* params,
                                    bool takesPreset) const {
  DIBShape shape = GetOutputShape(source, params);
  if (shape.width < 1 || shape.height < 1) return {};
  CDIBHandle preset = takesPreset ? params->m_dibOutput : CDIBHandle();
  if (!preset) return NewDIB(shape);
  // A preset that doesn't fit gives an empty handle and not a new image, because the rows of a
  // band have to land in the image that the other bands share.
  if (!preset->HasShape(shape) || preset->GetNumColors() < shape.colors) return {};
  // Its indices are to mean what they do in the source. Bands find the colours set.
  size_t size = shape.palette ? sizeof(RGBQUAD) * shape.colors : 0;
  // Comparing first means that bands which run at once only read the palette when it is set
  // already. A table of 256 colours is 1024 bytes.
  if (size > 0 && std::memcmp(preset->GetPalette(), shape.palette, size) != 0)
    std::memcpy(preset->GetPalette(), shape.palette, size);
  return preset;
}

bool CImageFilter::IsFormatSupported(int format, const CFilterParams* /*params*/) const {
  return std::find(m_vecFormats.begin(), m_vecFormats.end(), format) != m_vecFormats.end();
}

SIZE CImageFilter::GetOutputSize(const CDIBHandle& source, const CFilterParams* /*params*/) const {
  return source->GetSize();
}

// Format and palette stay those of the source, so a filter that only changes the size needs to
// override GetOutputSize alone.
DIBShape CImageFilter::GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const {
  DIBShape shape = source->GetShape();
  SIZE size = GetOutputSize(source, params);
  shape.width = size.cx, shape.height = size.cy;
  return shape;
}

bool CImageFilter::SupportsAlpha(const CFilterParams* params) const {
  return IsFormatSupported(kFormat32, params) || IsFormatSupported(kFormat64, params);
}

// Works from m_vecFormats and not from IsFormatSupported, so a filter that overrides the latter
// may have to override this too. Empty when no format in the list will do.
CDIBHandle CImageFilter::ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* /*params*/) {
  int format = ChooseBestPixelFormat(source->GetPixelFormat(), m_vecFormats.data(),
                                     static_cast<int>(m_vecFormats.size()));
  if (format < 0) return {};
  // Not every conversion looks into a table.
  return ConvertDIBToFormat(source->GetPixelFormat() == kFormatGrey8 ? MakeGreysDirect(source) : source,
                            format);
}

// Sends the alpha plane through the same filter with the same parameters. It calls ProcessSource
// and not Run, which would start the alpha handling again, and so it has to convert the plane to
// and from the filter's format itself. True only once the plane has been merged into the result.
bool CImageFilter::ProcessAlphaSeparately(const CDIBHandle& source, const CDIBHandle& result,
                                          const CFilterParams* params) {
  // The plane may be of the colours' size and format, and must not get what was made of them.
  struct CacheBreak {
    // The first call forgets what was cached for the colours, the destructor what was cached for
    // the plane, also when a step fails or throws.
    explicit CacheBreak(CImageFilter& filter) : filter(filter) { filter.EnableCache(false); }
    ~CacheBreak() { filter.EnableCache(false); }
    CImageFilter& filter;
  } cacheBreak(*this);
  CDIBHandle plane = SplitAlphaChannel(source);
  if (plane && !IsFormatSupported(plane->GetPixelFormat(), params))
    plane = ConvertToSupportedFormat(plane, params);
  if (plane) plane = ProcessSource(plane, params);
  if (plane && !plane->IsGrey())
    plane = ConvertDIBToFormat(plane, result->Is16BitPerChannel() ? kFormatGrey16 : kFormatGrey8);
  return plane && MergeAlphaChannel(plane, result);
}

int CImageFilter::GetThreadCountImpl() const {
  int processors = GetOmpMaxThreads();  // one inside another run's strip
  // With 8 processors a limit of 3 gives 3 threads, and a limit of 16 gives 8.
  return m_nMaxThreads == -1 ? processors : std::min(processors, m_nMaxThreads);
}

std::u16string CImageFilter::GetName() const {
  std::u16string name;
  LoadResourceString(name, GetNameID(), g_hResourceModule);
  return name;
}

// With 4 threads it runs under limits of 1, 2 and 3 and then without one, which is the run of all
// 4. The image returned is that of the last run.
CDIBHandle CImageFilter::BenchmarkThreads(const CDIBHandle& source, const CFilterParams* params) {
  CDIBHandle result;
  auto timeRun = [&] {
    auto start = std::chrono::steady_clock::now();
    result = Run(source, params);
    auto time = std::chrono::steady_clock::now() - start;
    return static_cast<int>(std::chrono::duration_cast<std::chrono::milliseconds>(time).count());
  };

  int threads = SupportsThreads() ? GetThreadCount() : 1;
  std::vector<int> times(std::max(threads, 1));  // 0 where a run failed
  for (int k = 1; k < threads; ++k) {
    m_nMaxThreads = k;
    int time = timeRun();
    // The runs that are left out keep a time of 0, and the run without a limit still takes place.
    if (!result) break;
    times[k] = time;
  }
  // Run catches its exceptions, so this line is reached after failures too and no limit of the
  // benchmark outlives it.
  m_nMaxThreads = -1;
  int total = timeRun();
  if (!result) return result;

  std::u16string text;
  auto add = [&text](const char16_t* format, auto... arguments) {
    char16_t piece[256];
    _snwprintf(piece, std::size(piece), format, arguments...);
    text += piece;
  };
  auto addSpeed = [&](int count, int time, const char16_t* end) {
    // A time of 0 shows as 0 and avoids a division by zero; 400 ms against 100 ms shows as 4.00X.
    double faster = time > 0 ? static_cast<float>(times[1]) / static_cast<float>(time) : 0;
    add(u"%d threads %dms %.2fX faster%s", count, time, faster, end);
  };
  // Below two threads the loop above made no run, and times has no entry 1, so the total is the
  // time of the single thread.
  add(u"Filter %s - 1 thread in %dms", GetName().c_str(), threads < 2 ? total : times[1]);
  if (threads < 2) {
    text += u"\n";
  } else {
    text += u", ";
    for (int k = 2; k < threads; ++k) addSpeed(k, times[k], u", ");
    addSpeed(threads, total, u"\n");
  }
  OutputDebugStringW(text.c_str());
  return result;
}
