#include "screens/rooms/doorcard/staff_cards_client.h"

#include "base/date_utils.h"
#include "device/commands.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "local/store/key_value_store.h"
#include "ui/dates/date_inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

using namespace DoorcardFacadeService;

namespace {

constexpr int lockTimeCardValiditySeconds = 5 * 60;
enum StaffCardType { Manager, LockTime, LockSetting }; // in the order of staffCardKinds

QList<FormField> createEncoderFields()
{
    return {{"port", "staff_card_port", new QLineEdit, {.check = required("staff_card_port_missing")}},
            {"no", "staff_card_code", new QLineEdit, {.check = required("staff_card_code_missing")}}};
}

QList<FormField> createPeriodAndEncoderFields()
{
    return QList<FormField>{
               {"begin", "door_card_begin_date", new DateTimeField, {.check = required("staff_card_begin_missing")}},
               {"end", "door_card_end_date", new DateTimeField, {.check = required("staff_card_end_missing")}}} +
           createEncoderFields();
}

// Fetches the hotel's rules for this type of card, such as the maximum number of cards.
void fetchStaffCardRules(int cardType, const Callback<std::optional<DoorcardConfig>> &found)
{
    const auto requiredFlag = QStringLiteral("F"); // the server expects it; its meaning isn't known
    findDoorcardConfigByType(staffCardKinds[cardType].settingsCode, requiredFlag, found);
}

QString successTitle(EncoderReply::Operation operation)
{
    if (operation == EncoderReply::WriteCard)
        return Language::text("write_card_success");
    return Language::text(operation == EncoderReply::ReadCard ? "read_card_success" : "logout_card_success");
}

} // namespace

DoorcardMakeClient::DoorcardMakeClient()
    : cardForms(new QStackedWidget)
    , madeCardCountLabel(new QLabel)
    , doorLockRoomInput(new QLineEdit)
{
    QStringList cardTypeCaptions;
    for (const auto &card : staffCardKinds)
        cardTypeCaptions.append(card.caption);
    cardTypeButtons = new SingleChoiceButtonBar(cardTypeCaptions);
    createForms();
    connect(cardTypeButtons, &SingleChoiceButtonBar::changedByUser, this, &DoorcardMakeClient::selectCardType);
    connect(cardTypeButtons, &SingleChoiceButtonBar::selectionFinished, this, &DoorcardMakeClient::focusCurrentForm);
    Column{Row{noMargin, cardTypeButtons, stretch, madeCardCountLabel}, cardForms, createOperationButtons(), stretch}
        .attachTo(this);
}

void DoorcardMakeClient::createForms()
{
    const auto createTextField = [](const char *field, const char *caption, const char *missing) {
        return FormField{field, caption, new QLineEdit, {.check = required(missing)}};
    };
    fieldsByCardType[Manager] = new FieldTable(this, createPeriodAndEncoderFields());
    fieldsByCardType[LockTime] = new FieldTable(this, createPeriodAndEncoderFields());
    fieldsByCardType[LockSetting] = new FieldTable(
        this, QList<FormField>{{"rmno",
                                "room_no",
                                doorLockRoomInput,
                                {.check = required("write_roomno"), .onEdited = [this] { fetchLockOfRoom(); }}},
                               createTextField("buildingName", "staff_card_building", "staff_card_building_missing"),
                               createTextField("floorName", "staff_card_floor", "staff_card_floor_missing"),
                               createTextField("lockNo", "door_lock_no", "staff_card_lock_missing")} +
                  createEncoderFields());
    for (auto *table : fieldsByCardType) {
        auto *cardPage = new QWidget;
        Column{noMargin, table->form(TwoFieldsPerLine), stretch}.attachTo(cardPage);
        cardForms->addWidget(cardPage);
    }
    cardForms->setMaximumWidth(Theme::size(720));
}

