// Shows what every filter makes of a photo, or those that are named, on one sheet.
//   filter_sheet photo.ppm sheet.png [CMedian …]
#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>

#include "imaging/core/ConvertDIB.h"
#include "imaging/core/DIBFactory.h"
#include "imaging/core/Pixels.h"
#include "tests/filters/FilterCases.h"

namespace {

// Of 8 bits, without comments.
CDIBHandle ReadPhoto(const char* file) {
  std::ifstream photo(file, std::ios::binary);
  std::string kind;
  int width = 0, height = 0, full = 0;
  photo >> kind >> width >> height >> full;
  photo.get();
  if (!photo || kind != "P6" || full != 255) return {};
  CDIBHandle picture = NewDIB({.width = width, .height = height});
  for (int y = height - 1; picture && y >= 0; --y) {
    Bgr24* row = PixelRow<Bgr24>(*picture, y);
    photo.read(reinterpret_cast<char*>(row), std::streamsize{3} * width);
    for (int x = 0; x < width; ++x) std::swap(row[x].blue, row[x].red);
  }
  return photo ? picture : CDIBHandle();
}

void Draw(cairo_t* sheet, const CDIBHandle& picture, double side) {
  CDIBHandle colors = ConvertDIBToFormat(picture, kFormat24);
  int width = colors->GetWidth(), height = colors->GetHeight();
  cairo_surface_t* image = cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height);
  for (int y = 0; y < height; ++y) {
    unsigned char* to = cairo_image_surface_get_data(image) + cairo_image_surface_get_stride(image) * y;
    const Bgr24* from = PixelRow<Bgr24>(*colors, height - 1 - y);
    for (int x = 0; x < width; ++x) std::memcpy(to + 4 * x, from + x, 3);
  }
  cairo_surface_mark_dirty(image);
  cairo_save(sheet);
  double scale = std::min(side / std::max(width, height), 1.0);
  cairo_scale(sheet, scale, scale);
  cairo_set_source_surface(sheet, image, 0, 0);
  cairo_paint(sheet);
  cairo_restore(sheet);
  cairo_surface_destroy(image);
}

}  // namespace

int main(int argumentCount, char** arguments) {
  if (argumentCount < 3) return 1;
  CDIBFactory::Startup();
  CDIBHandle photo = ReadPhoto(arguments[1]);
  if (!photo) return 1;
  char** end = arguments + argumentCount;
  std::vector<const FilterCase*> cases;
  for (const FilterCase& filter : GetFilterCases()) {
    if (argumentCount == 3 || std::find(arguments + 3, end, filter.name) != end) cases.push_back(&filter);
  }

  constexpr int kWidth = 2000, kLine = 16, kGap = 4;
  const int count = static_cast<int>(cases.size());
  const int columns = std::max(static_cast<int>(std::ceil(std::sqrt(count))), 1);
  const int side = std::min(kWidth / columns, std::max(photo->GetWidth(), photo->GetHeight()) + kGap);
  const int rows = (count + columns - 1) / columns;
  cairo_surface_t* surface =
      cairo_image_surface_create(CAIRO_FORMAT_RGB24, columns * side, rows * (side + kLine));
  cairo_t* sheet = cairo_create(surface);
  for (int i = 0; i < count; ++i) {
    cairo_identity_matrix(sheet);
    cairo_translate(sheet, i % columns * side, i / columns * (side + kLine));
    cairo_set_source_rgb(sheet, 1, 1, 1);
    cairo_move_to(sheet, 2, kLine - 4);
    cairo_show_text(sheet, cases[i]->name.c_str());
    cairo_translate(sheet, 0, kLine);
    if (CDIBHandle result = cases[i]->make(1)->Run(photo, cases[i]->params(*photo).get()))
      Draw(sheet, result, side - kGap);
  }
  cairo_destroy(sheet);
  bool isSaved = cairo_surface_write_to_png(surface, arguments[2]) == CAIRO_STATUS_SUCCESS;
  cairo_surface_destroy(surface);
  return isSaved ? 0 : 1;
}
