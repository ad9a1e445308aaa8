// Drawing pictures on a graphics device, through effects. Row 0 of a bitmap is the first row in memory, and
// all places and sizes are pixels.
#pragma once

#include "platform/graphics/Direct3D.h"

enum DXGI_FORMAT : UINT {
  DXGI_FORMAT_UNKNOWN = 0,
  DXGI_FORMAT_R32G32B32A32_FLOAT = 2,  // tables, which are only read
  DXGI_FORMAT_R16G16B16A16_UNORM = 11,
  DXGI_FORMAT_A8_UNORM = 65,
  DXGI_FORMAT_B8G8R8A8_UNORM = 87,
};
enum D2D1_ALPHA_MODE : UINT {
  D2D1_ALPHA_MODE_PREMULTIPLIED = 1,
  D2D1_ALPHA_MODE_IGNORE = 3,  // of tables of floats and of windows, which count as opaque
};
struct D2D1_PIXEL_FORMAT {
  DXGI_FORMAT format;
  D2D1_ALPHA_MODE alphaMode;
};

struct D2D1_SIZE_U {
  uint32_t width, height;
  bool operator==(const D2D1_SIZE_U&) const = default;
};
struct D2D1_SIZE_F {
  float width, height;
};
struct D2D1_POINT_2U {
  uint32_t x, y;
};
struct D2D1_POINT_2F {
  float x, y;
};
struct D2D1_VECTOR_2F {
  float x, y;
  bool operator==(const D2D1_VECTOR_2F&) const = default;
};
struct D2D1_VECTOR_3F {
  float x, y, z;
};
struct D2D1_VECTOR_4F {
  float x, y, z, w;
};
struct D2D1_RECT_U {
  uint32_t left, top, right, bottom;
};
struct D2D1_RECT_F {
  float left, top, right, bottom;
};
using D2D1_RECT_L = RECT;
struct D2D1_COLOR_F {
  float r, g, b, a;
};
// Moves x, y to x·m11 + y·m21 + dx, x·m12 + y·m22 + dy.
struct D2D1_MATRIX_3X2_F {
  float m11, m12, m21, m22, dx, dy;
  bool operator==(const D2D1_MATRIX_3X2_F&) const = default;
};
// One after the other.
constexpr D2D1_MATRIX_3X2_F operator*(const D2D1_MATRIX_3X2_F& a, const D2D1_MATRIX_3X2_F& b) {
  return {a.m11 * b.m11 + a.m12 * b.m21,      a.m11 * b.m12 + a.m12 * b.m22,
          a.m21 * b.m11 + a.m22 * b.m21,      a.m21 * b.m12 + a.m22 * b.m22,
          a.dx * b.m11 + a.dy * b.m21 + b.dx, a.dx * b.m12 + a.dy * b.m22 + b.dy};
}

enum D2D1_BITMAP_OPTIONS : UINT {
  D2D1_BITMAP_OPTIONS_NONE = 0,
  D2D1_BITMAP_OPTIONS_TARGET = 1,
  D2D1_BITMAP_OPTIONS_CANNOT_DRAW = 2,
  D2D1_BITMAP_OPTIONS_CPU_READ = 4,
};
constexpr D2D1_BITMAP_OPTIONS operator|(D2D1_BITMAP_OPTIONS a, D2D1_BITMAP_OPTIONS b) {
  return static_cast<D2D1_BITMAP_OPTIONS>(static_cast<UINT>(a) | static_cast<UINT>(b));
}
struct ID2D1ColorContext;
struct D2D1_BITMAP_PROPERTIES1 {
  D2D1_PIXEL_FORMAT pixelFormat;
  float dpiX, dpiY;  // 0 counts as 96, so that sizes are pixels
  D2D1_BITMAP_OPTIONS bitmapOptions;
  ID2D1ColorContext* colorContext;
};
struct D2D1_BITMAP_PROPERTIES {
  D2D1_PIXEL_FORMAT pixelFormat;
  float dpiX, dpiY;
};
enum D2D1_MAP_OPTIONS : UINT { D2D1_MAP_OPTIONS_READ = 1 };
struct D2D1_MAPPED_RECT {
  uint32_t pitch;
  BYTE* bits;
};

// What can be drawn: a bitmap, or what comes out of an effect.
struct ID2D1Image : IUnknown {
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x01}};
};

