# Qt's headers tell moc nothing about ours, and reading them takes ten times as long as all else that it does.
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
