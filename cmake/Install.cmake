# cmake --install build/release [--prefix FOLDER]: the program, its library, the examples, an icon and a menu entry.

include(GNUInstallDirs)
set(share ${CMAKE_INSTALL_DATADIR})

cmake_path(RELATIVE_PATH CMAKE_INSTALL_FULL_LIBDIR BASE_DIRECTORY ${CMAKE_INSTALL_FULL_BINDIR}
    OUTPUT_VARIABLE from_program_to_library)
set_target_properties(Trelion PROPERTIES INSTALL_RPATH $ORIGIN/${from_program_to_library})
install(TARGETS Trelion ktCore31)

install(DIRECTORY examples DESTINATION ${share}/trelion PATTERN output EXCLUDE PATTERN __pycache__ EXCLUDE)
install(FILES resources/trelion/pictures/idi_trelion.svg DESTINATION ${share}/icons/hicolor/scalable/apps
    RENAME trelion.svg)
install(FILES resources/trelion/trelion.desktop DESTINATION ${share}/applications)