struct ID2D1Bitmap : ID2D1Image {
  using Base = ID2D1Image;
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x07}};
  virtual D2D1_SIZE_F GetSize() const = 0;
  virtual D2D1_PIXEL_FORMAT GetPixelFormat() const = 0;
};
struct ID2D1Bitmap1 : ID2D1Bitmap {
  using Base = ID2D1Bitmap;
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x02}};
  virtual D2D1_BITMAP_OPTIONS GetOptions() const = 0;
  // No rectangle stands for the whole bitmap.
  virtual HRESULT CopyFromMemory(const D2D1_RECT_U* to, const void* pixels, uint32_t pitch) = 0;
  // For bitmaps that the processor may read: all of another one of the same size and format.
  virtual HRESULT CopyFromBitmap(const D2D1_POINT_2U* to, ID2D1Bitmap1* source, const D2D1_RECT_U* from) = 0;
  // What was copied; the rows are there until Unmap.
  virtual HRESULT Map(D2D1_MAP_OPTIONS options, D2D1_MAPPED_RECT* mapped) = 0;
  virtual HRESULT Unmap() = 0;
};

enum D2D1_EXTEND_MODE : UINT {
  D2D1_EXTEND_MODE_CLAMP = 0,  // a picture's last pixels go on for ever
  D2D1_EXTEND_MODE_WRAP = 1,   // it starts again
};

// What rectangles are filled with. A brush's picture lies at 0, 0 and moves with the context's transform; it
// is read linearly between its pixels.
struct ID2D1Brush : IUnknown {
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x08}};
  virtual void SetOpacity(float opacity) = 0;  // from 0 to 1
};
struct ID2D1ImageBrush : ID2D1Brush {
  using Base = ID2D1Brush;
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x09}};
};
struct ID2D1BitmapBrush : ID2D1Brush {
  using Base = ID2D1Brush;
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x0A}};
  virtual void SetExtendModeX(D2D1_EXTEND_MODE mode) = 0;
  virtual void SetExtendModeY(D2D1_EXTEND_MODE mode) = 0;
};
struct ID2D1SolidColorBrush : ID2D1Brush {
  using Base = ID2D1Brush;
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x0B}};
};
struct D2D1_IMAGE_BRUSH_PROPERTIES {
  D2D1_RECT_F sourceRectangle;  // the part that is shown
  D2D1_EXTEND_MODE extendModeX, extendModeY;
};

enum D2D1_PROPERTY_TYPE : UINT { D2D1_PROPERTY_TYPE_UNKNOWN = 0 };

// Effects know their properties by number, in the order of their registration.
struct ID2D1Effect : IUnknown {
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x03}};
  virtual HRESULT SetValue(uint32_t index, D2D1_PROPERTY_TYPE type, const BYTE* data, uint32_t size) = 0;
  virtual HRESULT GetValue(uint32_t index, D2D1_PROPERTY_TYPE type, BYTE* data, uint32_t size) const = 0;
  // An input without an image counts as an empty picture.
  virtual void SetInput(uint32_t index, ID2D1Image* image, BOOL invalidate = TRUE) = 0;
  virtual void GetOutput(ID2D1Image** image) const = 0;

  template <class T>
  HRESULT SetValue(uint32_t index, const T& value) {
    return SetValue(index, D2D1_PROPERTY_TYPE_UNKNOWN, reinterpret_cast<const BYTE*>(&value), sizeof(T));
  }
  template <class T>
  HRESULT GetValue(uint32_t index, T* value) const {
    return GetValue(index, D2D1_PROPERTY_TYPE_UNKNOWN, reinterpret_cast<BYTE*>(value), sizeof(T));
  }
};

enum D2D1_UNIT_MODE : UINT { D2D1_UNIT_MODE_PIXELS = 1 };
enum D2D1_BUFFER_PRECISION : UINT {
  D2D1_BUFFER_PRECISION_8BPC_UNORM = 1,
  D2D1_BUFFER_PRECISION_16BPC_UNORM = 3,
  D2D1_BUFFER_PRECISION_32BPC_FLOAT = 5,
};
enum D2D1_INTERPOLATION_MODE : UINT { D2D1_INTERPOLATION_MODE_LINEAR = 1 };
enum D2D1_COMPOSITE_MODE : UINT { D2D1_COMPOSITE_MODE_SOURCE_OVER = 0 };
enum D2D1_ANTIALIAS_MODE : UINT {
  D2D1_ANTIALIAS_MODE_PER_PRIMITIVE = 0,
  D2D1_ANTIALIAS_MODE_ALIASED = 1,
};
using D2D1_TAG = uint64_t;

