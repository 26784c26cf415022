#include "hotel/guest/face_scan.h"

#include "moc_face_scan.cpp"

RECORDS(TaobaoFacescan)
