/*
 * Checks who owns pixel memory and for how long. The factory recognises bits it already knows and
 * answers with the same image or with a view that keeps the memory alive. The tests release
 * handles in awkward orders, after the factory's shutdown and on several threads at once. Row y of
 * the pattern starts with y * 101 cut to a byte, which tells where a view begins.
 */
#include "imaging/core/DIBFactory.h"

#include <latch>
#include <thread>

#include "ImagingTest.h"

namespace {

using DIBFactory = ImagingTest;

TEST_F(DIBFactory, KnownMemoryIsNeverOwnedTwice) {
  CDIBHandle owner = MakePattern({.width = 40, .height = 20, .bits = 8});
  BYTE* bits = owner->GetBits();
  EXPECT_EQ(factory->GetDIB(40, 20, 8, 0, nullptr, bits), owner) << "the same shape is the same image";
  CDIBHandle turned = factory->GetDIB(20, 40, 8, 0, nullptr, bits);
  EXPECT_NE(turned, owner) << "as many bytes, another shape";
  EXPECT_EQ(turned->GetBits(), bits);
  owner.Release();
  EXPECT_EQ(turned->GetRow(0)[1], 37) << "the view keeps the memory alive";
}

// GetDIB takes over the array it is given, while GetDIBUnowned leaves it with the caller, as it
// must for one on the stack. Asking unowned for bits that an image owns returns that image, which
// goes on owning them.
TEST_F(DIBFactory, MemoryHandedInGoesWithTheImageUnlessItIsTheCallers) {
  BYTE own[64] = {5};
  {
    CDIBHandle dib = factory->GetDIBUnowned({.width = 4, .height = 4}, own);
    EXPECT_EQ(dib->GetBits(), own);
  }
  // The sanitizer watches both: freed here, not freed above.
  CDIBHandle dib = factory->GetDIB(4, 4, 24, 0, nullptr, new BYTE[48]);
  EXPECT_TRUE(dib);
  CDIBHandle again = factory->GetDIBUnowned({.width = 4, .height = 4}, dib->GetBits());
  EXPECT_EQ(again, dib) << "its memory stays its own";
}

// A successful call takes the header over, so it is allocated as a BYTE array. After a failure,
// here for want of bits, it still belongs to the caller, who deletes it as the same type.
TEST_F(DIBFactory, HeadersAreTakenOverOrFreed) {
  auto header = [](int width) {
    auto* h = reinterpret_cast<BITMAPINFOHEADER*>(new BYTE[44]());
    *h = {.biSize = 40, .biWidth = width, .biHeight = 2, .biPlanes = 1, .biBitCount = 24};
    return h;
  };
  CDIBHandle dib = factory->GetDIBForMemory(header(4), new BYTE[24]());
  EXPECT_EQ(factory->GetDIBForMemory(header(4), dib->GetBits()), dib);
  CDIBHandle narrow = factory->GetDIBForMemory(header(2), dib->GetBits());
  EXPECT_EQ(narrow->GetWidth(), 2);
  dib.Release();
  EXPECT_EQ(narrow->GetRow(1)[0], 0);
  BITMAPINFOHEADER* unused = header(4);
  EXPECT_FALSE(factory->GetDIBForMemory(unused, nullptr));
  delete[] reinterpret_cast<BYTE*>(unused);
}

// While another handle shares the memory, DetachBits has to hand out a copy; the last handle gives
// up the array itself. The caller frees either one.
TEST_F(DIBFactory, DetachedBitsAreACopyWhileOthersLook) {
  CDIBHandle dib = MakePattern({.width = 5, .height = 3});
  BYTE* own = dib->GetBits();
  CDIBHandle other = dib;
  std::unique_ptr<BYTE[]> copy(factory->DetachBits(dib));
  EXPECT_NE(copy.get(), own);
  EXPECT_EQ(copy[1], own[1]);
  EXPECT_FALSE(dib);
  std::unique_ptr<BYTE[]> same(factory->DetachBits(other));
  EXPECT_EQ(same.get(), own);
}

TEST_F(DIBFactory, CopiesKeepPixelsColoursAndFlags) {
  RGBQUAD colors[] = {{1, 2, 3, 0}, {4, 5, 6, 0}};
  DIBShape shapes[] = {{.width = 9, .height = 3, .bits = 1, .colors = 2, .palette = colors},
                       {.width = 5, .height = 3, .bits = 16, .grey16 = true},
                       {.width = 5, .height = 3, .bits = 32}};
  for (auto& shape : shapes) {
    CDIBHandle source = MakePattern(shape);
    source->AddFlags(4);
    CDIBHandle copy = factory->CopyDIB(source);
    EXPECT_TRUE(SamePixels(copy, source)) << shape.bits;
    EXPECT_NE(copy->GetBits(), source->GetBits());
    EXPECT_EQ(copy->GetFlags(), 4u);
    EXPECT_TRUE(!shape.palette || copy->GetPalette()[1].rgbRed == 6);
  }
}

TEST_F(DIBFactory, ImagesOutliveTheAllocator) {
  CDIBHandle owner = MakePattern({.width = 4, .height = 4});
  // The offset skips two rows of 4 * 3 = 12 bytes, so the view begins with row 2 and its first
  // byte is 202.
  CDIBHandle view = factory->GetViewDIB({.width = 4, .height = 2}, owner, 24);
  owner.Release();
  factory.Reset();
  CDIBFactory::Shutdown();
  EXPECT_FALSE(NewDIB({.width = 4, .height = 4}));
  EXPECT_EQ(view->GetRow(0)[0], static_cast<BYTE>(2 * 101));
  CDIBHandle copy = view;
  view.Release();
}

TEST_F(DIBFactory, HandlesPassBetweenThreads) {
  CDIBHandle shared = MakePattern({.width = 64, .height = 64});
  std::vector<std::thread> threads;
  for (int i = 0; i < 8; ++i) {
    threads.emplace_back([shared, i, this] {
      for (int n = 0; n < 500; ++n) {
        CDIBHandle same = factory->GetDIB(64, 64, 24, 0, nullptr, shared->GetBits());
        // A view covers 8 rows of 192 bytes: for i = 1 it starts at row 8, whose first byte is 808
        // - 768 = 40.
        CDIBHandle view = factory->GetViewDIB({.width = 64, .height = 8}, same, 64 * 3 * 8 * i);
        CDIBHandle own = NewDIB({.width = 8, .height = 8});
        EXPECT_EQ(view->GetRow(0)[0], static_cast<BYTE>(8 * i * 101));
      }
    });
  }
  for (auto& thread : threads) thread.join();
}

TEST_F(DIBFactory, TheLastHandleGoesOnAnyThread) {
  for (int round = 0; round < 100; ++round) {
    CDIBHandle owner = MakePattern({.width = 8, .height = 8});
    // Counts the eight threads and this one, so that the releases fall close together. The threads
    // hold the latch by reference and have to be joined before the round ends.
    std::latch start(9);
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i) {
      // Finds its way from a view back to the whole image, while everybody else lets go of it.
      threads.emplace_back([&start, i, this, view = factory->GetViewDIB({8, i + 1}, owner, 0)]() mutable {
        start.arrive_and_wait();
        CDIBHandle whole = factory->GetDIB(8, 8, 24, 0, nullptr, view->GetBits());
        view.Release();
        EXPECT_EQ(whole->GetRow(7)[0], static_cast<BYTE>(7 * 101));
      });
    }
    start.arrive_and_wait();
    owner.Release();
    for (auto& thread : threads) thread.join();
  }
}

}  // namespace
