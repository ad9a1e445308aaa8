// Prepares changes of colours by their hue. The loops over pixels read what it holds.
#pragma once

#include <memory>

#include "develop/color/AdvancedColorProcessorParams.h"
#include "develop/color/AdvancedColorTables.h"
#include "develop/color/ColorLUT.h"

class CAdvancedColorProcessor {
 public:
  // With slices there is a second colour table, for saturations that differ from place to place. False when
  // memory is short.
  bool SetParameters(const CAdvancedColorProcessorParams& params, bool wantsSaturationSlices);

  int GetMode() const { return m_mode; }

  // Mode 0: what happens to hue, saturation and lightness, indexed by the hue.
  struct HueCurves {
    AdvancedColorFields::Curve hue = {}, saturation = {}, lightness = {};
    bool isActive = false;      // one of them holds something
    int saturationPercent = 0;  // for all hues
    float protectedSaturation = 0;
    const float* weights = nullptr;  // of the protected saturation; null when that is 0
  };
  const HueCurves& GetHueCurves() const { return m_curves; }

  // The other modes: whether they change any colour, besides those whose saturation differs by place. Where
  // not, the tables' colours are only near to what they should be.
  bool ChangesColors() const { return m_changesColors; }
  // The colours of 16 bits that red, green and blue become. Null until they were asked for.
  const CColorLUT* GetColorLUT() const { return m_table.get(); }
  // The same with a change of saturation before them, from -1 at 0 to 1 at 65535.
  const CColorLUT* GetSaturationLUT() const { return m_slices.get(); }

 private:
  int m_mode = 1;
  bool m_changesColors = false;
  HueCurves m_curves;
  AdvancedColorTables m_tables;
  std::unique_ptr<CColorLUT> m_table, m_slices;
};
