// How raw files are opened with the packaged library, by the decoder module and by the host program.
#pragma once

#include <libraw/libraw.h>
#include <omp.h>

#include "host/decoder/Failure.h"

// One of the library's streams, for opening a file with patience: damaged ones lead it round in circles.
template <class Stream>
class RawStream : public Stream {
 public:
  using Stream::Stream;

  int read(void* target, size_t size, size_t count) override {
    CountCall();
    return Stream::read(target, size, count);
  }
  int seek(INT64 offset, int from) override {
    CountCall();
    return Stream::seek(offset, from);
  }

  // As open_datastream answers. The library reads from here for as long as it is used.
  int OpenIn(LibRaw& library) {
    Stream::seek(0, SEEK_SET);
    const int result = library.open_datastream(this);
    m_isOpen = true;
    const libraw_image_sizes_t& sizes = library.imgdata.sizes;
    if (result == LIBRAW_SUCCESS)
      CheckSize(uint64_t{sizes.raw_width} * sizes.raw_height, static_cast<size_t>(Stream::size()));
    return result;
  }

 private:
  // Sound files take some thousands of calls. Developing them takes any number.
  void CountCall() {
    constexpr int kMostCalls = 500'000;
    if (!m_isOpen && ++m_calls > kMostCalls) throw LIBRAW_EXCEPTION_IO_EOF;
  }

  int m_calls = 0;
  bool m_isOpen = false;
};

// The library unpacks and develops with several threads, which end the process where they can't start or lack
// memory. While this is there it works alone.
class LibraryAlone {
 public:
  LibraryAlone() { omp_set_num_threads(1); }
  ~LibraryAlone() { omp_set_num_threads(m_threads); }
  LibraryAlone(const LibraryAlone&) = delete;

 private:
  const int m_threads = omp_get_max_threads();  // the caller's own work goes on with them
};

// Throws what went wrong while the library worked.
inline void CheckRaw(int result) {
  if (result == LIBRAW_SUCCESS) return;
  if (result == LIBRAW_CANCELLED_BY_CALLBACK) throw CFailure{CFailure::Cancelled};
  if (result == LIBRAW_UNSUFFICIENT_MEMORY || result == LIBRAW_TOO_BIG) throw CFailure{CFailure::TooLarge};
  if (result == LIBRAW_FILE_UNSUPPORTED || result == LIBRAW_NOT_IMPLEMENTED)
    throw CFailure{CFailure::ForeignFile};
  throw CFailure{CFailure::DamagedFile};
}
