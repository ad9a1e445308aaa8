/*
 * Fills one child window with the module's buttons, menus, lists and edit fields, so that their
 * looks can be compared side by side. The constructor makes the window and then calls one function
 * for each group; they go through Add, which scales the place, creates the control and keeps it in
 * m_controls. From then on WindowProc paints the ground, hands the controls their colours and
 * shows the number of a command chosen from a menu. Posed buttons add a fixed state to their own
 * whenever they are drawn.
 */
#include "tests/gallery/ModuleControls.h"

#include <string>

#include "platform/classlib/Dialog.h"
#include "platform/controls/SoftShapes.h"
#include "platform/controls/Static.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/text/Unicode.h"
#include "platform/window/SystemSettings.h"
#include "ui/FlatComboBox.h"
#include "ui/QELEdit.h"
#include "ui/buttons/QELButtonST.h"

using platform::Scaled;

namespace {

constexpr UINT kDialog = 90;
constexpr UINT kMenuOpens = WM_APP;  // the style of its items comes with it
constexpr COLORREF kGround = 0x252525, kText = 0xFFFFFF;

// A button that stays as it is while its picture is taken.
template <class Button>
struct Posed : Button {
  UINT state = 0;
  bool isHot = false;
  void ShowArrow() { this->m_bDrawArrow = TRUE; }

 protected:
  void DrawItem(DRAWITEMSTRUCT* item) override {
    // The bits are added to the real state, and the flag is set again at each drawing, so a change
    // in between doesn't show. A pose without bits that isn't hot leaves the drawing to the
    // button's real state.
    item->itemState |= state;
    if (isHot) this->m_bMouseOnButton = TRUE;
    Button::DrawItem(item);
  }
};

struct Pose {
  const char16_t* name;
  UINT state;
  bool isHot;
};
// The disabled pose is only drawn that way: its window stays enabled, unlike the list with
// WS_DISABLED in AddLists.
constexpr Pose kPoses[] = {{u"静止", 0, false},
                           {u"指向", 0, true},
                           {u"按下", ODS_SELECTED, true},
                           {u"焦点", ODS_FOCUS, false},
                           {u"不可用", ODS_DISABLED, false}};

// A red ball on the colour that isn't drawn.
constexpr COLORREF kTransparent = RGB(255, 0, 255);
HBITMAP MakeBall() {
  int size = Scaled(16);
  CClientDC screen(nullptr);
  // Compatible with the screen and not with the memory context, since a new one holds a monochrome
  // bitmap and would give another without colours.
  HBITMAP bitmap = CreateCompatibleBitmap(screen, size, size);
  CMemoryDC context;
  SelectedObject used(context, bitmap);
  FillSolidRect(context, {0, 0, size, size}, kTransparent);
  CBrush red(CreateSolidBrush(RGB(225, 80, 60)));
  CPen rim(CreatePen(PS_SOLID, 1, RGB(225, 80, 60)));
  SelectedObject usedBrush(context, red), usedPen(context, rim);
  Ellipse(context, 1, 1, size - 1, size - 1);
  return bitmap;
}

void LoadMenu(CButtonST& button, HWND owner, int style) {
  // There are two sizes of picture. At 96 dpi Scaled(16) is 16 and resource 101 is used; at 150%
  // it is 24 and 102 is used. At 125% it is 20, which still takes the small ones.
  int size = Scaled(16) > 20 ? 24 : 16;
  button.LoadDropDownMenu(100, owner, style, size == 24 ? 102 : 101, {size, size}, GetSysColor(COLOR_3DFACE));
}

class MenuDialog : public CDialog {
 public:
  explicit MenuDialog(CWnd* parent) : CDialog(110, parent) {}

 protected:
  BOOL OnInitDialog() override {
    // The button exists only once the dialog's window does, so it is attached here, before
    // LoadMenu works on it. The menu's owner is the dialog and not the page.
    m_menu.SubclassDlgItem(111, this);
    LoadMenu(m_menu, m_hWnd, 1);
    return CDialog::OnInitDialog();
  }

 private:
  CButtonST m_menu;
};

}  // namespace

