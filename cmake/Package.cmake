# Handing the programs out:
#
#   cmake --build build --target deb               a Debian package, build/trivenska_2.133.0.0_amd64.deb
#   cmake --install build --prefix FOLDER          the programs into a folder
set(CMAKE_SKIP_INSTALL_ALL_DEPENDENCY ON)    # Tests are not handed out.

get_property(programs GLOBAL PROPERTY house_programs)
install(TARGETS ${programs})

# The icons are drawn in the ink that each place gives them; the desktop shows the mark in the colour of the programs' windows.
file(READ ${PROJECT_SOURCE_DIR}/resources/icons/mark.svg mark)
string(REPLACE "#241c14" "#f2a71b" mark "${mark}")
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/desktop/trivenska.svg CONTENT "${mark}" @ONLY)
install(FILES ${PROJECT_BINARY_DIR}/desktop/trivenska.svg DESTINATION share/icons/hicolor/scalable/apps)

function(desktop_entry program name comment)
  file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/desktop/${program}.desktop CONTENT "[Desktop Entry]
Type=Application
Name=${name}
Comment=${comment}
Exec=${program}
Icon=trivenska
Categories=Office;Finance;
")
  install(FILES ${PROJECT_BINARY_DIR}/desktop/${program}.desktop DESTINATION share/applications)
endfunction()
desktop_entry(Trivenska2 "Trivenska" "Families, policies and premiums of an insurance agent")
desktop_entry(TrivenskaPlus "Trivenska Plus" "SMS schedules and reminders of appointments")
desktop_entry(Schemawright "Trivenska Upgrade" "Brings the database to a new version and loads the insurer's rates")

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME trivenska)
set(CPACK_PACKAGE_VERSION ${PROJECT_VERSION})
set(CPACK_PACKAGE_CONTACT "Korvell <support@korvell.example>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Desk software for insurance agents of LIC of India")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION misc)
# The libraries are found in the programs. These are what a program loads or starts by itself.
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_DEPENDS "libqt6sql6-sqlite, fonts-open-sans, fonts-noto-core, mdbtools, xdg-utils")
include(CPack)
add_custom_target(deb COMMAND ${CMAKE_CPACK_COMMAND} DEPENDS executables WORKING_DIRECTORY ${PROJECT_BINARY_DIR} USES_TERMINAL)
