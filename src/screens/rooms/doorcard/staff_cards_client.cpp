#include "screens/rooms/doorcard/staff_cards_client.h"

#include "base/date_utils.h"
#include "device/commands.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "local/store/key_value_store.h"
#include "ui/dates/date_inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_table.h"
#include "ui/forms/refusal.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

using namespace DoorcardFacadeService;

namespace {

enum Kind { Manager, Time, Setting };

QList<FormField> encoderFields()
{
    return {{"port", "staff_card_port", new QLineEdit, {.check = required("staff_card_port_missing")}},
            {"no", "staff_card_code", new QLineEdit, {.check = required("staff_card_code_missing")}}};
}

QList<FormField> periodFields()
{
    return QList<FormField>{
               {"begin", "door_card_begin_date", new DateTimeField, {.check = required("staff_card_begin_missing")}},
               {"end", "door_card_end_date", new DateTimeField, {.check = required("staff_card_end_missing")}}} +
           encoderFields();
}

} // namespace

DoorcardMakeClient::DoorcardMakeClient()
    : forms(new QStackedWidget)
    , made(new QLabel)
    , room(new QLineEdit)
{
    QStringList captions;
    for (const auto &card : staffCards)
        captions.append(card.caption);
    kinds = new ButtonBar(captions);
    const auto text = [](const char *field, const char *caption, const char *missing) {
        return FormField{field, caption, new QLineEdit, {.check = required(missing)}};
    };
    tables[Manager] = new FieldTable(this, periodFields());
    tables[Time] = new FieldTable(this, periodFields());
    tables[Setting] = new FieldTable(
        this,
        QList<FormField>{
            {"rmno", "room_no", room, {.check = required("write_roomno"), .edited = [this] { findLock(); }}},
            text("buildingName", "staff_card_building", "staff_card_building_missing"),
            text("floorName", "staff_card_floor", "staff_card_floor_missing"),
            text("lockNo", "door_lock_no", "staff_card_lock_missing")} +
            encoderFields());
    for (auto *table : tables) {
        auto *page = new QWidget;
        Column{noMargin, table->form(2), stretch}.attachTo(page);
        forms->addWidget(page);
    }

    Row actions{noMargin};
    const std::pair<const char *, const char *> operations[] = {
        {"door_card_make", "10"}, {"door_card_read", "20"}, {"door_card_cancel", "30"}};
    for (const auto &[caption, operation] : operations) {
        auto *button = pushButton(caption, this, [this, operation = QString::fromLatin1(operation)] {
            FieldTable::submit({tables[kind]}, {whileOpen(), [=, this] { run(operation); }});
        });
        actions->addWidget(button);
        if (!defaultButton()) {
            setLook(button, "primary");
            setDefaultButton(button);
        }
    }
    actions->addStretch();
    forms->setMaximumWidth(Theme::size(720));
    connect(kinds, &ButtonBar::changed, this, &DoorcardMakeClient::choose);
    connect(kinds, &ButtonBar::pressed, this, &DoorcardMakeClient::focusForm);
    Column{Row{noMargin, kinds, stretch, made}, forms, actions, stretch}.attachTo(this);
}

void DoorcardMakeClient::opened()
{
    const auto stored = [](const char *item) { return EncryptedLocalStoreUtil::getItem(QLatin1String(item)); };
    for (auto *table : tables) {
        table->set("port", stored("fserver_doorcard_port"));
        table->set("no", stored("fserver_doorcard_no"));
    }
    kinds->setSelectedIndex(Manager);
    choose(Manager);
    focusForm();
}

// The times are proposed.
void DoorcardMakeClient::focusForm()
{
    tables[kind]->control(kind == Setting ? "rmno" : "port")->setFocus(Qt::TabFocusReason);
}

void DoorcardMakeClient::choose(int index)
{
    kind = index;
    forms->setCurrentIndex(index);
    made->clear();
    const auto now = DateUtils::localTime();
    if (kind == Time)
        showPeriod({now, now.addSecs(5 * 60)});
    if (kind == Manager)
        findDoorcardConfigByType({}, staffCards[kind].letter, "F",
                                 {whileOpen(), latestRules([this](const std::optional<DoorcardConfig> &rules) {
                                      if (kind == Manager)
                                          showRules(rules);
                                  })});
}

