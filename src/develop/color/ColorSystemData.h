// What colour science has measured: how eyes answer to each wavelength, and where lights and screens lie in
// the colour diagram.
#pragma once

#include <array>

// A place in the diagram of 1931.
struct Chromaticity {
  double x = 0, y = 0;
};

// The standard observer of 1931, from 380 to 780 nm in steps of 5.
extern const std::array<std::array<double, 3>, 81> kColorMatching;

// Colours that count as lights of one temperature lie on a line through (u, v), in the diagram of 1960.
struct IsotemperatureLine {
  double mired;  // a million over the temperature
  double u, v, slope;
};
extern const std::array<IsotemperatureLine, 31> kIsotemperatureLines;

// Marks for transfer curves that aren't a plain power; 0 stands for none.
inline constexpr double kRec709Curve = 1, kSrgbEncoding = 0.00304, kSrgbDecoding = -0.00304;

struct ColorSystem {
  const char* name;
  Chromaticity red, green, blue, white;
  double gamma;  // a mark, or its inverse is the power
};
inline constexpr ColorSystem kColorSystems[] = {
    {"NTSC", {0.67, 0.33}, {0.21, 0.71}, {0.14, 0.08}, {0.3101, 0.3162}, kRec709Curve},
    {"EBU (PAL/SECAM)", {0.64, 0.33}, {0.29, 0.60}, {0.15, 0.06}, {0.312713, 0.329016}, kRec709Curve},
    {"SMPTE", {0.63, 0.34}, {0.31, 0.595}, {0.155, 0.07}, {0.312713, 0.329016}, kRec709Curve},
    {"HDTV", {0.67, 0.33}, {0.21, 0.71}, {0.15, 0.06}, {0.312713, 0.329016}, kRec709Curve},
    {"CIE", {0.7355, 0.2645}, {0.2658, 0.7243}, {0.1669, 0.0085}, {0.33333333, 0.33333333}, kRec709Curve},
    {"CIE REC 709", {0.64, 0.33}, {0.30, 0.60}, {0.15, 0.06}, {0.312713, 0.329016}, kSrgbEncoding},
    {"ADOBE RGB", {0.64, 0.33}, {0.21, 0.71}, {0.15, 0.06}, {0.312713, 0.329016}, kRec709Curve},
    {"CIE RGB", {0.735, 0.265}, {0.274, 0.717}, {0.167, 0.009}, {0.33333333, 0.33333333}, kRec709Curve},
    {"WIDE GAMUT RGB", {0.7347, 0.2653}, {0.1152, 0.8264}, {0.1566, 0.0177}, {0.3457, 0.3585}, kRec709Curve},
};

inline constexpr Chromaticity kWhitePoints[] = {
    {0.348, 0.3516},           // of no standard
    {0.3101, 0.3162},          // C
    {0.3457, 0.3585},          // D50
    {0.312713, 0.329016},      // D65
    {0.33333333, 0.33333333},  // E
    {0.4476, 0.4074},          // A
    {0.3324, 0.3474},          // D55
};
