#include "imaging/processing/ImagePlacement.h"

#include <algorithm>
#include <cstring>

#include "imaging/core/DIB.h"

bool CopyDIBRows(const CDIBHandle& source, const CDIBHandle& target, int firstTarget, int endTarget,
                 int firstSource) {
  if (!source || !target || firstTarget < 0 || endTarget > target->GetHeight() || firstSource < 0)
    return false;
  int64_t count = int64_t{endTarget} - firstTarget;
  if (firstSource + count > source->GetHeight()) return false;
  auto length = static_cast<size_t>(std::min(source->GetStride(), target->GetStride()));
  for (int i = 0; i < count; ++i)
    std::memmove(target->GetRow(firstTarget + i), source->GetRow(firstSource + i), length);
  return true;
}
