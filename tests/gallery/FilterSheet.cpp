// Shows what every filter makes of a photo, or those that are named, on one sheet.
//   filter_sheet photo.ppm sheet.png [CMedian …]
#include <algorithm>

#include "imaging/core/DIBFactory.h"
#include "tests/filters/FilterCases.h"
#include "tests/gallery/Sheet.h"

int main(int argumentCount, char** arguments) {
  if (argumentCount < 3) return 1;
  CDIBFactory::Startup();
  CDIBHandle photo = ReadPhoto(arguments[1]);
  if (!photo) return 1;
  char** end = arguments + argumentCount;
  std::vector<SheetCell> cells;
  for (const FilterCase& filter : GetFilterCases())
    if (argumentCount == 3 || std::find(arguments + 3, end, filter.name) != end)
      cells.push_back({filter.name, [&] { return filter.make(1)->Run(photo, filter.params(*photo).get()); }});
  return SaveSheet(cells, photo, arguments[2]) ? 0 : 1;
}
