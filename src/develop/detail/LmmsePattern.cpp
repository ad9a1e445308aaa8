// Cells of a row whose columns are the same in the pattern lie side by side: they find their neighbours in
// the same places, and eight of them are worked on together. All steps run over a tile at once, each some
// rows behind the one before it.

#include "develop/detail/Lmmse.h"
#include "develop/detail/LmmseRows.h"
#include "develop/detail/PatternLists.h"

namespace {

constexpr int kPeriod = 6, kMargin = 16;
// Must not be less than kMargin: the first tile begins at row 18 and loads from row 2 on.
constexpr int kBeyond = 18;  // whole periods around the picture, so that its edges have neighbours, too
constexpr int kTileWidth = 576, kTileHeight = 256;
// 608 / 6 is 101, which makes 111 cells. With the spare ones, a group of eight that begins at the
// last cell still lies inside the row.
constexpr int kCells = (kTileWidth + 2 * kMargin) / kPeriod + 2 + 8;  // of one kind in a row

// How many rows of each the steps look at together.
enum Plane {
  kSample,
  kRowGreen,  // from the row, and from the column
  kColumnGreen,
  kColumnRed,  // differences from green along columns, smoothed, and their errors
  kColumnBlue,
  kColumnRedSmooth,
  kColumnBlueSmooth,
  kColumnRedError,
  kColumnBlueError,
  kRowRed,  // the same along rows
  kRowBlue,
  kRowRedSmooth,
  kRowBlueSmooth,
  kRowRedError,
  kRowBlueError,
  kGreen,  // the result at red and blue cells
  kOwn,
  kDifference,
  kPlanes
};
// Powers of two, since At masks the row. A plane must hold its rows until the last step has read
// them: SmoothColumns reads 17 of kColumnRed, hence 32, and Fuse 9 of kColumnRedSmooth, hence 16.
// One row is enough along rows, where Run subtracts, smooths and fuses a row in one go.
constexpr int kRows[kPlanes] = {32, 16, 16, 32, 32, 16, 16, 16, 16, 1, 1, 1, 1, 1, 1, 4, 4, 4};
// Where each plane's rows begin; the last entry is their total, 210.
constexpr auto kFirstRows = [] {
  std::array<int, kPlanes + 1> first = {};
  for (int i = 0; i < kPlanes; ++i) first[i + 1] = first[i] + kRows[i];
  return first;
}();
// 210 rows with 6 columns of 111 cells make 139860 values, whatever the height of the tile.
constexpr size_t kTileMemory = size_t{kFirstRows[kPlanes]} * kPeriod * kCells;

// Places in the samples count from the first one beyond the edge.
struct Mosaic {
  const CFAImage& image;
  const CFASamples samples;
  const PatternListTable lists;
  const LowPass lowPass;
};

class Tile {
 public:
  // m_offset is the period kept in element 0, one before the first that is loaded. A tile from
  // column 18 has -1, one from column 594 has 95.
  Tile(const Mosaic& mosaic, float* memory, const PixelRange& range)
      : m(mosaic), m_memory(memory), m_range(range), m_offset((range.left - kMargin) / kPeriod - 1) {}

  void Run();

 private:
  // Cells in the column x of the pattern, which may be that of a neighbour, from the row's beginning on.
  float* At(Plane plane, int y, int x) const {
    // The two periods added keep the division from rounding towards 0 for columns down to -12: x =
    // -8 is column 4, two periods back.
    int period = (x + 2 * kPeriod) / kPeriod - 2, column = x - period * kPeriod;
    int row = kFirstRows[plane] + (y & (kRows[plane] - 1));
    return m_memory + (size_t(row) * kPeriod + column) * kCells + period - m_offset;
  }
  // The samples and the two green estimates are integers in the float memory, and the other planes
  // hold floats. A plane has to be read as the type it was written in.
  int32_t* IntsAt(Plane plane, int y, int x) const { return reinterpret_cast<int32_t*>(At(plane, y, x)); }
  const PatternCell& CellAt(int y, int x) const { return m.lists.cells[y % kPeriod][x]; }
  // Calls work(x, cells) for each column of the pattern, with those of its cells that the tile holds, and so
  // many columns further.
  template <class Work>
  void ForColumns(int reach, const Work& work) const {
    for (int x = 0; x < kPeriod; ++x) {
      // The first cell i whose place i * 6 + x isn't before the column: column 2 gives 1 for x = 0
      // and 0 for x = 5.
      auto cell = [x](int column) { return (column - x + kPeriod - 1) / kPeriod; };
      work(x, CellRange{cell(m_range.left - reach), cell(m_range.right + reach)});
    }
  }

  void Load(int y);
  void EstimateGreen(int y);
  void Subtract(Plane green, Plane red, int y, int reach);
  void SmoothColumns(int y);
  void SmoothRows(int y);
  void Fuse(int y);
  void Store(int y);

