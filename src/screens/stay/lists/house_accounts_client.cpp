#include "screens/stay/lists/house_accounts_client.h"

#include "app/open_stay.h"
#include "base/constants.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/pay_ways.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/panels/fault_message.h"

#include <QLineEdit>

namespace {

// The front desk accepts all payment methods of the hotel.
const LocalDBUtil::PaymentFilter offeredPaymentMethodsFilter{.includesTerminalPayments = true,
                                                             .includesMemberPayments = true,
                                                             .includesReceivables = true,
                                                             .scope = StaticConst::APP_SCOPE_FRONT};

// The server marks each account in the field `master_class`.
constexpr QLatin1String openAccountClass{"D"}, archivedAccountClass{"H"};

QVariantList accountsOfClass(QVariantList rows, QLatin1String accountClass)
{
    rows.removeIf([&](const QVariant &row) { return value(row, "master_class").toString() != accountClass; });
    return rows;
}

FMasterDto createHouseAccountRecord()
{
    auto account = DataUtil::generateInitFMasterDto(StayClass::HOUSE_ACCOUNT);
    auto &base = account.masterBase;
    base.arr = DateUtils::localTime();
    constexpr int defaultDays = 365;
    base.dep = base.arr.addDays(defaultDays);
    const auto &hotelDefaultName = account.masterGuest.name; // may be empty
    account.masterGuest.name2 = hotelDefaultName; // also the default of the Latin name, as in a new reservation
    return account;
}

// A house account is stored like a stay, but without a room.
void saveHouseAccount(const FMasterDto &account, const FMasterDto &loaded,
                      const RecordStore<FMasterDto>::SaveCallback &saved)
{
    StayDesk::checkInOrSaveStay(account, loaded, saved, saved.failureCallback());
}

} // namespace

// The "H" stands for house accounts.
HMasterClient::HMasterClient()
    : ListWithFormScreen({.source = "list_hmaster_f",
                          .columns = {{"name", "ar_client_name", 170}, {"dep", "end_date", 90}},
                          .filterOrSortRows =
                              [this](const QVariantList &rows) { // called after the constructor
                                  return accountsOfClass(rows, showsArchivedAccounts() ? archivedAccountClass
                                                                                       : openAccountClass);
                              }},
                         createHouseAccountFormDefinition())
    , openAndArchivedAccountTabs(new SingleChoiceButtonBar({"house_accounts_open", "house_accounts_filed"}))
{
    insertWidgetAtTop(openAndArchivedAccountTabs);
    connect(form, &ActionList::statesUpdated, openAndArchivedAccountTabs,
            [this] { openAndArchivedAccountTabs->setEnabled(!form->isEditing()); });
    connect(openAndArchivedAccountTabs, &SingleChoiceButtonBar::changedByUser, list, &ListView::refilterLoadedRows);
    connect(list->grid, &Grid::rowActivated, form, [this] {
        constexpr auto openFolioAction = "account";
        form->run(openFolioAction);
    });
}

HMasterClient::Form::Table HMasterClient::createHouseAccountFormDefinition()
{
    auto *payCode = new SuggestDataInput(SuggestAdvancedPayMent, [](const QString &input) {
        return LocalDBUtil::suggestPayWays(input, offeredPaymentMethodsFilter);
    });
    auto *beginInput = new DateTimeField, *endInput = new DateTimeField;
    const auto isEndAfterBegin = [=] { return beginInput->selectedDate() < endInput->selectedDate(); };
    // If the user enters a later begin, the end moves with it. An end before the begin is an error.
    const auto moveEndAfterBegin = [=] {
        if (!isEndAfterBegin())
            endInput->setSelectedDate(beginInput->selectedDate().addDays(1));
    };
    const auto rejectEndBeforeBegin = [=] {
        if (!isEndAfterBegin())
            rejectField(endInput, "end_time_not_el_start_time");
    };
    const auto isOpen = [](const FMasterDto &account) { return !account.isHistory(); };
    return {
        .fields = {{"masterGuest.name", "ar_client_name", new QLineEdit,
                    FieldRules{.check = required("namenick_not_null")}},
                   {"masterBase.payCode", "pay_code_gridColumn_vy_print_account", payCode,
                    FieldRules{.check = required("pay_type_not_null")}},
                   {"masterBase.arr", "begin_date_colon", beginInput,
                    FieldRules{.check = errorUnless("start_time_not_eg_end_time", isEndAfterBegin),
                               .onEdited = moveEndAfterBegin}},
                   {"masterBase.dep", "end_date_colon", endInput, FieldRules{.onEdited = rejectEndBeforeBegin}},
                   {"masterGuest.street", "address_colon", new QLineEdit},
                   {"masterGuest.phone", "phone_no", new QLineEdit},
                   {"masterBase.market", "market", new CodeBaseInput("market_code"),
                    FieldRules{.check = required("market_not_null"), .unknownCodeError = "market_input_illeg"}},
                   {"masterBase.src", "simple_m_src", new CodeBaseInput("src_code"),
                    FieldRules{.check = required("sourse_not_null"), .unknownCodeError = "sourse_code_input_illeg"}},
                   {"masterBase.isPermanent", "house_accounts_permanent", new CheckBoxX},
                   {"masterBase.remark", "remark", new TextAreaCanEnter, FieldRules{.takesWholeRow = true}}},
        .createRecord = createHouseAccountRecord,
        .addPermission = "master!!h!a",
        .editPermission = "master!!h!m",
        .isRecordEditable = isOpen,
        .additionalActions = {{.caption = "account",
                               .icon = "bill",
                               .isEnabled = [](const FMasterDto &account) { return !account.isNew(); },
                               .permission = "act!h!billing",
                               .execute = [this](const FMasterDto &account) { openFolio(account); }},
                              createReturnToHomeScreenAction<FMasterDto>()},
        .recordStore = {.find =
                            [this](const FMasterDto &record, const auto &found) {
                                const bool isArchived = showsArchivedAccounts();
                                StayDesk::load(record.masterBase.id, isArchived, found,
                                               createFaultMessageCallback(contextWhileOpen()));
                            },
                        .add =
                            [](const FMasterDto &account, const SavedCallback &saved) {
                                const FMasterDto noRecord; // because the account is new
                                saveHouseAccount(account, noRecord, saved);
                            },
                        .update = saveHouseAccount,
                        .key = "masterBase.id",
                        .deletedRecordError = "this_exp_acc_not_exist_or_delete"},
        .changeInfoRecordName = "masterBase"};
}

void HMasterClient::openFolio(const FMasterDto &account)
{
    constexpr auto openAccountScreen = StayScreenChoice::CheckIn; // the check-in screen contains the folio
    openStay(account.masterBase.id, showsArchivedAccounts() ? StayScreenChoice::ArchivedStay : openAccountScreen);
}

bool HMasterClient::showsArchivedAccounts() const { return openAndArchivedAccountTabs->selectedIndex() == Archived; }
