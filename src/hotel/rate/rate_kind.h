#pragma once

#include <QString>
#include <array>

struct FMasterDto;

// What a kind of rate asks for beside its code. Kinds are told by the flag of the rate-code category.
struct RateKind
{
    enum Partner { Nobody, Company, Member, Promotion };
    enum Price { PerNight, PerHour, Free };

    char flag;
    char optionSuffix; // ends the names of its default market and channel
    Partner partner = Nobody;
    const char *caption = ""; // of the partner
    char profileType = 0;     // kind of company profiles: C company, A agent, S source
    Price price = PerNight;
    const char *additionalProfileTypes = ""; // kinds of profiles that the user may have searched as well

    static const RateKind &of(const QString &flag);
    // By the code of the category.
    static const RateKind &ofCategory(const QString &category);
};

// Which of a stay's three companies pays, by the kind of rate.
double payingCompanyId(const FMasterDto &stay, const RateKind &kind);
// Writes it back; a stay has one of them.
void setCompany(FMasterDto &stay, char profile, double id);
