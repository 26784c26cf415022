#include "screens/audit/bursar_client.h"

#include "app/records/list_screen.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/folio/bursar.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/vouchers.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/check_box.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/file_choice.h"
#include "ui/forms/form_dialog.h"

using namespace AccountSubFacadeService; // the server's requests for vouchers

namespace {

// A voucher is a document for the hotel's accounting system. Its entries debit and credit ledger accounts. The codes
// for the two sides are different in the definition of a voucher (BursarDef::dc) and in a finished entry (`side`).
constexpr auto debitCode = "借", creditCode = "贷";
constexpr auto debitSide = "J", creditSide = "D";
constexpr bool onlyInUse = true, alsoHalted = false;    // for Vouchers::fetchVoucherKinds()
constexpr auto captionOfActionOnEnter = "modify_label"; // also run by a double click
constexpr auto savedRecordLock = "saved";               // locks the code of a record that already exists
constexpr auto voucherEditPermission = "int!fin!def";
const ChoiceBox::Choices debitOrCreditChoices{{debitCode, "bursar_debit"}, {creditCode, "bursar_credit"}};
// An entry is the sum of the charges or of the payments that have certain codes.
const ChoiceBox::Choices amountSourceChoices{{"charge", "bursar_charges"}, {"pay", "bursar_payments"}};

constexpr auto voucherClassList = "bursar_class_arr"; // key of a text with all classes: "General", "Receipt" ...

// Returns the name of the voucher's class, or the code itself if it is unknown.
QVariant voucherClassName(const QVariant &row)
{
    const auto code = value(row, "bsClass");
    for (const auto &voucherClass : Language::itemsOfListText(voucherClassList))
        if (value(voucherClass, "code") == code)
            return localizedValue(voucherClass, "descript|descriptEn");
    return code;
}

SuggestDataInput *createVoucherClassInput()
{
    return new SuggestDataInput(SuggestCodeDescript,
                                [] { return SuggestedRecords(Language::itemsOfListText(voucherClassList)); });
}

SuggestDataInput *createLedgerAccountInput()
{
    return new SuggestDataInput(SuggestCodeDescript, [](const QString &typed, const SuggestedRecordsCallback &answer) {
        const auto answerWithMatches = [typed, answer](const QVariantList &ledgerAccounts) {
            QVariantList matches;
            for (const auto &account : ledgerAccounts) {
                const bool isCodeMatch = value(account, "code").toString().startsWith(typed);
                if (isCodeMatch || localizedValue(account, "descript|descriptEn").toString().contains(typed))
                    matches << account;
            }
            answer(matches);
        };
        Vouchers::fetchLedgerAccounts({answer, answerWithMatches});
    });
}

const QList<GridColumn> voucherColumns{
    {"code", "code", 70},
    {"descript|descriptEn", "descript", 130},
    {.field = "bsClass", .title = "bursar_class", .width = 90, .text = voucherClassName},
    {"bsNo", "bursar_number", 60}};

QList<FormField> createCodeAndNameFields()
{
    return {{"code", "code", new QLineEdit,
             FieldRules{.check = required("input_code"), .possibleLockReasons = {savedRecordLock}}},
            {"descript", "descript", new QLineEdit, FieldRules{.check = required("input_descript")}},
            {"descriptEn", "descript_en", new QLineEdit}};
}

QList<FormField> createSortOrderAndHaltFields()
{
    return {{"listOrder", "rates_order", new QLineEdit},
            {"isHalt", noCaption, new CheckBoxX("cm_halt_label" /* "Inactive" */)}};
}

template <class T>
T recordWithHotelIds(T record)
{
    const HotelIds currentHotel;
    record.hotelGroupId = currentHotel.group;
    record.hotelId = currentHotel.hotel;
    return record;
}

template <class T>
T createVoucherDefinitionRecord()
{
    T record;
    record.isHalt = "F";
    return recordWithHotelIds(record);
}

// How records of one type are edited: the form, and the calls to the server.
template <class T>
struct VoucherRecordEditing
{
    const char *formTitle;
    std::function<QList<FormField>()> createFields;
    std::function<T()> createRecord;
    std::function<void(const T &record, const ListCallback &all)> fetchAll; // fetches the list that contains `record`
    Remote<void(T)> add, update;
    Remote<void(QString id)> remove;
};

// Returns the actions that add, modify and delete a record, in this order.
template <class T>
QList<Action<QVariant>> createEditActions(const VoucherRecordEditing<T> &editing)
{
    const RecordStore<T> store{
        .find = createFetchRecordFromListFunction<T>(editing.fetchAll),
        .add = editing.add,
        .update = [update = editing.update](const T &record, const typename RecordStore<T>::SaveCallback &saved) {
            update(recordWithHotelIds(record), saved); // records from the server's lists don't contain the hotel
        }};
    const auto openForm = [editing, store](const T &record, const CompletionHandler &done) {
        auto *dialog = new FormDialog(editing.formTitle, record, editing.createFields(), store);
        dialog->fields->lock(savedRecordLock, !record.isNew());
        dialog->open(done);
    };
    const auto add = [editing, openForm](const CompletionHandler &done) { openForm(editing.createRecord(), done); };
    const auto modify = [openForm](const QVariant &row, const CompletionHandler &done) {
        openForm(recordWithHotelIds(toRecord<T>(row)), done);
    };
    const auto remove = [editing](const QVariant &row, const CompletionHandler &done) {
        const Num id = value(row, "id").toDouble(); // unlike a double, its text never has an exponent
        editing.remove(id.toString(), done);
    };
    return {createAddAction(add, voucherEditPermission),
            createModifyAction(modify, voucherEditPermission),
            {.caption = "delete_label",
             .icon = "delete",
             .isEnabled = &QVariant::isValid,
             .permission = voucherEditPermission,
             .question = "delete_sure",
             .execute = remove}};
}

// Lists the entries of one kind of voucher in a period, and exports them.
struct EditBurSarOut : HistroyClient
{
    EditBurSarOut()
        : voucherListView(new ListView(
              {.source = [](const ListCallback &answer) { Vouchers::fetchVoucherKinds(onlyInUse, answer); },
               .columns = voucherColumns,
               .identity = "code",
               .loadsWhenOpened = true}))
        , voucherEntryListView(createVoucherEntryList())
    {
        setRefreshButtonEnabled(true);
        connect(voucherListView->grid, &Grid::rowSelectionChanged, this, [this] {
            voucherEntryListView->clear(); // removes the entries of the previous voucher, in case the request fails
            voucherEntryListView->search();
        });
        // Selects the first voucher if none is selected, so that the second list isn't empty.
        connect(voucherListView, &ListView::displayedRowsChanged, this, [this] {
            const bool isVoucherSelected = voucherListView->grid->selectedItem().isValid();
            const bool isListEmpty = voucherListView->grid->model()->rowCount() == 0;
            if (!isVoucherSelected && !isListEmpty)
                voucherListView->grid->selectRow(0);
        });
        auto *actions = new SelectedRowActions<>(
            voucherEntryListView,
            {{.caption = "export",
              .icon = "export",
              .isEnabled = [this](const QVariant &) { return !voucherEntryListView->fetchedRows().isEmpty(); },
              .permission = "int!fin!out",
              .execute = [this] { sure(); }},
             createReturnToHomeScreenAction()});
        connect(voucherEntryListView, &ListView::displayedRowsChanged, actions, &ActionList::refresh);
        Column{noMargin, {Row{noMargin, {voucherListView, 2}, {voucherEntryListView, 3}}, 1}, new ActionBar(actions)}
            .attachTo(this);
    }
    void refresh() override { voucherListView->reload(); }

private:
    ListView *createVoucherEntryList()
    {
        const auto lastClosedDay = [] { return QVariant(DateUtils::addDays(DateUtils::bizDate, -1)); };
        // "from" and "to" are only the names by which fetchEntriesOfSelectedVoucher() finds the two days.
        return new ListView(
            {.source = [this](const ListQuery &query,
                              const ListCallback &answer) { fetchEntriesOfSelectedVoucher(query, answer); },
             .columns = {{"bizDate", "biz_date", 102},
                         {"remark", "remark", 120},
                         {"kind", "bursar_kind", 55},
                         {"item", "code" /* of the ledger account */, 70},
                         {"descript|descriptEn", "descript", 110},
                         createAmountColumn("charge", "bursar_debit", 85),
                         createAmountColumn("pay", "bursar_credit", 85)},
             .search = {{.caption = "biz_date",
                         .field = new DateField,
                         .conditionOrFieldName = "from",
                         .initialValue = lastClosedDay,
                         .searchesOnEdit = true},
                        {.caption = "to",
                         .field = new DateField,
                         .conditionOrFieldName = "to",
                         .rules = FieldRules{.rangeStartField = {"from"}, .isBesidePreviousField = true},
                         .initialValue = lastClosedDay,
                         .searchesOnEdit = true}},
             .rowCountTextKey = "bursar_counted",
             .summaries = {createSumSummary("bursar_debit", createAmountGetterForSide(debitSide)),
                           createSumSummary("bursar_credit", createAmountGetterForSide(creditSide))}});
    }
    void fetchEntriesOfSelectedVoucher(const ListQuery &query, const ListCallback &answer)
    {
        const auto voucher = voucherListView->grid->selectedItem();
        if (!voucher.isValid())
            return answer(QVariantList());
        Vouchers::fetchVoucherEntries(voucher, query.fields["from"].toDateTime(), query.fields["to"].toDateTime(),
                                      answer);
    }
    static std::function<Money(const QVariant &)> createAmountGetterForSide(const char *side)
    {
        return [side](const QVariant &row) {
            return value(row, "side") == QVariant(side) ? Money(value(row, "amount").toDouble()) : Money(0);
        };
    }
    // Exports the listed entries as a file. The button is disabled if there are none.
    void sure()
    {
        const auto rows = voucherEntryListView->fetchedRows();
        const auto voucherCode = value(rows[0], "code").toString();
        const auto dayOfFirstEntry = DateUtils::format(value(rows[0], "bizDate"), isoDateFormat);
        const auto fileName = voucherCode + ' ' + dayOfFirstEntry + ".txt";
        FileUtil::saveFileAs(this, fileName, Vouchers::toTabSeparatedText(rows).toUtf8());
    }

