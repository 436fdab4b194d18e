# Installs the package that other projects find with `find_package(pyxo)`: the three shared libraries, as
# targets pyxo::NAME, and their headers in one folder.
include(GNUInstallDirs)
include(CMakePackageConfigHelpers)

set(headers ${CMAKE_INSTALL_INCLUDEDIR}/pyxo)
set(package ${CMAKE_INSTALL_LIBDIR}/cmake/pyxo)

foreach(library dosk pyxo test-dialect)
  target_compile_features(${library} PUBLIC cxx_std_20)
  target_include_directories(${library} INTERFACE $<INSTALL_INTERFACE:${headers}>
                                                  $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}>)
  set_target_properties(${library} PROPERTIES VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR}
                                              INSTALL_RPATH "$ORIGIN")
endforeach()
# CTest reserves the target name `test`, so only the installed target can have it.
set_target_properties(test-dialect PROPERTIES EXPORT_NAME test)
set(libraries ${CMAKE_INSTALL_LIBDIR})
if(NOT IS_ABSOLUTE "${libraries}")
  string(PREPEND libraries "$ORIGIN/../")
endif()
set_target_properties(pyxo-host PROPERTIES INSTALL_RPATH "${libraries}")
install(TARGETS dosk pyxo test-dialect pyxo-host EXPORT pyxo)

get_property(generated GLOBAL PROPERTY GENERATED_HEADERS)
install(CODE "set(SOURCE \"${PROJECT_SOURCE_DIR}\")
              set(BINARY \"${PROJECT_BINARY_DIR}/generated\")
              set(GENERATED \"${generated}\")
              get_filename_component(HEADERS \"${headers}\" ABSOLUTE BASE_DIR \"\${CMAKE_INSTALL_PREFIX}\")")
install(SCRIPT cmake/InstallHeaders.cmake)

install(EXPORT pyxo NAMESPACE pyxo:: FILE pyxo-targets.cmake DESTINATION ${package})
configure_package_config_file(cmake/pyxo-config.cmake.in ${PROJECT_BINARY_DIR}/pyxo-config.cmake
                              INSTALL_DESTINATION ${package})
write_basic_package_version_file(${PROJECT_BINARY_DIR}/pyxo-config-version.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${PROJECT_BINARY_DIR}/pyxo-config.cmake ${PROJECT_BINARY_DIR}/pyxo-config-version.cmake
        DESTINATION ${package})
