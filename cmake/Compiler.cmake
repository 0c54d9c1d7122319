# Warnings, optimisation, sanitizers, the linker and the compiler cache.

add_compile_options(-Wall -Wextra -Wno-unused-parameter -Wno-missing-field-initializers)
# Clang 19 takes std::stable_sort of the library of Debian 12 for deprecated.
add_compile_options(-Wno-deprecated-declarations)

# Code that works on bytes and pages is optimised fully. Windows spend their time in Qt and in the
# engine, and compile several times faster with less.
set(CMAKE_CXX_FLAGS_DEBUG "-gline-tables-only")
set(CMAKE_CXX_FLAGS_RELEASE "-DNDEBUG")
set(QV_OPTIMIZE_Std $<IF:$<CONFIG:Debug>,-O1,-O2>)
set(QV_OPTIMIZE_Qt $<IF:$<CONFIG:Debug>,-O0,-O1>)

# One setting for programs and libraries, since they share the precompiled headers.
add_compile_options($<$<NOT:$<BOOL:${WIN32}>>:-fPIC> -fvisibility-inlines-hidden)
add_link_options(-fuse-ld=lld)

# With the layers as shared libraries, a changed source links one of them and no test program.
if(BUILD_SHARED_LIBS)
    set(CMAKE_LINK_DEPENDS_NO_SHARED ON)
    set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
    add_link_options(LINKER:-z,defs)
endif()

# The sanitizer for threads can't run together with the one for addresses.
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

# With these settings what uses a precompiled header is found in the cache too.
find_program(QV_CCACHE ccache)
if(QV_CCACHE) # it needs a home that can be written
    execute_process(COMMAND ${QV_CCACHE} ${CMAKE_CXX_COMPILER} -c -x c++ /dev/null -o /dev/null
                    RESULT_VARIABLE QV_CCACHE_FAILS OUTPUT_QUIET ERROR_QUIET)
endif()
if(QV_CCACHE AND QV_CCACHE_FAILS EQUAL 0)
    add_compile_options("SHELL:-Xclang -fno-pch-timestamp")
    set(CMAKE_CXX_COMPILER_LAUNCHER
        env CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
        CCACHE_DEPEND=1 ${QV_CCACHE})
endif()

# A compilation takes up to 0.75 GB, and ninja asks only how many processors there are.
cmake_host_system_information(RESULT memory QUERY TOTAL_PHYSICAL_MEMORY)
math(EXPR jobs "${memory} / 750")
if(jobs LESS 1)
    set(jobs 1)
endif()
set_property(GLOBAL APPEND PROPERTY JOB_POOLS compile=${jobs})
set(CMAKE_JOB_POOL_COMPILE compile)
