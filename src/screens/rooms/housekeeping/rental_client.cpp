#include "screens/rooms/housekeeping/rental_client.h"

#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/bill/bill.h"
#include "hotel/calls/sql.h"
#include "hotel/housekeeping/rental.h"
#include "hotel/housekeeping/rental_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "screens/cashier/bills/print_bills.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/amount_inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/theme/label.h"

using namespace RentalFacadeService;

namespace {

enum RentalItemOrCategory { Item = 1, Category = 2 }; // the server's values

ListSource createRentalScreenListSource(const char *list, const QString &fixedCondition = {})
{
    return [=](const ListQuery &query, const ListCallback &answer) {
        const auto allRows = QStringLiteral("1=1");
        auto condition = query.condition.isEmpty() ? allRows : query.condition;
        if (!fixedCondition.isEmpty()) // the conditions of the search are already in parentheses
            condition += " AND " + fixedCondition;
        RentalFacadeService::listBySyslistMeta(list, query.page, query.pageSize, condition, answer);
    };
}

// An invalid amount is displayed as 0.
QString formatYuan(double amount) { return QStringLiteral("￥") + Money(std::isnan(amount) ? 0 : amount).toString(); }

bool isRentedOut(const QVariant &row) { return row.isValid() && value(row, "sta").toString() != Rental::Returned; }

ChoiceBox::Choices rentalStateChoices()
{
    return {{Rental::WithGuest, "rental_out"}, {Rental::Returned, "rental_back"}, {"", "all"}};
}

void openStayOfBorrower(Num stay)
{
    auto *login = UserManager::sessionContext();
    // A stay that isn't found is in the archive.
    const auto openPastStay = [stay] { openStay(stay, StayScreenChoice::ArchivedStay); };
    const auto openFoundStay = [=](const std::optional<FMasterDto> &found) {
        if (found)
            openStay(stay);
        else
            openPastStay();
    };
    StayDesk::load(stay, {login, openFoundStay}, {login, [=](const Fault &) { openPastStay(); }});
}

// Records that the guest has returned an item. The row doesn't contain the rental's id, so the rental is found by its
// item and time.
void markRentedItemAsReturned(const QVariant &row, const CompletionHandler &done)
{
    const auto returnMatchingItem = [row, done](const QVariantList &rentalsWithItem) {
        for (const auto &rentalAndItem : rentalsWithItem) {
            auto rental = toRecord<Rental>(rentalAndItem.toList().value(0));
            const auto item = rentalAndItem.toList().value(1);
            const bool isSameRental =
                value(item, "descript") == value(row, "descript") &&
                DateUtils::datetimeEqual(rental.beginDatetime, value(row, "begin_datetime").toDateTime());
            const bool isWithGuest = rental.sta == Rental::WithGuest;
            if (!isWithGuest || !isSameRental)
                continue;
            rental.sta = Rental::Returned;
            rental.endDatetime = DateUtils::serverTime();
            return updateRental(rental, done);
        }
        TheAlert::show(Language::text("record_gone"));
        done(); // reloads the list
    };
    const auto stayId = value(row, "accnt").toDouble();
    const auto alwaysEmpty = QStringLiteral(""); // the server requires this argument, but its meaning isn't known
    findRentalByAccntId(stayId, alwaysEmpty, {UserManager::sessionContext(), returnMatchingItem});
}

struct RentedItemListScreen : ListScreen<>
{
    RentedItemListScreen()
        : ListScreen({.source = createRentalScreenListSource("rental_th_f"),
                      .columns = {{"descript|descript_en", "things_name", 140},
                                  {"quantity", "count", 70},
                                  {.title = "amount",
                                   .width = 90,
                                   .text = [](const QVariant &row) -> QVariant {
                                       return formatYuan(value(row, "price").toDouble() *
                                                         value(row, "quantity").toDouble());
                                   }},
                                  {"guest_name", "guest_name", 150},
                                  {"guest_rmno", "room_no", 80},
                                  {"guest_mobile", "mobile_gridColumn", 120},
                                  {"begin_datetime", "rental_since", 110}},
                      // The rows don't contain the rental's id.
                      .identity =
                          [](const QVariant &row) {
                              return valueToText(value(row, "accnt")) + value(row, "descript").toString() +
                                     DateUtils::format(value(row, "begin_datetime"));
                          },
                      .rowNameFields = "guest_rmno guest_name",
                      // The letters before the columns stand for tables of the server's query. The list replaces %?% by
                      // the text that the user enters, with quotes: '%text%'.
                      .search = {{"things_name", new QLineEdit, "descript LIKE %?% OR descript_en LIKE %?%"},
                                 {"guest_name", new QLineEdit, "c.name LIKE %?%"},
                                 {"room_no", new QLineEdit, "d.rmno LIKE %?%"},
                                 {.caption = "status",
                                  .field = new ChoiceBox(rentalStateChoices()),
                                  .conditionOrFieldName = "a.sta = ?",
                                  .searchesOnEdit = true}},
                      .pageSize = 20},
                     {{.caption = "rental_open_stay",
                       .icon = "guest",
                       .isEnabled = &QVariant::isValid,
                       .execute = [](const QVariant &row) { openStayOfBorrower(value(row, "accnt").toDouble()); }},
                      {.caption = "rental_return",
                       .icon = "undo",
                       .isEnabled = isRentedOut,
                       .execute = markRentedItemAsReturned},
                      {.caption = "print",
                       .icon = "print",
                       .refusalReason = [](const QVariant &row) { return row.isValid() ? "" : "select_one_record"; },
                       .question = "rental_print",
                       .execute =
                           [](const QVariant &row) {
                               const auto stay = valueToText(value(row, "accnt"));
                               // This bill always lists all rentals of the stay.
                               BillUtil::print({.code = "GOODS_RENTAL_MESSAGE",
                                                .printedRecordId = stay,
                                                .parameters = {{"ACCNT", stay}},
                                                .language = chineseBillLanguage});
                           }},
                      createReturnToHomeScreenAction()},
                     "rental_open_stay") // the action for Enter and a double click
    {
        const auto rentedItemName = [](const QVariant &row) {
            return localizedValue(row, "descript|descript_en").toString();
        };
        const auto formatPrice = [](const QVariant &amount) {
            return amount.isValid() ? Money(amount.toDouble()).toString() : "";
        };
        list->addDetailsPane({{"", "things_name", new ElidedLabel, {.text = rentedItemName}},
                              {"quantity", "count", new ElidedLabel},
                              {"price", "things_price", new ElidedLabel, {.text = formatPrice}},
                              {"guest_name", "guest_name", new ElidedLabel},
                              {"guest_rmno", "room_no", new ElidedLabel},
                              {"guest_mobile", "mobile_gridColumn", new ElidedLabel},
                              {"begin_datetime", "rental_since", new ElidedLabel, {.text = DateUtils::formatDate}}});
    }
};

// Lists the items that the hotel lends, or their categories. The rows have the column names of the database.
struct RentalCatalogueScreen : ListScreen<>
{
    struct Table
    {
        RentalItemOrCategory kind;
        ListSource source;
        QList<GridColumn> columns;
        QList<SearchFieldDefinition> search;
        const char *newEntryTitle, *editTitle;
        const char *recordIdSqlCondition;            // such as "crp.id = ?"
        QList<FormField> (*createExtraFormFields)(); // in addition to the code and the names
    };
    explicit RentalCatalogueScreen(const Table &table)
        : ListScreen({.source = table.source, .columns = table.columns, .search = table.search, .pageSize = 20},
                     {createAddAction([=](const CompletionHandler &done) {
                          const QVariant noRow;
                          openCatalogueEntryForm(table, noRow, done);
                      }),
                      createModifyAction([=](const QVariant &row, const CompletionHandler &done) {
                          openCatalogueEntryForm(table, row, done);
                      }),
                      createReturnToHomeScreenAction()},
                     "modify_label") // the action for Enter and a double click
    {}

private:
    enum SaveMode { Add, Update };
    static void saveCatalogueEntry(SaveMode mode, RentalItemOrCategory kind, QVariantMap entry,
                                   const RecordStore<QVariantMap>::SaveCallback &saved)
    {
        const HotelIds hotel;
        entry.insert({{"hotel_group_id", hotel.group.toDouble()}, {"hotel_id", hotel.hotel.toDouble()}});
        if (entry.contains("price"))
            entry["price"] = Money(entry["price"].toDouble()).toString();
        const QString initialItemState = "R";
        const bool isNewItem = mode == Add && kind == Item; // categories have no state
        if (isNewItem)
            entry["sta"] = initialItemState;
        operateRental(mode == Add ? "add" : "update", kind, entry, saved);
    }

