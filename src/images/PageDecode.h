// How pages become images: what callers ask for, and the state of one page on its way.
#pragma once

#include <memory>

#include "images/RawPicture.h"
#include "imaging/core/DIBHandle.h"
#include "plugins/DecoderPlugIn.h"
#include "plugins/PlugInRecords.h"

class CPageLines;

inline constexpr int kDecodeComplete = 10000;  // how far a decode has come when it is done

struct IImageDecodeRequest {
  DWORD maxWidth = 0, maxHeight = 0;  // the result fits inside; 0 is no limit
  int bitCount = 24;                  // images with more are reduced: to 8 bits, or to 16
  int colorMethod = 1;                // a ReduceColorsMethod
  double gamma = 1;
  bool topDown = false;        // how the display image lies in memory; 32-bit and deep ones never do
  bool fastScaling = false;    // picks pixels
  bool forcePalette = false;   // colours of our own for 8 bits, whatever the picture has
  bool allPages = false;       // from the first one on
  bool renderMetafile = true;  // into a bitmap
  bool supersampleMetafile = true;
  bool keepAlpha = false;
  int maxPixels = 0;   // of pages that can be drawn at any size
  int decodeKind = 1;  // the decoder's
  // Off, for the kinds 0 and 3: what the decoder delivers is fitted into the limits anew.
  bool keepTargetSize = true;
  bool deep = false;              // 16 bits a channel, where the picture has them
  bool extraDecoderFlag = false;  // the decoder's
  bool rawInfoWanted = false;  // pictures stay as the decoder delivers them, and the image keeps what it told
  bool fullSizeRaw = false;    // raw pictures aren't made smaller
  FilterProgressCallback progressCallback = nullptr;
  void* progressContext = nullptr;
};

struct PageDecodeRecord {
  IImageDecodeRequest request;
  DWORD pageIndex = 0;
  SIZE targetSize = {0, 0};  // of the result; 0 for pages that don't tell their size
  bool isRawDecoder = false;
  std::u16string developText;  // settings for the page; without any it stays as it is
  // To decode at, so that the developed page fits the target; 0 for the target size.
  SIZE developSize = {0, 0};
};

struct DeletePalette {
  using pointer = HPALETTE;
  void operator()(HPALETTE palette) const;
};
struct DeleteMetafile {
  using pointer = HENHMETAFILE;
  void operator()(HENHMETAFILE metafile) const { DeleteEnhMetaFile(metafile); }
};

// What a page gets.
struct DecodedPage {
  CDIBHandle displayImage, deepImage;
  std::unique_ptr<void, DeletePalette> palette;
  std::unique_ptr<void, DeleteMetafile> metafile;
  bool isTopDown = false;
};

// One page, from the decoder to its images. Each page takes a new state.
class PageDecodeState {
 public:
  // Both outlive the state.
  PageDecodeState(ID_PlugIn& decoder, void* image, const PageDecodeRecord& record);
  ~PageDecodeState();

  // These answer 0 or what went wrong.
  int DecodeWhole();
  int BeginSteps();
  // Takes so many lines from the decoder. `count` and `rects`, which hold one for each line, tell what has
  // changed of the picture; both may be null.
  int Step(int budget, int* count, RECT* rects);

  bool IsComplete() const { return m_isComplete; }
  // 0 to kDecodeComplete: of the page, or of all the file's pages where the decoder tells that.
  int GetProgress(bool ofAllPages) const;
  RECT GetUpdatedRect() const;
  SIZE GetTargetSize() const { return m_record.targetSize; }

  // What has been decoded so far. It may be taken away.
  DecodedPage& GetPage() { return m_page; }
  DWORD GetResultFlags() const { return m_resultFlags; }  // as IDP_DecodeResultS has them
  const RawPicture& GetRawPicture() const { return m_raw; }
  bool IsAutoRotated() const { return m_decoder.IsAutoRotated(m_image) == 0; }

 private:
  int ReadPageInfo(IDP_PageInfoS& info) const;
  IDP_DecodeParamsS MakeParams() const;
  // What the decoder makes of the whole page: an image, which is developed then, a metafile or both.
  int CallDecoder(IDP_DecodeParamsS params, CDIBHandle& image);
  bool HasSettings() const;
  CDIBHandle Develop(const CDIBHandle& image) const;
  bool KeepsFullSize() const { return m_record.request.fullSizeRaw && m_raw.info.halfSizeLevel == 0; }
  int MakeWhole();
  CDIBHandle Shrink(const CDIBHandle& image, SIZE pageSize) const;
  CDIBHandle ReduceColors(const CDIBHandle& image) const;

  ID_PlugIn& m_decoder;
  void* const m_image;
  const PageDecodeRecord m_record;
  DecodedPage m_page;
  DWORD m_resultFlags = 0;
  RawPicture m_raw;

  // Pages that come in steps. Without lines the page was made when the steps began.
  int StartLines();
  int DecodeWholeForSteps(const IDP_DecodeParamsS& params);
  int NextStoredRow(IDP_DecodeStepS& step);
  int TakeStep(int& placedRow);
  void StopDecoder();

  IDP_DecodeStartInfoS m_start{};
  bool m_isStepping = false;  // the decoder delivers the steps
  CDIBHandle m_source;        // else they come from here
  int m_sourceRow = 0, m_pageCount = 1;
  std::unique_ptr<CPageLines> m_lines;
  bool m_hasAllLines = false, m_isComplete = false;
  int m_progress = 0, m_progressOfAll = 0;
};

// The size for a page of this size, by the request's box or number of pixels.
SIZE GetTargetSize(const IImageDecodeRequest& request, SIZE page, bool isScalable);