    ListView *const voucherListView, *const voucherEntryListView;
};

// Edits the list of ledger accounts, to which the lines of vouchers are posted.
struct ListBursarItemWnd : AbstractWnd
{
    ListBursarItemWnd()
        : AbstractWnd("bursar_items")
    {
        auto *ledgerAccountList = new ListView(
            {.source = Vouchers::fetchLedgerAccounts,
             .columns = {{"code", "code", 90}, {"kind", "bursar_kind", 80}, {"descript|descriptEn", "descript", 200}},
             .rowNameFields = "code descript|descriptEn",
             .loadsWhenOpened = true});
        const auto createFields = [] {
            return createCodeAndNameFields() + QList<FormField>{{"kind", "bursar_kind", new QLineEdit}} +
                   createSortOrderAndHaltFields();
        };
        auto *actions = new SelectedRowActions<>(
            ledgerAccountList,
            createEditActions<BursarItem>(
                {.formTitle = "bursar_item",
                 .createFields = createFields,
                 .createRecord = createVoucherDefinitionRecord<BursarItem>,
                 .fetchAll = [](const BursarItem &, const ListCallback &all) { Vouchers::fetchLedgerAccounts(all); },
                 .add = saveBursarItem,
                 .update = updateBursarItem,
                 .remove = deleteBursarItem}),
            captionOfActionOnEnter);
        ledgerAccountList->setMinimumSize(Theme::size(460), Theme::size(300));
        focusWhenOpened(ledgerAccountList->grid);
        Column{ledgerAccountList,
               Row{noMargin, {new ActionBar(actions), 1}, createPushButton("close_label", this, [this] { dismiss(); })}}
            .attachTo(content());
    }
};

// Defines the kinds of vouchers. A second list shows the lines that each voucher of the selected kind gets.
struct EditBurSarDefine : HistroyClient
{
    EditBurSarDefine()
        : voucherListView(new ListView(
              {.source = [](const ListCallback &answer) { Vouchers::fetchVoucherKinds(alsoHalted, answer); },
               .columns = voucherColumns + QList<GridColumn>{{"isHalt", "cm_halt_label", 75, GridColumn::CheckBox}},
               .rowNameFields = "code descript|descriptEn",
               .loadsWhenOpened = true}))
        , voucherLineListView(new ListView(
              {.source =
                   [](const ListQuery &query, const ListCallback &answer) {
                       Vouchers::fetchVoucherLineDefinitions(query.fields["code"].toString(), answer);
                   },
               .columns =
                   {{"remark", "remark", 110},
                    {"bsItem", "code" /* of the ledger account */, 70},
                    {.field = "dc", .title = "bursar_side", .width = 52, .text = debitOrCreditText},
                    {.field = "dataSrc", .title = "bursar_source", .width = 88, .text = voucherLineAmountSourceText},
                    {"dataClesses", "bursar_classes" /* "Folio codes" */, 88},
                    {"isHalt", "cm_halt_label", 72, GridColumn::CheckBox}},
               .rowNameFields = "bsItem remark"}))
    {
        setRefreshButtonEnabled(true);
        constexpr auto queryField = "code", fieldOfSelectedVoucher = "code";
        voucherLineListView->bindToOtherListSelection(voucherListView, queryField, fieldOfSelectedVoucher);
        auto *voucherActionBar =
            new ActionBar(new SelectedRowActions<>(voucherListView, createVoucherActions(), captionOfActionOnEnter));
        auto *lineActionBar = new ActionBar(
            new SelectedRowActions<>(voucherLineListView, createVoucherLineActions(), captionOfActionOnEnter));
        constexpr int voucherStretch = 9, lineStretch = 10; // the lists have almost the same width
        Column{noMargin,
               {Row{noMargin,
                    {Column{noMargin, {voucherListView, 1}, voucherActionBar}, voucherStretch},
                    {Column{noMargin, {voucherLineListView, 1}, lineActionBar}, lineStretch}},
                1}}
            .attachTo(this);
    }
    void refresh() override { voucherListView->reload(); }

private:
    static QList<Action<QVariant>> createVoucherActions()
    {
        const auto createVoucherFields = [] {
            return createCodeAndNameFields() +
                   QList<FormField>{{"bsClass", "bursar_class", createVoucherClassInput()},
                                    {"bsNo", "bursar_number", new QLineEdit}} +
                   createSortOrderAndHaltFields();
        };
        auto voucherActions = createEditActions<BursarCode>(
            {.formTitle = "bursar_voucher",
             .createFields = createVoucherFields,
             .createRecord = createVoucherDefinitionRecord<BursarCode>,
             .fetchAll = [](const BursarCode &,
                            const ListCallback &all) { Vouchers::fetchVoucherKinds(alsoHalted, all); },
             .add = saveBursarCode,
             .update = updateBursarCode,
             .remove = deleteBursarCode});
        voucherActions << Action<QVariant>{
            .caption = "bursar_items", .icon = "list", .execute = [] { (new ListBursarItemWnd)->open(); }};
        return voucherActions;
    }

