#include "screens/stay/fields/room_fields.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/rate/pricing.h"
#include "hotel/reservation/blocks.h"
#include "hotel/room/room_conflict.h"
#include "hotel/room/room_service.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/codes/code_lists.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/forms/step_form.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QEvent>
#include <QLineEdit>

namespace {

// The buttons for the class of the stay. A day use is a stay by the hour.
enum StayClassButton { Overnight, DayUse, Long };
constexpr QLatin1String stayClassCodeByButton[] = {StayClass::ORDINARY, StayClass::DAY_USE, StayClass::LONG_STAY};

constexpr int maxDayUseHours = 23;

// Returns each room type once, because the server sends one row per rate code.
QVariantList uniqueRoomTypes(const QList<RoomTypeHourDto> &rows)
{
    QVariantList types;
    QSet<QString> seen;
    for (const auto &row : rows)
        if (!row.rmtype.trimmed().isEmpty() && !seen.contains(row.rmtype)) {
            seen.insert(row.rmtype);
            types.append(QVariantMap{{"code", row.rmtype},
                                     {"descript", row.descript},
                                     {"descriptEn", row.descriptEn},
                                     {"sellable", row.sellable},
                                     {"rate", SuggestLists::priceAndHoursText(QVariant::fromValue(row))}});
        }
    return types;
}

QVariantMap toDateFieldValues(const StayPeriod &period)
{
    return {{"nights", period.nights()}, {"hours", period.hoursRoundedUp()}, {"arr", period.arr}, {"dep", period.dep}};
}

} // namespace

void showRoomTypeFullHint(SuggestDataInput *rmtype, const QString &code)
{
    for (const auto &type : LocalDBUtil::getRoomType())
        if (type.code.compare(code, Qt::CaseInsensitive) == 0)
            showFieldHint(rmtype, Language::text("rmtype_full", type.code));
}

RoomFields::RoomFields(QObject *owner, ShownStay &stay, Pricing &pricing)
    : QObject(owner)
    , rbgRsvClass(new SingleChoiceButtonBar({"dayroom", "hourroom", "long_package"}))
    , livedayNum(new CusNumericStepper(0, maxLongStayNights))
    , stay(stay)
    , pricing(pricing)
    , dayuseHours(new CusNumericStepper(1, maxDayUseHours))
    , arrDf(new CDateInput)
    , depDf(new CDateInput)
    , arrTime(new TimeField)
    , depTime(new TimeField)
    , stayLengthFieldCaption(new ElidedLabel)
{
    createInputs();
    createDateFields();
    createRoomFields();
    createUpgradeAndChangeReasonFields();
    connectFields();
}

void RoomFields::createInputs()
{
    const auto fetchRoomTypes = [this](const SuggestedRecordsCallback &answer) {
        if (isBookedByHour()) {
            const auto answerEachTypeOnce = [answer](const QList<RoomTypeHourDto> &rows) {
                answer(uniqueRoomTypes(rows));
            };
            FRoomFacadeService::rateQueryHourRoom({this, answerEachTypeOnce});
            return;
        }
        RateQueryDto query;
        query.arr = selectedPeriod().arr;
        query.dateDayCount = selectedPeriod().nights();
        FRoomFacadeService::rateQuery(query, answer);
    };
    rmtypeInput = new SuggestDataInput(ResrvSuggestRoomTypeForSimple, fetchRoomTypes);
    upRmtypeInput = new SuggestDataInput(ResrvSuggestRoomTypeForSimple, fetchRoomTypes);
    rmnoInput = new SuggestDataInput(SuggestRmno, [this](const SuggestedRecordsCallback &answer) {
        RoomQueryDto query;
        query.staOcc = RoomOccupancy::VACANT;
        query.rmtype = rmtypeInput->text();
        query.arr = selectedPeriod().arr;
        query.dep = selectedPeriod().dep;
        FRoomFacadeService::listByRoomQuery(query, answer);
    });
    roomChgReason =
        new SuggestDataInput(SuggestCodeBase, [] { return LocalDBUtil::getCodeBaseByParentCode("upgrade_reason"); });
    for (auto *field : {rmtypeInput, rmnoInput})
        field->holdsFocusUntilLoaded = true; // the next fields depend on the room

    setTranslatedProperty(rbgRsvClass, "accessibleName", "stay_class");
    const auto setHorizontalStretch = [](QWidget *field, int stretch) {
        auto fieldSizePolicy = field->sizePolicy();
        fieldSizePolicy.setHorizontalStretch(stretch);
        field->setSizePolicy(fieldSizePolicy);
    };
    // Dates are longer than times.
    for (auto *date : {arrDf, depDf})
        setHorizontalStretch(date, 5);
    for (auto *time : {arrTime, depTime})
        setHorizontalStretch(time, 3);
}

