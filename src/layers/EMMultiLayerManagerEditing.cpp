// Adding, removing and rearranging the layers of a stack.
#include <algorithm>

#include "imaging/compositing/Compositor.h"
#include "imaging/conversion/ConvertDIB.h"
#include "imaging/scaling/ResampleDIB.h"
#include "layers/BlankDIB.h"
#include "layers/EMMultiLayerManager.h"
#include "layers/LayerNames.h"

namespace {

// As a rectangle from the upper left corner.
RECT LowerLeftPart(SIZE image, SIZE part) {
  // Images are aligned at their lower left corner while a RECT counts down from the top, so the
  // upper rows are cut off: of 300x200, a part of 100x150 is {0, 50, 100, 200}. A larger part is
  // held to the image.
  return {0, std::max<LONG>(image.cy - part.cy, 0), std::min(image.cx, part.cx), image.cy};
}

}  // namespace

CDIBHandle CEMMultiLayerManager::MatchDocument(const CDIBHandle& image) const {
  // Outside a grey document, or without alpha, the caller's own handle comes back. Otherwise a
  // copy is greyed, so that the caller's pixels stay as they are.
  if (!image || !image->HasAlpha() || !IsGreyDocument()) return image;
  CDIBHandle grey = CDIBFactory::GetInstance()->CopyDIB(image);
  return DesaturateDIB(grey) ? grey : image;
}

// In the reference's format, and with as much around it as the reference has above and to the right.
CDIBHandle CEMMultiLayerManager::MatchStack(const CDIBHandle& image, const CDIBHandle& reference) const {
  if (!reference || (image->IsSameSize(reference) &&
                     (image->GetPixelFormat() == reference->GetPixelFormat() || image->GetBitCount() == 1)))
    return image;
  // Adjustment layers have blank images of 1 bit, which no picture is to become; nor do colours fit into a
  // palette that others have chosen.
  const int depth = reference->GetBitCount();
  const bool isFree = depth == 1 || (depth <= 8 && !reference->IsGrey()) || IsAdjustmentLayerAt(0);
  // The larger side counts each way, so nothing is cut off: 300x150 against a reference of 200x200
  // gives 300x200.
  const CDIBHandle canvas = NewBlankDIB({.width = std::max(image->GetWidth(), reference->GetWidth()),
                                         .height = std::max(image->GetHeight(), reference->GetHeight()),
                                         .bits = isFree ? 32 : depth,
                                         .grey16 = !isFree && reference->GetPixelFormat() == kFormatGrey16});
  // Puts the image at the bottom of the canvas: with the sizes above, y is 200 - 150 = 50.
  const CompositeParams corner = {.y = canvas ? canvas->GetHeight() - image->GetHeight() : 0};
  // When the canvas or the compositing fails, the image goes on unmatched instead of being lost.
  return canvas && CompositeWithMask(canvas, {}, image, {}, corner) ? canvas : image;
}

// A null image or an index outside 0 to the layer count gives -1 and changes nothing; the count
// itself means the top. AddBlankLayer calls this with m_lock held, so the lock has to admit the
// same thread again.
int CEMMultiLayerManager::InsertLayer(const CDIBHandle& image, int index, Scale scale) {
  std::lock_guard guard(m_lock);
  if (index == -1) index = GetCurrentLayerIndex() + 1;
  if (!image || index < 0 || index > GetLayerCount()) return -1;
  auto hasStackSize = [](const Layer& layer) { return !layer->sizeDiffers; };
  // The lowest layer of the stack's size is the model. If there is none, the reference stays null
  // and MatchStack returns the image as it is.
  const auto like = std::ranges::find_if(m_layers, hasStackSize);
  const CDIBHandle reference = like == m_layers.end() ? CDIBHandle() : (*like)->GetImage(false);

  // Greying comes last because MatchStack may hand back a new canvas, and it is the alpha of that
  // result which MatchDocument tests.
  const CDIBHandle matched = MatchDocument(MatchStack(image, reference));
  auto layer = std::make_shared<CEMLayer>();
  layer->SetImage(matched);
  layer->name = MakeUniqueLayerName({}, true);
  if (scale.x != 1 || scale.y != 1) layer->transform = {scale.x, 0, 0, scale.y, 0, 0};
  // Smaller images have been padded to the reference by now, so the test is for larger ones:
  // 300x200 over 200x200 differs. A layer put in at the bottom is not marked.
  layer->sizeDiffers =
      index > 0 && reference &&
      (matched->GetWidth() > reference->GetWidth() || matched->GetHeight() > reference->GetHeight());
  ChangeSizes(index, [&] { m_layers.insert(m_layers.begin() + index, layer); });
  return index;
}

