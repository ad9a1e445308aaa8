// The selected photos as boxes with their thumbnails.
#pragma once

#include <vector>

#include "platform/classlib/Controls.h"
#include "platform/classlib/GdiObjects.h"
#include "uploader/controls/ThumbnailLoader.h"

class CUploadThumbnailList : public CListCtrl {
 public:
  explicit CUploadThumbnailList(const HostCallbacks* host);
  ~CUploadThumbnailList() override;

  // Takes over the dialog's list control.
  virtual BOOL Initialize(UINT id, CWnd* parent);
  virtual void AddItem(const CString& path, void* data);
  virtual void RemoveAllItems();

  virtual void RotateSelectedRight() { RotateSelected(true); }
  virtual void RotateSelectedLeft() { RotateSelected(false); }
  virtual void MoveSelectedDown() { MoveSelected(1); }
  virtual void MoveSelectedUp() { MoveSelected(-1); }

  virtual void SetItemMarked(int index, bool marked);
  virtual void SetItemColors(int index, COLORREF color, COLORREF selected);
  virtual void ResetItemColors(int index) { SetItemColors(index, m_crItem, m_crSelectedItem); }
  // These two are for photos that are added afterwards.
  virtual void SetItemColor(COLORREF color) { m_crItem = color; }
  COLORREF GetItemColor() const { return m_crItem; }
  virtual void SetSelectedItemColor(COLORREF color) { m_crSelectedItem = color; }
  COLORREF GetSelectedItemColor() const { return m_crSelectedItem; }
  virtual void SetBackgroundColor(COLORREF color);
  COLORREF GetBackgroundColor() const { return m_crBackground; }

  // -1, or null, when nothing is selected.
  int GetSelectedIndex() const;
  void* GetSelectedData() const { return GetItemDataAt(GetSelectedIndex()); }
  void* GetItemDataAt(int index) const;
  // Goes round at the end. TRUE unless it has got to the last one, or the first.
  BOOL SelectNext();
  BOOL SelectPrevious();
  BOOL IsLastSelected() const { return GetSelectedIndex() == GetItemCount() - 1; }
  BOOL IsFirstSelected() const { return GetSelectedIndex() == 0; }

 protected:
  const MessageMap* GetMessageMap() const override { return &messageMap; }
  static const MessageMap messageMap;
  virtual void DrawListItem(const NMCUSTOMDRAW& draw);

 private:
  struct Entries;
  void OnCustomDraw(NMHDR* header, LRESULT* result);
  void OnItemChanged(NMHDR* header, LRESULT* result);
  LRESULT OnEraseBkgnd(WPARAM context, LPARAM);

  void RotateSelected(bool right);
  void MoveSelected(int by);
  BOOL Step(int by);
  void Select(int index, bool selected);
  void Redraw(int index) const;
  CRect GetItemBounds(int index) const;
  void FindFirstVisible();
  void DrawThumbnail(HDC context, CRect box, CThumbnailItem& item, COLORREF ground) const;
  bool IsValid(int index) const { return index >= 0 && index < static_cast<int>(m_items.size()); }

  std::vector<std::shared_ptr<CThumbnailItem>> m_items;  // in the order of the list
  std::shared_ptr<ThumbnailLoader> m_loader;
  HIMAGELIST m_cells = nullptr;  // empty; its size makes that of the boxes
  COLORREF m_crBackground = 0xFFFFFF, m_crItem = 0xFFFFFF, m_crSelectedItem = 0xFFFFFF;
};