// The device is gone, and everything on it has to be made anew.
inline constexpr HRESULT D2DERR_RECREATE_TARGET = static_cast<HRESULT>(0x8899000C);

// Draws at once. The first failure of a drawing is kept: Flush answers it, and EndDraw answers and clears it.
struct ID2D1DeviceContext : IUnknown {
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x04}};
  virtual void SetUnitMode(D2D1_UNIT_MODE mode) = 0;
  virtual uint32_t GetMaximumBitmapSize() const = 0;
  virtual BOOL IsBufferPrecisionSupported(D2D1_BUFFER_PRECISION precision) const = 0;
  // Without pixels the contents are undefined. E_OUTOFMEMORY when the device has no room.
  virtual HRESULT CreateBitmap(D2D1_SIZE_U size, const void* pixels, uint32_t pitch,
                               const D2D1_BITMAP_PROPERTIES1* properties, ID2D1Bitmap1** bitmap) = 0;
  virtual HRESULT CreateBitmap(D2D1_SIZE_U size, const void* pixels, uint32_t pitch,
                               const D2D1_BITMAP_PROPERTIES* properties, ID2D1Bitmap** bitmap) = 0;
  // What is drawn on it goes into the swap chain's buffer.
  virtual HRESULT CreateBitmapFromDxgiSurface(IDXGISurface* surface,
                                              const D2D1_BITMAP_PROPERTIES1* properties,
                                              ID2D1Bitmap1** bitmap) = 0;
  virtual HRESULT CreateEffect(const GUID& effectId, ID2D1Effect** effect) = 0;
  virtual HRESULT CreateImageBrush(ID2D1Image* image, const D2D1_IMAGE_BRUSH_PROPERTIES* properties,
                                   ID2D1ImageBrush** brush) = 0;
  virtual HRESULT CreateBitmapBrush(ID2D1Bitmap* bitmap, ID2D1BitmapBrush** brush) = 0;
  virtual HRESULT CreateSolidColorBrush(const D2D1_COLOR_F& color, ID2D1SolidColorBrush** brush) = 0;

  virtual void BeginDraw() = 0;
  virtual HRESULT EndDraw(D2D1_TAG* tag1 = nullptr, D2D1_TAG* tag2 = nullptr) = 0;
  virtual HRESULT Flush(D2D1_TAG* tag1 = nullptr, D2D1_TAG* tag2 = nullptr) = 0;
  // Any bitmap but those that the processor reads; null for none.
  virtual void SetTarget(ID2D1Image* image) = 0;
  virtual void GetTarget(ID2D1Image** image) const = 0;
  virtual void Clear(const D2D1_COLOR_F* color = nullptr) = 0;  // null: transparent black

  // How brushes lie, and the rectangles that they fill.
  virtual void SetTransform(const D2D1_MATRIX_3X2_F& matrix) = 0;
  virtual void GetTransform(D2D1_MATRIX_3X2_F* matrix) const = 0;
  virtual void SetAntialiasMode(D2D1_ANTIALIAS_MODE mode) = 0;  // edges are smooth whatever is set
  virtual void FillRectangle(const D2D1_RECT_F& rect, ID2D1Brush* brush) = 0;
  // Lines with the place in their middle, in one colour.
  virtual void DrawLine(D2D1_POINT_2F from, D2D1_POINT_2F to, ID2D1Brush* brush, float width = 1) = 0;
  virtual void DrawRectangle(const D2D1_RECT_F& rect, ID2D1Brush* brush, float width = 1) = 0;
  // Fills through the alpha of the mask, whose source part is stretched over the destination. No rectangle
  // stands for the whole mask.
  virtual void FillOpacityMask(ID2D1Bitmap* mask, ID2D1Brush* brush, const D2D1_RECT_F* destination = nullptr,
                               const D2D1_RECT_F* source = nullptr) = 0;
  // Callers draw images where they lie, so there is no offset and no transform. Of the image only the part is
  // drawn.
  virtual void DrawImage(ID2D1Image* image, const D2D1_POINT_2F* offset = nullptr,
                         const D2D1_RECT_F* part = nullptr,
                         D2D1_INTERPOLATION_MODE interpolation = D2D1_INTERPOLATION_MODE_LINEAR,
                         D2D1_COMPOSITE_MODE mode = D2D1_COMPOSITE_MODE_SOURCE_OVER) = 0;
};