    QList<Action<QVariant>> createVoucherLineActions()
    {
        const auto createVoucherLineFields = [] {
            return QList<FormField>{{"remark", "remark", new QLineEdit},
                                    {"bsItem", "bursar_item", createLedgerAccountInput(),
                                     FieldRules{.check = required("bursar_no_item")}},
                                    {"dc", "bursar_side", new ChoiceBox(debitOrCreditChoices)},
                                    {"dataSrc", "bursar_source", new ChoiceBox(amountSourceChoices)},
                                    {"dataClesses", "bursar_classes" /* "Folio codes" */, new QLineEdit}} +
                   createSortOrderAndHaltFields();
        };
        const auto createVoucherLineRecord = [this] {
            auto record = createVoucherDefinitionRecord<BursarDef>();
            // A voucher is selected: otherwise, `addLineAction` refuses to add a line.
            record.bsCode = value(voucherListView->grid->selectedItem(), "code").toString();
            record.dc = debitCode;
            record.dataSrc = "charge";
            return record;
        };
        auto voucherLineActions = createEditActions<BursarDef>(
            {.formTitle = "bursar_line",
             .createFields = createVoucherLineFields,
             .createRecord = createVoucherLineRecord,
             .fetchAll = [](const BursarDef &line,
                            const ListCallback &all) { Vouchers::fetchVoucherLineDefinitions(line.bsCode, all); },
             .add = saveBursarDef,
             .update = updateBursarDef,
             .remove = deleteBursarDef});
        auto &addLineAction = voucherLineActions.first();
        addLineAction.refusalReason = [this](const QVariant &) {
            const bool isVoucherSelected = voucherListView->grid->selectedItem().isValid();
            return QString::fromLatin1(isVoucherSelected ? "" : "bursar_no_voucher");
        };
        return voucherLineActions;
    }

    static QVariant debitOrCreditText(const QVariant &row)
    {
        return Language::text(value(row, "dc") == QVariant(debitCode) ? "bursar_debit" : "bursar_credit");
    }

    static QVariant voucherLineAmountSourceText(const QVariant &row)
    {
        for (const auto &[code, text] : amountSourceChoices)
            if (value(row, "dataSrc") == QVariant(code))
                return Language::text(text);
        return value(row, "dataSrc");
    }

    ListView *const voucherListView, *const voucherLineListView;
};

} // namespace

BurSarClient::BurSarClient()
    : TabbedScreen(
          {{"bursar_export", [] { return new EditBurSarOut; }}, {"bursar_define", [] { return new EditBurSarDefine; }}})
{}
