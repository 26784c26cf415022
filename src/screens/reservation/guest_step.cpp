#include "screens/reservation/guest_step.h"

#include "base/date_parts.h"
#include "base/text/language.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_field_locks.h"
#include "screens/reservation/booker_and_guest_names.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"

#include <QLabel>
#include <QLineEdit>

static constexpr auto holdTooShortError = "arrKeepError"; // "The arrival time is after the hold-until time."

BookerAndGuestStep::BookerAndGuestStep(ShownStay &stay, BookerAndGuestNameFields *nameFields)
    : StayScreenStep(stay)
    , bookerAndGuestNameFields(nameFields)
    , arrTime(new TimeField)
    , keepTime(new TimeField)
    , keepTimeDay(new QLabel)
{
    createFields();
    auto form = fields->form(TwoFieldsPerLine);
    form->measures.maxHeaderWidth = longCaptionWidth;
    Column{form, stretch}.attachTo(this);
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        const bool isThisStepOpen = openFlag();
        if (!isThisStepOpen)
            showChangesOfOtherSteps();
    });
}

void BookerAndGuestStep::createFields()
{
    auto *mobile = makeMobileNumberLineEdit(), *phone = makeLatinLineEdit();
    // Until the guest's name is entered, `name2` may contain the contact person of the company that books.
    const auto hasBookerOrContactPerson = [this] {
        return !bookerAndGuestNameFields->resrvName->text().isEmpty() || !stay->masterGuest.name2.isEmpty();
    };
    const auto isGroup = [this] { return stay->masterBase.rsvClass == StayClass::GROUP; };
    const QList<QByteArray> usualLockReasons{"all", "marketplace"}; // opened() sets the reasons that apply
    const FieldRules lockableFieldRules{.possibleLockReasons = usualLockReasons};
    const FieldRules arrivalTimeFieldRules{.check = [this](const QVariant &) { return arrivalTimeError(); },
                                           .possibleLockReasons = {"arrival"}};
    const FieldRules holdTimeFieldRules{.check = [this](const QVariant &) { return holdTimeError(); },
                                        .possibleLockReasons = usualLockReasons,
                                        .onEdited = [this] { getPageValues(); }};
    const FieldRules groupOnlyFieldRules{.possibleLockReasons = usualLockReasons, .isShown = isGroup};
    fields = new FieldTable(
        this, {{"masterBase.rsvMan",
                "res_p_colon", // "Booker:"
                bookerAndGuestNameFields->resrvName,
                {.check = errorUnless("res_person_not_null", hasBookerOrContactPerson),
                 .possibleLockReasons = usualLockReasons,
                 .onEdited = [this] { bookerAndGuestNameFields->handleBookerNameEdited(); }}},
               {"masterGuest.name",
                "name_colon",
                bookerAndGuestNameFields->guestName,
                {.check = required("name_not_null"),
                 .possibleLockReasons = usualLockReasons,
                 .onEdited = [this] { bookerAndGuestNameFields->handleGuestNameChanged(); }}},
               {"masterGuest.mobile",
                "cellphone_colon",
                mobile,
                {.check = BookerAndGuestNameFields::guestMobileNumberError, .possibleLockReasons = usualLockReasons}},
               {"masterGuest.phone", "phone_colon", phone, lockableFieldRules},
               {"", "arr_time_gridColumn", arrTime, arrivalTimeFieldRules},
               {"masterBase.cutoffDate", "resrv_hold_until_colon", keepTime, holdTimeFieldRules},
               {"", "", keepTimeDay, {.isBesidePreviousField = true}},
               {"masterBase.groupCode", "resrv_group_code_colon", new QLineEdit, groupOnlyFieldRules},
               {"masterBase.groupManager", "resrv_group_manager_colon", new QLineEdit, groupOnlyFieldRules},
               {"masterBase.remark", "remark", new QLineEdit, {.possibleLockReasons = {"all"}}}});
}

QString BookerAndGuestStep::arrivalTimeError() const
{
    // Before the step is validated, getPageValues() has written the entered time into the record.
    return nightArrivalError(stay->masterBase.arr, stay.loadedRecord());
}

QString BookerAndGuestStep::holdTimeError() const
{
    const auto arrivalTime = arrTime->selectedDate(), holdTime = keepTime->selectedDate();
    const auto &holdDeadline = stay->masterBase.cutoffDate;
    const auto arr = dateTimeAt(stay->masterBase.arr.date(), arrivalTime.time());
    if (!holdTime.isValid())
        return holdTooShortError;
    // The field contains only a time. The record's deadline may be on a later day, if the hotel has agreed on it with
    // the guest.
    const auto enteredDeadline = roomHoldDeadline(arr, holdTime.time());
    const auto laterDeadline = std::max(holdDeadline, enteredDeadline);
    const bool isHeldUntilArrival = laterDeadline >= arr;
    if (!isHeldUntilArrival)
        return holdTooShortError;

    // The first block may have a later time of arrival than the reservation.
    const auto &blocks = stay->rsvSrcList;
    const auto arrivesOnFirstDay = [&](const RsvSrc &block) { return block.rsvArrDate.date() == arr.date(); };
    const auto firstBlock = std::ranges::find_if(blocks, arrivesOnFirstDay);
    const bool hasOwnTime =
        firstBlock != blocks.end() && isBlockEditable(*stay, *firstBlock) && hasBlockOwnArrivalTime(*firstBlock, *stay);
    if (!hasOwnTime)
        return {};
    const bool isBlockHeldUntilArrival = firstBlock->rsvArrDate <= holdDeadline;
    return isBlockHeldUntilArrival ? QString()
                                   : Language::text("resrv_block_keep_error", firstBlock->rsvArrDate.toString("HH:mm"));
}

