#include "hotel/guest/production.h"

#include "moc_production.cpp"
