#include "screens/stay/guests/identity_check.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/member/member_service.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/stay/record/shown_stay.h"
#include "screens/stay/saving/same_id_panel.h"
#include "ui/panels/fault_message.h"

#include <QTimer>

IdentityCheck::IdentityCheck(ShownStay &stay, bool comeIn, bool onlyNational)
    : stay(stay)
    , comeIn(comeIn)
    , onlyNational(onlyNational)
{}

bool IdentityCheck::hasNationalKind(const MasterGuest &guest)
{
    const auto national = option("profile", "cn_id_code");
    return guest.idCode == (national.isEmpty() ? QStringLiteral("01") : national);
}

bool IdentityCheck::isInHouse() const
{
    const auto &sta = stay.shared()->masterBase.sta;
    return sta == StaySta::IN_HOUSE || (comeIn && sta == StaySta::RESERVED);
}

// The hotel wants nobody who is in the house to come once more.
bool IdentityCheck::isOnce() const { return isInHouse() && option("walkin", "allow_same_idno_f") == u"F"; }

void IdentityCheck::askValidity(const FMasterDto &guest)
{
    if (!isInHouse() || guest.masterGuest.idNo.isEmpty() || !hasNationalKind(guest.masterGuest) ||
        !isOn("system", "cn_id_check"))
        return;
    const LookUp background(this);
    GuestInfoFacadeService::validateIdCardNo(guest.masterGuest.idNo,
                                             {this, [this, guest, open = asking()](const QVariantMap &holder) {
                                                  if (!holder.isEmpty())
                                                      return;
                                                  unknown.insert(guest.masterGuest.idNo);
                                                  Q_EMIT refused(guest, Language::text("card_no_exception"));
                                              }});
}

void IdentityCheck::ask(const FMasterDto &guest, bool hasDocument)
{
    if (guest.masterGuest.idNo.isEmpty())
        return;
    const LookUp background(this);
    askMembers(guest);
    askProfile(guest, hasDocument);
    askOtherStays(guest);
}

void IdentityCheck::askMembers(const FMasterDto &guest)
{
    MemberQueryDto query;
    query.idNo = guest.masterGuest.idNo;
    FMemberFacadeService::listByMemberQueryDto({}, {}, query, {this, [=, this](const QList<VipGuestInfoDto> &members) {
                                                                   if (members.size() == 1)
                                                                       Q_EMIT memberFound(guest, members.first());
                                                                   else if (!members.isEmpty())
                                                                       Q_EMIT severalMembersFound(guest);
                                                               }});
}

void IdentityCheck::askProfile(const FMasterDto &guest, bool hasDocument)
{
    const auto idNo = guest.masterGuest.idNo;
    findProfile(idNo, {this, [=, this](const QVariant &profile) {
                           if (!profile.isNull())
                               return void(Q_EMIT found(guest, GuestSource::Profile, profile));
                           const LookUp background(this);
                           if (!hasDocument)
                               GuestInfoFacadeService::validateIdCardNo(
                                   idNo, {this, [=, this](const QVariantMap &holder) {
                                              Q_EMIT found(guest, GuestSource::IdNumber, holder);
                                          }});
                       }});
}

void IdentityCheck::findProfile(const QString &idNo, const Reply<QVariant> &found, bool isComing)
{
    GuestInfoFacadeService::findGuestProfileByIdNo(
        idNo, {this, [=](const QVariantMap &answer) {
                   const auto profile = answer.value("gstDto");
                   found(profile); // before the warning, which stands first then
                   if (isComing && !profile.isNull() && MasterUtil::isBlackListed(profile)) {
                       const auto reason = MivoUtil::codeBaseCodeToDescript(
                           "black_class", value(profile, "guestBlack.blackType").toString());
                       // The next fields are being typed already, and the name may be missing.
                       NoticeBar::say("blacklist" + idNo,
                                      value(profile, "guestBase.name").toString() + ": " +
                                          Language::text("note_guest_in_blacklist") +
                                          (reason.isEmpty() ? reason : '[' + reason + ']'),
                                      {}, NoticeBar::WaitingGuest);
                   }
               }});
}

void IdentityCheck::lookAgain(const FMasterDto &guest)
{
    if (isOnce() && !livesElsewhere(guest))
        askOtherStays(guest, true); // of reservations the user has heard
}