int CEMMultiLayerManager::AddBlankLayer(int index) {
  std::lock_guard guard(m_lock);
  if (index == -1) index = GetCurrentLayerIndex();
  DIBShape shape = {.width = 100, .height = 100, .bits = 24};
  if (const CDIBHandle image = GetLayerDIB(index, kEditImage, false)) {
    const SIZE size = GetMinLayerSize();
    // The smallest width and height among the layers. As this layer has an image, they are real
    // sizes and not INT32_MAX.
    shape = {.width = size.cx,
             .height = size.cy,
             .bits = IsAdjustmentLayerAt(index) ? 32 : image->GetBitCount(),
             .grey16 = image->GetPixelFormat() == kFormatGrey16};
  }
  return InsertLayer(NewBlankDIB(shape), Above(index));
}

int CEMMultiLayerManager::RemoveLayer(int index) {
  std::lock_guard guard(m_lock);
  if (!IsValidIndex(index)) return -1;
  int next = GetCurrentLayerIndex();
  // Layers above the removed one slide down by one, so a current layer there keeps its place with
  // a lower index: 3 becomes 2 when layer 1 goes. If the current layer itself goes, the one below
  // takes over.
  if (index < next || (index == next && index > 0))
    --next;
  else if (index == next)
    next = GetLayerCount() > 2 ? 1 : GetLayerCount() - 2;
  const Layer removed = GetLayer(index);
  const SIZE least = GetMinLayerSize();
  // Has to be asked before the erase. A stack size equal to the smallest layer size follows when
  // that changes: with 200x200 and 100x100, removing the second brings the stack to 200x200. A
  // stack size that differs from it is left alone.
  const bool followsLayers = GetStackSize() == least;
  ChangeSizes(index, [&] {
    m_layers.erase(m_layers.begin() + index);
    if (followsLayers && GetMinLayerSize() != least) FollowLayerSizes();
  });
  SelectLayerAt(next, kEditImage);
  return next;
}

void CEMMultiLayerManager::MoveLayer(int from, int to) {
  std::lock_guard guard(m_lock);
  if (!IsValidIndex(from) || !IsValidIndex(to)) return;
  Change(std::min(from, to), [&] {
    const auto first = m_layers.begin() + std::min(from, to), last = m_layers.begin() + std::max(from, to);
    // Moves one layer and shifts those between by one: A B C becomes B C A for 0 to 2, and C A B
    // for 2 to 0. With equal indices the range is one layer and nothing moves.
    std::rotate(first, from < to ? first + 1 : last, last + 1);
  });
}

// Without a pair to swap, the given index comes back; after a swap it is the current layer's
// index, which need not belong to either of the two.
int CEMMultiLayerManager::Exchange(int lower, int index) {
  std::lock_guard guard(m_lock);
  if (!IsValidIndex(lower) || !IsValidIndex(lower + 1)) return index;
  MoveLayer(lower, lower + 1);
  return GetCurrentLayerIndex();
}
int CEMMultiLayerManager::ExchangeLayerWithAbove(int index) { return Exchange(index, index); }
int CEMMultiLayerManager::ExchangeLayerWithBelow(int index) { return Exchange(Below(index), index); }

int CEMMultiLayerManager::DuplicateLayer(int index) {
  std::lock_guard guard(m_lock);
  const Layer layer = GetLayer(index);
  if (!layer) return -1;
  const Layer copy = layer->Clone();
  // A layer that has no image can still be duplicated; the test is for an image that the clone
  // lacks.
  if (layer->GetImage(false) && !copy->GetImage(false)) return -1;  // no memory for it
  copy->name = MakeUniqueLayerName(layer->name, true);
  Change(index + 1, [&] { m_layers.insert(m_layers.begin() + index + 1, copy); });
  return index + 1;
}

// The caller brings the finished picture and mask. A refusal returns the index unchanged, a merge
// the index one below.
int CEMMultiLayerManager::MergeLayerDown(int index, const CDIBHandle& image, const CDIBHandle& mask) {
  std::lock_guard guard(m_lock);
  const Layer upper = GetLayer(index), lower = GetLayer(Below(index));
  if (!upper || !lower || !image || lower->IsAdjustmentLayer()) return index;
  const bool wasCurrent = upper->isCurrent;
  const SIZE size = GetStackSize();  // the layer that goes may have set it
  Change(0, [&] {
    lower->SetImage(image);
    lower->SetMask(mask);
    lower->transform = kIdentityMatrix;  // the picture is where it belongs
    lower->visible |= upper->visible;
    m_layers.erase(m_layers.begin() + index);
    // Without a stored size the smallest layer decides. If an upper layer of 100x100 goes and the
    // merged image has 200x200, the stack would grow, so 100x100 is stored and the merged layer
    // marked as differing.
    if (GetStackSize() != size) SetStoredStackSize(size);
    lower->sizeDiffers = image->GetSize() != size;
  });
  if (wasCurrent) SelectLayer(lower, kEditImage);
  return index - 1;
}

