// The base of all filters, and the one way to run them: CImageFilter::Run.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "filters/framework/FilterParams.h"
#include "imaging/core/DIB.h"

// What becomes of the source's alpha channel when the filter doesn't handle it.
enum FilterAlphaMode : int {
  kAlphaCopy = 0,      // the result takes it over
  kAlphaKeep = 1,      // the result's alpha stays as the filter left it
  kAlphaSeparate = 2,  // filtered by itself, as a grey image
  kAlphaOpaque = 3,
};

namespace platform {
template <class T>
class ComPtr;
}
struct ID2D1Bitmap1;
struct ID2D1Effect;
class CDirect2DContextWrapper;

class CAngledLines;
class CCloudParams;
class CDauberParams;
class CGlowingEdgesParams;
class COldParams;
class CPixelateParams;
class CRadialBlurParams;
class CRadialWavesParams;
class CRippleParams;
class CZoomBlurParams;
struct ConvolutionKernel;
struct FilterStripJob;

class CImageFilter {
 public:
  CImageFilter();
  virtual ~CImageFilter();

  // Brings the source into a format that the filter knows, filters it and brings the result back; empty when
  // it fails, the parameters are another filter's, or the callback stops it. One object serves one run at a
  // time.
  CDIBHandle Run(const CDIBHandle& source, const CFilterParams* params);

  // Draws the image through an effect of the graphics device: with 32 bits, empty when it fails. The function
  // gets the drawing context and the image as a bitmap, and answers the effect with everything set.
  using D2DEffectMaker = std::function<platform::ComPtr<ID2D1Effect>(
      const std::shared_ptr<CDirect2DContextWrapper>& wrapper, const platform::ComPtr<ID2D1Bitmap1>& source)>;
  static CDIBHandle ApplyD2DEffectToDIB(const CDIBHandle& source, const D2DEffectMaker& makeEffect);

  // Runs with one thread, two and so on, and writes the times to the debugger.
  CDIBHandle BenchmarkThreads(const CDIBHandle& source, const CFilterParams* params);

  // A worker's part of a run: a new filter of the job's number makes the result. Always 0.
  static DWORD StripThreadProc(FilterStripJob* job);
  // What workers report to: 0 once their run has failed. The context is the run's std::atomic<int32_t>.
  static int32_t ContinueFlagCallback(void* context, int32_t done, int32_t total);

  std::u16string GetName() const;  // as users read it; empty without a text

  // What a filter needs of its source besides the pixels: made on the first request and kept until another
  // one comes, or the filter goes. A source of the same size and format counts as the same, whatever it
  // shows. Null or empty when it fails or is stopped.

  // Hue, saturation and lightness of each pixel, rows in memory order; for 24, 32 and 64 bits.
  const float* GetHSLPlane(const Progress& progress = {});
  // The source after another filter: blurred (any other image as well), in other colours, as its slopes,
  // drawn with crayons, and as the greys of a convolution, whose kernel is known by its number.
  CDIBHandle GetBlurred(float radius, bool integerRadius, const Progress& progress = {},
                        const CDIBHandle& other = {});
  CDIBHandle GetHSLAdjusted(int hue, int saturation, int lightness, const Progress& progress = {});
  CDIBHandle GetSobel(const Progress& progress = {});
  CDIBHandle GetCrayonDrawing(const Progress& progress = {});
  CDIBHandle GetConvolved(const ConvolutionKernel& kernel, const Progress& progress = {});
  // With its tones pressed into the middle of the range.
  CDIBHandle GetCurves(const Progress& progress = {});
  // With settings of its own, whose callback is asked.
  CDIBHandle GetRadialBlur(const CRadialBlurParams& params);
  CDIBHandle GetZoomBlur(const CZoomBlurParams& params);
  CDIBHandle GetRadialWaves(const CRadialWavesParams& params);
  CDIBHandle GetRipple(const CRippleParams& params);
  CDIBHandle GetClouds(const CCloudParams& params);
  CDIBHandle GetDauber(const CDauberParams& params);
  CDIBHandle GetPixelate(const CPixelateParams& params);
  CDIBHandle GetOld(const COldParams& params);
  CDIBHandle GetGlowingEdges(const CGlowingEdgesParams& params);
  const CAngledLines* GetAngledLines(int angle);
  // The distances from 0, 0 to the points of a row; there are as many as the diagonal has pixels, and so many
  // rows. Of the current source unless another one is given.
  const float* GetDistanceRow(int row, const Progress& progress = {}, const CDIBHandle& other = {});

