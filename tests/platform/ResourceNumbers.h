// The numbers in resources.rc that tests ask for by name.
#pragma once

inline constexpr int IDS_GREETING = 38;
inline constexpr int IDI_SPOTS = 50;
inline constexpr int IDC_SPOTS = 51;
inline constexpr int IDB_SPOTS = 52;
