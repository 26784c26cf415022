#include "screens/rooms/housekeeping/self_client.h"

#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/housekeeping/self_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "screens/stay/folio/deposit_transfer.h"
#include "screens/stay/saving/check_ins.h"
#include "ui/dates/date_field.h"
#include "ui/fields/check_box.h"
#include "ui/lists/list_search_bar.h"
#include "ui/theme/icon.h"
#include "ui/theme/theme.h"

using namespace SelfServiceFacadeService;

namespace {

constexpr int defaultPollingSeconds = 15;
constexpr std::chrono::milliseconds blinkInterval{800};
constexpr QLatin1String pendingRequest("I"), completedRequest("O");               // values of `sta`
constexpr QLatin1String checkInRequest("CHECK_IN"), checkOutRequest("CHECK_OUT"); // values of `type`

QString fieldText(const QVariant &row, const char *field) { return valueToText(value(row, field)); }
bool isGuestRequestPending(const QVariant &row) { return fieldText(row, "sta") == pendingRequest; }

// Numbers the rows of a page. Each page begins with 1.
Container numberRowsOfPage(Container page)
{
    for (int i = 0; i < page.results.size(); ++i) {
        auto row = toMap(page.results[i]);
        row["rowNo"] = i + 1;
        page.results[i] = row;
    }
    return page;
}

// Fetches a day's requests, which guests have sent from a kiosk or their phone. The check box "pending" only has an
// effect on the list of the current day.
void fetchGuestRequests(const ListQuery &query, const ListCallback &answer)
{
    const auto today = DateUtils::bizDate.value();
    const auto day = query.fields.value("day", today).toDateTime();
    const bool showsOnlyPending = DateUtils::dateEquals(day, today) && query.fields.contains("pending");
    const auto allStates = QStringLiteral("");
    const auto alwaysEmpty = QStringLiteral(""); // the server requires it twice, but its meaning isn't known
    const auto requestedState = showsOnlyPending ? QString(pendingRequest) : allStates;
    const int firstRow = query.pageSize * (query.page - 1);
    const Callback<Container> showPage = answer;
    const auto showNumberedRows = [showPage](const Container &page) { showPage(numberRowsOfPage(page)); };
    // The new callback has the same owner as showPage.
    findSelfService(alwaysEmpty, alwaysEmpty, requestedState, DateUtils::shortDate(day), firstRow, query.pageSize,
                    {showPage, showNumberedRows});
}

QVariant requestTypeText(const QVariant &row)
{
    const auto type = fieldText(row, "type");
    if (type == checkInRequest)
        return Language::text("check_in");
    return type == checkOutRequest ? Language::text("out_house") : type;
}

// Returns an icon that blinks while the request is pending.
QIcon pendingRequestIcon(const QVariant &row)
{
    if (!isGuestRequestPending(row))
        return {};
    const auto blinkPhase = QTime::currentTime().msecsSinceStartOfDay() / blinkInterval.count();
    const bool isBright = blinkPhase % 2 == 1;
    return createColourSquareIcon(Theme::colour(isBright ? Theme::WarningPale : Theme::Warning));
}

// Here, `conditionOrFieldName` is a name that fetchGuestRequests() uses, and not an SQL condition.
QList<SearchFieldDefinition> createSearchFields()
{
    auto *pendingOnlyBox = new CheckBoxX("self_pending");
    return {{.caption = "date_colon",
             .field = new DateField,
             .conditionOrFieldName = "day",
             .initialValue = [] { return QVariant(DateUtils::bizDate.value()); },
             .searchesOnEdit = true},
            {.caption = nullptr,
             .field = pendingOnlyBox,
             .conditionOrFieldName = "pending",
             .initialValue = [] { return QVariant("T"); },
             .searchesOnEdit = true},
            // Only displayed in the same row as the search fields: switches the automatic refresh on and off.
            {nullptr, new CheckBoxX("queue_refresh")}};
}

bool isReservedGuestCheckIn(const QVariant &row)
{
    return fieldText(row, "type") == checkInRequest && fieldText(row, "masterSta") == StaySta::RESERVED;
}

QString missingRoomError(const QVariant &row)
{
    const auto rmno = fieldText(row, "rmno");
    // A number with "#" doesn't belong to a real room.
    const bool isRoomAssigned = !rmno.isEmpty() && !rmno.contains(u'#');
    return isRoomAssigned ? "" : "choised_data_no_rouhouse_need_inlive_note";
}

// Transfers the reservation's deposit to the guest, like a check-in at the front desk.
void checkInGuestAndTransferDeposit(const QVariant &row, const CompletionHandler &done)
{
    const auto transferDeposit = [](const std::optional<FMasterDto> &reservation) {
        const auto *question = "wjb_or_book_master_valid_account"; // whether to transfer the deposit to the guest
        if (reservation)
            transferDepositAfterCheckIn(*reservation, question);
    };
    const CheckIns::SeenStay stay{fieldText(row, "masterId"), fieldText(row, "rmno"), fieldText(row, "name")};
    CheckIns::checkInReservedStays(value(row, "resrvId").toDouble(), {stay}, done.withReplyHandler(transferDeposit),
                                   done.failureCallback());
}

QString notPendingError(const QVariant &row)
{
    if (!row.isValid())
        return "self_none_chosen";
    return isGuestRequestPending(row) ? "" : "self_not_pending";
}

QList<Action<QVariant>> createGuestRequestActions()
{
    return {{.caption = "inlive_model",
             .icon = "walkIn",
             .isEnabled = isReservedGuestCheckIn,
             .permission = "recept!fit!ci",
             .refusalReason = missingRoomError,
             .question = "yes_need_choise_note_inlive",
             .execute = checkInGuestAndTransferDeposit},
            {.caption = "self_account",
             .icon = "bill",
             .refusalReason = [](const QVariant &row) { return row.isValid() ? "" : "choise_a_note_acc_deal"; },
             .execute =
                 [](const QVariant &row) {
                     const auto folioStep = StaticConst::MASTER_STEP6;
                     openStay(value(row, "masterId").toDouble(), StayScreenChoice::Automatic, folioStep);
                 }},
            {.caption = "self_reservation",
             .icon = "reservation",
             .isEnabled = [](const QVariant &row) { return row.isValid(); },
             .execute = [](const QVariant &row) { openStay(value(row, "resrvId").toDouble()); }},
            {.caption = "self_done",
             .icon = "done",
             .refusalReason = notPendingError,
             .question = "self_done_question",
             .execute =
                 [](const QVariant &row, const CompletionHandler &done) {
                     updateSelfServiceStaById(fieldText(row, "id"), fieldText(row, "masterId"), completedRequest, done);
                 }},
            createReturnToHomeScreenAction()};
}

} // namespace

