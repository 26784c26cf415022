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
// `form` points to the screen's member for the form, which is set later, when all fields exist.
FormField createItemOwnerNameField(const ItemOwnerFieldNames &owner, FieldTable *const *form)
{
    auto *nameInput = new SuggestDataInput(SuggestScanNamePanel, searchGuestsByName);
    nameInput->showWhenFocusIn = false;
    // Remembers the selected guest until the next call.
    const auto fillOwnerFields = [=, selectedGuest = QVariant()]() mutable {
        const auto previousGuest = selectedGuest;
        selectedGuest = nameInput->selectedItem();
        const auto fillField = [&](const char *field, const char *guestField) {
            fillFieldFromGuest(*form, field, value(selectedGuest, guestField).toString(),
                               value(previousGuest, guestField).toString());
        };
        fillField(owner.idNo, "idNo");
        fillField(owner.mobile, "mobile");
    };
    return {owner.name, "lost_name", nameInput, FieldRules{.onEdited = fillOwnerFields}};
}

// Whether the server's list contains the settled cases.
bool isHistoryList(const char *list) { return QByteArrayView(list).startsWith("history"); }

FieldRules createRequiredRuleUnlessHistory(const char *list)
{
    return isHistoryList(list) ? FieldRules{} : FieldRules{.check = required("not_is_null")};
}

