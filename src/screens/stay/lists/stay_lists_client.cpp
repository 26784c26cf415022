#include "screens/stay/lists/stay_lists_client.h"

#include "app/open_stay.h"
#include "app/records/action_views.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/reservation/grouped_reservations.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_service.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/stay/actions/batch_change.h"
#include "screens/stay/folio/deposit_transfer.h"
#include "screens/stay/lists/arrange_rooms.h"
#include "screens/stay/lists/include_yesterday_arrivals_toggle.h"
#include "screens/stay/saving/check_ins.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/lists/list_view.h"
#include "ui/lists/tabs.h"

#include <QComboBox>
#include <QLineEdit>

using namespace StayLists;

namespace {

constexpr int pageSize = 16, allRowsOnOnePage = 0;

struct SelectedStaysAndList
{
    List list;
    QVariantList rows;

    // Returns the status if exactly one row is selected.
    QString status() const { return rows.size() == 1 ? value(rows[0], "sta").toString() : QString(); }
};

// Uses a Num, because QVariant would convert the id 100000 to "1e+05".
QString stayIdText(const QVariant &row) { return Num(value(row, "accnt").toDouble()).toString(); }

QStringList roomAndGuestLabels(const QVariantList &rows)
{
    QStringList names;
    for (const auto &row : rows)
        names << (value(row, "rmno").toString() + u' ' + value(row, "username").toString()).trimmed();
    return names;
}

QString sexText(const QVariant &row)
{
    const auto code = value(row, "sex").toString();
    if (code == StaticConst::SEX_MALE)
        return Language::text("man");
    return code == StaticConst::SEX_FEMALE ? Language::text("woman") : QString();
}

QString vipLevelText(const QVariant &row)
{
    const auto level = value(row, "vip").toString();
    return level == u"0" ? QString() : level;
}

int linkedRoomCount(const QVariant &row)
{
    const int count = value(row, "linkCount").toInt();
    const bool hasOtherRooms = count > 1; // the room itself counts, too
    return hasOtherRooms ? count : 0;
}

int assignedRoomCount(const QVariant &row)
{
    // Rooms with and without a number are in different rows, so a row's rooms are all assigned or all unassigned.
    const bool areRoomsAssigned = !value(row, "rmno").toString().isEmpty();
    return areRoomsAssigned ? value(row, "rmnum").toInt() : 0;
}

// Returns the arrival and, for a reservation, the time until which the room is held, for example "12-24 14:00/18:00".
// If the arrival is in another year, returns the year instead of the second time.
QString arrivalAndHoldTimeText(const QVariant &row)
{
    const auto arrival = DateUtils::toDateTime(value(row, "arr"));
    if (!DateUtils::canOmitYear(arrival))
        return DateUtils::format(arrival, DateUtils::dateAndTimeMask);
    const auto arrivalText = DateUtils::format(arrival, DateUtils::dayAndTimeMask);
    const bool isReserved = value(row, "sta").toString() == StaySta::RESERVED;
    const auto heldUntil = isReserved ? DateUtils::format(value(row, "keepTime"), DateUtils::timeMask) : "";
    return heldUntil.isEmpty() ? arrivalText : arrivalText + u'/' + heldUntil;
}

constexpr auto balanceSqlExpression = "a.charge-a.pay"; // the expression by which the server sorts

// Returns the columns that the lists can have. A column has a title for each list. For example, the text
// `sex_gridColumn_vy_now_inlive` is the title of the column `sex_gridColumn` in the list `now_inlive`.
const QHash<QByteArray, GridColumn> &columnsByTitleKeyPrefix()
{
    using namespace FrontDesk;
    static const QHash<QByteArray, GridColumn> columnTable{
        {"res_no", {.field = "rsvNo", .width = 72}},
        {"sta_gridColumn", {.field = "sta", .width = 84, .text = stayStatusText}},
        {"status", {.field = "sta", .width = 84, .text = stayStatusText}},
        {"clazz", {.field = "rsvClass", .width = 92, .text = stayTypeText}}, // "Type"
        {"rsv_type2_gridColumn", {.field = "rsvClass", .width = 92, .text = stayTypeText}},
        {"name_gridColumn", {.field = "username", .width = 110}},
        {"rmtype_gridColumn", {.field = "rmtype", .width = 118, .text = roomTypeText}},
        {"rmno_gridColumn", {.field = "rmno", .width = 60}},
        {"roomNum_gridColumn", {.field = "rmnum", .width = 62}},
        {"res_num", {.field = "rmnum", .width = 48}},
        {"rowhouse_num", {.field = "rmno", .width = 48, .text = assignedRoomCount}},
        {"house_price", {.field = "realRate", .width = 52}},
        {"res_person", {.field = "rsvMan", .width = 58}}, // "Booker"
        {"contact_way_cmp", {.field = "mobile", .width = 118, .text = phoneAndCompanyText}},
        {"balance_gridColumn",
         {.field = balanceSqlExpression,
          .width = 80,
          .text = [](const QVariant &row) { return QVariant::fromValue(balance(row)); }}},
        {"arr_time_gridColumn", {.field = "arr", .width = 136, .text = arrivalAndHoldTimeText}},
        {"dep_time_gridColumn", {.field = "dep", .width = 95, .format = DateUtils::dayAndTimeMask}},
        {"arr_gridColumn", {.field = "arr", .width = 95, .format = DateUtils::dayAndTimeMask}},
        {"dep_gridColumn", {.field = "dep", .width = 95, .format = DateUtils::dayAndTimeMask}},
        {"sex_gridColumn", {.field = "sex", .width = 66, .text = sexText}},
        {"join_house", {.field = "linkCount", .width = 66, .text = linkedRoomCount}},
        {"link", {.field = "linkCount", .width = 66, .text = linkedRoomCount}},
        {"vip", {.field = "vip", .width = 45, .text = vipLevelText}},
        {"remark_gridColumn", {.field = "remark", .width = 140}},
        {"room_situation", {.field = "info", .width = 130}}, // rooms reserved, in house and departed: "2:1:0"
    };
    return columnTable;
}

// The least important columns come last, where a narrow window cuts them off.
constexpr auto checkedInStayColumnTitleKeys =
    "sta_gridColumn_vy_all_checkin clazz_vy_all_checkin rmtype_gridColumn_vy_all_checkin "
    "rmno_gridColumn_vy_all_checkin house_price_vy_all_checkin name_gridColumn_vy_all_checkin "
    "balance_gridColumn_vy_all_checkin contact_way_cmp_vy_all_checkin arr_gridColumn_vy_all_checkin "
    "dep_gridColumn_vy_all_checkin join_house_vy_all_checkin vip_vy_all_checkin sex_gridColumn_vy_all_checkin";

constexpr const char *summariesContainRowCount = nullptr;
constexpr bool showsOnePageAtATime = true;

// In the order of StayLists::List.
const struct
{
    const char *tabCaptionKey;
    const char *columnTitleKeys;
    const char *rowCountTextKey; // the text that tells the number of rows
    bool isPaged = false;
} stayListDefinitions[listCount] = {
    {"now_arrive", // ArrivesToday
     "res_no_vy_now_arrive sta_gridColumn_vy_now_arrive rsv_type2_gridColumn_vy_now_arrive "
     "name_gridColumn_vy_now_arrive rmtype_gridColumn_vy_now_arrive rmno_gridColumn_vy_now_arrive "
     "roomNum_gridColumn_vy_now_arrive house_price_vy_now_arrive res_person_vy_now_arrive "
     "contact_way_cmp_vy_now_arrive balance_gridColumn_vy_now_arrive arr_time_gridColumn_vy_now_arrive",
     "reservations_counted"},
    {"tom_arrive", // ArrivesTomorrow
     "res_no_vy_tom_arrive sta_gridColumn_vy_tom_arrive rsv_type2_gridColumn_vy_tom_arrive "
     "name_gridColumn_vy_tom_arrive rmtype_gridColumn_vy_tom_arrive rmno_gridColumn_vy_tom_arrive "
     "roomNum_gridColumn_vy_tom_arrive house_price_vy_tom_arrive res_person_vy_tom_arrive "
     "contact_way_cmp_vy_tom_arrive balance_gridColumn_vy_tom_arrive arr_time_gridColumn_vy_tom_arrive",
     "reservations_counted"},
    {"today_leave", // LeavesToday
     "sta_gridColumn_vy_today_leave rsv_type2_gridColumn_vy_today_leave rmtype_gridColumn_vy_today_leave "
     "rmno_gridColumn_vy_today_leave house_price_vy_today_leave name_gridColumn_vy_today_leave "
     "sex_gridColumn_vy_today_leave join_house_vy_today_leave vip_vy_today_leave balance_gridColumn_vy_today_leave "
     "contact_way_cmp_vy_today_leave arr_gridColumn_vy_today_leave dep_gridColumn_vy_today_leave",
     "stays_counted"},
    {"now_inlive", // InHouse
     "clazz_vy_now_inlive rmtype_gridColumn_vy_now_inlive rmno_gridColumn_vy_now_inlive house_price_vy_now_inlive "
     "name_gridColumn_vy_now_inlive sex_gridColumn_vy_now_inlive link_vy_now_inlive vip_vy_now_inlive "
     "balance_gridColumn_vy_now_inlive contact_way_cmp_vy_now_inlive arr_gridColumn_vy_now_inlive "
     "dep_gridColumn_vy_now_inlive remark_gridColumn_vy_now_inlive",
     summariesContainRowCount},
    {"now_sta_in_S", // DepartedWithOpenAccount
     checkedInStayColumnTitleKeys, "stays_counted", showsOnePageAtATime},
    {"now_team", // Groups
     "res_no_vy_now_team status_vy_now_team name_gridColumn_vy_now_team arr_gridColumn_vy_now_team "
     "dep_gridColumn_vy_now_team balance_gridColumn_vy_now_team roomNum_gridColumn_vy_now_team "
     "room_situation_vy_now_team remark_gridColumn_vy_now_team",
     summariesContainRowCount},
    {"all_prebook", // Reservations
     "res_no_vy_all_prebook sta_gridColumn_vy_all_prebook clazz_vy_all_prebook name_gridColumn_vy_all_prebook "
     "rmtype_gridColumn_vy_all_prebook res_num_vy_all_prebook rowhouse_num_vy_all_prebook house_price_vy_all_prebook "
     "res_person_vy_all_prebook contact_way_cmp_vy_all_prebook balance_gridColumn_vy_all_prebook "
     "arr_time_gridColumn_vy_all_prebook",
     "reservations_counted", showsOnePageAtATime},
    {"all_checkin", // InHouseAndDeparted
     checkedInStayColumnTitleKeys, "stays_counted", showsOnePageAtATime},
    {"history_note", // History
     "res_no_vy_history_note sta_gridColumn_vy_history_note clazz_vy_history_note name_gridColumn_vy_history_note "
     "rmtype_gridColumn_vy_history_note house_price_vy_history_note res_person_vy_history_note "
     "contact_way_cmp_vy_history_note arr_time_gridColumn_vy_history_note dep_time_gridColumn_vy_history_note "
     "res_num_vy_history_note rowhouse_num_vy_history_note",
     "stays_counted", showsOnePageAtATime},
};

QList<GridColumn> createStayListColumns(List list)
{
    QList<GridColumn> columnsOfList;
    for (const auto &titleKey : QByteArray(stayListDefinitions[list].columnTitleKeys).split(' ')) {
        const auto name = titleKey.first(titleKey.indexOf("_vy_"));
        auto column = columnsByTitleKeyPrefix()[name];
        column.title = titleKey;
        // The rows of the groups already contain the balance and the dates as texts.
        if (list == Groups && name == "balance_gridColumn")
            column = {.field = "balance", .title = column.title, .width = column.width};
        if (list == Groups && name == "res_no")
            column.width = 120;
        if (list == Groups && (name == "arr_gridColumn" || name == "dep_gridColumn"))
            column.format.clear();
        const bool containsFormerYears = list == InHouseAndDeparted || list == History;
        if (containsFormerYears && (column.field == "arr" || column.field == "dep"))
            column = {.field = column.field, .title = column.title, .width = 130, .format = DateUtils::dateAndTimeMask};
        columnsOfList << column;
    }
    return columnsOfList;
}

double sumOfField(const QVariantList &rows, const char *field)
{
    double total = 0;
    for (const auto &row : rows)
        total += value(row, field).toDouble();
    return total;
}

int countRows(const QVariantList &rows) { return int(rows.size()); }

int countGuestsOfStays(const QVariantList &stays) { return int(sumOfField(stays, "adult")); }

QVariant totalRoomPriceOfStays(const QVariantList &stays)
{
    return QVariant::fromValue(Money(sumOfField(stays, "realRate")));
}

QVariant totalBalanceOfGroups(const QVariantList &groups)
{
    return QVariant::fromValue(Money(sumOfField(groups, "balance")));
}

// Counts the groups' rooms that have one of the statuses in `states`, such as "OS". If `states` is empty, counts all.
// If it is "I", in house, rows without a room number don't count.
int countRoomsOfGroups(const QVariantList &groups, const QString &states = {})
{
    double count = 0;
    for (const auto &group : groups) {
        auto rooms = value(group, "children").toList();
        rooms.removeIf([&](const QVariant &room) {
            const bool hasStatus = states.isEmpty() || states.contains(value(room, "sta").toString());
            const bool countsOccupiedRooms = states == StaySta::IN_HOUSE;
            const bool isGuestWithoutRoom = countsOccupiedRooms && value(room, "rmno").toString().isEmpty();
            return !hasStatus || isGuestWithoutRoom;
        });
        count += sumOfField(rooms, "rmnum");
    }
    return int(count);
}

using SummaryFunction = std::function<QVariant(const QVariantList &rows)>;

// `captions` is the key of a text that contains a list with the caption of each summary.
QList<ListSummaryDefinition> createSummaries(const char *captions, const QList<SummaryFunction> &functions)
{
    const auto captionTexts = Language::itemsOfListText(captions);
    QList<ListSummaryDefinition> summaries;
    for (int i = 0; i < functions.size(); ++i)
        summaries.append({captionTexts.value(i).toString(), functions[i]});
    return summaries;
}

QList<ListSummaryDefinition> createStayListSummaries(List list)
{
    const auto totalBalanceOfList = [list](const QVariantList &rows) {
        return QVariant::fromValue(StayLists::totalBalance(list, rows));
    };
    switch (list) {
    case History:
        return {};
    case InHouse:
        return createSummaries("housenum_personnum_leavemoney_totalhousefee_arr",
                               {countRows, countGuestsOfStays, totalBalanceOfList, totalRoomPriceOfStays});
    case Groups:
        return createSummaries(
            "notenum_leavemoney_housenum_resnum_inlivenum_jgnum_arr",
            {countRows, totalBalanceOfGroups, [](const QVariantList &groups) { return countRoomsOfGroups(groups); },
             [](const QVariantList &groups) { return countRoomsOfGroups(groups, StaySta::RESERVED); },
             [](const QVariantList &groups) { return countRoomsOfGroups(groups, StaySta::IN_HOUSE); },
             [](const QVariantList &groups) {
                 const QString departed = "OS"; // checked out, or left with an open account
                 return countRoomsOfGroups(groups, departed);
             }});
    default:
        return {{"balance", totalBalanceOfList}};
    }
}

QString checkInRefusalReason(const SelectedStaysAndList &selection)
{
    if (selection.rows.isEmpty())
        return "choise_need_inlive_guest_info";
    if (std::ranges::any_of(selection.rows, canCheckInStay))
        return "";
    if (std::ranges::any_of(selection.rows, isReservationWithAssignedRooms))
        return "open_group_to_check_in"; // "… open the group or reservation and choose its rooms."
    if (std::ranges::any_of(selection.rows, canAssignRoomsToStay))
        return "choised_data_no_rouhouse_need_inlive_note"; // "… can be checked in yet. Assign a room first."
    return "choised_note_no_res_inlive";                    // "None … can be checked in."
}

QString checkInQuestion(const SelectedStaysAndList &selection)
{
    const auto readyStays = filterRows(selection.rows, canCheckInStay),
               otherStays = filterRows(selection.rows, std::not_fn(canCheckInStay));
    const auto question = TheAlert::formatQuestionWithNames(Language::text("yes_need_choise_note_inlive"),
                                                            roomAndGuestLabels(readyStays));
    if (!otherStays.isEmpty())
        return question + QStringLiteral("\n\n") +
               TheAlert::formatQuestionWithNames(Language::text("check_in_not_ready"), roomAndGuestLabels(otherStays));
    // If a guest is expected on a later day, the check-in itself asks about that. One question is enough.
    const auto earlyQuestion = FrontDesk::checkInBeforeArrivalDateQuestion(
        FrontDesk::latestArrivalInRows(readyStays).date(), FrontDesk::CalendarAndBusinessDate::current());
    return earlyQuestion.isEmpty() ? question : QString();
}

void checkInSelectedStays(const SelectedStaysAndList &selection, const CompletionHandler &done)
{
    QList<CheckIns::SeenStay> stays;
    for (const auto &row : filterRows(selection.rows, canCheckInStay))
        stays << CheckIns::SeenStay{stayIdText(row), value(row, "rmno").toString(), value(row, "username").toString()};
    // Several stays can belong to different reservations.
    const auto reservation = selection.rows.size() == 1 ? value(selection.rows[0], "rsvId").value<Num>() : Num();
    const auto finish = [done](const std::optional<FMasterDto> &reservationWithDeposit) {
        done();
        constexpr auto transferQuestion = "wjb_or_book_master_valid_account";
        if (reservationWithDeposit)
            transferDepositAfterCheckIn(*reservationWithDeposit, transferQuestion);
    };
    CheckIns::checkInReservedStays(reservation, stays, {UserManager::sessionContext(), finish}, done.failureCallback());
}

void printRegistrationFormOfFirstRow(const SelectedStaysAndList &selection)
{
    const auto &row = selection.rows[0];
    FMasterDto guest;
    guest.masterBase.id = value(row, "accnt").toDouble();
    guest.masterBase.rmno = value(row, "rmno").toString();
    guest.masterGuest.name = value(row, "username").toString();
    const auto &loadedGuest = guest; // the same, because the user can't edit a stay in the list
    if (selection.list == History)
        printRegistrationForm(guest);
    else
        printCurrentRegistrationForm(guest, loadedGuest);
}

QString refusalUnlessSingleStay(const SelectedStaysAndList &selection)
{
    const QString selectOneStay("choise_a_note_acc_deal");
    return selection.rows.size() == 1 ? QString() : selectOneStay;
}

QList<Action<SelectedStaysAndList>>
stayListActions(const std::function<void(const QVariant &row, FolioRooms rooms)> &openFolio,
                const std::function<void()> &exportAll)
{
    return {
        {.caption = "resrv_arrange",
         .icon = "key",
         .shortcut = 'R',
         .isShown =
             [](const SelectedStaysAndList &selection) {
                 return selection.list == ArrivesToday || selection.list == ArrivesTomorrow;
             },
         .refusalReason = [](const SelectedStaysAndList &selection) -> QString {
             if (std::ranges::any_of(selection.rows, canAssignRoomsToStay))
                 return "";
             if (selection.rows.isEmpty())
                 return "choise_need_rowhouse_note";     // "Select the reservation to assign a room to."
             return "choised_note_no_need_rowhouse_res"; // "None of the selected reservations needs a room."
         },
         .execute = [](const SelectedStaysAndList &selection,
                       const CompletionHandler &done) { ArrangeRooms::openForReservations(selection.rows, done); }},
        {.caption = "check_in",
         .icon = "walkIn",
         .shortcut = 'I',
         .isShown =
             [](const SelectedStaysAndList &selection) {
                 return selection.list != History && selection.list != DepartedWithOpenAccount;
             },
         .isEnabled =
             [](const SelectedStaysAndList &selection) {
                 const bool areAllGuestsInHouse = selection.list == LeavesToday || selection.list == InHouse;
                 return !areAllGuestsInHouse;
             },
         .permission = "recept!fit!ci",
         .refusalReason = checkInRefusalReason,
         .question = checkInQuestion,
         .execute = checkInSelectedStays},
        {.caption = "account", // "Folio"
         .icon = "bill",
         .shortcut = 'A',
         .refusalReason = refusalUnlessSingleStay,
         .execute =
             [openFolio](const SelectedStaysAndList &selection) { openFolio(selection.rows[0], FolioRooms::Linked); }},
        {.caption = "out_house", // opens the folio, where the user checks the guest out
         .icon = "departure",
         .shortcut = 'O',
         .isEnabled =
             [](const SelectedStaysAndList &selection) {
                 // If no stay or several are selected, a click on the button shows a message about that.
                 const bool isSingleStay = selection.rows.size() == 1;
                 return !isSingleStay || selection.status() == StaySta::IN_HOUSE;
             },
         .refusalReason = refusalUnlessSingleStay,
         .execute =
             [openFolio](const SelectedStaysAndList &selection) {
                 openFolio(selection.rows[0], FolioRooms::OnlyThisRoom);
             }},
        {.caption = "print",
         .icon = "print",
         .shortcut = 'P',
         .refusalReason =
             [](const SelectedStaysAndList &selection) {
                 return selection.rows.isEmpty() ? "choise_need_print_guest_info" : "";
             },
         .execute = printRegistrationFormOfFirstRow},
        {.caption = "linked_change",
         .icon = "edit",
         .isShown =
             [](const SelectedStaysAndList &selection) {
                 return selection.list != History && selection.list != Groups;
             },
         .permission = "resrv!modify!bat",
         .allowsSupervisorOverride = true,
         .execute =
             [](const SelectedStaysAndList &selection, const CompletionHandler &done) {
                 BatchModifyMasterView::open(batchEditableStays(selection.rows), done);
             }},
        {.caption = "export",
         .icon = "export",
         .shortcut = 'E',
         .isShown = [](const SelectedStaysAndList &selection) { return selection.list != Groups; },
         .execute = exportAll},
    };
}

} // namespace

