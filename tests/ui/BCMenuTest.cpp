/*
 * Exercises BCMenu on menu handles: loading from resources, inserting, changing and removing
 * items, measuring and drawing them. The class keeps a BCMenuData record in the item data of its
 * entries, and Describe compares record and item, so a test sees when the two have drifted apart.
 * Drawing goes through Picture, which calls DrawItem directly and lets the test read single
 * pixels. Draw mode and version code are static in BCMenu, so the fixture puts them back after
 * each test.
 */
#include "ui/menu/BCMenu.h"

#include "platform/Setup.h"
#include "platform/gdi/Shapes.h"
#include "platform/text/Unicode.h"
#include "platform/window/SystemSettings.h"
#include "tests/Canvas.h"

namespace {

using platform::Utf8;

CString TextOf(BCMenu& menu, int position) {
  CString text = u"none";
  menu.GetItemText(static_cast<UINT>(position), text, MF_BYPOSITION);
  return text;
}

// The texts of the records, each behind "!" when its item doesn't carry it.
std::string Describe(BCMenu& menu) {
  std::string all;
  for (int i = 0; i < GetMenuItemCount(menu); ++i) {
    MENUITEMINFOW info = {.cbSize = sizeof(info), .fMask = MIIM_DATA};
    GetMenuItemInfoW(menu, static_cast<UINT>(i), TRUE, &info);
    BCMenuData* record = BCMenuData::FromItemData(info.dwItemData);
    all += (record && record->GetText() == TextOf(menu, i) ? "" : "!") + Utf8(TextOf(menu, i)) + ",";
  }
  // The position just past the last item must give no text; a "+" in the result shows that it did.
  CString extra;
  if (menu.GetItemText(static_cast<UINT>(GetMenuItemCount(menu)), extra, MF_BYPOSITION)) all += "+";
  return all;
}

class BCMenuTest : public testing::Test {
 protected:
  void SetUp() override { m_menu.Attach(CreatePopupMenu()); }
  void TearDown() override {
    BCMenu::s_nClassicDrawMode = 0;
    BCMenu::s_nWindowsVersionCode = BCMenu::GetWindowsVersionCode();
  }
  // Lines are "-".
  void Fill(std::initializer_list<const char16_t*> texts) {
    // Lines get command 0 and use up no number: "a", "-", "b" become 10, 0 and 11.
    UINT command = 10;
    for (const char16_t* text : texts) {
      bool isLine = CString(text) == u"-";
      m_menu.AppendItem(text, MF_STRING, isLine ? 0 : command++);
    }
  }
  BCMenu m_menu;
};

TEST_F(BCMenuTest, LoadsABarOfTextsAboveDrawnMenus) {
  BCMenu bar;
  ASSERT_TRUE(bar.LoadMenu(100));
  EXPECT_EQ(GetMenuStringW(bar, 0, nullptr, 0, MF_BYPOSITION), 6) << "a plain text";
  BCMenu* file = bar.GetSubMenuObjectByText("文件(&F)");
  ASSERT_TRUE(file);
  EXPECT_EQ(GetMenuItemCount(*file), 4);
  EXPECT_EQ(GetMenuStringW(*file, 0, nullptr, 0, MF_BYPOSITION), 0) << "drawn";
  EXPECT_TRUE(file->IsRegistered());

  // Accelerators begin behind the widest label.
  CClientDC screen(nullptr);
  auto width = [&](const CString& text) {
    SIZE size = {};
    GetTextExtentPoint32W(screen, text.c_str(), static_cast<int>(text.size()), &size);
    return size.cx;
  };
  CString open = TextOf(*file, 0), label = open.substr(0, open.find(u'\t'));
  EXPECT_EQ(Utf8(open.substr(label.size())), "\tCtrl+O");
  // The label is filled up with just enough padding: at full length it is at least as wide as the
  // other label and a space, and with its last character gone it falls short.
  EXPECT_GE(width(label), width(TextOf(*file, 1) + u' '));
  label.pop_back();
  EXPECT_LT(width(label), width(TextOf(*file, 1) + u' '));

  // Loading again must destroy the former submenus and take them off the list of registered ones,
  // so the old handle is kept to ask about.
  HMENU old = *file;
  EXPECT_TRUE(bar.LoadMenu(100));
  EXPECT_FALSE(IsMenu(old) || BCMenu::IsRegisteredMenu(old));
  EXPECT_FALSE(bar.LoadMenu(999));
}

TEST_F(BCMenuTest, TakesItemsWithTheLinesBesideThem) {
  // In separators, 1 takes the line behind the item and 2 the one in front. For "a", with no line
  // in front, 2 takes nothing and 3 just the line behind. The result is the position the item had,
  // or -1 when no text matches, and then nothing is removed.
  struct {
    const char16_t* text;
    int separators, result;
    const char* left;
  } rows[] = {{u"b", 0, 2, "a,,,c,"}, {u"b", 1, 2, "a,,c,"}, {u"b", 3, 2, "a,c,"},
              {u"a", 2, 0, ",b,,c,"}, {u"a", 3, 0, "b,,c,"}, {u"x", 3, -1, "a,,b,,c,"}};
  for (auto& row : rows) {
    for (bool isDelete : {false, true}) {
      BCMenu menu;
      menu.Attach(CreatePopupMenu());
      UINT command = 10;
      for (auto text : {u"a", u"", u"b", u"", u"c"}) menu.AppendItem(text, 0, *text ? command++ : 0);
      int result = isDelete ? menu.DeleteItemByText(row.text, row.separators)
                            : menu.RemoveItemByText(row.text, row.separators);
      EXPECT_EQ(result, row.result) << Utf8(row.text) << row.separators;
      EXPECT_EQ(Describe(menu), row.left) << Utf8(row.text) << row.separators;
    }
  }
}

TEST_F(BCMenuTest, ChangesAllItemsOfACommandAndKeepsTheirState) {
  BCMenu* below = m_menu.AppendPopup(u"more");
  below->AppendItem(u"first", 0, 7);
  m_menu.AppendItem(u"second", 0, 7);
  CheckMenuItem(*below, 7, MF_CHECKED);
  // A null text leaves the labels alone, which matters because command 7 stands in two menus with
  // different texts.
  EXPECT_TRUE(m_menu.ModifyItem(nullptr, 7, -1));
  EXPECT_EQ(Describe(*below) + Describe(m_menu), "first,more,second,") << "each has its own text";
  EXPECT_EQ(GetMenuState(*below, 0, MF_BYPOSITION) & MF_CHECKED, MF_CHECKED);
  EXPECT_TRUE(m_menu.ModifyItem("neu", 7, -1));
  EXPECT_EQ(Describe(*below) + Describe(m_menu), "neu,more,neu,");

  // Unlike the system's RemoveMenu, which leaves a submenu alive, this one must destroy it.
  // Afterwards the test asks by handle and doesn't touch below again.
  HMENU handle = *below;
  EXPECT_TRUE(m_menu.RemoveMenu(0, MF_BYPOSITION));
  EXPECT_FALSE(IsMenu(handle) || BCMenu::IsRegisteredMenu(handle));
  EXPECT_TRUE(m_menu.DeleteMenu(7, MF_BYCOMMAND));
  EXPECT_FALSE(m_menu.DeleteMenu(7, MF_BYCOMMAND));
  EXPECT_EQ(Describe(m_menu), "");
  EXPECT_FALSE(m_menu.ModifyItem(u"x", 7, -1));
}

TEST_F(BCMenuTest, CatchesUpWithWhatOthersDid) {
  Fill({u"a", u"-", u"b"});
  m_menu.AppendItem(u"c", 0, 11);  // the command of b, too
  // These two calls go past BCMenu, which has to catch up by itself. The items a, -, b, c become
  // &new, a, -, b, c, and position 3 is then b, so command 11 must lead to the record of c.
  InsertMenuW(m_menu, 0, MF_BYPOSITION, 5, u"&new");
  ::RemoveMenu(m_menu, 3, MF_BYPOSITION);
  EXPECT_EQ(BCMenu::FindMnemonicItem('N', MF_POPUP, &m_menu), MAKELPARAM(0, MNC_EXECUTE)) << "syncs first";
  EXPECT_EQ(Describe(m_menu), "&new,a,-,c,");
  EXPECT_EQ(GetMenuItemID(m_menu, 2), 0u) << "a line has no command";
  EXPECT_EQ(m_menu.FindItemData(11)->GetText(), u"c");
  // The answer 0 means no match: "a" has no mnemonic, the flags lack MF_POPUP, or there is no
  // menu.
  EXPECT_EQ(BCMenu::FindMnemonicItem('a', MF_POPUP, &m_menu), 0);
  EXPECT_EQ(BCMenu::FindMnemonicItem('n', 0, &m_menu), 0);
  EXPECT_EQ(BCMenu::FindMnemonicItem('n', MF_POPUP, nullptr), 0);
  // Two of one command: the one that is named goes with its own record.
  m_menu.AppendItem(u"d", 0, 11);
  m_menu.RemoveMenu(4, MF_BYPOSITION);
  EXPECT_EQ(Describe(m_menu), "&new,a,-,c,");
}

TEST_F(BCMenuTest, InsertsWhereItCan) {
  Fill({u"a", u"b"});
  // By position, a number past the end appends. By command, the item must exist: 11 is b, while 99
  // is nowhere and nothing gets inserted.
  EXPECT_TRUE(m_menu.InsertItem(100, u"end", MF_BYPOSITION, 20)) << "behind the end";
  EXPECT_TRUE(m_menu.InsertItem(11, u"before b", 0, 21));
  EXPECT_FALSE(m_menu.InsertItem(99, u"nowhere", 0, 22));
  EXPECT_EQ(Describe(m_menu), "a,before b,b,end,");
}

// Plays the part of the window that owns the menu: Draw fetches record and command of an item,
// builds the DRAWITEMSTRUCT for a row of 60 by 22 pixels and hands it to the menu.
class Picture : public tests::Picture {
 public:
  using tests::Picture::Picture;
  void Draw(BCMenu& menu, int position, UINT state) {
    MENUITEMINFOW info = {.cbSize = sizeof(info), .fMask = MIIM_DATA | MIIM_ID};
    GetMenuItemInfoW(menu, static_cast<UINT>(position), TRUE, &info);
    DRAWITEMSTRUCT item = {ODT_MENU, 0, info.wID, ODA_DRAWENTIRE, state, nullptr, *this, {0, 0, 60, 22}, 0};
    item.hwndItem = reinterpret_cast<HWND>(static_cast<HMENU>(menu));
    item.itemData = info.dwItemData;
    menu.DrawItem(&item);
  }
  COLORREF At(int x, int y) const { return GetPixel(*this, x, y); }
};

TEST_F(BCMenuTest, TakesPicturesFromToolbars) {
  constexpr COLORREF kRed = RGB(255, 0, 0);
  BCMenu::s_nClassicDrawMode = 1;
  BCMenu bar;
  bar.LoadMenu(100);
  bar.SetImageBackground(RGB(192, 192, 192));  // as the bitmap has it, before its greys become the system's
  ASSERT_TRUE(bar.AddToolbarImages(101));
  BCMenu* file = bar.GetSubMenuObjectByText(u"文件(&F)");
  int slot = file->FindItemData(201)->m_nSharedImageIndex;
  EXPECT_GE(slot, 0);
  // Both menus have command 201 and must share one slot rather than hold a picture each.
  EXPECT_EQ(bar.GetSubMenuObjectByText(u"更多(&M)")->FindItemData(201)->m_nSharedImageIndex, slot);
  EXPECT_TRUE(BCMenu::HasImageVariants(slot));
  EXPECT_TRUE(bar.AddToolbarImages(101));
  EXPECT_EQ(BCMenu::FindSharedImage(201), slot) << "replaced";
  EXPECT_FALSE(bar.AddToolbarImages(102)) << "a bitmap alone is no toolbar";

  // A red box of 8 pixels in the middle, one to the upper left, above its shadow.
  Picture picture(60, 22);
  picture.Draw(*file, 0, ODS_SELECTED);
  const COLORREF pale = BCMenu::TintColor(GetSysColor(COLOR_HIGHLIGHT), 0.85);
  // The box starts at 7 and, being 8 pixels wide, ends at 14, so (15, 14) lies just to its right,
  // where the shadow shows.
  EXPECT_EQ(picture.At(7, 7), kRed);
  EXPECT_EQ(picture.At(6, 6), pale) << "no grey box";
  EXPECT_EQ(picture.At(15, 14), BCMenu::TintColor(GetSysColor(COLOR_3DSHADOW), 0.49));

  // From a strip that the item keeps for itself.
  CToolBar buttons;
  ASSERT_TRUE(buttons.LoadToolBar(101));
  bar.AddToolBarButtons(&buttons, 102);
  picture.Draw(*file, 0, 0);
  EXPECT_EQ(picture.At(10, 10), kRed);

  // A toolbar without the command has no picture for it; a bitmap alone has one for all.
  m_menu.AppendItem(u"a", 0, 900, 101);
  m_menu.AppendItem(u"b", 0, 901, 102);
  EXPECT_EQ(m_menu.FindItemData(900)->m_nSharedImageIndex, -1);
  EXPECT_GE(m_menu.FindItemData(901)->m_nSharedImageIndex, 0);
}

TEST_F(BCMenuTest, PicturesOfAnySizeHaveTheirFurtherForms) {
  BCMenu::s_nClassicDrawMode = 1;
  const COLORREF red = RGB(255, 0, 0), faded = BCMenu::TintColor(red, 0.3);
  UINT command = 970;
  for (int size : {8, 16, 40}) {
    Picture box(size, size), picture(60, 22);
    FillSolidRect(box, {0, 0, size, size}, red);
    CImageList images(size, size, ILC_COLORDDB | ILC_MASK);
    ImageList_AddMasked(images, box.Bitmap(), 0);
    // Inserting at the front keeps the newest item at position 0, where Draw looks for it.
    m_menu.InsertItem(0, u"a", MF_BYPOSITION, ++command, images, 0);
    int slot = m_menu.FindItemData(command)->m_nSharedImageIndex;
    EXPECT_TRUE(BCMenu::HasImageVariants(slot)) << size;
    EXPECT_FALSE(BCMenu::HasImageVariants(slot + 1)) << size << ": three for each picture";
    picture.Draw(m_menu, 0, 0);
    // All three points must have the colour, so the picture of 8 pixels has to be stretched: at
    // its own size it couldn't reach from 6 to 17.
    for (int at : {6, 12, 17}) EXPECT_EQ(picture.At(at, at), faded) << size << " at " << at;
  }
}

TEST_F(BCMenuTest, DrawsBothStyles) {
  const COLORREF highlight = GetSysColor(COLOR_HIGHLIGHT), face = GetSysColor(COLOR_3DFACE),
                 white = GetSysColor(COLOR_WINDOW);
  m_menu.AppendItem(nullptr, 0, 950);
  m_menu.AppendItem(nullptr, 0, 0);
  // With MF_OWNERDRAW the last argument becomes item data, so this entry carries a pointer to a
  // text instead of a record. DrawItem has to notice that and still paint the background.
  AppendMenuW(m_menu, MF_OWNERDRAW, 951, u"not ours");
  const COLORREF column = BCMenu::TintColor(face, 0.25), pale = BCMenu::TintColor(highlight, 0.85);
  // The styles differ for an item both selected and disabled: classic still paints the highlight,
  // flat shows it as if unselected. When checked and selected, classic keeps the face colour in
  // front of the text.
  struct {
    const char* name;
    int style, position;
    UINT state;
    COLORREF left, right;  // in front of the text, and in its middle
  } rows[] = {{"classic", 0, 0, 0, face, face},
              {"classic, selected", 0, 0, ODS_SELECTED, highlight, highlight},
              {"classic, selected and disabled", 0, 0, ODS_SELECTED | ODS_GRAYED, highlight, highlight},
              {"classic, selected and checked", 0, 0, ODS_SELECTED | ODS_CHECKED, face, highlight},
              {"classic line", 0, 1, 0, face, face},
              {"flat", 1, 0, 0, column, white},
              {"flat, selected", 1, 0, ODS_SELECTED, pale, pale},
              {"flat, selected and disabled", 1, 0, ODS_SELECTED | ODS_GRAYED, column, white},
              {"flat, checked", 1, 0, ODS_CHECKED, pale, white},
              {"flat line", 1, 1, 0, column, white},
              {"without a record", 1, 2, 0, column, white}};
  for (auto& row : rows) {
    // In this field 0 is the classic style and 1 the flat one.
    BCMenu::s_nClassicDrawMode = row.style;
    Picture picture(60, 22);
    picture.Draw(m_menu, row.position, row.state);
    EXPECT_EQ(picture.At(6, 17), row.left) << row.name;
    EXPECT_EQ(picture.At(45, 5), row.right) << row.name;
  }
}

TEST_F(BCMenuTest, MeasuresItsItems) {
  m_menu.AppendItem(u"text", 0, 960);
  m_menu.AppendItem(u"", 0, 0);
  m_menu.SetIconSize(24, 24);
  EXPECT_FALSE(m_menu.AddToolbarImages(103));
  // The popup comes after SetIconSize and has to take over the size from its parent.
  BCMenu* below = m_menu.AppendPopup(u"more");
  below->AppendItem(u"text", 0, 961);
  auto measure = [](BCMenu& menu, int position) {
    MENUITEMINFOW info = {.cbSize = sizeof(info), .fMask = MIIM_DATA};
    GetMenuItemInfoW(menu, static_cast<UINT>(position), TRUE, &info);
    MEASUREITEMSTRUCT item = {.CtlType = ODT_MENU, .itemData = info.dwItemData};
    menu.MeasureItem(&item);
    return SIZE{static_cast<LONG>(item.itemWidth), static_cast<LONG>(item.itemHeight)};
  };
  SIZE text = {};
  GetTextExtentPoint32W(CClientDC(nullptr), u"text", 4, &text);
  EXPECT_EQ(measure(m_menu, 0), (SIZE{text.cx + 49, 28}));
  EXPECT_EQ(measure(m_menu, 1), (SIZE{0, 14}));
  EXPECT_EQ(measure(*below, 0), measure(m_menu, 0)) << "menus below have pictures of the same size";
  BCMenu::s_nClassicDrawMode = 1;
  EXPECT_EQ(measure(m_menu, 0), (SIZE{text.cx + 39, 31}));
}

TEST_F(BCMenuTest, KnowsTheSystem) {
  // Versions 4.0, 5.0 and 5.1 have codes of their own, the others here share 1. The last row
  // leaves 10.0 set, from which TearDown works out the code again.
  for (auto [major, minor, code] :
       {std::array{4, 0, 5}, {5, 0, 6}, {5, 1, 7}, {5, 2, 1}, {6, 1, 1}, {10, 0, 1}}) {
    platform::SetSystemVersion(static_cast<DWORD>(major), static_cast<DWORD>(minor));
    EXPECT_EQ(BCMenu::GetWindowsVersionCode(), code) << major << "." << minor;
  }
  // Tinting moves each channel towards 255 and cuts the fraction: 100 + 155 * 0.5 = 177.5 gives
  // 177. Shading moves it towards 0: 101 * 0.5 = 50.5 gives 50. A factor above 1 leaves the colour
  // unchanged.
  EXPECT_EQ(BCMenu::TintColor(RGB(0, 100, 255), 0.5), RGB(127, 177, 255));
  EXPECT_EQ(BCMenu::ShadeColor(RGB(0, 101, 255), 0.5), RGB(0, 50, 127));
  EXPECT_EQ(BCMenu::TintColor(RGB(1, 2, 3), 1.5), RGB(1, 2, 3));
}

}  // namespace
