// Pages become images: at once, or in steps.
#include <algorithm>

#include "develop/render/ApplyDevelopProcessing.h"
#include "develop/render/DevelopRenderRequest.h"
#include "develop/settings/DevelopDocument.h"
#include "images/Image.h"
#include "images/PageDecode.h"
#include "imaging/core/DIB.h"
#include "platform/system/Time.h"

namespace {

SIZE SizeOf(const IDP_PageInfoS& info) {
  auto side = [](DWORD value) { return static_cast<LONG>(std::min<DWORD>(value, INT32_MAX)); };
  return {side(info.width), side(info.height)};
}

}  // namespace

// Opens the image for a decode, whose pages lose what they had. Nothing stays open that didn't open well.
bool IImage::OpenToDecode(const IImageDecodeRequest& request) {
  if (request.allPages)
    for (auto& page : m_pages) page->FreeImages();
  else
    FreePageImages();
  m_decodeProgress = 0;
  m_decodeTime = 0;
  m_decodeStart = GetTickCount();
  m_decodeKind = request.decodeKind;
  const bool wasOpen = m_image;
  m_lastResult = Open();
  if (m_lastResult >= 0) return true;
  if (!wasOpen) Close();
  return false;
}

// Describes the page and makes a state for it. The request lives as long as the state.
int IImage::BeginPage(int index, const IImageDecodeRequest& request) {
  if (int code = ReadPageInfo(index); code < 0) return code;
  const Page& page = *GetPage(index);
  PageDecodeRecord record = {.request = request,
                             .pageIndex = static_cast<DWORD>(index),
                             .targetSize = GetTargetSize(request, SizeOf(page.info), page.flags & kScalable),
                             .isRawDecoder = IsRawImage()};
  if (!request.rawInfoWanted) {
    record.developText = m_developText;
    record.developSize = FitDevelopedPage(record.targetSize);
  }
  m_decode = std::make_unique<PageDecodeState>(*m_decoder, m_image, record);
  return 0;
}

// The size to decode at, so that what cropping and turning leave fits the target; 0 when they don't matter.
SIZE IImage::FitDevelopedPage(SIZE target) const {
  if (m_developText.empty() || m_decoderSize.cx < 1 || m_decoderSize.cy < 1) return {};
  CDevelopParams params(0);
  ReadDevelopSettingsAllGroups(m_developText, params);
  if (!params.Crop.Active && !params.Rotation.Active) return {};
  return FitDevelopOutputSize(target, m_decoderSize, params, {});
}

// Keeps what the request asks for of a raw picture. Steps tell less.
void IImage::KeepRawPicture(const IImageDecodeRequest& request, bool isInSteps) {
  constexpr int kTexts = 5;
  const RawPicture& decoded = m_decode->GetRawPicture();
  m_hasRawInfo = request.rawInfoWanted;
  if (m_hasRawInfo) {
    RAWImageInfo kept = isInSteps ? m_raw->info : decoded.info;
    *m_raw = decoded;
    m_raw->info = std::move(kept);
    m_hasRawFactors = true;
  } else if (request.decodeKind == kTexts && !isInSteps) {
    for (int i : {0, 1, 3, 4}) m_raw->info.values2[i] = decoded.info.values2[i];
    m_raw->info.text1 = decoded.info.text1, m_raw->info.text2 = decoded.info.text2;
    m_raw->info.text3 = decoded.info.text3, m_raw->info.value3 = decoded.info.value3;
    std::ranges::copy(decoded.factors, m_raw->info.factors.begin());
  }
}

// Shows what has been decoded so far. The page owns none of it yet.
void IImage::ShowDecodedPage(Page& page) {
  DecodedPage& decoded = m_decode->GetPage();
  page.displayImage = decoded.displayImage;
  page.deepImage = decoded.deepImage;
  page.isTopDown = decoded.isTopDown;
  page.palette = decoded.palette.get();
  page.metafile = decoded.metafile.get();
  page.rotation = 0;
  page.flags &= ~(kDecoded | kOwnsPalette | kOwnsMetafile);
  if (page.metafile) page.flags |= kScalable;
  static_assert(kResult2 == 0x02 << 5 && kResult4 == 0x04 << 5 && kTurnedQuarter == 0x08 << 5);
  page.flags |= (m_decode->GetResultFlags() & 0x0E) << 5;

  const CDIBHandle& image = page.displayImage ? page.displayImage : page.deepImage;
  const SIZE size = image ? image->GetSize() : m_decode->GetTargetSize();
  page.decodedWidth = static_cast<DWORD>(size.cx);
  page.decodedHeight = static_cast<DWORD>(size.cy);
  page.decodedBitCount = image ? static_cast<DWORD>(image->GetBitCount()) : 24;
}

// Palette and metafile are the page's from now on. That happens once: what is done to the page later counts.
void IImage::PassDecodedPage(Page& page) {
  if (std::exchange(m_isPagePassed, true)) return;
  if (page.displayImage != m_decode->GetPage().displayImage) ShowDecodedPage(page);
  DecodedPage& decoded = m_decode->GetPage();
  if (decoded.palette) page.flags |= kOwnsPalette;
  if (decoded.metafile) page.flags |= kOwnsMetafile;
  page.palette = decoded.palette.release();
  page.metafile = decoded.metafile.release();
  page.isAutoRotated = m_decode->IsAutoRotated();
}

