#include "screens/reservation/guest_step.h"

#include "base/date_parts.h"
#include "base/text/language.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_field_locks.h"
#include "local/language_util.h"
#include "screens/reservation/booker_names.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_table.h"

#include <QLabel>
#include <QLineEdit>

ResrvStep2::ResrvStep2(ShownStay &stay, BookerNames *booker)
    : StayStep(stay)
    , bookerNames(booker)
    , arrTime(new TimeField)
    , keepTime(new TimeField)
    , keepTimeDay(new QLabel)
{
    auto *mobile = makeMobileNumberLineEdit(), *phone = makeLatinLineEdit();
    const auto hasBooker = [this] {
        return !bookerNames->resrvName->text().isEmpty() || !this->stay->masterGuest.name2.isEmpty();
    };
    const auto holdTimeError = [this](const QVariant &) -> QString {
        const auto typed = arrTime->selectedDate(), hour = keepTime->selectedDate();
        const auto &until = this->stay->masterBase.cutoffDate;
        const auto arr = dateTimeAt(this->stay->masterBase.arr.date(), typed.time());
        // The rooms have to be held at least until the arrival.
        if (!hour.isValid() || std::max(until, roomHoldDeadline(arr, hour.time())) < arr)
            return "arrKeepError";
        const auto &blocks = this->stay->rsvSrcList;
        const auto first =
            std::ranges::find(blocks, arr.date(), [](const RsvSrc &block) { return block.rsvArrDate.date(); });
        const bool isLater = first != blocks.end() && isOpen(*this->stay, *first) &&
                             hasOwnArrivalTime(*first, *this->stay) && first->rsvArrDate > until;
        return isLater ? LanguageUtil::getMessage(Language::text("resrv_block_keep_error"),
                                                  first->rsvArrDate.toString("HH:mm"))
                       : QString();
    };
    const auto arrivalTimeError = [this](const QVariant &) {
        return nightArrivalError(this->stay->masterBase.arr, this->stay.loaded());
    };
    const FieldRules fixed{.locks = {"fixed"}};
    const FieldRules kept{.check = holdTimeError, .locks = {"fixed"}, .onEdited = [this] { getPageValues(); }};
    const FieldRules ofGroup{.locks = {"fixed"},
                             .isShown = [this] { return this->stay->masterBase.rsvClass == StayClass::GROUP; }};
    fields = new FieldTable(
        this,
        {{"masterBase.rsvMan",
          "res_p_colon",
          bookerNames->resrvName,
          {.check = required("res_person_not_null", hasBooker),
           .locks = {"fixed"},
           .onEdited = [this] { bookerNames->handleBookerEdited(); }}},
         {"masterGuest.name",
          "name_colon",
          bookerNames->guestName,
          {.check = required("name_not_null"), .locks = {"fixed"}, .onEdited = [this] { bookerNames->splitName(); }}},
         {"masterGuest.mobile",
          "cellphone_colon",
          mobile,
          {.check = BookerNames::mobileNumberError, .locks = {"fixed"}}},
         {"masterGuest.phone", "phone_colon", phone, fixed},
         {"", "arr_time_gridColumn", arrTime, {.check = arrivalTimeError, .locks = {"arrival"}}},
         {"masterBase.cutoffDate", "resrv_hold_until_colon", keepTime, kept},
         {"", "", keepTimeDay, {.sharesCaption = true}},
         {"masterBase.groupCode", "resrv_group_code_colon", new QLineEdit, ofGroup},
         {"masterBase.groupManager", "resrv_group_manager_colon", new QLineEdit, ofGroup},
         {"masterBase.remark", "remark", new QLineEdit, {.locks = {"all"}}}});
    auto form = fields->form(2);
    form->measures.maxHeaderWidth = 140;
    Column{form, stretch}.attachTo(this);
    // Other steps may have changed these values: a member's card sets the guest, and a single block sets the
    // arrival time.
    connect(&stay, &ShownStay::changed, this, [this] {
        if (openFlag())
            return;
        fields->showExternalChanges(*this->stay);
        arrTime->setSelectedDate(this->stay->masterBase.arr);
    });
}

void ResrvStep2::setPageValues()
{
    fields->show(*stay);
    arrTime->setSelectedDate(stay->masterBase.arr);
    showHoldDay();
}

void ResrvStep2::showHoldDay()
{
    const auto days = stay->masterBase.arr.date().daysTo(stay->masterBase.cutoffDate.date());
    keepTimeDay->setText(LanguageUtil::getMessage(Language::text("resrv_days_later"), QString::number(days)));
    keepTimeDay->setVisible(days > 0);
}

void ResrvStep2::opened()
{
    stay->selectedStepName = stepName;
    const StayFieldLocks locks(*stay);
    fields->lock("fixed", locks.all || stay->isTaobaoface());
    fields->lock("all", locks.all);
    fields->lock("arrival", locks.arrival);
    fields->showExternalChanges(*stay);             // the reservation may have become a group
    arrTime->setSelectedDate(stay->masterBase.arr); // the date of the first block may have changed
    showHoldDay();
    bookerNames->resrvName->setFocus(Qt::TabFocusReason);
    bookerNames->resrvName->selectAll();
}

void ResrvStep2::getPageValues()
{
    const auto arrived = stay->masterBase.arr, known = stay->masterBase.cutoffDate;
    const auto number = stay->masterGuest.mobile;
    fields->writeTo(*stay);
    // The lists show the booker's mobile number, for which this step has no field. If the booker is the guest, it
    // takes the guest's number.
    if (auto &base = stay->masterBase;
        !number.isEmpty() && base.mobile == number && base.rsvMan == stay->masterGuest.name)
        base.mobile = stay->masterGuest.mobile;
    // The fields only contain times. The date is that of the first block.
    auto &arr = stay->masterBase.arr, &until = stay->masterBase.cutoffDate;
    if (const auto typed = arrTime->selectedDate().time();
        typed.isValid() && (typed.hour() != arr.time().hour() || typed.minute() != arr.time().minute()))
        setArrivalTime(*stay, typed);
    if (until.isValid() && (until != known || arr != arrived)) {
        // If the rooms are held until an unusual date, this was agreed with the guest, so the date is kept.
        const bool isUsual =
            !known.isValid() || known.date() == arr.date() || known == roomHoldDeadline(arrived, known.time());
        until = isUsual ? roomHoldDeadline(arr, until.time()) : dateTimeAt(known.date(), until.time());
        showHoldDay();
    }
    if (until != known || arr != arrived)
        stay.notifyEdited(); // other steps show these times
}

bool ResrvStep2::validate() { return validateForms({fields}); }
