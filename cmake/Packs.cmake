# The resource packs lie beside the library. Each consists of a folder below resources/ and of files from installed
# packages, which the list of the same name tells.
file(GLOB pack_tool_sources CONFIGURE_DEPENDS resources/tool/*.cpp)
add_executable(velantro-packs ${pack_tool_sources} $<TARGET_OBJECTS:velantro_objects>)
target_include_directories(velantro-packs PRIVATE src)
target_link_libraries(velantro-packs PRIVATE ${system_libraries})

# Packs are written anew when what they hold has changed, or the tool's own source, but not after each change of the
# library.
function(add_pack pack name)
  set(folder ${CMAKE_SOURCE_DIR}/resources/${name})
  set(list ${CMAKE_SOURCE_DIR}/resources/${name}.txt)
  set(target ${CMAKE_BINARY_DIR}/${pack})
  file(GLOB_RECURSE files CONFIGURE_DEPENDS ${folder}/*)
  if(EXISTS ${list})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${list})
    file(STRINGS ${list} rows REGEX "^[^#]")
    foreach(row ${rows})
      separate_arguments(words UNIX_COMMAND ${row})
      list(GET words 1 package)
      list(GET words 2 file)
      if(NOT EXISTS ${file})
        message(FATAL_ERROR "${pack} needs the package ${package}: ${file} is missing. tools/prepare installs it.")
      endif()
      list(APPEND files ${file})
    endforeach()
  endif()
  add_custom_command(OUTPUT ${target}
    COMMAND velantro-packs build ${target} ${folder} ${list}
    DEPENDS ${files} ${pack_tool_sources} VERBATIM)
  set_property(GLOBAL APPEND PROPERTY packs ${target})
endfunction()

add_pack(pdf-velantro.pds main)
add_pack(pdf-velantro-cjk.pds cjk)
add_pack(pdf-velantro-de.pds de)
add_pack(pdf-velantro-en.pds en)
get_property(packs GLOBAL PROPERTY packs)
add_custom_target(packs ALL DEPENDS ${packs})
