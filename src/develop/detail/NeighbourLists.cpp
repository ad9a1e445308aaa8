/*
 * Builds, for one pixel of a colour filter pattern, the lists of neighbours and weights from which
 * missing colours are interpolated. Neighbours looks up the colour at a relative place and turns
 * the place into an offset from the pixel. The functions append to lists that may already hold
 * entries, so they remember the size before and touch only what they added. Most return how many
 * entries they found, and a pattern that offers nothing is reported on stderr rather than by an
 * exception.
 */
#include "develop/detail/NeighbourLists.h"

#include <algorithm>
#include <cstdio>
#include <optional>

#include "develop/detail/CFAPattern.h"

namespace {

struct Place {
  int dy, dx;
  Place operator+(Place other) const { return {dy + other.dy, dx + other.dx}; }
  Place operator*(int times) const { return {dy * times, dx * times}; }
};

// Odd colours are green, so 1 and 3 are of the same class.
bool IsGreen(int color) { return color & 1; }
bool IsSameClass(int a, int b) { return a == b || (IsGreen(a) && IsGreen(b)); }
// True when just one of the two is green; 0 and 2 are neither the same class nor the other.
bool IsOtherClass(int a, int b) { return IsGreen(a) != IsGreen(b); }

constexpr char kNothingFound[] =
    "Error: completely failed to find a same colored pixel in addLaplacianToList\n";

// Keeps a reference, so the origin has to outlive it.
class Neighbours {
 public:
  explicit Neighbours(const NeighbourOrigin& origin) : m(origin) {}

  int ColorAt(Place place) const { return cfa_colour_at(m.code, m.row + place.dy, m.column + place.dx); }
  // Four words belong to a pixel. With a row length of 100, the place (-1, 1) and word 2 give
  // (-100 + 1) * 4 + 2 = -394.
  int OffsetOf(Place place, int word) const { return (place.dy * m.rowLength + place.dx) * 4 + word; }
  bool Has(Place place, int color) const { return IsSameClass(ColorAt(place), color); }

 private:
  const NeighbourOrigin& m;
};

struct Direction {
  Place step;
  int length;
  Place origins[3];  // of the line through the pixel and of those beside it
};
// Clockwise from straight up. Straight lines reach two steps and diagonals one, and the first
// origin has to be the pixel itself, as addVNGToList treats that line apart.
constexpr Direction kDirections[8] = {
    {{-1, 0}, 2, {{0, 0}, {0, 1}, {0, -1}}}, {{-1, 1}, 1, {{0, 0}, {0, -1}, {1, 0}}},
    {{0, 1}, 2, {{0, 0}, {1, 0}, {-1, 0}}},  {{1, 1}, 1, {{0, 0}, {-1, 0}, {0, -1}}},
    {{1, 0}, 2, {{0, 0}, {0, 1}, {0, -1}}},  {{1, -1}, 1, {{0, 0}, {-1, 0}, {0, 1}}},
    {{0, -1}, 2, {{0, 0}, {1, 0}, {-1, 0}}}, {{-1, -1}, 1, {{0, 0}, {0, 1}, {1, 0}}}};

// The first two samples of one colour on the line.
std::optional<GradientPair> FindGradient(const Neighbours& around, const Direction& direction, Place origin) {
  // Pairs that start at the origin are preferred, then those from one step behind it. On a
  // diagonal that goes red, blue, red, blue the origin finds no match ahead, so the samples on
  // either side of it are taken.
  for (int k : {0, -1, 1}) {
    // Only 1 on a diagonal stops here, where no later step is left to compare with.
    if (k >= direction.length) break;
    Place from = origin + direction.step * k;
    int color = around.ColorAt(from);
    for (int j = k + 1; j <= direction.length; ++j) {
      Place to = origin + direction.step * j;
      // Both offsets use the word of the first sample, even if the second is the other green. The
      // weight is filled in by addVNGToList.
      if (around.Has(to, color))
        return GradientPair{around.OffsetOf(from, color), around.OffsetOf(to, color), 0};
    }
  }
  return {};
}

}  // namespace