void IdentityCheck::askOtherStays(const FMasterDto &guest, bool onlyInHouse)
{
    const auto idNo = guest.masterGuest.idNo;
    if (isKnown(guest))
        return;
    taken.remove(idNo);
    const LookUp background(this);
    const auto open = std::make_shared<std::shared_ptr<void>>(asking());
    QTimer::singleShot(3000, this, [late = std::weak_ptr(open)] { // no save waits longer for a slow hotel
        if (const auto open = late.lock())
            open->reset();
    });
    MasterIdNoLiving::find(
        guest.masterBase, idNo,
        {this, [this, guest, idNo, onlyInHouse, open](QVariantList stays) {
             const auto isIn = [](const QVariant &row) { return value(row, "sta").toString() == StaySta::IN_HOUSE; };
             // Two who share the room may change places.
             stays.removeIf([&](const QVariant &row) {
                 const auto *own = StayDesk::guestOf(*stay, value(row, "id").toDouble());
                 return (own && own->masterGuest.idNo != idNo) || (onlyInHouse && !isIn(row));
             });
             // By the time of a late answer the guest may be checked in, and is found, or have another number.
             const auto isGuest = [&](const FMasterDto &other) {
                 return other.serialVersionUID == guest.serialVersionUID && other.masterGuest.idNo == idNo;
             };
             const auto guests = QList<FMasterDto>{*stay} + stay->masterLiveList;
             const auto now = std::ranges::find_if(guests, isGuest);
             if (stays.isEmpty() || now == guests.end())
                 return;
             if (isOnce() && std::ranges::any_of(stays, isIn))
                 taken.insert(idNo);
             const bool isTaken = isRefused(*now); // whose kind of document may be known by now
             if (isTaken)
                 Q_EMIT refused(guest, Language::text(whyRefused(guest)));
             // The next fields are being typed already.
             MasterIdNoLiving::tell("note_produce_rema", idNo, stays,
                                    isTaken ? Language::text(whyRefused(guest, "system_set_no_one_card_to_more_house"))
                                            : QString());
         }});
}

std::shared_ptr<void> IdentityCheck::asking()
{
    auto open = asked.lock();
    if (!open)
        open = {this, [self = QPointer(this)](void *) {
                    if (self)
                        QMetaObject::invokeMethod(self, &IdentityCheck::goOn, Qt::QueuedConnection);
                }};
    asked = open;
    return open;
}

void IdentityCheck::whenKnown(const Reply<> &goOn)
{
    if (asked.expired())
        return goOn();
    save = goOn;
    QTimer::singleShot(10000, this, latestSave([this] { std::exchange(save, {})(); }));
}

void IdentityCheck::goOn()
{
    if (asked.expired())
        std::exchange(save, {})();
}

void IdentityCheck::forget(const QString &idNo)
{
    if (taken.remove(idNo))
        Q_EMIT freed(idNo);
    MasterIdNoLiving::takeBack(idNo);
}

bool IdentityCheck::livesElsewhere(const FMasterDto &guest) const
{
    return taken.contains(guest.masterGuest.idNo) && !isKnown(guest);
}

bool IdentityCheck::isRefused(const FMasterDto &guest) const
{
    return livesElsewhere(guest) && (!onlyNational || MasterUtil::hasNationalId(guest.masterGuest));
}

const char *IdentityCheck::whyRefused(const FMasterDto &guest, const char *usual) const
{
    const auto has = [&](const FMasterDto &each) { return each.masterGuest.idNo == guest.masterGuest.idNo; };
    return has(*stay) + std::ranges::count_if(stay->masterLiveList, has) > 1 ? "number_of_sharer" : usual;
}

bool IdentityCheck::isImpossible(const FMasterDto &guest) const
{
    return hasNationalKind(guest.masterGuest) && unknown.contains(guest.masterGuest.idNo) && !isKnown(guest);
}

bool IdentityCheck::isKnown(const FMasterDto &guest) const
{
    auto before = stay.loaded();
    const auto *known = guest.isNew() ? nullptr : StayDesk::guestOf(before, guest.masterBase.id);
    return known && known->masterGuest.idNo == guest.masterGuest.idNo;
}
