# target_resources(TARGET SCRIPT) compiles a resource script and links the result into the target, in a section
# that the platform layer reads from the file.
function(target_resources target script)
  get_filename_component(name ${script} NAME_WE)
  set(script ${CMAKE_CURRENT_SOURCE_DIR}/${script})
  set(out ${CMAKE_CURRENT_BINARY_DIR}/${target}_${name})
  add_custom_command(OUTPUT ${out}.res
    COMMAND resource_compiler ${script} ${out}.res ${out}.d
    DEPENDS resource_compiler ${script}
    DEPFILE ${out}.d
    VERBATIM)
  file(CONFIGURE OUTPUT ${out}.cpp @ONLY CONTENT [[
__asm__(".pushsection .resources, \"a\"\n"
        ".balign 4\n"
        ".incbin \"@out@.res\"\n"
        ".popsection\n");
]])
  set_source_files_properties(${out}.cpp PROPERTIES OBJECT_DEPENDS ${out}.res)
  target_sources(${target} PRIVATE ${out}.cpp)
endfunction()
