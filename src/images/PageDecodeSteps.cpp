// Pages that fill while the user watches. What a decoder doesn't deliver in steps is decoded whole and handed
// out row by row, so that callers see one behaviour.
#include <algorithm>
#include <new>

#include "images/PageLines.h"
#include "imaging/conversion/ConvertDIB.h"
#include "platform/text/Numbers.h"

namespace {

constexpr int kFailed = -1, kInvalidStep = -2;

// What the lines can be made of. A column takes pixels of whole bytes.
bool IsKnown(const IDP_DecodeStartInfoS& start) {
  // Whoever describes the lines, the decoder or DecodeWholeForSteps, has to pass this before
  // CPageLines is built on the description.
  const int bits = start.bits;
  if (start.width < 1 || start.height < 1) return false;
  if (start.flags & (IDP_COLUMNS_RIGHT | IDP_COLUMNS_LEFT) && bits < 8) return false;
  return bits == 1 || bits == 4 || bits == 8 || bits == 16 || bits == 24 || bits == 32;
}

// Only what is complete counts as such, however close it is.
int Share(int done, int total) {
  // MulDiv rounds to the nearest, so the last rows of a long page could already come out as
  // kDecodeComplete; the clamp holds them one below it. The -1 that MulDiv gives on overflow
  // becomes 0.
  return done >= total ? kDecodeComplete
                       : std::clamp(MulDiv(done, kDecodeComplete, total), 0, kDecodeComplete - 1);
}

}  // namespace

void PageDecodeState::StopDecoder() {
  // The decoder hears of a stop only after a start that succeeded, so a second call does nothing.
  // With the flag cleared, TakeStep reads from the stored image instead.
  if (m_isStepping) m_decoder.CallForImage(IDP_PageDecodeStop, m_image);
  m_isStepping = false;
}

int PageDecodeState::BeginSteps() {
  try {
    // The line buffers are vectors, whose growth may throw; callers get a code like any other
    // failure.
    return StartLines();
  } catch (const std::bad_alloc&) {
    return kFailed;
  } catch (const std::length_error&) {
    return kFailed;
  }
}

int PageDecodeState::StartLines() {
  constexpr DWORD kScalable = 0x10, kGrey = 0x02;
  IDP_ImageInfoS image{};
  IDP_PageInfoS page{};
  if (int code = m_decoder.CallForImage(IDP_GetImageInfo, m_image, &image)) return code;
  if (int code = ReadPageInfo(page)) return code;
  m_pageCount = std::max(image.pageCount, 1);
  // This leaves m_lines empty, which Step takes as a page that is complete at its first call.
  if (page.flags & kScalable) return DecodeWhole();

  IDP_DecodeParamsS params = MakeParams();
  // What is to be developed has to be there as a whole.
  m_isStepping = m_record.developText.empty() &&
                 m_decoder.CallForImage(IDP_PageDecodeStart, m_image, &params, &m_start) == 0;
  // A decoder that started but describes lines of an unknown kind is stopped before it is asked
  // for the whole page.
  if (!m_isStepping || !IsKnown(m_start)) {
    StopDecoder();
    if (int code = DecodeWholeForSteps(params)) return code;
    // Success without a stored image means that there are no rows to hand out, so m_lines stays
    // empty here too.
    if (!m_source) return 0;
  }
  m_resultFlags = m_start.flags >> 8;

  const IImageDecodeRequest& request = m_record.request;
  const SIZE delivered = {m_start.width, m_start.height};
  SIZE size = m_record.targetSize;
  if (size.cx < 1 || size.cy < 1) size = ::GetTargetSize(request, delivered, false);
  if (m_source && KeepsFullSize()) size = delivered;
  // Lines are only ever made fewer or shorter: a target of 2000 x 500 for a delivered 1000 x 800
  // becomes 1000 x 500.
  size = {std::min(size.cx, delivered.cx), std::min(size.cy, delivered.cy)};
  // The division drops the remainder, so this starts at four times the size: 4000 to 1000 gives 4
  // and counts, 3999 to 1000 gives 3 and doesn't. It compares with the size of the page, not with
  // what is delivered.
  const bool isFarSmaller =
      page.width / static_cast<DWORD>(size.cx) > 3 || page.height / static_cast<DWORD>(size.cy) > 3;
  const CPageLines::Plan plan = {request, m_start, size, (page.flags & kGrey) != 0, isFarSmaller};
  m_lines = std::make_unique<CPageLines>(plan);
  return m_lines->Begin(plan, m_page);
}

// Fills m_start as a stepping decoder would have done, so that the rest of StartLines needn't know
// where the rows come from.
int PageDecodeState::DecodeWholeForSteps(const IDP_DecodeParamsS& params) {
  CDIBHandle image;
  if (int code = CallDecoder(params, image)) return code;
  if (!image) return 0;  // a metafile, which is complete
  if (image->Is16BitPerChannel()) image = ConvertDIBToFormat(image, kFormat24);
  if (!image) return kFailed;
  // The result flags are shifted up because StartLines shifts them down again; of 0x0F, 0x0E comes
  // back.
  m_start = {.flags = IDP_ROWS_UP | (m_resultFlags & 0x0E) << 8,
             .width = image->GetWidth(),
             .height = image->GetHeight(),
             .bits = image->GetBitCount(),
             .colorCount = std::min(image->GetNumColors(), 256)};
  if (m_start.colorCount) std::copy_n(image->GetPalette(), m_start.colorCount, m_start.colors);
  m_source = image;
  return IsKnown(m_start) ? 0 : kFailed;
}

