#include "screens/audit/audit_steps.h"

#include "app/commands.h"
#include "app/open_stay.h"
#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/audit_service.h"
#include "hotel/audit/business_day.h"
#include "hotel/folio/cashier_shift.h"
#include "hotel/price/rate_adjustment.h"
#include "hotel/rate/rate_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "ui/panels/the_alert.h"

using namespace FAuditFacadeService; // the server's requests for the night audit

namespace {

using Rows = QVariantList;

struct AuditStepDefinition
{
    const char *stepName; // as the server calls it
    ListView::Table table;
    QList<Action<Rows>> actions;
    const char *rowActivationAction; // caption of the action that Enter or a double click runs
};

// Returns the values of the fields (separated by spaces) for each row, such as "R12 Smith, R15 Jones". If there are
// many rows, returns only the first ones and the total number: "..., R15 Jones … (20)".
QString joinFieldValues(const Rows &rows, const char *fields)
{
    QStringList rowTexts;
    for (const auto &row : rows) {
        QStringList fieldTexts;
        for (const auto &field : QByteArray(fields).split(' '))
            fieldTexts << value(row, field).toString();
        rowTexts << fieldTexts.join(u' ');
    }
    constexpr int maxNamedRows = 5;
    if (rowTexts.size() <= maxNamedRows)
        return rowTexts.join(", ");
    return rowTexts.first(maxNamedRows).join(", ") + QStringLiteral(" … (%1)").arg(rowTexts.size());
}

QString textWithGuestNames(const char *textKey, const Rows &guests)
{
    return Language::text(textKey, joinFieldValues(guests, "rsvNo username"));
}

// Asks the user to confirm that the guests didn't come. If the hotel still holds a room for one of them, the default
// answer is No.
void confirmNoShows(const Rows &rows, const CompletionHandler &proceed)
{
    Money totalDeposits(0);
    Rows guestsWithHeldRoom;
    for (const auto &row : rows) {
        const auto balance = FrontDesk::balance(row);
        if (balance < Money(0)) // the guest has paid in advance
            totalDeposits -= balance;
        const bool isRoomStillHeld = value(row, "keepTime").toDateTime() > DateUtils::serverTime();
        if (isRoomStillHeld)
            guestsWithHeldRoom << row;
    }
    QStringList lines{textWithGuestNames("night_audit_no_show", rows)};
    if (!guestsWithHeldRoom.isEmpty())
        lines << textWithGuestNames("night_audit_no_show_held", guestsWithHeldRoom);
    if (totalDeposits != Money(0))
        lines << Language::text("night_audit_no_show_money" /* "Their deposits of {0} stay under "Unsettled"." */,
                                totalDeposits);
    const auto text = lines.join(u'\n');
    if (guestsWithHeldRoom.isEmpty())
        TheAlert::confirm(text, proceed);
    else
        TheAlert::confirmDefaultNo(text, proceed);
}

template <class FetchFunction>
ListView::Table guestTableDefinition(const FetchFunction &fetchGuests, const QList<GridColumn> &columns)
{
    return {.source = fetchGuests, .columns = columns, .loadsWhenOpened = true, .allowsMultiSelection = true};
}

constexpr auto openStayCaption = "front_query_open";

GridColumn dateTimeColumn(const char *field, const char *title)
{
    return {field, title, 96, GridColumn::Text, DateUtils::dayAndTimeMask};
}

const GridColumn balanceColumn{.title = "balance", .width = 80, .text = [](const QVariant &row) {
                                   return QVariant::fromValue(FrontDesk::balance(row));
                               }};

const QList<GridColumn> stayColumns{{"rmno", "rmno_gridColumn_vy_now_arrive", 60},
                                    {"username", "guest_name", 130},
                                    dateTimeColumn("arr", "arriving"),
                                    dateTimeColumn("dep", "leaving"),
                                    {"realRate", "price", 80},
                                    balanceColumn};

Action<Rows> createOpenStayAction()
{
    return {.caption = openStayCaption,
            .icon = "edit",
            .isEnabled = [](const Rows &rows) { return rows.size() == 1; },
            .execute = [](const Rows &rows) { openStay(value(rows[0], "id").toDouble()); }};
}

bool hasSelection(const Rows &rows) { return !rows.isEmpty(); }

bool canMarkAsNoShows(const Rows &rows)
{
    // Before noon of the business date, its guests can't be late yet. Usually, the audit runs later: after the next
    // midnight.
    const bool mayGuestsStillCome = BusinessDay::isNowBeforeNoonOf(DateUtils::bizDate);
    return hasSelection(rows) && !mayGuestsStillCome;
}

void markAsNoShows(const Rows &rows, const CompletionHandler &done)
{
    QVariantList ids;
    for (const auto &row : rows)
        ids << value(row, "id");
    noshowAndSettleNoArrCredit(ids, done); // also releases the amounts that are held on the guests' cards
}

// Closes the first shift, and then calls itself for the others. Stops at the first failure, and passes it to `done`.
void closeShifts(const Rows &rows, const CompletionHandler &done)
{
    if (rows.isEmpty())
        return done();
    const auto &shift = rows.first();
    const auto shiftNumber = value(shift, "cashier").toString();
    const auto closeOtherShifts = [otherShifts = rows.mid(1), done] { closeShifts(otherShifts, done); };
    AccountCashierLogFacadeService::updateCloseCahsier(
        value(shift, "userCode").toString(), UserManager::getWorkStationCode(), shiftNumber, DateUtils::bizDate,
        {UserManager::sessionContext(), closeOtherShifts}, done);
}

QList<AuditStepDefinition> auditStepDefinitions()
{
    return {
        // Guests who should have arrived.
        {.stepName = "arrivals",
         .table = guestTableDefinition(
             findNightAuditMasterNoArrAudit,
             {{"rsvNo", "res_no_vy_now_arrive", 80},
              {"username", "guest_name", 130},
              {.field = "rmtype", .title = "room_type", .width = 100, .text = FrontDesk::roomTypeText},
              {"rmno", "rmno_gridColumn_vy_now_arrive", 60},
              dateTimeColumn("arr", "arriving"),
              dateTimeColumn("keepTime", "remain_datetime" /* "Hold until" */),
              {"mobile", "phone_no", 110},
              balanceColumn}),
         .actions = {createOpenStayAction(),
                     {.caption = "resrv_sta_no_show",
                      .icon = "remove",
                      .isEnabled = canMarkAsNoShows,
                      .prepare = confirmNoShows,
                      .execute = markAsNoShows}},
         .rowActivationAction = openStayCaption},
        // Guests who should have left.
        {.stepName = "departures",
         .table = guestTableDefinition(findMasterNoLeave, stayColumns),
         .actions = {createOpenStayAction()},
         .rowActivationAction = openStayCaption},
        // Stays whose data is incomplete, for example without a price.
        {.stepName = "prices",
         .table = guestTableDefinition(findMasterInfoMissing, stayColumns),
         .actions = {createOpenStayAction()},
         .rowActivationAction = openStayCaption},
        // Cashiers whose shift is still open, with the money that they have taken.
        {.stepName = "shifts",
         .table = {.source = "list_open_cashier_f", // a list of the server
                   .columns = {{"userCode", "code", 80},
                               {"name|nameEn", "name", 130},
                               createAmountColumn("cash", "account_view_cash", 90),
                               createAmountColumn("card", "credit_card", 90),
                               createAmountColumn("other", "other_lable", 90)},
                   .identity = "userCode",
                   .loadsWhenOpened = true,
                   .allowsMultiSelection = true},
         .actions = {{.caption = "books_close",
                      .icon = "lock",
                      .isEnabled = hasSelection,
                      .question =
                          [](const Rows &rows) {
                              return Language::text("night_audit_close_books", joinFieldValues(rows, "userCode"));
                          },
                      .execute = closeShifts}},
         .rowActivationAction = "books_close"},
        // Price changes that nobody has approved yet.
        {.stepName = "adjustments",
         .table = {.source =
                       [](const ListCallback &answer) {
                           constexpr auto notYetAudited = "F";
                           RatecodeFacadeService::listRatecodeAdjustUnAudit(UserManager::getHotelGroupId(),
                                                                            notYetAudited, answer);
                       },
                   .columns = {{"name", "rates_name", 130},
                               {"ratecodes", "rates_codes", 110},
                               {"rmtypes", "rates_room_types", 110},
                               {"beginDate", "begin_date", 90},
                               {"endDate", "end_date", 90}},
                   .loadsWhenOpened = true},
         // Opens the screen where the user approves the changes. It lists all of them, not only the selected one.
         .actions = {{.caption = "house_price_adjust_audit",
                      .icon = "rate",
                      .isEnabled = hasSelection,
                      .execute =
                          [] {
                              const auto tabToOpen = QStringLiteral("rates_audit");
                              openScreenIfPermitted(StaticConst::CLIENT_ROOM_PRICE, tabToOpen);
                          }}},
         .rowActivationAction = "house_price_adjust_audit"},
    };
}

} // namespace

QWidget *createAuditStepPage(const QString &stepName, const Callback<> &changed)
{
    for (const auto &step : auditStepDefinitions()) {
        if (stepName != QLatin1String(step.stepName))
            continue;
        auto *page = new OCContainer;
        auto *caseList = new ListView(step.table);
        auto *actions = new SelectedRowActions<Rows>(caseList, step.actions, step.rowActivationAction);
        QObject::connect(actions, &ActionList::actionFinished, page, [changed] { changed(); });
        Column{noMargin, {caseList, 1}, new ActionBar(actions)}.attachTo(page);
        page->setFocusProxy(caseList->grid); // gets the focus when the user opens this step
        return page;
    }
    return nullptr;
}