void RoomFields::createDateFields()
{
    const auto isByHour = [this] { return isBookedByHour(); };
    const auto isByNight = [this] { return !isBookedByHour(); };
    const auto validateLongStayNights = [this](const QVariant &nights) {
        return isLongStay() ? longStayTooShortError(nights.toInt()) : QString();
    };
    const auto validateHours = [this](const QVariant &) {
        const auto period = selectedPeriod();
        return period.dep > period.arr ? pricing.dayUseDurationError(period) : QStringLiteral("time_input_error");
    };
    const auto validateOpeningHours = [this](const QVariant &) {
        return pricing.dayUseOpeningHoursError(selectedPeriod());
    };
    constexpr auto emptyText = "";
    // Date and time are entered in separate fields. updateFieldLocks() sets the reasons for which the fields are
    // locked.
    dateFields = new FieldTable(
        this, {{"nights",
                emptyText,
                livedayNum,
                {.check = validateLongStayNights,
                 .possibleLockReasons = {"departure"},
                 .isShown = isByNight,
                 .captionWidget = stayLengthFieldCaption}},
               {"hours",
                emptyText,
                dayuseHours,
                {.check = validateHours,
                 .possibleLockReasons = {"departure"},
                 .isShown = isByHour,
                 .isBesidePreviousField = true}},
               {"arr", "arriving_colon", arrDf, {.possibleLockReasons = {"arrival", "startsToday"}}},
               {"arr",
                emptyText,
                arrTime,
                {.check = validateOpeningHours, .possibleLockReasons = {"arrival"}, .isBesidePreviousField = true}},
               {"dep", "leaving_colon", depDf, {.possibleLockReasons = {"departure", "startsToday"}}},
               {"dep", emptyText, depTime, {.possibleLockReasons = {"departureTime"}, .isBesidePreviousField = true}}});
}

void RoomFields::createRoomFields()
{
    const auto hasRoomIfRequired = [this] {
        const bool isAssignedLater = !isBookedByHour() && stay->masterBase.sta == StaySta::RESERVED;
        return isAssignedLater || !rmnoInput->text().isEmpty();
    };
    roomFieldTable = new FieldTable(this, {{"rmtype",
                                            "room_type_colon",
                                            rmtypeInput,
                                            {.check = required("house_type_not_null"),
                                             .possibleLockReasons = {"all"},
                                             .onEdited = [this] { handleRoomTypeEdited(); }}},
                                           {"rmno",
                                            "room_no_colon",
                                            rmnoInput,
                                            {.check = errorUnless("house_no_not_null", hasRoomIfRequired),
                                             .possibleLockReasons = {"all"},
                                             .onEdited = [this] { handleRoomNumberEdited(); }}}});
}

void RoomFields::createUpgradeAndChangeReasonFields()
{
    auto *cancelUpgradeButton = new QPushButton;
    setText(cancelUpgradeButton, "cancelLabel");
    setStyleClass(cancelUpgradeButton, "link");
    connect(cancelUpgradeButton, &QPushButton::clicked, this, &RoomFields::confirmAndCancelUpgrade);

    const auto isUpgrade = [this] { return !stay->masterBase.upRmtype.isEmpty(); };
    const auto hasReason = [this] {
        return !roomChgReason->text().isEmpty() && roomChgReason->isEmptyOrAcceptedCode();
    };
    constexpr auto notInRecord = "", emptyText = "";
    upgradeAndChangeReasonFields = new FieldTable(
        this,
        {{"upRmtype", "house_uptype_colon", upRmtypeInput, {.possibleLockReasons = {"all"}, .isShown = isUpgrade}},
         {notInRecord,
          emptyText,
          cancelUpgradeButton,
          {.possibleLockReasons = {"all"}, .isShown = isUpgrade, .isBesidePreviousField = true}},
         {"upReason",
          "change_house_reason_colon",
          roomChgReason,
          {.check = errorUnless("change_house_reason_not_null", hasReason),
           .isShown = [this] { return isRoomChanged(); }}}});
}

