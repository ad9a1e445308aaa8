#include "uploader/controls/UploadThumbnailList.h"

#include "platform/window/Input.h"
#include "tests/uploader/PluginTest.h"
#include "uploader/UploaderMessages.h"

namespace {

// Gives out pictures only as fast as a test lets it.
class SlowHost {
 public:
  SlowHost() {
    s_host = this;
    callbacks.GetThumbnail = [](const char* path, HostThumbnailRequest* request) {
      return s_host->Answer(path, request);
    };
  }

  void Allow(int pictures) {
    std::lock_guard guard(m_lock);
    m_allowed += pictures;
    m_changed.notify_all();
  }
  // The requests up to now, once there are so many.
  std::vector<std::string> WaitForRequests(size_t count) {
    std::unique_lock guard(m_lock);
    m_changed.wait(guard, [&] { return m_requests.size() >= count; });
    return m_requests;
  }

  HostCallbacks callbacks = {};
  // Without a size it is the one that was asked for. The upper half has the first colour.
  std::atomic<SIZE> size = SIZE{0, 0};
  std::atomic<int> bits = 24;
  std::atomic<uint64_t> upper = 0xC80000, lower = 0x0000C8;
  std::atomic<HGLOBAL> last = nullptr;

 private:
  int Answer(const char* path, HostThumbnailRequest* request) {
    SIZE made = size;
    if (!made.cx) made = {static_cast<LONG>(request->width), static_cast<LONG>(request->height)};
    std::unique_lock guard(m_lock);
    m_requests.push_back(std::string(path) + " " + std::to_string(request->width) + "x" +
                         std::to_string(request->height));
    m_changed.notify_all();
    m_changed.wait(guard, [&] { return m_allowed > 0; });
    --m_allowed;
    request->bitmap = last = MakeBitmap(made.cx, made.cy);
    return 0;
  }

  HGLOBAL MakeBitmap(int width, int height) const {
    const uint64_t colors[] = {lower, upper};
    int bytes = bits / 8, stride = (width * bytes + 3) / 4 * 4;
    BITMAPINFOHEADER header = {sizeof(header), width, height, 1, static_cast<WORD>(bits), 0, 0, 0, 0, 0, 0};
    HGLOBAL block = GlobalAlloc(GPTR, sizeof(header) + static_cast<size_t>(stride * height));
    std::memcpy(block, &header, sizeof(header));
    BYTE* row = static_cast<BYTE*>(block) + sizeof(header);
    for (int y = 0; y < height; ++y, row += stride)
      for (int x = 0; x < width; ++x)
        std::memcpy(row + x * bytes, &colors[y >= height / 2], static_cast<size_t>(bytes));
    return block;
  }

  static inline SlowHost* s_host;
  std::mutex m_lock;
  std::condition_variable m_changed;
  int m_allowed = 0;
  std::vector<std::string> m_requests;
};

class Page : public CWnd {
 public:
  std::string news;

 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override {
    if (message != kThumbnailSelected) return CWnd::WindowProc(message, wParam, lParam);
    news += std::to_string(static_cast<int>(wParam)) + ":" + std::to_string(lParam) + " ";
    return 0;
  }
};

class ThumbnailListTest : public PluginTest {
 protected:
  ThumbnailListTest() {
    m_page.CreateEx(0, nullptr, u"", WS_POPUP | WS_VISIBLE, {0, 0, 400, 300}, nullptr, 0);
    // Two boxes in a row, three rows at a time.
    CreateWindowExW(0, WC_LISTVIEWW, u"", WS_CHILD | LVS_ICON | LVS_SINGLESEL | LVS_SHOWSELALWAYS, 0, 0, 260,
                    250, m_page, reinterpret_cast<HMENU>(uintptr_t{7}), nullptr, nullptr);
    m_list = std::make_unique<CUploadThumbnailList>(&m_host.callbacks);
    EXPECT_TRUE(m_list->Initialize(7, &m_page));
    m_list->SetBackgroundColor(0x474747);
    m_list->SetItemColor(0x555555);
    m_list->SetSelectedItemColor(0x555555);
  }
  ~ThumbnailListTest() override {
    m_host.Allow(1000);
    m_list.reset();
    m_page.DestroyWindow();
  }

