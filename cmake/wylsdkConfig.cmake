# find_package(wylsdk) gives the target wylsdk::wylsdk, and wylsdk::objc where the views are installed.
include(${CMAKE_CURRENT_LIST_DIR}/wylsdkTargets.cmake)
include(${CMAKE_CURRENT_LIST_DIR}/wylsdkObjcTargets.cmake OPTIONAL)

# In a project with Objective-C++, wylsdk::objc brings what that needs. Others need no GNUstep to build.
get_property(languages GLOBAL PROPERTY ENABLED_LANGUAGES)
if(TARGET wylsdk::objc AND OBJCXX IN_LIST languages AND NOT TARGET wylsdk::gnustep)
  include(${CMAKE_CURRENT_LIST_DIR}/Gnustep.cmake)
  target_link_libraries(wylsdk::objc INTERFACE wylsdk::gnustep)
endif()
