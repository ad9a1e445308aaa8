// Where the pictures of menu items come from, and how they are kept.
#include <algorithm>

#include "foundation/StartOrder.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/Icons.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/modules/Resources.h"
#include "platform/window/SystemSettings.h"
#include "ui/menu/BCMenu.h"

// Turns bitmap and toolbar resources into image lists and gives their pictures to menu items,
// either in a list of the item's own or in a static one. Resources go through AddBitmapResource,
// which masks out a background colour and, in the flat style, has a faded picture and a shadow
// appended. s_sharedImages and s_sharedImageIds run in parallel: the command at an index owns the
// picture at that index, and a picture with variants takes three neighbouring slots. New lists
// take their size from m_look, so SetIconSize has to come before NewImageList.
START_ORDER(kStartMenus) CImageList BCMenu::s_sharedImages;
START_ORDER(kStartMenus) std::vector<UINT> BCMenu::s_sharedImageIds;

namespace {

constexpr UINT kListKind = ILC_COLORDDB | ILC_MASK;

// A toolbar's commands with the size of its pictures.
struct BCMenuToolBar : CToolBar {
  int GetImageWidth() const { return m_sizeImage.cx; }
  int GetImageHeight() const { return m_sizeImage.cy; }
};

// ImageList_GetIcon makes a new icon that its caller must destroy. Two copies of a holder would
// destroy it twice.
struct IconHolder {
  explicit IconHolder(HICON made) : icon(made) {}
  ~IconHolder() { DestroyIcon(icon); }
  IconHolder(const IconHolder&) = delete;
  IconHolder& operator=(const IconHolder&) = delete;
  operator HICON() const { return icon; }
  const HICON icon;
};

HBITMAP DrawImage(HDC context, HIMAGELIST list, int index, int width, int height) {
  IconHolder icon(ImageList_GetIcon(list, index, ILD_NORMAL));
  // A fresh memory context holds a monochrome bitmap, so the caller's context is the model here.
  // The caller has to delete the result.
  HBITMAP bitmap = CreateCompatibleBitmap(context, width, height);
  CMemoryDC memory(context);
  SelectedObject used(memory, bitmap);
  // This background marks what isn't picture: ChangePixels skips the colour and AddVariants masks
  // it out.
  FillSolidRect(memory, {0, 0, width, height}, GetSysColor(COLOR_3DFACE));
  DrawIconEx(memory, 0, 0, icon, width, height, 0, nullptr, DI_NORMAL);
  return bitmap;
}

template <class Change>
void ChangePixels(HBITMAP bitmap, Change change) {
  BITMAP size = {};
  GetObjectW(bitmap, sizeof(size), &size);
  CMemoryDC context;
  SelectedObject used(context, bitmap);
  COLORREF background = GetSysColor(COLOR_3DFACE);
  for (int y = 0; y < size.bmHeight; ++y)
    for (int x = 0; x < size.bmWidth; ++x)
      if (COLORREF color = GetPixel(context, x, y); color != background)
        SetPixel(context, x, y, change(color));
}

}  // namespace

void BCMenu::SetIconSize(int width, int height) {
  m_look->m_nIconWidth = width;
  m_look->m_nIconHeight = height;
}

void BCMenu::SetImageBackground(COLORREF color) {
  m_look->m_clrImageBackground = color;
  m_look->m_bUseImageBackground = TRUE;
}

COLORREF BCMenu::GetMaskColor() const {
  return m_look->m_bUseImageBackground ? m_look->m_clrImageBackground : GetSysColor(COLOR_3DFACE);
}

CImageList BCMenu::NewImageList() const {
  return CImageList(m_look->m_nIconWidth, m_look->m_nIconHeight, kListKind);
}

CImageList BCMenu::ListOf(HBITMAP image) const {
  if (!image) return {};
  CImageList list = NewImageList();
  ImageList_AddMasked(list, image, GetMaskColor());
  return list;
}

// The old check images stay unless both bitmaps go in. With one picture per bitmap, they land at 0
// and 1, or at 0 and 3 in the flat style, where two variants follow each bitmap.
void BCMenu::SetCheckImages(int unselected, int selected) {
  if (unselected <= 0 || selected <= 0) return;
  CImageList images = NewImageList();
  if (AddBitmapResource(images, unselected) && AddBitmapResource(images, selected))
    m_look->m_pCheckImages = std::move(images);
}

BOOL BCMenu::AddToolbarImages(int toolbar) {
  BCMenuToolBar bar;
  if (!bar.LoadToolBar(static_cast<UINT>(toolbar))) return FALSE;
  const int width = m_look->m_nIconWidth, height = m_look->m_nIconHeight;
  // The size can only grow: 16 by 15 with toolbar pictures of 24 by 12 becomes 24 by 15.
  // NewImageList reads it next, and a bitmap that fails brings the old size back.
  SetIconSize(std::max(width, bar.GetImageWidth()), std::max(height, bar.GetImageHeight()));
  CImageList images = NewImageList();
  if (!AddBitmapResource(images, toolbar)) {
    SetIconSize(width, height);
    return FALSE;
  }
  for (int i = 0; i < bar.GetCount(); ++i) {
    UINT command, style;
    int picture;
    bar.GetButtonInfo(i, command, style, picture);
    // Separators have no command, and GetMenuState gives -1 for a command that neither this menu
    // nor its submenus have.
    if (!command || GetMenuState(m_hMenu, command, MF_BYCOMMAND) == static_cast<UINT>(-1)) continue;
    ModifyItem(nullptr, command, images, picture >= 1 ? picture : bar.CommandToIndex(command));
  }
  return TRUE;
}

