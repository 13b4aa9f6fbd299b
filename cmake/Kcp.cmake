# KCP as `wyl_kcp`, from the user's cache that scripts/setup fills.
execute_process(
  COMMAND ${CMAKE_SOURCE_DIR}/scripts/kcp --find
  OUTPUT_VARIABLE kcp_folder OUTPUT_STRIP_TRAILING_WHITESPACE RESULT_VARIABLE kcp_missing)
if(kcp_missing)
  message(FATAL_ERROR "The source of KCP was not fetched yet: run scripts/setup")
endif()

add_library(wyl_kcp STATIC ${kcp_folder}/ikcp.c)
target_compile_options(wyl_kcp PRIVATE -fno-sanitize=undefined) # It finds its structures by an offset from null.
target_include_directories(wyl_kcp SYSTEM INTERFACE ${kcp_folder})
