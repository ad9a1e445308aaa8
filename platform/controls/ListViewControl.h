// The window behind a list view: pictures in a grid, or rows under columns with titles.
#pragma once

#include <string>
#include <vector>

#include "platform/controls/Control.h"
#include "platform/controls/ListView.h"
#include "platform/controls/ScrollBars.h"

namespace platform {

class ListViewControl : public Control {
 public:
  explicit ListViewControl(HWND window);
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  struct Item {
    std::vector<std::u16string> texts;  // as far as they are set
    bool isAskedFor = false;            // the other ones come from the listener
    int image = -1;
    LPARAM data = 0;
    UINT state = 0;
  };
  struct Column {
    std::u16string title;
    int width, subItem;
  };

  bool IsReport() const { return (GetStyle() & LVS_TYPEMASK) == LVS_REPORT; }
  bool IsItem(WPARAM index) const { return index < m_items.size(); }
  int Count() const { return static_cast<int>(m_items.size()); }

  int Insert(const LVITEMW& request);
  void SetParts(Item& item, const LVITEMW& request);
  std::u16string GetItemText(int index, int subItem) const;
  void Sort(PFNLVCOMPARE compare, LPARAM data);
  bool ReadParts(LVITEMW& request) const;
  int FindNext(int after, UINT state) const;
  int InsertColumn(int index, const LVCOLUMNW& request);
  void SetColumnWidth(size_t number, int width);

  // What the user or a caller selects. Each item that changes is told of.
  void SetState(int index, UINT state, UINT mask);
  void ChangeState(int index, UINT state, UINT mask);
  void Choose(int index, bool toggles, bool extends);
  int FollowKey(int key) const;
  void ToggleCheck(int index);
  void Press(POINT place, bool isDouble, bool toggles, bool extends);

  // Where things lie in the client area.
  int GetRowWidth() const;
  int GetHeaderHeight() const;
  int GetItemsPerRow() const;
  int GetRowsPerPage() const;
  SIZE GetCell() const;
  RECT GetPlace(int index) const;
  // What stands in front of a row's first text, from the row's left end.
  bool HasChecks() const { return IsReport() && (m_extendedStyle & LVS_EX_CHECKBOXES); }
  int GetCheckEnd() const;
  int GetTextStart() const;
  int HitTest(LVHITTESTINFO& test) const;
  void ShowItem(int index);
  void Arrange();
  void FontChanged() override;

  LRESULT Notify(UINT code, NMHDR& header) const;
  void PaintChanges();
  void PaintItem(HDC context, int index) const;
  void PaintRow(HDC context, int index, RECT row) const;
  void PaintHeader(HDC context) const;
  void PaintAround();

  std::vector<Item> m_items;
  std::vector<Column> m_columns;
  HIMAGELIST m_images = nullptr, m_smallImages = nullptr;
  DWORD m_extendedStyle = 0;
  SIZE m_spacing;
  int m_lineHeight = 1;
  POINT m_scrolled = {0, 0};
  int m_anchor = 0;  // where a selection of several begins
  ScrollBars m_bars;
};

}  // namespace platform