  void Add(int count) {
    for (int i = 0; i < count; ++i)
      m_list->AddItem(platform::Utf16(std::to_string(i)), reinterpret_cast<void*>(intptr_t{10 + i}));
  }
  void Show() {
    m_list->ShowWindow(SW_SHOW);
    m_desktop.RunUntilIdle();
  }
  // The middle of the first photo's box, as seen from its thumbnail's own middle.
  uint32_t At(int x, int y) { return m_desktop.GetPixel(*m_list, 53 + x, 40 + y); }
  // A thumbnail comes by itself some time after the host has made it.
  void WaitForColor(int x, int y, uint32_t color) {
    m_desktop.RunUntilIdle();
    for (int i = 0; i < 5000 && At(x, y) != color; ++i) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      m_desktop.RunUntilIdle();
    }
    EXPECT_EQ(At(x, y), color);
  }

  SlowHost m_host;
  Page m_page;
  std::unique_ptr<CUploadThumbnailList> m_list;
};

TEST_F(ThumbnailListTest, LoadsFirstWhatIsOnTheScreen) {
  Add(12);
  m_host.WaitForRequests(1);
  m_host.Allow(2);
  m_host.WaitForRequests(3);  // hidden: the oldest first
  Show();
  m_list->SendMessage(LVM_ENSUREVISIBLE, 11);
  m_desktop.RunUntilIdle();
  m_host.Allow(9);
  std::string order;
  for (const std::string& request : m_host.WaitForRequests(12))
    order += request.substr(0, request.find(' ')) + " ";
  EXPECT_EQ(order, "0 1 2 4 5 6 7 8 9 10 11 3 ");
}

TEST_F(ThumbnailListTest, TellsItsParentWhatIsSelected) {
  Add(3);
  Show();
  m_desktop.Click(*m_list, {160, 40});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(m_page.news, "1:11 ");
  m_page.news.clear();
  m_desktop.Click(*m_list, {200, 240});
  m_desktop.RunUntilIdle();
  EXPECT_EQ(m_page.news, "-1:0 ");

  EXPECT_TRUE(m_list->SelectNext());
  EXPECT_TRUE(m_list->SelectNext());
  m_list->MoveSelectedDown();
  EXPECT_EQ(m_list->GetSelectedData(), reinterpret_cast<void*>(intptr_t{11}));
  EXPECT_TRUE(m_list->IsLastSelected());
  EXPECT_TRUE(m_list->SelectNext()) << "round to the first";
  EXPECT_TRUE(m_list->IsFirstSelected());
  m_list->MoveSelectedUp();
  EXPECT_EQ(m_list->GetItemDataAt(0), reinterpret_cast<void*>(intptr_t{10}));
  EXPECT_EQ(m_list->GetItemDataAt(3), nullptr);
}

