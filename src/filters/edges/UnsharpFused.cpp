// The unsharp mask for small radii: a thread walks down a band of rows and keeps only those that it blurs.
#include <algorithm>
#include <cstring>
#include <deque>

#include "filters/edges/UnsharpPasses.h"
#include "imaging/core/ParallelRows.h"
#include "platform/Wide.h"

namespace {

// Squares of a triangle: 1, 4, 9, 4, 1.
std::vector<uint32_t> MakeWeights(int radius) {
  std::vector<uint32_t> weights;
  for (int i = -radius; i <= radius; ++i)
    weights.push_back((radius + 1 - std::abs(i)) * (radius + 1 - std::abs(i)));
  return weights;
}

WIDE void AddWeighted(uint32_t* __restrict sums, const WORD* from, uint32_t weight, int count) {
  for (int x = 0; x < count; ++x) sums[x] += weight * from[x];
}

// A double has room for all of it, so that only whole parts stay.
WIDE void Divide(const uint32_t* sums, const uint32_t* divisors, WORD* to, int count) {
  for (int x = 0; x < count; ++x) {
    to[x] = static_cast<WORD>(
        static_cast<int>(static_cast<double>(static_cast<int>(sums[x])) / static_cast<int>(divisors[x])));
  }
}

struct SplitRow {
  std::vector<WORD> luma, cb, cr, blurred;
};

class FusedBand {
 public:
  FusedBand(const CDIB& source, int radius, const std::vector<int32_t>& table)
      : m_source(source),
        m_width(source.GetWidth()),
        m_radius(radius),
        m_weights(MakeWeights(radius)),
        m_table(table),
        m_sums(m_width),
        m_sharp(m_width),
        m_divisors(m_width) {
    for (int k = 0; k <= 2 * radius; ++k)
      for (int x = FirstOf(k); x < EndOf(k); ++x) m_divisors[x] += m_weights[k];
  }

  // The rows come one after the other, into pixels that may be the source's own.
  void Sharpen(int y, Rgba64* to) {
    int height = m_source.GetHeight();
    if (m_rows.empty()) m_first = std::max(0, y - m_radius);
    while (m_first < y - m_radius) {
      m_spare.push_back(std::move(m_rows.front()));
      m_rows.pop_front();
      ++m_first;
    }
    while (m_first + static_cast<int>(m_rows.size()) <= std::min(y + m_radius, height - 1)) AddRow();

    std::fill(m_sums.begin(), m_sums.end(), 0);
    uint32_t all = 0;
    for (size_t i = 0; i < m_rows.size(); ++i) {
      uint32_t weight = m_weights[m_first + i + m_radius - y];
      all += weight;
      AddWeighted(m_sums.data(), m_rows[i].blurred.data(), weight, m_width);
    }
    std::vector<uint32_t>& divisors = m_rowDivisors;
    divisors.assign(m_width, all);
    Divide(m_sums.data(), divisors.data(), m_sharp.data(), m_width);
    const SplitRow& own = m_rows[y - m_first];
    CorrectRow(own.luma.data(), m_sharp.data(), m_table.data(), m_sharp.data(), m_width);
    JoinPixels(m_sharp.data(), own.cb.data(), own.cr.data(), PixelRow<Rgba64>(m_source, y), to, m_width);
  }

 private:
  // The pixels whose neighbour k lies in the row.
  int FirstOf(int k) const { return std::clamp(m_radius - k, 0, m_width); }
  int EndOf(int k) const { return std::clamp(m_width + m_radius - k, 0, m_width); }

  void AddRow() {
    SplitRow row;
    if (!m_spare.empty()) {
      row = std::move(m_spare.back());
      m_spare.pop_back();
    }
    for (auto* samples : {&row.luma, &row.cb, &row.cr, &row.blurred}) samples->resize(m_width);
    int y = m_first + static_cast<int>(m_rows.size());
    SplitPixels(PixelRow<Rgba64>(m_source, y), row.luma.data(), row.cb.data(), row.cr.data(), m_width);
    std::fill(m_sums.begin(), m_sums.end(), 0);
    for (int k = 0; k <= 2 * m_radius; ++k) {
      int first = FirstOf(k), end = EndOf(k);
      if (first < end)
        AddWeighted(m_sums.data() + first, row.luma.data() + (first + k - m_radius), m_weights[k],
                    end - first);
    }
    Divide(m_sums.data(), m_divisors.data(), row.blurred.data(), m_width);
    m_rows.push_back(std::move(row));
  }

  const CDIB& m_source;
  const int m_width, m_radius;
  const std::vector<uint32_t> m_weights;
  const std::vector<int32_t>& m_table;
  std::vector<uint32_t> m_sums;
  std::vector<WORD> m_sharp;
  std::vector<uint32_t> m_divisors, m_rowDivisors;
  int m_first = 0;  // the row that m_rows begins with
  std::deque<SplitRow> m_rows;
  std::vector<SplitRow> m_spare;
};

}  // namespace

bool SharpenFused16(const CDIB& source, const CDIB& output, const UnsharpMaskFields& params, int threads,
                    const Progress& progress) {
  if (source.GetPixelFormat() != kFormat64 || !(params.m_fRadius >= 1 && params.m_fRadius < 16) ||
      params.m_nAmount < 1)
    return false;
  int width = source.GetWidth(), height = source.GetHeight(), radius = static_cast<int>(params.m_fRadius);
  std::vector<int32_t> table = UnsharpCurve(params, 65535).MakeTable<int32_t>(params.m_nAmount);
  int rows = (height + threads - 1) / threads, bands = (height + rows - 1) / rows;

  // In place, the rows near the next band are still read there: they wait until all are done.
  struct Pending {
    int y;
    std::vector<Rgba64> pixels;
  };
  std::vector<std::vector<Pending>> pending(bands);
  std::atomic<bool> goesOn = true;
  bool done = ParallelRows({.count = bands, .threads = threads}, [&](int band, int thread) {
    FusedBand window(source, radius, table);
    int first = band * rows, end = std::min(first + rows, height);
    for (int y = first; y < end && goesOn; ++y) {
      bool waits = &source == &output && (y < first + radius || y >= end - radius);
      if (waits) pending[band].push_back({y, std::vector<Rgba64>(width)});
      window.Sharpen(y, waits ? pending[band].back().pixels.data() : PixelRow<Rgba64>(output, y));
      if (thread == 0 && y % 100 == 0 && !progress.ReportShare(y, height)) goesOn = false;
    }
  });
  if (!done || !goesOn) return false;
  for (const auto& band : pending)
    for (const Pending& row : band)
      std::memcpy(output.GetRow(row.y), row.pixels.data(), sizeof(Rgba64) * width);
  return true;
}
