/*
 * Passes success on, and reports a failure under a joined name such as
 * "CD2DEffectClarity::SetGraph".
 */
#include "d2d/effects/EffectPlace.h"

#include <string>

#include "d2d/Direct2DUtils.h"

bool EffectPlace::Succeeded(HRESULT result, int line) const {
  if (SUCCEEDED(result)) return true;
  if (!unit) return false;
  const std::string function = std::string("C") + unit + "::" + operation;
  return D2DPlace{unit, function.c_str()}.Succeeded(result, line);
}
