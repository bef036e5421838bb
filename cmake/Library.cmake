# libvelantro exports one function. It stays loaded until the process ends, since event sources and thread-local data
# outlive an unload.
add_library(velantro SHARED $<TARGET_OBJECTS:velantro_objects>)
include(cmake/DelayLoad.cmake)
delay_load(velantro
  crypto icui18n icuuc glib-2.0 expat lcms2 jpeg openjp2 png tiff gif jxrglue jpegxr gumbo
  freetype harfbuzz fontconfig cairo pixman-1)
target_link_libraries(velantro PRIVATE ${system_libraries})
target_link_options(velantro PRIVATE
  -Wl,--version-script=${CMAKE_SOURCE_DIR}/cmake/exports.map -Wl,-z,nodelete -Wl,--as-needed -Wl,--gc-sections)
set_target_properties(velantro PROPERTIES LINK_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/exports.map)

# The host program sees the library as its users do: its interfaces, and the exported function. Of the rest it only
# borrows the conversions of text.
file(GLOB host_sources CONFIGURE_DEPENDS host/*.cpp)
if(host_sources)
  add_executable(velantro-host ${host_sources} src/base/Unicode.cpp src/platform/text/Ligatures.cpp)
  target_include_directories(velantro-host PRIVATE src)
  target_link_libraries(velantro-host PRIVATE velantro)
  # This one check needs type information, which the library doesn't export.
  target_compile_options(velantro-host PRIVATE -fno-sanitize=vptr)
  set_target_properties(velantro-host PROPERTIES OUTPUT_NAME velantro BUILD_RPATH_USE_ORIGIN ON)
endif()

# The window of `velantro view`, on GTK.
if(VELANTRO_VIEW)
  pkg_check_modules(gtk REQUIRED IMPORTED_TARGET gtk+-3.0 x11)
  file(GLOB view_sources CONFIGURE_DEPENDS host/view/*.cpp)
  # It opens documents as the host program does.
  set(opening_sources ${host_sources})
  list(FILTER opening_sources EXCLUDE REGEX "/(Main|View)\\.cpp$")
  add_executable(velantro-view ${view_sources} ${opening_sources} src/platform/text/Ligatures.cpp
    src/base/Geometry.cpp src/base/Matrix.cpp src/base/Unicode.cpp)
  target_include_directories(velantro-view PRIVATE src)
  target_link_libraries(velantro-view PRIVATE velantro PkgConfig::gtk)
  target_compile_options(velantro-view PRIVATE -fno-sanitize=vptr)
  set_target_properties(velantro-view PROPERTIES BUILD_RPATH_USE_ORIGIN ON)
endif()