// The places are in pixels at 96 dpi, and the groups just clear each other: six push buttons, 36
// apart and 28 high, start at 20 and end at 228, and the pictures below them start at 240.
ModulePage::ModulePage(CWnd* parent, int x, int y) : m_ground(CreateSolidBrush(kGround)) {
  Create(nullptr, u"", WS_VISIBLE | WS_CLIPCHILDREN,
         {Scaled(x), Scaled(y), Scaled(x + kWidth), Scaled(y + kHeight)}, parent, 0);
  AddPushButtons(20, 20);
  AddFlatButtons(140, 20);
  AddPictures(20, 240);
  AddMenus(20, 310);
  AddLists(380, 20);
  AddFields(380, 240);
}

LRESULT ModulePage::WindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
  auto context = reinterpret_cast<HDC>(wParam);
  switch (message) {
    case kMenuOpens: BCMenu::s_nClassicDrawMode = static_cast<int>(lParam); return 0;
    case WM_COMMAND:
      if (LOWORD(wParam) == kDialog) MenuDialog(this).DoModal();
      // A menu sends its commands with lParam 0, while a control sends its own window there. So
      // only menu items are shown, and a notification sent while the controls are still being made
      // doesn't touch m_chosen, which is null until AddMenus has run.
      if (!lParam) m_chosen->SetWindowText(u"命令 " + platform::Utf16(std::to_string(LOWORD(wParam))));
      break;
    case WM_ERASEBKGND: FillSolidRect(context, GetClientRect(), kGround); return TRUE;
    // A read-only or disabled edit field asks with WM_CTLCOLORSTATIC, so it gets the grey text.
    // Windows doesn't delete the brush returned here; it stays with the page and must live as long
    // as the controls paint.
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORSTATIC:
      SetTextColor(context, message == WM_CTLCOLOREDIT ? kText : RGB(160, 160, 160));
      SetBkColor(context, kGround);
      return reinterpret_cast<LRESULT>(static_cast<HBRUSH>(m_ground));
    case WM_CTLCOLORBTN: return reinterpret_cast<LRESULT>(static_cast<HBRUSH>(m_ground));
    default: break;
  }
  return CWnd::WindowProc(message, wParam, lParam);
}

template <class Control>
Control& ModulePage::Add(const char16_t* name, const char16_t* text, DWORD style, CRect place, DWORD exStyle,
                         UINT id) {
  auto control = std::make_unique<Control>();
  Control& added = *control;
  // The reference stays valid when the vector grows, because only the pointers in it move.
  m_controls.push_back(std::move(control));
  RECT scaled = {Scaled(place.left), Scaled(place.top), Scaled(place.right), Scaled(place.bottom)};
  added.CreateEx(exStyle, name, text, WS_CHILD | WS_VISIBLE | style, scaled, this, id);
  return added;
}

void ModulePage::AddPushButtons(int x, int y) {
  // The return type has to be a reference: plain auto would return by value, and the settings
  // would miss the button that m_controls keeps.
  auto add = [&](const char16_t* text, CRect place) -> auto& {
    auto& button = Add<Posed<CQELButtonST>>(u"Button", text, BS_PUSHBUTTON, place);
    button.SetRoundedCorners(TRUE);
    button.SetColors(0x2D2D2D, 0xC8C8C8, 0x0A0A0A, 0x2A2A2A);
    return button;
  };
  for (const Pose& pose : kPoses) {
    auto& button = add(pose.name, {x, y, x + 95, y + 28});
    button.state = pose.state;
    button.isHot = pose.isHot;
    y += 36;
  }
  add(u"边框", {x, y, x + 95, y + 28}).SetOutlineOnly(TRUE);
}

void ModulePage::AddFlatButtons(int x, int y) {
  for (const Pose& pose : kPoses) {
    for (bool isFlat : {true, false}) {
      int left = isFlat ? x : x + 110;
      auto& button = Add<Posed<CButtonST>>(u"Button", pose.name, BS_PUSHBUTTON, {left, y, left + 95, y + 28});
      button.SetFlat(isFlat);
      button.state = pose.state;
      // Only the flat ones are posed as hot, so the raised one that is pressed has ODS_SELECTED
      // alone.
      button.isHot = isFlat && pose.isHot;
      button.SetTipText(
          u"一段说明，当鼠标停在按钮上时出现。它很长，所以会在四百个像素之后换到下一行去，"
          u"而不会一直伸到屏幕外面。");
    }
    y += 36;
  }
  auto& clear = Add<Posed<CButtonST>>(u"Button", u"透明", BS_PUSHBUTTON, {x, y, x + 95, y + 28});
  clear.EnableTransparency();
  clear.SetColor(CButtonST::kNormalText, kText);
  auto& menu = Add<Posed<CButtonST>>(u"Button", u"默认", BS_DEFPUSHBUTTON, {x + 110, y, x + 205, y + 28});
  menu.SetFlat(FALSE);
  menu.ShowArrow();
}

