#include "platform/classlib/Image.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <algorithm>

namespace {

GdkPixbuf* PictureOf(const std::shared_ptr<void>& picture) { return static_cast<GdkPixbuf*>(picture.get()); }

}  // namespace

HRESULT CImage::Load(const void* file, size_t size) {
  m_picture.reset();
  std::shared_ptr<GdkPixbufLoader> loader(gdk_pixbuf_loader_new(), g_object_unref);
  bool isRead = gdk_pixbuf_loader_write(loader.get(), static_cast<const guchar*>(file), size, nullptr);
  // It has to be closed in any case.
  bool isWhole = gdk_pixbuf_loader_close(loader.get(), nullptr);
  GdkPixbuf* picture = isRead && isWhole ? gdk_pixbuf_loader_get_pixbuf(loader.get()) : nullptr;
  if (!picture) return E_FAIL;
  m_picture.reset(g_object_ref(picture), g_object_unref);

  // Red comes first as yet.
  const int width = GetWidth(), bytes = GetBPP() / 8;
  for (int y = 0; y < GetHeight(); ++y) {
    guchar* pixel = gdk_pixbuf_get_pixels(picture) + size_t{1} * gdk_pixbuf_get_rowstride(picture) * y;
    for (int x = 0; x < width; ++x, pixel += bytes) std::swap(pixel[0], pixel[2]);
  }
  return S_OK;
}

int CImage::GetWidth() const { return m_picture ? gdk_pixbuf_get_width(PictureOf(m_picture)) : 0; }
int CImage::GetHeight() const { return m_picture ? gdk_pixbuf_get_height(PictureOf(m_picture)) : 0; }
int CImage::GetBPP() const { return m_picture ? 8 * gdk_pixbuf_get_n_channels(PictureOf(m_picture)) : 0; }

const void* CImage::GetPixelAddress(int x, int y) const {
  if (x < 0 || y < 0 || x >= GetWidth() || y >= GetHeight()) return nullptr;
  GdkPixbuf* picture = PictureOf(m_picture);
  return gdk_pixbuf_read_pixels(picture) + size_t{1} * gdk_pixbuf_get_rowstride(picture) * y +
         x * gdk_pixbuf_get_n_channels(picture);
}
