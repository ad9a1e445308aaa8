#pragma once

inline constexpr int IDS_GREETING = 38;
