# find_package(wylsdk) gives the target wylsdk::wylsdk.
include(${CMAKE_CURRENT_LIST_DIR}/wylsdkTargets.cmake)
