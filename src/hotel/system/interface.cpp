/*
 * Compiles the moc code of the interface records and hands them to RECORDS.
 */
#include "hotel/system/interface.h"

#include "moc_interface.cpp"

RECORDS(InterfacePicture, InterfaceMap, InterfaceCmd, InterfaceAction, PosInterfaceMap)
