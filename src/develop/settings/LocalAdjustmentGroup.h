// Adjustments that hold only where a mask says so: seven for each tool that paints the masks.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "imaging/core/DIBHandle.h"
#include "platform/Types.h"

// What an adjustment may change, one by one or any of it.
enum LocalProperty {
  kAnyLocalChange,
  kLocalExposure,
  kLocalFillLight,
  kLocalContrast,
  kLocalSaturation,
  kLocalClarity,
  kLocalSharpness,
  kLocalSharpening,
  kLocalBlur,
  kLocalNoiseReduction,
};

struct LocalAdjustmentValues {
  double Exposure = 0;  // in EV
  double FillLight = 0;
  int Contrast = 0;
  int Saturation = 0;
  int Clarity = 0;
  int Sharpness = 0;  // below 0 blurs
  int LocalNoiseReduction = 0;
  int Feathering = 0;  // of a radial gradient's edge
  int ShowMask = 0;    // the mask is laid over the picture

  bool Changes(int property) const;
};

struct LocalAdjustment : LocalAdjustmentValues {
  CDIBHandle Mask;  // 8 bits of grey, which weigh the adjustment by m / 255
  int Enabled = 0;  // the entry is in use,
  int Active = 0;   // and takes effect
  std::vector<std::u16string> Strokes;

  static int ValuesDiffer(const LocalAdjustmentValues& a, const LocalAdjustmentValues& b);
  // Whether two entries, whose masks are in these states, make different pictures.
  static int EffectChanged(const LocalAdjustment& a, const LocalAdjustment& b, int stateA, int stateB);

  bool IsMaskedAndActive() const { return Mask && Active; }
  bool IsInUse() const { return IsMaskedAndActive() && Enabled; }
};

enum LocalToolKind { kBrushTool = 2, kGradientTool = 3, kRadialGradientTool = 4 };
enum LocalMaskKind { kTuningMasks = 2, kDetailMasks = 3 };

struct LocalAdjustmentGroup {
  std::array<LocalAdjustment, 7> Entries;
  int Active = 0;
  int Version = 9;
  int MaskColor = 0xFF;    // of the mask that is shown, 0x00BBGGRR
  RECT UpdateRect = {};    // in pixels of the whole picture: only this part is rendered; empty: all of it
  RECT MaskRect = {};      // the same part in pixels of the masks
  int FastExposure = 0;    // powers of 2 may be approximated
  int SelectedEntry = -1;  // the one that is rendered anew within UpdateRect
  int ToolKind = 0;        // the two kinds together tell a record's groups apart
  int MaskKind = 0;
  int MaskState = 0;  // 1 while the masks lie upright, and not as the sensor does

  // Switches all entries off and takes their masks and strokes. Their values stay, and so do the kinds and
  // the state of the masks.
  void Reset();

  // What the masks look like makes no difference, but for their colour.
  bool operator==(const LocalAdjustmentGroup& other) const;

  // Entries and strokes that don't exist are passed over; their text is empty.
  void AddStroke(size_t entry, const std::u16string& text);
  std::u16string GetStrokeText(size_t entry, size_t stroke) const;
  void SetEntry(size_t entry, const CDIBHandle& mask, const LocalAdjustmentValues& values, int enabled,
                int active);

  // Whether there is something to render: a change, or a mask to show.
  int HasActiveAdjustment() const;
  int HasActiveProperty(int property) const;
  // The first entry whose mask is to be shown, or -1.
  int FindFlaggedMaskEntry() const;
  // Turns the masks by so many degrees against the clock, right angles only, and drops those that have no
  // use. 0, and nothing has changed, when that fails.
  int RotateMasks(int angle);
  // The size of the last mask; 0, and the size unchanged, when there is none.
  int GetMaskSize(SIZE& size) const;
};
