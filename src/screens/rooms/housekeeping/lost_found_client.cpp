#include "screens/rooms/housekeeping/lost_found_client.h"

#include "app/records/record_form.h"
#include "base/column_names.h"
#include "base/date_utils.h"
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

// The fields for the owner of an item that are filled from a guest's profile.
struct OwnerFields
{
    const char *name, *idNo, *mobile;
};

// Creates the field for the owner's name, which offers the names of guests. Selecting a guest fills the other fields.
// Another name clears them again, unless the user has edited them.
FormField ownerField(const OwnerFields &owner, FieldTable *const *form)
{
    auto *name = new SuggestDataInput(SuggestScanNamePanel, [](const QString &input, const SuggestCallback &answer) {
        if (input.trimmed().size() < 2)
            return answer(QVariantList());
        GuestInfoFacadeService::findByGuestSearchDtoMIVO(GuestSearchDto::fromText(input.trimmed()), answer);
    });
    name->showWhenFocusIn = false;
    return {owner.name, "lost_name", name, FieldRules{.onEdited = [=, selectedGuest = QVariant()]() mutable {
                const auto previousGuest = std::exchange(selectedGuest, name->selectedItem());
                for (const auto &[field, guestField] : {std::pair{owner.idNo, "idNo"}, {owner.mobile, "mobile"}}) {
                    const auto previousValue = value(previousGuest, guestField).toString(),
                               newValue = value(selectedGuest, guestField).toString();
                    if (!newValue.isEmpty() || (!previousValue.isEmpty() && (*form)->text(field) == previousValue))
                        (*form)->set(field, newValue);
                }
            }}};
}

FieldRules requiredUnlessHistory(bool isHistory)
{
    return isHistory ? FieldRules{} : FieldRules{.check = required("not_is_null")};
}

QList<SearchField> searchFieldsFor(const QString &ownerColumn, const QString &placeColumn, const char *dateCaption,
                                   const QString &dateColumn)
{
    const auto field = [](const char *caption, const QString &column) {
        return SearchField{caption, new QLineEdit, column + " LIKE %?%", FieldRules{.permission = "lf!s"}};
    };
    return {field("bill_no", "bill_no"),
            field("lost_name", ownerColumn),
            field("things_name", "goods_name"),
            field("lost_place", placeColumn),
            {dateCaption, new DateField, "DATE(" + dateColumn + ") = DATE(?)", FieldRules{.permission = "lf!s"}}};
}

template <class T>
ListView::Table itemTable(const char *list, const QList<GridColumn> &columns, const QList<SearchField> &search)
{
    return {.source =
                [list](const ListQuery &query, const ListCallback &answer) {
                    LostAndFoundFacadeService::listBySyslistMeta({}, list, query.page, query.size, query.condition,
                                                                 mapToFieldNames(answer));
                },
            .columns = columns,
            .search = search,
            .pageSize = pageSize};
}

// Offers to print a receipt, which the owner of the item signs.
void offerReceipt(Num id)
{
    TheAlert::confirm(Language::text("lost_print_receipt"), {UserManager::sessionContext(), [id] {
                                                                 BillUtil::print({.code = "LOST_GOODS_GET_BILL",
                                                                                  .dataId = id.toString(),
                                                                                  .parameters = {{"ID", id.toString()}},
                                                                                  .language = "C"});
                                                             }});
}

template <class T>
RecordStore<T> itemStore(const char *list, const std::function<void(Num id)> &onSaved = {})
{
    const auto find = [list](const T &record, const Callback<std::optional<T>> &current) {
        LostAndFoundFacadeService::listBySyslistMeta(
            {}, list, 1, 1, bindSqlValues(u"id = ?", {record.id.toDouble()}),
            {UserManager::sessionContext(), [current](const Container &page) {
                 current(page.results.isEmpty() ? std::nullopt
                                                : std::optional(T::ofRow(convertColumnNames(page.results.first()))));
             }});
    };
    const auto change = [list, onSaved](const T &item, const typename RecordStore<T>::SaveCallback &saved) {
        const auto finishSave = [=](Num id) {
            saved(item);
            if (onSaved)
                onSaved(id);
        };
        auto *login = UserManager::sessionContext();
        if (QByteArrayView(list).startsWith("history"))
            saveOrUpdateLostAndFoundDtoHistory(LostAndFoundDto::of(item), {login, [=] { finishSave(item.id); }});
        else
            updateLostAndFoundDto(LostAndFoundDto::of(item),
                                  {login, [=](const std::optional<LostAndFoundDto> &savedItem) {
                                       finishSave(savedItem && savedItem->swreg ? savedItem->swreg->id : item.id);
                                   }});
    };
    return {.find = find,
            .add = [](const T &item, const auto &saved) { saveLostAndFoundDto(LostAndFoundDto::of(item), saved); },
            .change = change};
}