DetailDataGridClient::DetailDataGridClient()
    : lastDayTips(new IncludeYesterdayArrivalsToggle) // hides the guests who were expected yesterday
{
    setRefreshButtonEnabled(true);
    QList<Tabs::Tab> listTabDefinitions;
    for (int i = 0; i < listCount; ++i)
        listTabDefinitions.append(
            {stayListDefinitions[i].tabCaptionKey, [this, i] { return createStayListView(List(i)); }});
    stayListTabs = new Tabs(listTabDefinitions);

    const auto openFolio = [this](const QVariant &row, FolioRooms rooms) {
        constexpr auto folioStep = StaticConst::MASTER_STEP6;
        openStayOfRow(row, folioStep, rooms);
    };
    const auto exportAll = [this] { currentListView()->exportAll(); };
    const auto getSelection = [this] {
        const auto *view = currentListView(); // null before the first list is opened
        return SelectedStaysAndList{.list = List(stayListTabs->currentIndex()),
                                    .rows = view ? view->selected() : QVariantList()};
    };
    actionsForSelectedStays =
        new ContextActionList<SelectedStaysAndList>(this, stayListActions(openFolio, exportAll), getSelection);

    connect(stayListTabs->buttons, &SingleChoiceButtonBar::changedByUser, this, [](int list) {
        // Some lists also select what the home screen shows: today's departures or today's arrivals.
        const auto homeScreenList = homeScreenListForSelectedList(List(list));
        if (homeScreenList)
            FrontDesk::dailyListShownOnHomeScreen = *homeScreenList;
    });
    connect(stayListTabs, &Tabs::opened, this, &DetailDataGridClient::handleListOpened);
    connect(lastDayTips, &IncludeYesterdayArrivalsToggle::includesYesterdayChanged, this,
            [this] { currentListView()->refilterLoadedRows(); });
    Column{stayListTabs->buttons,
           new ActionBar(actionsForSelectedStays),
           Row{noMargin, lastDayTips, stretch},
           {stayListTabs, 1}}
        .attachTo(this);
    setFocusProxy(stayListTabs);
}