enum D2D1_DEVICE_CONTEXT_OPTIONS : UINT { D2D1_DEVICE_CONTEXT_OPTIONS_NONE = 0 };
struct ID2D1Device : IUnknown {
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x05}};
  virtual HRESULT CreateDeviceContext(D2D1_DEVICE_CONTEXT_OPTIONS options, ID2D1DeviceContext** context) = 0;
};

struct D2D1_PROPERTY_BINDING;
struct ID2D1Factory1 : IUnknown {
  static constexpr GUID kIid{0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x06}};
  virtual HRESULT CreateDevice(IDXGIDevice* dxgiDevice, ID2D1Device** device) = 0;
  // The text tells the inputs and the order of the properties; its ranges and defaults only describe them.
  // Registering again replaces what was there.
  virtual HRESULT RegisterEffectFromString(const GUID& effectId, const char16_t* xml,
                                           const D2D1_PROPERTY_BINDING* bindings, uint32_t bindingCount,
                                           HRESULT (*create)(IUnknown** effect)) = 0;
};

enum D2D1_FACTORY_TYPE : UINT { D2D1_FACTORY_TYPE_MULTI_THREADED = 1 };
enum D2D1_DEBUG_LEVEL : UINT { D2D1_DEBUG_LEVEL_NONE = 0 };
struct D2D1_FACTORY_OPTIONS {
  D2D1_DEBUG_LEVEL debugLevel;
};
HRESULT D2D1CreateFactory(D2D1_FACTORY_TYPE type, const GUID& iid, const D2D1_FACTORY_OPTIONS* options,
                          void** factory);

// Blurs its one input.
inline constexpr GUID CLSID_D2D1GaussianBlur{
    0x1FEB6D69, 0x2FE6, 0x4AC9, {0x8C, 0x58, 0x1D, 0x7F, 0x93, 0xE7, 0xA6, 0xA5}};
enum D2D1_GAUSSIANBLUR_PROP : UINT {
  D2D1_GAUSSIANBLUR_PROP_STANDARD_DEVIATION = 0,  // in pixels
  D2D1_GAUSSIANBLUR_PROP_OPTIMIZATION = 1,        // kept, but every blur is drawn alike
  D2D1_GAUSSIANBLUR_PROP_BORDER_MODE = 2,
};
enum D2D1_GAUSSIANBLUR_OPTIMIZATION : UINT {
  D2D1_GAUSSIANBLUR_OPTIMIZATION_SPEED = 0,
  D2D1_GAUSSIANBLUR_OPTIMIZATION_BALANCED = 1,
  D2D1_GAUSSIANBLUR_OPTIMIZATION_QUALITY = 2,
};
enum D2D1_BORDER_MODE : UINT {
  D2D1_BORDER_MODE_SOFT = 0,  // until set; the layer draws hard borders only
  D2D1_BORDER_MODE_HARD = 1,  // the result is as large as the input, whose pixels are mirrored at the edge
};

// The colours of its one input times their alpha.
inline constexpr GUID CLSID_D2D1Premultiply{
    0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x10}};

// Its one input, moved, turned or enlarged.
inline constexpr GUID CLSID_D2D12DAffineTransform{
    0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x11}};
enum D2D1_2DAFFINETRANSFORM_PROP : UINT { D2D1_2DAFFINETRANSFORM_PROP_TRANSFORM_MATRIX = 2 };

// Input 1 over input 0. Outside a picture there is nothing.
inline constexpr GUID CLSID_D2D1Composite{
    0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x12}};
enum D2D1_COMPOSITE_PROP : UINT { D2D1_COMPOSITE_PROP_MODE = 0 };

// The same, but where both pictures are, their colours mix.
inline constexpr GUID CLSID_D2D1Blend{
    0x2C90E5D2, 0x7F18, 0x4B6A, {0x8D, 0x35, 0x61, 0x1A, 0xE9, 0x04, 0x20, 0x13}};
enum D2D1_BLEND_PROP : UINT { D2D1_BLEND_PROP_MODE = 0 };
enum D2D1_BLEND_MODE : UINT {
  D2D1_BLEND_MODE_MULTIPLY,
  D2D1_BLEND_MODE_SCREEN,
  D2D1_BLEND_MODE_DARKEN,
  D2D1_BLEND_MODE_LIGHTEN,
  D2D1_BLEND_MODE_DISSOLVE,  // a pattern of pixels, as many as the upper picture is opaque
  D2D1_BLEND_MODE_LINEAR_BURN,
  D2D1_BLEND_MODE_LINEAR_DODGE,
  D2D1_BLEND_MODE_OVERLAY,
  D2D1_BLEND_MODE_SOFT_LIGHT,
  D2D1_BLEND_MODE_HARD_LIGHT,
  D2D1_BLEND_MODE_DIFFERENCE,
  D2D1_BLEND_MODE_HUE,
  D2D1_BLEND_MODE_SATURATION,
  D2D1_BLEND_MODE_COLOR,
  D2D1_BLEND_MODE_LUMINOSITY,
};

