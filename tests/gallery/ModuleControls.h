// The module's own controls in their states, on the dark ground that they are made for.
#pragma once

#include <memory>
#include <vector>

#include "platform/classlib/GdiObjects.h"
#include "platform/classlib/Wnd.h"

class ModulePage : public CWnd {
 public:
  // In pixels at 96 dots per inch.
  static constexpr int kWidth = 620, kHeight = 540;

  ModulePage(CWnd* parent, int x, int y);

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  template <class Control>
  Control& Add(const char16_t* name, const char16_t* text, DWORD style, CRect place, DWORD exStyle = 0,
               UINT id = 0);
  void AddPushButtons(int x, int y);
  void AddFlatButtons(int x, int y);
  void AddPictures(int x, int y);
  void AddMenus(int x, int y);
  void AddLists(int x, int y);
  void AddFields(int x, int y);

  CWnd* m_chosen = nullptr;  // tells the command that came from a menu
  CBrush m_ground;
  std::vector<std::unique_ptr<CWnd>> m_controls;
};
