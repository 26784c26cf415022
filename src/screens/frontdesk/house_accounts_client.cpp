#include "screens/frontdesk/house_accounts_client.h"

#include "app/action_views.h"
#include "app/open_stay.h"
#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/staff/session.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/system/constants.h"
#include "local/codes/pay_ways.h"
#include "screens/stay/stay_save.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/lists/list_view.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QLabel>
#include <QLineEdit>

namespace {

// The front desk takes everything that the hotel knows.
const LocalDBUtil::PaymentFilter everyPayment{.terminal = true, .members = true, .receivables = true, .scope = "F"};

struct Desk
{
    bool editing;
};
QString byWhom(const QString &user, const QDateTime &time) { return (user + u' ' + DateUtils::format(time)).trimmed(); }
auto when(bool editing)
{
    return [editing](const Desk &desk) { return desk.editing == editing; };
}

} // namespace

HMasterClient::HMasterClient()
    : created(new QLabel)
    , modified(new QLabel)
    , tabs(new ButtonBar({"house_accounts_open", "house_accounts_filed"}))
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
    const QList<QByteArray> shown{"shown"};
    fields = new FieldTable(
        this, {{"masterGuest.name", "name", new QLineEdit, {.check = required("namenick_not_null"), .locks = shown}},
               {"masterBase.payCode",
                "pay_code_gridColumn_vy_print_account",
                payCode,
                {.check = required("pay_type_not_null"), .locks = shown}},
               {"masterBase.arr",
                "begin_date_colon",
                arr,
                {.check =
                     [dep](const QVariant &from) {
                         return QString(from.toDateTime() < dep->selectedDate() ? "" : "start_time_not_eg_end_time");
                     },
                 .locks = shown,
                 .edited =
                     [arr, dep] {
                         if (arr->selectedDate() >= dep->selectedDate())
                             dep->setSelectedDate(arr->selectedDate().addDays(1));
                     }}},
               {"masterBase.dep",
                "end_date_colon",
                dep,
                {.locks = shown,
                 .edited =
                     [arr, dep] {
                         if (arr->selectedDate() >= dep->selectedDate())
                             refuseField(dep, "end_time_not_el_start_time");
                     }}},
               {"masterGuest.street", "address_colon", new QLineEdit, {.locks = shown}},
               {"masterGuest.phone", "phone_no", new QLineEdit, {.locks = shown}},
               {"masterBase.market",
                "market",
                market,
                {.check = known("market_not_null", "market_input_illeg", market), .locks = shown}},
               {"masterBase.src",
                "simple_m_src",
                source,
                {.check = known("sourse_not_null", "sourse_code_input_illeg", source), .locks = shown}},
               {"masterBase.isPermanent", "house_accounts_permanent", new CheckBox, {.locks = shown}},
               {"masterBase.remark", "remark", new TextAreaCanEnter, {.locks = shown, .wide = true}},
               {{}, "create_colon", created},
               {{}, "modify_colon", modified}});
    actions = new Actions<Desk>(
        this,
        {{.caption = "add_label",
          .icon = "add",
          .shows = when(false),
          .right = "master!!h!a",
          .call = [this](const Desk &, const Done &) { begin(); }},
         {.caption = "modify_label",
          .icon = "edit",
          .shows = when(false),
          .works = [this](const Desk &) { return !account.isNew() && !account.isHistory(); },
          .right = "master!!h!m",
          .call = [this](const Desk &, const Done &) { edit(true); }},
         {.caption = "account",
          .icon = "bill",
          .shows = when(false),
          .works = [this](const Desk &) { return !account.isNew(); },
          .right = "act!h!billing",
          .call =
              [this](const Desk &, const Done &) {
                  openStay(account.masterBase.id, isHistory() ? OpenStay::History : OpenStay::InHouse);
              }},
         {.caption = "save",
          .icon = "save",
          .keys = 'S',
          .shows = when(true),
          .call = [this](const Desk &, const Done &) { save(); }},
         {.caption = "cancelLabel",
          .icon = "undo",
          .shows = when(true),
          .call = [this](const Desk &, const Done &) { cancel(); }},
         {.caption = "quit",
          .icon = "back",
          .shows = when(false),
          .call = [](const Desk &, const Done &) { Views::openClient(StaticConst::CLIENT_HOME); }}},
        [this] { return Desk{editing}; });
    Column{tabs, Row{{list, 1}, {Column{noMargin, fields->form(2), stretch, new ActionBar(actions)}, 2}}}.attachTo(
        this);

    connect(tabs, &ButtonBar::changed, list, &ListView::refill);
    connect(list, &ListView::filled, this, [this] {
        const auto *rows = list->grid->model();
        const int shown = rows->find(QVariantMap{{"id", account.masterBase.id.toString()}}); // a new one isn't selected
        if (shown >= 0 && shown == rows->find(list->grid->selectedItem()))
            load();
        else if (rows->rowCount() > 0)
            list->grid->selectRow(std::max(0, shown));
        else if (!editing)
            show({});
    });
    connect(list->grid, &Grid::rowsSelected, this, &HMasterClient::load);
    connect(list->grid, &Grid::picked, this, [this] { actions->run("account"); });
}

bool HMasterClient::isHistory() const { return tabs->selectedIndex() == 1; }

void HMasterClient::opened()
{
    edit(false);
    refresh();
    list->setFocus();
}

void HMasterClient::refresh()
{
    if (!editing) // what is being typed stays
        list->reload();
}

void HMasterClient::load()
{
    const auto row = list->grid->selectedItem();
    if (editing || !row.isValid())
        return;
    StayDesk::load(value(row, "id").toDouble(), isHistory(),
                   {whileOpen(), latestAccount([this](const std::optional<FMasterDto> &found) {
                        if (found)
                            show(*found);
                        else
                            TheAlert::show(Language::text("this_exp_acc_not_exist_or_delete"));
                    })},
                   tellFault(whileOpen()));
}

void HMasterClient::show(const FMasterDto &shown)
{
    account = shown;
    fields->show(account);
    const auto &base = account.masterBase;
    created->setText(byWhom(base.createUser, base.createDatetime));
    modified->setText(byWhom(base.modifyUser, base.modifyDatetime));
    actions->refresh();
}

void HMasterClient::edit(bool isEditing)
{
    editing = isEditing;
    latestAccount.forget();
    fields->lock("shown", !editing);
    list->setEnabled(!editing);
    tabs->setEnabled(!editing);
    actions->refresh();
    if (auto *name = static_cast<QLineEdit *>(fields->control("masterGuest.name")); editing) {
        name->setFocus();
        name->selectAll();
    }
}

void HMasterClient::begin()
{
    auto fresh = DataUtil::generateInitFMasterDto();
    auto &base = fresh.masterBase;
    base.sta = StaySta::IN_HOUSE;
    base.rsvClass = StayClass::HOUSE_ACCOUNT;
    base.arr = DateUtils::localTime();
    base.dep = base.arr.addDays(365);
    fresh.masterGuest.name2 = fresh.masterGuest.name;
    show(fresh);
    edit(true);
}

void HMasterClient::save()
{
    if (!fields->check())
        return;
    auto typed = account;
    fields->take(typed);
    StayDesk::save(typed, account,
                   {whileOpen(),
                    [this](const FMasterDto &saved) {
                        account = saved;
                        edit(false);
                        refresh();
                    }},
                   {whileOpen(), [this](const Fault &fault) {
                        tellNotSaved(fault, {whileOpen(), [this] { save(); }});
                    }});
}

void HMasterClient::cancel()
{
    edit(false);
    if (account.isNew())
        refresh();
    else
        load();
}
