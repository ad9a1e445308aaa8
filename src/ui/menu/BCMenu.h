// A menu that draws its items itself, with a column of pictures in front of the texts. It keeps a record for
// each item, and owns the menus below it.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/classlib/Menu.h"
#include "platform/classlib/ToolBar.h"
#include "platform/gdi/Bitmaps.h"
#include "ui/menu/BCMenuData.h"

class BCMenu : public CMenu {
 public:
  BCMenu() = default;
  ~BCMenu() override;

  static const CRuntimeClass classBCMenu;
  const CRuntimeClass* GetRuntimeClass() const override { return &classBCMenu; }

  void DrawItem(DRAWITEMSTRUCT* item) override;
  void MeasureItem(MEASUREITEMSTRUCT* item) override;

  // A menu bar, whose own items are plain texts, with drawn menus below them. What the object held before is
  // destroyed.
  virtual BOOL LoadMenu(int number) { return LoadMenu(MAKEINTRESOURCEW(number)); }
  virtual BOOL LoadMenu(const char16_t* name);
  BOOL DestroyMenu() override;

  // The picture comes from a toolbar or a bitmap in the resources, from a list or a bitmap; a negative number
  // or null is none. A command of 0 makes a line. With MF_POPUP the command is the handle of a menu that
  // belongs to this one from then on.
  BOOL AppendItem(const MenuText& text, UINT flags, UINT command, int imageSource = -1);
  BOOL AppendItem(const MenuText& text, UINT flags, UINT command, HIMAGELIST images, int index);
  BOOL AppendMenuEntry(UINT flags, UINT command, const MenuText& text, int imageSource);
  BOOL AppendMenuEntry(UINT flags, UINT command, const MenuText& text, HIMAGELIST images, int index);
  BOOL AppendMenuEntry(UINT flags, UINT command, const MenuText& text, HBITMAP image);
  // The caller fills it.
  BCMenu* AppendPopup(const MenuText& text);

  // At a position with MF_BYPOSITION, -1 being the end, else in front of a command.
  BOOL InsertItem(UINT position, const MenuText& text, UINT flags, UINT command, int imageSource = -1);
  BOOL InsertItem(UINT position, const MenuText& text, UINT flags, UINT command, HIMAGELIST images,
                  int index);
  BOOL InsertMenuEntry(UINT position, UINT flags, UINT command, const MenuText& text, int imageSource);
  BOOL InsertMenuEntry(UINT position, UINT flags, UINT command, const MenuText& text, HIMAGELIST images,
                       int index);
  BOOL InsertMenuEntry(UINT position, UINT flags, UINT command, const MenuText& text, HBITMAP image);

  // These look in the menus below, too.
  struct Place {
    BCMenu* menu;
    int position;
    bool operator==(const Place&) const = default;
  };
  BCMenu* FindItemMenu(UINT command, int& position) { return FindNextItemMenu(command, position, {}); }
  BCMenu* FindNextItemMenu(UINT command, int& position, const std::vector<Place>& visited);
  BCMenuData* FindItemData(UINT command);
  BCMenuData* FindItemDataByText(const CString& text);

  int GetItemIndexByText(const MenuText& text) const;
  CMenu* GetSubMenu(int position) const { return CMenu::FromHandle(::GetSubMenu(m_hMenu, position)); }
  // Of an item with a plain text.
  CMenu* GetSubMenu(const CString& text) const;
  BCMenu* GetSubMenuObjectByText(const MenuText& text);
  BOOL GetItemText(UINT item, CString& text, UINT flags);
  BOOL SetItemText(UINT item, const CString& text, UINT flags);

  // For all items of the command. No text leaves the texts as they are.
  BOOL ModifyItem(const MenuText& text, UINT command, int imageSource);
  BOOL ModifyItem(const MenuText& text, UINT command, HIMAGELIST images, int index);
  BOOL ModifyItem(const MenuText& text, UINT command, HBITMAP image);
  // A colour with a frame, solid for a hatch style of -1.
  BOOL ModifyItem(const MenuText& text, UINT command, COLORREF fill, COLORREF frame, int hatch,
                  const SIZE* swatch);
  BOOL ModifyItemByText(const MenuText& text, const MenuText& find, int imageSource);
  // Both destroy the menus below the item.
  BOOL RemoveMenu(UINT item, UINT flags) { return Take(item, flags, ::RemoveMenu); }
  BOOL DeleteMenu(UINT item, UINT flags) { return Take(item, flags, ::DeleteMenu); }
  // Answer the item's position. With 1 or 2 the item before it goes as well, with 3 that and the one behind.
  int RemoveItemByText(const MenuText& text, int separators) {
    return TakeByText(text, separators, ::RemoveMenu);
  }
  int DeleteItemByText(const MenuText& text, int separators) {
    return TakeByText(text, separators, ::DeleteMenu);
  }
  // Brings the records up to what others have made of the menu.
  void SyncItems();
  static void SyncMenu(CMenu* menu);
  // What an owner answers to WM_MENUCHAR.
  static LRESULT FindMnemonicItem(UINT letter, UINT flags, CMenu* menu);

  // Whether it lies below some menu of this class.
  BOOL IsRegistered() const { return IsRegisteredMenu(m_hMenu); }
  static BOOL IsRegisteredMenu(HMENU menu);

