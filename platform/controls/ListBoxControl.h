// The window behind a list box, and behind the list that drops down from a combo box.
#pragma once

#include <string>
#include <vector>

#include "platform/controls/Control.h"
#include "platform/controls/ScrollBars.h"

namespace platform {

class ListBoxControl : public Control {
 public:
  explicit ListBoxControl(HWND window);
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 protected:
  int Count() const { return static_cast<int>(m_items.size()); }
  int GetSelected() const { return m_selected; }
  const std::u16string& GetItemText(int index) const { return m_items[static_cast<size_t>(index)]; }
  int FindItem(POINT client) const;  // -1 where there is none
  // Also brings it into view.
  void Select(int index);
  // As far up as the selected item allows.
  void ScrollUp();
  // The item that a key leads to from the selected one; -1 for other keys.
  int FollowKey(int key) const;
  virtual int MeasureItem() const;
  // On its background, in the context's colour.
  virtual void PaintItem(HDC context, int index, RECT row) const;
  ScrollBars m_bars;

 private:
  bool IsItem(WPARAM index) const { return index < m_items.size(); }
  int GetVisibleItems() const;
  int Insert(int index, const char16_t* text);
  int InsertSorted(const char16_t* text);
  int Find(int after, std::u16string_view text, bool isWhole) const;
  void Choose(int index);
  void Arrange();
  void Paint(HDC context) override;
  void FontChanged() override;

  std::vector<std::u16string> m_items;
  int m_selected = -1;
  int m_top = 0, m_left = 0;  // what is scrolled away: items, and pixels
  int m_itemHeight = 1, m_extent = 0;
  DWORD m_wantedBars;  // shown only while they are of use
};

}  // namespace platform
