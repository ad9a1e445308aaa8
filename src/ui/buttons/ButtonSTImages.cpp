// The button's icons and bitmaps.
#include "platform/classlib/Dialog.h"
#include "platform/gdi/Bitmaps.h"
#include "platform/gdi/Blits.h"
#include "platform/gdi/LoadImages.h"
#include "ui/buttons/ButtonST.h"

// Icons and bitmaps go together, so setting one kind ends the other. The disabled icon stays.
void CButtonST::ReleaseImages() {
  for (ButtonIcon& icon : m_icons) icon.Release();
  m_bitmaps = {};
}

DWORD CButtonST::SetIcons(HICON hot, HICON normal) {
  // Both belong to the button already, whatever becomes of them.
  ReleaseImages();
  // A null first icon just takes the images away, which counts as success.
  if (!hot) return Repaint(TRUE);
  m_icons[0].hIcon = hot;
  // The two marker values are not icons; they ask for a copy made from the hot icon.
  m_icons[1].hIcon = normal == kDarkerIcon ? MakeDarkerIcon(hot)
                     : normal == kGreyIcon ? MakeGreyIcon(hot)
                                           : normal;
  for (ButtonIcon& icon : m_icons) {
    // The second icon may be missing. One that cannot be measured takes the other with it, so the
    // button never keeps half a pair.
    if (!icon.hIcon || GetIconSize(icon.hIcon, &icon.size)) continue;
    ReleaseImages();
    return kNoImage;
  }
  return Repaint(TRUE);
}

namespace {

// The numbers that ask for a copy pass through.
template <class Handle>
Handle Load(int number, UINT kind, int width, int height) {
  if (number == -2 || number == -3) return reinterpret_cast<Handle>(static_cast<intptr_t>(number));
  if (number == 0) return nullptr;
  // With this flag, a width or height of 0 means the system's icon size. A bitmap loaded with 0
  // keeps its own size.
  UINT flags = kind == IMAGE_ICON ? LR_DEFAULTSIZE : 0;
  return static_cast<Handle>(
      LoadImageW(AfxGetResourceHandle(), MAKEINTRESOURCEW(number), kind, width, height, flags));
}

}  // namespace

DWORD CButtonST::SetIcons(int hot, int hotWidth, int hotHeight, int normal, int normalWidth,
                          int normalHeight) {
  HICON first = Load<HICON>(hot, IMAGE_ICON, hotWidth, hotHeight);
  // The second icon is loaded only if the first one is there, since SetIcons stores nothing when
  // hot is null.
  return SetIcons(first, first ? Load<HICON>(normal, IMAGE_ICON, normalWidth, normalHeight) : nullptr);
}

// Works in a fixed order: store and measure the hot bitmap, make or take the normal one, then make
// the masks. A failure on the way releases everything, so the button is left without images.
DWORD CButtonST::SetBitmaps(HBITMAP hot, COLORREF hotTransparent, HBITMAP normal,
                            COLORREF normalTransparent) {
  ReleaseImages();
  if (!hot) return Repaint(TRUE);
  m_bitmaps[0].bitmap.Attach(hot);
  m_bitmaps[0].transparent = hotTransparent;
  BITMAP size;
  auto measure = [&](ButtonBitmap& image) {
    if (!GetObjectW(image.bitmap, sizeof(size), &size)) return false;
    image.size = {size.bmWidth, size.bmHeight};
    return true;
  };
  // The copies come first: making a mask changes the bitmap.
  bool isCopy = normal == kDarkerBitmap || normal == kGreyBitmap, isMeasured = measure(m_bitmaps[0]);
  if (isCopy && isMeasured)
    normal = normal == kDarkerBitmap ? MakeDarkerBitmap(hot, m_bitmaps[0].size, hotTransparent)
                                     : MakeGreyBitmap(hot, m_bitmaps[0].size, hotTransparent);
  // When a copy was wanted but the hot bitmap could not be measured, normal is still the marker
  // and must not be attached as a handle.
  if (!isCopy || isMeasured) m_bitmaps[1].bitmap.Attach(normal);
  // A copy is transparent in the same colour as its source, whatever the caller passed for the
  // normal one.
  m_bitmaps[1].transparent = isCopy ? hotTransparent : normalTransparent;
  // A null normal is no failure: WhichImage then picks the hot bitmap for both states.
  if (!isMeasured || (normal && !measure(m_bitmaps[1]))) {
    ReleaseImages();
    return kNoImage;
  }
  for (ButtonBitmap& image : m_bitmaps) {
    if (!image.bitmap) continue;
    image.mask.Attach(MakeMask(image.bitmap, image.size, image.transparent));
    if (image.mask) continue;
    ReleaseImages();
    return kNoMask;
  }
  return Repaint(TRUE);
}

DWORD CButtonST::SetBitmaps(int hot, COLORREF hotTransparent, int normal, COLORREF normalTransparent) {
  HBITMAP first = Load<HBITMAP>(hot, IMAGE_BITMAP, 0, 0);
  return SetBitmaps(first, hotTransparent, first ? Load<HBITMAP>(normal, IMAGE_BITMAP, 0, 0) : nullptr,
                    normalTransparent);
}

