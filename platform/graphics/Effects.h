// Effects and what they are made of, as the device context and their own code see them. EffectGraph.h draws
// them.
#pragma once

#include <map>
#include <mutex>

#include "platform/ComObject.h"
#include "platform/graphics/CustomEffects.h"
#include "platform/graphics/GlDevice.h"

namespace platform {

struct EffectClass {
  std::vector<D2D1_PROPERTY_BINDING> properties;  // by number
  uint32_t inputs = 0;
  HRESULT (*create)(IUnknown** effect) = nullptr;
};

// What has been registered. It holds addresses inside modules, so it lives no longer than the factory and
// what that made.
class EffectClasses {
 public:
  EffectClasses();  // with the layer's own
  void Register(const GUID& id, EffectClass effect);
  EffectClass Find(const GUID& id) const;

 private:
  struct Row {
    GUID id;
    EffectClass effect;
  };
  mutable std::mutex m_lock;
  std::vector<Row> m_rows;
};

// What all effects of one device context share.
struct EffectHome {
  GlDevice& device;
  std::shared_ptr<EffectClasses> classes;
};

class ResourceTexture : public ComObject<ID2D1ResourceTexture> {
 public:
  ResourceTexture(GlDevice& device, const D2D1_RESOURCE_TEXTURE_PROPERTIES& properties);
  HRESULT Update(const uint32_t* minimumExtents, const uint32_t* maximumExtents, const uint32_t* strides,
                 uint32_t dimensions, const BYTE* data, uint32_t size) override;
  const TextureRef& GetTexture() const { return m_texture; }

 private:
  GlDevice& m_device;
  TextureRef m_texture;
};

class EffectContext : public ComObject<ID2D1EffectContext> {
 public:
  explicit EffectContext(EffectHome home) : m_home(std::move(home)) {}

  HRESULT CreateEffect(const GUID& effectId, ID2D1Effect** effect) override;
  HRESULT CreateTransformNodeFromEffect(ID2D1Effect* effect, ID2D1TransformNode** node) override;
  HRESULT LoadPixelShader(const GUID& shaderId, const BYTE* shader, uint32_t size) override;
  HRESULT CreateResourceTexture(const GUID* resourceId, const D2D1_RESOURCE_TEXTURE_PROPERTIES* properties,
                                const BYTE* data, const uint32_t* strides, uint32_t size,
                                ID2D1ResourceTexture** texture) override;

  // Null for one that wasn't loaded.
  std::shared_ptr<const Shader> FindShader(const GUID& id) const;

 private:
  struct Loaded {
    GUID id;
    std::shared_ptr<const Shader> shader;
  };
  EffectHome m_home;
  std::vector<Loaded> m_shaders;
};

class DrawInfo : public ComObject<ID2D1DrawInfo> {
 public:
  DrawInfo(ComPtr<EffectContext> context, uint32_t inputs)
      : m_context(std::move(context)), m_inputs(inputs) {}

  HRESULT SetPixelShaderConstantBuffer(const BYTE* buffer, uint32_t size) override;
  HRESULT SetPixelShader(const GUID& shaderId, D2D1_PIXEL_OPTIONS options) override;
  HRESULT SetInputDescription(uint32_t index, D2D1_INPUT_DESCRIPTION description) override;
  HRESULT SetResourceTexture(uint32_t index, ID2D1ResourceTexture* texture) override;

  std::span<const BYTE> GetConstants() const { return m_constants; }
  const Shader* GetShader() const { return m_shader.get(); }
  const std::map<uint32_t, ComPtr<ResourceTexture>>& GetTables() const { return m_tables; }