void ModulePage::AddPictures(int x, int y) {
  const char16_t* const captions[] = {u"左边", u"上面", u"右边", u""};
  // The middle two pass one of CButtonST's own constants in place of a second bitmap; the outer
  // two have no second picture.
  const HBITMAP seconds[] = {nullptr, CButtonST::kGreyBitmap, CButtonST::kDarkerBitmap, nullptr};
  for (BYTE alignment = 0; alignment < 4; ++alignment) {
    int left = x + alignment * 80;
    auto& button = Add<CButtonST>(u"Button", captions[alignment], 0, {left, y, left + 72, y + 44});
    button.SetImageAlignment(alignment);
    button.SetBitmaps(MakeBall(), kTransparent, seconds[alignment], kTransparent);
  }
}

void ModulePage::AddMenus(int x, int y) {
  // The flat style first: only so the pictures get all their forms.
  for (int style : {1, 0}) {
    auto& button = Add<Posed<CButtonST>>(u"Button", style ? u"平面菜单" : u"经典菜单", WS_TABSTOP,
                                         {x, y, x + 95, y + 28});
    button.ShowArrow();
    LoadMenu(button, m_hWnd, style);
    // The page gets kMenuOpens with the style as lParam and sets BCMenu's draw mode from it. That
    // mode is static and so shared by both menus, which is why each has to set it anew.
    button.SetMenuNotify(m_hWnd, kMenuOpens, style);
    x += 105;
  }
  Add<CButtonST>(u"Button", u"对话框", WS_TABSTOP, {x, y, x + 95, y + 28}, 0, kDialog);
  m_chosen = &Add<CWnd>(u"Static", u"", 0, {x, y + 36, x + 95, y + 54});
}

void ModulePage::AddLists(int x, int y) {
  FlatComboColors colors = {0x252525, 0xFFFFFF, 0x646464, 0x545454, 0x474747, 0x474747, 0x474747, 0xFFFFFF};
  auto add = [&](const char16_t* text, DWORD style) -> auto& {
    auto& list = Add<CFlatComboBox>(u"ComboBox", text, style, {x, y, x + 220, y + 30});
    list.SetColors(&colors);
    // Each entry goes in at the end, so the index for SetCurSel follows the order here: 1 is the
    // second entry.
    for (auto entry : {u"公共", u"朋友的朋友", u"仅自己"}) list.InsertString(list.GetCount(), entry);
    y += 36;
    return list;
  };
  add(u"", CBS_DROPDOWNLIST).SetCurSel(1);
  add(u"", CBS_DROPDOWNLIST).SetCueBanner(u"选择一个专辑...");
  add(u"", CBS_DROPDOWNLIST | WS_DISABLED).SetCurSel(0);
  add(u"可以输入", CBS_DROPDOWN);
  // The lambda holds colors by reference, so the last list gets the new values: the struct's
  // defaults except for these two.
  colors = {};
  colors.buttonBottom = 0x505050;
  colors.text = kText;
  add(u"", CBS_DROPDOWNLIST).SetCurSel(2);
}

void ModulePage::AddFields(int x, int y) {
  constexpr DWORD kEdge = WS_EX_CLIENTEDGE;
  auto add = [&](const char16_t* text, DWORD style, int height) -> auto& {
    auto& field = Add<CQELEdit>(u"Edit", text, style, {x, y, x + 220, y + height}, kEdge);
    y += height + 10;
    return field;
  };
  add(u"夏天的照片 Summer 2024", ES_AUTOHSCROLL, 23);
  add(u"只读的文字", ES_AUTOHSCROLL | ES_READONLY, 23);
  add(u"在中间", ES_AUTOHSCROLL, 40).SetVCenter(TRUE);
  add(u"第一行\r\n第二行比较长，会在边缘处自动换行，因为这里没有水平滚动。\r\n第三行\r\n第四行\r\n第五行",
      ES_MULTILINE | ES_AUTOVSCROLL | WS_VSCROLL, 72);
}
