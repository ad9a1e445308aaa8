/*
 * Moves pictures between memory and the graphics device and keeps bitmaps for reuse. An upload
 * premultiplies where asked, converts to a format that bitmaps have, then fills a free bitmap of
 * the pool or a new one; the way back copies into a readable bitmap and takes the premultiplying
 * out again. A pooled bitmap is handed out, given back through DeleteD2DBitmap and becomes free at
 * the next Flush or EndDraw, since queued drawing may still need it. m_lock guards the pool, its
 * records and the count of drawings.
 */
#include "d2d/Direct2DContextWrapper.h"

#include <cstring>
#include <utility>

#include "d2d/Direct2DUtils.h"
#include "foundation/system/DebugOutput.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/core/DIBMasks.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/processing/AlphaChannel.h"
#include "imaging/processing/AlphaRows.h"

namespace {

constexpr char kFile[] = "Direct2DContextWrapper";

// Read in both directions, so each pixel format and each DXGI format may stand here only once.
constexpr struct {
  int pixelFormat;
  DXGI_FORMAT format;
} kFormats[] = {{kFormat32, DXGI_FORMAT_B8G8R8A8_UNORM},
                {kFormat64, DXGI_FORMAT_R16G16B16A16_UNORM},
                {kFormatGrey8, DXGI_FORMAT_A8_UNORM}};

int GetPixelFormatForDXGI(DXGI_FORMAT format) {
  for (auto& row : kFormats)
    if (row.format == format) return row.pixelFormat;
  // GetDIBFromD2DBitmap tests the answer as a truth value, so it relies on this one being zero.
  return kFormatNone;
}

bool Has16Bits(const ComPtr<ID2D1DeviceContext>& context) {
  return context->IsBufferPrecisionSupported(D2D1_BUFFER_PRECISION_16BPC_UNORM);
}

// In a format that bitmaps have, in one block; empty when it fails.
CDIBHandle ConvertForUpload(const CDIBHandle& image, bool has16Bits, bool grey16AsA8) {
  CDIBFactoryHandle factory = CDIBFactory::GetInstance();
  if (!factory) return {};
  CDIBFactory::WholeImages whole(factory);
  // The 64-bit format stands last so that a count of 2 leaves it out where the context lacks
  // 16-bit precision.
  constexpr int kUploaded[] = {kFormat32, kFormatGrey8, kFormat64};
  int format = ChooseBestPixelFormat(image->GetPixelFormat(), kUploaded, has16Bits ? 3 : 2);
  // Overrides the choice above; without 16-bit precision that choice stands.
  if (has16Bits && grey16AsA8 && image->GetPixelFormat() == kFormatGrey16) format = kFormatGrey8;
  CDIBHandle converted = ConvertDIBToFormat(image, format);
  if (!converted || !IsPixelFormatD2DCompatible(converted->GetPixelFormat())) return {};
  // CreateBitmap and CopyFromMemory take one pointer and one stride, so the rows must lie in one
  // block.
  return MakeDIBContiguous(converted);
}

// The rows of a bitmap as an image's, with colours as they were before premultiplying.
void CopyRow(const uint8_t* from, CDIB& image, int y) {
  uint8_t* to = image.GetRow(y);
  switch (image.GetBitCount()) {
    case 32: return UnpremultiplyRow(from, to, image.GetWidth());
    case 64:
      return UnpremultiplyRow(reinterpret_cast<const WORD*>(from), reinterpret_cast<WORD*>(to),
                              image.GetWidth());
    // What remains of the table is the 8-bit format: one byte per pixel, so the width is also the
    // count of bytes.
    default: std::memcpy(to, from, static_cast<size_t>(image.GetWidth()));
  }
}

}  // namespace

DXGI_FORMAT GetDXGIFormatForPixelFormat(int format) {
  for (auto& row : kFormats)
    if (row.pixelFormat == format) return row.format;
  return DXGI_FORMAT_UNKNOWN;
}

bool IsPixelFormatD2DCompatible(int format) {
  return GetDXGIFormatForPixelFormat(format) != DXGI_FORMAT_UNKNOWN;
}

