// The text of an edit field with its selection, and the way back.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

namespace platform {

class EditText {
 public:
  const std::u16string& Get() const { return m_text; }
  int GetLength() const { return static_cast<int>(m_text.size()); }
  // Forgets the way back, and puts the caret before all.
  void Set(std::u16string text);

  int GetCaret() const { return m_caret; }
  int GetStart() const { return std::min(m_anchor, m_caret); }
  int GetEnd() const { return std::max(m_anchor, m_caret); }
  bool HasSelection() const { return m_anchor != m_caret; }
  std::u16string GetSelected() const {
    return m_text.substr(static_cast<size_t>(GetStart()), static_cast<size_t>(GetEnd() - GetStart()));
  }
  // Both are brought into the text.
  void Select(int anchor, int caret);
  void MoveCaret(int caret, bool extend) { Select(extend ? m_anchor : caret, caret); }

  // In place of what is selected.
  void Insert(const std::u16string& text);
  bool Undo();

  // Where a word begins before or after that place.
  int FindWord(int from, int direction) const;

 private:
  struct Change {
    int place;
    std::u16string removed, inserted;
  };

  std::u16string m_text;
  int m_anchor = 0, m_caret = 0;
  std::vector<Change> m_changes;
};

}  // namespace platform