void RoomFields::connectFields()
{
    connect(rbgRsvClass, &SingleChoiceButtonBar::changedByUser, this, &RoomFields::handleStayClassSelected);
    connect(rbgRsvClass, &SingleChoiceButtonBar::selectionFinished, this, [this] {
        QWidget *nextField = livedayNum;
        if (isBookedByHour()) // the price of a room type includes some hours, which are then filled in
            nextField = rmtypeInput;
        nextField->setFocus();
    });
    livedayNum->installEventFilter(this);
    // If the user types the number of nights that is already shown, the field doesn't change. But the user has chosen
    // this number, so it has to stay the same when the arrival changes.
    connect(livedayNum->findChild<QLineEdit *>(), &QLineEdit::textEdited, this,
            [this](const QString &nights) { selectedStayLength = {.nights = livedayNum->valueFromText(nights)}; });
    const auto forgetSelectedLength = [this] { selectedStayLength = {}; }; // the user enters a departure instead
    connect(depDf->findChild<QLineEdit *>(), &QLineEdit::textEdited, this, forgetSelectedLength);
    connect(dateFields, &FieldTable::edited, this, [this](const QByteArray &name) {
        if (name == "arr")
            handleArrivalEdited();
        else if (name == "dep")
            handleDepartureEdited();
        else
            handleStayLengthEdited();
    });
    connect(rmtypeInput, &SuggestDataInput::codeRejected, this, [this](const QString &code) {
        if (!isBookedByHour())
            showRoomTypeFullHint(rmtypeInput, code);
    });
    connect(rmnoInput, &SuggestDataInput::codeRejected, this,
            [this](const QString &code) { fetchAndShowRoomConflict(code, NumberNotOffered); });
    connect(&stay, &ShownStay::saveRejectedByServer, this,
            [this] { fetchAndShowRoomConflict(stay->masterBase.rmno, SaveRejected); });
    connect(&stay, &ShownStay::departureCorrectionRequested, this, [this] {
        StepContainer::findContaining(depTime)->showStepOf(depTime);
        depTime->setFocus(Qt::TabFocusReason);
    });
    connect(&pricing, &Pricing::stayDatesAdjustedToRate, this,
            [this] { dateFields->showChangesMadeOutsideForm(toDateFieldValues(pricing.pricedFields().stayPeriod())); });
    connect(&pricing, &Pricing::stayHoursIncreasedToMinimum, this, [this](double minimum) {
        showFieldHint(dayuseHours, Language::text("hours_at_least", minimum));
        stay.notifyRecordChanged(); // updates the summary
    });
}

bool RoomFields::isOnePageForm() const { return pricing.usesGuestType(); } // the other forms have no guest type

bool RoomFields::isBookedByHour() const { return rbgRsvClass->selectedIndex() == DayUse; }

// On the one-page form, a new day use always starts today, and its departure is calculated from the number of hours.
bool RoomFields::mustStartToday() const { return isBookedByHour() && stay->isNew() && isOnePageForm(); }

bool RoomFields::isLongStay() const { return rbgRsvClass->selectedIndex() == Long; }

StayPeriod RoomFields::selectedPeriod() const
{
    const auto dateTimeOf = [](const CDateInput *date, const TimeField *time) {
        return dateTimeAt(date->selectedDate().date(), time->selectedDate().time());
    };
    return {dateTimeOf(arrDf, arrTime), dateTimeOf(depDf, depTime)};
}

QTime RoomFields::loadedDepartureTime() const { return stay.loadedRecord().masterBase.dep.time(); }

void RoomFields::showDates(const StayPeriod &period)
{
    dateFields->show(toDateFieldValues(period));
    // A CDateInput contains either a DateField or a LightDateInput, whose calendar never offers past days. Each call
    // does nothing for the other kind.
    const QDate anyLaterDay;
    depDf->setSelectableRangeOfDateField({period.arr.date(), anyLaterDay});
    depDf->setMinimumDateOfLightDateInput(std::max(period.arr.date(), DateUtils::serverTime().date()));
}

