#include "screens/stay/guests/identity_check.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/member/member_service.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "screens/stay/record/shown_stay.h"
#include "screens/stay/saving/same_id_panel.h"
#include "ui/panels/fault_message.h"

#include <QTimer>

IdentityCheck::IdentityCheck(ShownStay &stay, bool comeIn, bool onlyNational)
    : stay(stay)
    , checksInOnSave(comeIn)
    , checksOnlyNationalIds(onlyNational)
{}

bool IdentityCheck::hasNationalIdType(const MasterGuest &guest)
{
    const auto national = optionValue("profile", "cn_id_code");
    return guest.idCode == (national.isEmpty() ? QStringLiteral("01") : national);
}

bool IdentityCheck::isInHouse() const
{
    const auto &sta = stay.sharedRecord()->masterBase.sta;
    return sta == StaySta::IN_HOUSE || (checksInOnSave && sta == StaySta::RESERVED);
}

// The hotel wants nobody who is in the house to come once more.
bool IdentityCheck::rejectsDuplicateIds() const
{
    return isInHouse() && optionValue("walkin", "allow_same_idno_f") == u"F";
}

void IdentityCheck::validateIdNo(const FMasterDto &guest)
{
    if (!isInHouse() || guest.masterGuest.idNo.isEmpty() || !hasNationalIdType(guest.masterGuest) ||
        !isOptionOn("system", "cn_id_check"))
        return;
    const LookupScope background(this);
    GuestInfoFacadeService::validateIdCardNo(guest.masterGuest.idNo,
                                             {this, [this, guest, open = holdSave()](const QVariantMap &holder) {
                                                  if (!holder.isEmpty())
                                                      return;
                                                  invalidIdNos.insert(guest.masterGuest.idNo);
                                                  Q_EMIT idNoRejected(guest, Language::text("card_no_exception"));
                                              }});
}

void IdentityCheck::fetchGuestInfo(const FMasterDto &guest, bool hasDocument)
{
    if (guest.masterGuest.idNo.isEmpty())
        return;
    const LookupScope background(this);
    fetchMembers(guest);
    fetchKnownGuest(guest, hasDocument);
    fetchOtherStays(guest);
}

void IdentityCheck::fetchMembers(const FMasterDto &guest)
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

void IdentityCheck::fetchKnownGuest(const FMasterDto &guest, bool hasDocument)
{
    const auto idNo = guest.masterGuest.idNo;
    fetchProfile(idNo, {this, [=, this](const QVariant &profile) {
                            if (!profile.isNull())
                                return void(Q_EMIT guestFound(guest, GuestSource::Profile, profile));
                            const LookupScope background(this);
                            if (!hasDocument)
                                GuestInfoFacadeService::validateIdCardNo(
                                    idNo, {this, [=, this](const QVariantMap &holder) {
                                               Q_EMIT guestFound(guest, GuestSource::IdNumber, holder);
                                           }});
                        }});
}

void IdentityCheck::fetchProfile(const QString &idNo, const Callback<QVariant> &found, bool isComing)
{
    GuestInfoFacadeService::findGuestProfileByIdNo(
        idNo, {this, [=](const QVariantMap &answer) {
                   const auto profile = answer.value("gstDto");
                   found(profile); // before the warning, which stands first then
                   if (isComing && !profile.isNull() && MasterUtil::isBlackListed(profile)) {
                       const auto reason = MivoUtil::codeBaseCodeToDescript(
                           "black_class", value(profile, "guestBlack.blackType").toString());
                       // The next fields are being typed already, and the name may be missing.
                       NoticeBar::showNotice("blacklist" + idNo,
                                             value(profile, "guestBase.name").toString() + ": " +
                                                 Language::text("note_guest_in_blacklist") +
                                                 (reason.isEmpty() ? reason : '[' + reason + ']'),
                                             {}, NoticeBar::WaitingGuest);
                   }
               }});
}

void IdentityCheck::recheckOtherStays(const FMasterDto &guest)
{
    if (rejectsDuplicateIds() && !isInOtherRoom(guest))
        fetchOtherStays(guest, true); // of reservations the user has heard
}

