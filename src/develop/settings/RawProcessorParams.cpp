#include "develop/settings/RawProcessorParams.h"

#include <algorithm>
#include <tuple>

namespace {

using Params = CRawProcessorParams;

// Whether all that `list` ties together is the same.
template <class List>
bool Same(const Params& a, const Params& b, const List& list) {
  return list(a) == list(b);
}

auto Factors(const Params& p) { return std::tie(p.m_dFactor1, p.m_dFactor2, p.m_dFactor3, p.m_dFactor4); }
auto Tables(const Params& p) { return std::tie(p.m_vecLut1, p.m_vecLut2, p.m_vecLut3, p.m_vecLut4); }
auto Numbers27To31(const Params& p) {
  return std::tie(p.m_nParam27, p.m_nParam28, p.m_nParam29, p.m_nParam30, p.m_nParam31);
}

// The triples don't count while field 34 is 1.
bool SameTriples(const Params& a, const Params& b) {
  if (a.m_nParam34 != b.m_nParam34) return false;
  return a.m_nParam34 == 1 ||
         Same(a, b, [](const Params& p) { return std::tie(p.m_dTriple1, p.m_dTriple2); });
}

}  // namespace

void CRawProcessorParams::AssignSettings(const CRawProcessorParams& other) {
  RawProcessorFields fields = other;
  fields.m_dibImage = m_dibImage;
  fields.m_rcRect = m_rcRect;
  static_cast<RawProcessorFields&>(*this) = std::move(fields);
}

bool CRawProcessorParams::IsEqualPart1(const CRawProcessorParams& other) const {
  auto numbers = [](const Params& p) {
    return std::tie(p.m_nParam11, p.m_nParam12, p.m_nParam17, p.m_nParam21);
  };
  return Same(*this, other, numbers) && Same(*this, other, Factors) && Same(*this, other, Numbers27To31) &&
         SameTriples(*this, other) && Same(*this, other, Tables);
}

bool CRawProcessorParams::IsEqualPart2(const CRawProcessorParams& other) const {
  auto numbers = [](const Params& p) { return std::tie(p.m_nParam11, p.m_nParam21); };
  return Same(*this, other, numbers) && Same(*this, other, Factors) && Same(*this, other, Tables) &&
         IsEqualPart5(other);
}

bool CRawProcessorParams::IsEqualPart3(const CRawProcessorParams& other) const {
  auto numbers = [](const Params& p) { return std::tie(p.m_nParam11, p.m_nParam21, p.m_nParam28); };
  return Same(*this, other, numbers) && Same(*this, other, Factors) && Same(*this, other, Tables);
}

bool CRawProcessorParams::IsEqualPart4(const CRawProcessorParams& other) const {
  const RawCurve &a = m_Curve, &b = other.m_Curve;
  auto numbers = [](const RawCurve& c) {
    return std::tie(c.nParam1, c.nParam2, c.nPointCount, c.bTablesValid, c.nParam3);
  };
  if (numbers(a) != numbers(b) || !a.bTablesValid) return false;
  int points = std::clamp(a.nPointCount, 0, static_cast<int>(a.nPointX.size()));
  return std::equal(a.nPointX.begin(), a.nPointX.begin() + points, b.nPointX.begin()) &&
         std::equal(a.nPointY.begin(), a.nPointY.begin() + points, b.nPointY.begin()) &&
         a.dTable1 == b.dTable1 && a.dTable2 == b.dTable2;
}

bool CRawProcessorParams::IsEqualPart5(const CRawProcessorParams& other) const {
  auto numbers = [](const Params& p) { return std::tie(p.m_nParam17, p.m_nParam40, p.m_szName); };
  return Same(*this, other, numbers) && Same(*this, other, Numbers27To31) && SameTriples(*this, other);
}

bool CRawProcessorParams::IsEqualPart6(const CRawProcessorParams& other) const {
  return Same(*this, other, [](const Params& p) {
    const UnsharpMaskFields& mask = p.m_UnsharpMask;
    return std::tie(mask.m_nDetail, mask.m_nAmount, mask.m_fRadius, mask.m_nThreshold);
  });
}

bool CRawProcessorParams::IsEqualPart7(const CRawProcessorParams& other) const {
  return Same(*this, other,
              [](const Params& p) { return std::tie(p.m_nParam15, p.m_nParam14, p.m_nParam13); });
}
