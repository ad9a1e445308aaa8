/*
 * Reads curves from command documents, first through the shared list of fields and then node by
 * node, and makes the straight table that a new record starts with.
 */
#include "layers/CurvesSettings.h"

#include "foundation/text/PrintText.h"

namespace {

// Command documents have the nodes of "Red" as NumRedNodes, RedNodesX0, RedNodesY0 and so on.
void ReadNodes(CCommandXMLParser& document, const char16_t* color, std::vector<DoublePoint>& nodes) {
  int count;
  // A count that is missing or out of range keeps the old nodes, while 0 empties the list.
  if (!document.GetInt(Print(u"Num%sNodes", color).c_str(), count) || count < 0 || count > kMaxXmlArraySize)
    return;
  nodes.resize(count);
  for (int i = 0; i < count; ++i) {
    document.GetFloat(Print(u"%sNodesX%d", color, i).c_str(), nodes[i].x);
    document.GetFloat(Print(u"%sNodesY%d", color, i).c_str(), nodes[i].y);
  }
}

}  // namespace

RealList CurvesAdjustment::MakeRamp() {
  // The last value is exactly 1 from the start and the loop stops before it, so rounding can't
  // move the end.
  RealList ramp = {std::vector<float>(256, 1)};
  for (size_t i = 0; i < 255; ++i) ramp[i] = static_cast<float>(i) * (1 / 255.0f);
  return ramp;
}

void CAdjustmentLayerCurvesSettings::ReadParameters(CCommandXMLParser& document) {
  TAdjustmentSettings::ReadParameters(document);
  ReadNodes(document, u"Blue", BlueNodeValues);
  ReadNodes(document, u"Red", RedNodeValues);
  ReadNodes(document, u"Green", GreenNodeValues);
  ReadNodes(document, u"RGB", RGBNodeValues);
}
