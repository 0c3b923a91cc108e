# The shared library ktCore31 is made of two halves, to which each subject's folder adds its sources:
#   kt_foundation  everything that needs no window; it cannot even include the toolkit
#   kt_ui          everything that uses the toolkit

set(KT_STANDARD_HEADERS <algorithm> <array> <cmath> <complex> <filesystem> <functional> <map> <memory> <optional>
    <ranges> <span> <string> <string_view> <unordered_map> <variant> <vector>)

add_library(kt_foundation OBJECT)
target_include_directories(kt_foundation PUBLIC ${CMAKE_SOURCE_DIR}/gen/ktutils)
target_link_libraries(kt_foundation PRIVATE PkgConfig::OPENBLAS PkgConfig::FFTW PkgConfig::CLIPPER PkgConfig::XXHASH)
target_precompile_headers(kt_foundation PRIVATE ${KT_STANDARD_HEADERS})

add_library(kt_ui OBJECT)
target_include_directories(kt_ui PUBLIC ${CMAKE_SOURCE_DIR}/gen/ktutils ${CMAKE_SOURCE_DIR}/ktutils)
target_link_libraries(kt_ui PUBLIC wx PRIVATE PkgConfig::GTK3)
target_precompile_headers(kt_ui PRIVATE ${KT_STANDARD_HEADERS} <wx/wx.h>)

add_library(ktCore31 SHARED)
target_include_directories(ktCore31 INTERFACE ${CMAKE_SOURCE_DIR}/gen/ktutils ${CMAKE_SOURCE_DIR}/ktutils)
target_link_libraries(ktCore31 PRIVATE kt_foundation kt_ui ${CMAKE_DL_LIBS})
if(NOT KT_SANITIZE)
    target_link_options(ktCore31 PRIVATE LINKER:--no-undefined)
endif()
