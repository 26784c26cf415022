#include "screens/stay/guests/identity_check.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/guest_service.h"
#include "hotel/member/member_service.h"
#include "hotel/stay/stay_desk.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "screens/stay/record/shown_stay.h"
#include "screens/stay/saving/duplicate_id_no_panel.h"
#include "ui/panels/fault_message.h"

#include <QTimer>

IdentityCheck::IdentityCheck(ShownStay &stay, bool checksInOnSave, bool allowsDuplicateNonNationalIds)
    : stay(stay)
    , checksInOnSave(checksInOnSave)
    , allowsDuplicateNonNationalIds(allowsDuplicateNonNationalIds)
{}

bool IdentityCheck::hasNationalIdType(const MasterGuest &guest)
{
    const auto nationalIdType = optionValue("profile", "cn_id_code");
    return guest.idCode == (nationalIdType.isEmpty() ? QStringLiteral("01") : nationalIdType);
}

bool IdentityCheck::willGuestsBeInHouseAfterSave() const
{
    const auto &sta = stay->masterBase.sta;
    return sta == StaySta::IN_HOUSE || (checksInOnSave && sta == StaySta::RESERVED);
}

bool IdentityCheck::areDuplicateIdNosRejected() const
{
    const bool allowsDuplicates = optionValue("walkin", "allow_same_idno_f") != u"F";
    return willGuestsBeInHouseAfterSave() && !allowsDuplicates;
}

void IdentityCheck::validateNationalIdOnServer(const FMasterDto &guest)
{
    const bool hasNationalIdNo = !guest.masterGuest.idNo.isEmpty() && hasNationalIdType(guest.masterGuest);
    if (!willGuestsBeInHouseAfterSave() || !hasNationalIdNo || !isOptionOn("system", "cn_id_check"))
        return;
    const auto rejectUnknownIdNo = [this, guest](const QVariantMap &dataInIdNo) {
        const bool isValid = !dataInIdNo.isEmpty();
        if (isValid)
            return;
        invalidIdNos.insert(guest.masterGuest.idNo);
        Q_EMIT idNoRejected(guest, Language::text("card_no_exception"));
    };
    const LookupScope lookupScope(this); // the user can type on until the reply arrives
    GuestInfoFacadeService::validateIdCardNo(guest.masterGuest.idNo,
                                             {this, releaseAfter(createSaveDelayToken(), rejectUnknownIdNo)});
}

void IdentityCheck::lookUpGuestByIdNo(const FMasterDto &guest, KnownHolderData knownData)
{
    if (guest.masterGuest.idNo.isEmpty())
        return;
    const LookupScope lookupScope(this);
    fetchMembersByIdNo(guest);
    fetchGuestByIdNo(guest, knownData);
    checkDuplicateIdNo(guest);
}

void IdentityCheck::fetchMembersByIdNo(const FMasterDto &guest)
{
    MemberQueryDto query;
    query.idNo = guest.masterGuest.idNo;
    const auto reportMembers = [this, guest](const QList<VipGuestInfoDto> &members) {
        if (members.size() == 1)
            Q_EMIT memberFound(guest, members.first());
        else if (!members.isEmpty())
            Q_EMIT severalMembersFound(guest);
    };
    FMemberFacadeService::listByMemberQueryDto(query, {this, reportMembers});
}

void IdentityCheck::fetchGuestByIdNo(const FMasterDto &guest, KnownHolderData knownData)
{
    const auto idNo = guest.masterGuest.idNo;
    const auto handleProfile = [=, this](const QVariant &profile) {
        if (!profile.isNull())
            return Q_EMIT guestDataFetched(guest, GuestDataSource::Profile, profile);
        if (knownData == KnownHolderData::WholeDocument)
            return;
        const auto reportDataInIdNo = [this, guest](const QVariantMap &dataInIdNo) {
            Q_EMIT guestDataFetched(guest, GuestDataSource::IdNumber, dataInIdNo);
        };
        const LookupScope lookupScope(this);
        // Besides validating the number, the server returns the birthday and the other data that it contains.
        GuestInfoFacadeService::validateIdCardNo(idNo, {this, reportDataInIdNo});
    };
    fetchProfile(idNo, {this, handleProfile});
}

