# Reading the standard library's headers costs more than compiling a typical file of ours, so the files of a folder are
# compiled as one unit. The units name their files from the top of the project, which lets work trees share a compiler
# cache (CMake's own unity builds use absolute paths).
function(make_room_units result)
  set(rooms)
  foreach(file ${ARGN})
    get_filename_component(room ${file} DIRECTORY)
    list(APPEND rooms ${room})
    string(APPEND text_${room} "#include \"${file}\"\n")
  endforeach()
  list(REMOVE_DUPLICATES rooms)
  set(units)
  foreach(room ${rooms})
    file(CONFIGURE OUTPUT units/${room}.cpp CONTENT "${text_${room}}")
    list(APPEND units ${CMAKE_BINARY_DIR}/units/${room}.cpp)
  endforeach()
  set(${result} ${units} PARENT_SCOPE)
endfunction()
