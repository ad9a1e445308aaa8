/*
 * Runs the typing field as a window: messages come into Handle, which turns keys, mouse and
 * clipboard into calls on an EditText and paints what comes out. The text and selection live in
 * m_text, while m_stops holds the places where a caret can stand, as the last Arrange laid them
 * out. Hit tests, caret steps, scrolling and painting read those stops, so a change of text, font
 * or size has to go through Arrange before they are used. Edits by the user meet in Type or Remove
 * and end in Changed, which lays out, scrolls, shows the caret and then tells the owner.
 */
#include "platform/controls/Edit.h"

#include <algorithm>
#include <utility>

#include "platform/controls/Control.h"
#include "platform/controls/DialogCodes.h"
#include "platform/controls/EditText.h"
#include "platform/controls/ScrollBars.h"
#include "platform/controls/SoftShapes.h"
#include "platform/desktop/Desktop.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/gdi/TextLayout.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {
namespace {

constexpr UINT_PTR kCaretTimer = 0x7EDC0001;  // far from what the field's owner may use
// In milliseconds: the caret is shown for this long, then hidden for as long.
constexpr UINT kCaretTime = 530;

// Character positions count UTF-16 units of m_text, and x values count pixels from the start of
// the unscrolled line.
class Edit : public Control {
 public:
  explicit Edit(HWND window)
      : Control(window), m_bars(window, [this](ScrollBars::Bar bar, int position) {
          (bar == ScrollBars::kVertical ? m_firstLine : m_left) = position;
          // Scrolling moves no caret stop, so the ranges are set anew and the window repainted
          // without another layout.
          ShowScroll();
        }) {}
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  bool IsMultiline() const { return GetStyle() & ES_MULTILINE; }
  bool IsReadOnly() const { return GetStyle() & ES_READONLY; }
  // Only a field of several lines wraps, and only without ES_AUTOHSCROLL. ScrollToCaret leaves
  // m_left alone in that case.
  bool Wraps() const { return IsMultiline() && !(GetStyle() & ES_AUTOHSCROLL); }

  // Lines and places, as they are laid out now.
  void Arrange();
  // Counts lines as laid out, so a wrapped paragraph counts as several. Relies on m_stops never
  // being empty.
  int CountLines() const { return m_stops.back().line + 1; }
  const CaretStop& FindStop(int character) const;
  const CaretStop& FindStop(int line, int x) const;
  int FindStop(POINT client) const;
  RECT GetTextArea() const;
  int GetVisibleLines() const;
  int GetStep(int from, int direction) const;

  void Paint(HDC context) override;
  void PaintLine(HDC context, int line, int y);
  void FontChanged() override;

  bool Key(int key);
  void MoveTo(int character, bool extend);
  void MoveLines(int lines, bool extend);
  void ScrollToCaret();
  void ShowScroll();
  void ShowCaret();

  void TypeUnit(char16_t unit);
  void Type(std::u16string text);
  void Remove(int from, int to);
  void Changed();
  void Copy();
  void Paste();

  LRESULT SetText(const char16_t* text);
  LRESULT CopyText(char16_t* buffer, size_t size) const;
  LRESULT GetDialogCode(const MSG* message) const;

