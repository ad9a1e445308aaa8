// Rows and pictures put into other images, and images compared and moved as they are.
#pragma once

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// Memory rows from `firstTarget` up to, not including, `endTarget`; of rows that differ in length the shorter
// one counts. False, and nothing copied, where one of the images lacks such rows.
bool CopyDIBRows(const CDIBHandle& source, const CDIBHandle& target, int firstTarget, int endTarget,
                 int firstSource);
