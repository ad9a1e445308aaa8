// Pictures with colour tables, as sources for others.
#pragma once

#include <array>

#include "imaging/core/DIBHandle.h"
#include "imaging/core/Progress.h"

// For each index of one picture the entry of the other that looks most like it.
std::array<uint8_t, 256> MatchEntries(const CDIB& from, const CDIB& to);

// The source in the target's format, and with the colours of its table: the source itself when it is so
// already. Empty when there is no way, no memory, or the callback stopped it.
CDIBHandle ConvertToMatch(const CDIBHandle& source, const CDIBHandle& target, const Progress& progress = {});