// Its one input, smaller or larger about 0, 0. Pixels outside a picture never darken its edges, whatever
// border is set. A factor that isn't above 0 fails the drawing.
inline constexpr GUID CLSID_D2D1Scale{
    0x9DAF9369, 0x3846, 0x4D0E, {0xA4, 0x4E, 0x0C, 0x60, 0x79, 0x34, 0xA5, 0xD7}};
enum D2D1_SCALE_PROP : UINT {
  D2D1_SCALE_PROP_SCALE = 0,               // a vector
  D2D1_SCALE_PROP_INTERPOLATION_MODE = 2,  // kept, but every picture is scaled alike
  D2D1_SCALE_PROP_BORDER_MODE = 3,
};

// Its one input, continued beyond its edges.
inline constexpr GUID CLSID_D2D1Border{
    0x2A2D49C0, 0x4ACF, 0x43C7, {0x8C, 0x6A, 0x7C, 0x4A, 0x27, 0x87, 0x4D, 0x27}};
enum D2D1_BORDER_PROP : UINT { D2D1_BORDER_PROP_EDGE_MODE_X = 0, D2D1_BORDER_PROP_EDGE_MODE_Y = 1 };
enum D2D1_BORDER_EDGE_MODE : UINT { D2D1_BORDER_EDGE_MODE_CLAMP = 0 };  // the last pixels go on for ever

// x·A·B + y·A + z·B + w of its inputs A and B and its four coefficients, as large as A.
inline constexpr GUID CLSID_D2D1ArithmeticComposite{
    0xFC151437, 0x049A, 0x4784, {0xA2, 0x4A, 0xF1, 0xC4, 0xDA, 0xF2, 0x09, 0x87}};
enum D2D1_ARITHMETICCOMPOSITE_PROP : UINT { D2D1_ARITHMETICCOMPOSITE_PROP_COEFFICIENTS = 0 };

// Blurs its one input along a line.
inline constexpr GUID CLSID_D2D1DirectionalBlur{
    0x174319A6, 0x58E9, 0x49B2, {0xBB, 0x63, 0xCA, 0xF2, 0xC8, 0x11, 0xA3, 0xDB}};
enum D2D1_DIRECTIONALBLUR_PROP : UINT {
  D2D1_DIRECTIONALBLUR_PROP_STANDARD_DEVIATION = 0,  // in pixels
  D2D1_DIRECTIONALBLUR_PROP_ANGLE = 1,               // in degrees, counter-clockwise with row 0 on top
  D2D1_DIRECTIONALBLUR_PROP_OPTIMIZATION = 2,        // kept, but every blur is drawn alike
  D2D1_DIRECTIONALBLUR_PROP_BORDER_MODE = 3,
};

// Colours of its one input, from grey at 0 to what they are at 1, and beyond.
inline constexpr GUID CLSID_D2D1Saturation{
    0x5CB2D9CF, 0x327D, 0x459F, {0xA0, 0xCE, 0x40, 0xC0, 0xB2, 0x08, 0x6B, 0xF7}};
enum D2D1_SATURATION_PROP : UINT { D2D1_SATURATION_PROP_SATURATION = 0 };

// Looks the straight colours of its one input up in tables of floats. From 0 to 1 they pass all entries: in
// steps that are equally long, or
inline constexpr GUID CLSID_D2D1DiscreteTransfer{
    0x90866FCD, 0x488E, 0x454B, {0xAF, 0x06, 0xE5, 0x04, 0x1B, 0x66, 0xC3, 0x6C}};
// in straight lines from one entry to the next.
inline constexpr GUID CLSID_D2D1TableTransfer{
    0x5BF818C3, 0x5E43, 0x48CB, {0xB6, 0x31, 0x86, 0x83, 0x96, 0xD6, 0xA1, 0xD4}};
enum D2D1_TABLETRANSFER_PROP : UINT {  // of both
  D2D1_TABLETRANSFER_PROP_RED_TABLE = 0,
  D2D1_TABLETRANSFER_PROP_GREEN_TABLE = 2,
  D2D1_TABLETRANSFER_PROP_BLUE_TABLE = 4,
};