  const Mosaic& m;
  float* const m_memory;
  const PixelRange m_range;
  const int m_offset;
};

void Tile::Run() {
  // Lag and reach add up to kMargin for each step, from 2 + 14 to 16 + 0, so each does its last
  // row in the last round.
  auto step = [&](int y, int reach, auto work) {
    if (y >= m_range.top - reach && y < m_range.bottom + reach) work();
  };
  for (int y = m_range.top - kMargin; y < m_range.bottom + kMargin; ++y) {
    Load(y);
    step(y - 2, 14, [&] { EstimateGreen(y - 2); });
    step(y - 3, 13, [&] { Subtract(kColumnGreen, kColumnRed, y - 3, 1); });
    step(y - 11, 5, [&] { SmoothColumns(y - 11); });
    step(y - 15, 1, [&] {
      // 13 columns beyond the tile, because Fuse goes 1 beyond it and looks 4 further, and
      // SmoothRows looks another 8 further.
      Subtract(kRowGreen, kRowRed, y - 15, 13);
      SmoothRows(y - 15);
      Fuse(y - 15);
    });
    step(y - 16, 0, [&] { Store(y - 16); });
  }
}

void Tile::Load(int y) {
  const uint16_t* samples = m.samples.Row(y);
  ForColumns(kMargin, [&](int x, CellRange cells) {
    int32_t* to = IntsAt(kSample, y, x);
    // Column 20 of the samples becomes cell 3 of x = 2.
    for (int i = cells.first; i < cells.end; ++i) to[i] = samples[i * kPeriod + x];
  });
}

void Tile::EstimateGreen(int y) {
  ForColumns(14, [&](int x, CellRange cells) {
    const PatternCell& cell = CellAt(y, x);
    for (Plane plane : {kRowGreen, kColumnGreen}) {
      int32_t* green = IntsAt(plane, y, x);
      if (cell.color == kCFAGreen) {
        const int32_t* own = IntsAt(kSample, y, x);
        // A green sample serves as both estimates.
        std::copy(own + cells.first, own + cells.end, green + cells.first);
        continue;
      }
      const GreenTerms& terms = plane == kRowGreen ? cell.horizontal : cell.vertical;
      // Terms of list same go in first and the greens after them, so firstGreen is the place where
      // the greens begin.
      GreenSources sources = {.count = 0, .firstGreen = terms.same.GetCount()};
      sources.divisor = static_cast<float>(terms.divisor);
      for (const TermList* list : {&terms.same, &terms.greens}) {
        for (const PatternTerm& term : *list) {
          sources.samples[sources.count] = IntsAt(kSample, y + term.dy, x + term.dx);
          sources.weights[sources.count++] = term.weight;
        }
      }
      EstimateGreenCells(sources, green, cells);
    }
  });
}

void Tile::Subtract(Plane green, Plane red, int y, int reach) {
  ForColumns(reach, [&](int x, CellRange cells) {
    // Adding isBlue to a plane relies on each blue plane following its red one in the enumeration.
    for (int isBlue : {0, 1}) {
      NeighbourSources sources = {.own = IntsAt(kSample, y, x), .green = IntsAt(green, y, x)};
      for (const PatternTerm& term : isBlue ? CellAt(y, x).blue : CellAt(y, x).red) {
        sources.samples[sources.count] = IntsAt(kSample, y + term.dy, x + term.dx);
        sources.greens[sources.count++] = IntsAt(green, y + term.dy, x + term.dx);
      }
      SubtractColor(sources, At(static_cast<Plane>(red + isBlue), y, x), cells);
    }
  });
}

void Tile::SmoothColumns(int y) {
  ForColumns(1, [&](int x, CellRange cells) {
    for (int isBlue : {0, 1}) {
      const float* places[17];
      // The row itself is at 8. The one 8 below it was written by Subtract just before, in the
      // same round.
      for (int k = 0; k < 17; ++k) places[k] = At(static_cast<Plane>(kColumnRed + isBlue), y + k - 8, x);
      SmoothCells(m.lowPass, places, At(static_cast<Plane>(kColumnRedSmooth + isBlue), y, x),
                  At(static_cast<Plane>(kColumnRedError + isBlue), y, x), cells);
    }
  });
}

void Tile::SmoothRows(int y) {
  ForColumns(5, [&](int x, CellRange cells) {
    for (int isBlue : {0, 1}) {
      const float* places[17];
      for (int k = 0; k < 17; ++k) places[k] = At(static_cast<Plane>(kRowRed + isBlue), y, x + k - 8);
      SmoothCells(m.lowPass, places, At(static_cast<Plane>(kRowRedSmooth + isBlue), y, x),
                  At(static_cast<Plane>(kRowRedError + isBlue), y, x), cells);
    }
  });
}

void Tile::Fuse(int y) {
  ForColumns(1, [&](int x, CellRange cells) {
    int color = CellAt(y, x).color;
    // Green cells get no difference, so the lists that Store goes through must not name them.
    if (color == kCFAGreen) return;
    int isBlue = color == kCFABlue;
    FuseSources sources;
    for (int i : {0, 1}) {
      // Nine places along each direction, with the cell itself at 4. The smoothed row y + 4 is the
      // newest that SmoothColumns has finished.
      for (int k = 0; k < 9; ++k) {
        sources.lines[i][0].smooth[k] = At(static_cast<Plane>(kRowRedSmooth + i), y, x + k - 4);
        sources.lines[i][0].error[k] = At(static_cast<Plane>(kRowRedError + i), y, x + k - 4);
        sources.lines[i][1].smooth[k] = At(static_cast<Plane>(kColumnRedSmooth + i), y + k - 4, x);
        sources.lines[i][1].error[k] = At(static_cast<Plane>(kColumnRedError + i), y + k - 4, x);
      }
    }
    sources.color = isBlue;
    sources.own[0] = At(static_cast<Plane>(kRowRed + isBlue), y, x);
    sources.own[1] = At(static_cast<Plane>(kColumnRed + isBlue), y, x);
    sources.green[0] = IntsAt(kRowGreen, y, x), sources.green[1] = IntsAt(kColumnGreen, y, x);
    FuseDirections(sources, {At(kGreen, y, x), At(kOwn, y, x), At(kDifference, y, x)}, cells);
  });
}

void Tile::Store(int y) {
  ForColumns(0, [&](int x, CellRange cells) {
    const PatternCell& cell = CellAt(y, x);
    float found[2][kCells];
    int32_t words[3][kCells];
    const float* green = At(kGreen, y, x);
    // Fuse has left green cells out. The pointer green refers to this same row, so it has to be
    // filled before it is read below.
    if (cell.color == kCFAGreen) ScaleSamples(IntsAt(kSample, y, x), At(kGreen, y, x), cells);
    for (int isBlue : {0, 1}) {
      // With an empty list the cell's own value, from Fuse, is taken for this colour.
      const float* color = At(kOwn, y, x);
      const TermList& list = isBlue ? cell.blue : cell.red;
      if (list.GetCount() > 0) {
        // A list may hold eight terms at most.
        const float* differences[8];
        int count = 0;
        // Row y + 1 is the newest that Fuse has written, so a term may reach one row down and no
        // further.
        for (const PatternTerm& term : list) differences[count++] = At(kDifference, y + term.dy, x + term.dx);
        // Cells are counted from the picture's beginning, the local arrays from m_offset: in the
        // tile from column 594, cell 99 is element 4.
        AddDifferences(differences, count, green, found[isBlue] - m_offset, cells);
        color = found[isBlue] - m_offset;
      }
      ToWords(color, words[2 * isBlue] - m_offset, cells);
    }
    ToWords(green, words[1] - m_offset, cells);
    for (int i = cells.first; i < cells.end; ++i) {
      // Takes the 18 rows and columns beyond the edge off again to get the place in the picture.
      uint16_t* pixel = m.image.At(y - kBeyond, i * kPeriod + x - kBeyond);
      for (int k = 0; k < 3; ++k) pixel[k] = static_cast<uint16_t>(words[k][i - m_offset]);
    }
  });
}

}  // namespace

