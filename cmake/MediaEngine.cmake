# The WebRTC native library as `wyl_media_engine`.
wyl_prepared(media_engine_folder media-engine ${WYL_MEDIA_ENGINE})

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
