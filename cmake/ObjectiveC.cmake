# The language of the views.
set(CMAKE_OBJCXX_COMPILER ${CMAKE_CXX_COMPILER})
set(CMAKE_OBJCXX_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
set(CMAKE_OBJCXX_FLAGS_DEBUG ${CMAKE_CXX_FLAGS_DEBUG})
set(CMAKE_OBJCXX_STANDARD 20)
set(CMAKE_OBJCXX_STANDARD_REQUIRED ON)
set(CMAKE_OBJCXX_EXTENSIONS OFF)
set(CMAKE_OBJCXX_VISIBILITY_PRESET hidden)
enable_language(OBJCXX)
include(Gnustep)

find_package(PkgConfig REQUIRED)
pkg_check_modules(GLIB REQUIRED IMPORTED_TARGET glib-2.0)

add_library(wyl_gnustep INTERFACE)
target_compile_options(wyl_gnustep INTERFACE $<$<COMPILE_LANGUAGE:OBJCXX>:-Werror=objc-property-implementation>)
target_link_libraries(wyl_gnustep INTERFACE wylsdk::gnustep)