QLayout *DoorcardMakeClient::createOperationButtons()
{
    Row actions{noMargin};
    const std::pair<const char *, QLatin1String> operations[] = {{"door_card_make", DoorCardOperation::Write},
                                                                 {"door_card_read", DoorCardOperation::Read},
                                                                 {"door_card_cancel", DoorCardOperation::Cancel}};
    for (const auto &[caption, operation] : operations) {
        // The whole form is validated for every operation, although only writing a card needs the dates and the lock.
        auto *button = createPushButton(caption, this, [this, operation = QString(operation)] {
            FieldTable::submit({fieldsByCardType[selectedCardType]},
                               {contextWhileOpen(), [=, this] { validateAndSendToEncoder(operation); }});
        });
        actions->addWidget(button);
        const bool isMainOperation = operation == DoorCardOperation::Write;
        if (isMainOperation) {
            setStyleClass(button, "primary");
            setDefaultButton(button);
        }
    }
    actions->addStretch();
    return actions;
}

void DoorcardMakeClient::opened()
{
    const auto storedEncoderSetting = [](const char *item) {
        return EncryptedLocalStoreUtil::getItem(QLatin1String(item));
    };
    for (auto *table : fieldsByCardType) {
        table->set("port", storedEncoderSetting("fserver_doorcard_port"));
        table->set("no", storedEncoderSetting("fserver_doorcard_no"));
    }
    cardTypeButtons->setSelectedIndex(Manager);
    selectCardType(Manager);
    focusCurrentForm();
}

// Focuses the first field, or the one after the dates, because the dates are filled in already.
void DoorcardMakeClient::focusCurrentForm()
{
    const auto *fieldToFocus = selectedCardType == LockSetting ? "rmno" : "port";
    fieldsByCardType[selectedCardType]->control(fieldToFocus)->setFocus(Qt::TabFocusReason);
}

void DoorcardMakeClient::selectCardType(int index)
{
    selectedCardType = index;
    cardForms->setCurrentIndex(index);
    updatePeriodAndCardCount();
}

// Fills in when the next card is valid, and shows how many manager cards were made.
void DoorcardMakeClient::updatePeriodAndCardCount()
{
    madeCardCountLabel->clear();
    const auto now = DateUtils::localTime();
    if (selectedCardType == LockTime)
        showCardPeriod({now, now.addSecs(lockTimeCardValiditySeconds)});
    if (selectedCardType == Manager) {
        // The hotel's rules say how long such a card is valid.
        const auto applyRules = [this](const std::optional<DoorcardConfig> &rules) { applyManagerCardRules(rules); };
        fetchStaffCardRules(Manager, {contextWhileOpen(), latestRulesRequest(applyRules)});
    }
}

void DoorcardMakeClient::applyManagerCardRules(const std::optional<DoorcardConfig> &rules)
{
    if (selectedCardType != Manager) // the user has selected another type meanwhile
        return;
    showCardPeriod(managerCardValidity(rules, DateUtils::localTime()));
    if (rules)
        madeCardCountLabel->setText(Language::text("staff_card_made", rules->makedNum));
}

void DoorcardMakeClient::showCardPeriod(const CardValidity &period)
{
    fieldsByCardType[selectedCardType]->set("begin", period.begin);
    fieldsByCardType[selectedCardType]->set("end", period.end);
}

// Fetches the lock of the room in the form. Clears the data of the previous lock first.
void DoorcardMakeClient::fetchLockOfRoom()
{
    auto *lockFields = fieldsByCardType[LockSetting];
    lockOfEnteredRoom.reset();
    for (const auto *field : {"buildingName", "floorName", "lockNo"})
        lockFields->set(field, QString());
    const auto rmno = lockFields->text("rmno");
    if (rmno.isEmpty())
        return latestRoomLockRequest.discardPending(); // the reply for the previous room
    const auto showLock = [this, lockFields](const std::optional<DoorcardMapDto> &found) {
        if (!found)
            return showMissingRoomLockError();
        lockOfEnteredRoom = found;
        lockFields->set("buildingName", found->buildingName);
        lockFields->set("floorName", found->floorName);
        lockFields->set("lockNo", found->lockNo);
    };
    getDoorcardMapDtoByRmno(rmno, {contextWhileOpen(), latestRoomLockRequest(showLock)});
}

