# Chooses the files that a unity build compiles together. A new group begins at each file whose name has a
# smaller hash than its four neighbours on either side. So a new file usually changes only one group. Engineers
# who add files need this: with CMake's own groups of eight files, a new file changes all groups behind it, which
# costs 155 CPU seconds.
#
# The tree with the sanitizers compiles each group in reverse order. So the first and the last file of a group
# are each compiled without another file before them in one of the trees. The global property FIRST_IN_A_TREE
# lists these files.
function(group_sources target)
  get_target_property(sources ${target} SOURCES)
  if(PYXO_SANITIZE)
    set(reversed ${sources})
    list(REVERSE reversed)
    set_target_properties(${target} PROPERTIES SOURCES "${reversed}")
  endif()
  get_target_property(folder ${target} SOURCE_DIR)
  list(FILTER sources INCLUDE REGEX "\\.cpp$")
  # Four entries that are larger than any hash, so that the first file also has neighbours in front.
  set(hashes z z z z)
  set(files)
  set(names)
  foreach(source ${sources})
    get_filename_component(file ${source} ABSOLUTE BASE_DIR ${folder})
    list(APPEND files ${file})
    # Uses relative names, so that the groups don't depend on the folder of the project or of the build tree.
    string(REPLACE "${PROJECT_BINARY_DIR}/" "" name ${file})
    string(REPLACE "${PROJECT_SOURCE_DIR}/" "" name ${name})
    list(APPEND names ${name})
    string(MD5 hash ${name})
    list(APPEND hashes ${hash})
  endforeach()

  set(group)
  set(previous)
  set(position 0)
  foreach(file name IN ZIP_LISTS files names)
    list(SUBLIST hashes ${position} 9 neighbours)
    list(GET neighbours 4 hash)
    list(SORT neighbours)
    list(GET neighbours 0 smallest)
    if(NOT group OR hash STREQUAL smallest)
      string(MAKE_C_IDENTIFIER ${name} group)
      set_property(GLOBAL APPEND PROPERTY FIRST_IN_A_TREE ${previous} ${file})
    endif()
    set(previous ${file})
    set_property(SOURCE ${file} TARGET_DIRECTORY ${target} PROPERTY UNITY_GROUP ${group})
    math(EXPR position "${position} + 1")
  endforeach()
  set_property(GLOBAL APPEND PROPERTY FIRST_IN_A_TREE ${previous})
  # The ";" ends the previous file's last definition if its own ";" is missing. Otherwise, the compiler would
  # report the next file. `./test` finds the right one, because it also compiles each file by itself.
  set_target_properties(${target} PROPERTIES UNITY_BUILD_MODE GROUP UNITY_BUILD_CODE_BEFORE_INCLUDE ";")
endfunction()

# Groups the sources of all targets in a folder and its subfolders.
function(group_all_sources folder)
  get_property(targets DIRECTORY ${folder} PROPERTY BUILDSYSTEM_TARGETS)
  foreach(target ${targets})
    get_target_property(unity_build ${target} UNITY_BUILD)
    if(unity_build)
      group_sources(${target})
    endif()
  endforeach()
  get_property(subfolders DIRECTORY ${folder} PROPERTY SUBDIRECTORIES)
  foreach(subfolder ${subfolders})
    group_all_sources(${subfolder})
  endforeach()
endfunction()
