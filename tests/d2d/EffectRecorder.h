// Stands in for the device context that effects are made with. It draws nothing, so that what an effect asks
// for can be looked at without a driver.
#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <string>
#include <vector>

#include "platform/ComObject.h"
#include "platform/graphics/CustomEffects.h"

using platform::ComObject;
using platform::ComPtr;

// Lets tests look at what an effect registers, builds and uploads. The factory keeps the
// registration with its create function. The context hands out child effects and textures that
// copy the bytes they are given, and the graph writes the wiring as a text and gives each draw
// transform a RecordedDrawInfo for its shader, constants, filters and tables. Calls that set a
// value keep the latest one, while nodes, shaders and child effects are listed in the order of the
// calls.
inline std::vector<float> Floats(const void* data, size_t size) {
  // Size counts bytes, and a rest shorter than a float is dropped: 10 bytes give two values.
  std::vector<float> values(size / sizeof(float));
  std::memcpy(values.data(), data, values.size() * sizeof(float));
  return values;
}

struct RecordedDrawInfo : ComObject<ID2D1DrawInfo> {
  HRESULT SetPixelShaderConstantBuffer(const BYTE* buffer, uint32_t size) override {
    constants = Floats(buffer, size);
    return S_OK;
  }
  HRESULT SetPixelShader(const GUID& id, D2D1_PIXEL_OPTIONS) override { return shader = id, S_OK; }
  HRESULT SetInputDescription(uint32_t index, D2D1_INPUT_DESCRIPTION description) override {
    // Of the description only the filter is kept; the size of the map tells how many inputs were
    // described.
    return inputs[index] = description.filter, S_OK;
  }
  HRESULT SetResourceTexture(uint32_t index, ID2D1ResourceTexture* texture) override {
    return tables[index] = texture, S_OK;
  }

  GUID shader = {};
  std::vector<float> constants;
  std::map<uint32_t, D2D1_FILTER> inputs;
  // Plain pointers without a reference of their own, so they may be used only while something else
  // holds the texture.
  std::map<uint32_t, ID2D1ResourceTexture*> tables;
};

// An effect that another one uses: it keeps what it is told.
struct RecordedEffect : ComObject<ID2D1Effect, ID2D1TransformNode> {
  explicit RecordedEffect(const GUID& made) : id(made) {}
  HRESULT SetValue(uint32_t index, D2D1_PROPERTY_TYPE, const BYTE* data, uint32_t size) override {
    // A test can set refused to make one property fail; a value stored before then stays.
    if (index == refused) return E_INVALIDARG;
    values[index].assign(data, data + size);
    return S_OK;
  }
  HRESULT GetValue(uint32_t, D2D1_PROPERTY_TYPE, BYTE*, uint32_t) const override { return E_NOTIMPL; }
  void SetInput(uint32_t, ID2D1Image*, BOOL) override {}
  void GetOutput(ID2D1Image** image) const override { *image = nullptr; }
  uint32_t GetInputCount() const override { return 1; }

  // Gives zero when the property was never set or was set with another size, so a test that
  // expects zero cannot tell these cases apart. Four stored bytes read as a D2D1_VECTOR_2F give
  // {0, 0}.
  template <class Value>
  Value Get(uint32_t index) const {
    Value value = {};
    if (auto found = values.find(index); found != values.end() && found->second.size() == sizeof(value))
      std::memcpy(&value, found->second.data(), sizeof(value));
    return value;
  }

  GUID id;
  uint32_t refused = UINT32_MAX;  // this property
  std::map<uint32_t, std::vector<BYTE>> values;
};

struct RecordedTexture : ComObject<ID2D1ResourceTexture> {
  // Takes each upload as a whole: lower extents and strides are ignored, so a partial update would
  // replace all values with its own part. At least two extents are needed, and the data is read as
  // floats.
  HRESULT Update(const uint32_t*, const uint32_t* maximumExtents, const uint32_t*, uint32_t, const BYTE* data,
                 uint32_t size) override {
    extents.assign(maximumExtents, maximumExtents + 2);
    values = Floats(data, size);
    return S_OK;
  }

  std::vector<uint32_t> extents;
  std::vector<float> values;
};

