# What `cmake --install` lays down. Everything finds the rest from where it lies itself, so the prefix can be moved.
include(CMakePackageConfigHelpers)
set(CMAKE_INSTALL_MESSAGE LAZY)

# The library looks for its modules and packs in a folder of this name beside itself; see src/system/Module.cpp.
set(module_destination lib/velantro${PROJECT_VERSION_MAJOR})
install(TARGETS ${modules} LIBRARY DESTINATION ${module_destination})
install(FILES ${packs} DESTINATION ${module_destination})

# Programs link what they need compiled, which brings the library.
set_target_properties(velantro PROPERTIES EXPORT_NAME library)
set_target_properties(velantro-support PROPERTIES EXPORT_NAME velantro)
target_compile_features(velantro-support INTERFACE cxx_std_20)
install(TARGETS velantro velantro-support EXPORT velantro DESTINATION lib INCLUDES DESTINATION include)
install(EXPORT velantro FILE velantroConfig.cmake NAMESPACE velantro:: DESTINATION lib/cmake/velantro)
write_basic_package_version_file(${CMAKE_BINARY_DIR}/velantroConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${CMAKE_BINARY_DIR}/velantroConfigVersion.cmake DESTINATION lib/cmake/velantro)
configure_file(cmake/velantro.pc.in velantro.pc @ONLY)
install(FILES ${CMAKE_BINARY_DIR}/velantro.pc DESTINATION lib/pkgconfig)

install(CODE "execute_process(COMMAND \"${CMAKE_SOURCE_DIR}/tools/PublicHeaders\" \"${CMAKE_BINARY_DIR}/include\"
  COMMAND_ERROR_IS_FATAL ANY)")
install(DIRECTORY ${CMAKE_BINARY_DIR}/include/ DESTINATION include MESSAGE_NEVER)

set_target_properties(velantro-host PROPERTIES INSTALL_RPATH $ORIGIN/../lib)
install(TARGETS velantro-host DESTINATION bin)
if(VELANTRO_VIEW)
  # ./run doesn't build them.
  set_target_properties(velantro-view PROPERTIES INSTALL_RPATH $ORIGIN/../lib)
  install(TARGETS velantro-view DESTINATION bin OPTIONAL)
  install(TARGETS velantro-window LIBRARY DESTINATION ${module_destination} OPTIONAL)
endif()
