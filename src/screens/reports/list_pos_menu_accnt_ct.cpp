/*
 * Fills a dialog with the postings that one account received on a given day, and highlights the
 * line of the charged bill. The caller sets the public fields before the dialog opens, because
 * opened() and the fetch methods read them. The list calls fetchLinesOfChargedAccount(), which
 * picks a query by the kind of account. Folio lines are requested for the day and shown as they
 * arrive, whereas receivable and card entries are fetched for the account, filtered by day here
 * and converted to the folio's field names. This way, one set of columns serves all kinds.
 */
#include "screens/reports/list_pos_menu_accnt_ct.h"

#include "base/date_utils.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/folio/folio_query.h"
#include "hotel/folio/folio_service.h"
#include "hotel/receivable/receivable_entry.h"
#include "hotel/receivable/receivable_service.h"
#include "ui/lists/list_view.h"
#include "ui/theme/theme.h"

namespace {

// Applies to folio lines only. Lines beyond this number aren't requested, so they don't appear in
// the list.
constexpr int maxAccountLinesPerDay = 500;

// Converts an entry of a receivable account to a row with the field names of folio lines.
QVariantMap receivableToFolioLine(const ArAccount &entry)
{
    // The keys must match the column names in the constructor. The id becomes text like `accntId`,
    // by which the row is selected later.
    return {{"id", entry.id.toString()},
            {"gen_date", entry.genDate},
            {"ta_code", entry.taCode},
            {"ta_descript", entry.taDescript},
            {"charge", entry.entryChargeAmount().toDouble()},
            {"ta_descriptEn", entry.taDescriptEn},
            {"pay", entry.entryPaymentAmount().toDouble()},
            {"create_user", entry.createUser},
            {"rmno", entry.rmno},
            {"name", entry.guestName}};
}

// Converts an entry of a member card to a row with the field names of folio lines. The entry contains money or points.
// The card number is displayed in place of a guest's name.
QVariantMap cardEntryToFolioLine(const QVariant &entry)
{
    // Decides for each field separately, by whether the money field exists and not by its amount.
    // An entry with a `charge` of 0 therefore shows 0 and doesn't fall back to `apply`.
    const auto moneyOrPoints = [&](const char *moneyField, const char *pointsField) {
        const auto moneyValue = value(entry, moneyField);
        return moneyValue.isValid() ? moneyValue : value(entry, pointsField);
    };
    // There is no `rmno` here, so the room column gets no value for cards.
    return {{"id", value(entry, "id")},
            {"gen_date", moneyOrPoints("gen_date", "biz_date")},
            {"ta_code", value(entry, "ta_code")},
            {"ta_descript", moneyOrPoints("ta_descript", "descript")},
            {"ta_descriptEn", moneyOrPoints("ta_descript_en", "descript_en")},
            {"charge", moneyOrPoints("charge", "apply")}, // points that the member has spent
            {"pay", moneyOrPoints("pay", "produce")},     // points that the member has earned
            {"create_user", value(entry, "create_user")},
            {"name", value(entry, "card_no")}};
}

// `Entry` is ArAccount for receivables and QVariant for cards. `dateField` must be spelled as in
// that kind of entry: `bizDate` or `biz_date`.
template <class Entry>
QVariantList linesOfDay(const QList<Entry> &entries, const QDate &day, const char *dateField,
                        QVariantMap (*toFolioLine)(const Entry &entry))
{
    QVariantList lines;
    // Compares dates without the time, so an entry of 14:20 matches its day. An entry without a
    // valid date is left out as long as `day` is valid.
    for (const auto &entry : entries)
        if (value(QVariant::fromValue(entry), dateField).toDateTime().date() == day)
            lines.append(toFolioLine(entry));
    return lines;
}

} // namespace