void DoorcardMakeClient::showMissingRoomLockError()
{
    rejectField(doorLockRoomInput, Language::text("door_card_no_lock", doorLockRoomInput->text()));
}

void DoorcardMakeClient::validateAndSendToEncoder(const QString &operation)
{
    auto *cardFields = fieldsByCardType[selectedCardType];
    if (selectedCardType == LockSetting && !lockOfEnteredRoom)
        return showMissingRoomLockError();
    const bool hasPeriod = selectedCardType != LockSetting;
    if (hasPeriod && cardFields->value("end").toDateTime() <= cardFields->value("begin").toDateTime()) {
        rejectField(cardFields->control("end"), "staff_card_times_error");
        return;
    }
    const auto checkRulesAndSend = [this, operation,
                                    requestedType = selectedCardType](const std::optional<DoorcardConfig> &rules) {
        if (requestedType != selectedCardType) // the user has selected another type meanwhile
            return;
        if (!rules)
            TheAlert::show(Language::text("staff_card_no_rules"));
        else if (operation == DoorCardOperation::Write && !canMakeMoreStaffCards(*rules))
            // `makeNum` is the maximum number of cards.
            TheAlert::show(Language::text("staff_card_limit", rules->makeNum), Language::text("write_card_error"));
        else
            sendCardCommandToEncoder(operation, *rules);
    };
    fetchStaffCardRules(selectedCardType, {contextWhileOpen(), checkRulesAndSend});
}

void DoorcardMakeClient::sendCardCommandToEncoder(const QString &operation, const DoorcardConfig &rules)
{
    const auto *cardFields = fieldsByCardType[selectedCardType];
    const auto cardKind = staffCardKinds[selectedCardType];
    constexpr auto newCard = "1"; // the encoder's code, which is also sent to read or cancel a card
    DoorCardData encoderJob{.cardType = newCard};
    if (selectedCardType == LockSetting) {
        encoderJob.rmno = cardFields->text("rmno");
        encoderJob.lockNo = cardFields->text("lockNo"); // the user may have edited it
        // For guest cards, `lotno` is the card's serial number. Here, it is the lock's number as stored on the server.
        encoderJob.lotno = lockOfEnteredRoom->lockNo;
        encoderJob.building = lockOfEnteredRoom->building;
        encoderJob.floor = lockOfEnteredRoom->floor;
    } else {
        encoderJob.arr = cardFields->value("begin").toDateTime();
        encoderJob.dep = cardFields->value("end").toDateTime();
    }
    const StaffDoorCard staffCard{cardKind.encoderCode, cardFields->text("port"), cardFields->text("no"),
                                  rules.doorcardType};
    // The card is counted and logged even if the encoder replies after the screen was closed.
    const auto handleReply = [cardKind, rules, self = QPointer(this)](const EncoderReply &reply) {
        if (!reply.isDone) {
            if (!reply.errorText.isEmpty()) // empty if the user has already been told that nothing could be sent
                TheAlert::show(reply.errorText);
            return;
        }
        const auto showSuccess = [self, reply, title = successTitle(reply.operation)] {
            TheAlert::show(reply.remark.isEmpty() ? title : reply.remark, title);
            const bool isCardCountChanged = reply.operation != EncoderReply::ReadCard;
            if (self && self->openFlag() && isCardCountChanged)
                self->updatePeriodAndCardCount();
        };
        logStaffCardOperation(cardKind, rules, reply, {UserManager::sessionContext(), showSuccess});
    };
    const auto &handleLateReply = handleReply;
    DoorCardManager::instance()->encoder.sendCommand(IntSocketUtil::doorCard(operation, encoderJob, staffCard),
                                                     EncoderLink::StaffCardGateway, handleReply, handleLateReply);
}
