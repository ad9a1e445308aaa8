// What effects of our own are made of. The device context creates an effect's object, which names a pixel
// shader and how it is fed, or builds a graph of such drawings and of other effects.
#pragma once

#include "platform/graphics/Direct2D.h"

using PD2D1_PROPERTY_SET_FUNCTION = HRESULT (*)(IUnknown* effect, const BYTE* data, uint32_t size);
using PD2D1_PROPERTY_GET_FUNCTION = HRESULT (*)(const IUnknown* effect, BYTE* data, uint32_t size,
                                                uint32_t* actualSize);
struct D2D1_PROPERTY_BINDING {
  const char16_t* propertyName;
  PD2D1_PROPERTY_SET_FUNCTION setFunction;
  PD2D1_PROPERTY_GET_FUNCTION getFunction;
};

enum D2D1_FILTER : UINT {
  D2D1_FILTER_MIN_MAG_MIP_POINT = 0,
  D2D1_FILTER_MIN_MAG_MIP_LINEAR = 0x15,
};

// A table that shaders look values up in.
struct D2D1_RESOURCE_TEXTURE_PROPERTIES {
  const uint32_t* extents;  // as many as there are dimensions; callers have two
  uint32_t dimensions;
  D2D1_BUFFER_PRECISION bufferPrecision;
  uint32_t channelDepth;  // one or four floats, or four bytes
  D2D1_FILTER filter;
  const D2D1_EXTEND_MODE* extendModes;
};
struct ID2D1ResourceTexture : IUnknown {
  static constexpr GUID kIid{0x7E61B4C3, 0x1D27, 0x4F95, {0xB2, 0x0E, 0x48, 0xD3, 0x5A, 0x6C, 0x30, 0x01}};
  // All of the table: another size than at its making is refused.
  virtual HRESULT Update(const uint32_t* minimumExtents, const uint32_t* maximumExtents,
                         const uint32_t* strides, uint32_t dimensions, const BYTE* data, uint32_t size) = 0;
};

enum D2D1_PIXEL_OPTIONS : UINT { D2D1_PIXEL_OPTIONS_NONE = 0 };
struct D2D1_INPUT_DESCRIPTION {
  D2D1_FILTER filter;
  uint32_t levelOfDetailCount;
};

// How one transform draws.
struct ID2D1DrawInfo : IUnknown {
  static constexpr GUID kIid{0x7E61B4C3, 0x1D27, 0x4F95, {0xB2, 0x0E, 0x48, 0xD3, 0x5A, 0x6C, 0x30, 0x02}};
  virtual HRESULT SetPixelShaderConstantBuffer(const BYTE* buffer, uint32_t size) = 0;
  virtual HRESULT SetPixelShader(const GUID& shaderId,
                                 D2D1_PIXEL_OPTIONS options = D2D1_PIXEL_OPTIONS_NONE) = 0;
  virtual HRESULT SetInputDescription(uint32_t index, D2D1_INPUT_DESCRIPTION description) = 0;
  // The shader finds it under this number, counted on from its inputs.
  virtual HRESULT SetResourceTexture(uint32_t index, ID2D1ResourceTexture* texture) = 0;
};

