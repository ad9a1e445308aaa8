# use_effect_shaders(TARGET) puts the shaders of the custom effects beside a program, where effects look for
# them. Every program that draws needs it, tests too.
set(EFFECT_SHADERS
  D2DEffectAddSolidColor
  D2DEffectBlackAndWhite
  D2DEffectExposure
  D2DEffectGradientMap
  D2DEffectHSL
  D2DEffectLevels
  D2DEffectRGB
  D2DEffectThreshold
  D2DEffectUnsharpMask
  D2DEffectVignette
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
