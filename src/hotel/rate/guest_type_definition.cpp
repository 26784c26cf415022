#include "hotel/rate/guest_type_definition.h"

#include "hotel/rate/rate_kind.h"
#include "hotel/stay/stay.h"

const GuestTypeDefinition &GuestTypeDefinition::forTypeOrStay(Type guestType)
{
    static constexpr GuestTypeDefinition types[] = {
        {Individual, "simple_m_fit", "", "", '1', "168"},
        {Member, "simple_m_mem", "vip_no_colon", "member_no_empty", '5', "516"},
        {Company, "simple_m_cor", "simple_m_company", "company_missing", '3', "3"},
        {Agent, "simple_m_agent", "order_center_colon", "agency_missing", '4', "4"},
        {Group, "group", "form_group_colon", "treaty_un_not_null", '2', "2"}};
    return types[guestType];
}

QStringList GuestTypeDefinition::captionsOfSelectableTypes()
{
    QStringList texts;
    for (const auto guestType : {Individual, Member, Company, Agent})
        texts.append(forTypeOrStay(guestType).caption);
    return texts;
}

const GuestTypeDefinition &GuestTypeDefinition::forTypeOrStay(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const char flag = RateKind::forCategoryCode(base.ratecodeCategory).categoryFlag;
    if (flag == '2' || base.rsvClass == StayClass::GROUP)
        return forTypeOrStay(Group);
    if (!base.memberNo.isEmpty())
        return forTypeOrStay(Member);
    if (base.companyId.orZero() > 0)
        return forTypeOrStay(Company);
    if (base.sourceId.orZero() > 0)
        return forTypeOrStay(Agent);
    // The user has already selected the type, but not yet entered the member or company.
    for (const auto guestType : {Member, Company, Agent})
        if (stay.isNew() && flag == forTypeOrStay(guestType).defaultRateCategoryFlag)
            return forTypeOrStay(guestType);
    return forTypeOrStay(Individual);
}
