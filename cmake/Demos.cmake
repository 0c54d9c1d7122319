# Creates the demos Samples/*.znb and Samples/English/*.znb beside the program from the texts in
# tools/demos. They are created again if the texts, the sources in tools/demos or the table layouts
# change, but not each time that MakeDemo is linked.

function(qv_add_demos)
    set(folder ${CMAKE_SOURCE_DIR}/tools/demos)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.cpp ${folder}/*.h)
    file(GLOB layouts ${CMAKE_SOURCE_DIR}/src/data/schema/*Tables.cpp)
    add_executable(MakeDemo EXCLUDE_FROM_ALL ${sources})
    target_link_libraries(MakeDemo PRIVATE qv_courses qv_startlists qv_online)
    qv_compile_as(MakeDemo Widgets)
    add_dependencies(MakeDemo resources)

    set(samples ${CMAKE_BINARY_DIR}/bin/Samples)
    set(backups "")
    foreach(demo IN ITEMS "Demo1;1-ready;courses" "Demo2;2-finished;courses" "Demo3;archive"
            "English/Demo1;1-ready;courses;english" "English/Demo2;2-finished;courses;english"
            "English/Demo3;archive;english")
        list(POP_FRONT demo name)
        list(APPEND demo people)
        list(TRANSFORM demo REPLACE "(.+)" "${folder}/\\1.txt" OUTPUT_VARIABLE texts)
        add_custom_command(OUTPUT ${samples}/${name}.znb
            COMMAND ${CMAKE_COMMAND} -E make_directory ${samples}/English
            COMMAND ${CMAKE_COMMAND} -E env LC_ALL=C.UTF-8
                    ${CMAKE_CROSSCOMPILING_EMULATOR} $<TARGET_FILE:MakeDemo> ${samples}/${name}.znb ${texts}
            DEPENDS ${texts} ${sources} ${layouts}
            VERBATIM)
        list(APPEND backups ${samples}/${name}.znb)
    endforeach()
    add_custom_target(demos DEPENDS ${backups})
    add_dependencies(Quarvelle demos)
endfunction()
