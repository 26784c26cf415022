#pragma once

#include "base/constants.h"

#include <array>

struct FMasterDto;

// Flags of the rate categories. These are the constants StaticConst::CODE_..., whose names abbreviate Chinese words.
namespace RateFlag {
inline constexpr auto RACK = StaticConst::CODE_MSJ; // the normal price
inline constexpr auto GROUP = StaticConst::CODE_TDJ;
inline constexpr auto COMPANY = StaticConst::CODE_XYJ;
inline constexpr auto BOOKING_CENTRE = StaticConst::CODE_ZJJ;
inline constexpr auto MEMBER = StaticConst::CODE_HYJ;
inline constexpr auto PROMOTION = StaticConst::CODE_CXJ;
inline constexpr auto LONG_STAY = StaticConst::CODE_LBJ;
inline constexpr auto FREE = StaticConst::CODE_LFJ;
inline constexpr auto DAY_USE = StaticConst::CODE_ZDF;
} // namespace RateFlag

// Type of a company profile.
namespace ProfileType {
inline constexpr char COMPANY = 'C', TRAVEL_AGENT = 'A', BOOKING_CENTRE = 'S';
}

// A kind of rate, such as those for members or for companies. It determines which partner the user has to enter, and
// whether the price is for a night or for an hour. Every rate category has a flag, which selects one of these kinds.
struct RateKind
{
    enum RequiredPartnerType { Nobody, Company, Member, Promotion };
    enum PriceUnit { PerNight, PerHour, Free };

    char categoryFlag;     // one of RateFlag
    char optionNameSuffix; // for example 'c' for the options "default_market_c" and "default_channel_c"
    RequiredPartnerType requiredPartner = Nobody;
    const char *partnerCaption = ""; // caption of the field for the partner
    char profileType = 0;            // one of ProfileType; 0 if no company pays
    PriceUnit priceUnit = PerNight;
    const char *otherSearchableProfileTypes = ""; // further ProfileTypes that the user can search; one letter for each

    static const RateKind &forCategoryFlag(const QString &flag);
    // `category` is the code of the rate category.
    static const RateKind &forCategoryCode(const QString &category);

    bool isFree() const { return priceUnit == Free; } // the guest pays nothing for the room
    bool isGroup() const { return categoryFlag == RateFlag::GROUP.front(); }
    bool isLongStay() const { return categoryFlag == RateFlag::LONG_STAY.front(); }
};

// Returns the id of the company, travel agent or booking centre that pays for the stay. If the stay has several of
// them, the one that suits the kind of rate takes precedence. Returns 0 if the guest pays. The server's ids are
// floating-point numbers.
double payingCompanyId(const FMasterDto &stay, const RateKind &kind);
// Sets the company of a stay. `profileType` is one of ProfileType. Companies of the other types are removed.
void setCompany(FMasterDto &stay, char profileType, double id);