    static QVariantMap rowToFormValues(const QVariant &row, const QList<FormField> &fields)
    {
        QVariantMap formValues;
        if (const auto id = value(row, "id"); id.isValid())
            formValues["id"] = id;
        for (const auto &field : fields)
            formValues[field.name] = value(row, field.name);
        return formValues;
    }

    static RecordStore<QVariantMap> createEntryStore(const Table &table, const QList<FormField> &fields)
    {
        using EntrySaved = RecordStore<QVariantMap>::SaveCallback;
        const auto findCurrentEntry = [=](const QVariantMap &record,
                                          const Callback<std::optional<QVariantMap>> &found) {
            const auto passFirstRow = [=](const Container &rows) {
                if (rows.results.isEmpty())
                    found(std::nullopt);
                else
                    found(rowToFormValues(rows.results.first(), fields));
            };
            const ListQuery query{.condition = bindSqlValues(QString(table.recordIdSqlCondition), {record["id"]}),
                                  .page = 1,
                                  .pageSize = 1};
            table.source(query, Callback<Container>{UserManager::sessionContext(), passFirstRow});
        };
        const auto addEntry = [kind = table.kind](const QVariantMap &entry, const EntrySaved &saved) {
            saveCatalogueEntry(Add, kind, entry, saved);
        };
        const auto updateEntry = [kind = table.kind](const QVariantMap &entry, const EntrySaved &saved) {
            saveCatalogueEntry(Update, kind, entry, saved);
        };
        return {.find = findCurrentEntry, .add = addEntry, .update = updateEntry};
    }

