# SimStation, a chip device on a pseudo terminal: see docs/devices.md. Builds it with the tests
# or on request.

function(qv_add_simulator)
    qv_sources(devices GLOB ${CMAKE_SOURCE_DIR}/tests/support/chips/Sim*.cpp)
    add_executable(SimStation EXCLUDE_FROM_ALL ${CMAKE_SOURCE_DIR}/tools/simulator/Main.cpp ${devices})
    target_include_directories(SimStation PRIVATE ${CMAKE_SOURCE_DIR}/tests)
    target_link_libraries(SimStation PRIVATE qv_chips)
    qv_compile_as(SimStation Widgets)
    if(TARGET tests)
        add_dependencies(tests SimStation)
    endif()
endfunction()