  EditText m_text;
  int m_limit = 0;           // 0 is none
  char16_t m_firstHalf = 0;  // of a character whose second half is yet to come
  // One stop at the start, so that CountLines and FindStop have something to read before the first
  // Arrange.
  std::vector<CaretStop> m_stops = {{0, 0, 0}};
  int m_lineHeight = 1;
  int m_firstLine = 0, m_left = 0;  // what is scrolled away
  // -1 while no column is being kept. MoveTo clears it, and MoveLines sets it again afterwards.
  int m_wantedX = -1;               // where the caret goes in shorter and longer lines
  bool m_isCaretOn = false;
  ScrollBars m_bars;
};

LRESULT Edit::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  // The scroll bars see each message first, and what they use up goes no further.
  if (m_bars.Handle(message, wParam, lParam)) return 0;
  // Only mouse messages carry a place here. The macros keep the sign, which matters while the
  // mouse is captured and left of or above the window.
  POINT place = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
  switch (message) {
    case WM_CREATE: {
      const char16_t* text = reinterpret_cast<const CREATESTRUCTW*>(lParam)->lpszName;
      // A window name can be a resource number instead of a pointer, and must not be read as text
      // then. The text is set before FontChanged, whose Arrange lays it out.
      m_text.Set(text && !IS_INTRESOURCE(text) ? text : u"");
      FontChanged();
      return 0;
    }
    case WM_SIZE:
      // A new width can break lines elsewhere, so the layout comes before the search for the
      // caret.
      Arrange();
      ScrollToCaret();
      break;
    case WM_NCPAINT: {
      ClientContext context(m_window, m_font);
      // Puts the owner's colours into the context, from which the frame and the bars then take
      // them. A field that can't be typed in asks as static text does.
      AskColors(IsReadOnly() || !IsEnabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT, context);
      PaintFrame(GetBkColor(context));
      m_bars.Paint(GetBkColor(context), GetTextColor(context));
      return 0;
    }
    case WM_GETDLGCODE: return GetDialogCode(reinterpret_cast<const MSG*>(lParam));

    case WM_SETTEXT: return SetText(reinterpret_cast<const char16_t*>(lParam));
    case WM_GETTEXT: return CopyText(reinterpret_cast<char16_t*>(lParam), wParam);
    case WM_GETTEXTLENGTH: return m_text.GetLength();
    case EM_LIMITTEXT: m_limit = static_cast<int>(wParam); return 0;
    case EM_GETSEL: return MAKELPARAM(m_text.GetStart(), m_text.GetEnd());
    case EM_SETSEL: {
      int from = static_cast<int>(wParam), to = static_cast<int>(lParam);
      // A negative start drops the selection and leaves the caret where it is. Otherwise the caret
      // goes to `to`, and Select brings both ends into the text. Nothing scrolls here;
      // EM_SCROLLCARET does that.
      if (from < 0)
        m_text.MoveCaret(m_text.GetCaret(), false);
      else
        m_text.Select(from, to < 0 ? m_text.GetLength() : to);
      ShowCaret();
      return 0;
    }
    case EM_SCROLLCARET: ScrollToCaret(); return 1;

    case WM_SETFOCUS:
      Control::Handle(message, wParam, lParam);
      ShowCaret();
      Tell(EN_SETFOCUS);
      return 0;
    case WM_KILLFOCUS:
      Control::Handle(message, wParam, lParam);
      KillTimer(m_window, kCaretTimer);
      m_isCaretOn = false;
      Tell(EN_KILLFOCUS);
      return 0;
    case WM_TIMER:
      // Timers with other numbers go on to the base class.
      if (wParam != kCaretTimer) break;
      m_isCaretOn = !m_isCaretOn;
      Repaint();
      return 0;

    case WM_LBUTTONDOWN:
      SetFocus(m_window);
      // With the capture, a drag goes on marking outside the window, until the button is let go.
      SetCapture(m_window);
      MoveTo(FindStop(place), GetKeyState(VK_SHIFT) < 0);
      return 0;
    case WM_MOUSEMOVE:
      if (GetCapture() == m_window) MoveTo(FindStop(place), true);
      return 0;
    case WM_LBUTTONUP:
      if (GetCapture() == m_window) ReleaseCapture();
      return 0;
    case WM_LBUTTONDBLCLK: {
      // Goes on to the start of the next word and then back to the start of this one. In "one
      // two", a double click at 1 finds 4 and then 0, so the blank after the word is selected too.
      int end = m_text.FindWord(FindStop(place), 1);
      m_text.Select(m_text.FindWord(end, -1), end);
      ShowCaret();
      return 0;
    }

    case WM_KEYDOWN:
      if (Key(static_cast<int>(wParam))) return 0;
      break;
    case WM_CHAR:
      if (GetKeyState(VK_CONTROL) < 0 && wParam != u'\r') return 0;
      if (wParam == u'\r' && IsMultiline()) Type(u"\r\n");
      // Keys such as backspace also arrive as characters below the blank, but Key has already
      // acted on them. Enter in a field of one line ends here as well, and types nothing.
      if (wParam >= u' ' && wParam != 0x7F) TypeUnit(static_cast<char16_t>(wParam));
      return 0;
    case WM_COPY: Copy(); return 0;
    case WM_PASTE: Paste(); return 0;
    // In a read-only field the text is still copied, since only Remove refuses.
    case WM_CUT: Copy(); [[fallthrough]];
    case WM_CLEAR: Remove(m_text.GetStart(), m_text.GetEnd()); return 0;
    case WM_UNDO:
      if (IsReadOnly() || !m_text.Undo()) return FALSE;
      Changed();
      return TRUE;
    default: break;
  }
  return Control::Handle(message, wParam, lParam);
}

