/*
 * Implements the "Static" control, which shows text, an icon, a black area or whatever its parent
 * draws, depending on the kind in its style. Handle deals with the few messages that are special
 * here and leaves the others to Control. Paint fills the background first and then branches on the
 * kind; one that it doesn't know is drawn as left-aligned text.
 */
#include "platform/controls/Static.h"

#include "platform/controls/Control.h"
#include "platform/controls/DialogCodes.h"
#include "platform/controls/OwnerDraw.h"
#include "platform/gdi/Icons.h"
#include "platform/gdi/LoadImages.h"
#include "platform/gdi/Shapes.h"
#include "platform/gdi/Text.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"

namespace platform {
namespace {

class Static : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  void Paint(HDC context) override;

  HICON m_icon = nullptr;
};

LRESULT Static::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  switch (message) {
    // Clicks reach WM_LBUTTONDOWN below only with SS_NOTIFY, so the parent hears STN_CLICKED only
    // from such controls.
    case WM_NCHITTEST: return GetStyle() & SS_NOTIFY ? HTCLIENT : HTTRANSPARENT;
    case WM_GETDLGCODE: return DLGC_STATIC;
    case WM_LBUTTONDOWN: Tell(STN_CLICKED); return 0;
    case STM_SETICON: {
      HICON old = m_icon;
      m_icon = reinterpret_cast<HICON>(wParam);
      Repaint();
      return reinterpret_cast<LRESULT>(old);
    }
    default: return Control::Handle(message, wParam, lParam);
  }
}

void Static::Paint(HDC context) {
  RECT area = GetClient();
  DWORD kind = GetStyle() & SS_TYPEMASK;
  HBRUSH background = AskColors(WM_CTLCOLORSTATIC, context);
  FillRect(context, &area,
           kind == SS_BLACKRECT ? static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)) : background);
  if (kind == SS_BLACKRECT) return;
  if (kind == SS_OWNERDRAW) return LetParentDraw(context, ODT_STATIC, 0);
  if (kind == SS_ICON) {
    DrawIconEx(context, 0, 0, m_icon, 0, 0, 0, nullptr, DI_NORMAL);
    return;
  }
  // Has to come after AskColors, because a parent may set the text colour while it answers
  // WM_CTLCOLORSTATIC, and that would replace the grey.
  if (!IsEnabled()) SetTextColor(context, GetSysColor(COLOR_GRAYTEXT));
  UINT format = DT_WORDBREAK | (kind == SS_CENTER ? DT_CENTER : kind == SS_RIGHT ? DT_RIGHT : DT_LEFT);
  if (GetStyle() & SS_NOPREFIX) format |= DT_NOPREFIX;
  // Replaces the flags gathered so far instead of adding to them: a single line doesn't go with
  // word breaks, and a path may contain "&" as a plain character. Centring and right alignment are
  // dropped, too.
  if (GetStyle() & SS_PATHELLIPSIS) format = DT_SINGLELINE | DT_NOPREFIX | DT_PATH_ELLIPSIS;
  DrawTextW(context, GetText().c_str(), -1, &area, format);
}

}  // namespace

void RegisterStatic() { RegisterControlClass(u"Static", ControlProcedure<Static>, CS_DBLCLKS, IDC_ARROW); }

}  // namespace platform
