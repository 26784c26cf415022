#include "hotel/rate/rate_kind.h"

#include "hotel/shared/constants.h"
#include "hotel/stay/stay.h"
#include "local/codes/code_lists.h"

const RateKind &RateKind::forCategoryFlag(const QString &flag)
{
    // Each flag is a single character.
    constexpr auto letter = [](QLatin1String rateFlag) { return rateFlag.front().toLatin1(); };
    static constexpr RateKind kinds[] = {
        // flag, suffix of options, partner, caption of the partner, its profile type, unit, other searchable types
        {letter(RateFlag::RACK), 'r'},
        {letter(RateFlag::GROUP), 'g', Company, "form_group_colon", ProfileType::TRAVEL_AGENT, PerNight, "CS"},
        {letter(RateFlag::COMPANY), 'c', Company, "cmp_colon", ProfileType::COMPANY, PerNight, "A"},
        {letter(RateFlag::BOOKING_CENTRE), 'a', Company, "agent_colon", ProfileType::BOOKING_CENTRE, PerNight, "A"},
        {letter(RateFlag::MEMBER), 'm', Member, "vip_no_colon"},
        {letter(RateFlag::PROMOTION), 'p', Promotion, "salespro_code_colon"},
        {letter(RateFlag::LONG_STAY), 'l'},
        {.categoryFlag = letter(RateFlag::FREE), .optionNameSuffix = 'o', .priceUnit = Free},
        {.categoryFlag = letter(RateFlag::DAY_USE), .optionNameSuffix = 't', .priceUnit = PerHour},
    };
    const auto &rackRate = kinds[0]; // for unknown flags
    const auto *found = std::find_if(std::begin(kinds), std::end(kinds),
                                     [&](const RateKind &kind) { return flag == QLatin1Char(kind.categoryFlag); });
    return found == std::end(kinds) ? rackRate : *found;
}

const RateKind &RateKind::forCategoryCode(const QString &category)
{
    return forCategoryFlag(LocalDBUtil::getCodeBaseFlagByParentCodeKeyCode(StaticConst::RATECODE_CATEGROY, category));
}

double payingCompanyId(const FMasterDto &stay, const RateKind &kind)
{
    const auto &base = stay.masterBase;
    const auto firstSetId = [](std::initializer_list<Num> ids) {
        for (const auto id : ids)
            if (id.orZero() > 0)
                return id.toDouble();
        return 0.;
    };
    switch (kind.profileType) {
    case ProfileType::TRAVEL_AGENT:
        return firstSetId({base.agentId, base.companyId, base.sourceId});
    case ProfileType::COMPANY:
        return firstSetId({base.companyId, base.agentId, base.sourceId});
    case ProfileType::BOOKING_CENTRE:
        return firstSetId({base.sourceId, base.companyId, base.agentId});
    default:
        return 0;
    }
}

void setCompany(FMasterDto &stay, char profileType, double id)
{
    stay.masterBase.companyId = profileType == ProfileType::COMPANY ? id : 0;
    stay.masterBase.agentId = profileType == ProfileType::TRAVEL_AGENT ? id : 0;
    stay.masterBase.sourceId = profileType == ProfileType::BOOKING_CENTRE ? id : 0;
}