SelfClient::SelfClient()
    : ListScreen({.source = fetchGuestRequests,
                  .columns = {{"rowNo", "serial_number", 40},
                              {.title = "status",
                               .width = 90,
                               .text = [](const QVariant &row) -> QVariant {
                                   return Language::text(isGuestRequestPending(row) ? "self_waits" : "complete");
                               },
                               .icon = pendingRequestIcon},
                              {.title = "self_asked", .width = 90, .text = requestTypeText},
                              {"name", "guest_name", 130},
                              {"rmno", "room_no", 70},
                              {"rmtype", "room_type", 80},
                              {"arr", "arriving", 100, GridColumn::Text, DateUtils::dayAndTimeMask},
                              {"dep", "leaving", 100, GridColumn::Text, DateUtils::dayAndTimeMask},
                              createAmountColumn("realRate", "real_price", 80),
                              {"modifyUser", "self_by", 80},
                              {"modifyDatetime", "datetime", 100, GridColumn::Text, DateUtils::dayAndTimeMask}},
                  .rowNameFields = "rmno name",
                  .search = createSearchFields(),
                  .pageSize = 200},
                 createGuestRequestActions(), "self_reservation") // the action for Enter and a double click
    // The check box for refreshing automatically has no name, because it isn't part of the search.
    , autoRefreshCheckBox(static_cast<QAbstractButton *>(list->searchBar->fields->control("")))
    , requestPollingTask(defaultPollingSeconds, [this] { reloadListOfToday(); })
{
    list->setFocusProxy(list->grid); // the screen opens with the focus in the list, not in the search fields
    connect(&blinkTimer, &QTimer::timeout, list->grid, [this] { list->grid->viewport()->update(); });
    autoRefreshCheckBox->setChecked(true);
    connect(autoRefreshCheckBox, &QAbstractButton::toggled, this, [this](bool on) {
        if (on)
            requestPollingTask.start();
        else
            requestPollingTask.stop();
    });
}

void SelfClient::reloadListOfToday()
{
    const auto today = DateUtils::bizDate.value();
    const auto shownDay = list->query().fields.value("day", today).toDateTime();
    if (!DateUtils::dateEquals(shownDay, today))
        return;
    const IgnoreFailuresScope backgroundCallScope;
    list->reload();
}

// Starts the timers that closed() stops.
void SelfClient::opened()
{
    const int interval = optionValue("house", "roomCheck_refresh").toInt(); // also used for the list of room checks
    requestPollingTask.setInterval(interval > 0 ? interval : defaultPollingSeconds);
    if (autoRefreshCheckBox->isChecked())
        requestPollingTask.start();
    blinkTimer.start(blinkInterval);
    ListScreen::opened();
}
