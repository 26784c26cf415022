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

constexpr int pageSize = 16;

struct SelectedStaysAndList
{
    List list;
    QVariantList rows;

    // Returns the status if exactly one row is selected.
    QString status() const { return rows.size() == 1 ? value(rows[0], "sta").toString() : QString(); }
};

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
    return count > 1 ? count : 0;
}

int assignedRoomCount(const QVariant &row)
{
    return value(row, "rmno").toString().isEmpty() ? 0 : value(row, "rmnum").toInt();
}

// Returns the arrival and, for a reservation, the time until which the room is held, for example "12-24 14:00/18:00".
QString arrivalAndHoldTimeText(const QVariant &row)
{
    const auto day = DateUtils::toDateTime(value(row, "arr"));
    if (!DateUtils::canOmitYear(day))
        return DateUtils::format(day, DateUtils::dateAndTimeMask);
    const auto arrivalText = DateUtils::format(day, DateUtils::dayAndTimeMask);
    const bool isReserved = value(row, "sta").toString() == StaySta::RESERVED;
    const auto heldUntil = isReserved ? DateUtils::format(value(row, "keepTime"), DateUtils::timeMask) : "";
    return heldUntil.isEmpty() ? arrivalText : arrivalText + u'/' + heldUntil;
}

constexpr auto balanceSqlExpression = "a.charge-a.pay"; // the expression by which the server sorts

// Returns the columns that the lists can have. Their titles have text keys such as `sex_gridColumn_vy_now_inlive`: the
// part before "_vy_" is the column's key here, and the rest is the list. So a new column needs a text for each list.
const QHash<QByteArray, GridColumn> &columnsByTitleKeyPrefix()
{
    using namespace FrontDesk;
    static const QHash<QByteArray, GridColumn> columnTable{
        {"res_no", {"rsvNo", {}, 72}},
        {"sta_gridColumn", {.field = "sta", .width = 84, .text = stayStatusText}},
        {"status", {.field = "sta", .width = 84, .text = stayStatusText}},
        {"clazz", {.field = "rsvClass", .width = 92, .text = stayTypeText}},
        {"rsv_type2_gridColumn", {.field = "rsvClass", .width = 92, .text = stayTypeText}},
        {"name_gridColumn", {"username", {}, 110}},
        {"rmtype_gridColumn", {.field = "rmtype", .width = 118, .text = roomTypeText}},
        {"rmno_gridColumn", {"rmno", {}, 60}},
        {"roomNum_gridColumn", {"rmnum", {}, 62}},
        {"res_num", {"rmnum", {}, 48}},
        {"rowhouse_num", {.field = "rmno", .width = 48, .text = assignedRoomCount}},
        {"house_price", {"realRate", {}, 52}},
        {"res_person", {"rsvMan", {}, 58}},
        {"contact_way_cmp", {.field = "mobile", .width = 118, .text = phoneAndCompanyText}},
        {"balance_gridColumn",
         {.field = balanceSqlExpression,
          .width = 80,
          .text = [](const QVariant &row) { return QVariant::fromValue(balance(row)); }}},
        {"arr_time_gridColumn", {.field = "arr", .width = 136, .text = arrivalAndHoldTimeText}},
        {"dep_time_gridColumn", {"dep", {}, 95, GridColumn::Text, DateUtils::dayAndTimeMask}},
        {"arr_gridColumn", {"arr", {}, 95, GridColumn::Text, DateUtils::dayAndTimeMask}},
        {"dep_gridColumn", {"dep", {}, 95, GridColumn::Text, DateUtils::dayAndTimeMask}},
        {"sex_gridColumn", {.field = "sex", .width = 66, .text = sexText}},
        {"join_house", {.field = "linkCount", .width = 66, .text = linkedRoomCount}},
        {"link", {.field = "linkCount", .width = 66, .text = linkedRoomCount}},
        {"vip", {.field = "vip", .width = 45, .text = vipLevelText}},
        {"remark_gridColumn", {"remark", {}, 140}},
        {"room_situation", {"info", {}, 130}},
    };
    return columnTable;
}

// The least important columns come last, where a narrow window cuts them off.
constexpr auto checkedInStayColumnTitleKeys =
    "sta_gridColumn_vy_all_checkin clazz_vy_all_checkin rmtype_gridColumn_vy_all_checkin "
    "rmno_gridColumn_vy_all_checkin house_price_vy_all_checkin name_gridColumn_vy_all_checkin "
    "balance_gridColumn_vy_all_checkin contact_way_cmp_vy_all_checkin arr_gridColumn_vy_all_checkin "
    "dep_gridColumn_vy_all_checkin join_house_vy_all_checkin vip_vy_all_checkin sex_gridColumn_vy_all_checkin";