int addVNGToList(const NeighbourOrigin& origin, int direction, VNGLists& lists) {
  const Neighbours around(origin);
  const Direction& way = kDirections[direction & 7];
  const size_t before = lists.gradients.size();
  const size_t colorsBefore[3] = {lists.colors[0].size(), lists.colors[1].size(), lists.colors[2].size()};

  // The lines beside the pixel give greens only if its own line has none, while the other colours
  // are taken from all three lines.
  bool needsGreens = true;
  for (int line = 0; line < 3; ++line) {
    if (auto pair = FindGradient(around, way, way.origins[line])) {
      pair->weight = line == 0 ? 1 : 2;
      lists.gradients.push_back(*pair);
    }
    for (int j = 0; j <= way.length; ++j) {
      Place place = way.origins[line] + way.step * j;
      int color = around.ColorAt(place), list = IsGreen(color) ? 1 : color;
      if (list == 1 && !needsGreens) continue;
      lists.colors[list].push_back({around.OffsetOf(place, list), line == 0 ? 2 : 1});
    }
    if (line == 0) needsGreens = lists.colors[1].size() == colorsBefore[1];
  }

  const int pairs = static_cast<int>(lists.gradients.size() - before);
  // The weights can be completed only once the number of pairs is known: three pairs turn 1, 2, 2
  // into 3, 6, 6.
  for (size_t i = before; i < lists.gradients.size(); ++i) lists.gradients[i].weight *= pairs;
  if (pairs == 0) std::fputs("Error: no gradient pixels in addVNGToList\n", stderr);
  bool isMissing = false;
  for (int i = 0; i < 3; ++i) {
    // Has to be tested before the end mark goes in, which even an empty list gets.
    isMissing = isMissing || lists.colors[i].size() == colorsBefore[i];
    lists.colors[i].push_back({kEndOfNeighbours, 0});
  }
  if (isMissing) std::fputs("Error: no interpolation pixels in addVNGToList\n", stderr);
  return pairs;
}

int addBilinearToList(const NeighbourOrigin& origin, int color, int weight, NeighbourList& list) {
  const Neighbours around(origin);
  const size_t before = list.size();
  for (int dy = -1; dy <= 1; ++dy) {
    for (int dx = -1; dx <= 1; ++dx) {
      Place place = {dy, dx};
      // The word is the neighbour's own colour, so both greens are read where they are stored.
      if ((dy != 0 || dx != 0) && around.Has(place, color))
        list.push_back({around.OffsetOf(place, around.ColorAt(place)), 0});
    }
  }
  const int count = static_cast<int>(list.size() - before);
  // Four neighbours and a weight of 1 give each of them 4.
  for (size_t i = before; i < list.size(); ++i) list[i].weight = count * weight;
  if (count == 0)
    std::fputs("Error: completely failed to find a same colored pixel in addBilinearToList\n", stderr);
  return count;
}

int add_laplacian_side(const NeighbourOrigin& origin, int color, int dy, int dx, NeighbourList& list) {
  const Neighbours around(origin);
  // For a straight step these are the diagonals to either side of it: (0, 1) gives (1, 1) and (-1,
  // 1).
  const Place side = {dy, dx}, rising = {dy + dx, dx + dy}, falling = {dy - dx, dx - dy};
  auto add = [&](Place place, int weight) {
    if (!around.Has(place, color)) return false;
    list.push_back({around.OffsetOf(place, color), weight});
    return true;
  };
  if (add(side, 8)) return 1;
  // Both are tested before either is added, as `add` appends at once and a lone diagonal must get
  // 2 instead of 4.
  if (around.Has(rising, color) && around.Has(falling, color)) return add(rising, 4) + add(falling, 4);
  // The first place that fits ends the search, with smaller weights further out.
  if (add(side * 2, 4) || add(rising, 2) || add(falling, 2) || add(side * 3, 2) || add(side * 4, 1)) return 1;
  std::fputs(kNothingFound, stderr);
  return addBilinearToList(origin, color, 2, list);
}

int add_laplacian_pair(const NeighbourOrigin& origin, int color, int dy, int dx, NeighbourList& list,
                       int& weights) {
  const size_t before = list.size();
  int count = add_laplacian_side(origin, color, dy, dx, list);
  count += add_laplacian_side(origin, color, -dy, -dx, list);
  weights = 0;
  // Adds up only the new entries. A direct neighbour on both sides gives 8 + 8 = 16 and a count of
  // 2.
  for (size_t i = before; i < list.size(); ++i) weights += list[i].weight;
  return count;
}