class FoundItems : public RecordScreen<LostFoundReg>
{
public:
    explicit FoundItems(const char *list, bool isHistory)
        : RecordScreen(itemTable<LostFoundReg>(list,
                                               {{"billNo", "bill_no", 75},
                                                {"goodsName", "things_name", 110},
                                                {"pickDate", "found_date", 90, GridColumn::Text, dayFormat}},
                                               searchFieldsFor("host_name", "pick_address", "found_date", "pick_date")),
                       {.fields = {{"billNo", "bill_no", new QLineEdit, requiredUnlessHistory(isHistory)},
                                   {"goodsName", "things_name", new QLineEdit, requiredUnlessHistory(isHistory)},
                                   {"pickDescript", "lost_description", new QLineEdit, FieldRules{.wide = true}},
                                   {"pickAddress", "pick_address", new QLineEdit},
                                   {"pickDate", "found_date", new DateField},
                                   {"pickMan", "pick_man", new QLineEdit},
                                   isHistory ? FormField{"hostName", "lost_name", new QLineEdit}
                                             : ownerField({"hostName", "hostGuestId", "hostMobile"}, &fields),
                                   {"hostGuestId", "lost_id", new QLineEdit},
                                   {"hostMobile", "lost_man_phone", new QLineEdit},
                                   {"getName", "lost_fetched_by", new QLineEdit},
                                   {"getIdent", "lost_fetched_id", new QLineEdit}},
                        .newRecord = isHistory ? std::function<LostFoundReg()>() : newItem,
                        .addPermission = "lf!a",
                        .editPermission = "lf!m",
                        .actions = {quitAction<LostFoundReg>()},
                        .stored = itemStore<LostFoundReg>(list, offerReceipt),
                        .load = [](const QVariant &row, const auto &found) { found(LostFoundReg::ofRow(row)); }})
    {
        fields = form->fields;
        moveSearchToTop();
        connect(this->list->grid, &Grid::picked, form, [this] { form->run("modify_label"); });
    }

private:
    static LostFoundReg newItem()
    {
        auto found = newHotelRecord<LostFoundReg>();
        found.pickDate = DateUtils::bizDate;
        return found;
    }
    FieldTable *fields = nullptr;
};

class LostItems : public RecordScreen<LostFoundRep>
{
public:
    explicit LostItems(const char *list, bool isHistory)
        : RecordScreen(itemTable<LostFoundRep>(list,
                                               {{"billNo", "bill_no", 75},
                                                {"goodsName", "things_name", 110},
                                                {"loseDate", "lost_date", 90, GridColumn::Text, dayFormat}},
                                               searchFieldsFor("lose_name", "lose_address", "lost_date", "lose_date")),
                       {.fields = {{"billNo", "bill_no", new QLineEdit, requiredUnlessHistory(isHistory)},
                                   {"goodsName", "things_name", new QLineEdit, requiredUnlessHistory(isHistory)},
                                   {"loseDescript", "lost_description", new QLineEdit, FieldRules{.wide = true}},
                                   {"loseAddress", "lost_place", new QLineEdit},
                                   {"loseDate", "lost_date", new DateField},
                                   isHistory ? FormField{"loseName", "lost_name", new QLineEdit}
                                             : ownerField({"loseName", "loseGuestId", "loseMobile"}, &fields),
                                   {"loseGuestId", "lost_id", new QLineEdit},
                                   {"loseMobile", "lost_man_phone", new QLineEdit},
                                   {"repMan", "rep_man", new QLineEdit},
                                   {"sta", "status", new ChoiceBox(states())}},
                        .newRecord = isHistory ? std::function<LostFoundRep()>() : newItem,
                        .addPermission = "lf!a",
                        .editPermission = "lf!m",
                        .actions = {quitAction<LostFoundRep>()},
                        .stored = itemStore<LostFoundRep>(list),
                        .load = [](const QVariant &row, const auto &found) { found(LostFoundRep::ofRow(row)); }})
    {
        fields = form->fields;
        moveSearchToTop();
        connect(this->list->grid, &Grid::picked, form, [this] { form->run("modify_label"); });
    }

private:
    static ChoiceBox::Choices states() { return {{"I", "lost_open"}, {"O", "lost_settled"}, {"X", "lost_given_up"}}; }
    static LostFoundRep newItem()
    {
        auto lost = newHotelRecord<LostFoundRep>();
        lost.sta = "I";
        lost.loseDate = DateUtils::bizDate;
        return lost;
    }
    FieldTable *fields = nullptr;
};

} // namespace

LostFoundClient::LostFoundClient()
    : TabScreen({{"pick_things", [] { return new FoundItems("lost_found_reg_f", false); }},
                 {"lose_things", [] { return new LostItems("lost_found_rep_f", false); }},
                 {"history_pick_things", [] { return new FoundItems("history_lost_found_reg_f", true); }},
                 {"history_lose_things", [] { return new LostItems("history_lost_found_rep_f", true); }}})
{}
