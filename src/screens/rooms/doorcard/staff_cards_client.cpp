#include "screens/rooms/doorcard/staff_cards_client.h"

#include "base/date_utils.h"
#include "device/commands.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "local/store/key_value_store.h"
#include "ui/dates/date_inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

using namespace DoorcardFacadeService;

namespace {

enum CardType { Manager, Time, Setting };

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
    , madeCountLabel(new QLabel)
    , roomInput(new QLineEdit)
{
    QStringList captions;
    for (const auto &card : staffCards)
        captions.append(card.caption);
    cardTypeButtons = new ButtonBar(captions);
    const auto textField = [](const char *field, const char *caption, const char *missing) {
        return FormField{field, caption, new QLineEdit, {.check = required(missing)}};
    };
    fieldTables[Manager] = new FieldTable(this, periodFields());
    fieldTables[Time] = new FieldTable(this, periodFields());
    fieldTables[Setting] = new FieldTable(
        this,
        QList<FormField>{
            {"rmno", "room_no", roomInput, {.check = required("write_roomno"), .onEdited = [this] { findLock(); }}},
            textField("buildingName", "staff_card_building", "staff_card_building_missing"),
            textField("floorName", "staff_card_floor", "staff_card_floor_missing"),
            textField("lockNo", "door_lock_no", "staff_card_lock_missing")} +
            encoderFields());
    for (auto *table : fieldTables) {
        auto *page = new QWidget;
        Column{noMargin, table->form(2), stretch}.attachTo(page);
        forms->addWidget(page);
    }

    Row actions{noMargin};
    const std::pair<const char *, const char *> operations[] = {
        {"door_card_make", "10"}, {"door_card_read", "20"}, {"door_card_cancel", "30"}};
    for (const auto &[caption, operation] : operations) {
        auto *button = pushButton(caption, this, [this, operation = QString::fromLatin1(operation)] {
            FieldTable::submit({fieldTables[cardType]}, {openContext(), [=, this] { runOperation(operation); }});
        });
        actions->addWidget(button);
        if (!defaultButton()) {
            setStyleClass(button, "primary");
            setDefaultButton(button);
        }
    }
    actions->addStretch();
    forms->setMaximumWidth(Theme::size(720));
    connect(cardTypeButtons, &ButtonBar::changed, this, &DoorcardMakeClient::selectCardType);
    connect(cardTypeButtons, &ButtonBar::pressed, this, &DoorcardMakeClient::focusForm);
    Column{Row{noMargin, cardTypeButtons, stretch, madeCountLabel}, forms, actions, stretch}.attachTo(this);
}

void DoorcardMakeClient::opened()
{
    const auto storedSetting = [](const char *item) { return EncryptedLocalStoreUtil::getItem(QLatin1String(item)); };
    for (auto *table : fieldTables) {
        table->set("port", storedSetting("fserver_doorcard_port"));
        table->set("no", storedSetting("fserver_doorcard_no"));
    }
    cardTypeButtons->setSelectedIndex(Manager);
    selectCardType(Manager);
    focusForm();
}

// Focuses the first field that isn't prefilled.
void DoorcardMakeClient::focusForm()
{
    fieldTables[cardType]->control(cardType == Setting ? "rmno" : "port")->setFocus(Qt::TabFocusReason);
}

void DoorcardMakeClient::selectCardType(int index)
{
    cardType = index;
    forms->setCurrentIndex(index);
    madeCountLabel->clear();
    const auto now = DateUtils::localTime();
    if (cardType == Time)
        showPeriod({now, now.addSecs(5 * 60)});
    if (cardType == Manager)
        findDoorcardConfigByType({}, staffCards[cardType].ruleCode, "F",
                                 {openContext(), latestRules([this](const std::optional<DoorcardConfig> &rules) {
                                      if (cardType == Manager)
                                          showRules(rules);
                                  })});
}

void DoorcardMakeClient::showRules(const std::optional<DoorcardConfig> &rules)
{
    showPeriod(managerCardValidity(rules, DateUtils::localTime()));
    if (rules)
        madeCountLabel->setText(LanguageUtil::getMessage(Language::text("staff_card_made"), rules->makedNum));
}

void DoorcardMakeClient::showPeriod(const CardValidity &period)
{
    fieldTables[cardType]->set("begin", period.begin);
    fieldTables[cardType]->set("end", period.end);
}

// Fetches the lock of the room in the form. Clears the data of the previous lock first.
void DoorcardMakeClient::findLock()
{
    auto *table = fieldTables[Setting];
    lock.reset();
    for (const auto *field : {"buildingName", "floorName", "lockNo"})
        table->set(field, QString());
    const auto rmno = table->text("rmno");
    if (rmno.isEmpty())
        return latestLock.discardPending();
    getDoorcardMapDtoByRmno({}, rmno, {openContext(), latestLock([=, this](const std::optional<DoorcardMapDto> &found) {
                                           if (!found)
                                               return showNoLockError();
                                           lock = found;
                                           table->set("buildingName", found->buildingName);
                                           table->set("floorName", found->floorName);
                                           table->set("lockNo", found->lockNo);
                                       })});
}

void DoorcardMakeClient::showNoLockError()
{
    rejectField(roomInput, LanguageUtil::getMessage(Language::text("door_card_no_lock"), roomInput->text()));
}

void DoorcardMakeClient::runOperation(const QString &operation)
{
    auto *table = fieldTables[cardType];
    if (cardType == Setting && !lock)
        return showNoLockError();
    if (cardType != Setting && table->value("end").toDateTime() <= table->value("begin").toDateTime())
        return void(rejectField(table->control("end"), "staff_card_times_error"));
    findDoorcardConfigByType(
        {}, staffCards[cardType].ruleCode, "F",
        {openContext(), [=, this, requestedType = cardType](const std::optional<DoorcardConfig> &rules) {
             if (requestedType != cardType)
                 return;
             if (!rules)
                 TheAlert::show(Language::text("staff_card_no_rules"));
             else if (operation == u"10" && !canMakeMoreCards(*rules))
                 TheAlert::show(LanguageUtil::getMessage(Language::text("staff_card_limit"), rules->makeNum),
                                Language::text("write_card_error"));
             else
                 sendToEncoder(operation, *rules);
         }});
}

void DoorcardMakeClient::sendToEncoder(const QString &operation, const DoorcardConfig &rules)
{
    const auto *table = fieldTables[cardType];
    const auto card = staffCards[cardType];
    DoorCardJob job{.cardType = "1"};
    if (cardType == Setting) {
        job.rmno = table->text("rmno");
        job.lockNo = table->text("lockNo");
        job.lotno = lock->lockNo;
        job.building = lock->building;
        job.floor = lock->floor;
    } else {
        job.arr = table->value("begin").toDateTime();
        job.dep = table->value("end").toDateTime();
    }
    const SpecialCard special{card.encoderCode, table->text("port"), table->text("no"), rules.doorcardType};
    const auto handleReply = [card, rules, self = QPointer(this)](const EncoderReply &reply) {
        if (!reply.isDone) {
            if (!reply.reason.isEmpty())
                TheAlert::show(reply.reason);
            return;
        }
        const auto title = Language::text(reply.operation == EncoderReply::Write  ? "write_card_success"
                                          : reply.operation == EncoderReply::Read ? "read_card_success"
                                                                                  : "logout_card_success");
        logStaffCard(card, rules, reply, {UserManager::sessionContext(), [=] {
                                              TheAlert::show(reply.remark.isEmpty() ? title : reply.remark, title);
                                              if (self && self->openFlag() && self->cardType != Setting &&
                                                  reply.operation != EncoderReply::Read)
                                                  self->selectCardType(self->cardType);
                                          }});
    };
    // The card is counted and logged even if the encoder replies after the screen was closed.
    DoorCardManager::instance()->encoder.send(IntSocketUtil::doorCard(operation, job, special),
                                              EncoderLink::StaffGateway, handleReply, handleReply);
}
