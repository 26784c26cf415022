#include "screens/reservation/summaries.h"

#include "base/date_utils.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_period.h"
#include "screens/stay/record/summaries.h"

namespace {

auto createStayFieldGetter(QString MasterBase::*field)
{
    return [field](const FMasterDto &stay) { return stay.masterBase.*field; };
}

auto createGuestFieldGetter(QString MasterGuest::*field)
{
    return [field](const FMasterDto &stay) { return stay.masterGuest.*field; };
}

QString formatDateTime(const QDateTime &date) { return DateUtils::format(date, DateUtils::dateAndTimeMask); }

// Returns the number and the type of the rooms in each block, for example "2 × ST, 1 × SU".
QString roomCountAndTypeOfBlocksText(const FMasterDto &stay)
{
    QStringList rooms;
    for (const auto &block : stay.rsvSrcList) {
        const int otherRooms = block.rmnum; // without the rooms that have a guest or a number
        const int count = countBlockRoomsWithGuestOrNumber(stay, block) + otherRooms;
        if (count > 0 && !block.rmtype.isEmpty())
            rooms.append(QString::number(count) + QStringLiteral(" × ") + block.rmtype);
    }
    return rooms.join(QStringLiteral(", "));
}

// Returns a function that gets the member or company to which the reservation is sold. The summary has a line for each
// kind of rate, such as company rates, so the text is empty if the reservation has a rate of another kind than
// `rateFlag`.
auto createMemberOrCompanyGetter(QLatin1String rateFlag)
{
    return [rateFlag](const FMasterDto &stay) {
        const auto &rate = RateKind::forCategoryCode(stay.masterBase.ratecodeCategory);
        const auto flagLetter = rateFlag.front(); // the flag consists of this letter
        const bool isRateOfThisLine = rate.categoryFlag == flagLetter;
        if (!isRateOfThisLine)
            return QString();
        return rate.requiredPartner == RateKind::Member ? stay.masterBase.memberNo : stay.companyDes;
    };
}

} // namespace

StepSummaryPanel *createBlocksStepSummaryPanel(ShownStay &stay)
{
    return new StayFieldSummary(
        stay, {{"res_no_colon",
                [](const FMasterDto &stay) {
                    const auto &hotelNumber = stay.masterBase.rsvNo, &bookingCentreNumber = stay.masterBase.crsNo;
                    return bookingCentreNumber.isEmpty() ? hotelNumber : bookingCentreNumber;
                }},
               {"front_query_group",
                [isOverview = stay.isReadOnlyOverview](const FMasterDto &stay) {
                    const auto group = stay.masterBase.grpAccnt;
                    return isOverview && group.orZero() > 0 ? group.toString() : QString();
                }},
               {"arriving_colon", [](const FMasterDto &stay) { return formatDateTime(stay.masterBase.arr); }},
               {"leaving_colon", [](const FMasterDto &stay) { return formatDateTime(stay.masterBase.dep); }},
               {"inlive_days_colon",
                [](const FMasterDto &stay) {
                    return QString::number(StayPeriod{stay.masterBase.arr, stay.masterBase.dep}.nights());
                }},
               {"resrv_rooms_colon", roomCountAndTypeOfBlocksText},
               {"form_group_colon", createMemberOrCompanyGetter(RateFlag::GROUP)},
               {"cmp_colon", createMemberOrCompanyGetter(RateFlag::COMPANY)},
               {"agent_colon", createMemberOrCompanyGetter(RateFlag::BOOKING_CENTRE)}, // "Res. center:"
               {"vip_no_colon", createMemberOrCompanyGetter(RateFlag::MEMBER)}});
}

StepSummaryPanel *createBookerStepSummaryPanel(ShownStay &stay)
{
    return new StayFieldSummary(
        stay,
        {{"res_p_colon", createStayFieldGetter(&MasterBase::rsvMan)},
         {"name_colon", createGuestFieldGetter(&MasterGuest::name)},
         {"cellphone_colon", createGuestFieldGetter(&MasterGuest::mobile)},
         {"resrv_hold_until_colon", [](const FMasterDto &stay) { return formatDateTime(stay.masterBase.cutoffDate); }},
         {"remark", createStayFieldGetter(&MasterBase::remark)}});
}

StepSummaryPanel *createSalesStepSummaryPanel(ShownStay &stay)
{
    return new StayFieldSummary(
        stay,
        {{"market_colon",
          [](const FMasterDto &stay) { return descriptionOrCode(stay.masterBase.market, stay.marketDes); }},
         {"source_colon", [](const FMasterDto &stay) { return descriptionOrCode(stay.masterBase.src, stay.srcDes); }},
         {"ditch_colon", // "Channel:"
          [](const FMasterDto &stay) { return descriptionOrCode(stay.masterBase.channel, stay.channelDes); }},
         {"res_type_colon", [](const FMasterDto &stay) { return stay.rsvTypeDes; }},
         {"salesman_colon", [](const FMasterDto &stay) { return stay.salemanDes; }},
         {"commission_code_colon",
          [](const FMasterDto &stay) { return descriptionOrCode(stay.masterBase.cmscode, stay.cmsCodeDes); }}});
}
