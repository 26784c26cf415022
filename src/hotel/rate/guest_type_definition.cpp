#include "hotel/rate/guest_type_definition.h"

#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay.h"

const GuestTypeDefinition &GuestTypeDefinition::forType(Type guestType)
{
    using namespace RateFlag;
    // In the order of Type. An Agent is a booking centre. Each row has three text keys: the type's name, the payer's
    // caption, and the error if there is no payer.
    static constexpr GuestTypeDefinition types[] = {
        {Individual, "simple_m_fit", "", "", RACK, {RACK, PROMOTION, FREE}},
        {Member, "simple_m_mem", "vip_no_colon", "member_no_empty", MEMBER, {MEMBER, RACK, PROMOTION}},
        {Company, "simple_m_cor", "simple_m_company", "company_missing", COMPANY, {COMPANY}},
        {Agent, "simple_m_agent", "order_center_colon", "agency_missing", BOOKING_CENTRE, {BOOKING_CENTRE}},
        {Group, "group", "form_group_colon", "treaty_un_not_null", GROUP, {GROUP}}};
    return types[guestType];
}

QStringList GuestTypeDefinition::captionsOfSelectableTypes()
{
    QStringList texts;
    for (const auto guestType : {Individual, Member, Company, Agent})
        texts.append(forType(guestType).caption);
    return texts;
}

const GuestTypeDefinition &GuestTypeDefinition::forStay(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const auto &rate = RateKind::forCategoryCode(base.ratecodeCategory);
    if (rate.isGroup() || base.rsvClass == StayClass::GROUP)
        return forType(Group);
    if (!base.memberNo.isEmpty())
        return forType(Member);
    if (base.companyId.orZero() > 0)
        return forType(Company);
    if (base.sourceId.orZero() > 0) // the booking centre; there is no type for travel agents (`agentId`)
        return forType(Agent);
    if (!stay.isNew())
        return forType(Individual);
    // The user may have selected the type, but not yet entered the member or company.
    for (const auto guestType : {Member, Company, Agent})
        if (rate.categoryFlag == forType(guestType).defaultRateCategoryFlag.front())
            return forType(guestType);
    return forType(Individual);
}