void RoomFields::updateFieldsForStayClass()
{
    selectedStayLength = {};
    setCaption(stayLengthFieldCaption, isBookedByHour() ? "hour_colon" : "inlive_days_colon");
    // Screen readers announce the caption when this field gets the focus.
    stayLengthFieldCaption->setBuddy(isBookedByHour() ? dayuseHours : livedayNum);
    const auto period = pricing.pricedFields().stayPeriod();
    {
        const QSignalBlocker signalBlocker(livedayNum); // the field still has the previous number of nights
        const int maxNights = std::max(maxShortStayNights, period.nights()); // a saved stay may exceed the limit
        livedayNum->setMaximum(isLongStay() ? maxLongStayNights : maxNights);
    }
    showDates(period);
    updateFieldLocks();
}

void RoomFields::setPageValues()
{
    const auto &base = stay->masterBase;
    const bool isLong = RateKind::forCategoryCode(base.ratecodeCategory).isLongStay();
    const auto nightlyType = isLong ? Long : Overnight;
    rbgRsvClass->setSelectedIndex(stay->isDayuse() ? DayUse : nightlyType);
    updateFieldsForStayClass(); // first, because the lists of rooms depend on the dates
    if (roomChgReason->textInput->hasFocus()) {
        // The reason may be hidden next, which would move the focus to the next step.
        constexpr auto withoutOpeningList = Qt::PopupFocusReason;
        rmnoInput->setFocus(withoutOpeningList);
    }
    roomFieldTable->show(base);
    upgradeAndChangeReasonFields->show(base);
    // show() leaves a hidden field empty. If the user changes the room, the field appears with the stored reason.
    upgradeAndChangeReasonFields->set("upReason", base.upReason);
    selectedRoom = {base.rmtype, base.rmno};
    roomBeforeTypeChange.reset();
    askForReasonAndTellServerIfRoomChanged();
}

void RoomFields::opened()
{
    const bool allowsOnlyLongStays = isOptionOn("walkin", "room_long");
    for (const int index : {Overnight, DayUse})
        rbgRsvClass->button(index)->setVisible(!allowsOnlyLongStays);
    if (allowsOnlyLongStays && !isLongStay()) {
        rbgRsvClass->setSelectedIndex(Long);
        updateFieldsForStayClass();
    }
    updateFieldLocks();
}

QWidget *RoomFields::stayLengthField() const { return isBookedByHour() ? dayuseHours : livedayNum; }

void RoomFields::updateFieldLocks()
{
    const StayFieldLocks locks(*stay);
    const bool canChangeClass = stay->isNew() || (isOnePageForm() && !locks.isRateLocked && !locks.isDepartureLocked);
    rbgRsvClass->setEnabled(canChangeClass);
    // Rooms by the hour are only offered at certain times, so the user can move the arrival to the opening time.
    const bool canMoveDayUse = isBookedByHour() && (stay->isNew() || (isOnePageForm() && !locks.areAllFieldsLocked));
    dateFields->lock("arrival", locks.isArrivalLocked && !canMoveDayUse);
    dateFields->lock("departure", locks.isDepartureLocked);
    dateFields->lock("startsToday", mustStartToday());
    dateFields->lock("departureTime", isBookedByHour() ? locks.isDepartureLocked : locks.isDepartureTimeLocked);
    roomFieldTable->lock("all", locks.areAllFieldsLocked || locks.areRoomAndPriceLocked);
    upgradeAndChangeReasonFields->lock("all", locks.areAllFieldsLocked || locks.areRoomAndPriceLocked);
}

// Writes the fields into the record.
void RoomFields::getPageValues()
{
    auto &base = stay->masterBase;
    if (stay->isNew()) // a long stay is an ordinary one with a rate category for long stays
        base.rsvClass = isBookedByHour() ? StayClass::DAY_USE : StayClass::ORDINARY;
    // The fields show no seconds, so the stored seconds are kept.
    const auto isDifferentMinute = [](const QDateTime &stored, const QDateTime &shown) {
        return stored.toSecsSinceEpoch() / 60 != shown.toSecsSinceEpoch() / 60;
    };
    const auto period = selectedPeriod();
    if (isDifferentMinute(base.arr, period.arr)) {
        // Also moves `cutoffDate`, the time until which the room is held. This always starts from the loaded dates, so
        // that a typing error in the arrival has no effect after its correction.
        const auto &loadedBase = stay.loadedRecord().masterBase;
        base.arr = loadedBase.arr;
        base.cutoffDate = loadedBase.cutoffDate;
        setArrivalAndHoldDeadline(base, period.arr);
    }
    if (isDifferentMinute(base.dep, period.dep))
        base.dep = period.dep;
    stay->liveDayNum = period.nights();
    if (isBookedByHour())
        stay->liveHour = dayuseHours->value();
    roomFieldTable->writeEditsTo(base);
    upgradeAndChangeReasonFields->writeEditsTo(base);
    const auto roomTypeDescription = rmtypeInput->translate();
    const bool isDescriptionUnknown = roomTypeDescription.isEmpty() && !base.rmtype.isEmpty();
    if (!isDescriptionUnknown) // otherwise, the record keeps the loaded description
        stay->rmtypeDes = roomTypeDescription;
    // The server expects the reason under this name.
    stay->valueMap["masterUpGrade"] = upgradeAndChangeReasonFields->text("upReason");
}

