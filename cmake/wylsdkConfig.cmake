# find_package(wylsdk) gives the target wylsdk::wylsdk, and wylsdk::objc where the views are installed.
include(${CMAKE_CURRENT_LIST_DIR}/wylsdkTargets.cmake)
include(${CMAKE_CURRENT_LIST_DIR}/wylsdkObjcTargets.cmake OPTIONAL)

get_property(languages GLOBAL PROPERTY ENABLED_LANGUAGES)
if(CXX IN_LIST languages) # A project in C has nothing to ask that of.
  target_compile_features(wylsdk::wylsdk INTERFACE cxx_std_17)
endif()

# In a project with Objective-C or Objective-C++, wylsdk::objc brings what they need. Others need no GNUstep to build.
if(TARGET wylsdk::objc AND languages MATCHES OBJC AND NOT TARGET wylsdk::gnustep)
  include(${CMAKE_CURRENT_LIST_DIR}/Gnustep.cmake)
  target_link_libraries(wylsdk::objc INTERFACE wylsdk::gnustep)
endif()
