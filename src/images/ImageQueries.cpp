// What an image and its pages tell of themselves, and pages that are turned.
#include <algorithm>

#include "develop/settings/CommandXmlText.h"
#include "foundation/FeatureTable.h"
#include "foundation/files/Files.h"
#include "images/Image.h"
#include "images/PageImages.h"
#include "images/RawPicture.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/drawing/DIBSectionOps.h"
#include "platform/files/Files.h"
#include "platform/text/CodePages.h"
#include "platform/text/Strings.h"
#include "plugins/PlugInManager.h"

// Answers questions about an image and its pages, mostly from what opening and decoding have
// stored, and changes what is drawn of a page. Page lookups end here: a negative number means the
// current page, and a page that isn't there gives null, which the callers turn into 0, false or
// nothing. Queries that need the description go through DescribedPage, which opens the image first
// if need be; const ones only look at what is there. Calls that need the decoder open a closed
// image for their duration and close it again.
IImage::Page* IImage::GetPage(int index) const {
  // After the cast one comparison covers the range: with page 2 current, -1 looks at slot 2, and
  // with 3 pages a 3 is refused.
  size_t at = static_cast<size_t>(index < 0 ? m_currentPage : index);
  return at < m_pages.size() ? m_pages[at].get() : nullptr;
}

IImage::Page* IImage::DescribedPage(int index) {
  // Has to come before the lookup, since opening is what can fill the list of pages.
  EnsureInfo();
  return GetPage(index);
}

bool IImage::HasPageFlag(int index, DWORD flag) const {
  const Page* page = GetPage(index);
  return page && page->flags & flag;
}

DWORD IImage::GetFormatId() {
  EnsureInfo();
  return m_info.formatId;
}

bool IImage::IsMivoFormat() { return GetFormatId() == kFormatOwn; }

bool IImage::CanStoreDevelopSettings() {
  DWORD id = GetFormatId();
  return id == kFormatOwn || id == kFormatTiff || id == FormatId("PNG\0");
}

DWORD IImage::GetImageFlags() {
  EnsureInfo();
  return m_info.flags;
}

int IImage::GetPageCount() {
  EnsureInfo();
  return m_info.pageCount;
}

bool IImage::IsRawImage() {
  // The decoder is remembered after Close, so the image is opened only if none has been found yet.
  if (!m_decoder && !m_image) {
    m_lastResult = Open();
    Close();
  }
  auto description = m_decoder ? m_decoder->GetDescription() : nullptr;
  if (!description) return false;
  // Lower case on both sides makes the search below independent of how the module writes its name.
  std::u16string name = ToLower(platform::FromCodePage(CP_ACP, description->name));
  return name.find(u"raw plug-in") != name.npos;
}

bool IImage::GetRawRotateInfo(void* first, void* second) {
  // Remembers whether the image was open, so that the call leaves it as it was.
  const bool wasOpen = m_image;
  m_lastResult = wasOpen ? 0 : Open();
  if (m_lastResult == 0) m_lastResult = m_decoder->GetRAWRotateInfo(m_image, first, second);
  if (!wasOpen) Close();
  return m_lastResult == 0;
}

// Before a decoder is known the answer is false, as nothing is opened to find one.
bool IImage::CanDecodeInSteps() const { return m_decoder && m_decoder->HasEntry(IDP_PageDecodeStart.name); }

DWORD IImage::GetPageWidth(int index) {
  const Page* page = DescribedPage(index);
  return page ? page->info.width : 0;
}

DWORD IImage::GetPageHeight(int index) {
  const Page* page = DescribedPage(index);
  return page ? page->info.height : 0;
}

DWORD IImage::GetPageBitsPerPixel(int index) {
  const Page* page = DescribedPage(index);
  // `bits` counts for one sample: 16 bits and 3 samples make 48.
  return page ? page->info.bits * page->info.samples : 0;
}

DWORD IImage::GetPageInfoFlags(int index) {
  const Page* page = DescribedPage(index);
  return page ? page->info.flags : 0;
}

bool IImage::IsPageGrey(int index) {
  // HasPageFlag doesn't open anything, so this must run first.
  EnsureInfo();
  return HasPageFlag(index, kGrey);
}

bool IImage::IsPageDeep(int index) {
  const Page* page = DescribedPage(index);
  return page && page->info.bits > 8;
}

DWORD IImage::GetPageDecodedWidth(int index) {
  const Page* page = DescribedPage(index);
  // 0 means that no decoded size is known, and the full width stands in for it.
  return page && page->decodedWidth ? page->decodedWidth : GetPageWidth(index);
}