  // These hold for the menus below, too.
  void SetIconSize(int width, int height);
  void SetImageBackground(COLORREF color);
  void ClearImageBackground() { m_look->m_bUseImageBackground = FALSE; }
  BOOL GetHdcEmboss() const { return m_look->m_bHdcEmboss; }
  void SetHdcEmboss() { m_look->m_bHdcEmboss = TRUE; }
  void ClearHdcEmboss() { m_look->m_bHdcEmboss = FALSE; }
  // In place of the tick: a bitmap for checked items, and one for those that are selected besides.
  void SetCheckImages(int unselected, int selected);

  // Every command of the toolbar that the menu holds gets its picture from there.
  BOOL AddToolbarImages(int toolbar);
  BOOL AddToolbarsImages(const int* toolbars, int count);
  void AddToolBarButtons(const CToolBar* toolbar, int bitmap);

  // Pictures as the menu keeps them.
  static BOOL FindToolbarImage(UINT command, int toolbar, int& index);
  BOOL AddBitmapResource(HIMAGELIST list, int bitmap) const;
  static HBITMAP LoadSysColorBitmapResource(int bitmap);
  static int CountDibColours(const BITMAPINFOHEADER* header);
  static BOOL CopyImageToList(HIMAGELIST source, int index, CImageList& destination);
  BOOL GetImageBitmap(HDC context, HIMAGELIST list, int index, CBitmap& bitmap) const;
  static void MakeFadedImage(HBITMAP bitmap);
  static void MakeShadowImage(HBITMAP bitmap);
  static void PaintSwatch(HDC context, CBitmap& bitmap, SIZE swatch, SIZE size, COLORREF fill, COLORREF frame,
                          int hatch);
  int AddToSharedImages(HIMAGELIST list, int index, UINT command) const;
  static int FindSharedImage(UINT command);
  static BOOL HasImageVariants(int slot);

  static int GetWindowsVersionCode();
  static BOOL IsClassicTheme();
  static bool HasNewShell() { return s_nWindowsVersionCode >= 2; }
  static bool IsThemedXP() { return s_nWindowsVersionCode == 7 && !IsClassicTheme(); }
  static int GetEffectiveDrawMode() { return IsThemedXP() ? s_nThemedDrawMode : s_nClassicDrawMode; }
  static bool IsFlatStyle() { return GetEffectiveDrawMode() == 1; }

  // By that part of the way to white or to black; a factor outside of 0 to 1 changes nothing.
  static COLORREF TintColor(COLORREF color, double factor);
  static COLORREF ShadeColor(COLORREF color, double factor);

  // 0 is the classic style, 1 the flat one. The second variable holds on a desktop with visual styles.
  static int s_nClassicDrawMode, s_nThemedDrawMode;
  static int s_nWindowsVersionCode;

 private:
  struct Look {
    int m_nIconWidth = 16, m_nIconHeight = 15;
    COLORREF m_clrImageBackground = 0xC0C0C0;
    BOOL m_bUseImageBackground = FALSE, m_bHdcEmboss = FALSE;
    CImageList m_pCheckImages;
  };
  using Record = std::unique_ptr<BCMenuData>;
  using TakeItem = BOOL(HMENU menu, UINT item, UINT flags);

  explicit BCMenu(std::shared_ptr<Look> look) : m_look(std::move(look)), m_isBelow(true) {}

  // Loading and finding.
  BCMenu* MakeSubMenu() const;
  void CopyItems(HMENU source);
  void AlignAcceleratorText();
  void ShowTextsInBar();
  void RestoreMenuBarPopups();
  int CountLeadingForeignItems() const;
  BCMenu* GetSubMenuObject(int position) const;
  static CString GetMenuString(HMENU menu, int position);
  BOOL AddItem(int position, int index, Record record, const MenuText& text, UINT flags, UINT command);

  // Editing.
  BCMenuData* GetRecord(int position) const;
  bool IsInStep() const;
  // For an item that has none, or at the end for a position of -1.
  BCMenuData& AddRecord(int position, UINT command);
  BOOL ModifyEach(const MenuText& text, UINT command, const std::function<void(BCMenuData&)>& setImage);
  BOOL ShowRecord(int position, BCMenuData& record);
  BOOL Take(UINT item, UINT flags, TakeItem* take);
  int TakeByText(const MenuText& text, int separators, TakeItem* take);
  void DropRecord(const BCMenuData* record);
  static void Unregister(HMENU menu);

  // Pictures.
  CImageList NewImageList() const;
  CImageList ListOf(HBITMAP image) const;
  COLORREF GetMaskColor() const;
  int ShareResourceImage(int source, UINT command) const;
  static void AddVariants(HIMAGELIST list);
  void UseOwnImage(BCMenuData& record, int bitmap, int index) const;

  // Drawing.
  struct ItemImage;
  ItemImage FindImage(const DRAWITEMSTRUCT& item, const BCMenuData* record, bool isFlat) const;
  void DrawClassicItem(DRAWITEMSTRUCT* item);
  void DrawFlatItem(DRAWITEMSTRUCT* item);
  void DrawDisabledImage(HDC context, POINT place, const ItemImage& image, COLORREF background) const;

  std::vector<Record> m_itemList;  // in the order of the items
  std::vector<HMENU> m_subMenuList;
  std::shared_ptr<Look> m_look = std::make_shared<Look>();  // one for a menu and all that it made below
  bool m_isBelow = false;
  bool m_bLoadedFromResource = false;

  static std::vector<HMENU> s_allSubMenus;  // of all menus; one may be there twice
  static CImageList s_sharedImages;
  static std::vector<UINT> s_sharedImageIds;  // the command of each of them
};
