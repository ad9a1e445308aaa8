// One image file, block of memory or resource, opened through the host's decoder modules: what its pages are,
// and what is written about them.
#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "images/ImageSource.h"
#include "imaging/core/DIBHandle.h"
#include "metadata/MetadataItems.h"
#include "metadata/MetadataList.h"
#include "plugins/PlugInRecords.h"

class ID_PlugIn;
class PageDecodeState;
struct RAWImageInfo;
struct RawPicture;
struct IImageDecodeRequest;

// Pages count from 0; any negative number stands for the current one. What is answered as a pointer belongs
// to the image. One thread at a time uses it.
class IImage {
 public:
  // Other results are the decoder's own.
  enum Result {
    kNotPossible = -2,
    kNoDecoder = -6,
    kNoSuchPage = -9,
    kNoProfile = -16,
    kSourceFailed = -200
  };

  enum PageFlags : DWORD {
    kDecoded = 0x001,
    kOwnsMetafile = 0x002,
    kOwnsPalette = 0x004,
    kScalable = 0x010,
    kGrey = 0x020,
    // What the decoder said of its result: two marks of its own, and that width and height are exchanged.
    kResult2 = 0x040,
    kResult4 = 0x080,
    kTurnedQuarter = 0x100,
  };

  struct Page {
    Page() = default;
    ~Page();
    Page(const Page&) = delete;

    void FreeImages();

    DWORD flags = 0;
    IDP_PageInfoS info{};
    std::vector<GUID> kinds;  // of the metadata that it carries

    DWORD decodedWidth = 0, decodedHeight = 0, decodedBitCount = 0;
    CDIBHandle deepImage;     // with 16 bits per channel
    CDIBHandle displayImage;  // what is drawn
    HPALETTE palette = nullptr;
    HENHMETAFILE metafile = nullptr;
    bool isTopDown = false;  // the display image's memory begins with the uppermost row
    bool isAutoRotated = false;
    int rotation = 0;  // degrees by which RotatePage turned it

    std::shared_ptr<const void> decoderCode;  // the list's items are objects of the decoder's module
    std::unique_ptr<MD_MetadataList, void (*)(MD_MetadataList*)> metadataList{nullptr, nullptr};
    std::unique_ptr<ExifMetadata> exif;
    std::unique_ptr<IptcMetadata> iptc;
    std::unique_ptr<QelMetadata> qel;
    std::unique_ptr<MediaMetadata> media;
  };

  // None of these looks at the bytes.
  IImage();
  explicit IImage(const char16_t* path, DWORD flags = 0);
  IImage(const char16_t* path, DWORD offset, DWORD size);
  IImage(const char16_t* name, HMODULE module, const char16_t* resource);
  IImage(const char16_t* name, const uint8_t* data, DWORD size);
  IImage(ImageSource* source, bool owns);
  ~IImage();
  IImage(const IImage&) = delete;
  IImage& operator=(const IImage&) = delete;

  // 0, or what went wrong. An image that is open stays so until Close.
  int Open();
  void Close();
  bool CanOpen();
  // Opens the image once, so that format, size and number of pages are known.
  void EnsureInfo();
  // A page that nobody has asked for yet can only be read while the image is open.
  int ReadPageInfo(int page);
  int CountPages();
  int SetCurrentPage(int page);
  // Closes the image and lets go of the pictures; with `deletePages` it is then as good as new.
  void Reset(bool deletePages);
  void FreePageImages(int page = -1);
  // Makes this the one page of an image in memory, whose full size may be another.
  bool AttachImage(CDIBHandle image, const SIZE* size = nullptr);

  // Decodes the current page, or all. An image that is open has to be closed first.
  bool Decode(const IImageDecodeRequest& request);

  // The same while the user watches: the page's display image is there from the start and fills with every
  // step. Of all pages, those from the current one on follow each other.
  bool DecodeStart(const IImageDecodeRequest& request);
  // Takes so many lines from the decoder. `count` and `rects`, which has room for each line, tell what has
  // changed; both may be null. True when the page is complete, or nothing went wrong.
  bool DecodeStep(int budget, int* count = nullptr, RECT* rects = nullptr);
  // Ends the decode, complete or not. With `dropPartial` an incomplete page stays, but doesn't count as
  // decoded.
  int DecodeStop(bool dropPartial);
  bool IsDecoding() const { return m_decode != nullptr; }
  // Any thread may ask for these two. Progress goes from 0 to 10000, which only a complete decode reaches.
  int GetDecodeProgress() const { return m_decodeProgress; }
  bool IsDecodeComplete() const { return m_decodeProgress == 10000; }
  RECT GetUpdatedRect() const;  // how much of the page is filled
  DWORD GetDecodeTime() const;  // of the last decode, in milliseconds
  int GetDecodeKind() const { return m_decodeKind; }

