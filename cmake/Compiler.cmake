# Warnings, optimisation, sanitizers, the linker and the compiler cache.

add_compile_options(-Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers)
# Clang 19 reports std::stable_sort in Debian 12's standard library as deprecated.
add_compile_options(-Wno-deprecated-declarations)

# Low-level code is fully optimised. Window code spends its time in Qt and the engine, and
# compiles several times faster with less optimisation.
set(CMAKE_CXX_FLAGS_DEBUG "-gline-tables-only")
set(CMAKE_CXX_FLAGS_RELEASE "-DNDEBUG")
set(QV_OPTIMIZE_Std $<IF:$<CONFIG:Debug>,-O1,-O2>)
set(QV_OPTIMIZE_Qt $<IF:$<CONFIG:Debug>,-O0,-O1>)

# Programs and libraries need the same options, since they share precompiled headers.
add_compile_options($<$<NOT:$<BOOL:${WIN32}>>:-fPIC> -fvisibility-inlines-hidden)
add_link_options(-fuse-ld=lld)

# If the layers are shared libraries, a changed source needs only one of them linked again.
if(BUILD_SHARED_LIBS)
    set(CMAKE_LINK_DEPENDS_NO_SHARED ON)
    set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
    add_link_options(LINKER:-z,defs)
endif()

# The thread sanitizer can't be combined with the address sanitizer.
if(QV_SANITIZE)
    set(sanitizers address,undefined)
    set(runtime asan)
    if(QV_SANITIZE STREQUAL threads)
        set(sanitizers thread)
        set(runtime tsan)
    endif()
    add_compile_options(-fsanitize=${sanitizers} -fno-sanitize-recover=all
                        -fno-omit-frame-pointer)
    execute_process(COMMAND ${CMAKE_CXX_COMPILER}
                            -print-file-name=libclang_rt.${runtime}-${CMAKE_SYSTEM_PROCESSOR}.so
                    OUTPUT_VARIABLE runtime OUTPUT_STRIP_TRAILING_WHITESPACE)
    cmake_path(GET runtime PARENT_PATH runtime)
    add_link_options(-fsanitize=${sanitizers} -shared-libsan LINKER:-rpath,${runtime})
endif()

# These settings let ccache also cache sources with a precompiled header.
find_program(QV_CCACHE ccache)
if(QV_CCACHE) # fails without a writable home folder
    execute_process(COMMAND ${QV_CCACHE} ${CMAKE_CXX_COMPILER} -c -x c++ /dev/null -o /dev/null
                    RESULT_VARIABLE QV_CCACHE_FAILS OUTPUT_QUIET ERROR_QUIET)
endif()
if(QV_CCACHE AND QV_CCACHE_FAILS EQUAL 0)
    add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
    set(CMAKE_CXX_COMPILER_LAUNCHER
        env CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
        CCACHE_DEPEND=1 ${QV_CCACHE})
endif()

# A compilation takes up to 0.75 GB, but ninja considers only the number of processors.
cmake_host_system_information(RESULT memory QUERY TOTAL_PHYSICAL_MEMORY)
math(EXPR jobs "${memory} / 750")
if(jobs LESS 1)
    set(jobs 1)
endif()
set_property(GLOBAL APPEND PROPERTY JOB_POOLS compile=${jobs})
set(CMAKE_JOB_POOL_COMPILE compile)
