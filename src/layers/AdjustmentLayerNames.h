// The element name and the version under which each kind of adjustment layer stores its settings.
#pragma once

#include <string>

// Both strings are const, so a name can't be assigned to once it is built. TAdjustmentSettings
// writes the two into an element and compares both when it reads one, so an element that differs
// in either is refused.
struct AdjustmentLayerName {
  // The version is "1" unless an initializer gives a second argument, and none of those below
  // does.
  explicit AdjustmentLayerName(const char16_t* element, const char16_t* version = u"1");

  const std::u16string element, version;
};

// TAdjustmentSettings picks a member through a pointer to member, so their order here is free. A
// changed text, however, makes ReadXml refuse what was written under the old one.
struct CAdjustmentLayerNames {
  AdjustmentLayerName Setting{u"AdjustmentLayerSetting"};
  AdjustmentLayerName Vignette{u"AdjustmentLayerVignette"};
  AdjustmentLayerName AdvancedColor{u"AdjustmentLayerAdvancedColor"};
  AdjustmentLayerName DirectionalBlur{u"AdjustmentLayerDirectionalBlur"};
  AdjustmentLayerName Posterize{u"AdjustmentLayerPosterize"};
  AdjustmentLayerName AddSolidColor{u"AdjustmentLayerAddSolidColor"};
  AdjustmentLayerName HSL{u"AdjustmentLayerHSL"};
  AdjustmentLayerName ColorBalance{u"AdjustmentLayerColorBalance"};
  AdjustmentLayerName Levels{u"AdjustmentLayerLevels"};
  AdjustmentLayerName Clarity{u"AdjustmentLayerClarity"};
  AdjustmentLayerName Exposure{u"AdjustmentLayerExposure"};
  AdjustmentLayerName Sharpen{u"AdjustmentLayerSharpen"};
  AdjustmentLayerName LCE{u"AdjustmentLayerLCE"};
  AdjustmentLayerName Invert{u"AdjustmentLayerInvert"};
  AdjustmentLayerName BlackAndWhite{u"AdjustmentLayerBlackAndWhite"};
  AdjustmentLayerName Curves{u"AdjustmentLayerCurves"};
  AdjustmentLayerName Vibrance{u"AdjustmentLayerVibrance"};
  AdjustmentLayerName PhotoEffect{u"AdjustmentLayerPhotoEffect"};
  AdjustmentLayerName RGB{u"AdjustmentLayerRGB"};
  AdjustmentLayerName Saturation{u"AdjustmentLayerSaturation"};
  AdjustmentLayerName GradientMap{u"AdjustmentLayerGradientMap"};
  AdjustmentLayerName Blur{u"AdjustmentLayerBlur"};
  AdjustmentLayerName SkinTune{u"AdjustmentLayerSkinTune"};
  AdjustmentLayerName Threshold{u"AdjustmentLayerThreshold"};
  AdjustmentLayerName WhiteBalance{u"AdjustmentLayerWhiteBalance"};
  AdjustmentLayerName Dehaze{u"AdjustmentLayerDehaze"};
  AdjustmentLayerName Denoise{u"AdjustmentLayerDenoise"};
  AdjustmentLayerName LowLight{u"AdjustmentLayerLowLight"};
};

// Its strings are built at run time, so code that runs earlier during start-up finds no names
// here.
extern CAdjustmentLayerNames g_AdjustmentLayerNames;