bool CDirect2DReusableBitmap::IsFree() const {
  // Release answers the count that is left, and the pair leaves it unchanged. 1 means that only
  // the pool's record holds the bitmap. The mark is needed as well, because a bitmap that was
  // given back may still be in queued drawing.
  bitmap->AddRef();
  return bitmap->Release() == 1 && !inUse;
}

std::shared_ptr<CDirect2DContextWrapper> MakeSharedDirect2DContextWrapper(
    const ComPtr<ID2D1DeviceContext>& context) {
  return std::make_shared<CDirect2DContextWrapper>(context);
}

size_t CDirect2DContextWrapper::SizeHash::operator()(const D2D1_SIZE_U& size) const {
  size_t seed = 0;
  // The seed is mixed in between the sides, so their order counts: 100 x 50 and 50 x 100 as a rule
  // get different hashes.
  for (uint32_t side : {size.width, size.height})
    seed ^= std::hash<uint32_t>()(side) + 0x9e3779b9 + (seed << 6) + (seed >> 2);
  return seed;
}

HRESULT CDirect2DContextWrapper::EndDraw(D2D1_TAG* tag1, D2D1_TAG* tag2) {
  constexpr D2DPlace kHere = {kFile, "CDirect2DContextWrapper::EndDraw"};
  HRESULT result = m_context->EndDraw(tag1, tag2);
  kHere.Succeeded(result);
  // Runs after a failed drawing too. It takes m_lock itself, so it has to come before the guard
  // below.
  ReleaseBitmapsInUse();
  // Views that are zoomed want bitmaps of a new size again and again.
  constexpr uint32_t kKept = 4;  // for so many drawings
  std::lock_guard guard(m_lock);
  ++m_drawing;
  // A bitmap released while the count is 10 stays through the counts 11 to 14 and goes when it
  // reaches 15, as 15 - 10 > 4. One that is still in use stays, however old.
  std::erase_if(m_pool, [&](const auto& row) {
    return row.second->IsFree() && m_drawing - row.second->lastUsed > kKept;
  });
  return result;
}

// Makes bitmaps that were given back free in the middle of a drawing. It neither counts as a
// drawing nor drops old bitmaps.
HRESULT CDirect2DContextWrapper::Flush(D2D1_TAG* tag1, D2D1_TAG* tag2) {
  HRESULT result = m_context->Flush(tag1, tag2);
  ReleaseBitmapsInUse();
  return result;
}

void CDirect2DContextWrapper::ReleaseBitmapsInUse() {
  std::lock_guard guard(m_lock);
  for (auto& [size, record] : m_pool) {
    // Reads and clears the mark in one step; records whose bitmap was not given back stay in use.
    if (!std::exchange(record->isGivenBack, false)) continue;
    record->inUse = false;
    record->lastUsed = m_drawing;
  }
}

void CDirect2DContextWrapper::ClearBitmapPool() {
  std::lock_guard guard(m_lock);
  m_pool.clear();
}

// Pooled bitmaps have to come back through here: simply letting go of one leaves its record in
// use, and it is not handed out again. A bitmap that is not in the pool just loses this reference.
void CDirect2DContextWrapper::DeleteD2DBitmap(ComPtr<ID2D1Bitmap1>& bitmap) {
  {
    std::lock_guard guard(m_lock);
    for (auto& [size, record] : m_pool) {
      if (record->bitmap.Get() != bitmap.Get()) continue;
      record->isGivenBack = true;
      break;
    }
  }
  bitmap.Reset();
}

// The caller holds m_lock until the record is marked as in use; otherwise two threads could get
// the same bitmap. Size, format and options must all match, so a drawing target is not taken for a
// plain upload.
CDirect2DContextWrapper::Record CDirect2DContextWrapper::FindFree(const Wanted& wanted) const {
  auto [first, end] = m_pool.equal_range(wanted.size);
  for (auto row = first; row != end; ++row) {
    const Record& record = row->second;
    if (record->IsFree() && record->bitmap->GetPixelFormat().format == wanted.format &&
        record->bitmap->GetOptions() == wanted.options)
      return record;
  }
  return {};
}