    static void openCatalogueEntryForm(const Table &table, const QVariant &row, const CompletionHandler &done)
    {
        const auto requiredRules = FieldRules{.check = required("not_is_null")};
        QList<FormField> fields{{"code", "code", new QLineEdit,
                                 FieldRules{.check = required("not_is_null"), .possibleLockReasons = {"saved"}}},
                                {"descript", "descript", new QLineEdit, requiredRules},
                                {"descript_en", "descript_en", new QLineEdit, requiredRules}};
        fields += table.createExtraFormFields();
        const bool isExistingEntry = row.isValid();
        auto *dialog = new FormDialog(isExistingEntry ? table.editTitle : table.newEntryTitle,
                                      rowToFormValues(row, fields), fields, createEntryStore(table, fields));
        dialog->fields->lock("saved", isExistingEntry); // the code can't be changed after saving
        dialog->open(done);
    }
};

// In the SQL conditions of these pages, "crp" is the server's table of items, and "crs" that of their categories.

SuggestDataInput *createRentalCategoryInput()
{
    return new SuggestDataInput(SuggestCodeDescript, [](const SuggestedRecordsCallback &answer) {
        auto example = createRecordWithHotelIds<CodeRentalSort>();
        example.codeType = CodeRentalSort::LentToGuests;
        example.isHalt = "F";
        listCodeRentalSort(example, answer);
    });
}

QWidget *createRentableItemPage()
{
    const GridColumn price{.title = "things_price", .width = 90, .text = [](const QVariant &row) -> QVariant {
                               return formatYuan(value(row, "price").toDouble());
                           }};
    return new RentalCatalogueScreen(
        {.kind = Item,
         .source = createRentalScreenListSource("rental_ud_f",
                                                bindSqlValues(u"crs.code_type = ?", {CodeRentalSort::LentToGuests})),
         .columns = {{"code", "code", 110},
                     {"descript|descript_en", "things_name", 200},
                     price,
                     {"quantity", "count", 80},
                     {"sort_descript|sort_descript_en", "rental_sort", 180}},
         .search = {{"rental_sort", createRentalCategoryInput(), "crp.sort_code = ?"},
                    {"things_name", new QLineEdit, "crp.descript LIKE %?% OR crp.descript_en LIKE %?%"}},
         .newEntryTitle = "rental_thing_add",
         .editTitle = "rental_thing_modify",
         .recordIdSqlCondition = "crp.id = ?",
         .createExtraFormFields = [] {
             return QList<FormField>{
                 {"price", "things_price", new OptionalAmountInput({.isNonNegative = true}),
                  FieldRules{.check = required("not_is_null")}},
                 {"quantity", "count", new NumericTextinput({.floatFigure = 0, .isNonNegative = true}),
                  FieldRules{.check = required("not_is_null")}},
                 {"sort_code", "rental_sort", createRentalCategoryInput(),
                  FieldRules{.check = required("not_is_null"), .unknownCodeError = "type_not_exists"}}};
         }});
}

QWidget *createRentalCategoryPage()
{
    const auto lentItemCategoriesCondition =
        bindSqlValues(u"crs.code_type = ? AND crs.is_halt = 'F'", {CodeRentalSort::LentToGuests});
    return new RentalCatalogueScreen(
        {.kind = Category,
         .source = createRentalScreenListSource("rental_sort_f", lentItemCategoriesCondition),
         .columns = {{"code", "code", 160}, {"descript|descript_en", "rental_sort", 300}},
         .search = {{"rental_sort", new QLineEdit, "crs.descript = ?"}},
         .newEntryTitle = "rental_sort_add",
         .editTitle = "rental_sort_modify",
         .recordIdSqlCondition = "crs.id = ?",
         .createExtraFormFields = [] { return QList<FormField>(); }});
}

} // namespace

RentalClient::RentalClient()
    : TabbedScreen({{"things_rental_detail", [] { return new RentedItemListScreen; }},
                    {"used_things_detail", createRentableItemPage},
                    {"things_sort_detail", createRentalCategoryPage}})
{}