QList<SearchFieldDefinition> createSearchFields(const QString &ownerColumn, const QString &placeColumn,
                                                const char *dateCaption, const QString &dateColumn)
{
    // The list replaces "?" by the text that the user enters.
    const auto createSearchField = [](const char *caption, const QString &column) {
        return SearchFieldDefinition{caption, new QLineEdit, column + " LIKE %?%",
                                     FieldRules{.requiredPermission = "lf!s"}};
    };
    return {
        createSearchField("bill_no", "bill_no"),
        createSearchField("lost_name", ownerColumn),
        createSearchField("things_name", "goods_name"),
        createSearchField("lost_place", placeColumn),
        {dateCaption, new DateField, "DATE(" + dateColumn + ") = DATE(?)", FieldRules{.requiredPermission = "lf!s"}}};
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

// Offers to print a receipt, which the owner of the item signs.
void offerToPrintReceipt(Num id)
{
    const auto printReceipt = [id] {
        BillUtil::print({.code = "LOST_GOODS_GET_BILL",
                         .printedRecordId = id.toString(),
                         .parameters = {{"ID", id.toString()}},
                         .language = chineseBillLanguage});
    };
    TheAlert::confirm(Language::text("lost_print_receipt"), {UserManager::sessionContext(), printReceipt});
}

template <class T>
RecordStore<T> createLostFoundStore(const char *list, const std::function<void(Num id)> &onSaved = {})
{
    const auto findCurrentItem = [list](const T &record, const Callback<std::optional<T>> &current) {
        const auto passFirstRow = [current](const Container &page) {
            if (page.results.isEmpty())
                current(std::nullopt);
            else
                current(T::fromListRow(convertRowKeysToFieldNames(page.results.first())));
        };
        constexpr int firstPage = 1, rowsPerPage = 1;
        LostAndFoundFacadeService::listBySyslistMeta(list, firstPage, rowsPerPage,
                                                     bindSqlValues(u"id = ?", {record.id.toDouble()}),
                                                     {UserManager::sessionContext(), passFirstRow});
    };
    const auto saveItem = [list, onSaved](const T &item, const typename RecordStore<T>::SaveCallback &saved) {
        const auto reportSaved = [=](Num id) {
            saved(item);
            if (onSaved)
                onSaved(id);
        };
        const auto handleSavedItem = [=](const std::optional<LostAndFoundDto> &savedItem) {
            const bool isFoundItem = savedItem && savedItem->swreg; // otherwise, an item that a guest has lost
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
        .update = saveItem};
}

class FoundItemList : public ListWithFormScreen<LostFoundReg>
{
public:
    explicit FoundItemList(const char *listCode)
        : ListWithFormScreen(
              createLostFoundTableDefinition(
                  listCode,
                  {{"billNo", "bill_no", 75}, {"goodsName", "things_name", 110}, {"pickDate", "found_date", 90}},
                  createSearchFields("host_name", "pick_address", "found_date", "pick_date")),
              {.fields = {{"billNo", "bill_no", new QLineEdit, createRequiredRuleUnlessHistory(listCode)},
                          {"goodsName", "things_name", new QLineEdit, createRequiredRuleUnlessHistory(listCode)},
                          {"pickDescript", "lost_description", new QLineEdit, FieldRules{.takesWholeRow = true}},
                          {"pickAddress", "pick_address", new QLineEdit},
                          {"pickDate", "found_date", new DateField},
                          {"pickMan", "pick_man", new QLineEdit},
                          isHistoryList(listCode)
                              ? FormField{"hostName", "lost_name", new QLineEdit}
                              : createItemOwnerNameField({"hostName", "hostGuestId", "hostMobile"}, &itemFields),
                          {"hostGuestId", "lost_id", new QLineEdit},
                          {"hostMobile", "lost_man_phone", new QLineEdit},
                          {"getName", "lost_fetched_by", new QLineEdit},
                          {"getIdent", "lost_fetched_id", new QLineEdit}},
               // In a list of settled cases, the user can't add items.
               .createRecord = isHistoryList(listCode) ? std::function<LostFoundReg()>() : createFoundItemRecord,
               .addPermission = "lf!a",
               .editPermission = "lf!m",
               .additionalActions = {createReturnToHomeScreenAction<LostFoundReg>()},
               .recordStore = createLostFoundStore<LostFoundReg>(listCode, offerToPrintReceipt),
               .load = [](const QVariant &row, const auto &found) { found(LostFoundReg::fromListRow(row)); }})
    {
        itemFields = form->fields;
        moveSearchToTop();
        connect(list->grid, &Grid::rowActivated, form, [this] { form->run("modify_label"); });
    }

private:
    static LostFoundReg createFoundItemRecord()
    {
        auto found = createRecordWithHotelIds<LostFoundReg>();
        found.pickDate = DateUtils::bizDate;
        return found;
    }
    FieldTable *itemFields = nullptr;
};

class GuestLostItemList : public ListWithFormScreen<LostFoundRep>
{
public:
    explicit GuestLostItemList(const char *listCode)
        : ListWithFormScreen(
              createLostFoundTableDefinition(
                  listCode,
                  {{"billNo", "bill_no", 75}, {"goodsName", "things_name", 110}, {"loseDate", "lost_date", 90}},
                  createSearchFields("lose_name", "lose_address", "lost_date", "lose_date")),
              {.fields = {{"billNo", "bill_no", new QLineEdit, createRequiredRuleUnlessHistory(listCode)},
                          {"goodsName", "things_name", new QLineEdit, createRequiredRuleUnlessHistory(listCode)},
                          {"loseDescript", "lost_description", new QLineEdit, FieldRules{.takesWholeRow = true}},
                          {"loseAddress", "lost_place", new QLineEdit},
                          {"loseDate", "lost_date", new DateField},
                          isHistoryList(listCode)
                              ? FormField{"loseName", "lost_name", new QLineEdit}
                              : createItemOwnerNameField({"loseName", "loseGuestId", "loseMobile"}, &itemFields),
                          {"loseGuestId", "lost_id", new QLineEdit},
                          {"loseMobile", "lost_man_phone", new QLineEdit},
                          {"repMan", "rep_man", new QLineEdit},
                          {"sta", "status", new ChoiceBox(lostItemStateChoices())}},
               // In a list of settled cases, the user can't add items.
               .createRecord = isHistoryList(listCode) ? std::function<LostFoundRep()>() : createLostItemRecord,
               .addPermission = "lf!a",
               .editPermission = "lf!m",
               .additionalActions = {createReturnToHomeScreenAction<LostFoundRep>()},
               .recordStore = createLostFoundStore<LostFoundRep>(listCode),
               .load = [](const QVariant &row, const auto &found) { found(LostFoundRep::fromListRow(row)); }})
    {
        itemFields = form->fields;
        moveSearchToTop();
        connect(list->grid, &Grid::rowActivated, form, [this] { form->run("modify_label"); });
    }

private:
    static ChoiceBox::Choices lostItemStateChoices()
    {
        return {{LostFoundRep::StillLost, "lost_open"},
                {LostFoundRep::Settled, "lost_settled"},
                {LostFoundRep::GivenUp, "lost_given_up"}};
    }
    static LostFoundRep createLostItemRecord()
    {
        auto lost = createRecordWithHotelIds<LostFoundRep>();
        lost.sta = LostFoundRep::StillLost;
        lost.loseDate = DateUtils::bizDate;
        return lost;
    }
    FieldTable *itemFields = nullptr;
};

} // namespace

LostFoundClient::LostFoundClient()
    : TabbedScreen({{"pick_things", [] { return new FoundItemList("lost_found_reg_f"); }},
                    {"lose_things", [] { return new GuestLostItemList("lost_found_rep_f"); }},
                    {"history_pick_things", [] { return new FoundItemList("history_lost_found_reg_f"); }},
                    {"history_lose_things", [] { return new GuestLostItemList("history_lost_found_rep_f"); }}})
{}