void RoomFields::handleStayClassSelected()
{
    getPageValues();
    pricing.applySelectedStayClass(stayClassCodeByButton[rbgRsvClass->selectedIndex()]);
    updateFieldsForStayClass();
    for (auto *field : {rmtypeInput, rmnoInput})
        field->invalidateSuggestedRecords();
    applyEditsAndFetchPrice();
}

void RoomFields::handleStayLengthEdited()
{
    auto period = selectedPeriod();
    if (isBookedByHour()) {
        period.setHours(dayuseHours->value());
    } else {
        selectedStayLength = {.nights = livedayNum->value()};
        period.setNights(selectedStayLength.nights, loadedDepartureTime());
    }
    showDates(period);
    applyEditsAndFetchPrice();
}

void RoomFields::handleArrivalEdited()
{
    auto period = selectedPeriod();
    if (!period.arr.isValid())
        return;
    const auto error = arrivalTooFarError(period.arr.date());
    if (!error.isEmpty()) {
        rejectField(arrDf, error);
        return;
    }
    const auto enteredArrival = period.arr;
    selectedStayLength.setArrivalAndKeepLength(period, enteredArrival, DateUtils::serverTime(), loadedDepartureTime());
    const auto previousPeriod = pricing.pricedFields().stayPeriod();
    if (isBookedByHour()) // the previous call only keeps the number of nights
        period.setHours(previousPeriod.exactHours());
    showDates(period);
    applyEditsAndFetchPrice();
}

void RoomFields::handleDepartureEdited()
{
    auto period = selectedPeriod();
    if (!period.dep.isValid())
        return;
    const auto previousPeriod = pricing.pricedFields().stayPeriod();
    const bool isDateChanged = period.dep.date() != previousPeriod.dep.date();
    if (isDateChanged)
        selectedStayLength = {};
    const bool isNoLongerSameDay = previousPeriod.nights() == 0 && period.nights() > 0;
    if (isNoLongerSameDay) // a departure on the day of arrival may have the placeholder 23:59
        period.replacePlaceholderDepartureTime(loadedDepartureTime());
    if (mustStartToday()) // then the user can only edit the time of the departure
        period.setDepartureTimeAfterArrival(period.dep.time());
    else if (isDateChanged)
        period.moveSameDayDepartureAfterArrival();
    if (!validateFields(createDateChecks(period)))
        return;
    showDates(period);
    applyEditsAndFetchPrice();
}

void RoomFields::handleRoomTypeEdited()
{
    const auto previousRoom = selectedRoom;
    const auto rmtype = rmtypeInput->text();
    if (rmtype == previousRoom.rmtype)
        return;
    // A fast user may already have selected or entered a room of the new type.
    const bool isRoomOfNewType = value(rmnoInput->selectedItem(), "rmtype").toString() == rmtype;
    const bool isOtherRoomTyped = rmnoInput->text() != previousRoom.rmno;
    const bool keepsRoomNumber = isRoomOfNewType || isOtherRoomTyped;
    setSelectedRoom({rmtype, keepsRoomNumber ? rmnoInput->text() : QString()});
    if (!isRoomOfNewType)
        rmnoInput->invalidateSuggestedRecords();
    if (stay->isNew())
        applyEditsAndFetchPrice();
    else if (stay->masterBase.sta == StaySta::RESERVED)
        askIfUpgradeIsFreeAndApply(previousRoom);
    else if (!roomBeforeTypeChange)
        roomBeforeTypeChange = previousRoom; // the question follows when the user has selected a room
}

