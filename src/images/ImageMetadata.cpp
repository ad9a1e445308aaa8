// What is written about the pages of an image.
#include <algorithm>
#include <cstring>

#include "images/Image.h"
#include "metadata/MetadataLookup.h"
#include "metadata/MetadataSets.h"
#include "metadata/xmp/XmpReader.h"
#include "platform/files/Files.h"
#include "platform/text/CodePages.h"
#include "plugins/MetadataWriteSupport.h"
#include "plugins/PlugInManager.h"

namespace {

// Reads what a page carries besides its pixels and turns it into sets, texts and blobs. ReadPage
// describes the page, GetMetadataList has the decoder read its list once and keeps it with the
// page, and the getters pick items out of that list. Sets are made at the first request and stay
// with the page, while converted texts stay with the image. Lists that are handed out carry a
// reference for the receiver, which FindKind wraps so that it is given back.
void ReleaseList(MD_MetadataList* list) { list->Release(); }
using CMetadataListRef = std::unique_ptr<MD_MetadataList, void (*)(MD_MetadataList*)>;

// A list of one item at most. The page's own list holds the item beyond it.
CMetadataListRef FindKind(IImage& image, int page, const GUID& kind) {
  return {image.GetMetadataList(page, 1, &kind), ReleaseList};
}

}  // namespace

// Describes the page when nobody has done so, which leaves the image open.
IImage::Page* IImage::ReadPage(int& index) {
  // The number goes back to the caller: with page 2 current, -1 becomes 2, and the decoder, which
  // takes an unsigned index, gets the real one.
  if (index < 0) index = m_currentPage;
  if (!GetPage(index)) {
    m_lastResult = Open();
    ReadPageInfo(index);
  }
  return GetPage(index);
}

void IImage::ReadMetadataList(Page& page, int index) {
  const bool wasOpen = m_image;
  m_lastResult = wasOpen ? 0 : Open();
  MD_MetadataList* list;
  if (m_lastResult == 0) {
    // The items' code must outlive them. Page declares decoderCode before metadataList, so the
    // list is destroyed first and the module is let go after it.
    page.decoderCode = m_decoder->KeepLoaded();
    list = m_decoder->ReadMetadataList(m_image, static_cast<DWORD>(index), &m_lastResult);
  } else {
    list = new CMetadataList;
  }
  // A page starts with a null deleter, so list and deleter have to be set together.
  page.metadataList = {list, ReleaseList};
  // Only an image that was opened here is closed; one that was open may be in use by the caller.
  if (!wasOpen) Close();
}

MD_MetadataList* IImage::GetMetadataList(int index, int count, const GUID* kinds) {
  Page* page = ReadPage(index);
  if (!page) return nullptr;
  // A decoder that fails leaves an empty list and isn't asked again.
  if (!page->metadataList) ReadMetadataList(*page, index);
  MD_MetadataList* all = page->metadataList.get();
  // Either way the caller gets a reference to release: one more on the page's list, or the only
  // one on a new list.
  if (!kinds || count == 0) {
    all->AddRef();
    return all;
  }
  auto* picked = new CMetadataList;
  for (int i = 0; i < count; ++i) {
    MD_MetadataItem* item = FindMetadataItem(all, kinds[i]);
    // A kind that the page lacks is skipped, so the new list can be shorter than `count`, even
    // empty.
    if (!item) continue;
    picked->Add(item);
    // The search gave a reference of its own, which goes back once the item has been added.
    item->Release();
  }
  return picked;
}

// Works only on a page that is described already; it neither opens the image nor reads anything.
void IImage::AttachPageMetadata(int index, MD_MetadataList* list) {
  Page* page = GetPage(index);
  if (!page) return;
  const bool isReadOnly = IsMetadataReadOnlyFormat(m_source ? m_source->GetName() : nullptr);
  ExifMetadata* exif;
  IptcMetadata* iptc;
  QelMetadata* qel;
  ExtractMetadataFromList(list, isReadOnly, &exif, &iptc, &qel, 1, 0);
  auto attach = [](auto& own, auto* made) {
    // Takes the new set in any case, so that one the page has no room for is deleted here. A set
    // that the page already has stays, and with it the pointers that callers got.
    std::remove_reference_t<decltype(own)> owner(made);
    if (!own) own = std::move(owner);
  };
  attach(page->exif, exif);
  attach(page->iptc, iptc);
  attach(page->qel, qel);
}