// Tells a dialog which keys the field keeps for itself. Enter is kept only in several lines, with
// ES_WANTRETURN or Ctrl held; otherwise the dialog may use it for its default button. The message
// can be null when the dialog asks in general.
LRESULT Edit::GetDialogCode(const MSG* message) const {
  LRESULT code = DLGC_WANTCHARS | DLGC_WANTARROWS | DLGC_HASSETSEL;
  bool isEnter = message && message->message == WM_KEYDOWN && message->wParam == VK_RETURN;
  if (isEnter && IsMultiline() && (GetStyle() & ES_WANTRETURN || GetKeyState(VK_CONTROL) < 0))
    code |= DLGC_WANTALLKEYS;
  return code;
}

LRESULT Edit::SetText(const char16_t* text) {
  m_text.Set(text ? text : u"");
  m_firstLine = m_left = 0;
  Arrange();
  Repaint();
  // Fields of several lines keep quiet: their owner did this.
  if (!IsMultiline()) {
    Tell(EN_UPDATE);
    Tell(EN_CHANGE);
  }
  return TRUE;
}

// The size includes the closing zero: with 4, "hello" gives "hel" and the result 3. With 0 nothing
// is written, not even the zero.
LRESULT Edit::CopyText(char16_t* buffer, size_t size) const {
  if (size == 0) return 0;
  size_t length = m_text.Get().copy(buffer, size - 1);
  buffer[length] = 0;
  return static_cast<LRESULT>(length);
}

void Edit::FontChanged() {
  // Arrange divides by this height through GetVisibleLines, so it is set first and kept at 1 or
  // more.
  m_lineHeight = std::max(1, GetLineHeight());
  Arrange();
  Repaint();
}

RECT Edit::GetTextArea() const {
  RECT area = GetClient();
  int margin = Scaled(3);
  area.left += margin;
  // A window narrower than its margins gets an area of width 0, not a negative one.
  area.right = std::max(area.left, area.right - margin);
  // One line stands in the middle.
  area.top += IsMultiline() ? Scaled(2) : std::max(0, (area.bottom - area.top - m_lineHeight) / 2);
  return area;
}

// Counts whole lines only: a height of 50 holds 3 lines of 16. The least is 1, which also keeps
// the bounds in ScrollToCaret in order.
int Edit::GetVisibleLines() const {
  RECT area = GetTextArea();
  return std::max(1, static_cast<int>(area.bottom - area.top) / m_lineHeight);
}

// Lays out the whole text anew and replaces m_stops, so references to old stops end here. A width
// of -1 asks for no wrapping. The first line is then pulled back if the text has become shorter.
void Edit::Arrange() {
  auto font = m_font ? FromHandle<Font>(m_font) : nullptr;
  if (!font) font = UsualFont().object;
  RECT area = GetTextArea();
  TextLayout layout(*font, IsMultiline() ? m_text.Get() : OnOneLine(m_text.Get()),
                    Wraps() ? area.right - area.left : -1);
  m_stops = layout.GetCaretStops();
  m_firstLine = std::clamp(m_firstLine, 0, std::max(0, CountLines() - GetVisibleLines()));
  m_bars.SetRange(ScrollBars::kVertical, CountLines(), GetVisibleLines(), m_firstLine);
  m_bars.SetRange(ScrollBars::kHorizontal, layout.GetWidth() + Scaled(2), area.right - area.left, m_left);
}

// The last stop at or before a character. With stops at 0, 1 and 3, character 2 gives the stop at
// 1. This needs the stops in order of character.
const CaretStop& Edit::FindStop(int character) const {
  auto after = std::ranges::upper_bound(m_stops, character, {}, &CaretStop::character);
  return after == m_stops.begin() ? *after : after[-1];
}

// The stop of a line that is nearest to x; of two equally near, the earlier. A line past either
// end becomes the first or last one, so callers may overshoot.
const CaretStop& Edit::FindStop(int line, int x) const {
  auto stops = std::ranges::equal_range(m_stops, std::clamp(line, 0, CountLines() - 1), {}, &CaretStop::line);
  return *std::ranges::min_element(stops, {}, [x](const CaretStop& stop) { return std::abs(stop.x - x); });
}