bool lmmse_interpolate_pattern(const CFAImage& image, const Progress& progress) {
  const Mosaic mosaic = {image, CFASamples(image, kBeyond), build_pattern_lists(image.PatternCode),
                         MakeLowPass(8, 32)};
  // The picture's own pixels, shifted by kBeyond, since tiles count as the samples do.
  const TileLoop tiles = {.range = {kBeyond, image.Height + kBeyond, kBeyond, image.Width + kBeyond},
                          .width = kTileWidth,
                          .height = kTileHeight,
                          .memory = kTileMemory * sizeof(float),
                          .noMemory = "lmmse_interpolate() calloc failure\n",
                          .progress = progress};
  return ForTiles(tiles, [&](const PixelRange& tile, void* memory) {
    Tile(mosaic, static_cast<float*>(memory), tile).Run();
  });
}

bool lmmse_interpolate_bands(const CFAImage& image, const Progress& progress) {
  // Small pictures stay averages.
  bool isSmall = std::min(image.Height, image.Width) <= 2 * kMargin;
  // Needs no averages beforehand, as its tiles cover the picture up to its edges.
  if (image.PatternCode == kCFA6x6 && !isSmall) return lmmse_interpolate_pattern(image, progress);
  fill_border_average(image, kMargin);
  // A small picture with the pattern of six is finished with the averages. Other patterns go on at
  // any size, without reporting progress, and overwrite the averages inside the edge.
  return image.PatternCode == kCFA6x6 || lmmse_interpolate(image);
}