  int GetLastResult() const { return m_lastResult; }
  DWORD GetOpenFlags() const { return m_openFlags; }
  const IDP_OpenRequestS* GetOpenRequest() const { return &m_request; }
  bool IsIntelByteOrder() const { return m_isIntelByteOrder; }
  // A word that belongs to the callers.
  DWORD GetUserValue() const { return m_userValue; }
  void SetUserValue(DWORD value) { m_userValue = value; }

  // These open the image once.
  DWORD GetFormatId();
  bool IsMivoFormat();
  bool CanStoreDevelopSettings();
  DWORD GetImageFlags();
  bool HasImageFlag1() { return GetImageFlags() & 0x01; }
  bool HasImageFlag2() { return GetImageFlags() & 0x02; }
  bool HasImageFlag128() { return GetImageFlags() & 0x80; }
  int GetPageCount();
  bool IsPageCountFinal() const { return m_isPageCountFinal; }
  int GetCurrentPage() const { return m_currentPage; }
  Page* GetPage(int page) const;  // null for one that isn't described yet

  // Whether the decoder is one for the raw pictures of cameras.
  bool IsRawImage();
  bool GetRawRotateInfo(void* first, void* second);
  // What came with a raw picture that was decoded for its sake. False for the factors before there are any.
  bool HasRawInfo() const { return m_hasRawInfo; }
  const RAWImageInfo& GetRawInfo() const;
  const char16_t* GetRawText() const;
  bool GetRawFactors(float factors[4]) const;
  bool CanDecodeInSteps() const;

  // All of them answer 0 or nothing for a page that isn't there. Sizes are those of the whole picture; until
  // a page is decoded, they stand for the decoded ones as well.
  DWORD GetPageWidth(int page);
  DWORD GetPageHeight(int page);
  DWORD GetPageBitsPerPixel(int page);
  DWORD GetPageInfoFlags(int page);
  bool IsPageGrey(int page);
  bool IsPageDeep(int page);  // more than 8 bits for a sample
  DWORD GetPageDecodedWidth(int page);
  DWORD GetPageDecodedHeight(int page);
  DWORD GetPageDecodedBitCount(int page);
  bool IsPageDecodedAtFullSize(int page);
  // Decoded size by full size; 1 where there is none.
  double GetPageScaleX(int page);
  double GetPageScaleY(int page);
  double GetPageScale(int page) { return (GetPageScaleX(page) + GetPageScaleY(page)) / 2; }

  bool HasPageResultFlag2(int page) const { return HasPageFlag(page, kResult2); }
  bool HasPageResultFlag4(int page) const { return HasPageFlag(page, kResult4); }
  bool IsPageTurnedQuarter(int page) const { return HasPageFlag(page, kTurnedQuarter); }
  bool IsPageAutoRotated(int page);
  bool IsPageReady(int page) const;  // only the current page can be still on its way

  CDIBHandle GetPageDisplayImage(int page) const;
  CDIBHandle GetPageDeepImage(int page) const;
  CDIBHandle GetPageBestImage(int page) const;
  HPALETTE GetPagePalette(int page) const;
  HENHMETAFILE GetPageMetafile(int page) const;
  // The caller's from then on; null when the page has none to give away.
  HPALETTE TakePagePalette(int page);
  HENHMETAFILE TakePageMetafile(int page);

  // Turns what is drawn of the current page by 90, 180 or 270 degrees clockwise; -90 means 270.
  bool RotatePage(int angle);
  int GetPageRotation() const;  // of the current page
  // Makes what is drawn of a deep page that lacks it.
  bool MakePageDisplayImage(int page);

  std::u16string GetFormatName() const;
  // The texts are the module's.
  std::u16string GetColorDepthText(HMODULE module) const;
  // What the last result means.
  std::u16string GetErrorText() const;

  // A profile for the colours on the way out: the path of its file, or settings that name one. A file that
  // has gone is forgotten, and then the image's own settings count.
  void SetColorProfilePath(const char16_t* text, bool fromDevelop = false);
  const char16_t* GetColorProfilePath();
  // The file of the profile that settings name, a text or the number of one of the host's; empty without it.
  static std::u16string FindColorProfileFile(const char16_t* textOrNumber);
  bool HasColorProfile();
  // Has the decoder write the picture's own profile into the file.
  bool GetColorProfile(const char16_t* fileName);