int Edit::FindStop(POINT client) const {
  RECT area = GetTextArea();
  // Division rounds towards 0, so a place just above the area would count as the first visible
  // line. With a height of 16, -1 becomes (-1 - 16) / 16 = -1, the line before, and a drag upwards
  // scrolls.
  int line = (client.y - area.top - (client.y < area.top ? m_lineHeight : 0)) / m_lineHeight + m_firstLine;
  return FindStop(IsMultiline() ? line : 0, client.x - area.left + m_left).character;
}

// To the next place where a caret can stand, over a whole line end or letter with its accents.
int Edit::GetStep(int from, int direction) const {
  // The stop's address gives its index, and so its neighbours. At either end of the text the
  // result is `from` itself, which callers take as no movement.
  auto stop = m_stops.begin() + (&FindStop(from) - m_stops.data());
  if (direction < 0) return stop == m_stops.begin() ? from : stop[-1].character;
  return stop + 1 == m_stops.end() ? from : stop[1].character;
}

void Edit::Paint(HDC context) {
  RECT client = GetClient(), area = GetTextArea();
  FillRect(context, &client,
           AskColors(IsReadOnly() || !IsEnabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT, context));
  if (!IsEnabled()) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
  SetBkMode(context, TRANSPARENT);
  // One pixel more at each side leaves room for a caret at the edge. The text itself is drawn with
  // DT_NOCLIP, so this clip is what holds it inside.
  IntersectClipRect(context, area.left - 1, area.top, area.right + 1, area.bottom);
  int last = std::min(CountLines(), m_firstLine + GetVisibleLines());
  for (int line = m_firstLine; line < last; ++line)
    PaintLine(context, line, area.top + (line - m_firstLine) * m_lineHeight);
}

// Draws a line in its plain colours, then its selected part once more on top, then the caret. The
// line's text runs from its first stop to the first stop of the next line, so it can contain the
// line end, which OnOneLine deals with.
void Edit::PaintLine(HDC context, int line, int y) {
  auto stops = std::ranges::equal_range(m_stops, line, {}, &CaretStop::line);
  int begin = stops.begin()->character;
  int end = stops.end() == m_stops.end() ? m_text.GetLength() : stops.end()->character;
  std::u16string text = OnOneLine(
      std::u16string_view(m_text.Get()).substr(static_cast<size_t>(begin), static_cast<size_t>(end - begin)));
  int left = GetTextArea().left - m_left;
  // Only the left and top edges matter, as DT_NOCLIP lets the text run out of this narrow box.
  RECT place = {left, y, left + 1, y + m_lineHeight};
  constexpr UINT kFormat = DT_SINGLELINE | DT_NOPREFIX | DT_NOCLIP;
  DrawTextW(context, text.c_str(), -1, &place, kFormat);

  // The ends are exclusive: a selection from 9 to 12 doesn't touch a line from 5 to 9. Without the
  // focus, no selection is marked.
  if (m_text.HasSelection() && HasFocus() && m_text.GetStart() < end && m_text.GetEnd() > begin) {
    int from = left + FindStop(std::max(m_text.GetStart(), begin)).x;
    int to =
        m_text.GetEnd() < end ? left + FindStop(m_text.GetEnd()).x : left + (stops.end() - 1)->x + Scaled(4);
    if (m_text.GetEnd() >= end && end == m_text.GetLength()) to = left + m_stops.back().x;
    // The whole line is drawn again from the same origin and clipped to the marked part, so
    // letters keep their places. RestoreDC takes back both the clip and the text colour, which the
    // caret uses below.
    int saved = SaveDC(context);
    IntersectClipRect(context, from, y, to, y + m_lineHeight);
    RECT marked = {from, y, to, y + m_lineHeight};
    FillRect(context, &marked, GetSysColorBrush(COLOR_HIGHLIGHT));
    SetTextColor(context, GetSysColor(COLOR_HIGHLIGHTTEXT));
    DrawTextW(context, text.c_str(), -1, &place, kFormat);
    RestoreDC(context, saved);
  }

  const CaretStop& caret = FindStop(m_text.GetCaret());
  if (!m_isCaretOn || caret.line != line) return;
  RECT bar = {left + caret.x, y, left + caret.x + std::max(1, Scaled(1)), y + m_lineHeight};
  HBRUSH brush = CreateSolidBrush(GetTextColor(context));
  FillRect(context, &bar, brush);
  DeleteObject(brush);
}