// In the order of StayLists::List.
const struct
{
    const char *tabCaptionKey;
    const char *columnTitleKeys;
    const char *rowCountTextKey; // text key of the row count; null if the summaries contain it
    bool isPaged = false;
} stayListDefinitions[listCount] = {
    {"now_arrive",
     "res_no_vy_now_arrive sta_gridColumn_vy_now_arrive rsv_type2_gridColumn_vy_now_arrive "
     "name_gridColumn_vy_now_arrive rmtype_gridColumn_vy_now_arrive rmno_gridColumn_vy_now_arrive "
     "roomNum_gridColumn_vy_now_arrive house_price_vy_now_arrive res_person_vy_now_arrive "
     "contact_way_cmp_vy_now_arrive balance_gridColumn_vy_now_arrive arr_time_gridColumn_vy_now_arrive",
     "reservations_counted"},
    {"tom_arrive",
     "res_no_vy_tom_arrive sta_gridColumn_vy_tom_arrive rsv_type2_gridColumn_vy_tom_arrive "
     "name_gridColumn_vy_tom_arrive rmtype_gridColumn_vy_tom_arrive rmno_gridColumn_vy_tom_arrive "
     "roomNum_gridColumn_vy_tom_arrive house_price_vy_tom_arrive res_person_vy_tom_arrive "
     "contact_way_cmp_vy_tom_arrive balance_gridColumn_vy_tom_arrive arr_time_gridColumn_vy_tom_arrive",
     "reservations_counted"},
    {"today_leave",
     "sta_gridColumn_vy_today_leave rsv_type2_gridColumn_vy_today_leave rmtype_gridColumn_vy_today_leave "
     "rmno_gridColumn_vy_today_leave house_price_vy_today_leave name_gridColumn_vy_today_leave "
     "sex_gridColumn_vy_today_leave join_house_vy_today_leave vip_vy_today_leave balance_gridColumn_vy_today_leave "
     "contact_way_cmp_vy_today_leave arr_gridColumn_vy_today_leave dep_gridColumn_vy_today_leave",
     "stays_counted"},
    {"now_inlive",
     "clazz_vy_now_inlive rmtype_gridColumn_vy_now_inlive rmno_gridColumn_vy_now_inlive house_price_vy_now_inlive "
     "name_gridColumn_vy_now_inlive sex_gridColumn_vy_now_inlive link_vy_now_inlive vip_vy_now_inlive "
     "balance_gridColumn_vy_now_inlive contact_way_cmp_vy_now_inlive arr_gridColumn_vy_now_inlive "
     "dep_gridColumn_vy_now_inlive remark_gridColumn_vy_now_inlive",
     nullptr},
    {"now_sta_in_S", checkedInStayColumnTitleKeys, "stays_counted", true},
    {"now_team",
     "res_no_vy_now_team status_vy_now_team name_gridColumn_vy_now_team arr_gridColumn_vy_now_team "
     "dep_gridColumn_vy_now_team balance_gridColumn_vy_now_team roomNum_gridColumn_vy_now_team "
     "room_situation_vy_now_team remark_gridColumn_vy_now_team",
     nullptr},
    {"all_prebook",
     "res_no_vy_all_prebook sta_gridColumn_vy_all_prebook clazz_vy_all_prebook name_gridColumn_vy_all_prebook "
     "rmtype_gridColumn_vy_all_prebook res_num_vy_all_prebook rowhouse_num_vy_all_prebook house_price_vy_all_prebook "
     "res_person_vy_all_prebook contact_way_cmp_vy_all_prebook balance_gridColumn_vy_all_prebook "
     "arr_time_gridColumn_vy_all_prebook",
     "reservations_counted", true},
    {"all_checkin", checkedInStayColumnTitleKeys, "stays_counted", true},
    {"history_note",
     "res_no_vy_history_note sta_gridColumn_vy_history_note clazz_vy_history_note name_gridColumn_vy_history_note "
     "rmtype_gridColumn_vy_history_note house_price_vy_history_note res_person_vy_history_note "
     "contact_way_cmp_vy_history_note arr_time_gridColumn_vy_history_note dep_time_gridColumn_vy_history_note "
     "res_num_vy_history_note rowhouse_num_vy_history_note",
     "stays_counted", true},
};

