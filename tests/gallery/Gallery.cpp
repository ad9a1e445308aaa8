// Shows all controls in their states: on the screen, or as a picture when a file is named.
//   gallery [picture.png [dots per inch]]
//   gallery plug-ins [folder [dots per inch]]       the plug-in manager's dialogs
//   gallery navigator [picture.png [dots per inch]]
#include <cstdlib>
#include <string>

#include "platform/Setup.h"
#include "platform/controls/Button.h"
#include "platform/controls/ComboBox.h"
#include "platform/controls/DialogCodes.h"
#include "platform/controls/Edit.h"
#include "platform/controls/ListBox.h"
#include "platform/controls/ListView.h"
#include "platform/controls/SoftShapes.h"
#include "platform/controls/Static.h"
#include "platform/desktop/MemoryDesktop.h"
#include "platform/dialog/MessageBox.h"
#include "platform/dialog/ModalLoop.h"
#include "platform/gdi/Brushes.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Shapes.h"
#include "platform/text/Unicode.h"
#include "platform/window/Input.h"
#include "platform/window/Messages.h"
#include "platform/window/SystemSettings.h"
#include "platform/window/Windows.h"
#include "tests/gallery/ModuleControls.h"
#include "tests/gallery/NavigatorWindow.h"
#include "tests/gallery/PlugInWindows.h"

using namespace platform;

namespace {

// Builds one window full of controls and either runs it on the screen or saves a picture of it
// from a desktop in memory. Main creates the page first, since Add makes its controls children of
// g_page, and the DPI must be settled before that, since positions go through Scaled. Procedure
// then answers what the controls send to their parent: it colours the photo list, draws its items
// and opens a message box for plain buttons. The plug-in and navigator windows branch off before
// the page is made.
HWND g_page;

constexpr COLORREF kDark = RGB(71, 71, 71);
// The list view's own procedure, to which DarkProcedure passes on what it doesn't handle. There is
// one variable, so it can serve only windows that had the same procedure before.
WNDPROC g_list;

// A list view with a background of its own.
LRESULT DarkProcedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message != WM_ERASEBKGND) return CallWindowProcW(g_list, window, message, wParam, lParam);
  RECT client = {};
  GetClientRect(window, &client);
  FillRound(reinterpret_cast<HDC>(wParam), client, 0, kDark);
  // A nonzero answer says that the background is erased, so nobody paints over it.
  return TRUE;
}

// A photo's place in the strip.
void DrawPhoto(const NMCUSTOMDRAW& draw) {
  // The frame lies 4 inside the item and the photo another 8 inside the frame. At 96 DPI an item
  // of 86 by 70 gets a frame of 78 by 62 and a photo of 62 by 46.
  int inset = Scaled(4);
  RECT box = {draw.rc.left + inset, draw.rc.top + inset, draw.rc.right - inset, draw.rc.bottom - inset};
  HBRUSH page = CreateSolidBrush(kDark), frame = CreateSolidBrush(RGB(85, 85, 85));
  FillRect(draw.hdc, &draw.rc, page);
  FillRect(draw.hdc, &box, frame);
  // The brushes are made anew for every item, so they would pile up if they weren't deleted.
  DeleteObject(page);
  DeleteObject(frame);
  inset = Scaled(8);
  RECT photo = {box.left + inset, box.top + inset, box.right - inset, box.bottom - inset};
  FillRound(draw.hdc, photo, 0, draw.uItemState & CDIS_SELECTED ? RGB(120, 170, 215) : RGB(110, 130, 140));
}

LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
  if (message == WM_DESTROY) PostQuitMessage(0);
  // Ordinary list boxes send this message too. The photo list is recognized by the procedure that
  // AddViews gave it.
  if (message == WM_CTLCOLORLISTBOX && GetWindowLongPtrW(reinterpret_cast<HWND>(lParam), GWLP_WNDPROC) ==
                                           reinterpret_cast<LONG_PTR>(DarkProcedure)) {
    // The control paints with the brush after this returns, so it has to stay; being static, it is
    // also made just once.
    static const HBRUSH brush = CreateSolidBrush(kDark);
    return reinterpret_cast<LRESULT>(brush);
  }
  HWND sender = reinterpret_cast<HWND>(lParam);
  // Edits, lists and combo boxes send WM_COMMAND as well. Asking for the dialog code leaves the
  // push buttons that aren't the default one.
  if (message == WM_COMMAND && SendMessageW(sender, WM_GETDLGCODE, 0, 0) & DLGC_UNDEFPUSHBUTTON)
    MessageBoxW(window, u"您确定要停止上传吗？已经上传的相片会留在专辑中。", u"Facebook",
                MB_OKCANCEL | MB_ICONEXCLAMATION);
  if (message == WM_NOTIFY) {
    const auto& draw = *reinterpret_cast<const NMCUSTOMDRAW*>(lParam);
    // Only the header may be read before the code is known, as other notifications carry other
    // structures. The list with columns keeps its standard drawing.
    if (draw.hdr.code != NM_CUSTOMDRAW || GetWindowLongPtrW(draw.hdr.hwndFrom, GWL_STYLE) & LVS_REPORT)
      return 0;
    // Asks to be called again for the items; those calls end up in DrawPhoto, and the control then
    // draws nothing of its own.
    if (draw.dwDrawStage == CDDS_PREPAINT) return CDRF_NOTIFYITEMDRAW;
    DrawPhoto(draw);
    return CDRF_SKIPDEFAULT;
  }
  return DefWindowProcW(window, message, wParam, lParam);
}

// Takes places and sizes for 96 DPI and scales them. The controls get no identifiers, so Procedure
// can tell them apart only by their handles.
HWND Add(const char16_t* name, const char16_t* text, DWORD style, int x, int y, int width, int height,
         DWORD exStyle = 0) {
  return CreateWindowExW(exStyle, name, text, WS_CHILD | WS_VISIBLE | style, Scaled(x), Scaled(y),
                         Scaled(width), Scaled(height), g_page, nullptr, nullptr, nullptr);
}

HWND AddButtons(int x) {
  Add(u"Button", u"专辑", BS_GROUPBOX, x, 12, 290, 158);
  x += 14;
  Add(u"Button", u"继续", BS_PUSHBUTTON, x, 34, 95, 26);
  Add(u"Button", u"确定", BS_DEFPUSHBUTTON, x, 66, 95, 26);
  Add(u"Button", u"取消", WS_DISABLED, x, 98, 95, 26);
  HWND focused = Add(u"Button", u"帮助(&H)", BS_PUSHBUTTON, x, 130, 95, 26);
  x += 115;
  int y = 34;
  // Uses x and y by reference, so it follows the move to the second column, and each call goes 26
  // down: the five rows start at 34, 60, 86, 112 and 138. The last one ends at 156, inside the
  // group box, which ends at 170.
  auto add = [&](const char16_t* text, DWORD kind, int check) {
    SendMessageW(Add(u"Button", text, kind, x, y, 155, 18), BM_SETCHECK, static_cast<WPARAM>(check), 0);
    y += 26;
  };
  add(u"上传相片至新专辑", BS_AUTORADIOBUTTON, BST_CHECKED);
  add(u"上传相片至已存在专辑", BS_AUTORADIOBUTTON, BST_UNCHECKED);
  add(u"记住我的选择", BS_AUTOCHECKBOX, BST_CHECKED);
  add(u"不再询问", BS_AUTOCHECKBOX, BST_UNCHECKED);
  add(u"不可用", BS_AUTOCHECKBOX | WS_DISABLED, BST_CHECKED);
  return focused;
}