  // Settings that pages are developed by, so many characters of a document; null or 0: none. Pages that are
  // read from now on report the size that they leave in place of their own.
  void SetDevelopSettings(const char16_t* text, int length);
  const char16_t* GetDevelopSettings() const {
    return m_developText.empty() ? nullptr : m_developText.c_str();
  }
  void SetApplyDevelopSize(bool apply) { m_appliesDevelopedSize = apply; }
  bool UsesDevelopSize() const {
    return m_appliesDevelopedSize && (m_developedSize.cx || m_developedSize.cy);
  }
  // The first such page's size as the decoder told it.
  SIZE GetDecoderSize() const { return m_decoderSize; }

  // Each is read at the first call; null when the page can't be had.
  ExifMetadata* GetExifMetadata(int page);
  IptcMetadata* GetIptcMetadata(int page);
  QelMetadata* GetQelMetadata(int page);
  MediaMetadata* GetMediaMetadata(int page);
  std::unique_ptr<ExifMetadata> CopyExifMetadata(int page);

  // A reference for the caller: the page's whole list, or a new one with the items of some kinds.
  MD_MetadataList* GetMetadataList(int page, int count, const GUID* kinds);
  // Makes the sets that the page lacks.
  void AttachPageMetadata(int page, MD_MetadataList* list);
  void ReleasePageMetadataList(int page);

  // Valid until the next call; null without such an item.
  const char16_t* GetPrimaryText(int page);
  const char16_t* GetSecondaryText(int page);
  const uint8_t* GetRecordBlob(int page);
  // Writes the file that the current page carries.
  bool SaveEmbeddedFile(const char16_t* path);

  bool HasPrimaryText() { return HasKind(MetadataType::PrimaryText); }
  bool HasExif() { return HasKind(MetadataType::Exif); }
  bool HasIptc() { return HasKind(MetadataType::Iptc); }
  bool HasMedia() { return HasKind(MetadataType::Media); }
  bool HasEmbeddedFile() { return HasKind(MetadataType::EmbeddedFile); }
  bool ImageHasKind(const GUID& kind) const;
  bool PageHasKind(const GUID& kind) const;

 private:
  IImage(std::unique_ptr<ImageSource> own, ImageSource* source);
  Page* DescribedPage(int page);
  bool HasPageFlag(int page, DWORD flag) const;
  Page* ReadPage(int& page);
  void ReadMetadataList(Page& page, int index);
  template <class Set>
  Set* GetSet(int page, std::unique_ptr<Set> Page::*set, int kindCount);
  bool HasKind(const GUID& kind);

  bool OpenToDecode(const IImageDecodeRequest& request);
  int BeginPage(int page, const IImageDecodeRequest& request);
  SIZE FitDevelopedPage(SIZE target) const;
  void KeepRawPicture(const IImageDecodeRequest& request, bool isInSteps);
  int BeginPageDecodeInSteps(int page);
  void BeginNextPage();
  void ShowDecodedPage(Page& page);
  void PassDecodedPage(Page& page);
  void EndDecode();

  std::unique_ptr<ImageSource> m_ownSource;
  ImageSource* m_source = nullptr;
  bool m_isIntelByteOrder = true;
  DWORD m_openFlags = 0, m_userValue = 0;

  ID_PlugIn* m_decoder = nullptr;  // stays after Close: the next Open tries it first
  void* m_image = nullptr;         // the decoder's, while open
  IDP_OpenRequestS m_request{};    // decoders may look at it as long as the image is open
  IDP_ImageInfoS m_info{};
  std::vector<GUID> m_kinds;
  int m_lastResult = 0;

  std::vector<std::unique_ptr<Page>> m_pages;
  int m_currentPage = 0;
  bool m_isPageCountFinal = false;
  std::u16string m_developText;
  SIZE m_developedSize{}, m_decoderSize{};
  bool m_appliesDevelopedSize = true;

  std::unique_ptr<PageDecodeState> m_decode;  // of a page on its way
  std::unique_ptr<IImageDecodeRequest> m_decodeRequest;
  bool m_isPagePassed = false;  // the page owns what the state has made
  DWORD m_decodeStart = 0, m_decodeTime = 0;
  int m_decodeKind = -1;
  std::atomic<int> m_decodeProgress = 0;

  std::unique_ptr<RawPicture> m_raw;
  bool m_hasRawInfo = false, m_hasRawFactors = false;

  std::u16string m_primaryText, m_secondaryText, m_colorProfilePath;

  friend bool IImageNameEquals(const IImage& a, const IImage& b);
  friend bool IImageNameLess(const IImage& a, const IImage& b);
};

// By the names of their sources, in any case of letters. An image without a name equals none and comes first.
bool IImageNameEquals(const IImage& a, const IImage& b);
bool IImageNameLess(const IImage& a, const IImage& b);
