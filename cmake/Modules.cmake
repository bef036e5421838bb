# Services that cost much to start (network, printing and so on) stand in small libraries beside the main one, which are
# opened at first use. Each is one folder below src/system/modules; its Libraries.txt names the packages that it needs, or
# "-lname" for a library without a package file.
file(GLOB module_folders CONFIGURE_DEPENDS src/system/modules/*)
foreach(folder ${module_folders})
  if(IS_DIRECTORY ${folder})
    cmake_path(GET folder FILENAME name)
    file(GLOB module_sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    file(STRINGS ${folder}/Libraries.txt module_packages)
    set(module_libraries ${module_packages})
    list(FILTER module_libraries INCLUDE REGEX "^-l")
    list(FILTER module_packages EXCLUDE REGEX "^-l")
    if(module_packages)
      pkg_check_modules(module_${name} REQUIRED IMPORTED_TARGET ${module_packages})
      list(APPEND module_libraries PkgConfig::module_${name})
    endif()
    # Texts cross the border as UTF-16.
    add_library(velantro-${name} MODULE ${module_sources} src/base/Unicode.cpp)
    target_include_directories(velantro-${name} PRIVATE src)
    target_link_libraries(velantro-${name} PRIVATE ${module_libraries})
    list(APPEND modules velantro-${name})
  endif()
endforeach()
