#include "hotel/rate/rate_kind.h"

#include "hotel/shared/constants.h"
#include "hotel/stay/stay.h"
#include "local/codes/code_lists.h"

const RateKind &RateKind::forCategoryFlag(const QString &flag)
{
    static constexpr RateKind kinds[] = {
        {'1', 'r'}, // rack rate
        {'2', 'g', Company, "form_group_colon", ProfileType::TRAVEL_AGENT, PerNight, "CS"},
        {'3', 'c', Company, "cmp_colon", ProfileType::COMPANY, PerNight, "A"},
        {'4', 'a', Company, "agent_colon", ProfileType::BOOKING_CENTRE, PerNight, "A"},
        {'5', 'm', Member, "vip_no_colon"},
        {'6', 'p', Promotion, "salespro_code_colon"},
        {'7', 'l'}, // long stay
        {'8', 'o', Nobody, "", 0, Free},
        {'9', 't', Nobody, "", 0, PerHour},
    };
    const auto *found = std::find_if(std::begin(kinds), std::end(kinds),
                                     [&](const RateKind &kind) { return flag == QLatin1Char(kind.categoryFlag); });
    return found == std::end(kinds) ? kinds[0] : *found;
}

const RateKind &RateKind::forCategoryCode(const QString &category)
{
    return forCategoryFlag(LocalDBUtil::getCodeBaseFlagByParentCodeKeyCode(StaticConst::RATECODE_CATEGROY, category));
}

double payingCompanyId(const FMasterDto &stay, const RateKind &kind)
{
    const auto &base = stay.masterBase;
    const auto first = [](std::initializer_list<Num> ids) {
        for (const auto id : ids)
            if (id.orZero() > 0)
                return id.toDouble();
        return 0.;
    };
    switch (kind.profileType) {
    case ProfileType::TRAVEL_AGENT:
        return first({base.agentId, base.companyId, base.sourceId});
    case ProfileType::COMPANY:
        return first({base.companyId, base.agentId, base.sourceId});
    case ProfileType::BOOKING_CENTRE:
        return first({base.sourceId, base.companyId, base.agentId});
    default:
        return 0;
    }
}

void setCompany(FMasterDto &stay, char profile, double id)
{
    stay.masterBase.companyId = profile == ProfileType::COMPANY ? id : 0;
    stay.masterBase.agentId = profile == ProfileType::TRAVEL_AGENT ? id : 0;
    stay.masterBase.sourceId = profile == ProfileType::BOOKING_CENTRE ? id : 0;
}
