# wyl_folder(<path below wyl/> SOURCES <file>... [LINKS <target>...])
#
# Makes the target wyl_<name> from one folder. A folder sees the headers of the folders that it links and no others, so
# that an include against the architecture does not compile.
function(wyl_folder path)
  cmake_parse_arguments(folder "" "" "SOURCES;LINKS" ${ARGN})
  get_filename_component(name ${path} NAME)
  set(headers ${CMAKE_BINARY_DIR}/headers/${name})
  get_filename_component(parent ${headers}/wyl/${path} DIRECTORY)
  file(MAKE_DIRECTORY ${parent})
  file(CREATE_LINK ${CMAKE_SOURCE_DIR}/wyl/${path} ${headers}/wyl/${path} SYMBOLIC)

  add_library(wyl_${name} STATIC ${folder_SOURCES})
  target_include_directories(wyl_${name} PUBLIC ${headers})
  target_link_libraries(wyl_${name} PUBLIC wyl_api ${folder_LINKS} PRIVATE wyl_build_rules)
  set_property(GLOBAL APPEND PROPERTY WYL_FOLDERS wyl_${name})
endfunction()