DWORD IImage::GetPageDecodedHeight(int index) {
  const Page* page = DescribedPage(index);
  return page && page->decodedHeight ? page->decodedHeight : GetPageHeight(index);
}

DWORD IImage::GetPageDecodedBitCount(int index) {
  const Page* page = DescribedPage(index);
  // Unlike width and height, the depth has no substitute and is 0 as long as no decoded one is
  // known.
  return page ? page->decodedBitCount : 0;
}

namespace {

// True for 90 and 270 degrees. RotatePage exchanges the decoded sides then, but the sizes in
// `info` stay those of the unturned picture.
bool IsOnItsSide(const IImage::Page& page) { return page.rotation % 180 != 0; }

}  // namespace

bool IImage::IsPageDecodedAtFullSize(int index) {
  const Page* page = DescribedPage(index);
  // The decoded sizes fall back on the full ones, so a current page that isn't decoded would pass
  // the comparison below if it weren't turned away here.
  if (!page || !IsPageReady(index)) return false;
  DWORD width = GetPageDecodedWidth(index), height = GetPageDecodedHeight(index);
  // A picture of 4000 x 3000 that was turned by 90 degrees has 3000 x 4000 decoded; exchanged
  // back, it compares as equal.
  if (IsOnItsSide(*page)) std::swap(width, height);
  return width == page->info.width && height == page->info.height;
}

namespace {

double GetScale(DWORD decoded, const IImage::Page& page, DWORD full) {
  // `full` is one of the two sides tested here, so it is never 0 in the division. 1000 of 4000
  // gives 0.25.
  return page.info.width && page.info.height ? static_cast<double>(decoded) / full : 1;
}

}  // namespace

double IImage::GetPageScaleX(int index) {
  const Page* page = DescribedPage(index);
  if (!page) return 1;
  // X means the unturned picture's width. If 4000 x 3000 was decoded at half size and turned by 90
  // degrees, the page has 1500 x 2000, and 2000 / 4000 gives the right 0.5.
  return GetScale(IsOnItsSide(*page) ? GetPageDecodedHeight(index) : GetPageDecodedWidth(index), *page,
                  page->info.width);
}

double IImage::GetPageScaleY(int index) {
  const Page* page = DescribedPage(index);
  if (!page) return 1;
  // The counterpart for the height: in the same case the decoded width counts, and 1500 / 3000
  // gives 0.5.
  return GetScale(IsOnItsSide(*page) ? GetPageDecodedWidth(index) : GetPageDecodedHeight(index), *page,
                  page->info.height);
}

bool IImage::IsPageAutoRotated(int index) {
  const Page* page = DescribedPage(index);
  return page && page->isAutoRotated;
}

bool IImage::IsPageReady(int index) const {
  const Page* page = GetPage(index);
  // Pages are compared by address, so -1 and the current page's number get the same answer. Any
  // other page counts as ready once it is described.
  return page && (page != GetPage(m_currentPage) || page->flags & kDecoded);
}

CDIBHandle IImage::GetPageDisplayImage(int index) const {
  const Page* page = GetPage(index);
  return page ? page->displayImage : CDIBHandle();
}

CDIBHandle IImage::GetPageDeepImage(int index) const {
  const Page* page = GetPage(index);
  return page ? page->deepImage : CDIBHandle();
}

CDIBHandle IImage::GetPageBestImage(int index) const {
  CDIBHandle deep = GetPageDeepImage(index);
  return deep ? deep : GetPageDisplayImage(index);
}

HPALETTE IImage::GetPagePalette(int index) const {
  const Page* page = GetPage(index);
  return page ? page->palette : nullptr;
}

HENHMETAFILE IImage::GetPageMetafile(int index) const {
  const Page* page = GetPage(index);
  return page ? page->metafile : nullptr;
}

HPALETTE IImage::TakePagePalette(int index) {
  if (!HasPageFlag(index, kOwnsPalette)) return nullptr;
  // Only the ownership moves. The page still knows the handle and GetPagePalette keeps answering
  // it, but a second call here gives null.
  GetPage(index)->flags &= ~kOwnsPalette;
  return GetPagePalette(index);
}

HENHMETAFILE IImage::TakePageMetafile(int index) {
  if (!HasPageFlag(index, kOwnsMetafile)) return nullptr;
  // As with the palette, the page goes on using the metafile that now belongs to the caller.
  GetPage(index)->flags &= ~kOwnsMetafile;
  return GetPageMetafile(index);
}

