// A list to walk through the disk with: one open folder with the folders that it lies in above it, and those
// that it holds below. The window's text is the path of the selected one; setting it opens that folder.
#pragma once

#include "platform/controls/ListBoxControl.h"

namespace platform {

class FolderList : public ListBoxControl {
 public:
  using ListBoxControl::ListBoxControl;
  static constexpr char16_t kClass[] = u"FolderList";
  static void Register();

  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 protected:
  int MeasureItem() const override;
  void PaintItem(HDC context, int index, RECT row) const override;

 private:
  bool Open(const std::u16string& path);
  std::u16string GetPath(int index) const;
  int GetDepth(int index) const;

  std::vector<std::u16string> m_chain;  // the paths from the drive to the open folder
};

}  // namespace platform
