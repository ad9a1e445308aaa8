// The lines of a page on their way from the decoder into the image: scaled, corrected and reduced as they
// arrive, so that no full-size copy of a large page is made.
#pragma once

#include <optional>
#include <vector>

#include "images/LinePlacement.h"
#include "images/PageDecode.h"
#include "images/PaletteMapping.h"
#include "imaging/conversion/ColorReducer.h"
#include "imaging/conversion/GammaTable.h"
#include "imaging/scaling/LineScaler.h"

class CPageLines {
 public:
  // What is delivered, and what becomes of it.
  struct Plan {
    const IImageDecodeRequest& request;
    const IDP_DecodeStartInfoS& source;
    SIZE size;  // no larger than the source
    bool isGrey, sharpen;
  };

  explicit CPageLines(const Plan& plan);

  // Makes the page's image, which fills from now on. 0 or what went wrong.
  int Begin(const Plan& plan, DecodedPage& page);

  const CLinePlacement& GetPlacement() const { return m_placement; }
  int GetLinesDone() const { return m_linesDone; }

  // A line in the order of the source. The last one completes the image.
  void Take(const uint8_t* line, bool isLast);
  // A row with its place in the source; answers its place in the picture.
  int TakeSingle(const uint8_t* line, int sourceRow);

  // The second pass, from the top.
  bool HasSecondPass() const { return m_mapping != nullptr; }
  void BeginMapping(DecodedPage& page);
  void MapNextRow();
  int GetRowsMapped() const { return m_rowsMapped; }

 private:
  int PlanColors(const Plan& plan);
  const uint8_t* ToKnownBits(const uint8_t* line);
  const uint8_t* Narrow(const uint8_t* line);
  void Finish(const uint8_t* line, int at);

  const CLinePlacement m_placement;
  SIZE m_source;  // length and number of the lines that arrive
  int m_sourceBits;
  enum { kKeep, kPick, kAverage } m_scaling = kKeep;
  CLineScaler m_scaler;
  int m_linesArrived = 0, m_linesDone = 0;

  int m_bits;  // of a scaled line
  RGBQUAD m_colors[256] = {};
  int m_colorCount = 0;
  std::optional<CGammaTable> m_gamma;
  std::optional<CColorReducer> m_reducer;
  std::unique_ptr<CPaletteMapping> m_mapping;
  int m_rowsMapped = 0;

  CDIBHandle m_image;
  std::vector<uint8_t> m_plain, m_scaled, m_corrected, m_expanded, m_reduced;
};
