# Reading the standard library's headers costs more than compiling a typical file of ours, so the files of a folder are
# compiled as one unit. The units name their files from the top of the project, which lets work trees share a compiler
# cache (CMake's own unity builds use absolute paths).
set(VORLUX_OPEN_ROOMS "" CACHE STRING "compile the folders whose paths match this expression file by file")

function(make_room_units result)
  set(names)
  foreach(file ${ARGN})
    get_filename_component(name ${file} DIRECTORY)
    if(VORLUX_OPEN_ROOMS AND name MATCHES "${VORLUX_OPEN_ROOMS}")
      string(REGEX REPLACE "\\.cpp$" "" name ${file})
    endif()
    list(APPEND names ${name})
    string(APPEND text_${name} "#include \"${file}\"\n")
  endforeach()
  list(REMOVE_DUPLICATES names)
  set(units)
  foreach(name ${names})
    file(CONFIGURE OUTPUT units/${name}.cpp CONTENT "${text_${name}}")
    list(APPEND units ${CMAKE_BINARY_DIR}/units/${name}.cpp)
  endforeach()
  set(${result} ${units} PARENT_SCOPE)
endfunction()
