# Installs the program, its libraries and its data, but not the practice hotel, its devices and the gallery.
set(place lib/mivo)
set(layers base remote local device hotel ui app screens)
set_target_properties(mivo ${layers} PROPERTIES INSTALL_RPATH "$ORIGIN")
install(TARGETS mivo ${layers} RUNTIME DESTINATION ${place} LIBRARY DESTINATION ${place})
install(FILES assets/config.xml DESTINATION ${place} COMPONENT settings)
install(FILES assets/version.json DESTINATION ${place})
install(DIRECTORY assets/sounds DESTINATION ${place} FILES_MATCHING PATTERN "*.wav")
install(CODE "file(MAKE_DIRECTORY \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/bin\")
    file(CREATE_LINK ../${place}/mivo \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/bin/mivo\" SYMBOLIC)")
install(FILES assets/mivo.desktop DESTINATION share/applications)
install(FILES assets/icons/mivo.svg DESTINATION share/icons/hicolor/scalable/apps)
configure_file(assets/changelog package/changelog COPYONLY)
configure_file(assets/mivo.1 package/mivo.1 COPYONLY)
execute_process(COMMAND gzip -9nkf changelog mivo.1 WORKING_DIRECTORY ${CMAKE_BINARY_DIR}/package
    COMMAND_ERROR_IS_FATAL ANY)
install(FILES assets/copyright ${CMAKE_BINARY_DIR}/package/changelog.gz DESTINATION share/doc/mivo)
install(FILES ${CMAKE_BINARY_DIR}/package/mivo.1.gz DESTINATION share/man/man1)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME mivo)
set(CPACK_PACKAGE_CONTACT "Mivo maintainers <maintainers@mivo.example>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Front desk of a hotel")
set(CPACK_PACKAGE_DESCRIPTION [[
Receptionists, cashiers, reservation agents and housekeepers work with it.
It needs the server of the hotel, and controls scanners, printers, encoders
of door cards and card terminals through a device gateway.]])
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_COMPRESSION_TYPE xz)
set(CPACK_THREADS 0)
set(CPACK_DEBIAN_PACKAGE_SECTION misc)
# Linked libraries are found automatically. These packages contain plugins, translations and fonts.
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${CMAKE_LIBRARY_OUTPUT_DIRECTORY})
set(CPACK_DEBIAN_PACKAGE_DEPENDS "qt6-qpa-plugins, qt6-translations-l10n, fonts-noto-core, fonts-noto-cjk")
# For playing sounds, speaking numbers and opening files.
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS
    "pipewire-bin | pulseaudio-utils | alsa-utils, speech-dispatcher | espeak-ng, xdg-utils")
# An update must keep the installed settings without asking. So the package has the default settings in another folder,
# and only copies them if there are none.
set(CPACK_INSTALL_CMAKE_PROJECTS "${CMAKE_BINARY_DIR};mivo;Unspecified;/")
install(FILES assets/config.xml DESTINATION share/mivo)
set(settings /usr/${place}/config.xml)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/package/postinst @ONLY CONTENT [[#!/bin/sh
set -e
[ "$1" != configure ] || [ -e @settings@ ] || cp /usr/share/mivo/config.xml @settings@
]])
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/package/postrm @ONLY CONTENT [[#!/bin/sh
set -e
[ "$1" != purge ] || rm -f @settings@
]])
file(CHMOD ${CMAKE_BINARY_DIR}/package/postinst ${CMAKE_BINARY_DIR}/package/postrm PERMISSIONS
    OWNER_READ OWNER_WRITE OWNER_EXECUTE GROUP_READ GROUP_EXECUTE WORLD_READ WORLD_EXECUTE)
set(CPACK_DEBIAN_PACKAGE_CONTROL_EXTRA ${CMAKE_BINARY_DIR}/package/postinst ${CMAKE_BINARY_DIR}/package/postrm)
# All users need access to the installed folders, whatever umask the package was built with.
file(WRITE ${CMAKE_BINARY_DIR}/package/open_folders.cmake [[
execute_process(COMMAND find ${CPACK_TEMPORARY_DIRECTORY} -type d -exec chmod 755 {} + COMMAND_ERROR_IS_FATAL ANY)
]])
set(CPACK_PRE_BUILD_SCRIPTS ${CMAKE_BINARY_DIR}/package/open_folders.cmake)
include(CPack)
