# Objective-C and Objective-C++ with GNUstep, for the kit and for applications: `wylsdk::gnustep`. clang compiles them, for
# the runtime and with the headers of gcc.
file(GLOB runtime_headers LIST_DIRECTORIES TRUE /usr/lib/gcc/*/*/include/objc)
if(NOT runtime_headers)
  message(FATAL_ERROR "The headers of the Objective-C runtime are not there: install gobjc and libgnustep-gui-dev")
endif()
list(SORT runtime_headers COMPARE NATURAL ORDER DESCENDING)
list(GET runtime_headers 0 runtime_headers)
cmake_path(GET runtime_headers PARENT_PATH runtime_headers)

add_library(wylsdk::gnustep INTERFACE IMPORTED)
target_compile_definitions(wylsdk::gnustep INTERFACE
  GNUSTEP GNUSTEP_BASE_LIBRARY=1 GNU_GUI_LIBRARY=1 GNU_RUNTIME=1 _NATIVE_OBJC_EXCEPTIONS)
target_compile_options(wylsdk::gnustep INTERFACE $<$<COMPILE_LANGUAGE:OBJC,OBJCXX>:
  -fexceptions -fobjc-exceptions -fconstant-string-class=NSConstantString>)
# A method that does not exist would be a warning, and an exception at run time, which loops of windows swallow. gcc's
# folder comes last: clang has its own of most headers there.
target_compile_options(wylsdk::gnustep INTERFACE
  $<$<OR:$<COMPILE_LANG_AND_ID:OBJC,Clang>,$<COMPILE_LANG_AND_ID:OBJCXX,Clang>>:
  -fobjc-runtime=gcc -Werror=objc-method-access -idirafter${runtime_headers}>)
target_include_directories(wylsdk::gnustep SYSTEM INTERFACE /usr/include/GNUstep)
target_link_libraries(wylsdk::gnustep INTERFACE gnustep-gui gnustep-base objc)

# How programs find their libraries, which CMake knows of C and C++ only.
foreach(language OBJC OBJCXX)
  foreach(kind EXECUTABLE SHARED_LIBRARY)
    set(CMAKE_${kind}_RUNTIME_${language}_FLAG -Wl,-rpath,)
    set(CMAKE_${kind}_RUNTIME_${language}_FLAG_SEP :)
  endforeach()
endforeach()