bool IImage::RotatePage(int angle) {
  Page* page = GetPage(m_currentPage);
  if (!page || !page->displayImage) return false;
  // Only the display image is turned; the deep one stays as it was decoded.
  CDIBHandle image = TakeSection(
      RotateDIBSection(page->displayImage->GetBitmapHandle(), page->palette, angle % 360, page->isTopDown));
  // Nothing of the page has changed up to here, so a failure leaves it as it was.
  if (!image) return false;
  page->displayImage = image;
  if (angle % 180 != 0) std::swap(page->decodedWidth, page->decodedHeight);
  // The remainder keeps the sign of a negative angle, and 360 lifts the sum above 0: a page at 0
  // turned by -90 gets 360 - 90 = 270, and another 180 make 90.
  page->rotation = (page->rotation + 360 + angle % 360) % 360;
  return true;
}

int IImage::GetPageRotation() const {
  const Page* page = GetPage(m_currentPage);
  // Without a display image nothing is drawn that could be turned, whatever the page has noted.
  return page && page->displayImage ? page->rotation : 0;
}

bool IImage::MakePageDisplayImage(int index) {
  Page* page = GetPage(index);
  if (!page) return false;
  // An image that exists is kept, along with any turning done to it.
  if (!page->displayImage && page->deepImage) {
    page->displayImage = MakeDisplayImage(ConvertDIBToFormat(page->deepImage, kFormat24));
    // Describes the new image's rows; the flag may still hold the order of an earlier one.
    page->isTopDown = false;
  }
  return !page->displayImage.IsNull();
}

// This refers to the kept picture itself, so a later raw decode can change what the caller sees.
const RAWImageInfo& IImage::GetRawInfo() const { return m_raw->info; }

const char16_t* IImage::GetRawText() const { return m_raw->text.empty() ? nullptr : m_raw->text.c_str(); }

bool IImage::GetRawFactors(float factors[4]) const {
  // Without factors the caller's array isn't touched.
  if (m_hasRawFactors) std::ranges::copy(m_raw->factors, factors);
  return m_hasRawFactors;
}

void IImage::SetDevelopSettings(const char16_t* text, int length) {
  // Old text and size go first, so that settings refused below leave the image with none.
  m_developText.clear();
  m_developedSize = {};
  if (!IsFeatureEnabled(kDevelopSettings) || !text || length < 1) return;
  m_developText.assign(text, static_cast<size_t>(length));
  int width = 0, height = 0;
  CCommandXmlText(m_developText.c_str()).GetCroppedRotatedSize(width, height);
  // Both sides must be positive. Otherwise the size stays 0 x 0 and UsesDevelopSize answers false.
  if (width > 0 && height > 0) m_developedSize = {width, height};
}

void IImage::SetColorProfilePath(const char16_t* text, bool fromDevelop) {
  // Settings are resolved to a file now, a plain path is taken unchecked, and null clears what was
  // set.
  m_colorProfilePath = !text ? u"" : fromDevelop ? FindColorProfileFile(text) : text;
}

const char16_t* IImage::GetColorProfilePath() {
  // Checked at each call, because the file can disappear in between. What the settings name then
  // replaces the remembered path, even if that is nothing.
  if (!FileExists(m_colorProfilePath)) m_colorProfilePath = FindColorProfileFile(m_developText.c_str());
  return m_colorProfilePath.empty() ? nullptr : m_colorProfilePath.c_str();
}

// The path is asked first; if there is one, the image needn't be opened to look for a profile of
// its own.
bool IImage::HasColorProfile() { return GetColorProfilePath() || HasKind(MetadataType::AuxiliaryBlob); }

bool IImage::GetColorProfile(const char16_t* fileName) {
  const bool wasOpen = m_image;
  m_lastResult = wasOpen ? 0 : Open();
  if (m_lastResult == 0) m_lastResult = m_decoder->GetColorProfile(m_image, {.fileName = fileName});
  // This one result is translated into the image's own code; others are passed on as they came.
  if (m_lastResult == kDecoderKind.missing) m_lastResult = kNoProfile;
  if (!wasOpen) Close();
  return m_lastResult == 0;
}

namespace {

const char16_t* GetName(const ImageSource* source) { return source ? source->GetName() : nullptr; }

}  // namespace

bool IImageNameEquals(const IImage& a, const IImage& b) {
  const char16_t *first = GetName(a.m_source), *second = GetName(b.m_source);
  // Two images without names are not equal, not even an image and itself.
  return first && second && _wcsicmp(first, second) == 0;
}

bool IImageNameLess(const IImage& a, const IImage& b) {
  const char16_t *first = GetName(a.m_source), *second = GetName(b.m_source);
  // A missing name comes before every name, and two missing ones are not less than each other,
  // which keeps the order strict enough for sorting.
  return second && (!first || _wcsicmp(first, second) < 0);
}
