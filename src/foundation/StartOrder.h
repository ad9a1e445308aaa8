// The order in which the module's globals are built while a host loads it. They are destroyed in reverse when
// the host lets the module go. An object of a class takes its place with START_ORDER before its definition:
//
//   START_ORDER(kStartThreadTable) CThreadTable g_threads;
//
// Objects that share a step stand in one file, in their own order. Globals without a place come after all of
// these, in no order that anything may rely on.
#pragma once

#define START_ORDER(step) __attribute__((init_priority(step)))

enum StartOrder {
  kStartImageAllocator = 110,
  kStartRawSettingsCache = 120,
  kStartOpenClContext = 130,
  kStartD2DFactory = 140,
  kStartQuarantine = 150,
  kStartNavigatorState = 180,
  kStartThreadTable = 190,
  kStartMenus = 200,
  kStartFeatureTable = 210,
  kStartLensLibraryLock = 220,
  kStartDebugImageView = 230,
  kStartAdjustmentLayerNames = 240,
  kStartPlugInInfo = 250,
  kStartHostText = 260,
  kStartPlugInManager = 270,
  kStartApplication = 280,
  kStartUploadThumbnails = 290,
};
