// Whether two records ask for the same, stage by stage of a development.
#pragma once

struct GlobalSettings;

int IsToneEqual(const GlobalSettings& a, const GlobalSettings& b);
int IsDetailEqual(const GlobalSettings& a, const GlobalSettings& b);
int IsGeometryEqual(const GlobalSettings& a, const GlobalSettings& b);
int IsGeometryEqualWithoutCA(const GlobalSettings& a, const GlobalSettings& b);
int IsDefringeEqual(const GlobalSettings& a, const GlobalSettings& b);