BOOL BCMenu::AddToolbarsImages(const int* toolbars, int count) {
  BOOL result = TRUE;
  // A toolbar that fails makes the result FALSE but doesn't keep the later ones from loading. A
  // count of 0 gives TRUE.
  for (int i = 0; i < count; ++i) result &= AddToolbarImages(toolbars[i]);
  return result;
}

void BCMenu::AddToolBarButtons(const CToolBar* toolbar, int bitmap) {
  for (int i = 0; i < toolbar->GetCount(); ++i) {
    UINT command, style;
    int picture, position = -1;
    toolbar->GetButtonInfo(i, command, style, picture);
    BCMenu* menu = command ? FindItemMenu(command, position) : nullptr;
    if (!menu) continue;
    BCMenuData* record = menu->GetRecord(position);
    if (!record) record = &menu->AddRecord(position, command);
    UseOwnImage(*record, bitmap, picture);
    menu->ShowRecord(position, *record);
  }
}

// Writes index only for a picture number above 0, so the caller sets it beforehand. FALSE means
// that the toolbar can't be loaded or that it lacks the command.
BOOL BCMenu::FindToolbarImage(UINT command, int toolbar, int& index) {
  CToolBar bar;
  int found = bar.LoadToolBar(static_cast<UINT>(toolbar)) ? bar.CommandToIndex(command) : -1;
  if (found < 0) return FALSE;
  UINT style;
  int picture;
  bar.GetButtonInfo(found, command, style, picture);
  if (picture > 0) index = picture;
  return TRUE;
}

// The slot of the picture that a toolbar, or a bitmap alone, has for the command.
int BCMenu::ShareResourceImage(int source, UINT command) const {
  if (source < 0) return FindSharedImage(command);
  int index = 0;
  // Loading the toolbar again tells the two failures apart: a toolbar without the command ends
  // here, while a bitmap that has no toolbar gives its first picture.
  if (!FindToolbarImage(command, source, index) && CToolBar().LoadToolBar(static_cast<UINT>(source)))
    return -1;
  CImageList images = NewImageList();
  return AddBitmapResource(images, source) ? AddToSharedImages(images, index, command) : -1;
}

void BCMenu::UseOwnImage(BCMenuData& record, int bitmap, int index) const {
  record.DropImage();
  CImageList images = NewImageList();
  if (!AddBitmapResource(images, bitmap)) return;
  record.m_pImageList = std::move(images);
  record.m_nImageSource = bitmap;
  record.m_nImageIndex = index;
}

// A count in the header wins, cut to its low 16 bits. Else the depth decides: 4 bits give 1 << 4 =
// 16 colours, 24 bits give 0.
int BCMenu::CountDibColours(const BITMAPINFOHEADER* header) {
  if (header->biClrUsed) return static_cast<WORD>(header->biClrUsed);
  int bits = header->biBitCount;
  return bits == 1 || bits == 4 || bits == 8 ? 1 << bits : 0;
}

// Bitmaps of 16 colours get their button greys replaced by system colours. For others the result
// is null, and AddBitmapResource loads them with the colours they have.
HBITMAP BCMenu::LoadSysColorBitmapResource(int bitmap) {
  const char16_t* name = MAKEINTRESOURCEW(bitmap);
  HINSTANCE module = AfxFindResourceHandle(name, RT_BITMAP);
  HRSRC resource = FindResourceW(module, name, RT_BITMAP);
  if (!resource || SizeofResource(module, resource) < sizeof(BITMAPINFOHEADER)) return nullptr;
  auto* header = static_cast<const BITMAPINFOHEADER*>(LockResource(LoadResource(module, resource)));
  return CountDibColours(header) == 16 ? AfxLoadSysColorBitmap(module, resource) : nullptr;
}

BOOL BCMenu::AddBitmapResource(HIMAGELIST list, int number) const {
  const char16_t* name = MAKEINTRESOURCEW(number);
  CBitmap bitmap(LoadSysColorBitmapResource(number));
  // The mask's colour is one of those that changed.
  COLORREF mask = bitmap ? platform::ToSystemColor(GetMaskColor()) : GetMaskColor();
  if (!bitmap) {
    HINSTANCE module = AfxFindResourceHandle(name, RT_BITMAP);
    bitmap.Attach(static_cast<HBITMAP>(LoadImageW(module, name, IMAGE_BITMAP, 0, 0, 0)));
  }
  if (!bitmap || ImageList_AddMasked(list, bitmap, mask) < 0) return FALSE;
  AddVariants(list);
  return TRUE;
}

