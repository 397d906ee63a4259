# Sources are found by folder, so that two people who add files do not have to change the same list.

# sources_below(RESULT FOLDER [EXCEPT FOLDER…])
function(sources_below result folder)
    cmake_parse_arguments(arg "" "" "EXCEPT" ${ARGN})
    file(GLOB_RECURSE found CONFIGURE_DEPENDS ${PROJECT_SOURCE_DIR}/${folder}/*.cpp)
    foreach(except ${arg_EXCEPT})
        list(FILTER found EXCLUDE REGEX "^${PROJECT_SOURCE_DIR}/${except}/")
    endforeach()
    set(${result} ${found} PARENT_SCOPE)
endfunction()