// Three rows 30 apart. A label of 60 and a field of 230 are together as wide as the group box of
// the buttons, 290.
void AddFields(int x, int y) {
  constexpr DWORD kEdge = WS_EX_CLIENTEDGE;
  Add(u"Static", u"名称：", 0, x, y + 4, 60, 16);
  Add(u"Edit", u"夏天的照片 Summer 2024", ES_AUTOHSCROLL, x + 60, y, 230, 23, kEdge);
  Add(u"Static", u"显示位置：", 0, x, y + 34, 60, 16);
  Add(u"Edit", u"只读的文字", ES_AUTOHSCROLL | ES_READONLY, x + 60, y + 30, 230, 23, kEdge);
  Add(u"Static", u"说明：", WS_DISABLED, x, y + 64, 60, 16);
  Add(u"Edit",
      u"第一行\r\n第二行比较长，会在边缘处自动换行，因为这里没有水平滚动。\r\nThe quick brown fox jumps over "
      u"the "
      u"lazy dog.\r\n\r\n第五行\r\n第六行",
      ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN | WS_VSCROLL, x + 60, y + 60, 230, 72, kEdge);
}

void AddLists(int x) {
  auto send = [](HWND window, UINT message, WPARAM wParam, const char16_t* text) {
    SendMessageW(window, message, wParam, reinterpret_cast<LPARAM>(text));
  };
  HWND combo = Add(u"ComboBox", u"", CBS_DROPDOWNLIST, x, 20, 220, 30);
  for (auto text : {u"公共", u"朋友 / 朋友", u"朋友", u"仅自己"}) send(combo, CB_ADDSTRING, 0, text);
  send(combo, CB_SETCURSEL, 1, nullptr);
  send(Add(u"ComboBox", u"", CBS_DROPDOWNLIST, x, 52, 220, 30), CB_SETCUEBANNER, 0, u"选择一个专辑...");
  combo = Add(u"ComboBox", u"可以输入", CBS_DROPDOWN, x, 84, 220, 30);
  combo = Add(u"ComboBox", u"", CBS_DROPDOWNLIST | WS_DISABLED, x, 116, 220, 30);
  send(combo, CB_ADDSTRING, 0, u"不可用");
  send(combo, CB_SETCURSEL, 0, nullptr);

  constexpr DWORD kStyle = LBS_NOTIFY | LBS_NOINTEGRALHEIGHT | WS_VSCROLL | WS_HSCROLL;
  HWND list = Add(u"ListBox", u"", kStyle, x, 190, 220, 132, WS_EX_CLIENTEDGE);
  // The text is a temporary that lasts until send returns. That is enough, as a list box that
  // isn't owner-drawn keeps a copy.
  for (int i = 1; i < 13; ++i)
    send(list, LB_ADDSTRING, 0,
         (u"IMG_20" + Utf16(std::to_string(i)) + u".jpg: 连接 Facebook 服务器失败。").c_str());
  send(list, LB_SETCURSEL, 2, nullptr);
  // A list box doesn't measure its texts. The horizontal bar needs an extent that is wider than
  // the box, here 300 against 220.
  SendMessageW(list, LB_SETHORIZONTALEXTENT, static_cast<WPARAM>(Scaled(300)), 0);
}

HWND AddView(DWORD style, int x, int y, int width, int height) {
  return Add(WC_LISTVIEWW, u"", style, x, y, width, height, WS_EX_CLIENTEDGE);
}

