#include "develop/retouch/DrawingInstruction.h"

#include <cfloat>
#include <cmath>

#include "foundation/text/PrintText.h"
#include "foundation/text/ResourceStrings.h"
#include "platform/text/Numbers.h"

namespace {

// Reads what stands between commas, however many of them. Behind the last piece comes an empty one, and then
// the text has failed: nothing is read from there on.
class PieceReader {
 public:
  explicit PieceReader(const std::u16string& text) : m_next(text.c_str()) {}

  PieceReader& operator>>(int& number) {
    if (const char16_t* piece = Next()) number = _wtoi(piece);
    return *this;
  }
  // What a float can't hold is 0.
  PieceReader& operator>>(float& number) {
    if (const char16_t* piece = Next()) {
      const double value = _wtof(piece);
      number = std::abs(value) <= FLT_MAX ? static_cast<float>(value) : 0;
    }
    return *this;
  }
  PieceReader& operator>>(FloatPoint& point) { return *this >> point.x >> point.y; }
  // As many as the text has, whatever number it names.
  PieceReader& operator>>(std::vector<FloatPoint>& points) {
    int count = 0;
    *this >> count;
    for (int i = 0; i < count; ++i) {
      FloatPoint point = {};
      if (!(*this >> point)) break;
      points.push_back(point);
    }
    return *this;
  }
  // The number that old texts don't have yet.
  PieceReader& ReadLast(int& number, int missing) {
    if (const char16_t* piece = Next()) number = *piece ? _wtoi(piece) : missing;
    return *this;
  }

  explicit operator bool() const { return !m_hasFailed; }

 private:
  // Numbers end at the comma by themselves.
  const char16_t* Next() {
    if (m_hasFailed || m_isUsedUp) {
      m_hasFailed = true;
      return nullptr;
    }
    while (*m_next == u',') ++m_next;
    const char16_t* piece = m_next;
    m_isUsedUp = !*piece;
    while (*m_next && *m_next != u',') ++m_next;
    return piece;
  }

  const char16_t* m_next;
  bool m_isUsedUp = false, m_hasFailed = false;
};

std::u16string PrintPoints(const std::vector<FloatPoint>& points, const char16_t* format) {
  std::u16string text = Print(u"%d, ", static_cast<int>(points.size()));
  for (FloatPoint point : points) text += Print(format, point.x, point.y);
  return text;
}

void LoadName(std::u16string& name, int number) {
  std::u16string text;
  if (LoadResourceString(text, number, g_hResourceModule)) name = text;
}

}  // namespace

CAirbrushInstructions::CAirbrushInstructions() {
  ToolName = u"Airbrush";
  LoadName(DisplayName, 8211);
}

std::u16string CAirbrushInstructions::Serialize() const {
  if (Invert) return u"Invert";
  return PrintPoints(Points, u"%.12f,%.12f, ") + Print(u"%.12f, %.12f, ", Size, Feather) +
         Print(u"%d, %d, %d, %d, %d, %d,%d", Param1, Param2, BaseParam, Tool, Param3, Param5, Param6);
}

bool CAirbrushInstructions::Parse(const std::u16string& text) {
  if (text == u"Invert") {
    Invert = 1, Tool = 0;
    return true;
  }
  PieceReader reader(text);
  reader >> Points >> Size >> Feather >> Param1 >> Param2 >> BaseParam >> Tool >> Param3 >> Param5;
  return static_cast<bool>(reader.ReadLast(Param6, 100));
}

CRepairToolInstructions::CRepairToolInstructions() {
  ToolName = u"Repair";
  DisplayName = u"unknown tool name";
  LoadName(DisplayName, 8828);
  Tool = 9, Param3 = 4, Param4 = 2;
}

std::u16string CRepairToolInstructions::Serialize() const {
  return PrintPoints(Points, u"%f,%f, ") + Print(u"%f, %f, %d, ", Size, Feather, Tool) +
         Print(u"%f,%f, %f,%f, ", SourcePoint.x, SourcePoint.y, TargetPoint.x, TargetPoint.y) +
         Print(u"%d", Param6);
}

bool CRepairToolInstructions::Parse(const std::u16string& text) {
  PieceReader reader(text);
  reader >> Points >> Size >> Feather >> Tool >> SourcePoint >> TargetPoint;
  return static_cast<bool>(reader.ReadLast(Param6, 100));
}
