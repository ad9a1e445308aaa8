/*
 * Edits a text through its selection and keeps a stack of changes to undo. Insert is the one way
 * to edit: it replaces the selection and records the place, what was removed and what was put in.
 * Undo takes the newest change off and reverses it, and Set replaces the whole text and empties
 * the stack.
 */
#include "platform/controls/EditText.h"

#include <algorithm>

namespace platform {

void EditText::Set(std::u16string text) {
  m_text = std::move(text);
  m_anchor = m_caret = 0;
  // The recorded places belong to the old text and would be wrong in the new one.
  m_changes.clear();
}

// Keeps both ends between 0 and the length, on which the other methods rely. The anchor may lie
// after the caret.
void EditText::Select(int anchor, int caret) {
  m_anchor = std::clamp(anchor, 0, GetLength());
  m_caret = std::clamp(caret, 0, GetLength());
}

void EditText::Insert(const std::u16string& text) {
  // Recorded before the text changes, while the removed part can still be read.
  Change change = {GetStart(), GetSelected(), text};
  if (change.removed.empty() && text.empty()) return;
  m_text.replace(static_cast<size_t>(change.place), change.removed.size(), text);
  m_anchor = m_caret = change.place + static_cast<int>(text.size());
  // What is typed in one go is taken back in one go.
  bool isCharacter = text.size() == 1 || (text.size() == 2 && (text[0] & 0xFC00) == 0xD800);
  if (!m_changes.empty() && change.removed.empty() && isCharacter) {
    Change& last = m_changes.back();
    // Joins a character to the last change if it begins where that one's insertion ended. Typing
    // "ab", Enter, "cd" leaves two changes, "ab" and "\r\ncd", because a line end isn't a
    // character but letters may follow it.
    if (!last.inserted.empty() && last.place + static_cast<int>(last.inserted.size()) == change.place) {
      last.inserted += text;
      return;
    }
  }
  m_changes.push_back(std::move(change));
}

bool EditText::Undo() {
  if (m_changes.empty()) return false;
  Change last = std::move(m_changes.back());
  m_changes.pop_back();
  // Changes are undone newest first, so the text is again as this one left it and its place fits.
  // What comes back is selected.
  m_text.replace(static_cast<size_t>(last.place), last.inserted.size(), last.removed);
  Select(last.place, last.place + static_cast<int>(last.removed.size()));
  return true;
}

// Blanks are all units up to the space, line ends and tabs included. In "one two", 1 leads forward
// to 4, and 5 leads back to 4, then 4 to 0. `from` has to lie within the text.
int EditText::FindWord(int from, int direction) const {
  auto isBlank = [&](int place) { return m_text[static_cast<size_t>(place)] <= u' '; };
  int place = from;
  if (direction < 0) {
    while (place > 0 && isBlank(place - 1)) --place;
    while (place > 0 && !isBlank(place - 1)) --place;
  } else {
    while (place < GetLength() && !isBlank(place)) ++place;
    while (place < GetLength() && isBlank(place)) ++place;
  }
  return place;
}

}  // namespace platform