void RoomFields::handleRoomNumberEdited()
{
    const auto previousRoom = selectedRoom;
    const auto typeOfNewRoom = value(rmnoInput->selectedItem(), "rmtype").toString();
    const bool hasOtherRoomType = !typeOfNewRoom.isEmpty() && typeOfNewRoom != previousRoom.rmtype;
    setSelectedRoom({hasOtherRoomType ? typeOfNewRoom : previousRoom.rmtype, rmnoInput->text()});
    if (hasOtherRoomType || roomBeforeTypeChange) {
        const auto roomBeforeMove = roomBeforeTypeChange.value_or(previousRoom);
        roomBeforeTypeChange.reset();
        askIfUpgradeIsFreeAndApply(roomBeforeMove);
    }
    // Other parts of the page read the room from the record. While the user is being asked about an upgrade, this is
    // still the previous room.
    getPageValues();
    Q_EMIT stay.roomNumberEdited();
}

void RoomFields::setSelectedRoom(const RoomTypeAndNumber &room)
{
    selectedRoom = room;
    roomFieldTable->set("rmtype", room.rmtype);
    roomFieldTable->set("rmno", room.rmno);
    askForReasonAndTellServerIfRoomChanged();
}

void RoomFields::setPaidRoomType(const QString &paidRmtype)
{
    stay->masterBase.upRmtype = paidRmtype;
    upgradeAndChangeReasonFields->set("upRmtype", paidRmtype);
    upgradeAndChangeReasonFields->updateVisibility();
}

void RoomFields::askIfUpgradeIsFreeAndApply(const RoomTypeAndNumber &previousRoom)
{
    const bool isAlreadyUpgraded = !upRmtypeInput->text().isEmpty();
    if (isAlreadyUpgraded || selectedRoom.rmtype == previousRoom.rmtype)
        return; // the guest still pays for the same room type
    const bool allowsFreeUpgrades = isOptionOn("walkin", "rmno_upgrade_f") || stay->isOnlineCredit();
    if (stay->isNew() || !allowsFreeUpgrades)
        return applyEditsAndFetchPrice();
    const auto newRoom = selectedRoom;
    setSelectedRoom(previousRoom); // until the user has answered
    const auto applyAnswer = [=, this](bool isFreeUpgrade) {
        setSelectedRoom(newRoom);
        setPaidRoomType(isFreeUpgrade ? previousRoom.rmtype : QString());
        applyEditsAndFetchPrice();
        auto *nextField = newRoom.rmno.isEmpty() ? rmnoInput : roomChgReason;
        nextField->setFocus(Qt::TabFocusReason);
    };
    auto *question = new RmnoChangeUpgradeView(previousRoom, newRoom, pricing);
    QWidget *const noAnchor = nullptr;
    question->open(noAnchor, {this, applyAnswer});
}

void RoomFields::confirmAndCancelUpgrade()
{
    const auto cancelUpgrade = [this] {
        const auto paidRmtype = upRmtypeInput->text();
        const QString noUpgrade, noRoomYet; // the user selects another room of the paid type
        setPaidRoomType(noUpgrade);
        setSelectedRoom({paidRmtype, noRoomYet});
    };
    TheAlert::confirm(Language::text("master_upgrade_cancel"), {this, cancelUpgrade});
}

bool RoomFields::isRoomChanged() const
{
    return !stay->isNew() && rmnoInput->text() != stay.loadedRecord().masterBase.rmno;
}

void RoomFields::askForReasonAndTellServerIfRoomChanged()
{
    upgradeAndChangeReasonFields->updateVisibility();
    stay->valueMap["rmnoChanged"] = isRoomChanged();
}

void RoomFields::applyEditsAndFetchPrice()
{
    getPageValues();
    pricing.handleEditedRateFields();
    stay.notifyRecordChanged();
    // With the new dates, the stay may overlap the room's next reservation. For a saved stay, this is checked during
    // the save.
    const auto &base = stay->masterBase;
    const bool areDatesChanged = periodCheckedForRoomConflicts != pricing.pricedFields().stayPeriod();
    if (stay->isNew() && !base.rmno.isEmpty() && areDatesChanged)
        fetchAndShowRoomConflict(base.rmno, DatesChanged);
    periodCheckedForRoomConflicts = pricing.pricedFields().stayPeriod();
}

void RoomFields::fetchAndShowRoomConflict(const QString &rmno, RoomConflictCause cause)
{
    const auto showConflict = [=, this](const RoomToopTip &roomInfo) { showRoomConflict(rmno, cause, roomInfo); };
    const IgnoreFailuresScope backgroundCallScope;
    FRoomFacadeService::findRoomToopTipByRoomNo(rmno, {this, latestRoomQuery(showConflict)});
}