// Starts with the caret visible, and setting the timer again restarts its interval, so the caret
// doesn't vanish while it moves. Without the focus it stays off, but the repaint still shows a
// changed selection.
void Edit::ShowCaret() {
  m_isCaretOn = HasFocus();
  if (m_isCaretOn) SetTimer(m_window, kCaretTimer, kCaretTime, nullptr);
  Repaint();
}

void Edit::ShowScroll() {
  RECT area = GetTextArea();
  m_bars.SetRange(ScrollBars::kVertical, CountLines(), GetVisibleLines(), m_firstLine);
  // The widest line's last stop tells the width, so no new layout is needed.
  int width = std::ranges::max_element(m_stops, {}, &CaretStop::x)->x + Scaled(2);
  m_bars.SetRange(ScrollBars::kHorizontal, width, area.right - area.left, m_left);
  Repaint();
}

void Edit::ScrollToCaret() {
  const CaretStop& caret = FindStop(m_text.GetCaret());
  RECT area = GetTextArea();
  int width = area.right - area.left, line = caret.line;
  m_firstLine = std::clamp(m_firstLine, std::max(0, line - GetVisibleLines() + 1), line);
  if (!Wraps()) {
    // A little of what comes next is seen, too.
    int ahead = std::min(width / 4, Scaled(20));
    if (caret.x < m_left) m_left = std::max(0, caret.x - ahead);
    if (caret.x > m_left + width) m_left = caret.x - width + ahead;
  }
  ShowScroll();
}

void Edit::MoveTo(int character, bool extend) {
  m_text.MoveCaret(character, extend);
  m_wantedX = -1;
  ScrollToCaret();
  ShowCaret();
}

void Edit::MoveLines(int lines, bool extend) {
  const CaretStop& caret = FindStop(m_text.GetCaret());
  // Keeps the column over short lines: from x 80 through a line that ends at 30, the caret comes
  // back to 80 in the next long one. MoveTo forgets the column, so it is stored again after the
  // call.
  int x = m_wantedX < 0 ? caret.x : m_wantedX;
  MoveTo(FindStop(caret.line + lines, x).character, extend);
  m_wantedX = x;
}

// Returns whether the key was used; other keys go on to the base class.
bool Edit::Key(int key) {
  bool extend = GetKeyState(VK_SHIFT) < 0, isControl = GetKeyState(VK_CONTROL) < 0;
  int caret = m_text.GetCaret(), line = FindStop(caret).line;
  auto next = [&](int direction) {
    return isControl ? m_text.FindWord(caret, direction) : GetStep(caret, direction);
  };
  auto jump = [&](int direction) {
    // A selection ends where the arrow points.
    if (m_text.HasSelection() && !extend && !isControl)
      MoveTo(direction < 0 ? m_text.GetStart() : m_text.GetEnd(), false);
    else
      MoveTo(next(direction), extend);
  };
  // At the end of the text both places are the same, and Remove does nothing.
  auto remove = [&](int direction) {
    if (m_text.HasSelection())
      Remove(m_text.GetStart(), m_text.GetEnd());
    else
      Remove(std::min(caret, next(direction)), std::max(caret, next(direction)));
  };
  switch (key) {
    case VK_LEFT: jump(-1); return true;
    case VK_RIGHT: jump(1); return true;
    case VK_HOME: MoveTo(isControl ? 0 : FindStop(line, 0).character, extend); return true;
    case VK_END:
      // Far to the right of any line, yet halved so that the difference to a stop's x can't
      // overflow.
      MoveTo(isControl ? m_text.GetLength() : FindStop(line, INT32_MAX / 2).character, extend);
      return true;
    case VK_BACK: remove(-1); return true;
    case VK_DELETE:
      if (extend)
        SendMessageW(m_window, WM_CUT, 0, 0);
      else
        remove(1);
      return true;
    case VK_INSERT:
      if (isControl) Copy();
      if (extend) Paste();
      return isControl || extend;
    default: break;
  }
  if (IsMultiline()) {
    // One line less than a page, so that a line of the old view stays in sight.
    int page = std::max(1, GetVisibleLines() - 1);
    int lines = key == VK_UP ? -1 : key == VK_DOWN ? 1 : key == VK_PRIOR ? -page : key == VK_NEXT ? page : 0;
    if (lines) MoveLines(lines, extend);
    if (lines) return true;
  }
  if (!isControl) return false;
  UINT command = key == 'C'   ? WM_COPY
                 : key == 'X' ? WM_CUT
                 : key == 'V' ? WM_PASTE
                 : key == 'Z' ? WM_UNDO
                              : 0;
  // Sent as messages, so the keys take the same way as requests from outside, with the same check
  // for read-only fields.
  if (command) SendMessageW(m_window, command, 0, 0);
  if (key == 'A') SendMessageW(m_window, EM_SETSEL, 0, -1);
  return command || key == 'A';
}

