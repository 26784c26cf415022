#include "screens/rooms/housekeeping/lost_found_client.h"

#include "app/records/record_form.h"
#include "base/column_names.h"
#include "base/date_utils.h"
#include "hotel/bill/bill.h"
#include "hotel/calls/sql.h"
#include "hotel/guest/guest.h"
#include "hotel/guest/guest_service.h"
#include "hotel/housekeeping/lost_found_service.h"
#include "hotel/staff/session.h"
#include "screens/cashier/bills/print_bills.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"

using namespace LostAndFoundFacadeService;

namespace {

constexpr int pageSize = 20;

using FoundItem = LostFoundReg;     // an item that was found in the hotel
using GuestLostItem = LostFoundRep; // an item that a guest has reported as lost

// The names of the fields for a lost item's owner. They are filled from a guest's profile.
struct ItemOwnerFieldNames
{
    const char *name, *idNo, *mobile;
};

void searchGuestsByName(const QString &input, const SuggestedRecordsCallback &answer)
{
    constexpr int minNameLength = 2;
    if (input.trimmed().size() < minNameLength)
        return answer(QVariantList());
    GuestInfoFacadeService::findByGuestSearchDtoMIVO(GuestSearchDto::fromText(input.trimmed()), answer);
}

// Fills a field with a value of the selected guest. If the guest has none, clears the field, unless the user has edited
// it since the previous guest was selected.
void fillFieldFromGuest(FieldTable *form, const char *field, const QString &guestValue,
                        const QString &previousGuestValue)
{
    const bool isFromPreviousGuest = !previousGuestValue.isEmpty() && form->text(field) == previousGuestValue;
    if (!guestValue.isEmpty() || isFromPreviousGuest)
        form->set(field, guestValue);
}

// Creates the field for the owner's name, which offers the names of guests. Selecting a guest fills the other fields.
// `findForm` is called at that time, because the form is created after this field.
FormField createItemOwnerNameField(const ItemOwnerFieldNames &owner, const std::function<FieldTable *()> &findForm)
{
    auto *nameInput = new SuggestDataInput(SuggestScanNamePanel, searchGuestsByName);
    nameInput->showWhenFocusIn = false; // the list of guests only opens when the user types
    // `previousGuest` is kept from one call to the next.
    const auto fillOwnerFields = [=, previousGuest = QVariant()]() mutable {
        const auto guest = nameInput->selectedItem();
        const auto fillField = [&](const char *field, const char *guestField) {
            fillFieldFromGuest(findForm(), field, value(guest, guestField).toString(),
                               value(previousGuest, guestField).toString());
        };
        fillField(owner.idNo, "idNo");
        fillField(owner.mobile, "mobile");
        previousGuest = guest;
    };
    return {owner.name, "lost_name", nameInput, FieldRules{.onEdited = fillOwnerFields}};
}

// Whether the server's list contains the settled cases.
bool isHistoryList(const char *list) { return QByteArrayView(list).startsWith("history"); }

FieldRules createRequiredRuleUnlessHistory(const char *list)
{
    return isHistoryList(list) ? FieldRules{} : FieldRules{.check = required("not_is_null")};
}

struct SearchedColumns
{
    QString owner, place, date;
    const char *dateCaption;
};

QList<SearchFieldDefinition> createSearchFields(const SearchedColumns &columns)
{
    // The list replaces %?% by the text that the user enters, with quotes: '%text%'.
    const auto createSearchField = [](const char *caption, const QString &column) {
        return SearchFieldDefinition{caption, new QLineEdit, column + " LIKE %?%",
                                     FieldRules{.requiredPermission = "lf!s"}};
    };
    return {createSearchField("bill_no", "bill_no"),
            createSearchField("lost_name", columns.owner),
            createSearchField("things_name", "goods_name"),
            createSearchField("lost_place", columns.place),
            {columns.dateCaption, new DateField, "DATE(" + columns.date + ") = DATE(?)",
             FieldRules{.requiredPermission = "lf!s"}}};
}

ListView::Table createLostFoundTableDefinition(const char *list, const QList<GridColumn> &columns,
                                               const QList<SearchFieldDefinition> &search)
{
    return {.source =
                [list](const ListQuery &query, const ListCallback &answer) {
                    LostAndFoundFacadeService::listBySyslistMeta(list, query.page, query.pageSize, query.condition,
                                                                 createColumnRenamingCallback(answer));
                },
            .columns = columns,
            .search = search,
            .pageSize = pageSize};
}

// Offers to print the form that the owner signs when they collect the item. After other changes, the user answers "No".
void offerToPrintClaimReceipt(Num id)
{
    const auto printReceipt = [id] {
        BillUtil::print({.code = "LOST_GOODS_GET_BILL",
                         .printedRecordId = id.toString(),
                         .parameters = {{"ID", id.toString()}},
                         .language = chineseBillLanguage});
    };
    TheAlert::confirm(Language::text("lost_print_receipt"), {UserManager::sessionContext(), printReceipt});
}

// `onChangeSaved` isn't called for new items.
template <class T>
RecordStore<T> createLostFoundStore(const char *list, const std::function<void(Num id)> &onChangeSaved = {})
{
    const auto findCurrentItem = [list](const T &record, const Callback<std::optional<T>> &found) {
        const auto passFirstRow = [found](const Container &page) {
            if (page.results.isEmpty())
                found(std::nullopt);
            else
                found(T::fromListRow(convertRowKeysToFieldNames(page.results.first())));
        };
        constexpr int firstPage = 1, rowsPerPage = 1;
        LostAndFoundFacadeService::listBySyslistMeta(list, firstPage, rowsPerPage,
                                                     bindSqlValues(u"id = ?", {record.id.toDouble()}),
                                                     {UserManager::sessionContext(), passFirstRow});
    };
    const auto updateItem = [list, onChangeSaved](const T &item, const typename RecordStore<T>::SaveCallback &saved) {
        const auto reportSaved = [=](Num id) {
            saved(item); // as it was sent; `id` is only needed for the next step
            if (onChangeSaved)
                onChangeSaved(id);
        };
        const auto handleSavedItem = [=](const std::optional<LostAndFoundDto> &savedItem) {
            // The reply contains the item in `swreg` if it was found, and in `swrep` if a guest has lost it.
            const bool isFoundItem = savedItem && savedItem->swreg;
            reportSaved(isFoundItem ? savedItem->swreg->id : item.id);
        };
        auto *login = UserManager::sessionContext();
        if (isHistoryList(list))
            saveOrUpdateLostAndFoundDtoHistory(LostAndFoundDto::fromRecord(item),
                                               {login, [=] { reportSaved(item.id); }});
        else
            updateLostAndFoundDto(LostAndFoundDto::fromRecord(item), {login, handleSavedItem});
    };
    return {
        .find = findCurrentItem,
        .add = [](const T &item, const auto &saved) { saveLostAndFoundDto(LostAndFoundDto::fromRecord(item), saved); },
        .update = updateItem};
}

class FoundItemList : public ListWithFormScreen<FoundItem>
{
public:
    explicit FoundItemList(const char *listCode)
        : ListWithFormScreen(
              createLostFoundTableDefinition(
                  listCode,
                  {{"billNo", "bill_no", 75}, {"goodsName", "things_name", 110}, {"pickDate", "found_date", 90}},
                  createSearchFields({.owner = "host_name",
                                      .place = "pick_address",
                                      .date = "pick_date",
                                      .dateCaption = "found_date"})),
              {.fields = {{"billNo", "bill_no", new QLineEdit, createRequiredRuleUnlessHistory(listCode)},
                          {"goodsName", "things_name", new QLineEdit, createRequiredRuleUnlessHistory(listCode)},
                          {"pickDescript", "lost_description", new QLineEdit, FieldRules{.takesWholeRow = true}},
                          {"pickAddress", "pick_address", new QLineEdit},
                          {"pickDate", "found_date", new DateField},
                          {"pickMan", "pick_man", new QLineEdit},
                          isHistoryList(listCode) ? FormField{"hostName", "lost_name", new QLineEdit}
                                                  : createItemOwnerNameField({"hostName", "hostGuestId", "hostMobile"},
                                                                             [this] { return form->fields; }),
                          {"hostGuestId", "lost_id", new QLineEdit},
                          {"hostMobile", "lost_man_phone", new QLineEdit},
                          {"getName", "lost_fetched_by", new QLineEdit},
                          {"getIdent", "lost_fetched_id", new QLineEdit}},
               // In a list of settled cases, the user can't add items.
               .createRecord = isHistoryList(listCode) ? std::function<FoundItem()>() : createFoundItemRecord,
               .addPermission = "lf!a",
               .editPermission = "lf!m",
               .additionalActions = {createReturnToHomeScreenAction<FoundItem>()},
               .recordStore = createLostFoundStore<FoundItem>(listCode, offerToPrintClaimReceipt),
               .load = [](const QVariant &row, const auto &found) { found(FoundItem::fromListRow(row)); }})
    {
        moveSearchToTop();
        connect(list->grid, &Grid::rowActivated, form, [this] { form->run("modify_label"); });
    }

private:
    static FoundItem createFoundItemRecord()
    {
        auto found = createRecordWithHotelIds<FoundItem>();
        found.pickDate = DateUtils::bizDate;
        return found;
    }
};

class GuestLostItemList : public ListWithFormScreen<GuestLostItem>
{
public:
    explicit GuestLostItemList(const char *listCode)
        : ListWithFormScreen(
              createLostFoundTableDefinition(
                  listCode,
                  {{"billNo", "bill_no", 75}, {"goodsName", "things_name", 110}, {"loseDate", "lost_date", 90}},
                  createSearchFields({.owner = "lose_name",
                                      .place = "lose_address",
                                      .date = "lose_date",
                                      .dateCaption = "lost_date"})),
              {.fields = {{"billNo", "bill_no", new QLineEdit, createRequiredRuleUnlessHistory(listCode)},
                          {"goodsName", "things_name", new QLineEdit, createRequiredRuleUnlessHistory(listCode)},
                          {"loseDescript", "lost_description", new QLineEdit, FieldRules{.takesWholeRow = true}},
                          {"loseAddress", "lost_place", new QLineEdit},
                          {"loseDate", "lost_date", new DateField},
                          isHistoryList(listCode) ? FormField{"loseName", "lost_name", new QLineEdit}
                                                  : createItemOwnerNameField({"loseName", "loseGuestId", "loseMobile"},
                                                                             [this] { return form->fields; }),
                          {"loseGuestId", "lost_id", new QLineEdit},
                          {"loseMobile", "lost_man_phone", new QLineEdit},
                          {"repMan", "rep_man", new QLineEdit},
                          {"sta", "status", new ChoiceBox(lostItemStateChoices())}},
               // In a list of settled cases, the user can't add items.
               .createRecord = isHistoryList(listCode) ? std::function<GuestLostItem()>() : createLostItemRecord,
               .addPermission = "lf!a",
               .editPermission = "lf!m",
               .additionalActions = {createReturnToHomeScreenAction<GuestLostItem>()},
               .recordStore = createLostFoundStore<GuestLostItem>(listCode),
               .load = [](const QVariant &row, const auto &found) { found(GuestLostItem::fromListRow(row)); }})
    {
        moveSearchToTop();
        connect(list->grid, &Grid::rowActivated, form, [this] { form->run("modify_label"); });
    }

private:
    static ChoiceBox::Choices lostItemStateChoices()
    {
        return {{GuestLostItem::StillLost, "lost_open"},
                {GuestLostItem::Settled, "lost_settled"},
                {GuestLostItem::GivenUp, "lost_given_up"}};
    }
    static GuestLostItem createLostItemRecord()
    {
        auto lost = createRecordWithHotelIds<GuestLostItem>();
        lost.sta = GuestLostItem::StillLost;
        lost.loseDate = DateUtils::bizDate;
        return lost;
    }
};

} // namespace

LostFoundClient::LostFoundClient()
    : TabbedScreen({{"pick_things", [] { return new FoundItemList("lost_found_reg_f"); }},
                    {"lose_things", [] { return new GuestLostItemList("lost_found_rep_f"); }},
                    {"history_pick_things", [] { return new FoundItemList("history_lost_found_reg_f"); }},
                    {"history_lose_things", [] { return new GuestLostItemList("history_lost_found_rep_f"); }}})
{}