TEST_F(ThumbnailListTest, DrawsThumbnailsOnTheirGround) {
  struct {
    const char* name;
    int bits;
    uint64_t color;
    uint32_t seen;
  } rows[] = {{"opaque", 24, 0x102030, 0x102030},
              {"from a host without transparency", 32, 0x102030, 0x102030},
              {"half transparent", 32, 0x80FFFFFF, 0xAAAAAA},
              {"half transparent, 16 bits", 64, 0x80FFFFFFFFFFFFFF, 0xAAAAAA}};
  m_list->SetItemColor(0x0000FF);
  Show();
  for (const auto& row : rows) {
    SCOPED_TRACE(row.name);
    m_host.bits = row.bits;
    m_host.upper = m_host.lower = row.color;
    Add(1);
    m_desktop.RunUntilIdle();
    EXPECT_EQ(At(-48, 0), 0xFF0000u);  // the box around it
    EXPECT_EQ(At(0, -39), 0x474747u);
    EXPECT_EQ(At(0, 0), 0xF4F4F4u);  // a sheet of paper until then
    m_host.Allow(1);
    WaitForColor(0, 0, row.seen);
    m_list->RemoveAllItems();
  }

  m_host.bits = 24;
  Add(1);
  m_host.Allow(1);
  WaitForColor(0, 0, 0xFFFFFF);
  m_list->SetItemMarked(0, true);
  m_desktop.RunUntilIdle();
  EXPECT_NE(At(0, 0), At(1, 0));
  EXPECT_EQ(At(0, 0), At(1, 1));
  EXPECT_EQ(std::min(At(0, 0), At(1, 0)), 0x808080u);
}

TEST_F(ThumbnailListTest, TurnsAPhotoAtOnceAndLoadsItAnew) {
  Show();
  struct {
    SIZE before, after;
  } rows[] = {{{400, 300}, {45, 60}}, {{300, 400}, {81, 60}}, {{40, 60}, {90, 60}}};
  size_t requests = 0;
  m_host.upper = m_host.lower = 0xC80000;
  for (const auto& [before, after] : rows) {
    SCOPED_TRACE(before.cx);
    m_host.size = before;
    Add(1);
    m_host.Allow(1);
    WaitForColor(0, 0, 0xC80000);
    m_list->SelectNext();
    m_list->RotateSelectedRight();
    m_desktop.RunUntilIdle();
    int width = 0, height = 0;
    for (int x = -50; x < 50; ++x) width += At(x, 0) == 0xC80000;
    for (int y = -40; y < 40; ++y) height += At(0, y) == 0xC80000;
    EXPECT_EQ(width, after.cx);
    EXPECT_EQ(height, after.cy);
    EXPECT_EQ(m_host.WaitForRequests(requests += 2).back(), "0 60x90");
    m_list->RemoveAllItems();
    m_host.Allow(1);
  }

  m_host.size = SIZE{0, 0};
  m_host.lower = 0x0000C8;
  Add(1);
  m_list->SelectNext();
  m_list->RotateSelectedLeft();
  m_host.Allow(2);
  WaitForColor(-30, 20, 0xC80000);  // what was above lies on the left
  EXPECT_EQ(At(30, -20), 0x0000C8u);
}

TEST_F(ThumbnailListTest, OutlivesAHostThatIsAtWork) {
  Show();
  Add(5);
  m_host.WaitForRequests(1);
  m_list->RemoveAllItems();
  EXPECT_EQ(m_list->GetItemCount(), 0);
  Add(1);
  m_host.Allow(2);
  WaitForColor(0, -10, 0xC80000);
  EXPECT_EQ(m_host.WaitForRequests(2).size(), 2u) << "photos that are gone are not asked for";

  // A loader whose host answers when all images are gone.
  auto loader = std::make_shared<ThumbnailLoader>(m_host.callbacks, SIZE{90, 60});
  auto photo = std::make_shared<CThumbnailItem>(u"late", nullptr, 0, 0);
  photo->SetImage(NewDIB({.width = 4, .height = 4}));
  loader->Start();
  loader->Request(photo);
  m_host.WaitForRequests(3);
  loader->Stop(std::chrono::milliseconds(1));
  photo.reset();
  std::weak_ptr<ThumbnailLoader> running = std::exchange(loader, nullptr);
  EXPECT_FALSE(running.expired());
  m_list.reset();
  CDIBFactory::Shutdown();
  m_host.Allow(1);
  while (!running.expired()) std::this_thread::yield();
  EXPECT_EQ(GlobalSize(m_host.last), 0u) << "nobody has freed the late bitmap";
}

}  // namespace
