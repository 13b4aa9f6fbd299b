# jsoncpp and protobuf as archives that go into the kit, from the user's cache that scripts/setup fills.
execute_process(
  COMMAND ${CMAKE_SOURCE_DIR}/scripts/inner-libraries --find
  OUTPUT_VARIABLE inner_libraries OUTPUT_STRIP_TRAILING_WHITESPACE RESULT_VARIABLE inner_libraries_missing)
if(inner_libraries_missing)
  message(FATAL_ERROR "The libraries inside the kit were not built yet: run scripts/setup")
endif()
set(WYL_INNER_LIBRARIES ${inner_libraries}/libjsoncpp.a ${inner_libraries}/libprotobuf-lite.a)