void CButtonST::SetDisabledIcon(int number, SIZE size) {
  // The old icon must go before its handle is overwritten. Number 0 leaves none, and DrawItem then
  // falls back to the ordinary images. Nothing is repainted here.
  m_disabledIcon.Release();
  m_disabledIcon.hIcon = Load<HICON>(number, IMAGE_ICON, size.cx, size.cy);
  m_disabledIcon.size = size;
}

void CButtonST::FitToImage() {
  SIZE size = m_icons[0].hIcon ? m_icons[0].size : m_bitmaps[0].size;
  if (!m_icons[0].hIcon && !m_bitmaps[0].bitmap) return;
  // With the button as large as its image, an offset would push the image over the edge.
  m_ptImageOrg = {0, 0};
  // SWP_NOMOVE makes Windows ignore the two -1.
  SetWindowPos(m_hWnd, nullptr, -1, -1, size.cx, size.cy,
               SWP_NOMOVE | SWP_NOZORDER | SWP_NOREDRAW | SWP_NOACTIVATE);
}

// Image 0 is for pressed or hovered, image 1 for rest. A check box ignores the mouse, so its image
// shows just the check; with a single image the answer is 0.
int CButtonST::WhichImage(bool isPressed, bool hasSecond) const {
  bool isHot = isPressed || (!m_bIsCheckBox && m_bMouseOnButton);
  return isHot || !hasSecond ? 0 : 1;
}

// Moves the top left corner of the image and cuts its room out of caption. Right and bottom stay
// those of the item, so the result does not have the image's size.
CRect CButtonST::PlaceImage(bool hasCaption, const CRect& item, CRect& caption, bool isPressed,
                            SIZE size) const {
  CRect image = item;
  // An image 32 wide in an item 100 wide moves right by 34.
  auto centerAcross = [&] { image.left += (image.Width() - size.cx) / 2; };
  auto centerDown = [&] { image.top += (image.Height() - size.cy) / 2; };
  switch (m_byAlign) {
    case 0:
      if (hasCaption) {
        image.left += m_ptImageOrg.x;
        // Image left of the text: with an origin of 4 and a width of 16, the image starts at 4 and
        // the caption at 20.
        caption.left += m_ptImageOrg.x + size.cx;
      } else {
        centerAcross();
      }
      centerDown();
      break;
    case 1:
      centerAcross();
      if (hasCaption) {
        image.top = m_ptImageOrg.y;
        // Image above the text: the caption begins lower by the image's height.
        caption.top += size.cy;
      } else {
        centerDown();
      }
      break;
    case 2:
      if (hasCaption) {
        // Image right of the text. The right edge is set first because it needs the old left one.
        // For 0 to 100, an origin of 4 and a width of 16, the caption runs from 4 to 80 and the
        // image starts at 80.
        caption.right -= m_ptImageOrg.x + caption.left + size.cx;
        caption.left = m_ptImageOrg.x;
        image.left = GetClientRect().right - m_ptImageOrg.x - size.cx;
        centerDown();
      } else {
        centerAcross();
      }
      break;
    // The caption keeps its whole area here and is later drawn over the image.
    default: centerAcross(); centerDown();
  }
  if (isPressed && !m_bIsCheckBox) image.OffsetRect(m_ptPressedOffset.x, m_ptPressedOffset.y);
  return image;
}

namespace {

void DrawIconAt(HDC context, HICON icon, const CRect& place, bool isDisabled) {
  DrawStateW(context, nullptr, nullptr, reinterpret_cast<LPARAM>(icon), 0, place.left, place.top,
             place.Width(), place.Height(), DST_ICON | (isDisabled ? DSS_DISABLED : 0));
}

}  // namespace

void CButtonST::DrawIconImage(HDC context, bool hasCaption, const CRect& item, CRect& caption, bool isPressed,
                              bool isDisabled) {
  const ButtonIcon& icon = m_icons[static_cast<size_t>(WhichImage(isPressed, m_icons[1].hIcon))];
  DrawIconAt(context, icon.hIcon, PlaceImage(hasCaption, item, caption, isPressed, icon.size), isDisabled);
}

void CButtonST::DrawDisabledIconImage(HDC context, bool hasCaption, const CRect& item, CRect& caption,
                                      bool isPressed, bool isDisabled) {
  CRect place = PlaceImage(hasCaption, item, caption, isPressed, m_disabledIcon.size);
  DrawIconAt(context, m_disabledIcon.hIcon, place, isDisabled);
}

// The disabled state is left unnamed and unused: a bitmap looks the same on a disabled button.
void CButtonST::DrawBitmapImage(HDC context, bool hasCaption, const CRect& item, CRect& caption,
                                bool isPressed, bool) {
  const ButtonBitmap& image = m_bitmaps[static_cast<size_t>(WhichImage(isPressed, m_bitmaps[1].bitmap))];
  // Called once for both passes, because each call would cut the caption's area again.
  CRect place = PlaceImage(hasCaption, item, caption, isPressed, image.size);
  auto lay = [&](HBITMAP bitmap, DWORD operation) {
    CMemoryDC source(context);
    SelectedObject used(source, bitmap);
    BitBlt(context, place.left, place.top, image.size.cx, image.size.cy, source, 0, 0, operation);
  };
  // Black wherever the picture shows, then the picture, which is black everywhere else.
  lay(image.mask, SRCAND);
  // Outside the picture the ground has passed the mask unchanged, and OR with black keeps it.
  // Inside, the ground is now 0, so OR gives the picture's own colour.
  lay(image.bitmap, SRCPAINT);
}
