# Warnings, sanitizers, the fast linker, and a compiler cache that all worktrees beside this one share.
add_compile_options(-Wall -Wextra -fno-math-errno)

if(VELANTRO_SANITIZE)
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -fno-omit-frame-pointer -O1)
  add_link_options(-fsanitize=address,undefined)
  # The sanitizers keep the places of four million messages: not to be moved at each start of a test.
  add_link_options($<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>)
  add_library(sanitizer-options OBJECT ${CMAKE_CURRENT_LIST_DIR}/SanitizerOptions.cpp)
  # Also linked into what is built without sanitizers.
  target_compile_options(sanitizer-options PRIVATE -fno-sanitize=all)
  link_libraries(sanitizer-options)
endif()

find_program(mold_linker mold)
if(mold_linker)
  # What is called seldom lies apart, as other linkers place it by themselves.
  add_link_options(-fuse-ld=mold -Wl,-z,keep-text-section-prefix)
endif()

find_program(ccache_program ccache)
if(ccache_program)
  cmake_path(GET CMAKE_SOURCE_DIR PARENT_PATH above_all_worktrees)
  # The compiler is some percent quicker with large pages of memory.
  set(CMAKE_CXX_COMPILER_LAUNCHER
    ${CMAKE_COMMAND} -E env GLIBC_TUNABLES=glibc.malloc.hugetlb=1:glibc.malloc.top_pad=16777216 CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
    CCACHE_BASEDIR=${above_all_worktrees} ${ccache_program})
  add_compile_options(-fpch-preprocess)
endif()
