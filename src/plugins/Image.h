// One image file, block of memory or resource, opened through the host's decoder modules: what its pages are,
// and what is written about them.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "imaging/core/DIBHandle.h"
#include "metadata/MetadataItems.h"
#include "metadata/MetadataList.h"
#include "plugins/ImageSource.h"
#include "plugins/PlugInRecords.h"

class ID_PlugIn;

// Pages count from 0; any negative number stands for the current one. What is answered as a pointer belongs
// to the image. One thread at a time uses it.
class IImage {
 public:
  // Other results are the decoder's own.
  enum Result { kNotPossible = -2, kNoDecoder = -6, kNoSuchPage = -9, kSourceFailed = -200 };

  enum PageFlags : DWORD { kDecoded = 0x001, kOwnsPalette = 0x004, kScalable = 0x010, kGrey = 0x020 };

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
  IImage(const char16_t* name, const BYTE* data, DWORD size);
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
  // Pages that nobody has asked for yet take an open image.
  int ReadPageInfo(int page);
  int CountPages();
  int SetCurrentPage(int page);
  // Closes the image and lets go of the pictures; with `deletePages` it is then as good as new.
  void Reset(bool deletePages);
  void FreePageImages(int page = -1);
  // Makes this the one page of an image in memory, whose full size may be another.
  bool AttachImage(CDIBHandle image, const SIZE* size = nullptr);

  int GetLastResult() const { return m_lastResult; }
  DWORD GetOpenFlags() const { return m_openFlags; }
  bool IsIntelByteOrder() const { return m_isIntelByteOrder; }
  DWORD GetFormatId();
  int GetPageCount();
  bool IsPageCountFinal() const { return m_isPageCountFinal; }
  int GetCurrentPage() const { return m_currentPage; }
  Page* GetPage(int page) const;  // null for one that isn't described yet

  // The size that cropping and turning leave. Pages that are read from now on report it in place of their
  // own.
  void SetDevelopedSize(SIZE size) { m_developedSize = size; }
  void SetApplyDevelopSize(bool apply) { m_appliesDevelopedSize = apply; }
  // What the decoder said of the first page that was read so.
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
  const BYTE* GetRecordBlob(int page);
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
  Page* ReadPage(int& page);
  void ReadMetadataList(Page& page, int index);
  template <class Set>
  Set* GetSet(int page, std::unique_ptr<Set> Page::*set, int kindCount);
  bool HasKind(const GUID& kind);

  std::unique_ptr<ImageSource> m_ownSource;
  ImageSource* m_source = nullptr;
  bool m_isIntelByteOrder = true;
  DWORD m_openFlags = 0;

  ID_PlugIn* m_decoder = nullptr;  // stays after Close: the next Open tries it first
  void* m_image = nullptr;         // the decoder's, while open
  IDP_OpenRequestS m_request{};    // decoders may look at it as long as the image is open
  IDP_ImageInfoS m_info{};
  std::vector<GUID> m_kinds;
  int m_lastResult = 0;

  std::vector<std::unique_ptr<Page>> m_pages;
  int m_currentPage = 0;
  bool m_isPageCountFinal = false;
  SIZE m_developedSize{}, m_decoderSize{};
  bool m_appliesDevelopedSize = true;

  std::u16string m_primaryText, m_secondaryText;
};
