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

BookerAndGuestStep::BookerAndGuestStep(ShownStay &stay, BookerAndGuestNameFields *booker)
    : StayScreenStep(stay)
    , bookerAndGuestNameFields(booker)
    , arrTime(new TimeField)
    , keepTime(new TimeField)
    , keepTimeDay(new QLabel)
{
    auto *mobile = makeMobileNumberLineEdit(), *phone = makeLatinLineEdit();
    const auto hasBookerOrLatinGuestName = [this] {
        return !bookerAndGuestNameFields->resrvName->text().isEmpty() || !this->stay->masterGuest.name2.isEmpty();
    };
    const auto holdTimeError = [this](const QVariant &) -> QString {
        const auto arrivalTime = arrTime->selectedDate(), holdTime = keepTime->selectedDate();
        const auto &holdDeadline = this->stay->masterBase.cutoffDate;
        const auto arr = dateTimeAt(this->stay->masterBase.arr.date(), arrivalTime.time());
        // The rooms have to be held at least until the arrival.
        if (!holdTime.isValid() || std::max(holdDeadline, roomHoldDeadline(arr, holdTime.time())) < arr)
            return "arrKeepError";
        const auto &blocks = this->stay->rsvSrcList;
        const auto firstBlock =
            std::ranges::find(blocks, arr.date(), [](const RsvSrc &block) { return block.rsvArrDate.date(); });
        const bool isBlockHeldTooShort = firstBlock != blocks.end() && isBlockEditable(*this->stay, *firstBlock) &&
                                         hasBlockOwnArrivalTime(*firstBlock, *this->stay) &&
                                         firstBlock->rsvArrDate > holdDeadline;
        return isBlockHeldTooShort ? Language::text("resrv_block_keep_error", firstBlock->rsvArrDate.toString("HH:mm"))
                                   : QString();
    };
    const auto arrivalTimeError = [this](const QVariant &) {
        return nightArrivalError(this->stay->masterBase.arr, this->stay.loadedRecord());
    };
    const FieldRules lockableFieldRules{.possibleLockReasons = {"fixed"}};
    const FieldRules holdTimeFieldRules{
        .check = holdTimeError, .possibleLockReasons = {"fixed"}, .onEdited = [this] { getPageValues(); }};
    const FieldRules groupOnlyFieldRules{.possibleLockReasons = {"fixed"}, .isShown = [this] {
                                             return this->stay->masterBase.rsvClass == StayClass::GROUP;
                                         }};
    fields = new FieldTable(
        this, {{"masterBase.rsvMan",
                "res_p_colon",
                bookerAndGuestNameFields->resrvName,
                {.check = required("res_person_not_null", hasBookerOrLatinGuestName),
                 .possibleLockReasons = {"fixed"},
                 .onEdited = [this] { bookerAndGuestNameFields->handleBookerNameEdited(); }}},
               {"masterGuest.name",
                "name_colon",
                bookerAndGuestNameFields->guestName,
                {.check = required("name_not_null"),
                 .possibleLockReasons = {"fixed"},
                 .onEdited = [this] { bookerAndGuestNameFields->fetchLatinGuestName(); }}},
               {"masterGuest.mobile",
                "cellphone_colon",
                mobile,
                {.check = BookerAndGuestNameFields::guestMobileNumberError, .possibleLockReasons = {"fixed"}}},
               {"masterGuest.phone", "phone_colon", phone, lockableFieldRules},
               {"", "arr_time_gridColumn", arrTime, {.check = arrivalTimeError, .possibleLockReasons = {"arrival"}}},
               {"masterBase.cutoffDate", "resrv_hold_until_colon", keepTime, holdTimeFieldRules},
               {"", "", keepTimeDay, {.isBesidePreviousField = true}},
               {"masterBase.groupCode", "resrv_group_code_colon", new QLineEdit, groupOnlyFieldRules},
               {"masterBase.groupManager", "resrv_group_manager_colon", new QLineEdit, groupOnlyFieldRules},
               {"masterBase.remark", "remark", new QLineEdit, {.possibleLockReasons = {"all"}}}});
    auto form = fields->form(2);
    form->measures.maxHeaderWidth = 140;
    Column{form, stretch}.attachTo(this);
    // Other steps can change the values that are shown here. For example, a member's card changes the guest's name. If
    // the reservation has only one block, the block's arrival time is also shown here.
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        if (openFlag())
            return;
        fields->showChangesMadeOutsideForm(*this->stay);
        arrTime->setSelectedDate(this->stay->masterBase.arr);
    });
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
    stay->selectedStepName = stepName;
    const StayFieldLocks locks(*stay);
    fields->lock("fixed", locks.areAllFieldsLocked || stay->isTaobaoface());
    fields->lock("all", locks.areAllFieldsLocked);
    fields->lock("arrival", locks.isArrivalLocked);
    fields->showChangesMadeOutsideForm(*stay);      // another step may have turned the reservation into a group booking
    arrTime->setSelectedDate(stay->masterBase.arr); // the date of the first block may have changed
    updateHoldDaysLabel();
    bookerAndGuestNameFields->resrvName->setFocus(Qt::TabFocusReason);
    bookerAndGuestNameFields->resrvName->selectAll();
}

void BookerAndGuestStep::getPageValues()
{
    const auto previousArrival = stay->masterBase.arr, previousDeadline = stay->masterBase.cutoffDate;
    const auto previousMobile = stay->masterGuest.mobile;
    fields->writeEditsTo(*stay);
    // If the booker is the guest, also changes the booker's mobile number. The lists of reservations show this number,
    // but this step has no field for it.
    if (auto &base = stay->masterBase;
        !previousMobile.isEmpty() && base.mobile == previousMobile && base.rsvMan == stay->masterGuest.name)
        base.mobile = stay->masterGuest.mobile;
    // The fields contain only times. Their dates follow the first block.
    auto &arr = stay->masterBase.arr, &deadline = stay->masterBase.cutoffDate;
    if (const auto arrivalTime = arrTime->selectedDate().time();
        arrivalTime.isValid() &&
        (arrivalTime.hour() != arr.time().hour() || arrivalTime.minute() != arr.time().minute()))
        setReservationArrivalTime(*stay, arrivalTime);
    if (deadline.isValid() && (deadline != previousDeadline || arr != previousArrival)) {
        // If the rooms are held until an unusual date, the hotel has agreed on this date with the guest. The date then
        // stays the same when the user changes the time.
        const bool isDefaultDay = !previousDeadline.isValid() || previousDeadline.date() == arr.date() ||
                                  previousDeadline == roomHoldDeadline(previousArrival, previousDeadline.time());
        deadline = isDefaultDay ? roomHoldDeadline(arr, deadline.time())
                                : dateTimeAt(previousDeadline.date(), deadline.time());
        updateHoldDaysLabel();
    }
    if (deadline != previousDeadline || arr != previousArrival)
        stay.notifyRecordChanged(); // other steps show these times
}

bool BookerAndGuestStep::validate() { return validateForms({fields}); }