// The pointer to member selects the set to answer. One pass may fill the other sets too, and those
// calls then find theirs ready.
template <class Set>
Set* IImage::GetSet(int index, std::unique_ptr<Set> Page::*set, int kindCount) {
  // The order counts, because callers take the first so many: 5 leaves out the last kind, 6
  // includes it.
  static constexpr GUID kKinds[] = {
      MetadataType::Exif,      MetadataType::Iptc,           MetadataType::Qel,
      MetadataType::XmpPacket, MetadataType::IptcPrecedence, MetadataType::Reserved};
  Page* page = ReadPage(index);
  if (!page) return nullptr;
  if (!(page->*set)) {
    CMetadataListRef list(GetMetadataList(index, kindCount, kKinds), ReleaseList);
    if (list) AttachPageMetadata(index, list.get());
  }
  return (page->*set).get();
}

ExifMetadata* IImage::GetExifMetadata(int page) { return GetSet(page, &Page::exif, 5); }
IptcMetadata* IImage::GetIptcMetadata(int page) { return GetSet(page, &Page::iptc, 5); }
QelMetadata* IImage::GetQelMetadata(int page) { return GetSet(page, &Page::qel, 6); }

MediaMetadata* IImage::GetMediaMetadata(int index) {
  Page* page = ReadPage(index);
  if (!page) return nullptr;
  if (!page->media) {
    // The picked list is released before the next line runs; the chain lasts because the page's
    // own list still holds the item.
    if (auto* chain = GetMediaFromMetadataList(FindKind(*this, index, MetadataType::Media).get()))
      page->media = std::make_unique<MediaMetadata>(chain);
  }
  return page->media.get();
}

std::unique_ptr<ExifMetadata> IImage::CopyExifMetadata(int page) {
  ExifMetadata* exif = GetExifMetadata(page);
  return std::unique_ptr<ExifMetadata>(exif ? exif->Clone() : nullptr);
}

void IImage::ReleasePageMetadataList(int index) {
  // A missing list means not read yet, so the next request asks the decoder again. Sets made from
  // the old list remain.
  if (Page* page = GetPage(index)) page->metadataList.reset();
}

namespace {

// Texts come with their zero or without it.
const char16_t* KeepText(std::u16string& text, const char* bytes, uint32_t size) {
  // The text kept from an earlier call isn't touched here.
  if (!bytes) return nullptr;
  // The size bounds the search for the zero: "abc" with a zero in 10 bytes gives 3 characters, 4
  // bytes without a zero give 4.
  text = platform::FromCodePage(CP_ACP, {bytes, strnlen(bytes, size)});
  return text.c_str();
}

}  // namespace

const char16_t* IImage::GetPrimaryText(int page) {
  uint32_t size = 0;
  auto list = FindKind(*this, page, MetadataType::PrimaryText);
  const char* text = GetPrimaryTextFromMetadataList(list.get(), &size);
  // The answer points into the image's string, not into the item, so the list may go when this
  // returns.
  return KeepText(m_primaryText, text, size);
}

const char16_t* IImage::GetSecondaryText(int page) {
  uint32_t size = 0;
  auto list = FindKind(*this, page, MetadataType::SecondaryText);
  const char* text = GetSecondaryTextFromMetadataList(list.get(), &size);
  // This text has a string of its own, so asking for it leaves the primary text valid.
  return KeepText(m_secondaryText, text, size);
}

const uint8_t* IImage::GetRecordBlob(int page) {
  // Nothing is copied: the bytes are those of the item in the page's list and end with it.
  return GetRecordBlobFromMetadataList(FindKind(*this, page, MetadataType::Record).get(), nullptr);
}

bool IImage::SaveEmbeddedFile(const char16_t* path) {
  uint32_t size = 0;
  auto list = FindKind(*this, -1, MetadataType::EmbeddedFile);
  const uint8_t* data = GetEmbeddedFileFromMetadataList(list.get(), &size);
  // Set after the search, which may have stored a result of its own, so that each early return
  // below reports a failure.
  m_lastResult = -1;
  if (!data || !size) return false;
  // An existing file is replaced, but only now that there is something to write.
  HANDLE file = CreateFileW(path, GENERIC_WRITE, 0, nullptr, CREATE_ALWAYS, 0, nullptr);
  if (file == INVALID_HANDLE_VALUE) return false;
  DWORD written = 0;
  // A short write counts as failed: 60 of 100 bytes leave the result at -1.
  if (WriteFile(file, data, size, &written, nullptr) && written == size) m_lastResult = 0;
  CloseHandle(file);
  return m_lastResult == 0;
}

bool IImage::ImageHasKind(const GUID& kind) const {
  return std::ranges::find(m_kinds, kind) != m_kinds.end();
}

bool IImage::PageHasKind(const GUID& kind) const {
  const Page* page = GetPage(m_currentPage);
  return page && std::ranges::find(page->kinds, kind) != page->kinds.end();
}

bool IImage::HasKind(const GUID& kind) {
  // With one page the image's kinds speak for it, otherwise those of the current page. Counting
  // opens the image if that hasn't happened yet.
  return GetPageCount() == 1 ? ImageHasKind(kind) : PageHasKind(kind);
}