 private:
  ComPtr<EffectContext> m_context;
  uint32_t m_inputs;
  std::vector<BYTE> m_constants;
  std::shared_ptr<const Shader> m_shader;
  std::map<uint32_t, ComPtr<ResourceTexture>> m_tables;
};

class Effect;

// A node that computes its picture itself, from one input and as large as that. Both are textures of bitmaps.
struct OwnDrawing : ID2D1TransformNode {
  uint32_t GetInputCount() const override { return 1; }
  virtual void Draw(GlDevice& device, const Texture& input, const Texture& result) const = 0;
};

// A node that may hand its one input on as it is, so that nothing is drawn.
struct PassingNode {
  virtual ~PassingNode() = default;
  virtual bool PassesInputOn() const = 0;
};

struct MemoryDrawing;

class TransformGraph : public ComObject<ID2D1TransformGraph> {
 public:
  struct Input {
    enum class From { Nothing, EffectInput, Node } from = From::Nothing;
    size_t number = 0;
  };
  struct Node {
    ComPtr<ID2D1TransformNode> node;
    std::vector<Input> inputs;
    // One of these draws it.
    ComPtr<ID2D1DrawTransform> transform;
    ComPtr<DrawInfo> info;  // of the transform
    ComPtr<Effect> effect;
    const OwnDrawing* own = nullptr;
    const PassingNode* passing = nullptr;  // besides, where it may
    const MemoryDrawing* inMemory = nullptr;
  };

  TransformGraph(ComPtr<EffectContext> context, uint32_t effectInputs)
      : m_context(std::move(context)), m_effectInputs(effectInputs) {}

  HRESULT SetSingleTransformNode(ID2D1TransformNode* node) override;
  HRESULT AddNode(ID2D1TransformNode* node) override;
  HRESULT SetOutputNode(ID2D1TransformNode* node) override;
  HRESULT ConnectNode(ID2D1TransformNode* from, ID2D1TransformNode* to, uint32_t toInput) override;
  HRESULT ConnectToEffectInput(uint32_t effectInput, ID2D1TransformNode* node, uint32_t nodeInput) override;
  void Clear() override;

  const std::vector<Node>& GetNodes() const { return m_nodes; }
  size_t GetOutput() const { return m_output; }  // the nodes' count when there is none

 private:
  size_t Find(const ID2D1TransformNode* node) const;
  HRESULT Connect(ID2D1TransformNode* node, uint32_t nodeInput, Input input);

  ComPtr<EffectContext> m_context;
  uint32_t m_effectInputs;
  std::vector<Node> m_nodes;
  size_t m_output = 0;
};

class Effect : public ComObject<ID2D1Effect> {
 public:
  Effect(const EffectHome& home, const GUID& id);
  ~Effect() override;

  HRESULT SetValue(uint32_t index, D2D1_PROPERTY_TYPE type, const BYTE* data, uint32_t size) override;
  HRESULT GetValue(uint32_t index, D2D1_PROPERTY_TYPE type, BYTE* data, uint32_t size) const override;
  void SetInput(uint32_t index, ID2D1Image* image, BOOL invalidate) override;
  void GetOutput(ID2D1Image** image) const override;

  uint32_t GetInputCount() const { return m_class.inputs; }
  ID2D1Image* GetInput(size_t index) const { return m_inputs[index].Get(); }
  // Before each drawing; the graph may change.
  void Prepare() { Check(m_impl->PrepareForRender(D2D1_CHANGE_TYPE_NONE)); }
  const TransformGraph& GetGraph() const { return *m_graph.Get(); }

 private:
  EffectClass m_class;
  std::vector<ComPtr<ID2D1Image>> m_inputs;
  ComPtr<TransformGraph> m_graph;
  ComPtr<ID2D1EffectImpl> m_impl;
};

// What comes out of an effect.
class EffectOutput : public ComObject<ID2D1Image> {
 public:
  explicit EffectOutput(ComPtr<Effect> effect) : m_effect(std::move(effect)) {}
  Effect& GetEffect() const { return *m_effect.Get(); }

 private:
  ComPtr<Effect> m_effect;
};

}  // namespace platform
