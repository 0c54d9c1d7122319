# For full builds, QV_TOGETHER compiles up to eight neighbouring files as one, which takes a third of the
# processor time. Files whose names collide are excluded: compiled-alone.txt lists known ones, and
# QV_ALONE the groups that ./test couldn't compile.

option(QV_TOGETHER "compile neighbouring files as one, for builds of everything" OFF)
set(QV_ALONE "" CACHE STRING "groups of files that can't be compiled as one")

set(list ${CMAKE_SOURCE_DIR}/cmake/compiled-alone.txt)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${list})
file(STRINGS ${list} QV_COMPILED_ALONE REGEX "^[a-z]")

function(qv_compile_together target sources)
    if(NOT QV_TOGETHER)
        return()
    endif()
    set_target_properties(${target} PROPERTIES UNITY_BUILD ON UNITY_BUILD_MODE GROUP)
    set(group 0)
    set(count 0)
    set(folderBefore "")
    foreach(source IN LISTS sources)
        # A new folder begins a new group, unless the current group is small.
        cmake_path(GET source PARENT_PATH folder)
        if(count EQUAL 8 OR (count GREATER 3 AND NOT folder STREQUAL folderBefore))
            math(EXPR group "${group} + 1")
            set(count 0)
        endif()
        math(EXPR count "${count} + 1")
        set(folderBefore ${folder})
        file(RELATIVE_PATH name ${CMAKE_SOURCE_DIR} ${source})
        if(NOT "${target}_${group}" IN_LIST QV_ALONE AND NOT name IN_LIST QV_COMPILED_ALONE)
            set_source_files_properties(${source} PROPERTIES UNITY_GROUP ${target}_${group})
        endif()
    endforeach()
endfunction()