struct ID2D1TransformNode : IUnknown {
  static constexpr GUID kIid{0x7E61B4C3, 0x1D27, 0x4F95, {0xB2, 0x0E, 0x48, 0xD3, 0x5A, 0x6C, 0x30, 0x03}};
  virtual uint32_t GetInputCount() const = 0;
};
// Tells which part of the inputs a part of the output depends on, and how far the output reaches.
struct ID2D1Transform : ID2D1TransformNode {
  using Base = ID2D1TransformNode;
  static constexpr GUID kIid{0x7E61B4C3, 0x1D27, 0x4F95, {0xB2, 0x0E, 0x48, 0xD3, 0x5A, 0x6C, 0x30, 0x04}};
  virtual HRESULT MapOutputRectToInputRects(const D2D1_RECT_L* output, D2D1_RECT_L* inputs,
                                            uint32_t inputCount) const = 0;
  virtual HRESULT MapInputRectsToOutputRect(const D2D1_RECT_L* inputs, const D2D1_RECT_L* opaqueInputs,
                                            uint32_t inputCount, D2D1_RECT_L* output,
                                            D2D1_RECT_L* opaqueOutput) = 0;
  virtual HRESULT MapInvalidRect(uint32_t inputIndex, D2D1_RECT_L invalidInput,
                                 D2D1_RECT_L* invalidOutput) const = 0;
};
struct ID2D1DrawTransform : ID2D1Transform {
  using Base = ID2D1Transform;
  static constexpr GUID kIid{0x7E61B4C3, 0x1D27, 0x4F95, {0xB2, 0x0E, 0x48, 0xD3, 0x5A, 0x6C, 0x30, 0x05}};
  // Comes each time that the transform is put into a graph, before that call returns.
  virtual HRESULT SetDrawInfo(ID2D1DrawInfo* drawInfo) = 0;
};

// What an effect is drawn by. A node that isn't in the graph, or an input that doesn't exist, is refused.
struct ID2D1TransformGraph : IUnknown {
  static constexpr GUID kIid{0x7E61B4C3, 0x1D27, 0x4F95, {0xB2, 0x0E, 0x48, 0xD3, 0x5A, 0x6C, 0x30, 0x06}};
  // The node alone, with the effect's inputs as its own.
  virtual HRESULT SetSingleTransformNode(ID2D1TransformNode* node) = 0;
  virtual HRESULT AddNode(ID2D1TransformNode* node) = 0;
  virtual HRESULT SetOutputNode(ID2D1TransformNode* node) = 0;
  virtual HRESULT ConnectNode(ID2D1TransformNode* from, ID2D1TransformNode* to, uint32_t toInput) = 0;
  virtual HRESULT ConnectToEffectInput(uint32_t effectInput, ID2D1TransformNode* node,
                                       uint32_t nodeInput) = 0;
  virtual void Clear() = 0;
};

struct ID2D1EffectContext : IUnknown {
  static constexpr GUID kIid{0x7E61B4C3, 0x1D27, 0x4F95, {0xB2, 0x0E, 0x48, 0xD3, 0x5A, 0x6C, 0x30, 0x07}};
  virtual HRESULT CreateEffect(const GUID& effectId, ID2D1Effect** effect) = 0;
  virtual HRESULT CreateTransformNodeFromEffect(ID2D1Effect* effect, ID2D1TransformNode** node) = 0;
  // Compiles a shader's text and keeps it under the identifier, for this effect.
  virtual HRESULT LoadPixelShader(const GUID& shaderId, const BYTE* shader, uint32_t size) = 0;
  virtual HRESULT CreateResourceTexture(const GUID* resourceId,
                                        const D2D1_RESOURCE_TEXTURE_PROPERTIES* properties, const BYTE* data,
                                        const uint32_t* strides, uint32_t size,
                                        ID2D1ResourceTexture** texture) = 0;
};

enum D2D1_CHANGE_TYPE : UINT { D2D1_CHANGE_TYPE_NONE = 0 };

struct ID2D1EffectImpl : IUnknown {
  static constexpr GUID kIid{0x7E61B4C3, 0x1D27, 0x4F95, {0xB2, 0x0E, 0x48, 0xD3, 0x5A, 0x6C, 0x30, 0x08}};
  virtual HRESULT Initialize(ID2D1EffectContext* context, ID2D1TransformGraph* graph) = 0;
  // Once before each drawing, outer effects before those in their graphs; the graph may change here.
  virtual HRESULT PrepareForRender(D2D1_CHANGE_TYPE change) = 0;
  // For effects with any number of inputs, which nobody has.
  virtual HRESULT SetGraph(ID2D1TransformGraph* graph) = 0;
};
