# What `cmake --install` installs, and the Debian packages that `cpack` makes of it: one to run applications, one to build
# them, and one with the views, for either.
include(CMakePackageConfigHelpers)
set(config_folder ${CMAKE_INSTALL_LIBDIR}/cmake/wylsdk)
write_basic_package_version_file(${CMAKE_BINARY_DIR}/wylsdkConfigVersion.cmake COMPATIBILITY SameMajorVersion)

set(CMAKE_SKIP_INSTALL_ALL_DEPENDENCY ON) # Neither needs the tests.
install(TARGETS wylsdk EXPORT wylsdkTargets
  LIBRARY COMPONENT runtime NAMELINK_COMPONENT development)
install(DIRECTORY include/wyl DESTINATION ${CMAKE_INSTALL_INCLUDEDIR} COMPONENT development)
install(EXPORT wylsdkTargets NAMESPACE wylsdk:: DESTINATION ${config_folder} COMPONENT development)
install(TARGETS wylsdk_objc EXPORT wylsdkObjcTargets LIBRARY COMPONENT views)
install(EXPORT wylsdkObjcTargets NAMESPACE wylsdk:: DESTINATION ${config_folder} COMPONENT views)
install(FILES cmake/Gnustep.cmake DESTINATION ${config_folder} COMPONENT views)
install(FILES cmake/wylsdkConfig.cmake ${CMAKE_BINARY_DIR}/wylsdkConfigVersion.cmake
  DESTINATION ${config_folder} COMPONENT development)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_VENDOR wylsdk)
set(CPACK_PACKAGE_CONTACT "The developers of libwylsdk")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_COMPONENTS_ALL runtime development views)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEB_COMPONENT_INSTALL ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_COMPRESSION_TYPE gzip)

set(CPACK_DEBIAN_RUNTIME_PACKAGE_NAME libwylsdk${PROJECT_VERSION_MAJOR})
set(CPACK_DEBIAN_RUNTIME_PACKAGE_SECTION libs)
set(CPACK_DEBIAN_RUNTIME_PACKAGE_SHLIBDEPS ON)
# Loaded when they are needed: sound, and H.264 and H.265. The codecs come with libx265.
set(CPACK_DEBIAN_RUNTIME_PACKAGE_RECOMMENDS "libpulse0 | libasound2, libavcodec59")

set(CPACK_DEBIAN_DEVELOPMENT_PACKAGE_NAME libwylsdk-dev)
set(CPACK_DEBIAN_DEVELOPMENT_PACKAGE_SECTION libdevel)
set(CPACK_DEBIAN_DEVELOPMENT_PACKAGE_DEPENDS "${CPACK_DEBIAN_RUNTIME_PACKAGE_NAME} (= ${PROJECT_VERSION})")

set(CPACK_DEBIAN_VIEWS_PACKAGE_NAME libwylsdk-objc)
set(CPACK_DEBIAN_VIEWS_PACKAGE_SECTION libs)
set(CPACK_DEBIAN_VIEWS_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${CMAKE_BINARY_DIR}/wyl) # Where the views find the kit.
set(CPACK_DEBIAN_VIEWS_PACKAGE_DEPENDS "${CPACK_DEBIAN_RUNTIME_PACKAGE_NAME} (= ${PROJECT_VERSION})")
set(CPACK_DEBIAN_VIEWS_PACKAGE_SUGGESTS "clang, gobjc, libgnustep-gui-dev") # To build Objective-C++.
include(CPack)