void IdentityCheck::fetchProfile(const QString &idNo, const Callback<QVariant> &proceed, bool warnsIfBlacklisted)
{
    const auto handleReply = [=, this](const QVariantMap &answer) {
        const auto profile = answer.value("gstDto");
        proceed(profile); // first, so that the warning is shown on top
        if (warnsIfBlacklisted && !profile.isNull() && GuestMatching::isBlackListed(profile))
            showBlacklistNotice(idNo, profile);
    };
    GuestInfoFacadeService::findGuestProfileByIdNo(idNo, {this, handleReply});
}

// Uses a notice, because the user is already typing in the next fields. It contains the name, because the form may not
// show it.
void IdentityCheck::showBlacklistNotice(const QString &idNo, const QVariant &profile)
{
    auto text = value(profile, "guestBase.name").toString() + ": " + Language::text("note_guest_in_blacklist");
    const auto reason =
        MivoUtil::codeBaseCodeToDescript("black_class", value(profile, "guestBlack.blackType").toString());
    if (!reason.isEmpty())
        text += '[' + reason + ']';
    const QList<NoticeBar::Answer> noAnswers;
    NoticeBar::showNotice("blacklist" + idNo, text, noAnswers, NoticeBar::WaitingGuest);
}

void IdentityCheck::recheckDuplicateIdNo(const FMasterDto &guest)
{
    constexpr bool onlyInHouse = true; // the user already knows about other reservations
    const bool isDuplicateKnown = isIdNoInOtherRoom(guest);
    if (areDuplicateIdNosRejected() && !isDuplicateKnown)
        checkDuplicateIdNo(guest, onlyInHouse);
}

void IdentityCheck::checkDuplicateIdNo(const FMasterDto &guest, bool onlyInHouse)
{
    const auto idNo = guest.masterGuest.idNo;
    if (isIdNoAsLoaded(guest))
        return;
    idNosUsedInOtherRooms.remove(idNo);
    const LookupScope lookupScope(this);
    // The request holds `delayToken` until the reply arrives. The timer releases the token in it earlier, so that a
    // slow server doesn't delay a save any longer.
    using SaveDelayToken = std::shared_ptr<void>;
    const auto delayToken = std::make_shared<SaveDelayToken>(createSaveDelayToken());
    QTimer::singleShot(std::chrono::seconds(3), this, createEarlyRelease(delayToken));
    const auto handleStays = [this, guest, onlyInHouse](const QVariantList &stays) {
        handleStaysWithSameIdNo(guest, stays, onlyInHouse);
    };
    // "Living" means staying in the hotel.
    MasterIdNoLiving::fetchStaysAndReservationsByIdNo(guest.masterBase, idNo,
                                                      {this, releaseAfter(delayToken, handleStays)});
}

void IdentityCheck::handleStaysWithSameIdNo(const FMasterDto &guest, QVariantList stays, bool onlyInHouse)
{
    const auto idNo = guest.masterGuest.idNo;
    const auto isStayInHouse = [](const QVariant &row) { return value(row, "sta").toString() == StaySta::IN_HOUSE; };
    // The server still finds the guests of this room who had the number before, for example if two co-guests have
    // swapped their numbers. Ignores these guests.
    stays.removeIf([&](const QVariant &row) {
        const auto *roomGuest = StayDesk::findGuestInStay(*stay, value(row, "id").toDouble());
        const bool hasOtherIdNoNow = roomGuest && roomGuest->masterGuest.idNo != idNo;
        return hasOtherIdNoNow || (onlyInHouse && !isStayInHouse(row));
    });
    // The reply may be late. The guest may have another ID number by then, or a new id after the check-in. Only the
    // record's serial number stays the same.
    const auto isSameGuest = [&](const FMasterDto &other) {
        return other.localId() == guest.localId() && other.masterGuest.idNo == idNo;
    };
    const auto guests = QList<FMasterDto>{*stay} + stay->masterLiveList;
    const auto currentGuest = std::ranges::find_if(guests, isSameGuest);
    if (stays.isEmpty() || currentGuest == guests.end())
        return;
    if (areDuplicateIdNosRejected() && std::ranges::any_of(stays, isStayInHouse))
        idNosUsedInOtherRooms.insert(idNo);
    // Uses the current data, because the guest's type of document may have changed since the request.
    const bool isRejected = violatesUniqueIdNoRule(*currentGuest);
    if (isRejected) // reports the data of the request, so that the form can compare it with the current data
        Q_EMIT idNoRejected(guest, Language::text(idNoRejectionTextKey(guest)));
    // Uses a notice, because the user is already typing in the next fields.
    const auto *title = "note_produce_rema"; // "Other stays with this ID no."
    constexpr auto forbiddenByHotel = "system_set_no_one_card_to_more_house";
    const auto consequence = isRejected ? Language::text(idNoRejectionTextKey(guest, forbiddenByHotel)) : QString();
    MasterIdNoLiving::showDuplicateIdNoNotice(title, idNo, stays, consequence);
}

