# use_effect_shaders(TARGET) puts the shaders of the custom effects beside a program, where effects look for
# them. Every program that draws needs it, tests too.
set(EFFECT_SHADERS
  D2DEffectAddSolidColor
  D2DEffectAdvancedColor
  D2DEffectBlackAndWhite
  D2DEffectClarity
  D2DEffectColorBalance
  D2DEffectDehaze
  D2DEffectExposure
  D2DEffectGradientMap
  D2DEffectHSL
  D2DEffectLCE
  D2DEffectLevels
  D2DEffectLowLight
  D2DEffectPhotoEffect
  D2DEffectRGB
  D2DEffectSkinTune
  D2DEffectThreshold
  D2DEffectUnsharpMask
  D2DEffectVibrance
  D2DEffectVignette
  D2DEffectWhiteBalance
  D2DTransformDehazeClarity
  D2DTransformDenoiseNLM
  D2DTransformEnlargeSmoothed
  D2DTransformHybridSmooth
  D2DTransformHybridSmoothRGB
)
function(use_effect_shaders target)
  get_target_property(folder ${target} RUNTIME_OUTPUT_DIRECTORY)
  if(NOT folder)
    set(folder ${CMAKE_CURRENT_BINARY_DIR})
  endif()
  foreach(shader ${EFFECT_SHADERS})
    configure_file(${CMAKE_SOURCE_DIR}/src/d2d/shaders/${shader}.glsl ${folder}/D2DCustomEffects/${shader}.cso COPYONLY)
  endforeach()
endfunction()
