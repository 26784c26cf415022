#include "hotel/file/interface.h"

#include "moc_interface.cpp"

RECORDS(InterfacePicture, InterfaceMap, InterfaceCmd, InterfaceAction, PosInterfaceMap)