// Emojis come in two halves, and only together do they fit or not.
void Edit::TypeUnit(char16_t unit) {
  // Taking the half out clears it, so a first half that is followed by anything but a second half
  // is dropped, as is a second half alone. 0xD83D is held back, and 0xDE00 then completes it.
  const char16_t first = std::exchange(m_firstHalf, 0);
  if ((unit & 0xFC00) == 0xD800)
    m_firstHalf = unit;
  else if ((unit & 0xFC00) != 0xDC00)
    Type({unit});
  else if (first)
    Type({first, unit});
}

void Edit::Type(std::u16string text) {
  if (IsReadOnly()) return;
  if (m_limit > 0) {
    // The selection is about to be replaced, so its length counts as free: a limit of 10 with 8
    // characters, 3 of them selected, leaves room for 5. If the text is already over the limit,
    // the room can be negative.
    int room = m_limit - m_text.GetLength() + m_text.GetEnd() - m_text.GetStart();
    if (static_cast<int>(text.size()) > room) text.resize(static_cast<size_t>(std::max(0, room)));
    // No half of a character, and no half of a line end.
    while (!text.empty() && ((text.back() & 0xFC00) == 0xD800 || text.back() == u'\r') &&
           room <= static_cast<int>(text.size()))
      text.pop_back();
    if (text.empty()) return;
  }
  m_text.Insert(text);
  Changed();
}

// Selects the range and replaces it with nothing, so that the removal goes through Insert and can
// be undone.
void Edit::Remove(int from, int to) {
  if (IsReadOnly() || from == to) return;
  m_text.Select(from, to);
  m_text.Insert(u"");
  Changed();
}

// Stops from before the edit are stale, so Arrange comes first. The owner is told last, when text,
// layout and caret agree, since it may read or set the text in its answer.
void Edit::Changed() {
  m_wantedX = -1;
  Arrange();
  ScrollToCaret();
  ShowCaret();
  Tell(EN_UPDATE);
  Tell(EN_CHANGE);
}

void Edit::Copy() {
  // With nothing selected, the clipboard keeps what it had.
  if (m_text.HasSelection()) GetDesktop()->SetClipboardText(m_text.GetSelected());
}

void Edit::Paste() {
  std::u16string text = GetDesktop()->GetClipboardText(), clean;
  // Line ends as this field has them: CR LF in several lines, none in one.
  for (size_t i = 0; i < text.size(); ++i) {
    bool isEnd = text[i] == u'\n' || text[i] == u'\r';
    if (isEnd && !IsMultiline()) break;
    // Steps over the CR of a pair, so that CR LF makes one line end, not two. A lone CR or LF also
    // becomes CR LF: "a\nb" gives "a\r\nb" in several lines and only "a" in one. Other control
    // characters except tabs are left out.
    if (text[i] == u'\r' && i + 1 < text.size() && text[i + 1] == u'\n') ++i;
    if (isEnd) clean += u"\r\n";
    if (text[i] >= u' ' || text[i] == u'\t') clean += text[i];
  }
  if (!clean.empty()) Type(std::move(clean));
}

}  // namespace

// Without CS_DBLCLKS the window would get no WM_LBUTTONDBLCLK, and words couldn't be selected by a
// double click.
void RegisterEdit() { RegisterControlClass(u"Edit", ControlProcedure<Edit>, CS_DBLCLKS, IDC_IBEAM); }

}  // namespace platform
