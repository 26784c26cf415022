#include "hotel/room/rooms_sold.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/business_day.h"
#include "hotel/room/room_fault.h"
#include "hotel/room/room_service.h"
#include "hotel/staff/session.h"
#include "remote/service.h"

QList<RoomsSold> roomsSold(const FMasterDto &stay, const FMasterDto &now, const StayTime &main)
{
    QList<RoomsSold> sold;
    const auto sell = [&](const QString &rmtype, QDate from, const QDate &to, int rooms) {
        from = std::max(from, DateUtils::bizDate.value().date());
        if (rooms <= 0 || from >= to || rmtype.isEmpty())
            return;
        const auto same = std::ranges::find_if(sold, [&](const RoomsSold &other) {
            return other == RoomsSold{rmtype, from, to, other.rooms};
        });
        if (same == sold.end())
            sold.append({rmtype, from, to, rooms});
        else
            same->rooms += rooms;
    };
    const auto sellMore = [&](const RoomsSold &wanted, const RoomsSold &known) {
        if (wanted.rmtype != known.rmtype || wanted.from >= known.to || wanted.to <= known.from)
            return sell(wanted.rmtype, wanted.from, wanted.to, wanted.rooms);
        sell(wanted.rmtype, wanted.from, known.from, wanted.rooms);
        sell(wanted.rmtype, std::max(wanted.from, known.from), std::min(wanted.to, known.to),
             wanted.rooms - known.rooms);
        sell(wanted.rmtype, known.to, wanted.to, wanted.rooms);
    };
    const auto &base = stay.masterBase;
    if (stay.isDayuse() || base.rsvClass == StayClass::HOUSE_ACCOUNT)
        return sold;
    const auto ofStay = [](const MasterBase &base) { return RoomsSold{base.rmtype, base.arr.date(), base.dep.date()}; };
    const auto ofBlock = [](const RsvSrc &block) {
        return RoomsSold{block.rmtype, block.rsvArrDate.date(), block.rsvDepDate.date(), block.rmnum};
    };
    if (stay.rsvSrcList.isEmpty()) {
        auto known = now.isNew() ? RoomsSold() : ofStay(now.masterBase);
        if (main.arr.isValid())
            known = {base.rmtype, std::min(known.from, main.arr.date()), std::max(known.to, main.dep.date())};
        sellMore(ofStay(base), known);
    }
    for (const auto &block : stay.rsvSrcList) {
        const auto known = std::ranges::find(now.rsvSrcList, block.id, &RsvSrc::id);
        sellMore(ofBlock(block), block.isNew() || known == now.rsvSrcList.end() ? RoomsSold() : ofBlock(*known));
    }
    return sold;
}

void findSoldOut(const FMasterDto &stay, const FMasterDto &now, const Reply<QString> &answer)
{
    struct Answers
    {
        qsizetype open = 2;
        bool hasLooked = false;
        QStringList full;
    };
    const auto gained = timeGained(stay.masterBase, now.masterBase);
    if (gained.isEmpty() && roomsSold(stay, now).isEmpty())
        return answer({});
    const auto answers = std::make_shared<Answers>();
    auto *login = UserManager::whileLoggedIn();
    const auto take = [=](const QString &fault) {
        if (!fault.isEmpty() && !answers->full.contains(fault))
            answers->full << fault;
        if (--answers->open == 0)
            answer(answers->full.join(u'\n'));
    };
    // The look goes on in the background, and the save waits for it all the same, as do the keys typed ahead.
    const auto looked = [=] {
        if (!std::exchange(answers->hasLooked, true))
            take({});
    };
    BusinessDay::look({login, [looked, busy = Service::busy({login, looked})] { looked(); }});
    const Reply<Fault> unknown{login, [take](const Fault &) { take({}); }};
    const auto sell = [=](const StayTime &main) {
        const auto sold = roomsSold(stay, now, main);
        answers->open += sold.size();
        for (const auto &wanted : sold) {
            RateQueryDto query;
            query.arr = wanted.from.startOfDay();
            query.dateDayCount = double(wanted.from.daysTo(wanted.to));
            const auto look = [=](const QVariantList &free) {
                const auto isThere = std::ranges::any_of(free, [&](const QVariant &type) {
                    const auto left = value(type, "sellable");
                    return value(type, "code").toString() == wanted.rmtype &&
                           (!left.isValid() || left.toInt() >= wanted.rooms);
                });
                take(isThere ? QString() : LanguageUtil::getMessage(Language::text("rmtype_full"), wanted.rmtype));
            };
            FRoomFacadeService::rateQuery({}, {}, query, {login, look}, unknown);
        }
    };
    const auto sellUnseen = [=](const Fault &) {
        sell({});
        take({});
    };
    if (gained.isEmpty())
        return sellUnseen({});
    // Who doesn't wait for the room any longer is asked when it is known.
    const auto busy = std::make_shared<Busy>();
    *busy = Service::busy({login, [busy = std::weak_ptr(busy)] {
                               if (const auto held = busy.lock())
                                   held->reset();
                           }});
    const auto enter = [=, busy = busy](const RoomToopTip &room) {
        const auto &base = stay.masterBase;
        const auto main = std::ranges::find_if(room.lrif, [&](const RoomInfoDto &guest) {
            return base.masterId != base.id && guest.accntId == base.masterId.toString();
        });
        sell(main == room.lrif.end() ? StayTime() : StayTime{main->arr, main->dep});
        take(roomFault(room, stay, now));
    };
    FRoomFacadeService::findRoomToopTipByRoomNo(stay.masterBase.rmno, {}, {login, enter}, {login, sellUnseen});
}
