// The host's window: the chosen photos, and what the uploader can do with them.
#pragma once

#include <atomic>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "host/program/HostFunctions.h"
#include "host/program/HostPicture.h"

class CUploaderModule;
struct NMCUSTOMDRAW;

class CPhotoWindow {
 public:
  // Throws when there is no place to show it.
  CPhotoWindow(CUploaderModule& uploader, const std::vector<std::string>& photos);
  ~CPhotoWindow();
  CPhotoWindow(const CPhotoWindow&) = delete;

  // Shows the window until the user closes it.
  void Run();

 private:
  struct Photo {
    std::string path;
    std::u16string name;
    Pixels thumbnail;  // empty until it was read, and where there is none
  };

  static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam);
  void AddControls();
  void Arrange();
  void ReadThumbnails();
  LRESULT DrawPhotos(const NMCUSTOMDRAW& draw);

  CUploaderModule& m_uploader;
  CSelection m_selection;
  HWND m_window = nullptr, m_list = nullptr;
  HWND m_focus = nullptr;  // what has the keyboard, or had it when the window was last active
  HFONT m_font = nullptr;
  std::mutex m_lock;  // for the thumbnails
  std::vector<Photo> m_photos;
  std::atomic<bool> m_isOver = false;
  std::thread m_reader;
};