static void fetchStayListPage(List list, const ListQuery &query, const Callback<Container> &show)
{
    QString order; // the server appends it to its own conditions, so it begins with one that is always true
    if (!query.sortedBy.isEmpty())
        order = QStringLiteral(" 1=1 order by %1 %2").arg(query.sortedBy, query.descending ? "desc" : "asc");
    const auto conditions = buildQuery(list, query.fields, DateUtils::bizDate.value().date());
    // Despite its name, this call loads all lists, not only reservations.
    FMasterFacadeService::listReserve1(conditions, query.page, query.pageSize, serverListNumber(list), order, show);
}

static QComboBox *createStatusFilter()
{
    auto *filter = new QComboBox;
    const QString allStatuses("");
    filter->addItems({allStatuses, StaySta::RESERVED, StaySta::IN_HOUSE, StaySta::CHECKED_OUT,
                      StaySta::LEFT_ACCOUNT_OPEN, StaySta::CANCELLED, StaySta::NO_SHOW});
    return filter;
}

// Whether the row replaces that of the reservation. This happens when a room of the reservation gets a number.
static bool isNumberedRoomOfReservation(const QVariant &row, const QVariant &reservation)
{
    const bool hasRoomNumber = !value(row, "rmno").toString().isEmpty();
    return hasRoomNumber && value(row, "rsvId").toDouble() == value(reservation, "accnt").toDouble();
}

