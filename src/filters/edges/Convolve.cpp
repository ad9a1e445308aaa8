#include "filters/edges/Convolve.h"

#include <algorithm>
#include <cstdlib>

#include "filters/edges/ConvolveRow.h"
#include "filters/framework/ForRows.h"

CConvolveParams::CConvolveParams(const ConvolutionKernel& kernel) {
  int count = kernel.nSize >= 0 && kernel.nSize <= 7 ? kernel.nSize * kernel.nSize : 0;
  m_vecKernel.assign(kernel.nValues, kernel.nValues + count);
  m_nDivisor = kernel.nDivisor;
  m_nOffset = kernel.nOffset;
}

bool CConvolve::Render(const CDIB& source, const CDIB& output, const CConvolveParams& params) {
  int side = 1, width = source.GetWidth(), height = source.GetHeight();
  while (size_t{1} * side * side < params.m_vecKernel.size()) side += 2;
  bool isSquare = size_t{1} * side * side == params.m_vecKernel.size();
  if (source.GetBitCount() != 24 || !isSquare || width < side || height < side) return false;

  ConvolvedRow row(params.m_vecKernel, side, params.m_nDivisor, params.m_nOffset);
  int reach = side / 2;
  auto copyBorder = [&](const uint8_t* from, uint8_t* to, int first, int end) {
    for (int i = 3 * first; i < 3 * end; ++i)
      to[i] = params.m_bKeepSourceBorder ? from[i] : row.Flat(from[i]);
  };
  auto convolve = [&](int y) {
    const uint8_t* from = source.GetRow(y);
    uint8_t* to = output.GetRow(y);
    if (y < reach || y >= height - reach) return copyBorder(from, to, 0, width);
    copyBorder(from, to, 0, reach);
    copyBorder(from, to, width - reach, width);
    row.Write([&](int i) { return source.GetRow(y - reach + i); }, to + 3 * reach, 3 * (width - 2 * reach));
  };
  Progress progress = params;
  return ForRows(params, output, convolve,
                 [&](int, int finished) { return progress.Report(finished, height); });
}

CDIBHandle CEdgeDetect::Process(const CDIBHandle& source, const CFilterParams* params) {
  CConvolveParams around({.m_vecKernel = {1, 1, 1, 1, -8, 1, 1, 1, 1}});
  around.ReportTo(*params);
  return CConvolve().Run(source, &around);
}
