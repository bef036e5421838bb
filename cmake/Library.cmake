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
# Programs call interfaces by the places of their operations, which may move with each version but the smallest.
set_target_properties(velantro PROPERTIES LINK_DEPENDS ${CMAKE_SOURCE_DIR}/cmake/exports.map
  VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR}.${PROJECT_VERSION_MINOR})

# What programs need compiled beside that function: conversions of text, geometry, and opening files of any format. It sees
# the library as its users do, and so does the host program.
file(GLOB host_sources CONFIGURE_DEPENDS host/*.cpp)
list(FILTER host_sources EXCLUDE REGEX "/host/Main\\.cpp$")
join_folders(host_sources ${CMAKE_SOURCE_DIR}/host)
file(GLOB base_sources CONFIGURE_DEPENDS src/base/*.cpp)
add_library(velantro-support STATIC ${host_sources} ${base_sources} src/platform/text/Ligatures.cpp
  src/platform/graphics/ColorService.cpp src/platform/graphics/ColorValue.cpp)
target_include_directories(velantro-support PUBLIC $<BUILD_INTERFACE:${CMAKE_SOURCE_DIR}/src> PRIVATE host)
target_link_libraries(velantro-support PUBLIC velantro)
# This one check needs type information, which the library doesn't export.
target_compile_options(velantro-support PUBLIC -fno-sanitize=vptr)

add_executable(velantro-host host/Main.cpp)
target_link_libraries(velantro-host PRIVATE velantro-support)
set_target_properties(velantro-host PROPERTIES OUTPUT_NAME velantro BUILD_RPATH_USE_ORIGIN ON)

# The window of `velantro view`, on GTK.
if(VELANTRO_VIEW)
  pkg_check_modules(gtk REQUIRED IMPORTED_TARGET gtk+-3.0 x11)
  file(GLOB view_sources CONFIGURE_DEPENDS host/view/*.cpp)
  add_executable(velantro-view ${view_sources})
  target_link_libraries(velantro-view PRIVATE velantro-support PkgConfig::gtk)
  set_target_properties(velantro-view PROPERTIES BUILD_RPATH_USE_ORIGIN ON)
endif()