void CEMMultiLayerManager::BeginTemporaryLayer() {
  std::lock_guard guard(m_lock);
  // Must precede reading the current layer, or an earlier temporary layer could be remembered as
  // the one to return to.
  EndTemporaryLayer();
  m_rememberedLayer = GetCurrentLayer();
  m_rememberedEditTarget = m_editTarget;
  m_temporaryLayer = GetLayer(AddBlankLayer(GetLayerCount() - 1));
  SelectTopLayer();
}
int CEMMultiLayerManager::BeginTemporaryLayer(const CDIBHandle& image) {
  std::lock_guard guard(m_lock);
  EndTemporaryLayer();
  m_rememberedLayer = GetCurrentLayer();
  m_rememberedEditTarget = m_editTarget;
  // An image that InsertLayer refuses gives -1 here as well.
  const int index = InsertLayer(image);
  m_temporaryLayer = GetLayer(index);
  SelectLayer(m_temporaryLayer, kEditImage);
  return index;
}
void CEMMultiLayerManager::EndTemporaryLayer() {
  std::lock_guard guard(m_lock);
  // Moving out of the members empties them, so a second call finds no temporary layer and leaves
  // the selection alone.
  const Layer temporary = std::move(m_temporaryLayer), remembered = std::move(m_rememberedLayer);
  const int index = IndexOfLayer(temporary);
  if (index < 0) return;
  RemoveLayer(index);
  // RemoveLayer has selected a neighbour, which this replaces. The index is looked up only now
  // because the removal may have shifted it.
  SelectLayerAt(IndexOfLayer(remembered), m_rememberedEditTarget);
}

void CEMMultiLayerManager::CropOversizedLayers() {
  Change(0, [&] {
    const SIZE size = GetStackSize();
    for (const Layer& layer : m_layers) {
      if (!layer->sizeDiffers) continue;
      const CDIBHandle image = layer->GetImage(false), mask = layer->GetMask();
      // Asking for the image's own size means cropping without scaling. If no part comes back, the
      // old image stays; the mask is treated alike, by its own size.
      if (image)
        if (CDIBHandle part =
                layer->GetScaledCroppedImage(image->GetSize(), LowerLeftPart(image->GetSize(), size), false))
          layer->SetImage(part);
      if (mask)
        if (CDIBHandle part =
                layer->GetScaledCroppedMask(mask->GetSize(), LowerLeftPart(mask->GetSize(), size)))
          layer->SetMask(part);
    }
  });
}

std::shared_ptr<CEMMultiLayerManager> CEMMultiLayerManager::CreateScaledCopy(SIZE most) {
  std::lock_guard guard(m_lock);
  SIZE size = GetStackSize();
  const bool hasSize = size.cx != INT32_MAX;
  if (!hasSize) size = {std::max<LONG>(most.cx, 1), std::max<LONG>(most.cy, 1)};
  // The tighter side decides: 400x200 into 100x100 gives min(0.25, 0.5), so 100x50. A smaller
  // stack is enlarged by the same rule, and no side falls below 1.
  const double factor =
      std::min(static_cast<double>(most.cx) / size.cx, static_cast<double>(most.cy) / size.cy);
  auto scale = [&](LONG side) { return std::max<LONG>(static_cast<LONG>(side * factor), 1); };
  size = {scale(size.cx), scale(size.cy)};

  auto copy = std::make_shared<CEMMultiLayerManager>();
  for (const Layer& layer : m_layers) copy->m_layers.push_back(layer->CreateScaledCopy(size));
  // Both stacks have their layers in the same order, so the index leads to the copy's own layer;
  // copying the pointers would tie it to layers of this stack.
  copy->m_temporaryLayer = copy->GetLayer(IndexOfLayer(m_temporaryLayer));
  copy->m_rememberedLayer = copy->GetLayer(IndexOfLayer(m_rememberedLayer));
  copy->m_rememberedEditTarget = m_rememberedEditTarget;
  copy->m_editTarget = m_editTarget;
  copy->m_documentPixelFormat = m_documentPixelFormat;
  if (hasSize) copy->m_stackSize = size;
  if (m_stackImage) copy->m_stackImage = ResampleDIBAsSeen(m_stackImage, size);
  return copy;
}

std::u16string CEMMultiLayerManager::MakeUniqueLayerName(const std::u16string& base, bool isCopy) const {
  std::lock_guard guard(m_lock);
  std::vector<std::u16string> taken;
  for (const Layer& layer : m_layers) taken.push_back(layer->name);
  // The leading colons reach the free function; without them the name would mean this member.
  return ::MakeUniqueLayerName(base, isCopy, taken);
}
void CEMMultiLayerManager::RenameAdjustmentLayer(int index) {
  std::lock_guard guard(m_lock);
  const auto settings = GetLayerAdjustmentSettings(index);
  if (!settings) return;
  const Layer layer = GetLayer(index);
  layer->name.clear();  // its old name is free
  layer->name = MakeUniqueLayerName(settings->GetDisplayName(), false);
}
