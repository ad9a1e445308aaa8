// A value of the information cache, of every kind of module. What is accepted must come back the same.
#include <algorithm>
#include <cstdlib>

#include "plugins/InfoCache.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  for (const PlugInKind* kind : AllPlugInKinds()) {
    CByteBuffer buffer({bytes, size});
    InfoCacheHeader header;
    if (!ReadInfoCacheHeader(buffer, header)) return 0;
    auto description = ReadInfoCacheDescription(buffer, *kind);
    if (!description) continue;

    CByteBuffer first(0), second(0);
    if (!WriteInfoCache(first, *kind, header, description.get())) continue;
    CByteBuffer again(first.Written());
    if (!ReadInfoCacheHeader(again, header)) std::abort();
    auto copy = ReadInfoCacheDescription(again, *kind);
    if (!copy || !WriteInfoCache(second, *kind, header, copy.get())) std::abort();
    if (!std::ranges::equal(first.Written(), second.Written())) std::abort();
  }
  return 0;
}