  // With false all that is forgotten. Filters that tidy up after a run leave it while caching is on.
  virtual void EnableCache(bool enable);
  void ClearCaches();

  virtual bool IsFormatSupported(int format, const CFilterParams* params) const;
  virtual int GetFilterID() const { return 0; }            // by which a worker thread builds the filter anew
  virtual bool SupportsThreads() const { return false; }   // whether it may
  virtual bool SupportsRowRange() const { return false; }  // whether Process honours the band of rows
  virtual SIZE GetOutputSize(const CDIBHandle& source, const CFilterParams* params) const;
  // What the result is to be: the source's kind of image, in the size of GetOutputSize.
  virtual DIBShape GetOutputShape(const CDIBHandle& source, const CFilterParams* params) const;
  virtual int GetNameID() const { return 8134; }
  virtual bool SupportsAlpha(const CFilterParams* params) const;
  // The rows above and below a strip that its own rows depend on.
  virtual int GetStripOverlap(int /*height*/, const CFilterParams* /*params*/) const { return 0; }
  virtual int GetThreadCount() const { return GetThreadCountImpl(); }
  virtual CDIBHandle ConvertToSupportedFormat(const CDIBHandle& source, const CFilterParams* params);
  // Filters the source's alpha channel as a grey image and writes it into the result.
  virtual bool ProcessAlphaSeparately(const CDIBHandle& source, const CDIBHandle& result,
                                      const CFilterParams* params);
  virtual void ReleaseSource() { m_dibSource.Release(); }
  virtual bool AcceptsParams(const CFilterParams* params) const { return params != nullptr; }

 protected:
  // The filter's work. Only the runner calls it, and holds the source in m_dibSource meanwhile.
  virtual CDIBHandle Process(const CDIBHandle& source, const CFilterParams* params) = 0;

  // The same on a graphics card, for filters that can; asked only where a graphics context is switched on.
  // Sets the flag when Process is to do it after all.
  virtual bool CanUseGPU(const CFilterParams* /*params*/) const { return false; }
  virtual CDIBHandle ProcessGPU(const CDIBHandle& /*source*/, const CFilterParams* /*params*/,
                                int32_t* /*fallsBack*/) {
    return {};
  }

  // An image of the shape that the result is to have; the preset one where the filter takes it. Empty when
  // that doesn't fit.
  CDIBHandle MakeOutput(const CDIBHandle& source, const CFilterParams* params, bool takesPreset) const;

  int GetThreadCountImpl() const;  // the processors, at most m_nMaxThreads

  std::vector<int> m_vecFormats = {kFormat24};
  FilterAlphaMode m_nAlphaMode = kAlphaCopy;
  int m_nMaxThreads = -1;       // -1: no limit
  bool m_bDirectGreys = false;  // 8-bit greys are to come as their values, whatever their table
  CDIBHandle m_dibSource;       // what is being filtered
  bool m_bCacheEnabled = false;

 private:
  struct Caches;  // in FilterCaches.cpp
  using ParamsOfStrips = std::vector<std::unique_ptr<CFilterParams>>;

  Caches& GetCaches();
  CDIBHandle ProcessSource(const CDIBHandle& source, const CFilterParams* params);
  // All of it in one piece, on the graphics card or on the processor.
  CDIBHandle RunWhole(const CDIBHandle& source, const CFilterParams* params);

  // In StripRunner.cpp. Strips are images of their own, which are joined; bands are rows of one output.
  CDIBHandle RunOnThreads(const CDIBHandle& source, const CFilterParams* params);
  CDIBHandle RunStrips(const CDIBHandle& source, const CFilterParams* params, int threads, int overlap);
  CDIBHandle RunBands(const CDIBHandle& source, const CFilterParams* params, int threads);
  bool RunJobs(std::vector<FilterStripJob>& jobs, const ParamsOfStrips& params);

  std::unique_ptr<Caches> m_caches;  // most filters need none
};
