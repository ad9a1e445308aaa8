#include "develop/retouch/ChannelGainGamma.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "imaging/core/DIBFactory.h"
#include "imaging/core/FillTable.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/Pixels.h"

namespace {

constexpr int kLevels = 65536;
using LevelTables = std::array<std::vector<WORD>, 4>;  // red, green, blue and the fourth word

// What is no number is 0.
float RoundToWhole(double value) { return std::isnan(value) ? 0 : std::nearbyint(static_cast<float>(value)); }
WORD ToLevel(double value) { return static_cast<WORD>(std::clamp(RoundToWhole(value), 0.F, 65535.F)); }

double RaiseLevel(double level, double gamma) { return 65535 * std::pow(level * (1 / 65535.0), gamma); }
std::vector<double> RaiseLevels(double gamma) {
  std::vector<double> raised(kLevels);
  FillTable(raised, [=](int i) { return RaiseLevel(i, gamma); });
  return raised;
}

// levelOf(channel, i) is what level i of a channel becomes.
template <class LevelOf>
LevelTables MakeTables(const LevelOf& levelOf) {
  LevelTables tables;
  for (int c = 0; c < 4; ++c) {
    tables[c].resize(kLevels);
    FillTable(tables[c], [&](int i) { return levelOf(c, i); });
  }
  return tables;
}

bool MapLevels(const CDIB& from, const CDIB& to, const LevelTables& tables) {
  return ParallelRows(LoopOver(to), [&](int y, int) {
    const Rgba64* source = PixelRow<Rgba64>(from, y);
    Rgba64* result = PixelRow<Rgba64>(to, y);
    for (int x = 0, width = to.GetWidth(); x < width; ++x) {
      const Rgba64 p = source[x];
      result[x] = {tables[0][p.red], tables[1][p.green], tables[2][p.blue], tables[3][p.alpha]};
    }
  });
}

}  // namespace

CDIBHandle IP_ApplyChannelGainGamma64(const CDIBHandle& source, const double gains[4], double gamma) {
  if (!source || source->GetPixelFormat() != kFormat64) return {};
  CDIBHandle result = NewDIB(source->GetShape());
  const std::vector<double> raised = RaiseLevels(gamma);
  auto levelOf = [&](int c, int i) {
    const float level = RoundToWhole(i * gains[c]);
    return ToLevel(level >= 0 && level < kLevels ? raised[static_cast<size_t>(level)]
                                                 : RaiseLevel(level, gamma));
  };
  if (!result || !MapLevels(*source, *result, MakeTables(levelOf))) return {};
  result->AddFlags(source->GetFlags());
  return result;
}

int IP_ApplyChannelGainGamma64InPlace(const CDIBHandle& image, const double gains[4], double gamma) {
  if (!image || image->GetPixelFormat() != kFormat64) return 0;
  const std::vector<double> raised = RaiseLevels(gamma);
  auto levelOf = [&](int c, int i) { return ToLevel(raised[i] * gains[c]); };
  return MapLevels(*image, *image, MakeTables(levelOf));
}
