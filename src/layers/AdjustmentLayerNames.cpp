/*
 * Builds the global table of names at start-up; each constructor call turns both its arguments
 * into strings through WStringFromTextOrId.
 */
#include "layers/AdjustmentLayerNames.h"

#include "foundation/StartOrder.h"
#include "foundation/text/ResourceStrings.h"

START_ORDER(kStartAdjustmentLayerNames) CAdjustmentLayerNames g_AdjustmentLayerNames;

AdjustmentLayerName::AdjustmentLayerName(const char16_t* element, const char16_t* version)
    : element(WStringFromTextOrId(element)), version(WStringFromTextOrId(version)) {}
