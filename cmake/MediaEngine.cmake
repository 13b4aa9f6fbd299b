# The WebRTC native library as `wyl_media_engine`, from the user's cache that scripts/setup fills.
execute_process(
  COMMAND ${CMAKE_SOURCE_DIR}/scripts/media-engine --find ${WYL_MEDIA_ENGINE}
  OUTPUT_VARIABLE media_engine_folder OUTPUT_STRIP_TRAILING_WHITESPACE RESULT_VARIABLE media_engine_missing)
if(media_engine_missing)
  message(FATAL_ERROR "The media engine (${WYL_MEDIA_ENGINE}) was not built yet: run scripts/setup ${WYL_MEDIA_ENGINE}")
endif()

find_package(absl REQUIRED)
find_package(tg_owt REQUIRED PATHS ${media_engine_folder} NO_DEFAULT_PATH)

add_library(wyl_media_engine INTERFACE)
target_link_libraries(wyl_media_engine INTERFACE tg_owt::tg_owt)
# The layout of the engine's classes depends on these: kit and engine must agree.
if(WYL_MEDIA_ENGINE STREQUAL plain)
  target_compile_definitions(wyl_media_engine INTERFACE NDEBUG)
else()
  target_compile_definitions(wyl_media_engine INTERFACE DCHECK_ALWAYS_ON)
endif()
