// Pages whose scripts a fixture module follows.
#pragma once

#include <cstring>

#include "images/Image.h"
#include "images/PageDecode.h"
#include "tests/fixtures/PageScript.h"
#include "tests/host/StandardDecoderTest.h"

class PageDecodeTest : public StandardDecoderTest {
 protected:
  PageDecodeTest() { Register("pages.qpx"); }

  void Register(const std::string& module) {
    std::filesystem::copy_file(std::string(FIXTURES) + "/" + module, folder.path + "/" + module);
    EXPECT_EQ(manager.RegisterPlugIn(kDecoderPlugIns, folder.Drive() + u"\\" + platform::Utf16(module)), 1);
  }
};

// An image of these pages.
class CPages {
 public:
  explicit CPages(const std::vector<PageScript>& pages, const char16_t* name = u"a.pages")
      : m_bytes(kScriptMark, sizeof kScriptMark) {
    for (const PageScript& page : pages) m_bytes.append(reinterpret_cast<const char*>(&page), sizeof page);
    image.emplace(name, reinterpret_cast<const BYTE*>(m_bytes.data()), static_cast<DWORD>(m_bytes.size()));
  }

 private:
  std::string m_bytes;

 public:
  std::optional<IImage> image;
  IImage* operator->() { return &*image; }
};

// A page's display image as it is seen: blue, green and red of all pixels, from the top down.
inline std::string ReadPixels(IImage& image, int page = -1) {
  std::string pixels;
  CDIBHandle shown = image.GetPageDisplayImage(page);
  const int height = shown ? shown->GetHeight() : 0;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < shown->GetWidth(); ++x) {
      BYTE pixel[4] = {};
      shown->GetPixelBGRA(pixel, x, image.GetPage(page)->isTopDown ? height - 1 - y : y);
      pixels.append(reinterpret_cast<const char*>(pixel), 3);
    }
  }
  return pixels;
}