int PageDecodeState::NextStoredRow(IDP_DecodeStepS& step) {
  constexpr int kOfAll = 1000;
  const int height = m_start.height;
  // Step stops asking once all lines are there, so this holds only for a call beyond the end.
  if (m_sourceRow >= height) return kInvalidStep;
  // Stored rows count from the bottom. With a height of 100 the first call reads row 0, raises
  // m_sourceRow to 1 and tells the area from 99 to 100.
  step.pixels = m_source->GetRow(m_sourceRow++);
  step.area = {0, height - m_sourceRow, m_start.width, height - m_sourceRow + 1};
  step.done = m_sourceRow;
  step.total = height;
  // Each page counts as 1000: row 50 of 100 on pageIndex 2 gives 500 + 2000, out of 5000 for five
  // pages.
  step.allDone = MulDiv(m_sourceRow, kOfAll, height) + static_cast<int>(m_record.pageIndex) * kOfAll;
  step.allTotal = m_pageCount * kOfAll;
  return 0;
}

// Takes one line from the decoder. A row that told its place sets `placedRow`.
int PageDecodeState::TakeStep(int& placedRow) {
  IDP_DecodeStepS step{};
  int code = m_isStepping ? m_decoder.CallForImage(IDP_PageDecodeStep, m_image, &step) : NextStoredRow(step);
  if (code != 0) return code;

  const RECT& area = step.area;
  const bool isColumn = m_lines->GetPlacement().IsColumns();
  const bool isInside = area.left >= 0 && area.top >= 0 && area.left <= area.right &&
                        area.top <= area.bottom && area.right <= m_start.width &&
                        area.bottom <= m_start.height;
  // An empty area is allowed and needs no pixels; such a step only moves the progress on.
  const bool isEmpty = IsRectEmpty(&area);
  const bool isWhole = isColumn ? area.top == 0 && area.bottom == m_start.height
                                : area.left == 0 && area.right == m_start.width;
  // Everything is checked before progress or image change, so a refused step leaves both as they
  // were.
  if (step.result < 0 || step.total < 1 || !isInside) return kInvalidStep;
  if (!isEmpty && (!step.pixels || !isWhole || !(m_start.flags & 0x1F))) return kInvalidStep;

  m_progress = Share(step.done, step.total);
  m_progressOfAll = step.allTotal < 1 ? m_progress : Share(step.allDone, step.allTotal);
  // This has to be known before the line is passed on, because Take completes the picture with the
  // last one.
  m_hasAllLines = m_progress == kDecodeComplete;
  if (isEmpty) return 0;
  auto* pixels = static_cast<const uint8_t*>(step.pixels);
  if (m_lines->GetPlacement().IsSingleRows())
    placedRow = m_lines->TakeSingle(pixels, area.top);
  else
    m_lines->Take(pixels, m_hasAllLines);
  return 0;
}

// The budget counts lines taken from the source, not lines of the picture. Each of them adds one
// rectangle at most and the end one more, so room for budget + 1 rectangles is enough.
int PageDecodeState::Step(int budget, int* count, RECT* rects) {
  if (count) *count = 0;
  if (budget < 1 || m_isComplete) return 0;
  auto report = [&](const RECT& changed) {
    if (count && rects && !IsRectEmpty(&changed)) rects[(*count)++] = changed;
  };
  if (!m_lines) {
    m_isComplete = true;
    report(GetUpdatedRect());
    return 0;
  }
  // Only a page with a second pass gets here, as any other is complete with its last line. Each
  // call maps one row, whatever the budget.
  if (m_hasAllLines) {
    // The colours are chosen once, while no row is mapped yet; MapNextRow raises the count right
    // after.
    if (m_lines->GetRowsMapped() == 0) m_lines->BeginMapping(m_page);
    m_lines->MapNextRow();
    m_isComplete = m_lines->GetRowsMapped() == m_lines->GetPlacement().GetSize().cy;
    if (m_isComplete) report(GetUpdatedRect());
    return 0;
  }

  const CLinePlacement& placement = m_lines->GetPlacement();
  // When the picture is smaller, several source lines may pass without finishing one, so the
  // change is measured by the lines done before and after.
  const int first = m_lines->GetLinesDone();
  int code = 0;
  for (; budget > 0 && code == 0 && !m_hasAllLines; --budget) {
    int row = -1;
    code = TakeStep(row);
    if (row >= 0) report(placement.GetArea(row, row + 1));
  }
  // Lines that were finished before a step failed are still reported.
  report(placement.GetArea(first, m_lines->GetLinesDone()));
  m_isComplete = m_hasAllLines && !m_lines->HasSecondPass();
  return code;
}

int PageDecodeState::GetProgress(bool ofAllPages) const {
  if (!m_lines) return m_isComplete ? kDecodeComplete : 0;
  if (!m_lines->HasSecondPass()) return ofAllPages ? m_progressOfAll : m_progress;
  // With two passes each makes up half of the progress, and ofAllPages makes no difference. The
  // second starts at the half that the first ended with; when half of the rows are mapped, three
  // quarters are reached.
  if (!m_hasAllLines) return m_progress / 2;
  return (kDecodeComplete + Share(m_lines->GetRowsMapped(), m_lines->GetPlacement().GetSize().cy)) / 2;
}

RECT PageDecodeState::GetUpdatedRect() const {
  if (!m_lines) return m_page.displayImage ? m_page.displayImage->GetRect() : RECT{};
  const CLinePlacement& placement = m_lines->GetPlacement();
  if (m_hasAllLines && m_lines->HasSecondPass())
    return {0, 0, placement.GetSize().cx, m_lines->GetRowsMapped()};
  // Single rows may be anywhere.
  return placement.GetArea(0, placement.IsSingleRows() ? placement.GetLineCount() : m_lines->GetLinesDone());
}