HRESULT CDirect2DContextWrapper::CreateBitmap(const Wanted& wanted, const CDIBHandle& pixels,
                                              ComPtr<ID2D1Bitmap1>& bitmap) {
  D2D1_BITMAP_PROPERTIES1 properties = {
      {wanted.format, D2D1_ALPHA_MODE_PREMULTIPLIED}, 0, 0, wanted.options, nullptr};
  // Without pixels the content is undefined, so whoever draws on such a bitmap clears it first.
  // With pixels they are copied at once.
  return m_context->CreateBitmap(wanted.size, pixels ? pixels->GetBits() : nullptr,
                                 pixels ? static_cast<uint32_t>(pixels->GetStride()) : 0, &properties,
                                 bitmap.Put());
}

void CDirect2DContextWrapper::AddToPool(D2D1_SIZE_U size, const ComPtr<ID2D1Bitmap1>& bitmap) {
  m_pool.emplace(size, std::make_shared<CDirect2DReusableBitmap>(
                           CDirect2DReusableBitmap{.bitmap = bitmap, .inUse = true, .lastUsed = m_drawing}));
}

ComPtr<ID2D1Bitmap1> CDirect2DContextWrapper::HandOut(const Record& free) {
  free->inUse = true;
  free->lastUsed = m_drawing;
  return free->bitmap;
}

// The caller holds m_lock. erase answers the next row, which is why the loop's head does not
// advance.
void CDirect2DContextWrapper::DropFreeBitmaps() {
  for (auto row = m_pool.begin(); row != m_pool.end();) {
    if (!row->second->IsFree()) {
      ++row;
      continue;
    }
    row = m_pool.erase(row);
    DebugPrintf(u"   *** Deleted an unused GPU bitmap ***\n");
  }
}

ComPtr<ID2D1Bitmap1> CDirect2DContextWrapper::GetBlankD2DBitmap(D2D1_SIZE_U size, DXGI_FORMAT format,
                                                                D2D1_BITMAP_OPTIONS options, bool reuse) {
  constexpr D2DPlace kHere = {kFile, "CDirect2DContextWrapper::GetBlankD2DBitmap"};
  if (!m_context) return {};
  // Comes before the wish is put together, so that the search in the pool and a new bitmap use the
  // same lowered format.
  if (format == DXGI_FORMAT_R16G16B16A16_UNORM && !Has16Bits(m_context)) format = DXGI_FORMAT_B8G8R8A8_UNORM;
  const Wanted wanted = {size, format, options};
  std::lock_guard guard(m_lock);
  // A reused bitmap still shows its last picture; nothing here clears it.
  if (Record free = reuse ? FindFree(wanted) : nullptr) return HandOut(free);
  ComPtr<ID2D1Bitmap1> bitmap;
  if (!kHere.Succeeded(CreateBitmap(wanted, {}, bitmap))) return {};
  if (reuse) AddToPool(size, bitmap);
  return bitmap;
}

ComPtr<ID2D1Bitmap1> CDirect2DContextWrapper::GetD2DBitmapFromDIB(const CDIBHandle& image, bool reuse,
                                                                  bool grey16AsA8, bool premultiply) {
  constexpr D2DPlace kHere = {kFile, "CDirect2DContextWrapper::GetD2DBitmapFromDIB"};
  if (!image || !m_context) return {};
  // Opaque pixels are the same before and after premultiplying, so that copy is saved. At alpha
  // 128 a colour of 200 becomes about 100. Bitmaps are declared premultiplied, so with premultiply
  // false the pixels are taken to be so already.
  bool isTranslucent = premultiply && image->HasAlpha() && !IsAlphaOpaque(image);
  CDIBHandle source = isTranslucent ? PremultiplyAlpha(image) : image;
  if (source) source = ConvertForUpload(source, Has16Bits(m_context), grey16AsA8);
  if (!source) return {};

  const Wanted wanted = {
      {static_cast<uint32_t>(source->GetWidth()), static_cast<uint32_t>(source->GetHeight())},
      GetDXGIFormatForPixelFormat(source->GetPixelFormat()),
      D2D1_BITMAP_OPTIONS_NONE};
  // Locked only now, so that the conversions above do not hold up other threads.
  std::lock_guard guard(m_lock);
  if (Record free = reuse ? FindFree(wanted) : nullptr) {
    const D2D1_RECT_U all = {0, 0, wanted.size.width, wanted.size.height};
    // On failure the record has not been marked yet and stays free.
    if (FAILED(free->bitmap->CopyFromMemory(&all, source->GetBits(),
                                            static_cast<uint32_t>(source->GetStride()))))
      return {};
    return HandOut(free);
  }
  ComPtr<ID2D1Bitmap1> bitmap;
  HRESULT result = CreateBitmap(wanted, source, bitmap);
  // Only a lack of memory is worth a second try, and there is just one: free bitmaps of any size
  // are given up for it.
  if (result == E_OUTOFMEMORY) {
    DebugPrintf(
        u"   *** CreateBitmap failed! Not enough VRAM available!  About to try freeing up some memory ***\n");
    DropFreeBitmaps();
    result = CreateBitmap(wanted, source, bitmap);
  }
  if (!kHere.Succeeded(result)) return {};
  if (reuse) AddToPool(wanted.size, bitmap);
  return bitmap;
}

