#include "screens/stay/saving/unregistered_guests.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/guest_matching.h"
#include "hotel/staff/session.h"
#include "screens/stay/saving/duplicate_id_no_panel.h"

namespace {

struct UnreservedCompanion
{
    MasterGuest person;
    Num reservationOrStayId; // id of the other guests' reservation; after their check-in, id of their stay
};
// People who have come with the guests of a reservation, but aren't part of it. The key is the name of their notice.
QHash<QString, UnreservedCompanion> unreservedCompanionsByNotice;

// The name identifies the notice, so that a newer one about the same person replaces it.
QString noticeNameForGuest(const QString &idNoOrName) { return "withoutStay" + idNoOrName; }

bool isGuestInList(const QList<FMasterDto> &guests, const MasterGuest &person)
{
    const auto isSamePerson = [&person](const MasterGuest &other) {
        if (!person.idNo.isEmpty())
            return other.idNo == person.idNo;
        return GuestMatching::isSameName(other, person) || GuestMatching::isPartialNameOf(other, person);
    };
    return std::ranges::any_of(guests, isSamePerson, &FMasterDto::masterGuest);
}

void showUnreservedCompanionNotice(const QString &notice, const MasterGuest &person, const QString &rmno)
{
    // Without a room, the person can't be added to the stay yet. The text then tells the user to assign a room first.
    const bool hasReservationRoom = !rmno.isEmpty();
    // Both texts end with the name of the function that reads the person's document.
    const auto text = hasReservationRoom
                          ? Language::text("document_not_in_room", person.name, rmno, Language::text("scan_document"))
                          : Language::text("document_not_reserved", person.name, Language::text("quick_reg_model"));
    const QList<NoticeBar::Answer> onlyOkButton;
    NoticeBar::showNotice(notice, text, onlyOkButton, NoticeBar::WaitingGuest);
}

} // namespace

void UnregisteredGuests::showGuestWithoutStayNotice(const ScannedGuest &document)
{
    const auto showUnlessInHouse = [document](bool isInHouse) {
        if (isInHouse)
            return removeNoticeOfGuestWithoutStay(document.idNo);
        const QList<NoticeBar::Answer> onlyOkButton;
        NoticeBar::showNotice(noticeNameForGuest(document.idNo), Language::text("document_not_in", document.name),
                              onlyOkButton, NoticeBar::WaitingGuest);
    };
    MasterIdNoLiving::fetchIsGuestInHouse(document.idNo, {UserManager::sessionContext(), showUnlessInHouse});
}

// The user has begun to check in guests without a reservation, and has then found a reservation for one of them.
void UnregisteredGuests::showNoticesOfUnreservedCompanions(const FMasterDto &walkIn, const FMasterDto &reservation)
{
    const auto reservedGuests = QList<FMasterDto>{reservation} + reservation.masterLiveList;
    for (const auto &guest : QList<FMasterDto>{walkIn} + walkIn.masterLiveList) {
        const auto &person = guest.masterGuest;
        if (isGuestInList(reservedGuests, person))
            continue;
        const auto notice = noticeNameForGuest(person.idNo.isEmpty() ? person.name : person.idNo);
        unreservedCompanionsByNotice[notice] = {person, reservation.masterBase.id};
        showUnreservedCompanionNotice(notice, person, reservation.masterBase.rmno);
    }
}

void UnregisteredGuests::removeNoticeOfGuestWithoutStay(const QString &idNo)
{
    NoticeBar::removeNotice(noticeNameForGuest(idNo));
}

void UnregisteredGuests::updateNoticesAfterCheckIn(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    if (base.sta != StaySta::IN_HOUSE)
        return;
    const auto guests = QList<FMasterDto>{stay} + stay.masterLiveList;
    for (const auto &guest : guests)
        removeNoticeOfGuestWithoutStay(guest.masterGuest.idNo);
    const auto notices = unreservedCompanionsByNotice.keys(); // a copy, because entries are removed
    for (const auto &notice : notices) {
        auto &companion = unreservedCompanionsByNotice[notice];
        if (isGuestInList(guests, companion.person))
            NoticeBar::removeNotice(notice);
        if (!NoticeBar::hasNotice(notice)) { // removed now, or earlier by the user
            unreservedCompanionsByNotice.remove(notice);
            continue;
        }
        const bool hasComeWithGuests =
            companion.reservationOrStayId == base.id || companion.reservationOrStayId == base.rsvId;
        if (hasComeWithGuests) {
            companion.reservationOrStayId = base.id;
            // Replaces the notice by one that names the room.
            showUnreservedCompanionNotice(notice, companion.person, base.rmno);
        }
    }
}
