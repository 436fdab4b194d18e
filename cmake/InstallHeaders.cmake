# Installs the headers that other projects can use into the folder HEADERS: the headers in SOURCE that export
# something, all GENERATED headers in BINARY, and the headers that these include. All other headers are
# internal.
file(GLOB_RECURSE headers RELATIVE ${SOURCE} ${SOURCE}/dosk/*.h ${SOURCE}/pyxo/*.h
                                             ${SOURCE}/test-dialect/*.h)
string(REPLACE "${BINARY}/" "" waiting "${GENERATED}")
foreach(header ${headers})
  file(STRINGS ${SOURCE}/${header} exports REGEX "^[^\"]*_EXPORT" LIMIT_COUNT 1)
  if(exports)
    list(APPEND waiting ${header})
  endif()
endforeach()

while(waiting)
  list(POP_FRONT waiting header)
  if(known_${header})
    continue()
  endif()
  set(known_${header} TRUE)
  set(file ${SOURCE}/${header})
  if(NOT EXISTS ${file})
    set(file ${BINARY}/${header})
  endif()
  get_filename_component(folder ${header} DIRECTORY)
  file(INSTALL ${file} DESTINATION ${HEADERS}/${folder})
  file(STRINGS ${file} includes REGEX "^#include \"")
  list(TRANSFORM includes REPLACE "#include \"([^\"]+)\".*" "\\1")
  list(APPEND waiting ${includes})
endwhile()