namespace {

int AddGreenLaplacian(const Neighbours& around, Place side, NeighbourList& list) {
  const Place rising = {side.dy + side.dx, side.dx + side.dy},
              falling = {side.dy - side.dx, side.dx - side.dy};
  auto add = [&](Place place, int weight) {
    if (!IsGreen(around.ColorAt(place))) return false;
    list.push_back({around.OffsetOf(place, kCFAGreen), weight});
    return true;
  };
  // Unlike add_laplacian_side, this tries the second step before the diagonals, and has no
  // bilinear list to fall back on.
  if (add(side, 2) || add(side * 2, 2)) return 1;
  if (IsGreen(around.ColorAt(rising)) && IsGreen(around.ColorAt(falling)))
    return add(rising, 4) + add(falling, 4);
  if (add(side * 3, 2) || add(side * 4, 2)) return 1;
  std::fputs(kNothingFound, stderr);
  return 0;
}

}  // namespace

int addLaplacianToList(const NeighbourOrigin& origin, int color, int dy, int dx, NeighbourList& list) {
  const Neighbours around(origin);
  const Place side = {dy, dx}, far = side * 2;
  if (color == kCFAGreen) return AddGreenLaplacian(around, side, list);

  const int own = around.ColorAt({0, 0}), near = around.ColorAt(side), farColor = around.ColorAt(far);
  // For a straight step the flanks stand beside the far sample: (0, 1) gives (1, 2) and (-1, 2).
  const Place flanks[2] = {far + Place{dx, dy}, far + Place{-dx, -dy}};
  const size_t before = list.size();
  auto add = [&](Place place, int word, int weight) {
    list.push_back({around.OffsetOf(place, word), weight});
  };
  // The flanks that fit, each counting twice when both do; and with any of them the sample between them and
  // the pixel, and the pixel itself.
  auto addFlanks = [&](auto fits, auto wordOf, int weight, Place between, int word, int betweenWeight) {
    const bool both = fits(around.ColorAt(flanks[0])) && fits(around.ColorAt(flanks[1]));
    for (Place flank : flanks) {
      int found = around.ColorAt(flank);
      if (fits(found)) add(flank, wordOf(found), both ? 2 * weight : weight);
    }
    // Nothing has been added at this point, so the next arrangement can be tried on an unchanged
    // list.
    if (list.size() == before) return false;
    add(between, word, betweenWeight);
    add({0, 0}, own, 4);
    return true;
  };
  auto isColor = [&](int found) { return IsSameClass(found, color); };
  auto isOwn = [&](int found) { return IsSameClass(found, own); };
  auto isOther = [&](int found) { return IsOtherClass(found, color); };
  auto always = [](int word) { return [word](int) { return word; }; };
  auto itself = [](int found) { return found; };

  // The plain case, such as a green pixel with red beside it and green behind that. The -4 and 4
  // cancel out where the two samples of the pixel's own colour are equal.
  if (isColor(near) && isOwn(farColor)) {
    add(far, own, -4);
    add(side, color, 2);
    add({0, 0}, own, 4);
    return 3;
  }
  // The order matters, as the first arrangement with a fitting flank wins. One flank makes three
  // entries, two make four.
  if ((isColor(near) && addFlanks(isOwn, always(own), -4, side, color, 2)) ||
      (isOther(farColor) && addFlanks(isColor, always(color), 2, far, own, -4)) ||
      (isColor(farColor) && addFlanks(isOther, itself, -4, far, color, 2)) ||
      (isOther(near) && addFlanks(isColor, always(color), 2, side, own, -4)))
    return static_cast<int>(list.size() - before);

  std::fputs("WARNING: unrecognised pattern in addLaplacianToList\n", stderr);
  // Without a known arrangement, the first of these places that has the colour stands alone.
  for (Place place : {side, far, flanks[0], flanks[1]}) {
    if (!around.Has(place, color)) continue;
    add(place, around.ColorAt(place), 2);
    return 1;
  }
  std::fputs(kNothingFound, stderr);
  return 0;
}

void sort_indices_by_key(std::span<const int> keys, std::span<int> indices, int first, int last) {
  if (first >= last) return;
  // `last` is included, hence the + 1. Keys 30, 10, 20 put the indices 0, 1, 2 in the order 1, 2,
  // 0; equal keys may come out in either order.
  std::sort(indices.begin() + first, indices.begin() + last + 1,
            [&](int a, int b) { return keys[a] < keys[b]; });
}
