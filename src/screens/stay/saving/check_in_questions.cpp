#include "screens/stay/saving/check_in_questions.h"

#include "app/open_stay.h"
#include "app/window/tray.h"
#include "base/constants.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay.h"
#include "local/options.h"
#include "screens/stay/saving/expected_stays.h"
#include "screens/stay/saving/same_id_panel.h"
#include "screens/stay/saving/unregistered_guests.h"
#include "ui/panels/popup.h"
#include "ui/panels/the_alert.h"

void confirmDirtyRooms(const QString &rooms, const Callback<> &goOn, const Callback<> &declined)
{
    if (rooms.isEmpty())
        return goOn();
    const TheAlert::Closed answered{UserManager::sessionContext(),
                                    [=](TheAlert::Button pressed) { pressed == TheAlert::YES ? goOn() : declined(); }};
    if (optionValue("reserve", "allow_dirty_checkin") == u"F")
        TheAlert::show(rooms + ": " + Language::text("dirty_house_ban_inlive"), Language::infoAlert(), TheAlert::OK,
                       nullptr, answered);
    else
        TheAlert::show(rooms + Language::text("dirty_room_live"), Language::infoAlert(),
                       TheAlert::YES | TheAlert::CANCEL, nullptr, answered, {.defaultButtonFlag = TheAlert::CANCEL});
}

void checkDirtyRooms(const QStringList &rooms, const Callback<> &goOn, const Callback<> &declined,
                     const Callback<Fault> &failed)
{
    struct Answers
    {
        qsizetype open;
        QStringList dirty;
        bool hasFailed = false;
    };
    if (rooms.isEmpty())
        return goOn();
    const auto answers = std::make_shared<Answers>(Answers{rooms.size(), {}});
    auto *login = UserManager::sessionContext();
    for (const auto &room : rooms)
        FRoomFacadeService::checkDirtyRooms({}, room,
                                            {login,
                                             [=](const QString &dirty) {
                                                 if (!dirty.isEmpty())
                                                     answers->dirty << dirty;
                                                 if (--answers->open == 0)
                                                     confirmDirtyRooms(answers->dirty.join(", "), goOn, declined);
                                             }},
                                            {login, [=](const Fault &fault) {
                                                 if (!std::exchange(answers->hasFailed, true))
                                                     failed(fault);
                                             }});
}

void confirmEarlyArrival(const QDateTime &due, const Callback<> &goOn)
{
    const auto question = FrontDesk::earlyCheckInQuestion(due.date(), FrontDesk::Days::now());
    question.isEmpty() ? goOn() : void(TheAlert::confirmDefaultNo(question, goOn));
}

void confirmChangedQuote(const MasterBase &quoted, const MasterBase &now, const Callback<> &goOn)
{
    const auto question = FrontDesk::changedQuoteQuestion(quoted, now);
    question.isEmpty() ? goOn() : void(TheAlert::confirm(question, goOn));
}

static QString reservedLine(const QVariant &stay)
{
    const auto rmno = value(stay, "rmno").toString();
    const Money rate(value(stay, "realRate").toDouble());
    return QStringList{rmno.isEmpty() ? FrontDesk::roomType(stay) : rmno, value(stay, "name").toString(),
                       FrontDesk::arrivalAndDeparture(stay), rate > 0 ? rate.toString() : QString()}
        .join(u' ');
}

static QHash<qint64, Num> walkInFormsByReservation; // in the tray, by the reservation that they were left for

void discardWalkInForm(const FMasterDto &arrived)
{
    auto &tray = TrayManager::getInstance();
    for (const auto &stay : {arrived.masterBase.id, arrived.masterBase.rsvId}) {
        const auto form = walkInFormsByReservation.value(stay.toId());
        const auto walkIn = toRecord<FMasterDto>(tray.retrieveTray(form));
        const bool isTheirs =
            !FrontDesk::matchingReservations(walkIn, {QVariant::fromValue(arrived.masterGuest)}).isEmpty();
        if (isTheirs && walkIn.masterLiveList.isEmpty())
            tray.removeTray(form);
    }
}

void confirmWalkInDespiteReservation(const FMasterDto &walkIn, const Callback<> &goOn, const Callback<> &left)
{
    if (!isOptionOn("walkin", StaticConst::CHECK_SAME_IDNO))
        return goOn();
    const auto ask = [walkIn, goOn, left](QVariantList stays) {
        if (stays.isEmpty())
            return goOn();
        const auto isIn = [](const QVariant &stay) { return value(stay, "sta").toString() == StaySta::IN_HOUSE; };
        const bool isHere = std::ranges::all_of(stays, isIn);
        if (!isHere) // one of several rooms still waits
            stays.removeIf(isIn);
        QStringList told;
        for (const auto &stay : std::as_const(stays))
            told << reservedLine(stay);
        const auto answered = [=, stay = stays[0]](TheAlert::Button pressed) {
            if (pressed == TheAlert::YES)
                return goOn();
            if (pressed != TheAlert::OK)
                return;
            const Num id = value(stay, "id").toDouble();
            Popup::closeAll(); // also the window that the guest was to be checked in from
            left();
            MasterIdNoLiving::removeNotice(value(stay, "idNo").toString()); // which told of it
            openStay(id, OpenStay::Any, {},
                     [walkIn](const FMasterDto &stay) { UnregisteredGuests::showNotice(walkIn, stay); });
            if (!isHere)
                walkInFormsByReservation[id.toId()] = walkIn.serialVersionUID;
        };
        TheAlert::show(
            TheAlert::questionWithNames(Language::text(isHere ? "check_in_again" : "check_in_reserved"), told),
            Language::infoAlert(), TheAlert::OK | TheAlert::YES | TheAlert::CANCEL, nullptr, {goOn, answered},
            {.okLabel = Language::text(isHere ? "front_query_open" : "self_reservation"),
             .yesLabel = Language::text("check_in")});
    };
    // Who opened the reservation from here may have left this form behind.
    fetchExpectedStays(walkIn, {goOn, ask});
}