// For example, a member's card changes the guest's name. If the reservation has only one block, the block's arrival
// time is also shown here.
void BookerAndGuestStep::showChangesOfOtherSteps()
{
    fields->showChangesMadeOutsideForm(*stay);
    arrTime->setSelectedDate(stay->masterBase.arr);
}

void BookerAndGuestStep::setPageValues()
{
    fields->show(*stay);
    arrTime->setSelectedDate(stay->masterBase.arr);
    updateHoldDaysLabel();
}

void BookerAndGuestStep::updateHoldDaysLabel()
{
    const auto days = stay->masterBase.arr.date().daysTo(stay->masterBase.cutoffDate.date());
    keepTimeDay->setText(Language::text("resrv_days_later", days));
    keepTimeDay->setVisible(days > 0);
}

void BookerAndGuestStep::opened()
{
    openRecordOnThisStepNextTime();
    const StayFieldLocks locks(*stay);
    const bool isMarketplaceOrder = stay->isTaobaoface();
    fields->lock("marketplace", isMarketplaceOrder); // only the remark and the arrival can be edited
    fields->lock("all", locks.areAllFieldsLocked);
    fields->lock("arrival", locks.isArrivalLocked);
    showChangesOfOtherSteps();
    updateHoldDaysLabel();
    bookerAndGuestNameFields->resrvName->setFocus(Qt::TabFocusReason);
    bookerAndGuestNameFields->resrvName->selectAll();
}

void BookerAndGuestStep::getPageValues()
{
    auto &base = stay->masterBase;
    const auto previousArrival = base.arr, previousDeadline = base.cutoffDate;
    const auto previousMobile = stay->masterGuest.mobile;
    fields->writeEditsTo(*stay);
    copyMobileIfGuestIsBooker(previousMobile);
    applyEnteredArrivalTime();

    const auto areTimesChanged = [&] { return base.cutoffDate != previousDeadline || base.arr != previousArrival; };
    if (base.cutoffDate.isValid() && areTimesChanged())
        moveHoldDeadline(previousArrival, previousDeadline); // may restore the previous deadline
    if (areTimesChanged())
        stay.notifyRecordChanged(); // other steps show these times
}

// If the booker is the guest, also changes the booker's mobile number. The lists of reservations show this number, but
// this step has no field for it.
void BookerAndGuestStep::copyMobileIfGuestIsBooker(const QString &previousMobile)
{
    auto &base = stay->masterBase;
    // Without a number, the same name alone isn't enough.
    const bool hadSameNumber = !previousMobile.isEmpty() && base.mobile == previousMobile;
    const bool isBookerGuest = hadSameNumber && base.rsvMan == stay->masterGuest.name;
    if (isBookerGuest)
        base.mobile = stay->masterGuest.mobile;
}

// The field contains only a time. The date of the arrival is that of the first block.
void BookerAndGuestStep::applyEnteredArrivalTime()
{
    const auto enteredTime = arrTime->selectedDate().time(), arrivalTime = stay->masterBase.arr.time();
    // The field shows no seconds.
    const bool isSameMinute = enteredTime.hour() == arrivalTime.hour() && enteredTime.minute() == arrivalTime.minute();
    if (enteredTime.isValid() && !isSameMinute)
        setReservationArrivalTime(*stay, enteredTime);
}

// The user has entered until what time the rooms are held. Sets the date that belongs to this time.
void BookerAndGuestStep::moveHoldDeadline(const QDateTime &previousArrival, const QDateTime &previousDeadline)
{
    const auto &arr = stay->masterBase.arr;
    auto &deadline = stay->masterBase.cutoffDate;
    // If the rooms were held until another day than usual, the hotel has agreed on this day with the guest, so it stays
    // the same.
    const bool wasOnDayOfArrival = previousDeadline.date() == arr.date();
    const bool wasInNightAfterArrival = previousDeadline == roomHoldDeadline(previousArrival, previousDeadline.time());
    const bool wasHeldUntilUsualDay = !previousDeadline.isValid() || wasOnDayOfArrival || wasInNightAfterArrival;
    const auto enteredTime = deadline.time();
    deadline =
        wasHeldUntilUsualDay ? roomHoldDeadline(arr, enteredTime) : dateTimeAt(previousDeadline.date(), enteredTime);
    updateHoldDaysLabel();
}

bool BookerAndGuestStep::validate() { return validateForms({fields}); }