// Does not flush: the caller ends or flushes the drawing first, as the functions that use it do.
CDIBHandle CDirect2DContextWrapper::GetDIBFromD2DBitmap(const ComPtr<ID2D1Bitmap1>& bitmap) {
  if (!bitmap || !m_context) return {};
  const D2D1_SIZE_F size = bitmap->GetSize();
  const SIZE whole = {static_cast<LONG>(size.width), static_cast<LONG>(size.height)};
  int format = GetPixelFormatForDXGI(bitmap->GetPixelFormat().format);
  CDIBHandle image = format ? NewDIB(MakeShape(format, whole)) : CDIBHandle();
  if (!image) return {};

  // Map needs a bitmap that the processor can read, and Direct2D allows that only together with
  // CANNOT_DRAW. The copy needs the same format on both sides.
  const Wanted wanted = {{static_cast<uint32_t>(whole.cx), static_cast<uint32_t>(whole.cy)},
                         bitmap->GetPixelFormat().format,
                         D2D1_BITMAP_OPTIONS_CANNOT_DRAW | D2D1_BITMAP_OPTIONS_CPU_READ};
  ComPtr<ID2D1Bitmap1> readable;
  D2D1_MAPPED_RECT mapped = {};
  const D2D1_POINT_2U corner = {0, 0};
  const D2D1_RECT_U all = {0, 0, wanted.size.width, wanted.size.height};
  if (FAILED(CreateBitmap(wanted, {}, readable)) ||
      FAILED(readable->CopyFromBitmap(&corner, bitmap.Get(), &all)) ||
      FAILED(readable->Map(D2D1_MAP_OPTIONS_READ, &mapped)))
    return {};
  // The pitch may exceed the row's own bytes: 3 pixels of 32 bits take 12, yet with a pitch of 256
  // row 2 starts at 512. The rows don't depend on each other and can run in parallel.
  bool done = ParallelRows(LoopOver(*image), [&](int y, int) {
    CopyRow(mapped.bits + size_t{mapped.pitch} * static_cast<size_t>(y), *image, y);
  });
  // Also reached when a row failed; mapped.bits is no longer valid after it.
  readable->Unmap();
  return done ? image : CDIBHandle();
}

// Goes through memory: read back, turned to grey, sent up again as an A8 bitmap outside the pool.
// A failure on the way leaves the image empty, which the last call answers with an empty bitmap.
ComPtr<ID2D1Bitmap1> GetA8BitmapFromD2DBitmap(const std::shared_ptr<CDirect2DContextWrapper>& wrapper,
                                              const ComPtr<ID2D1Bitmap1>& bitmap) {
  if (!wrapper || !wrapper->GetDeviceContext()) return {};
  wrapper->Flush();
  CDIBHandle image = wrapper->GetDIBFromD2DBitmap(bitmap);
  if (image) image = ConvertDIBToFormat(image, kFormatGrey8);
  return wrapper->GetD2DBitmapFromDIB(image, false, true, true);
}