QList<GridColumn> createStayListColumns(List list)
{
    QList<GridColumn> columnsOfList;
    for (const auto &titleKey : QByteArray(stayListDefinitions[list].columnTitleKeys).split(' ')) {
        const auto name = titleKey.first(titleKey.indexOf("_vy_"));
        auto column = columnsByTitleKeyPrefix()[name];
        column.title = titleKey;
        // Groups are a tree, whose texts are already formatted.
        if (list == Groups && name == "balance_gridColumn")
            column = {"balance", column.title, column.width};
        if (list == Groups && name == "res_no")
            column.width = 120;
        if (list == Groups && (name == "arr_gridColumn" || name == "dep_gridColumn"))
            column.format.clear();
        const bool containsFormerYears = list == InHouseAndDeparted || list == History;
        if (containsFormerYears && (column.field == "arr" || column.field == "dep"))
            column = {column.field, column.title, 130, GridColumn::Text, DateUtils::dateAndTimeMask};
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

// Counts the groups' rooms that have one of the statuses in `states`, such as "OS". If `states` is empty, counts all.
int countRoomsOfGroups(const QVariantList &groups, const QString &states = {})
{
    double count = 0;
    for (const auto &group : groups) {
        auto rooms = value(group, "children").toList();
        rooms.removeIf([&](const QVariant &room) {
            const bool hasStatus = states.isEmpty() || states.contains(value(room, "sta").toString());
            const bool isGuestWithoutRoom = states == StaySta::IN_HOUSE && value(room, "rmno").toString().isEmpty();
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
        return createSummaries(
            "housenum_personnum_leavemoney_totalhousefee_arr",
            {countRows, [](const QVariantList &rows) { return int(sumOfField(rows, "adult")); }, totalBalanceOfList,
             [](const QVariantList &rows) { return QVariant::fromValue(Money(sumOfField(rows, "realRate"))); }});
    case Groups:
        return createSummaries(
            "notenum_leavemoney_housenum_resnum_inlivenum_jgnum_arr",
            {countRows,
             [](const QVariantList &groups) { return QVariant::fromValue(Money(sumOfField(groups, "balance"))); },
             [](const QVariantList &groups) { return countRoomsOfGroups(groups); },
             [](const QVariantList &groups) { return countRoomsOfGroups(groups, StaySta::RESERVED); },
             [](const QVariantList &groups) { return countRoomsOfGroups(groups, StaySta::IN_HOUSE); },
             [](const QVariantList &groups) {
                 const QString departed = "OS";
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
        return "open_group_to_check_in";
    return std::ranges::any_of(selection.rows, canAssignRoomsToStay) ? "choised_data_no_rouhouse_need_inlive_note"
                                                                     : "choised_note_no_res_inlive";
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
        if (reservationWithDeposit)
            transferDepositAfterCheckIn(*reservationWithDeposit, "wjb_or_book_master_valid_account");
    };
    CheckIns::checkInReservedStays(reservation, stays, {UserManager::sessionContext(), finish}, done);
}

void printRegistrationFormOfRow(const SelectedStaysAndList &selection)
{
    const auto &row = selection.rows[0];
    FMasterDto guest;
    guest.masterBase.id = value(row, "accnt").toDouble();
    guest.masterBase.rmno = value(row, "rmno").toString();
    guest.masterGuest.name = value(row, "username").toString();
    if (selection.list == History)
        printRegistrationForm(guest);
    else
        printCurrentRegistrationForm(guest, guest); // prints the server's current data
}

const QString notSingleStayError = QStringLiteral("choise_a_note_acc_deal");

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
             return selection.rows.isEmpty() ? "choise_need_rowhouse_note" : "choised_note_no_need_rowhouse_res";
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
                 return selection.list != LeavesToday && selection.list != InHouse;
             },
         .permission = "recept!fit!ci",
         .refusalReason = checkInRefusalReason,
         .question = checkInQuestion,
         .execute = checkInSelectedStays},
        {.caption = "account",
         .icon = "bill",
         .shortcut = 'A',
         .refusalReason =
             [](const SelectedStaysAndList &selection) {
                 return selection.rows.size() == 1 ? QString() : notSingleStayError;
             },
         .execute =
             [openFolio](const SelectedStaysAndList &selection) { openFolio(selection.rows[0], FolioRooms::Linked); }},
        {.caption = "out_house",
         .icon = "departure",
         .shortcut = 'O',
         .isEnabled =
             [](const SelectedStaysAndList &selection) {
                 const bool isSelectionRefused = selection.rows.size() != 1; // with a message, see `refusalReason`
                 return isSelectionRefused || selection.status() == StaySta::IN_HOUSE;
             },
         .refusalReason =
             [](const SelectedStaysAndList &selection) {
                 return selection.rows.size() == 1 ? QString() : notSingleStayError;
             },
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
         .execute = printRegistrationFormOfRow},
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
    : lastDayTips(new IncludeYesterdayArrivalsToggle)
{
    setRefreshButtonEnabled(true);
    QList<Tabs::Tab> listTabDefinitions;
    for (int i = 0; i < listCount; ++i)
        listTabDefinitions.append(
            {stayListDefinitions[i].tabCaptionKey, [this, i] { return createStayListView(List(i)); }});
    stayListTabs = new Tabs(listTabDefinitions);

    const auto openFolio = [this](const QVariant &row, FolioRooms rooms) {
        openStayOfRow(row, StaticConst::MASTER_STEP6, rooms);
    };
    const auto exportAll = [this] { currentListView()->exportAll(); };
    const auto getSelection = [this] {
        return SelectedStaysAndList{List(stayListTabs->currentIndex()),
                                    currentListView() ? currentListView()->selected() : QVariantList()};
    };
    actionsForSelectedStays =
        new ContextActionList<SelectedStaysAndList>(this, stayListActions(openFolio, exportAll), getSelection);

    connect(stayListTabs->buttons, &SingleChoiceButtonBar::changedByUser, this, [](int list) {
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
    QString order; // must begin with a condition, see listReserve1()
    if (!query.sortedBy.isEmpty())
        order = QStringLiteral(" 1=1 order by %1 %2").arg(query.sortedBy, query.descending ? "desc" : "asc");
    const auto conditions = buildQuery(list, query.fields, DateUtils::bizDate.value().date());
    FMasterFacadeService::listReserve1(conditions, query.page, query.pageSize, serverListNumber(list), order, show);
}

static QComboBox *createStatusFilter()
{
    auto *filter = new QComboBox;
    filter->addItems({"", "R", "I", "O", "S", "X", "N"}); // codes in StaySta
    return filter;
}

// When a room of a reservation gets a number, the list shows the room's own record instead of the reservation. This
// record is then selected.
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
            return MivoUtil::filterByReservationAndRoomStatus(
                MivoUtil::setDetailGrid(rows), groupStatusFilter->currentText(), roomStatusFilter->currentText());
        };
    } else {
        searchFields << SearchFieldDefinition{"room_no", new QLineEdit, "rmno"}
                     << SearchFieldDefinition{"phone_no", makeMobileNumberLineEdit(), "mobile"};
    }
    if (list == ArrivesToday)
        arrangeRows = [this](const QVariantList &rows) {
            if (lastDayTips->includesYesterday())
                return sortByStatus(rows);
            return sortByStatus(
                FrontDesk::removeArrivalsExpectedYesterday(rows, FrontDesk::CalendarAndBusinessDate::current()));
        };
    const bool isFutureList = list == ArrivesToday || list == ArrivesTomorrow || list == Reservations;
    const auto createDateField = [isFutureList] {
        return isFutureList ? makeDateFieldWithOptionalYear() : new DateField;
    };
    searchFields << SearchFieldDefinition{"arr_date", createDateField(), "arr"}
                 << SearchFieldDefinition{"to", createDateField(), "arrEnd"};
    auto *view = new ListView({
        .source = std::bind_front(fetchStayListPage, list),
        .columns = createStayListColumns(list),
        .identity = "accnt",
        .search = searchFields,
        .requiresCondition = list == History,
        .loadsWhenOpened = true,
        .pageSize = stayListDefinitions[list].isPaged ? pageSize : 0,
        .allowsMultiSelection = true,
        .sortsOnServer = stayListDefinitions[list].isPaged,
        .exportSortField = list == InHouseAndDeparted ? QByteArray(balanceSqlExpression) : QByteArray(),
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
    const auto prepareLoadedStay = [=](FMasterDto &stay) {
        StaticVar::forceCurrentRoom = rooms == FolioRooms::OnlyThisRoom;
        // A group may be closed although its rooms still owe money. Only the status in the list's row includes the
        // rooms, so the screen shows this status.
        const bool isGroup = stay.isWholeReservation() && stay.masterBase.rsvClass == StayClass::GROUP;
        if (isGroup && list == DepartedWithOpenAccount)
            stay.masterBase.sta = sta;
    };
    openStay(value(row, "accnt").toDouble(), isArchived ? StayScreenChoice::ArchivedStay : StayScreenChoice::Automatic,
             step, prepareLoadedStay);
}
