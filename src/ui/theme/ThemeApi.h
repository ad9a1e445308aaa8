// The system's visual styles, in a library that need not be there. Without it every call answers what it
// would in a system without styles. On the windows' thread.
#pragma once

#include <utility>

#include "platform/Errors.h"
#include "platform/gdi/Fonts.h"
#include "platform/modules/Modules.h"

// Owns at most one open theme handle and closes it on destruction. The wrappers pass through Call,
// which finds the library's function by name at run time and gives the wrapper's fallback when
// there is none. A failed HRESULT can therefore mean an absent library as well as an error from
// the library itself.
class CThemeApi {
 public:
  CThemeApi() = default;
  // Takes the handle over: the destructor closes it, so nobody else may.
  explicit CThemeApi(HANDLE theme) : m_hTheme(theme) {}
  // A constructor cannot return a failure, so ask IsNull afterwards; it is true when no theme was
  // opened, for whatever reason.
  CThemeApi(HWND window, const char16_t* classes) { OpenThemeData(window, classes); }
  ~CThemeApi() { CloseThemeData(); }
  // A copy would close the same handle a second time.
  CThemeApi(const CThemeApi&) = delete;
  CThemeApi& operator=(const CThemeApi&) = delete;

  // The old theme is closed before the new handle is stored, so the handle passed in must not be
  // the one already held.
  void Attach(HANDLE theme) {
    CloseThemeData();
    m_hTheme = theme;
  }
  // Gives up ownership and leaves the object empty; the caller must close the handle or attach it
  // elsewhere.
  HANDLE Detach() { return std::exchange(m_hTheme, nullptr); }
  HANDLE GetHandle() const { return m_hTheme; }
  bool IsNull() const { return !m_hTheme; }

  // The library is looked for once; when it isn't there, that stays so.
  static bool IsThemeLibraryAvailable();
  // Themes still open are not closed here, so close them first. The next call loads the library
  // anew. After a failed load this does nothing, and the failure stands.
  static void UnloadThemeLibrary();
  // Null for what the library lacks, and `fallback` without the library.
  static FARPROC GetThemeProc(const char* name, FARPROC fallback);

  // Closes what was open before.
  bool OpenThemeData(HWND window, const char16_t* classes) {
    CloseThemeData();
    // The library takes a list of class names with semicolons between them and opens the first
    // that matches.
    m_hTheme = Call<HANDLE>("OpenThemeData", HANDLE(nullptr), window, classes);
    return m_hTheme != nullptr;
  }
  void CloseThemeData() {
    // The member is emptied while the argument is built, before the library runs, so a second
    // close finds nothing to do. The result is dropped, as there is nobody to act on it.
    if (m_hTheme) Call<HRESULT>("CloseThemeData", E_FAIL, std::exchange(m_hTheme, nullptr));
  }