// The graph as a text: "input 0 > 1.0" feeds the effect's input 0 to the first input of node 1.
struct RecordedGraph : ComObject<ID2D1TransformGraph> {
  HRESULT SetSingleTransformNode(ID2D1TransformNode* node) override {
    text += "single ";
    return AddNode(node);
  }
  HRESULT AddNode(ID2D1TransformNode* node) override {
    // The position in this list is the number that Name writes into the text, so a node must be
    // added before it is connected.
    nodes.push_back(ComPtr<ID2D1TransformNode>::Share(node));
    ComPtr<ID2D1DrawTransform> transform;
    // Nodes that are no draw transforms get no draw info, so positions in the two lists can
    // differ: with a blur as node 0 and a shader as node 1, drawInfos[0] belongs to node 1.
    if (FAILED(node->QueryInterface(ID2D1DrawTransform::kIid, reinterpret_cast<void**>(transform.Put()))))
      return S_OK;
    drawInfos.emplace_back(new RecordedDrawInfo);
    return transform->SetDrawInfo(drawInfos.back().Get());
  }
  HRESULT SetOutputNode(ID2D1TransformNode* node) override { return text += "> " + Name(node), S_OK; }
  HRESULT ConnectNode(ID2D1TransformNode* from, ID2D1TransformNode* to, uint32_t input) override {
    return text += Name(from) + " > " + Name(to) + "." + std::to_string(input) + ", ", S_OK;
  }
  HRESULT ConnectToEffectInput(uint32_t effectInput, ID2D1TransformNode* to, uint32_t input) override {
    text += "input " + std::to_string(effectInput) + " > " + Name(to) + "." + std::to_string(input) + ", ";
    return S_OK;
  }
  void Clear() override {
    text.clear();
    nodes.clear();
    drawInfos.clear();
  }

  // A node that was never added gets the count of nodes as its number, so beside two nodes it
  // appears as 2.
  std::string Name(ID2D1TransformNode* node) const {
    auto found = std::find_if(nodes.begin(), nodes.end(), [&](auto& each) { return each.Get() == node; });
    return std::to_string(found - nodes.begin());
  }

  std::string text;
  std::vector<ComPtr<ID2D1TransformNode>> nodes;
  std::vector<ComPtr<RecordedDrawInfo>> drawInfos;  // of the transforms, in their order
};

struct RecordedContext : ComObject<ID2D1EffectContext> {
  HRESULT CreateEffect(const GUID& id, ID2D1Effect** effect) override {
    effects.emplace_back(new RecordedEffect(id));
    *effect = ComPtr(effects.back()).Detach();
    return S_OK;
  }
  // The node is the effect itself under its other interface, so settings and wiring meet in one
  // object. The cast is unchecked and needs an effect from CreateEffect above.
  HRESULT CreateTransformNodeFromEffect(ID2D1Effect* effect, ID2D1TransformNode** node) override {
    *node = ComPtr<ID2D1TransformNode>::Share(static_cast<RecordedEffect*>(effect)).Detach();
    return S_OK;
  }
  HRESULT LoadPixelShader(const GUID& id, const BYTE*, uint32_t) override {
    // Noted even when loading is set to a failure, so a test can still see which shader was asked
    // for.
    shaders.push_back(id);
    return loading;
  }
  HRESULT CreateResourceTexture(const GUID*, const D2D1_RESOURCE_TEXTURE_PROPERTIES* properties,
                                const BYTE* data, const uint32_t* strides, uint32_t size,
                                ID2D1ResourceTexture** texture) override {
    *texture = new RecordedTexture;
    // The first data goes through Update like later data, so tests find both in the same fields.
    return (*texture)->Update(nullptr, properties->extents, strides, properties->dimensions, data, size);
  }

  std::vector<ComPtr<RecordedEffect>> effects;
  std::vector<GUID> shaders;
  HRESULT loading = S_OK;  // what becomes of them
};

// Keeps the registration, and makes an effect from it as a device context would.
struct RecordedFactory : ComObject<ID2D1Factory1> {
  HRESULT CreateDevice(IDXGIDevice*, ID2D1Device**) override { return E_NOTIMPL; }
  HRESULT RegisterEffectFromString(const GUID& effectId, const char16_t* text,
                                   const D2D1_PROPERTY_BINDING* bindings, uint32_t count,
                                   HRESULT (*make)(IUnknown** effect)) override {
    id = effectId;
    // The text and the array of bindings are copied, so neither has to outlast the call.
    // Registering again replaces what was kept.
    xml = text;
    properties.assign(bindings, bindings + count);
    create = make;
    return S_OK;
  }

  GUID id = {};
  std::u16string xml;
  std::vector<D2D1_PROPERTY_BINDING> properties;
  HRESULT (*create)(IUnknown** effect) = nullptr;
};