bool IImage::Decode(const IImageDecodeRequest& request) {
  if (m_decode || !OpenToDecode(request)) return false;
  constexpr DWORD kSeveralPages = 0x03;
  const int first = request.allPages ? 0 : m_currentPage;
  for (int index = first;; ++index) {
    const bool isPromised = index < m_info.pageCount;
    m_lastResult = BeginPage(index, request);
    if (m_lastResult < 0) {
      // Behind the last page all is done.
      if (index > first && (m_lastResult == kNoSuchPage || !isPromised)) m_lastResult = 0;
      break;
    }
    m_lastResult = m_decode->DecodeWhole();
    KeepRawPicture(request, false);
    Page& page = *GetPage(index);
    ShowDecodedPage(page);
    m_isPagePassed = false;
    PassDecodedPage(page);
    m_decode.reset();
    if (m_lastResult < 0) break;
    page.flags |= kDecoded;
    if (!request.allPages || !(m_info.flags & kSeveralPages)) break;
  }
  Close();
  m_decodeTime = GetTickCount() - m_decodeStart;
  if (m_lastResult == 0) m_decodeProgress = kDecodeComplete;
  return m_lastResult == 0;
}

bool IImage::DecodeStart(const IImageDecodeRequest& request) {
  if (m_decode) return false;
  if (!OpenToDecode(request)) {
    Close();
    return false;
  }
  m_decodeRequest = std::make_unique<IImageDecodeRequest>(request);
  // What the steps don't know.
  m_decodeRequest->deep = m_decodeRequest->keepAlpha = m_decodeRequest->renderMetafile = false;
  m_decodeRequest->extraDecoderFlag = false;
  m_decodeRequest->keepTargetSize = true;
  m_lastResult = BeginPageDecodeInSteps(m_currentPage);
  if (m_lastResult == 0) return true;
  Close();
  return false;
}

// Without a page that fills there is no decode.
int IImage::BeginPageDecodeInSteps(int index) {
  if (int code = BeginPage(index, *m_decodeRequest); code < 0) return code;
  if (int code = m_decode->BeginSteps()) {
    m_decode.reset();
    return code;
  }
  KeepRawPicture(*m_decodeRequest, true);
  m_currentPage = index;
  m_isPagePassed = false;
  ShowDecodedPage(*GetPage(index));
  return 0;
}

bool IImage::DecodeStep(int budget, int* count, RECT* rects) {
  if (count) *count = 0;
  if (!m_decode) {
    m_lastResult = kNotPossible;
    return false;
  }
  const bool wasComplete = m_decode->IsComplete();
  m_lastResult = m_decode->Step(budget, count, rects);
  Page& page = *GetPage(m_currentPage);
  if (!m_isPagePassed) page.palette = m_decode->GetPage().palette.get();
  if (!m_decode->IsComplete()) {
    m_decodeProgress = std::min(m_decode->GetProgress(m_decodeRequest->allPages), kDecodeComplete - 1);
    return m_lastResult == 0;
  }
  if (wasComplete) return true;
  PassDecodedPage(page);
  page.flags |= kDecoded;
  if (m_decodeRequest->allPages)
    BeginNextPage();
  else
    m_decodeProgress = kDecodeComplete;
  return true;
}

void IImage::BeginNextPage() {
  const int next = m_currentPage + 1;
  const bool isPromised = next < m_info.pageCount;
  const size_t known = m_pages.size();
  m_decode.reset();  // the decoder serves one page at a time
  m_lastResult = BeginPageDecodeInSteps(next);
  if (m_lastResult == 0) return;
  // The count ends with a page that can't be described; one that can't be decoded stays.
  if (static_cast<size_t>(next) >= m_pages.size() && known == m_pages.size()) {
    m_info.pageCount = next;
    if (m_lastResult == kNoSuchPage || !isPromised) m_lastResult = 0;
  }
  if (m_lastResult == 0) m_decodeProgress = kDecodeComplete;
  EndDecode();
}

void IImage::EndDecode() {
  m_decodeTime = GetTickCount() - m_decodeStart;
  Close();
}

int IImage::DecodeStop(bool dropPartial) {
  if (!m_decode) return kNotPossible;
  Page& page = *GetPage(m_currentPage);
  PassDecodedPage(page);
  if (m_decode->IsComplete() || !dropPartial)
    page.flags |= kDecoded;
  else
    page.flags &= ~kDecoded;
  EndDecode();
  return 1;
}

DWORD IImage::GetDecodeTime() const { return m_decode ? 0 : m_decodeTime; }

RECT IImage::GetUpdatedRect() const {
  if (m_decode) return m_decode->GetUpdatedRect();
  const Page* page = GetPage(m_currentPage);
  return page ? RECT{0, 0, static_cast<LONG>(page->decodedWidth), static_cast<LONG>(page->decodedHeight)}
              : RECT{};
}
