#include "hotel/guest/profile_production.h"

#include "moc_profile_production.cpp"
