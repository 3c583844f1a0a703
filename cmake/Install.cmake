# What `cmake --install` gives a host. The files of dictionary/ are installed there.
include(CMakePackageConfigHelpers)

install(TARGETS quorvel EXPORT QuorvelTargets)
install(DIRECTORY include/Quorvel DESTINATION ${CMAKE_INSTALL_INCLUDEDIR})
install(DIRECTORY docs examples DESTINATION ${CMAKE_INSTALL_DATADIR}/quorvel)
install(FILES README.md DESTINATION ${CMAKE_INSTALL_DATADIR}/quorvel)

install(EXPORT QuorvelTargets NAMESPACE Quorvel:: DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Quorvel)
set(DICTIONARY ${CMAKE_INSTALL_DATADIR}/quorvel/mxf.bin)
set(REGXML_DICTIONARY ${CMAKE_INSTALL_DATADIR}/quorvel/schema-regxml/mxf_regxml.bin)
configure_package_config_file(cmake/QuorvelConfig.cmake.in QuorvelConfig.cmake
    INSTALL_DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Quorvel PATH_VARS DICTIONARY REGXML_DICTIONARY)
write_basic_package_version_file(QuorvelConfigVersion.cmake COMPATIBILITY SameMajorVersion)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/QuorvelConfig.cmake ${CMAKE_CURRENT_BINARY_DIR}/QuorvelConfigVersion.cmake
    DESTINATION ${CMAKE_INSTALL_LIBDIR}/cmake/Quorvel)

# Relative, because `cmake --install --prefix` may put the tree anywhere.
file(RELATIVE_PATH PREFIX_FROM_PACKAGE /${CMAKE_INSTALL_LIBDIR}/pkgconfig /)
configure_file(cmake/quorvel.pc.in quorvel.pc @ONLY)
install(FILES ${CMAKE_CURRENT_BINARY_DIR}/quorvel.pc DESTINATION ${CMAKE_INSTALL_LIBDIR}/pkgconfig)
