#include "screens/frontdesk/house_accounts_client.h"

#include "app/open_stay.h"
#include "app/record_form.h"
#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/staff/session.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/pay_ways.h"
#include "screens/stay/stay_save.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/button_bar.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QLineEdit>

namespace {

// The front desk takes everything that the hotel knows.
const LocalDBUtil::PaymentFilter everyPayment{.terminal = true, .members = true, .receivables = true, .scope = "F"};

FMasterDto newAccount()
{
    auto account = DataUtil::generateInitFMasterDto();
    auto &base = account.masterBase;
    base.sta = StaySta::IN_HOUSE;
    base.rsvClass = StayClass::HOUSE_ACCOUNT;
    base.arr = DateUtils::localTime();
    base.dep = base.arr.addDays(365);
    account.masterGuest.name2 = account.masterGuest.name;
    return account;
}

} // namespace

HMasterClient::HMasterClient()
    : tabs(new ButtonBar({"house_accounts_open", "house_accounts_filed"}))
    , list(new ListView({.source = "list_hmaster_f",
                         .columns = {{"name", "name", 170}, {"dep", "leaving", 90, GridColumn::Text, "YYYY-MM-DD"}},
                         .show = [this](QVariantList rows) {
                             rows.removeIf([wanted = isHistory() ? "H" : "D"](const QVariant &row) {
                                 return value(row, "master_class").toString() != QLatin1String(wanted);
                             });
                             return rows;
                         }}))
{
    setRefreshEnable(true);
    auto *payCode = new SuggestDataInput(SuggestAdvancedPayMent, [](const QString &typed, const SuggestAnswer &answer) {
        answer(typed.isEmpty() ? LocalDBUtil::getPayWay2(everyPayment) : LocalDBUtil::getPayWay3(typed, everyPayment));
    });
    const auto known = [](const char *empty, const char *unknown, SuggestDataInput *field) {
        return [=](const QVariant &code) {
            return QString(code.toString().isEmpty() ? empty : field->isKnown() ? "" : unknown);
        };
    };
    auto *market = new CodeBaseInput("market_code"), *source = new CodeBaseInput("src_code");
    auto *arr = new DateTimeField, *dep = new DateTimeField;
    auto *created = new QLabel, *modified = new QLabel; // by whom and when
    form = new RecordForm<FMasterDto>(
        this,
        {.fields = {{"masterGuest.name", "name", new QLineEdit, {.check = required("namenick_not_null")}},
                    {"masterBase.payCode",
                     "pay_code_gridColumn_vy_print_account",
                     payCode,
                     {.check = required("pay_type_not_null")}},
                    {"masterBase.arr",
                     "begin_date_colon",
                     arr,
                     {.check =
                          [dep](const QVariant &from) {
                              return QString(from.toDateTime() < dep->selectedDate() ? ""
                                                                                     : "start_time_not_eg_end_time");
                          },
                      .edited =
                          [arr, dep] {
                              if (arr->selectedDate() >= dep->selectedDate())
                                  dep->setSelectedDate(arr->selectedDate().addDays(1));
                          }}},
                    {"masterBase.dep",
                     "end_date_colon",
                     dep,
                     {.edited =
                          [arr, dep] {
                              if (arr->selectedDate() >= dep->selectedDate())
                                  refuseField(dep, "end_time_not_el_start_time");
                          }}},
                    {"masterGuest.street", "address_colon", new QLineEdit},
                    {"masterGuest.phone", "phone_no", new QLineEdit},
                    {"masterBase.market",
                     "market",
                     market,
                     {.check = known("market_not_null", "market_input_illeg", market)}},
                    {"masterBase.src",
                     "simple_m_src",
                     source,
                     {.check = known("sourse_not_null", "sourse_code_input_illeg", source)}},
                    {"masterBase.isPermanent", "house_accounts_permanent", new CheckBox},
                    {"masterBase.remark", "remark", new TextAreaCanEnter, {.wide = true}},
                    {{}, "create_colon", created},
                    {{}, "modify_colon", modified}},
         .actions = {{.caption = "add_label",
                      .icon = "add",
                      .right = "master!!h!a",
                      .call = [this](const FMasterDto &, const Done &) { form->edit(newAccount()); }},
                     {.caption = "modify_label",
                      .icon = "edit",
                      .works = [](const FMasterDto &account) { return !account.isNew() && !account.isHistory(); },
                      .right = "master!!h!m",
                      .call = [this](const FMasterDto &account, const Done &) { form->edit(account); }},
                     {.caption = "account",
                      .icon = "bill",
                      .works = [](const FMasterDto &account) { return !account.isNew(); },
                      .right = "act!h!billing",
                      .call =
                          [this](const FMasterDto &account, const Done &) {
                              openStay(account.masterBase.id, isHistory() ? OpenStay::History : OpenStay::InHouse);
                          }},
                     quitAction<FMasterDto>()},
         .save = [this](const FMasterDto &typed, const FMasterDto &before, const Reply<FMasterDto> &saved) {
             const auto again = [this] { form->run("save"); };
             StayDesk::save(typed, before, {whileOpen(), saved}, {whileOpen(), [=, this](const Fault &fault) {
                                                                      tellNotSaved(fault, {whileOpen(), again});
                                                                  }});
         }});
    const auto load = [this](const QVariant &row, const Reply<FMasterDto> &show) {
        const auto found = [show](const std::optional<FMasterDto> &account) {
            if (account)
                show(*account);
            else
                TheAlert::show(Language::text("this_exp_acc_not_exist_or_delete"));
        };
        StayDesk::load(value(row, "id").toDouble(), isHistory(), {whileOpen(), found}, tellFault(whileOpen()));
    };
    form->follow(list, load, "masterBase.id");
    connect(form, &ActionList::refreshed, this, [=, this] {
        const auto &base = form->shown().masterBase;
        created->setText(base.created());
        modified->setText(base.modified());
        tabs->setEnabled(!form->isEdited());
    });
    connect(list->grid, &Grid::picked, this, [this] { form->run("account"); });
    connect(tabs, &ButtonBar::changed, list, &ListView::refill);
    Column{tabs, Row{{list, 1}, {Column{noMargin, form->fields->form(2), stretch, new ActionBar(form)}, 2}}}.attachTo(
        this);
}

bool HMasterClient::isHistory() const { return tabs->selectedIndex() == 1; }

void HMasterClient::opened()
{
    if (form->isEdited())
        form->read();
    refresh();
    list->setFocus();
}

void HMasterClient::refresh()
{
    if (!form->isEdited()) // what is being typed stays
        list->reload();
}
