#include "screens/prices/days/adjust_audit.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "hotel/rate/rate_service.h"
#include "hotel/staff/session.h"
#include "screens/prices/days/sync_light.h"
#include "ui/dates/date_pads.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/panels/the_alert.h"

namespace {

using Adjustment = CodeRatecodeDetailAdjust;

constexpr QLatin1String anyState{""};
// In the order of the buttons "All", "Not approved", "Approved" and "Rejected".
constexpr QLatin1String adjustmentApprovalStates[] = {anyState, Adjustment::Undecided, Adjustment::Approved,
                                                      Adjustment::Refused};

QList<GridColumn> createAdjustmentColumns()
{
    QList<GridColumn> columns{
        {"name", "rates_name", 120},
        {.field = "isAudit", // undecided, approved or refused
         .title = "status",
         .width = 110,
         .text = [](const QVariant &row) { return toRecord<Adjustment>(row).approvalText(); }},
        {"ratecodes", "rates_codes", 100},
        {"rmtypes", "rates_room_types", 100},
        {"beginDate", "begin_date", 104},
        {"endDate", "end_date", 104},
    };
    for (int weekday = 0; weekday < 7; ++weekday)
        columns += {.field = 'w' + QByteArray::number(weekday),
                    .title = weekdayHeaders()[weekday],
                    .width = 62,
                    .text = [weekday](const QVariant &row) {
                        return toRecord<Adjustment>(row).weekdayAdjustmentText(weekday);
                    }};
    columns += {"hotelDescript", "rates_hotel", 140};
    columns += {"createUser", "create_user", 80};
    columns += {"createDatetime", "rates_created", 140, GridColumn::Text, DateUtils::timeformat};
    return columns;
}

} // namespace

ListRatecodeAdjustAudit::ListRatecodeAdjustAudit()
    : statusRadioBtnGroup(new SingleChoiceButtonBar({"all", "ar_weishenhe", "pass", "refuse"}, 110))
    // The list of adjustments.
    , dg(new ListView({.source = [this](const ListCallback &show) { fetchAdjustments(show); },
                       .columns = createAdjustmentColumns()}))
{
    auto *actions = new SelectedRowActions(dg, {createDecisionAction("rates_pass", Adjustment::Approved),
                                                createDecisionAction("rates_refuse", Adjustment::Refused)});
    // Translates the names of weekdays in the titles.
    callNowAndOnLanguageChange(this, [this] { dg->grid->setColumns(createAdjustmentColumns()); });
    auto *progressOfPriceSync = new SyncLightContent("house_price", SyncLightContent::Prices);
    Column{noMargin,
           Row{noMargin, statusRadioBtnGroup, stretch, progressOfPriceSync},
           {dg, 1},
           Row{noMargin, stretch, new ActionBar(actions),
               createPushButton("cancelLabel", this, [this] { Q_EMIT leaveRequested(); })}}
        .attachTo(this);
    connect(statusRadioBtnGroup, &SingleChoiceButtonBar::changedByUser, dg, &ListView::reload);
}

Action<QVariant> ListRatecodeAdjustAudit::createDecisionAction(const char *caption, QLatin1String newState)
{
    // Without a selected row, the action is enabled, too, and tells the user to select one.
    const auto canDecide = [](const QVariant &row) {
        return !row.isValid() || toRecord<Adjustment>(row).isUndecided();
    };
    return {
        .caption = caption,
        .isEnabled = canDecide,
        .refusalReason = [](const QVariant &row) { return row.isValid() ? "" : "choise_need_do_note"; },
        .execute = [this, newState](const QVariant &row,
                                    const CompletionHandler &done) { approveOrRejectAdjustment(row, newState, done); }};
}

void ListRatecodeAdjustAudit::opened() { dg->reload(); }

void ListRatecodeAdjustAudit::fetchAdjustments(const ListCallback &show)
{
    const auto selectedState = adjustmentApprovalStates[statusRadioBtnGroup->selectedIndex()];
    // Despite its name, this method returns the adjustments in any state.
    RatecodeFacadeService::listRatecodeAdjustUnAudit(UserManager::getHotelGroupId(), selectedState, show);
}

void ListRatecodeAdjustAudit::approveOrRejectAdjustment(const QVariant &row, const QString &state,
                                                        const CompletionHandler &done)
{
    // The record that the server expects, without the name of the hotel, which only the row contains.
    const auto adjustment = CodeRatecodeDetailAdjustDto::getCodeRatecodeDetailAdjust(row);
    const auto saveIfAllowed = [=, this](bool isAllowed) {
        if (!isAllowed) { // nothing has changed; `done` would reload the list for nothing
            TheAlert::show(Language::text("sorry_adjust_group_audit_beyond"));
            return;
        }
        auto decidedAdjustment = adjustment;
        decidedAdjustment.isAudit = state;
        saveApprovalDecision(decidedAdjustment, done);
    };
    const auto &askWhetherThisHotelMayDecide = RatecodeFacadeService::checkRuleHotel;
    askWhetherThisHotelMayDecide(adjustment, {contextWhileOpen(), saveIfAllowed});
}

void ListRatecodeAdjustAudit::saveApprovalDecision(const CodeRatecodeDetailAdjust &adjustment,
                                                   const CompletionHandler &done)
{
    const HotelIds hotelOfAdjustment(UserManager::getHotelGroupId(), adjustment.hotelId);
    const auto saveWithPeriods = [=, this](const QList<CodeRatecodeDetailAdjustSub> &periods) {
        // Together with the record's id, the time of its last change identifies this decision if it is sent again.
        const auto &startedAt = adjustment.modifyDatetime;
        // After pricesSaved(), the price screen shows its calendar. So `done` needn't reload this list.
        saveRateAdjustment(adjustment, periods, startedAt, {this, &ListRatecodeAdjustAudit::pricesSaved},
                           done.failureCallback());
    };
    const auto listPeriodsOfAdjustment =
        RatecodeFacadeService::listCodeRatecodeDetailAdjustSub.forHotel(hotelOfAdjustment);
    listPeriodsOfAdjustment(adjustment.id, {contextWhileOpen(), saveWithPeriods});
}