static QColor arrivalColour(const QVariant &row, const QColor &normalColour)
{
    const bool isOverdue = FrontDesk::isArrivalOverdue(row, FrontDesk::CalendarAndBusinessDate::current());
    return isOverdue ? Theme::colour(Theme::Overdue) : normalColour;
}

ListView *DetailDataGridClient::createStayListView(List list)
{
    QList<SearchFieldDefinition> searchFields{{"guest_name", new QLineEdit, "gname"},
                                              {"res_no_vy_now_arrive", new QLineEdit, "rsvNo"}};
    std::function<QVariantList(const QVariantList &)> arrangeRows = sortByStatus;
    if (list == Groups) {
        auto *groupStatusFilter = createStatusFilter(), *roomStatusFilter = createStatusFilter();
        searchFields << SearchFieldDefinition{"group_state", groupStatusFilter}
                     << SearchFieldDefinition{"group_room_state", roomStatusFilter};
        arrangeRows = [=](const QVariantList &rows) {
            const auto groupsWithRooms = MivoUtil::setDetailGrid(rows); // puts each room under its group
            return MivoUtil::filterByReservationAndRoomStatus(groupsWithRooms, groupStatusFilter->currentText(),
                                                              roomStatusFilter->currentText());
        };
    } else {
        searchFields << SearchFieldDefinition{"room_no", new QLineEdit, "rmno"}
                     << SearchFieldDefinition{"phone_no", makeMobileNumberLineEdit(), "mobile"};
    }
    if (list == ArrivesToday)
        arrangeRows = std::bind_front(&DetailDataGridClient::filterAndSortTodaysArrivals, this);
    // Here, a date without a year is the next such day.
    const bool isFutureList = list == ArrivesToday || list == ArrivesTomorrow || list == Reservations;
    const auto createDateField = [isFutureList] {
        return isFutureList ? makeDateFieldWithOptionalYear() : new DateField;
    };
    searchFields << SearchFieldDefinition{"arr_date", createDateField(), "arr"}
                 << SearchFieldDefinition{"to", createDateField(), "arrEnd"};
    const bool isExportSortedByBalance = list == InHouseAndDeparted;
    auto *view = new ListView({
        .source = std::bind_front(fetchStayListPage, list),
        .columns = createStayListColumns(list),
        .identity = "accnt",
        .search = searchFields,
        .requiresCondition = list == History,
        .loadsWhenOpened = true,
        .pageSize = stayListDefinitions[list].isPaged ? pageSize : allRowsOnOnePage,
        .allowsMultiSelection = true,
        .sortsOnServer = stayListDefinitions[list].isPaged,
        .exportSortField = isExportSortedByBalance ? QByteArray(balanceSqlExpression) : QByteArray(),
        .filterOrSortRows = arrangeRows,
        .rowCountTextKey = stayListDefinitions[list].rowCountTextKey,
        .summaries = createStayListSummaries(list),
    });
    view->grid->setTreeMode(list == Groups);
    if (list != Groups)
        view->grid->replacesSelectedRowAfterReload = isNumberedRoomOfReservation;
    if (list == ArrivesToday || list == Reservations)
        view->grid->setRowColourFunction(arrivalColour);
    actionsForSelectedStays->bindToSelection(view);
    connect(view->grid, &Grid::rowActivated, this, [this](const QVariant &row) { openStayOfRow(row); });
    if (list == ArrivesToday)
        connect(view, &ListView::displayedRowsChanged, this, &DetailDataGridClient::updateYesterdayArrivalsButton);
    return view;
}

