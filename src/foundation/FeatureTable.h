// Switches for parts of the library: compiled in, set when the module loads, read from any thread.
#pragma once

#include <array>

#include "platform/Types.h"

// The switches that the code asks for by name; menus bring their own numbers.
enum Feature : int {
  kDevelopSettings = 3,     // images are developed by settings that come with them
  kGraphicsComputing = 88,  // the library for it is looked for
  kFilterAlpha = 94,        // filters treat the alpha channel apart from the colours
};

class CFeatureTable {
 public:
  CFeatureTable();

  // Writes the defaults of the switches that were ever changed, and leaves all others.
  void ApplyDefaults();

  // An index outside the table reads as off and stores nothing.
  uint8_t Flag(int index) const;
  uint8_t ExtraFlag(int index) const;
  int SetFlag(int index, int value);

 private:
  std::array<uint8_t, 106> m_flags;
  std::array<uint8_t, 6> m_extraFlags;
};

extern CFeatureTable g_FeatureTable;

uint8_t IsFeatureEnabled(int index);
uint8_t IsExtraFeatureEnabled(int index);
int SetFeatureEnabled(int index, int value);
