# Language, warnings, sanitizers and what keeps the build quick.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)

# -fPIC for programs too, so that every target can share one precompiled header. Symbols keep their default
# visibility: class records and registries must exist once across library, program and plug-ins.
add_compile_options(-fPIC -fno-semantic-interposition -fpch-preprocess)

# g++ 12 raises -Wrestrict from inside std::string without a reason.
add_compile_options(-Wall -Wextra -Wno-restrict)

if(KT_SANITIZE)
    add_compile_options(-fsanitize=address,undefined,float-cast-overflow -fno-sanitize-recover=all)
    add_link_options(-fsanitize=address,undefined)
endif()

find_program(MOLD mold)
if(MOLD)
    add_link_options(-fuse-ld=mold)
endif()

# With these settings a clone in another folder hits the same cache. Debuggers therefore get file names that start at the
# project's folder: start them there. A header that changes while it is compiled keeps the object out of the cache.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1 CCACHE_INODECACHE=1
        CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
    add_compile_options(-ffile-prefix-map=${CMAKE_SOURCE_DIR}/= -ffile-prefix-map=${CMAKE_BINARY_DIR}=.)
endif()

# kt_numerical_sources(target sources...): adds sources with hot loops. They are optimised in the test build too, where
# they would run six times slower otherwise. Products of complex numbers skip the rescue of infinities.
function(kt_numerical_sources target)
    target_sources(${target} PRIVATE ${ARGN})
    set(options -fno-math-errno)
    if(NOT CMAKE_DISABLE_PRECOMPILE_HEADERS)  # clang's tools, which read that configuration, don't know this option
        list(APPEND options -fcx-fortran-rules)
    endif()
    if(KT_SANITIZE)
        list(APPEND options -O1 -Wno-maybe-uninitialized)  # g++ 12 misjudges instrumented code
    endif()
    # A precompiled header serves only the options it was made with.
    set_source_files_properties(${ARGN} TARGET_DIRECTORY ${target} PROPERTIES COMPILE_OPTIONS "${options}"
        SKIP_PRECOMPILE_HEADERS ON)
endfunction()
