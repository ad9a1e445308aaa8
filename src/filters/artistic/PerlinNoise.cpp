#include "filters/artistic/PerlinNoise.h"

#include <algorithm>
#include <cmath>

#include "foundation/system/DebugOutput.h"
#include "imaging/core/ParallelRows.h"
#include "imaging/core/SaturateToInt.h"

float CPerlinNoise2D::LatticeNoise(uint32_t x, uint32_t y) {
  uint32_t n = y * 57 + x;
  n ^= n << 13;
  n = (n * (n * n * 15731 + 789221) - 771171059) & 0x7FFFFFFF;
  return 1 - static_cast<float>(static_cast<int32_t>(n)) * 0x1p-30F;
}

namespace {

bool IsInside(double position, int length) { return position > 0 && position < length; }

}  // namespace

CPerlinNoise2D::Place CPerlinNoise2D::FindPlace(float position) {
  int first = static_cast<int>(position);
  double part = position - static_cast<float>(first);
  return {first, (1 - std::cos(part * 3.1415927410125732)) * 0.5};
}

CPerlinNoise2D::Octave CPerlinNoise2D::MakeOctave(float frequency, float amplitude) const {
  Octave octave = {.frequency = frequency, .amplitude = amplitude};
  for (int x = 0; x < m_size.cx; ++x) {
    float position = frequency * static_cast<float>(x);
    if (IsInside(position, m_size.cx))
      octave.columns.push_back(FindPlace(position));
    else if (octave.columns.empty())
      octave.firstColumn = x + 1;
  }
  return octave;
}

bool CPerlinNoise2D::Init(const PerlinSettings& settings) {
  if (!(settings.frequency > 0)) return false;
  m_size = {settings.width, settings.height};
  m_octaves.clear();
  float amplitude = 1;
  for (int i = 1; i <= settings.octaves; ++i) {
    float frequency = static_cast<float>(double{1} * i * i) * settings.frequency;
    if (frequency > 15) break;
    amplitude *= settings.persistence;
    m_octaves.push_back(MakeOctave(frequency, amplitude));
  }
  DebugPrintf(u"%d Frequencies\n", m_octaves.size());
  for (const Octave& octave : m_octaves)
    DebugPrintf(u"Frequency=%f, Amplitude=%f\n", octave.frequency, octave.amplitude);
  DebugPrintf(u"\n");
  return SmoothLattice(static_cast<uint32_t>(SaturateToInt(1 / double{settings.frequency})) + 2);
}

// The border before the area only shifts the lattice.
bool CPerlinNoise2D::SmoothLattice(uint32_t border) {
  // The highest octave reaches furthest, or as far as the area does.
  double reach = m_octaves.empty() ? 0 : std::min(m_octaves.back().frequency, 1.F);
  auto pointsFor = [&](int length) { return static_cast<int>(reach * length) + 3; };
  m_latticeWidth = pointsFor(m_size.cx);
  const int width = m_latticeWidth, height = pointsFor(m_size.cy);
  m_lattice.reset(AllocatePixels(sizeof(float) * width * height));
  if (!m_lattice) return false;
  return ParallelRows(height, [&](int y, int) {
    std::vector<float> rows[3];  // with a point more on both sides
    for (uint32_t i = 0; i < 3; ++i) {
      rows[i].resize(width + 2);
      for (int x = 0; x < width + 2; ++x) rows[i][x] = LatticeNoise(border - 1 + x, border - 1 + y + i);
    }
    const float *below = rows[0].data(), *here = rows[1].data(), *above = rows[2].data();
    float* smoothed = reinterpret_cast<float*>(m_lattice.get()) + size_t{1} * width * y;
    for (int x = 0; x < width; ++x)
      smoothed[x] = here[x + 1] * 0.25F + (here[x] + here[x + 2] + below[x + 1] + above[x + 1]) * 0.125F +
                    (below[x] + below[x + 2] + above[x] + above[x + 2]) * 0.0625F;
  });
}

void CPerlinNoise2D::GetNoiseRow(int y, float* noise) const {
  std::fill_n(noise, m_size.cx, 0.F);
  for (const Octave& octave : m_octaves) {
    const float position = octave.frequency * static_cast<float>(y);
    if (!IsInside(position, m_size.cy)) continue;
    const Place row = FindPlace(position);
    const float* lower =
        reinterpret_cast<const float*>(m_lattice.get()) + size_t{1} * m_latticeWidth * row.first;
    const float* upper = lower + m_latticeWidth;
    float* to = noise + octave.firstColumn;
    for (auto [x, weight] : octave.columns) {
      double first = lower[x] * (1 - weight) + lower[x + 1] * weight;
      double second = upper[x] * (1 - weight) + upper[x + 1] * weight;
      *to++ += octave.amplitude * static_cast<float>(first * (1 - row.weight) + second * row.weight);
    }
  }
}

double GetPerlinAmplitudeSum(int octaves, double persistence) {
  double sum = 1;
  for (int i = 1; i < octaves; ++i) sum += persistence / i;
  return sum;
}
