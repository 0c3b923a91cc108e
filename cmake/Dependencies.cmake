# The libraries we call. Their Debian packages are listed in tools/install-packages.

find_package(PkgConfig REQUIRED)
pkg_check_modules(GTK3 REQUIRED IMPORTED_TARGET gtk+-3.0)
pkg_check_modules(GTK3_PRINT REQUIRED gtk+-unix-print-3.0)
pkg_check_modules(OPENBLAS REQUIRED IMPORTED_TARGET openblas)
pkg_check_modules(FFTW REQUIRED IMPORTED_TARGET fftw3)
pkg_check_modules(CLIPPER REQUIRED IMPORTED_TARGET polyclipping)
pkg_check_modules(XXHASH REQUIRED IMPORTED_TARGET libxxhash)
pkg_check_modules(ARPACK REQUIRED IMPORTED_TARGET arpack)
find_library(UMFPACK_LIBRARY umfpack REQUIRED)

find_package(wxWidgets 3.2 REQUIRED COMPONENTS xrc html aui core xml base)
add_library(wx INTERFACE)
target_include_directories(wx SYSTEM INTERFACE ${wxWidgets_INCLUDE_DIRS})
target_compile_definitions(wx INTERFACE ${wxWidgets_DEFINITIONS} wxNO_UNSAFE_WXSTRING_CONV)
target_compile_options(wx INTERFACE -pthread)
target_link_libraries(wx INTERFACE ${wxWidgets_LIBRARIES})
