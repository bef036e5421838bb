# A start is cheap: the named libraries are opened when one of their functions is called for the first time. Linking them
# as usual costs a start more than many pages take. Under sanitizers, and where there are no stubs, they are linked.
function(delay_load target)
  if(VELANTRO_SANITIZE OR NOT CMAKE_SYSTEM_PROCESSOR STREQUAL "x86_64")
    return()
  endif()
  foreach(name ${ARGN})
    find_library(delayed_${name} ${name} REQUIRED)
    set(stubs ${CMAKE_BINARY_DIR}/delayed/${name}.S)
    add_custom_command(OUTPUT ${stubs}
      COMMAND ${CMAKE_SOURCE_DIR}/tools/MakeDelayLoad ${delayed_${name}} > ${stubs}
      DEPENDS ${CMAKE_SOURCE_DIR}/tools/MakeDelayLoad ${CMAKE_SOURCE_DIR}/tools/DelayLoad.inc VERBATIM)
    target_sources(${target} PRIVATE ${stubs})
  endforeach()
endfunction()
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/delayed)
