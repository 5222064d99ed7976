# The library as its users meet it: what it exports, installed and found by pkg-config, from Java, as a plug-in, and
# short of memory.
# A sanitized library can't be loaded into programs that were built without.
if(NOT VORLUX_SANITIZE)
  add_library(java_values MODULE tests/java/values.cc)
  target_link_libraries(java_values PRIVATE core)
  if(MOLD)
    target_link_options(java_values PRIVATE -fuse-ld=mold)
  endif()
  foreach(name exports install java loading shortage)
    add_test(NAME ${name} COMMAND ${CMAKE_SOURCE_DIR}/tests/programs.sh ${name} ${CMAKE_BINARY_DIR}
      WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
    set_tests_properties(${name} PROPERTIES LABELS slow TIMEOUT 1800)
  endforeach()
endif()

add_test(NAME roads COMMAND ${CMAKE_SOURCE_DIR}/tests/roads.sh ${CMAKE_BINARY_DIR} WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
set_tests_properties(roads PROPERTIES LABELS slow TIMEOUT 3600 COST 1000)  # the longest goes first