  // The others are the library's own calls, with the open theme as first argument where they have one.
  HRESULT DrawThemeBackground(HDC context, int part, int state, const RECT* rect, const RECT* clip) const {
    // The handle is not checked here or in the wrappers below. A caller that has a plain look to
    // fall back on decides by IsNull or by the failed result. A null `clip` means no clipping.
    return Call<HRESULT>("DrawThemeBackground", HRESULT(E_FAIL), m_hTheme, context, part, state, rect, clip);
  }
  // A length of -1 stands for a text that ends with a null character.
  HRESULT DrawThemeText(HDC context, int part, int state, const char16_t* text, int length, DWORD flags,
                        DWORD moreFlags, const RECT* rect) const {
    return Call<HRESULT>("DrawThemeText", HRESULT(E_FAIL), m_hTheme, context, part, state, text, length,
                         flags, moreFlags, rect);
  }
  // Works from the outside in: from the bounds of a part to the room left for its content.
  HRESULT GetThemeBackgroundContentRect(HDC context, int part, int state, const RECT* bounds,
                                        RECT* content) const {
    return Call<HRESULT>("GetThemeBackgroundContentRect", HRESULT(E_FAIL), m_hTheme, context, part, state,
                         bounds, content);
  }
  // The reverse of GetThemeBackgroundContentRect: from the content to the bounds that a part needs
  // around it.
  HRESULT GetThemeBackgroundExtent(HDC context, int part, int state, const RECT* content,
                                   RECT* extent) const {
    return Call<HRESULT>("GetThemeBackgroundExtent", HRESULT(E_FAIL), m_hTheme, context, part, state, content,
                         extent);
  }
  // `kind` is the library's THEMESIZE enumeration, passed as a plain int.
  HRESULT GetThemePartSize(HDC context, int part, int state, const RECT* rect, int kind, SIZE* size) const {
    return Call<HRESULT>("GetThemePartSize", HRESULT(E_FAIL), m_hTheme, context, part, state, rect, kind,
                         size);
  }
  HRESULT GetThemeTextExtent(HDC context, int part, int state, const char16_t* text, int length, DWORD flags,
                             const RECT* bounds, RECT* extent) const {
    return Call<HRESULT>("GetThemeTextExtent", HRESULT(E_FAIL), m_hTheme, context, part, state, text, length,
                         flags, bounds, extent);
  }
  HRESULT GetThemeTextMetrics(HDC context, int part, int state, TEXTMETRICW* metrics) const {
    return Call<HRESULT>("GetThemeTextMetrics", HRESULT(E_FAIL), m_hTheme, context, part, state, metrics);
  }
  // The library hands back an HRGN, typed here as a plain HANDLE. Start the variable at null,
  // since it is not written when the call falls back.
  HRESULT GetThemeBackgroundRegion(HDC context, int part, int state, const RECT* rect, HANDLE* region) const {
    return Call<HRESULT>("GetThemeBackgroundRegion", HRESULT(E_FAIL), m_hTheme, context, part, state, rect,
                         region);
  }
  // The point goes by value, as in the library's own declaration; `code` receives a hit-test value
  // of the kind that WM_NCHITTEST answers.
  HRESULT HitTestThemeBackground(HDC context, int part, int state, DWORD options, const RECT* rect,
                                 HANDLE region, POINT point, WORD* code) const {
    return Call<HRESULT>("HitTestThemeBackground", HRESULT(E_FAIL), m_hTheme, context, part, state, options,
                         rect, region, point, code);
  }
  HRESULT DrawThemeEdge(HDC context, int part, int state, const RECT* rect, UINT edge, UINT flags,
                        RECT* content) const {
    return Call<HRESULT>("DrawThemeEdge", HRESULT(E_FAIL), m_hTheme, context, part, state, rect, edge, flags,
                         content);
  }
  HRESULT DrawThemeIcon(HDC context, int part, int state, const RECT* rect, HIMAGELIST images,
                        int index) const {
    return Call<HRESULT>("DrawThemeIcon", HRESULT(E_FAIL), m_hTheme, context, part, state, rect, images,
                         index);
  }
  // FALSE without the library, so code that chooses between a themed and a plain part takes the
  // plain one.
  BOOL IsThemePartDefined(int part, int state) const {
    return Call<BOOL>("IsThemePartDefined", BOOL(FALSE), m_hTheme, part, state);
  }
  // FALSE reads as opaque, so without the library a caller has no cause to paint the parent's
  // ground first.
  BOOL IsThemeBackgroundPartiallyTransparent(int part, int state) const {
    return Call<BOOL>("IsThemeBackgroundPartiallyTransparent", BOOL(FALSE), m_hTheme, part, state);
  }
  HRESULT GetThemeColor(int part, int state, int property, COLORREF* color) const {
    return Call<HRESULT>("GetThemeColor", HRESULT(E_FAIL), m_hTheme, part, state, property, color);
  }
  HRESULT GetThemeMetric(HDC context, int part, int state, int property, int* value) const {
    return Call<HRESULT>("GetThemeMetric", HRESULT(E_FAIL), m_hTheme, context, part, state, property, value);
  }
  // `size` counts characters, not bytes.
  HRESULT GetThemeString(int part, int state, int property, char16_t* buffer, int size) const {
    return Call<HRESULT>("GetThemeString", HRESULT(E_FAIL), m_hTheme, part, state, property, buffer, size);
  }
  HRESULT GetThemeBool(int part, int state, int property, BOOL* value) const {
    return Call<HRESULT>("GetThemeBool", HRESULT(E_FAIL), m_hTheme, part, state, property, value);
  }
  HRESULT GetThemeInt(int part, int state, int property, int* value) const {
    return Call<HRESULT>("GetThemeInt", HRESULT(E_FAIL), m_hTheme, part, state, property, value);
  }
  HRESULT GetThemeEnumValue(int part, int state, int property, int* value) const {
    return Call<HRESULT>("GetThemeEnumValue", HRESULT(E_FAIL), m_hTheme, part, state, property, value);
  }
  HRESULT GetThemePosition(int part, int state, int property, POINT* point) const {
    return Call<HRESULT>("GetThemePosition", HRESULT(E_FAIL), m_hTheme, part, state, property, point);
  }
  HRESULT GetThemeFont(HDC context, int part, int state, int property, LOGFONTW* font) const {
    return Call<HRESULT>("GetThemeFont", HRESULT(E_FAIL), m_hTheme, context, part, state, property, font);
  }
  HRESULT GetThemeRect(int part, int state, int property, RECT* rect) const {
    return Call<HRESULT>("GetThemeRect", HRESULT(E_FAIL), m_hTheme, part, state, property, rect);
  }
  // The four ints stand for the library's MARGINS, in the order left, right, top, bottom, which is
  // not that of a RECT.
  HRESULT GetThemeMargins(HDC context, int part, int state, int property, const RECT* rect,
                          int (*margins)[4]) const {
    return Call<HRESULT>("GetThemeMargins", HRESULT(E_FAIL), m_hTheme, context, part, state, property, rect,
                         margins);
  }
  // Untyped, so the compiler cannot check it: the block must have the layout of the library's
  // INTLIST.
  HRESULT GetThemeIntList(int part, int state, int property, void* list) const {
    return Call<HRESULT>("GetThemeIntList", HRESULT(E_FAIL), m_hTheme, part, state, property, list);
  }
  HRESULT GetThemePropertyOrigin(int part, int state, int property, int* origin) const {
    return Call<HRESULT>("GetThemePropertyOrigin", HRESULT(E_FAIL), m_hTheme, part, state, property, origin);
  }
  // Static, since it changes a window and not an open theme. Null for both texts brings back the
  // window's usual theme.
  static HRESULT SetWindowTheme(HWND window, const char16_t* application, const char16_t* identifiers) {
    return Call<HRESULT>("SetWindowTheme", HRESULT(E_FAIL), window, application, identifiers);
  }
  HRESULT GetThemeFilename(int part, int state, int property, char16_t* buffer, int size) const {
    return Call<HRESULT>("GetThemeFilename", HRESULT(E_FAIL), m_hTheme, part, state, property, buffer, size);
  }
  // The fallback is white, a valid color, so the result alone does not tell a failure from a real
  // white.
  COLORREF GetThemeSysColor(int index) const {
    return Call<COLORREF>("GetThemeSysColor", COLORREF(0xFFFFFF), m_hTheme, index);
  }
  HBRUSH GetThemeSysColorBrush(int index) const {
    return Call<HBRUSH>("GetThemeSysColorBrush", HBRUSH(nullptr), m_hTheme, index);
  }
  BOOL GetThemeSysBool(int index) const {
    return Call<BOOL>("GetThemeSysBool", BOOL(FALSE), m_hTheme, index);
  }
  // A failure also answers 0, so treat that as no size rather than as a measured one.
  int GetThemeSysSize(int index) const { return Call<int>("GetThemeSysSize", int(0), m_hTheme, index); }
  HRESULT GetThemeSysFont(int index, LOGFONTW* font) const {
    return Call<HRESULT>("GetThemeSysFont", HRESULT(E_FAIL), m_hTheme, index, font);
  }
  HRESULT GetThemeSysString(int index, char16_t* buffer, int size) const {
    return Call<HRESULT>("GetThemeSysString", HRESULT(E_FAIL), m_hTheme, index, buffer, size);
  }
  HRESULT GetThemeSysInt(int index, int* value) const {
    return Call<HRESULT>("GetThemeSysInt", HRESULT(E_FAIL), m_hTheme, index, value);
  }
  // Asks about the system's setting, while IsAppThemed asks about this program; the first can be
  // true when the second is not.
  static BOOL IsThemeActive() { return Call<BOOL>("IsThemeActive", BOOL(FALSE)); }
  static BOOL IsAppThemed() { return Call<BOOL>("IsAppThemed", BOOL(FALSE)); }
  // The handle belongs to whoever opened it for that window. Don't pass it to Attach, which would
  // close it in the end.
  static HANDLE GetWindowTheme(HWND window) {
    return Call<HANDLE>("GetWindowTheme", HANDLE(nullptr), window);
  }
  static HRESULT EnableThemeDialogTexture(HWND window, DWORD flags) {
    return Call<HRESULT>("EnableThemeDialogTexture", HRESULT(E_FAIL), window, flags);
  }
  static BOOL IsThemeDialogTextureEnabled(HWND window) {
    return Call<BOOL>("IsThemeDialogTextureEnabled", BOOL(FALSE), window);
  }
  // 0 has none of the library's flags set, which reads as styles allowed nowhere.
  static DWORD GetThemeAppProperties() { return Call<DWORD>("GetThemeAppProperties", DWORD(0)); }
  static void SetThemeAppProperties(DWORD flags) { Call<void>("SetThemeAppProperties", flags); }
  // The buffers' sizes are in characters. The color and size names may be null when they are not
  // wanted.
  static HRESULT GetCurrentThemeName(char16_t* file, int fileSize, char16_t* color, int colorSize,
                                     char16_t* size, int sizeSize) {
    return Call<HRESULT>("GetCurrentThemeName", HRESULT(E_FAIL), file, fileSize, color, colorSize, size,
                         sizeSize);
  }
  // `theme` is the path of a theme file, such as GetCurrentThemeName gives, and so no open handle
  // is needed.
  static HRESULT GetThemeDocumentationProperty(const char16_t* theme, const char16_t* property,
                                               char16_t* buffer, int size) {
    return Call<HRESULT>("GetThemeDocumentationProperty", HRESULT(E_FAIL), theme, property, buffer, size);
  }
  // For child windows with see-through parts: the parent's ground is painted into the child's
  // context.
  static HRESULT DrawThemeParentBackground(HWND window, HDC context, const RECT* rect) {
    return Call<HRESULT>("DrawThemeParentBackground", HRESULT(E_FAIL), window, context, rect);
  }
  static HRESULT EnableTheming(BOOL enable) {
    return Call<HRESULT>("EnableTheming", HRESULT(E_FAIL), enable);
  }

 private:
  // Null for what the library lacks, and without the library.
  static FARPROC FindEntry(const char* name);

  // The function's type is built from the argument types deduced here: IsThemePartDefined(1, 2) is
  // called as BOOL (*)(HANDLE, int, int). The compiler can't compare that with the library, so a
  // wrapper's parameters must match the library's declaration in type and order. When no entry is
  // found the arguments are not used, and output variables keep what they held.
  template <class Result, class... Arguments>
  static Result Call(const char* name, Result fallback, Arguments... arguments) {
    auto entry = reinterpret_cast<Result (*)(Arguments...)>(FindEntry(name));
    return entry ? entry(arguments...) : fallback;
  }
  // Serves Call<void>. A parameter of type void cannot exist, so the template above drops out
  // there, and the constraint keeps this one away from calls that have a result.
  template <class Result, class... Arguments>
  requires std::is_void_v<Result>
  static void Call(const char* name, Arguments... arguments) {
    if (auto entry = reinterpret_cast<void (*)(Arguments...)>(FindEntry(name))) entry(arguments...);
  }

  // Null, or a handle that this object has to close.
  HANDLE m_hTheme = nullptr;
};
