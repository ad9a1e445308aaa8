// Turns the settings of a raw picture into matrices and tables, by which its loops make colours of what the
// camera saw. Each is only made anew when its settings have changed. Levels go from 0 to 65535.
#pragma once

#include "develop/dng/ColorSpec.h"
#include "develop/render/DevelopRenderRequest.h"
#include "develop/render/KeptTable.h"
#include "develop/render/ToneCurveTables.h"
#include "develop/settings/DevelopParams.h"

struct RawColorTables {
  // Levels of the camera's four channels, balanced and exposed. For exposures that differ from place to place
  // there are 700 rows, from -5 EV in steps of 1/70, with a column for each 256 levels.
  std::array<KeptTable<4>, 4> channels, localExposures;
  KeptTable<1> highlights;  // for what comes out of these, when highlights are recovered

  // Three rows: from the balanced channels to the working space, both linear, and on to the picture's.
  // Without colours of the camera its first three channels pass as they are.
  dng_matrix cameraToWorking, workingToOutput;
  dng_matrix asShot;  // the first one for the white as the camera saw it, without a balance before
  std::array<double, 4> multipliers = {1, 1, 1, 1};  // the balance; the fourth channel is a second green

  // Between linear light and levels of the two spaces; only for raw pictures.
  KeptTable<1> workingEncoding, workingDecoding, outputEncoding;
  int decodingCurve = 1, outputCurve = 0;  // the numbers of the last two
  // From the settings or the camera.
  ToneCurveTables curves;

  // One entry for a level; or for each 256 levels, with one row more at the end, a row of 256 amounts: of
  // fill light from 0 in steps of 1/256, and of contrast from -100 in steps of 100/128.
  KeptTable<1> fillLight, localFillLight, contrast, localContrast;

  // Lighting by 256 levels: gains of 4096, and what darkening adds.
  std::array<int, 256> brighteningGains = {}, darkeningGains = {}, darkeningOffsets = {};
  bool isBrightening = false, isDarkening = false;
};

class RawColorRenderer {
 public:
  using LightCurve = std::array<double, 256>;

  // All that the loops need. Without both curves the lighting stays as it is.
  void Prepare(const CDevelopParams& params, const DevelopRenderRequest& request,
               const LightCurve* brightening, const LightCurve* darkening);

  // Its steps.
  void PrepareCameraColor(const CDevelopParams& params, const DevelopRenderRequest& request);
  void PrepareCurveTables(const CDevelopParams& params, const DevelopRenderRequest& request);
  void PrepareFillLightTables(const CDevelopParams& params);
  void PrepareLightEQTables(const CDevelopParams& params, const LightCurve& brightening,
                            const LightCurve& darkening);

  // Whether there are colours of the camera yet.
  bool IsPrepared() const { return m_isPrepared; }
  const RawColorTables& GetTables() const { return m_tables; }

  // Makes room above bright levels. A recovery counts as 0 to 1.
  double CompressHighlight(double level, double recovery) const;
  // So that it needn't work out logarithms each time.
  void BuildHighlightLogTable();

  static double GetBaselineExposureGain(const CDevelopParams& params, const DevelopRenderRequest& request);
  static double GetWhiteLevel(const CDevelopParams& params, const DevelopRenderRequest& request);
  // Linear, between the camera and the picture.
  static dng_color_space GetWorkingSpace(const CDevelopParams& params);
  // The request's, where it has any: those that didn't come count as 1, and the fourth as the second.
  static std::array<double, 4> GetAsShotMultipliers(const DevelopRenderRequest& request);

 private:
  void PrepareWhite(const CDevelopParams& params, const DevelopRenderRequest& request);
  void PrepareContrastTables(const CDevelopParams& params);
  void PrepareOutput(const CDevelopParams& params);

  bool m_isPrepared = false;
  RawColorTables m_tables;
  std::vector<double> m_highlightLogs;
};
