# What scripts/setup has put into the user's cache: wyl_prepared(<variable> <script> [<argument>...])
#
# Sets the variable to the folder that `scripts/<script> --find` prints.
function(wyl_prepared variable script)
  execute_process(
    COMMAND ${CMAKE_SOURCE_DIR}/scripts/${script} --find ${ARGN}
    OUTPUT_VARIABLE folder OUTPUT_STRIP_TRAILING_WHITESPACE RESULT_VARIABLE is_missing)
  if(is_missing)
    message(FATAL_ERROR "scripts/${script} has not run yet: run scripts/setup ${ARGN}")
  endif()
  set(${variable} ${folder} PARENT_SCOPE)
endfunction()