std::shared_ptr<void> IdentityCheck::createSaveDelayToken()
{
    if (auto token = saveDelayToken.lock())
        return token;
    const auto handleTokenReleased = [self = QPointer(this)](void *) {
        if (self) // queued, because the last copy may be destroyed in the middle of other code
            QMetaObject::invokeMethod(self, &IdentityCheck::resumeSaveIfChecksDone, Qt::QueuedConnection);
    };
    // The token only calls handleTokenReleased() when its last copy is destroyed. It doesn't own this object.
    const std::shared_ptr<void> token(this, handleTokenReleased);
    saveDelayToken = token;
    return token;
}

void IdentityCheck::runWhenChecked(const Callback<> &proceed)
{
    if (saveDelayToken.expired())
        return proceed();
    pendingSaveCallback = proceed;
    constexpr std::chrono::seconds maxSaveDelay(10);
    QTimer::singleShot(maxSaveDelay, this, onlyForLatestSave([this] { resumeSave(); }));
}

void IdentityCheck::resumeSaveIfChecksDone()
{
    if (saveDelayToken.expired())
        resumeSave();
}

// Does nothing if no save is waiting.
void IdentityCheck::resumeSave()
{
    const auto save = std::exchange(pendingSaveCallback, {});
    save();
}

void IdentityCheck::forgetDuplicateIdNo(const QString &idNo)
{
    if (idNosUsedInOtherRooms.remove(idNo))
        Q_EMIT idNoBecameUnique(idNo);
    MasterIdNoLiving::removeDuplicateIdNoNotice(idNo);
}

bool IdentityCheck::isIdNoInOtherRoom(const FMasterDto &guest) const
{
    return idNosUsedInOtherRooms.contains(guest.masterGuest.idNo) && !isIdNoAsLoaded(guest);
}

bool IdentityCheck::violatesUniqueIdNoRule(const FMasterDto &guest) const
{
    // If the hotel has set no type for national IDs, no document counts as one here. `allowsDuplicateNonNationalIds`
    // then allows all duplicates.
    const bool mustBeUnique = !allowsDuplicateNonNationalIds || MasterUtil::hasNationalId(guest.masterGuest);
    return mustBeUnique && isIdNoInOtherRoom(guest);
}

const char *IdentityCheck::idNoRejectionTextKey(const FMasterDto &guest, const char *defaultText) const
{
    const auto hasSameIdNo = [&](const FMasterDto &other) { return other.masterGuest.idNo == guest.masterGuest.idNo; };
    const auto guests = QList<FMasterDto>{*stay} + stay->masterLiveList;
    const bool hasSharerSameIdNo = std::ranges::count_if(guests, hasSameIdNo) > 1;
    return hasSharerSameIdNo ? "number_of_sharer" : defaultText; // "Another guest in this room has this ID number"
}

bool IdentityCheck::isIdNoInvalid(const FMasterDto &guest) const
{
    return hasNationalIdType(guest.masterGuest) && invalidIdNos.contains(guest.masterGuest.idNo) &&
           !isIdNoAsLoaded(guest);
}

bool IdentityCheck::isIdNoAsLoaded(const FMasterDto &guest) const
{
    auto loadedStay = stay.loadedRecord();
    const auto *loadedGuest = guest.isNew() ? nullptr : StayDesk::findGuestInStay(loadedStay, guest.masterBase.id);
    return loadedGuest && loadedGuest->masterGuest.idNo == guest.masterGuest.idNo;
}
