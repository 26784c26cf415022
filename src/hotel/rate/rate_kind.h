#pragma once

#include <QString>
#include <array>

struct FMasterDto;

// A kind of rate, such as those for members or for companies. It determines which partner the user has to enter, and
// whether the price is for a night or for an hour. Every rate category has a flag, which selects one of these kinds.
struct RateKind
{
    enum RequiredPartnerType { Nobody, Company, Member, Promotion };
    enum PriceUnit { PerNight, PerHour, Free };

    char categoryFlag;
    char optionNameSuffix; // for example 'c' for the options "default_market_c" and "default_channel_c"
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
// Sets the company of a stay. `profile` is its type: 'C' company, 'A' agent or 'S' booking source. Companies of the
// other types are removed from the stay.
void setCompany(FMasterDto &stay, char profile, double id);