void AddViews(int x, int y) {
  LVITEMW item = {};
  auto insert = [&](HWND view, int index) {
    item.iItem = index;
    SendMessageW(view, LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&item));
  };
  HWND photos = AddView(LVS_ICON | LVS_SINGLESEL, x, y, 290, 180);
  g_list = reinterpret_cast<WNDPROC>(
      SetWindowLongPtrW(photos, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(DarkProcedure)));
  SendMessageW(photos, LVM_SETICONSPACING, 0, MAKELPARAM(Scaled(86), Scaled(70)));
  // The photos have a state but no text, since DrawPhoto paints them whole. The second one is
  // selected.
  item.mask = LVIF_STATE;
  for (int i = 0; i < 11; ++i) {
    item.state = item.stateMask = i == 1 ? LVIS_SELECTED : 0;
    insert(photos, i);
  }

  HWND files = AddView(LVS_REPORT, x + 330, y, 220, 180);
  std::u16string titles[] = {u"文件名", u"文件夹"};
  for (int i = 0; i < 2; ++i) {
    // The columns start with no width and get it at the end, once there are texts to measure.
    LVCOLUMNW column = {LVCF_TEXT, 0, 0, titles[i].data(), 0, 0};
    SendMessageW(files, LVM_INSERTCOLUMNW, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(&column));
  }
  for (int i = 0; i < 12; ++i) {
    std::u16string name = u"IMG_20" + Utf16(std::to_string(i)) + u".jpg",
                   folder = u"C:\\home\\ann\\照片\\夏天的海边\\2024";
    // Filling the whole structure again puts iSubItem back to 0, which inserting requires. The
    // folder is a subitem and can be set only after its row exists.
    item = {LVIF_TEXT | LVIF_STATE, i, 0, 0, 0, name.data(), 0, 0, 0};
    item.state = item.stateMask = i == 1 || i == 2 ? LVIS_SELECTED : 0;
    insert(files, i);
    item.iSubItem = 1;
    item.pszText = folder.data();
    SendMessageW(files, LVM_SETITEMTEXTW, static_cast<WPARAM>(i), reinterpret_cast<LPARAM>(&item));
  }
  for (WPARAM i : {0, 1}) SendMessageW(files, LVM_SETCOLUMNWIDTH, i, LVSCW_AUTOSIZE);
}

}  // namespace

int main(int count, char** arguments) {
  const std::string which = count > 1 ? arguments[1] : "";
  const bool isNamed = which == "plug-ins" || which == "navigator";
  // Drops the word, so that file and DPI sit at the same places either way: "navigator a.png 144"
  // leaves a.png at 1 and 144 at 2.
  if (isNamed) --count, ++arguments;
  std::string file = count > 1 ? arguments[1] : "";
  std::unique_ptr<MemoryDesktop> memory;
  if (!file.empty()) {
    // The desktop in memory and its DPI have to be there before GetDesktop is asked below.
    memory = std::make_unique<MemoryDesktop>();
    SetScreenDpi(count > 2 ? std::atoi(arguments[2]) : 96);
  }
  if (!GetDesktop()) return 1;  // from here on the DPI is known
  if (isNamed)
    return which == "navigator" ? ShowNavigator(memory.get(), file) : ShowPlugInWindows(memory.get(), file);
  WNDCLASSEXW description = {};
  description.cbSize = sizeof(description);
  description.lpfnWndProc = Procedure;
  description.hbrBackground = GetSysColorBrush(COLOR_3DFACE);
  description.lpszClassName = u"Gallery";
  RegisterClassExW(&description);
  constexpr DWORD kStyle = WS_CAPTION | WS_SYSMENU;
  constexpr int kWidth = 590, kHeight = 540;
  RECT frame = {0, 0, Scaled(kWidth + ModulePage::kWidth), Scaled(kHeight)};
  // Grows the rectangle from the client area to the whole window. Left and top may turn negative,
  // hence the differences below.
  AdjustWindowRectEx(&frame, kStyle, FALSE, 0);
  g_page = CreateWindowExW(0, u"Gallery", u"Gallery", kStyle, 0, 0, frame.right - frame.left,
                           frame.bottom - frame.top, nullptr, nullptr, nullptr, nullptr);
  if (!g_page) return 1;
  HWND focused = AddButtons(20);
  AddFields(20, 190);
  AddLists(350);
  AddViews(20, 340);
  // A local of main, so that it lives as long as the page is shown.
  ModulePage page(CWnd::FromHandle(g_page), kWidth, 0);
  ShowWindow(g_page, SW_SHOW);
  SetFocus(focused);
  if (memory) {
    // Lets the pending messages, painting among them, run before the picture is taken. The window
    // must still exist then, so it is destroyed afterwards.
    memory->RunUntilIdle();
    bool isSaved = memory->SavePicture(g_page, file);
    DestroyWindow(g_page);
    return isSaved ? 0 : 1;
  }
  // GetMessageW gives 0 for the quit message that Procedure posts and -1 for an error; both end
  // the loop.
  MSG message;
  while (GetMessageW(&message, nullptr, 0, 0) > 0) HandleMessage(message);
  return 0;
}
