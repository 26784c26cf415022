#include "screens/stay/saving/unread_guests.h"

#include "app/window/notice_bar.h"
#include "base/text/language.h"
#include "hotel/guest/known_guest.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "screens/stay/saving/same_id_panel.h"

namespace {

struct Unread
{
    MasterGuest person;
    Num with; // the other one's stay, or the reservation until they have one
};
QHash<QString, Unread> unread; // who came with the guest of a reservation, by notice

QString noticeOf(const QString &who) { return "unread" + who; }

bool isAmong(const QList<FMasterDto> &guests, const MasterGuest &person)
{
    const auto isThem = [&person](const MasterGuest &other) {
        return person.idNo.isEmpty() ? MasterUtil::isSameName(other, person) || MasterUtil::isPart(other, person)
                                     : other.idNo == person.idNo;
    };
    return std::ranges::any_of(guests, isThem, &FMasterDto::masterGuest);
}

void say(const QString &notice, const MasterGuest &person, const QString &rmno)
{
    const auto text = rmno.isEmpty() ? LanguageUtil::getMessage(Language::text("document_not_reserved"), person.name,
                                                                Language::text("quick_reg_model"))
                                     : LanguageUtil::getMessage(Language::text("document_not_in_room"), person.name,
                                                                rmno, Language::text("scan_document"));
    NoticeBar::say(notice, text, {}, NoticeBar::WaitingGuest);
}

} // namespace

void UnreadGuests::tell(const ScannedGuest &document)
{
    const auto tell = [document](bool isInHouse) {
        if (isInHouse)
            return takeBack(document.idNo);
        NoticeBar::say(noticeOf(document.idNo),
                       LanguageUtil::getMessage(Language::text("document_not_in"), document.name), {},
                       NoticeBar::WaitingGuest);
    };
    MasterIdNoLiving::lookInHouse(document.idNo, {UserManager::whileLoggedIn(), tell});
}

void UnreadGuests::tell(const FMasterDto &walkIn, const FMasterDto &reserved)
{
    const auto booked = QList<FMasterDto>{reserved} + reserved.masterLiveList;
    for (const auto &guest : QList<FMasterDto>{walkIn} + walkIn.masterLiveList) {
        const auto &person = guest.masterGuest;
        if (isAmong(booked, person))
            continue;
        const auto notice = noticeOf(person.idNo.isEmpty() ? person.name : person.idNo);
        unread[notice] = {person, reserved.masterBase.id};
        say(notice, person, reserved.masterBase.rmno);
    }
}

void UnreadGuests::takeBack(const QString &idNo) { NoticeBar::takeBack(noticeOf(idNo)); }

void UnreadGuests::areIn(const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    const auto guests = QList<FMasterDto>{stay} + stay.masterLiveList;
    if (base.sta != StaySta::IN_HOUSE)
        return;
    for (const auto &guest : guests)
        takeBack(guest.masterGuest.idNo);
    for (const auto &notice : unread.keys()) {
        auto &[person, with] = unread[notice];
        if (isAmong(guests, person))
            NoticeBar::takeBack(notice);
        if (!NoticeBar::says(notice)) {
            unread.remove(notice);
        } else if (with == base.id || with == base.rsvId) {
            with = base.id;
            say(notice, person, base.rmno);
        }
    }
}
