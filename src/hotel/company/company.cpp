#include "hotel/company/company.h"

#include "moc_company.cpp"

RECORDS(CompanyBase, CompanyType, CompanyPrefer, CompanyProduction, CompanyProfileDto)
