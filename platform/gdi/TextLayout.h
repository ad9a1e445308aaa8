// A text in one font, broken into lines, measured and ready to draw.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/gdi/Objects.h"

using PangoLayout = struct _PangoLayout;
using PangoLayoutLine = struct _PangoLayoutLine;

namespace platform {

// A place where a caret can stand: before that character, so far from the left end of the line.
struct CaretStop {
  int line, character, x;
};

class TextLayout {
 public:
  // Lines end at the text's own line ends and, with a `breakWidth`, between words that don't fit it.
  TextLayout(const Font& font, std::u16string_view text, int breakWidth = -1);

  int CountLines() const;
  int GetWidth(int line) const;
  // Of the widest line.
  int GetWidth() const;

  // In the order of the text; the last one is behind it.
  std::vector<CaretStop> GetCaretStops() const;

  // Draws a line with its left end and its base there on the surface. Text that is underlined or struck out
  // gets its strokes.
  void Draw(const DrawingState& dc, int line, int x, int baseline) const;
  // Underlines one character, if it stands on that line.
  void Underline(const DrawingState& dc, int line, int x, int baseline, int character) const;

 private:
  struct Release {
    void operator()(PangoLayout* layout) const;
  };
  PangoLayoutLine* GetLine(int line) const;
  void DrawStroke(const DrawingState& dc, int left, int right, int y) const;

  const Font& m_font;
  std::u16string m_text;
  std::unique_ptr<PangoLayout, Release> m_layout;
};

// Line ends become blanks.
std::u16string OnOneLine(std::u16string_view text);

// How far a line reaches above and below its base, for letters of height 1.
struct LineReach {
  double above, below;
};
LineReach MeasureLines();

}  // namespace platform
