#include "screens/rooms/doorcard/card_log.h"

#include "base/text/language.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "ui/dates/date_field.h"
#include "ui/lists/list_search_bar.h"
#include "ui/lists/list_view.h"

#include <QLineEdit>

namespace {

constexpr int madeCard = 1, cancelledCard = -1; // values of DoorcardLog::num; rows with others aren't counted

QString doorCardTypeText(const DoorcardLog &entry)
{
    if (!entry.cardTypeDescript.isEmpty())
        return entry.cardTypeDescript;
    if (entry.cardType == DoorcardLog::NewGuestCard)
        return Language::text("new_card");
    if (entry.cardType == DoorcardLog::CopiedGuestCard)
        return Language::text("copy_card");
    return QString::number(entry.cardType);
}

// The server filters only by day and stay; the other conditions are checked here. Texts must match completely, except
// the card type.
bool matchesLogSearch(const DoorcardLog &entry, const QVariantMap &searchFields)
{
    for (const auto *field : {"rmno", "guestName", "createUser"}) {
        const auto searchedText = searchFields.value(field).toString();
        const auto entryText = value(QVariant::fromValue(entry), field).toString();
        if (!searchedText.isEmpty() && entryText != searchedText)
            return false;
    }
    // The user can enter the number of a card type, or a part of its name. An empty text matches every type.
    const auto cardType = searchFields.value("cardType").toString();
    bool isNumber = false;
    const int cardTypeNumber = cardType.toInt(&isNumber);
    return isNumber ? cardTypeNumber == entry.cardType
                    : doorCardTypeText(entry).contains(cardType, Qt::CaseInsensitive);
}

int countLogRows(const QVariantList &rows, int madeOrCancelled)
{
    return int(std::ranges::count_if(
        rows, [madeOrCancelled](const QVariant &row) { return value(row, "num").toInt() == madeOrCancelled; }));
}

int countMadeCards(const QVariantList &rows) { return countLogRows(rows, madeCard); }
int countCancelledCards(const QVariantList &rows) { return countLogRows(rows, cancelledCard); }
int countRemainingCards(const QVariantList &rows) { return countMadeCards(rows) - countCancelledCards(rows); }

// Lists the cards of the selected business day: those of one stay, or those of all guests if `stay` is empty.
ListView *createDoorCardLogList(const QString &stay = {})
{
    auto *dayField = new DateField;
    dayField->syncWithBusinessDate();
    const auto fetchEntries = [stay](const ListQuery &query, const ListCallback &show) {
        DoorcardLog searchCriteria;
        searchCriteria.bizDate = query.fields.value("bizDate").toDateTime();
        searchCriteria.accnt = stay;
        const auto showMatchingEntries = [query, show](QList<DoorcardLog> entries) {
            entries.removeIf([&](const DoorcardLog &entry) { return !matchesLogSearch(entry, query.fields); });
            show(toVariantRows(entries));
        };
        DoorcardFacadeService::doorcardLogRead(searchCriteria, {UserManager::sessionContext(), showMatchingEntries});
    };
    const QString timeFormat = "YY/MM/DD JJ:NN"; // JJ and NN are the hour and the minutes
    const auto operationText = [](const QVariant &row) {
        const bool isCancelled = value(row, "num").toInt() < 0; // such as `cancelledCard`
        return Language::text(isCancelled ? "door_card_log_back" : "door_card_made");
    };
    const auto typeText = [](const QVariant &row) { return doorCardTypeText(toRecord<DoorcardLog>(row)); };
    return new ListView({.source = fetchEntries,
                         .columns = {{"createDatetime", "door_card_log_time", 122, GridColumn::Text, timeFormat},
                                     {.title = "door_card_log_what", .width = 80, .text = operationText}, // "Action"
                                     {"rmno", "room_no", 80},
                                     {"guestName", "guest_name", 120},
                                     {.title = "write_card_type_gridColumn", .width = 80, .text = typeText},
                                     {"arr", "door_card_begin_date", 122, GridColumn::Text, timeFormat},
                                     {"dep", "door_card_end_date", 122, GridColumn::Text, timeFormat},
                                     {"cardNo", "card_no", 70},
                                     {"createUser", "door_card_log_user", 70}},
                         .search = {{"door_card_log_day", dayField, "bizDate"},
                                    {"room_no", new QLineEdit, "rmno"},
                                    {"guest_name", new QLineEdit, "guestName"},
                                    {"write_card_type_gridColumn", new QLineEdit, "cardType"},
                                    {"door_card_log_user", new QLineEdit, "createUser"}},
                         .rowCountTextKey = "list_counted",
                         .summaries = {{"door_card_made", countMadeCards},
                                       {"door_card_log_back", countCancelledCards},
                                       {"door_card_log_net", countRemainingCards}}});
}

// Creates the button that clears the search fields. The selected day stays, and the list doesn't change until the next
// search.
QPushButton *createClearSearchButton(ListView *list)
{
    return createPushButton("clear_label", list, [fields = list->searchBar->fields] {
        for (const auto *field : {"rmno", "guestName", "cardType", "createUser"})
            fields->set(field, "");
    });
}

} // namespace

DoorcardLogWnd::DoorcardLogWnd()
    : list(createDoorCardLogList())
{
    setRefreshButtonEnabled(true);
    auto *closeButton = createPushButton("close_label", this, [] { Views::openClient(StaticConst::CLIENT_HOME); });
    Column{{list, 1}, Row{noMargin, stretch, createClearSearchButton(list), closeButton}}.attachTo(this);
}

void DoorcardLogWnd::opened() { list->search(); }

void DoorcardLogWnd::refresh() { list->reload(); }

DoorcardLogDiolog::DoorcardLogDiolog(const QString &stay)
    : AbstractWnd(stay.isEmpty() ? "door_card_log_all" : "door_card_log_stay")
    , list(createDoorCardLogList(stay))
{
    list->setFixedSize(Theme::size(890), Theme::size(420));
    focusWhenOpened(list->grid);
    Column{list,
           Row{stretch, createClearSearchButton(list), createPushButton("close_label", this, [this] { dismiss(); })}}
        .attachTo(content());
}

void DoorcardLogDiolog::opened() { list->search(); }
