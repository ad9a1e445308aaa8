// Drawing tools and contexts that are given back when their object goes.
#pragma once

#include <utility>

#include "platform/gdi/Brushes.h"
#include "platform/gdi/DeviceContexts.h"
#include "platform/gdi/Fonts.h"
#include "platform/gdi/ImageLists.h"
#include "platform/window/Repaint.h"

// Holds one GDI object and deletes it. Taking a new one deletes the old.
template <class Handle>
class GdiHolder {
 public:
  GdiHolder() = default;
  explicit GdiHolder(Handle handle) : m_handle(handle) {}
  GdiHolder(GdiHolder&& other) noexcept : m_handle(std::exchange(other.m_handle, nullptr)) {}
  GdiHolder& operator=(GdiHolder&& other) noexcept {
    Attach(std::exchange(other.m_handle, nullptr));
    return *this;
  }
  ~GdiHolder() { DeleteObject(); }

  void Attach(Handle handle) {
    DeleteObject();
    m_handle = handle;
  }
  Handle Detach() { return std::exchange(m_handle, nullptr); }
  void DeleteObject() {
    if (m_handle) ::DeleteObject(std::exchange(m_handle, nullptr));
  }
  operator Handle() const { return m_handle; }

 private:
  Handle m_handle = nullptr;
};

using CBitmap = GdiHolder<HBITMAP>;
using CBrush = GdiHolder<HBRUSH>;
using CPen = GdiHolder<HPEN>;
using CFont = GdiHolder<HFONT>;

// Small pictures of one size.
class CImageList {
 public:
  CImageList() = default;
  CImageList(int width, int height, UINT flags, int initial = 1, int grow = 1)
      : m_list(ImageList_Create(width, height, flags, initial, grow)) {}
  CImageList(CImageList&& other) noexcept : m_list(std::exchange(other.m_list, nullptr)) {}
  CImageList& operator=(CImageList&& other) noexcept {
    std::swap(m_list, other.m_list);
    return *this;
  }
  ~CImageList() {
    if (m_list) ImageList_Destroy(m_list);
  }
  operator HIMAGELIST() const { return m_list; }

 private:
  HIMAGELIST m_list = nullptr;
};

// Selects something for as long as it stands.
class SelectedObject {
 public:
  SelectedObject(HDC context, HGDIOBJ object) : m_context(context), m_old(SelectObject(context, object)) {}
  ~SelectedObject() { SelectObject(m_context, m_old); }
  SelectedObject(const SelectedObject&) = delete;
  SelectedObject& operator=(const SelectedObject&) = delete;

 private:
  HDC m_context;
  HGDIOBJ m_old;
};

// A context in memory.
class CMemoryDC {
 public:
  explicit CMemoryDC(HDC like = nullptr) : m_hDC(CreateCompatibleDC(like)) {}
  ~CMemoryDC() { DeleteDC(m_hDC); }
  CMemoryDC(const CMemoryDC&) = delete;
  CMemoryDC& operator=(const CMemoryDC&) = delete;
  operator HDC() const { return m_hDC; }

 private:
  HDC m_hDC;
};

// The client area of a window.
class CClientDC {
 public:
  explicit CClientDC(HWND window) : m_window(window), m_hDC(GetDC(window)) {}
  ~CClientDC() { ReleaseDC(m_window, m_hDC); }
  CClientDC(const CClientDC&) = delete;
  CClientDC& operator=(const CClientDC&) = delete;
  operator HDC() const { return m_hDC; }

 private:
  HWND m_window;
  HDC m_hDC;
};

// For WM_PAINT.
class CPaintDC {
 public:
  explicit CPaintDC(HWND window) : m_window(window) { BeginPaint(window, &m_ps); }
  ~CPaintDC() { EndPaint(m_window, &m_ps); }
  CPaintDC(const CPaintDC&) = delete;
  CPaintDC& operator=(const CPaintDC&) = delete;
  operator HDC() const { return m_ps.hdc; }
  PAINTSTRUCT m_ps;

 private:
  HWND m_window;
};

// A frame of one pixel: its left and upper side in the first colour, the others in the second.
void Draw3dRect(HDC context, const RECT& area, COLORREF topLeft, COLORREF bottomRight);
void FillSolidRect(HDC context, const RECT& area, COLORREF color);