void IdentityCheck::fetchOtherStays(const FMasterDto &guest, bool onlyInHouse)
{
    const auto idNo = guest.masterGuest.idNo;
    if (isIdNoUnchanged(guest))
        return;
    duplicateIdNos.remove(idNo);
    const LookupScope background(this);
    const auto open = std::make_shared<std::shared_ptr<void>>(holdSave());
    QTimer::singleShot(3000, this, [late = std::weak_ptr(open)] { // no save waits longer for a slow hotel
        if (const auto open = late.lock())
            open->reset();
    });
    MasterIdNoLiving::fetchStays(
        guest.masterBase, idNo,
        {this, [this, guest, idNo, onlyInHouse, open](QVariantList stays) {
             const auto isIn = [](const QVariant &row) { return value(row, "sta").toString() == StaySta::IN_HOUSE; };
             // Two who share the room may change places.
             stays.removeIf([&](const QVariant &row) {
                 const auto *own = StayDesk::findGuest(*stay, value(row, "id").toDouble());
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
             if (rejectsDuplicateIds() && std::ranges::any_of(stays, isIn))
                 duplicateIdNos.insert(idNo);
             const bool isTaken = isIdNoRejected(*now); // whose kind of document may be known by now
             if (isTaken)
                 Q_EMIT idNoRejected(guest, Language::text(rejectionText(guest)));
             // The next fields are being typed already.
             MasterIdNoLiving::showNotice(
                 "note_produce_rema", idNo, stays,
                 isTaken ? Language::text(rejectionText(guest, "system_set_no_one_card_to_more_house")) : QString());
         }});
}

std::shared_ptr<void> IdentityCheck::holdSave()
{
    auto open = saveHold.lock();
    if (!open)
        open = {this, [self = QPointer(this)](void *) {
                    if (self)
                        QMetaObject::invokeMethod(self, &IdentityCheck::resumeSave, Qt::QueuedConnection);
                }};
    saveHold = open;
    return open;
}

void IdentityCheck::runWhenChecked(const Callback<> &goOn)
{
    if (saveHold.expired())
        return goOn();
    pendingSave = goOn;
    QTimer::singleShot(10000, this, latestSaveTimeout([this] { std::exchange(pendingSave, {})(); }));
}

void IdentityCheck::resumeSave()
{
    if (saveHold.expired())
        std::exchange(pendingSave, {})();
}

void IdentityCheck::discardResults(const QString &idNo)
{
    if (duplicateIdNos.remove(idNo))
        Q_EMIT idNoReleased(idNo);
    MasterIdNoLiving::removeNotice(idNo);
}

bool IdentityCheck::isInOtherRoom(const FMasterDto &guest) const
{
    return duplicateIdNos.contains(guest.masterGuest.idNo) && !isIdNoUnchanged(guest);
}

bool IdentityCheck::isIdNoRejected(const FMasterDto &guest) const
{
    return isInOtherRoom(guest) && (!checksOnlyNationalIds || MasterUtil::hasNationalId(guest.masterGuest));
}

const char *IdentityCheck::rejectionText(const FMasterDto &guest, const char *usual) const
{
    const auto has = [&](const FMasterDto &each) { return each.masterGuest.idNo == guest.masterGuest.idNo; };
    return has(*stay) + std::ranges::count_if(stay->masterLiveList, has) > 1 ? "number_of_sharer" : usual;
}

bool IdentityCheck::isIdNoInvalid(const FMasterDto &guest) const
{
    return hasNationalIdType(guest.masterGuest) && invalidIdNos.contains(guest.masterGuest.idNo) &&
           !isIdNoUnchanged(guest);
}

bool IdentityCheck::isIdNoUnchanged(const FMasterDto &guest) const
{
    auto before = stay.loaded();
    const auto *known = guest.isNew() ? nullptr : StayDesk::findGuest(before, guest.masterBase.id);
    return known && known->masterGuest.idNo == guest.masterGuest.idNo;
}
