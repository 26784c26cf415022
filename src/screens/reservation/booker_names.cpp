#include "screens/reservation/booker_names.h"

#include "base/text/string_utils.h"
#include "hotel/guest/name_split.h"
#include "hotel/guest/who_is_meant.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/forms/control.h"
#include "ui/forms/layout.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

// Capitals and blanks are put right, too, and what was begun is typed to its end.
static bool isCorrection(const QString &text, const QString &former)
{
    return text.simplified().startsWith(former.simplified(), Qt::CaseInsensitive) || MasterUtil::isSlip(text, former);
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
    patience.setSingleShot(true);
    connect(&patience, &QTimer::timeout, this, [this] { splitting.reset(); });
    // An answer for the record before
    connect(&stay, &ShownStay::replaced, this, [this] {
        latest.forget();
        splitting.reset();
        corrected.clear();
        // A new one may have been saved.
        if (const FMasterDto &now = *this->stay;
            known.isNew() && !now.isNew() && copied.value(numberOf(known)).name == now.masterGuest.name)
            copied[numberOf(now)] = copied.value(numberOf(known));
        known = *this->stay;
    });
}

QString BookerNames::mobileFault(const QVariant &number)
{
    const auto text = number.toString();
    if (text.isEmpty())
        return isOn("reserve", "mobile_mode_f") ? "cellphone_not_null" : "";
    return LanguageUtil::isChinese() && !StringUtils::isMobileNO(text) ? "edit_vip_mobile_error" : "";
}

void BookerNames::bookerLeft()
{
    if (copy(resrvName, guestName))
        splitName();
}

bool BookerNames::copy(const QLineEdit *booker, QLineEdit *guest)
{
    const auto text = booker->text();
    auto &taken = copied[numberOf(*stay)];
    auto &former = guest == guestName ? taken.name : taken.mobile;
    const bool isOpen = guest->text().isEmpty() || guest->text() == StaticConst::NoName;
    const bool isCorrected = !former.isEmpty() && guest->text() == former && isCorrection(text, former);
    if (text.isEmpty() || !(isOpen || isCorrected))
        return false;
    former = text;
    guest->setText(text);
    if (guest->hasFocus() && isOpen)
        selectText(guest); // who clicked there types another one
    else if (guest->hasFocus())
        guest->selectAll(); // as after Tab; who clicked there goes on where they did
    return true;
}

void BookerNames::splitName()
{
    const auto name = guestName->text();
    if (!isKnown())
        forgetFormer(name);
    const auto take = latest([this](const QString &latin) {
        this->stay->masterGuest.name2 = latin;
        splitting.reset();
    });
    const auto &loaded = stay.loaded().masterGuest;
    if (name == loaded.name)
        return take(loaded.name2);
    if (name.isEmpty())
        return take(QString());
    stay->masterGuest.name2 = ""; // that of somebody else
    splitting = whatFollows(guestName);
    patience.start(std::chrono::seconds(10));
    const OnBehalf nobody(nullptr); // else a save would wait for the call itself
    NameSplitUtil::splitName(name, {this, [take](const TextInputEvent &split) { take(split.latin()); }});
}

void BookerNames::forgetFormer(const QString &name)
{
    if (name.isEmpty()) // who comes instead is typed next
        return;
    auto now = *stay;
    now.masterGuest.name = name;
    if (MasterUtil::forgetNamed(now, known))
        stay->masterGuest = now.masterGuest;
    known = now;
}

bool BookerNames::isKnown() const
{
    const auto &now = stay.shared()->masterGuest, &before = stay.loaded().masterGuest;
    return !stay.shared()->isNew() && MasterUtil::isKnown(before) && now.idNo == before.idNo &&
           now.profileId.orZero() == before.profileId.orZero();
}

void BookerNames::whenNamed(const Reply<> &next)
{
    if (!isKnown() || stay->masterGuest.name == corrected)
        return next();
    rename(*stay, stay.loaded(), {this, [this, next](const FMasterDto &guest) {
                                      corrected = guest.masterGuest.name;
                                      stay->masterGuest = guest.masterGuest;
                                      known = *stay;
                                      next();
                                  }});
}

void BookerNames::rename(const FMasterDto &guest, const FMasterDto &former, const Reply<FMasterDto> &renamed,
                         const Reply<> &givenUp)
{
    auto other = guest;
    const auto &before = former.masterGuest;
    if (!MasterUtil::forgetNamed(other, former) || !MasterUtil::isKnown(before))
        return renamed(other);
    TheAlert::show(
        LanguageUtil::getMessage(Language::text("guest_is_another"), guest.masterGuest.name, before.name),
        Language::infoAlert(), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL, nullptr,
        {UserManager::whileLoggedIn(),
         [=](TheAlert::Button pressed) {
             pressed == TheAlert::CANCEL ? givenUp() : renamed(pressed == TheAlert::YES ? other : guest);
         }},
        {.defaultButtonFlag = MasterUtil::isSlip(guest.masterGuest.name, before.name) ? TheAlert::NO : TheAlert::YES});
}
