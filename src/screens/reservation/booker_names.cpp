#include "screens/reservation/booker_names.h"

#include "base/text/string_utils.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/name_split.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

// Completing a name or changing its capitals or spaces is a correction, too.
static bool isCorrection(const QString &text, const QString &former)
{
    return text.simplified().startsWith(former.simplified(), Qt::CaseInsensitive) || MasterUtil::isTypo(text, former);
}

static qint64 numberOf(const FMasterDto &stay)
{
    return (stay.isNew() ? stay.serialVersionUID : stay.masterBase.id).toId();
}

BookerNames::BookerNames(ShownStay &stay)
    : QObject(&stay)
    , resrvName(new QLineEdit)
    , guestName(new QLineEdit)
    , stay(stay)
{
    latinNameTimeout.setSingleShot(true);
    connect(&latinNameTimeout, &QTimer::timeout, this, [this] { latinNameHold.reset(); });
    // Discards pending replies, because they belong to the previous record.
    connect(&stay, &ShownStay::replaced, this, [this] {
        latest.discardPending();
        latinNameHold.reset();
        confirmedName.clear();
        // If the record was just saved, the copied values are now stored under its new id.
        if (const FMasterDto &current = *this->stay;
            lastNamedGuest.isNew() && !current.isNew() &&
            copiedBookers.value(numberOf(lastNamedGuest)).name == current.masterGuest.name)
            copiedBookers[numberOf(current)] = copiedBookers.value(numberOf(lastNamedGuest));
        lastNamedGuest = *this->stay;
    });
}

QString BookerNames::mobileNumberError(const QVariant &number)
{
    const auto text = number.toString();
    if (text.isEmpty())
        return isOptionOn("reserve", "mobile_mode_f") ? "cellphone_not_null" : "";
    return LanguageUtil::isChinese() && !StringUtils::isMobileNO(text) ? "edit_vip_mobile_error" : "";
}

void BookerNames::handleBookerEdited()
{
    if (copyToGuest(resrvName, guestName))
        splitName();
}

bool BookerNames::copyToGuest(const QLineEdit *booker, QLineEdit *guest)
{
    const auto text = booker->text();
    auto &taken = copiedBookers[numberOf(*stay)];
    auto &former = guest == guestName ? taken.name : taken.mobile;
    const bool isOpen = guest->text().isEmpty() || guest->text() == StaticConst::NoName;
    const bool isCorrected = !former.isEmpty() && guest->text() == former && isCorrection(text, former);
    if (text.isEmpty() || !(isOpen || isCorrected))
        return false;
    former = text;
    guest->setText(text);
    if (guest->hasFocus() && isOpen)
        selectText(guest); // the user is about to type another name
    else if (guest->hasFocus())
        guest->selectAll(); // like after Tab; another click places the cursor
    return true;
}

void BookerNames::splitName()
{
    const auto name = guestName->text();
    if (!hasLoadedGuest())
        clearFormerGuest(name);
    const auto take = latest([this](const QString &latin) {
        this->stay->masterGuest.name2 = latin;
        latinNameHold.reset();
    });
    const auto &loaded = stay.loaded().masterGuest;
    if (name == loaded.name)
        return take(loaded.name2);
    if (name.isEmpty())
        return take(QString());
    stay->masterGuest.name2 = ""; // it belongs to the previous name
    latinNameHold = fieldChangeToken(guestName);
    latinNameTimeout.start(std::chrono::seconds(10));
    const ActionScope noAction(nullptr); // otherwise a save would wait for this call
    NameSplitUtil::splitName(name, {this, [take](const TextInputEvent &split) { take(split.latinName()); }});
}

void BookerNames::clearFormerGuest(const QString &name)
{
    if (name.isEmpty()) // the user is about to enter the new name
        return;
    auto current = *stay;
    current.masterGuest.name = name;
    if (MasterUtil::resetFormerGuest(current, lastNamedGuest))
        stay->masterGuest = current.masterGuest;
    lastNamedGuest = current;
}

bool BookerNames::hasLoadedGuest() const
{
    const auto &current = stay.sharedRecord()->masterGuest, &before = stay.loaded().masterGuest;
    return !stay.sharedRecord()->isNew() && MasterUtil::isIdentified(before) && current.idNo == before.idNo &&
           current.profileId.orZero() == before.profileId.orZero();
}

void BookerNames::confirmGuestName(const Callback<> &next)
{
    if (!hasLoadedGuest() || stay->masterGuest.name == confirmedName)
        return next();
    confirmRename(*stay, stay.loaded(), {this, [this, next](const FMasterDto &guest) {
                                             confirmedName = guest.masterGuest.name;
                                             stay->masterGuest = guest.masterGuest;
                                             lastNamedGuest = *stay;
                                             next();
                                         }});
}

void BookerNames::confirmRename(const FMasterDto &guest, const FMasterDto &former, const Callback<FMasterDto> &renamed,
                                const Callback<> &cancelled)
{
    auto other = guest;
    const auto &before = former.masterGuest;
    if (!MasterUtil::resetFormerGuest(other, former) || !MasterUtil::isIdentified(before))
        return renamed(other);
    TheAlert::show(
        LanguageUtil::getMessage(Language::text("guest_is_another"), guest.masterGuest.name, before.name),
        Language::infoAlert(), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr,
        {UserManager::sessionContext(),
         [=](TheAlert::Button pressed) {
             pressed == TheAlert::CANCEL ? cancelled() : renamed(pressed == TheAlert::YES ? other : guest);
         }},
        {.defaultButtonFlag = MasterUtil::isTypo(guest.masterGuest.name, before.name) ? TheAlert::NO : TheAlert::YES});
}