void RoomFields::showRoomConflict(const QString &rmno, RoomConflictCause cause,
                                  const RoomToopTip &roomWithStaysAndClosures)
{
    if (StayDesk::hasEnded(*stay)) // no other room can be selected any more
        return;
    const auto conflict = roomConflictError(rmno, roomWithStaysAndClosures, selectedPeriod(), stay.loadedRecord());
    const bool isRoomFree = conflict.isEmpty();
    const bool wasRoomSelected = cause != NumberNotOffered;
    if (wasRoomSelected) {
        const bool isStillSelected = rmnoInput->text() == rmno;
        if (isRoomFree || !isStillSelected)
            return;
        const QString noRoomYet;
        setSelectedRoom({rmtypeInput->text(), noRoomYet});
        rmnoInput->invalidateSuggestedRecords();
    }
    getPageValues(); // removes a rejected number from the record
    stay.notifyRecordChanged();
    if (cause == SaveRejected) { // the user has already seen the reason in a message
        if (auto *steps = StepContainer::findContaining(rmnoInput))
            steps->showStepOf(rmnoInput);
        return rmnoInput->setFocus(Qt::TabFocusReason);
    }
    const auto &rmtype = roomWithStaysAndClosures.roomType;
    const bool isOfSelectedType = rmtype == rmtypeInput->text();
    if (isRoomFree && isOfSelectedType) { // the room became free after the list was loaded
        rmnoInput->invalidateSuggestedRecords();
        setSelectedRoom({rmtype, rmno});
        return applyEditsAndFetchPrice();
    }
    // A free room of another type isn't in the list, either.
    showFieldHint(rmnoInput, isRoomFree ? Language::text("room_of_type", rmno, rmtype) : conflict);
}

QList<FieldCheck> RoomFields::createDateChecks(const StayPeriod &period) const
{
    const auto &loadedDeparture = stay.loadedRecord().masterBase.dep;
    const int minNights = StayDesk::minNights(stay.loadedRecord());
    const bool isReservedForNights = minNights > 0;
    const auto arrivalAfterMidnightError =
        isReservedForNights ? nightArrivalError(period.arr, stay.loadedRecord()) : QString();
    const auto arrivalError = arrivalTooFarError(period.arr.date());
    const auto tooLongError = tooManyNightsError(period, livedayNum->maximum());
    const bool isDepartureDateUnchanged = period.dep.date() == loadedDeparture.date();
    const auto pastError = stay->isNew() ? QString() : pastDepartureDateError(period.dep, loadedDeparture);
    return {{arrDf, period.arr.isValid(), "choise_inlive_time"},
            {depDf, period.dep.isValid(), "choise_outhotel_time"},
            {arrDf, arrivalError.isEmpty(), arrivalError},
            {arrTime, arrivalAfterMidnightError.isEmpty(), arrivalAfterMidnightError},
            {depDf, period.nights() >= minNights, "outhotel_no_lg_inlivetime"},
            {depTime, period.dep >= period.arr, "outhotel_no_lg_inlivetime"},
            {depDf, pastError.isEmpty(), pastError},
            {depDf, tooLongError.isEmpty() || isDepartureDateUnchanged, tooLongError}};
}

bool RoomFields::areFieldsValid() const
{
    const auto checks = createDateChecks(selectedPeriod());
    return std::ranges::all_of(checks, &FieldCheck::valid) && std::ranges::all_of(fieldTables(), &FieldTable::isValid);
}

// While the user enters the number of nights, the calendar of the departure is open.
bool RoomFields::eventFilter(QObject *object, QEvent *event)
{
    const bool getsFocus = event->type() == QEvent::FocusIn;
    const bool losesFocus = event->type() == QEvent::FocusOut;
    if (!isLocked(livedayNum) && (getsFocus || losesFocus)) {
        // With ClickFocus, Tab skips the departure, because the number of nights already determines it.
        depDf->findChild<QLineEdit *>()->setFocusPolicy(getsFocus ? Qt::ClickFocus : Qt::StrongFocus);
        if (getsFocus && opensCalendarOnNightsFocus)
            depDf->openDropDown();
    }
    return QObject::eventFilter(object, event);
}
