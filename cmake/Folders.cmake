# wyl_folder(<path below wyl/> [USES <path below wyl/>...] [LIBRARIES <target>...])
#
# Makes the target wyl_<path_with_underscores> from the sources of one folder. A folder sees the headers of the folders
# that it uses and no others, so that an include against the architecture does not compile.
function(wyl_folder path)
  cmake_parse_arguments(folder "" "" "USES;LIBRARIES" ${ARGN})
  wyl_targets(target ${path})
  wyl_targets(used ${folder_USES})
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/wyl/${path}/*.cpp)

  set(headers ${CMAKE_BINARY_DIR}/headers/${target})
  get_filename_component(parent ${headers}/wyl/${path} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/wyl/${path} ${headers}/wyl/${path} SYMBOLIC)

  add_library(${target} STATIC ${sources})
  target_include_directories(${target} PUBLIC ${headers})
  target_link_libraries(${target} PUBLIC wyl_api ${used} ${folder_LIBRARIES} PRIVATE wyl_build_rules)
  set_property(GLOBAL APPEND PROPERTY WYL_FOLDERS ${target})
endfunction()

# The targets of folders: wyl_targets(<variable> <path below wyl/>...)
function(wyl_targets variable)
  list(TRANSFORM ARGN PREPEND wyl_ OUTPUT_VARIABLE targets)
  string(REPLACE / _ targets "${targets}")
  set(${variable} ${targets} PARENT_SCOPE)
endfunction()
