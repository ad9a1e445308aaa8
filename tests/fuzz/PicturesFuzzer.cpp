// A file's bytes as photos are opened, through the host's standard module: its pages, their pixels, and what
// is shown of their metadata.
#include "ShowMetadata.h"
#include "images/Image.h"
#include "images/PageDecode.h"

namespace {

void DecodePages(IImage& image) {
  constexpr IImageDecodeRequest kRequests[] = {
      {.allPages = true},
      {.maxWidth = 40, .maxHeight = 30, .keepAlpha = true, .allPages = true},
      {.bitCount = 8, .colorMethod = 3, .gamma = 2, .topDown = true, .allPages = true},
      {.allPages = true, .deep = true},
  };
  for (const IImageDecodeRequest& request : kRequests) {
    image.Close();
    image.SetCurrentPage(0);
    image.Decode(request);
    if (!image.DecodeStart(request)) continue;
    while (image.IsDecoding() && image.DecodeStep(16)) {
    }
    image.DecodeStop(true);
  }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  // GIF files keep no metadata, so XMP replaces what the others have.
  for (const char16_t* name : {u"a.jpg", u"a.gif"}) {
    IImage image(name, bytes, static_cast<DWORD>(size));
    uint64_t pixels = 0;
    for (int page = 0; page < 3 && image.SetCurrentPage(page) == 0; ++page) {
      ShowMetadata(image.GetExifMetadata(-1), image.GetIptcMetadata(-1), image.GetQelMetadata(-1));
      pixels += uint64_t{image.GetPageWidth(-1)} * image.GetPageHeight(-1);
    }
    image.CountPages();
    for (int page = 3; image.GetPage(page); ++page)
      pixels += uint64_t{image.GetPageWidth(page)} * image.GetPageHeight(page);
    if (pixels < 1 << 18 && name[2] == u'j') DecodePages(image);  // more is correct, but slow
  }
  return 0;
}
