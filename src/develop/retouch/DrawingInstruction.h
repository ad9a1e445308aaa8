// A stroke of a retouching tool, and the line of text that settings keep of it. Both text forms are read from
// stored documents, so every blank and every decimal counts.
//   CRepairToolInstructions stroke;
//   if (stroke.Parse(text) && stroke.Tool == kHealTool) ...
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "foundation/drawing/Points.h"

class DrawingInstruction {
 public:
  std::u16string ToolName = u"unknown tool name", DisplayName = u"unknown tool name";
  int BaseParam = 0;

  virtual ~DrawingInstruction() = default;
  virtual std::u16string Serialize() const { return {}; }
  // For a new object: points are added to those that there are. False for a text that ends too soon; what was
  // read by then stays.
  virtual bool Parse(const std::u16string& /*text*/) { return false; }
  virtual std::u16string GetToolName() const { return ToolName; }
  virtual std::u16string GetDisplayName() const { return DisplayName; }
  virtual std::shared_ptr<DrawingInstruction> Clone() const {
    return std::make_shared<DrawingInstruction>(*this);
  }
};

constexpr int kHealTool = 11;  // the others clone

class CAirbrushInstructions : public DrawingInstruction {
 public:
  std::vector<FloatPoint> Points;  // shares of the picture's width and height
  float Size = 1;                  // the brush's diameter, a share of width + height
  float Feather = 0;               // a share of the diameter
  int Param1 = 0, Param2 = 0;
  int Tool = 13;
  int Param3 = 3, Param4 = 0, Param5 = 0, Param6 = 100;
  int Invert = 0;  // the instruction is nothing but that

  CAirbrushInstructions();
  std::u16string Serialize() const override;
  bool Parse(const std::u16string& text) override;
  std::shared_ptr<DrawingInstruction> Clone() const override {
    return std::make_shared<CAirbrushInstructions>(*this);
  }
};

class CRepairToolInstructions : public CAirbrushInstructions {
 public:
  // What is painted at the target comes from the source, and all other points from as far away.
  FloatPoint SourcePoint = {}, TargetPoint = {};

  CRepairToolInstructions();
  std::u16string Serialize() const override;
  bool Parse(const std::u16string& text) override;
  std::shared_ptr<DrawingInstruction> Clone() const override {
    return std::make_shared<CRepairToolInstructions>(*this);
  }
};