// Behind the others a faded form of the first one, and its shadow. One of another size than the list's would
// become none, or several.
void BCMenu::AddVariants(HIMAGELIST list) {
  int width = 0, height = 0;
  if (!IsFlatStyle() || !ImageList_GetIconSize(list, &width, &height)) return;
  CClientDC screen(nullptr);
  // Both forms start from a fresh drawing of picture 0, so the shadow isn't made from the faded
  // one. A list of one picture ends with the faded form at 1 and the shadow at 2.
  for (auto* change : {MakeFadedImage, MakeShadowImage}) {
    CBitmap image(DrawImage(screen, list, 0, width, height));
    change(image);
    // The mask is the background that DrawImage filled in, whatever GetMaskColor says.
    ImageList_AddMasked(list, image, GetSysColor(COLOR_3DFACE));
  }
}

BOOL BCMenu::GetImageBitmap(HDC context, HIMAGELIST list, int index, CBitmap& bitmap) const {
  bitmap.Attach(DrawImage(context, list, index, m_look->m_nIconWidth, m_look->m_nIconHeight));
  return TRUE;
}

void BCMenu::MakeFadedImage(HBITMAP bitmap) {
  ChangePixels(bitmap, [](COLORREF color) { return TintColor(color, 0.3); });
}

void BCMenu::MakeShadowImage(HBITMAP bitmap) {
  COLORREF shadow = GetSysColor(COLOR_3DSHADOW);
  if (!IsThemedXP()) shadow = TintColor(shadow, 0.49);
  ChangePixels(bitmap, [=](COLORREF) { return shadow; });
}

// Replaces the destination instead of adding to it, and leaves it as it was if the picture can't
// be had. Going through an icon keeps the transparent parts.
BOOL BCMenu::CopyImageToList(HIMAGELIST source, int index, CImageList& destination) {
  int width = 0, height = 0;
  if (!source || index < 0 || !ImageList_GetIconSize(source, &width, &height)) return FALSE;
  IconHolder icon(ImageList_GetIcon(source, index, ILD_NORMAL));
  if (!icon) return FALSE;
  destination = CImageList(width, height, kListKind);
  ImageList_ReplaceIcon(destination, -1, icon);
  AddVariants(destination);
  return TRUE;
}

// The first match is the plain picture, as variants are stored behind it under the same command.
int BCMenu::FindSharedImage(UINT command) {
  auto found = std::ranges::find(s_sharedImageIds, command);
  return found == s_sharedImageIds.end() ? -1 : static_cast<int>(found - s_sharedImageIds.begin());
}

BOOL BCMenu::HasImageVariants(int slot) {
  auto at = static_cast<size_t>(slot);
  // With the ids 7, 7, 7, 9, slot 0 has variants. Slot 3 has none, and the size check keeps 3 + 2
  // from being read.
  return slot >= 0 && at + 2 < s_sharedImageIds.size() && s_sharedImageIds[at + 1] == s_sharedImageIds[at] &&
         s_sharedImageIds[at + 2] == s_sharedImageIds[at];
}

int BCMenu::AddToSharedImages(HIMAGELIST list, int index, UINT command) const {
  if (!s_sharedImages) s_sharedImages = NewImageList();
  // The picture, and in the flat style its two other forms.
  CImageList images;
  if (!CopyImageToList(list, index, images)) return -1;
  int slot = FindSharedImage(command), count = ImageList_GetImageCount(images);
  bool isNew = slot < 0;
  if (isNew) slot = static_cast<int>(s_sharedImageIds.size());
  // A command that was stored without variants gets just its plain picture replaced; writing more
  // would overwrite the slots of the next command.
  if (!isNew && !HasImageVariants(slot)) count = 1;
  for (int i = 0; i < count; ++i) {
    IconHolder icon(ImageList_GetIcon(images, i, ILD_NORMAL));
    ImageList_ReplaceIcon(s_sharedImages, isNew ? -1 : slot + i, icon);
    if (isNew) s_sharedImageIds.push_back(command);
  }
  return slot;
}

void BCMenu::PaintSwatch(HDC context, CBitmap& bitmap, SIZE swatch, SIZE size, COLORREF fill, COLORREF frame,
                         int hatch) {
  bitmap.Attach(CreateCompatibleBitmap(context, size.cx, size.cy));
  CMemoryDC memory(context);
  SelectedObject used(memory, bitmap);
  int left = 0, top = 0;
  // A swatch as large as the bitmap covers it and needs no background. One 16 wide in a bitmap of
  // 20 starts at (20 - 16) / 2 = 2.
  if (swatch != size) {
    FillSolidRect(memory, {0, 0, size.cx, size.cy}, GetSysColor(IsThemedXP() ? COLOR_3DFACE : COLOR_MENU));
    left = (size.cx - swatch.cx) / 2;
    top = (size.cy - swatch.cy) / 2;
  }
  CPen pen(CreatePen(PS_SOLID, 1, frame));
  CBrush brush(hatch == -1 ? CreateSolidBrush(fill) : CreateHatchBrush(hatch, fill));
  SelectedObject usedPen(memory, pen), usedBrush(memory, brush);
  Rectangle(memory, left, top, left + swatch.cx, top + swatch.cy);
}