// Lists what was posted on one day to the account to which a bill of the restaurant or a shop was charged.
ListPosMenuAccntCT::ListPosMenuAccntCT(QWidget *owner)
    : AbstractWnd("front_query_posted", owner)
    , chargedAccountLineListView(
          new ListView({.source = [this](const ListCallback &show) { fetchLinesOfChargedAccount(show); },
                        .columns = {{"rmno", "rmno_gridColumn_vy_front_query_label", 70},
                                    {"name", "name_gridColumn_vy_front_query_label", 115},
                                    {"gen_date", "datetime", 100, GridColumn::Text, DateUtils::dayAndTimeMask},
                                    {"ta_code", "item_gridColumn_vy_front_query_label", 60},
                                    {"ta_descript|ta_descriptEn", "item_de_gridColumn_vy_front_query_label", 150},
                                    createAmountColumn("charge", "charge_gridColumn_vy_front_query_label", 90),
                                    createAmountColumn("pay", "pay_gridColumn_vy_front_query_label", 90),
                                    {"create_user", "user_gridColumn_vy_front_query_label", 70}}}))
    , openMasterBaseBtn(createPushButton("front_query_open", this, [this] {
        // Without a selection, value(0) returns an invalid QVariant, and the dialog stays open.
        const auto selectedLine = chargedAccountLineListView->selected().value(0);
        if (!selectedLine.isValid())
            return;
        dismiss();
        Q_EMIT openStayOfLineRequested(selectedLine);
    }))
{
    chargedAccountLineListView->setMinimumSize(Theme::size(740), Theme::size(260));
    // Rows arrive after the search has started, so the charged line can only be selected once they
    // are displayed. `accntId` is read at that moment.
    connect(chargedAccountLineListView, &ListView::displayedRowsChanged, this, [this] {
        const auto &idOfChargedLine = accntId;
        chargedAccountLineListView->grid->select(QVariantMap{{"id", idOfChargedLine}});
    });
    // Activating a row goes through the button, because click() does nothing while the button is
    // disabled. Rows of receivables and cards thus can't open a stay.
    connect(chargedAccountLineListView->grid, &Grid::rowActivated, openMasterBaseBtn, &QPushButton::click);
    focusWhenOpened(chargedAccountLineListView->grid);
    Column{chargedAccountLineListView,
           Row{openMasterBaseBtn, stretch, createPushButton("close_label", this, [this] { dismiss(); })}}
        .attachTo(content());
}

void ListPosMenuAccntCT::opened()
{
    const auto &accountKind = ctType;
    const bool canOpenStay = accountKind == Folio; // only a folio belongs to a stay
    openMasterBaseBtn->setEnabled(canOpenStay);
    // Removes the rows of a previously shown account before the new ones are requested.
    chargedAccountLineListView->clear();
    chargedAccountLineListView->search();
}

// Any `ctType` other than the folio and receivable kinds, even an empty one, is treated as a card.
void ListPosMenuAccntCT::fetchLinesOfChargedAccount(const ListCallback &show)
{
    if (ctType == Folio)
        fetchFolioLines(show);
    else if (ctType == Receivable)
        fetchReceivableEntries(show);
    else
        fetchMemberCardEntries(show);
}

void ListPosMenuAccntCT::fetchFolioLines(const ListCallback &show)
{
    constexpr auto list = "compositeAccoutQuery_f", tableAlias = "a";
    constexpr int firstRow = 0;
    // Both limits are the same day, so the query does the filtering that linesOfDay() does for the
    // other kinds.
    const QVariantMap conditions{{"accnt", accnt}, {"dateBegin", bizDate}, {"dateEnd", bizDate}};
    AccountFacadeService::findByCondition(FolioQuery::folioLinesSqlCondition(conditions, tableAlias), list, firstRow,
                                          maxAccountLinesPerDay, show);
}

void ListPosMenuAccntCT::fetchReceivableEntries(const ListCallback &show)
{
    // Copies `show`, because the answer may arrive after this method has returned and its
    // reference parameter is gone.
    const auto showLines = [this, show](const QList<ArAccount> &entries) {
        show(linesOfDay(entries, bizDate.date(), "bizDate", receivableToFolioLine));
    };
    ArAccountFacade::findArAccountByAccnt(accnt, {contextWhileOpen(), showLines});
}

void ListPosMenuAccntCT::fetchMemberCardEntries(const ListCallback &show)
{
    const auto showLines = [this, show](const QVariantList &entries) {
        show(linesOfDay(entries, bizDate.date(), "biz_date", cardEntryToFolioLine));
    };
    const bool isForPoints = ctType == CardPoints;
    const auto *list = isForPoints ? "ListCardPoint_f" : "ListCardAccount_f";
    // For points, `accnt` is the card's internal number. For money, it is the id of one of the card's accounts.
    const auto *condition = isForPoints ? u" cp.card_no = ?" : u" accnt = ?";
    // `accnt` must contain a whole number here: "1205" is bound as 1205, but toLongLong() turns
    // other text into 0.
    FCommonFacadeService::listBySyslistMeta(list, bindSqlValues(condition, {accnt.toLongLong()}),
                                            {contextWhileOpen(), showLines});
}
