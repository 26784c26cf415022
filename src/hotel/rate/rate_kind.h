#pragma once

#include <QString>
#include <array>

struct FMasterDto;

// A kind of rate, and the data that it needs besides the rate code. It follows from the flag of the rate category.
struct RateKind
{
    enum RequiredPartnerType { Nobody, Company, Member, Promotion };
    enum PriceUnit { PerNight, PerHour, Free };

    char categoryFlag;
    char optionNameSuffix; // last letter in the names of the options for the default market and channel
    RequiredPartnerType requiredPartner = Nobody;
    const char *partnerCaption = ""; // caption of the field for the partner
    char profileType = 0;            // type of company profile: C company, A agent, S source
    PriceUnit priceUnit = PerNight;
    const char *otherSearchableProfileTypes = ""; // other types of profiles that the user can search

    static const RateKind &forCategoryFlag(const QString &flag);
    // `category` is the code of the rate category.
    static const RateKind &forCategoryCode(const QString &category);
};

// A stay can have a company, an agent and a booking source. Returns the id of the one that pays for this kind of rate.
double payingCompanyId(const FMasterDto &stay, const RateKind &kind);
// Sets the company of a stay, and removes the companies of other types. `profile` is the type of the company's profile.
void setCompany(FMasterDto &stay, char profile, double id);