QVariantList DetailDataGridClient::filterAndSortTodaysArrivals(const QVariantList &rows) const
{
    if (lastDayTips->includesYesterday())
        return sortByStatus(rows);
    return sortByStatus(
        FrontDesk::removeArrivalsExpectedYesterday(rows, FrontDesk::CalendarAndBusinessDate::current()));
}

void DetailDataGridClient::handleListOpened(int list)
{
    for (int i = 0; i < listCount; ++i) {
        auto *view = stayListTabs->page<ListView>(i);
        if (view && i != list)
            view->resetSearchAndRows();
    }
    actionsForSelectedStays->refresh();
    updateYesterdayArrivalsButton();
}

ListView *DetailDataGridClient::currentListView() const { return stayListTabs->page<ListView>(); }

void DetailDataGridClient::updateYesterdayArrivalsButton()
{
    const bool areArrivalsShown = currentListView() && stayListTabs->currentIndex() == ArrivesToday;
    lastDayTips->updateVisibilityFromArrivals(areArrivalsShown ? currentListView()->fetchedRows() : QVariantList());
}

void DetailDataGridClient::dealWithData(const QVariant &data)
{
    bool isNumber = false;
    const int number = data.toInt(&isNumber);
    const auto list = isNumber ? listForShortcutNumber(number) : std::nullopt;
    if (list)
        stayListTabs->open(*list);
}

void DetailDataGridClient::opened() { setFocus(); }

void DetailDataGridClient::refresh() { currentListView()->reload(); }

void DetailDataGridClient::openStayOfRow(const QVariant &row, const QString &step, FolioRooms rooms)
{
    const int list = stayListTabs->currentIndex();
    // Cancelled stays and no-shows can still be restored, so they aren't history yet.
    const auto sta = value(row, "sta").toString();
    const bool isArchived = list == History && sta != StaySta::CANCELLED && sta != StaySta::NO_SHOW;
    const auto prepareStayAndFolio = [=](FMasterDto &stay) {
        StaticVar::forceCurrentRoom = rooms == FolioRooms::OnlyThisRoom; // for the folio that opens next
        // A group may be closed although its rooms still owe money. Only the status in the list's row includes the
        // rooms, so the screen shows this status.
        const bool isGroup = stay.isWholeReservation() && stay.masterBase.rsvClass == StayClass::GROUP;
        if (isGroup && list == DepartedWithOpenAccount)
            stay.masterBase.sta = sta;
    };
    openStay(value(row, "accnt").toDouble(), isArchived ? StayScreenChoice::ArchivedStay : StayScreenChoice::Automatic,
             step, prepareStayAndFolio);
}
