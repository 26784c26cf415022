# Runs moc without the include paths of Qt. moc doesn't need Qt's headers, and parsing them takes ten times as long as
# everything else.
get_target_property(qt_moc Qt6::moc IMPORTED_LOCATION)
set(mivo_moc ${CMAKE_BINARY_DIR}/moc)
file(CONFIGURE OUTPUT ${mivo_moc} @ONLY CONTENT [[#!/bin/sh
for argument; do
    shift
    case $argument in -I/usr/*) ;; *) set -- "$@" "$argument" ;; esac
done
exec @qt_moc@ "$@"
]])
file(CHMOD ${mivo_moc} PERMISSIONS OWNER_READ OWNER_WRITE OWNER_EXECUTE)
