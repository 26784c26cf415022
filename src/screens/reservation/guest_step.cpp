#include "screens/reservation/guest_step.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "base/string_utils.h"
#include "hotel/guest/name_split.h"
#include "hotel/stay/stay_locks.h"
#include "local/language_util.h"
#include "local/options.h"
#include "ui/dates/date_field.h"
#include "ui/forms/layout.h"

#include <QLabel>
#include <QLineEdit>

ResrvStep2::ResrvStep2(ShownStay &stay)
    : StayStep(stay)
    , arrTime(new TimeField)
    , keepTime(new TimeField)
    , keepTimeDay(new QLabel)
{
    const auto text = [this](auto part, auto field) {
        texts.append({new QLineEdit, [=](FMasterDto &stay) -> QString & { return stay.*part.*field; }});
        return texts.last().field;
    };
    resrvName = text(&FMasterDto::masterBase, &MasterBase::rsvMan);
    guestName = text(&FMasterDto::masterGuest, &MasterGuest::name);
    mobileTi = text(&FMasterDto::masterGuest, &MasterGuest::mobile);
    phoneTi = text(&FMasterDto::masterGuest, &MasterGuest::phone);
    groupCodeTi = text(&FMasterDto::masterBase, &MasterBase::groupCode);
    groupManagerTi = text(&FMasterDto::masterBase, &MasterBase::groupManager);
    remark = text(&FMasterDto::masterBase, &MasterBase::remark);
    for (auto *number : {mobileTi, phoneTi})
        number->setInputMethodHints(Qt::ImhLatinOnly);

    WideForm form{"res_p_colon",
                  resrvName,
                  "name_colon",
                  guestName,
                  br,
                  "cellphone_colon",
                  mobileTi,
                  "phone_colon",
                  phoneTi,
                  br,
                  "arr_time_gridColumn",
                  arrTime,
                  "resrv_hold_until_colon",
                  Row{noMargin, {keepTime, 1}, keepTimeDay},
                  br,
                  "resrv_group_code_colon",
                  groupCodeTi,
                  "resrv_group_manager_colon",
                  groupManagerTi,
                  br,
                  "remark",
                  remark};
    form->measures.maxHeaderWidth = 140;
    Column{form, stretch}.attachTo(this);

    connect(resrvName, &QLineEdit::editingFinished, this, &ResrvStep2::bookerLeft);
    connect(guestName, &QLineEdit::editingFinished, this, &ResrvStep2::splitName);
    // A member's card brings the guest.
    connect(&stay, &ShownStay::changed, this, [this] {
        for (const auto &[field, stored] : std::as_const(texts))
            if (!openFlag() && field->text() != stored(*this->stay))
                field->setText(stored(*this->stay));
    });
}

void ResrvStep2::setPageValues()
{
    latest.forget();
    for (const auto &[field, stored] : std::as_const(texts))
        field->setText(stored(*stay));
    const auto &base = stay->masterBase;
    arrTime->setSelectedDate(base.arr);
    keepTime->setSelectedDate(base.cutoffDate);
    const auto days = stay->isNew() ? 0 : base.arr.date().daysTo(base.cutoffDate.date());
    keepTimeDay->setText(LanguageUtil::getMessage(Language::text("resrv_days_later"), QString::number(days)));
    keepTimeDay->setVisible(days > 0);
}

void ResrvStep2::opened()
{
    stay->selectedStepName = stepName;
    const StayLocks locks(*stay);
    const bool fixed = locks.all || stay->isTaobaoface();
    for (const auto &[field, stored] : std::as_const(texts))
        field->setReadOnly(field == remark ? locks.all : fixed);
    const bool isGroup = stay->masterBase.rsvClass == StayClass::GROUP;
    groupCodeTi->setVisible(isGroup);
    groupManagerTi->setVisible(isGroup);
    arrTime->setEnabled(!locks.arrival);
    keepTime->setEnabled(!fixed);
    arrTime->setSelectedDate(stay->masterBase.arr); // the first block may begin on another day now
    resrvName->setFocus(Qt::TabFocusReason);
    resrvName->selectAll();
}

void ResrvStep2::getPageValues()
{
    for (const auto &[field, stored] : std::as_const(texts))
        stored(*stay) = field->text();
    auto &base = stay->masterBase;
    // The day is that of the first block.
    const auto keep = [](QDateTime &stored, const QDateTime &shown, QDate day) {
        const auto time = shown.time();
        if (!shown.isValid() || stored.time().hour() != time.hour() || stored.time().minute() != time.minute())
            stored = shown.isValid() ? QDateTime(day, time) : QDateTime();
    };
    if (arrTime->selectedDate().isValid())
        keep(base.arr, arrTime->selectedDate(), base.arr.date());
    if (keepTime->selectedDate().isValid() || base.cutoffDate.isValid())
        keep(base.cutoffDate, keepTime->selectedDate(),
             base.cutoffDate.isValid() ? base.cutoffDate.date() : DateUtils::serverTime().date());
}

// Most who reserve come themselves.
void ResrvStep2::bookerLeft()
{
    if (resrvName->text().isEmpty() || (!guestName->text().isEmpty() && guestName->text() != u"NoName"))
        return;
    guestName->setText(resrvName->text());
    splitName();
}

void ResrvStep2::splitName()
{
    const auto name = guestName->text();
    if (name.isEmpty() || name == stay.loaded().masterGuest.name)
        return;
    NameSplitUtil::splitName(name, {this, latest([this](const TextInputEvent &split) {
                                        stay->masterGuest.name2 = split.name2().left(60);
                                    })});
}

bool ResrvStep2::validate()
{
    const auto mobile = mobileTi->text();
    const bool needsMobile = LocalDBUtil::getSysOptionByCatalogItem("reserve", "mobile_mode_f") == u"T";
    const auto time = [](const TimeField *field) { return field->selectedDate().time(); };
    const bool isKept = !keepTime->selectedDate().isValid() || !arrTime->selectedDate().isValid() ||
                        time(arrTime) <= time(keepTime) || stay->masterBase.cutoffDate > stay->masterBase.arr;
    return checkFields(
        {{resrvName, !resrvName->text().isEmpty() || !stay->masterGuest.name2.isEmpty(), "res_person_not_null"},
         {guestName, !guestName->text().isEmpty(), "name_not_null"},
         {mobileTi, !needsMobile || !mobile.isEmpty(), "cellphone_not_null"},
         {mobileTi, mobile.isEmpty() || !LanguageUtil::isChinese() || StringUtils::isMobileNO(mobile),
          "edit_vip_mobile_error"},
         {keepTime, isKept, "arrKeepError"}});
}