void DoorcardMakeClient::showRules(const std::optional<DoorcardConfig> &rules)
{
    showPeriod(managerPeriod(rules, DateUtils::localTime()));
    if (rules)
        made->setText(LanguageUtil::getMessage(Language::text("staff_card_made"), rules->makedNum));
}

void DoorcardMakeClient::showPeriod(const CardPeriod &period)
{
    tables[kind]->set("begin", period.begin);
    tables[kind]->set("end", period.end);
}

// What stood there belongs to another room.
void DoorcardMakeClient::findLock()
{
    auto *table = tables[Setting];
    lock.reset();
    for (const auto *field : {"buildingName", "floorName", "lockNo"})
        table->set(field, QString());
    const auto rmno = table->text("rmno");
    if (rmno.isEmpty())
        return latestLock.forget();
    getDoorcardMapDtoByRmno({}, rmno, {whileOpen(), latestLock([=, this](const std::optional<DoorcardMapDto> &found) {
                                           if (!found)
                                               return refuseRoom();
                                           lock = found;
                                           table->set("buildingName", found->buildingName);
                                           table->set("floorName", found->floorName);
                                           table->set("lockNo", found->lockNo);
                                       })});
}

void DoorcardMakeClient::refuseRoom()
{
    refuseField(room, LanguageUtil::getMessage(Language::text("door_card_no_lock"), room->text()));
}

void DoorcardMakeClient::run(const QString &operation)
{
    auto *table = tables[kind];
    if (kind == Setting && !lock)
        return refuseRoom();
    if (kind != Setting && table->value("end").toDateTime() <= table->value("begin").toDateTime())
        return void(refuseField(table->control("end"), "staff_card_times_error"));
    findDoorcardConfigByType({}, staffCards[kind].letter, "F",
                             {whileOpen(), [=, this, asked = kind](const std::optional<DoorcardConfig> &rules) {
                                  if (asked != kind)
                                      return;
                                  if (!rules)
                                      TheAlert::show(Language::text("staff_card_no_rules"));
                                  else if (operation == u"10" && !mayMakeMore(*rules))
                                      TheAlert::show(
                                          LanguageUtil::getMessage(Language::text("staff_card_limit"), rules->makeNum),
                                          Language::text("write_card_error"));
                                  else
                                      send(operation, *rules);
                              }});
}

void DoorcardMakeClient::send(const QString &operation, const DoorcardConfig &rules)
{
    const auto *table = tables[kind];
    const auto card = staffCards[kind];
    DoorCardJob job{.cardType = "1"};
    if (kind == Setting) {
        job.rmno = table->text("rmno");
        job.lockNo = table->text("lockNo");
        job.lotno = lock->lockNo;
        job.building = lock->building;
        job.floor = lock->floor;
    } else {
        job.arr = table->value("begin").toDateTime();
        job.dep = table->value("end").toDateTime();
    }
    const SpecialCard special{card.number, table->text("port"), table->text("no"), rules.doorcardType};
    const auto answered = [card, rules, self = QPointer(this)](const CardReply &reply) {
        if (!reply.isDone) {
            if (!reply.reason.isEmpty())
                TheAlert::show(reply.reason);
            return;
        }
        const auto title = Language::text(reply.operation == CardReply::Write  ? "write_card_success"
                                          : reply.operation == CardReply::Read ? "read_card_success"
                                                                               : "logout_card_success");
        bookStaffCard(card, rules, reply,
                      {UserManager::whileLoggedIn(), [=] {
                           TheAlert::show(reply.remark.isEmpty() ? title : reply.remark, title);
                           if (self && self->openFlag() && self->kind != Setting && reply.operation != CardReply::Read)
                               self->choose(self->kind);
                       }});
    };
    // A card of the staff is counted and logged, however late the encoder says that it is written.
    CardDesk::desk()->encoder.send(IntSocketUtil::doorCard(operation, job, special), EncoderLink::Special, answered,
                                   answered);
}
