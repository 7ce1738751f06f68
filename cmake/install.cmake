# The package that `find_package(Orvane)` and pkg-config find. Headers in internal/ and testing/ aren't installed.
include(CMakePackageConfigHelpers)

install(TARGETS orvane EXPORT OrvaneTargets)
install(DIRECTORY orvane TYPE INCLUDE FILES_MATCHING PATTERN "*.h"
        PATTERN internal EXCLUDE PATTERN testing EXCLUDE PATTERN compiler EXCLUDE
        PATTERN tests EXCLUDE PATTERN sdk EXCLUDE)

# The pages, which refer to each other and to delta.schema by their places in the sources.
file(GLOB_RECURSE pages RELATIVE ${PROJECT_SOURCE_DIR} orvane/*.md orvane/delta.schema benchmarks/*.md)
foreach(page README.md GUIDE.md ${pages})
  cmake_path(GET page PARENT_PATH folder)
  install(FILES ${page} DESTINATION ${CMAKE_INSTALL_DOCDIR}/${folder})
endforeach()
install(DIRECTORY examples DESTINATION ${CMAKE_INSTALL_DOCDIR})

set(package_dir ${CMAKE_INSTALL_LIBDIR}/cmake/Orvane)
install(EXPORT OrvaneTargets NAMESPACE Orvane:: DESTINATION ${package_dir})
configure_package_config_file(cmake/OrvaneConfig.cmake.in OrvaneConfig.cmake INSTALL_DESTINATION ${package_dir})
write_basic_package_version_file(OrvaneConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${PROJECT_BINARY_DIR}/OrvaneConfig.cmake ${PROJECT_BINARY_DIR}/OrvaneConfigVersion.cmake
        DESTINATION ${package_dir})

file(RELATIVE_PATH prefix_from_pc /${CMAKE_INSTALL_LIBDIR}/pkgconfig /)
configure_file(cmake/orvane.pc.in orvane.pc @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/orvane.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
