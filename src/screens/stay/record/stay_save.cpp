#include "screens/stay/record/stay_save.h"

#include "app/police_desk.h"
#include "app/window/notice_bar.h"
#include "app/window/tray.h"
#include "base/date_utils.h"
#include "device/police_reports.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/sql.h"
#include "hotel/file/file_service.h"
#include "hotel/file/interface_service.h"
#include "hotel/guest/face_match.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/member/member_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/rate/stay_rates.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "local/store/kept.h"
#include "remote/background.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/stay/record/check_in_questions.h"
#include "screens/stay/record/same_id_panel.h"
#include "screens/stay/record/typed_over.h"
#include "ui/forms/typed_ahead.h"
#include "ui/panels/fault_message.h"

#include <QTimer>

// What follows a change of stays that the hotel knows, above all the reports to the police: it is still to be done when
// the answer gets lost or the program ends.
struct StaySave::Owed
{
    QStringList stays;
    FMasterDto before;      // new where nobody was in the house
    bool isLeaving = false; // who is taken out of the room
    bool isOneOfMany = true;
    bool hasArrived = false; // as the hotel said
    QDateTime sentAt = QDateTime::currentDateTime();
    QString key = (isLeaving ? "out " : before.isNew() ? "in " : "") + stays.value(0);
    std::shared_ptr<Kept::Hold> held{}; // while it is looked after
    QSet<QString> documents{};          // of who is in one of the rooms

    bool hold() { return held || (held = Kept::hold(owner(), key)); }

    static QString owner() { return keptHere("owed"); }
    // It wasn't sent again meanwhile, and heard of.
    bool isOpen() const { return value(Kept::get(owner(), key), "sentAt").toDateTime() == sentAt; }
    void forget() const { Kept::forget(owner(), key); }
};

// Who was reserved only, the police never heard of.
static void tellLeft(const FMasterDto &guest)
{
    if (guest.masterBase.sta != StaySta::RESERVED && isOn("interface", "send_to_police"))
        MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_OUT, false);
}

StaySave::StaySave(const FMasterDto &stay, const FMasterDto &loaded)
    : QObject(UserManager::whileLoggedIn())
    , send([this](const Reply<FMasterDto> &saved, const Reply<Fault> &failed) { sendTyped(saved, failed); })
    , stay(stay)
    , loaded(loaded)
{}

// Into a room where they weren't before.
bool StaySave::comesIn() const
{
    const auto &base = stay.masterBase;
    return !base.rmno.isEmpty() &&
           (loaded.isNew() || (base.sta == StaySta::IN_HOUSE && base.rmno != loaded.masterBase.rmno));
}

void StaySave::begin()
{
    if (!comesIn())
        return save();
    askDirtyRooms({stay.masterBase.rmno}, {this, [this] { save(); }},
                  {this,
                   [this] {
                       Q_EMIT declined();
                       deleteLater();
                   }},
                  {this, [this](const Fault &fault) {
                       MivoUtil::showFaultMessage(fault);
                       Q_EMIT failed(fault);
                       deleteLater();
                   }});
}

void StaySave::save()
{
    // Who is new is looked for otherwise.
    const auto &sharers = stay.masterLiveList;
    const bool isKnown = !stay.isNew() && std::none_of(sharers.begin(), sharers.end(),
                                                       [](const FMasterDto &sharer) { return sharer.isNew(); });
    const auto owed = isKnown && !isRegistered && !StayDesk::followUps(loaded, stay, {}, {}).police.isEmpty()
                          ? owe({{stay.masterBase.id.toString()}, loaded})
                          : nullptr;
    send({this,
          [this, owed](const FMasterDto &answer) {
              // The parked copy must not be checked in again.
              TrayManager::getInstance().removeTray(stay.isNew() ? stay.serialVersionUID : stay.masterBase.id);
              StaticVar::updatedByMe.insert(answer.masterBase.id.toId());
              followUp(answer);
              if (owed)
                  owed->forget();
          }},
         {this, [this, owed](const Fault &fault) {
              if (owed)
                  unheard(owed, fault);
              if (fault.kind == Fault::Business && !fault.again) {
                  const auto read = [this, fault](TheAlert::Button) {
                      Q_EMIT failed(fault);
                      deleteLater();
                  };
                  return void(MivoUtil::showFaultMessage(fault, nullptr, {this, read}));
              }
              tellUnheard(fault);
              Q_EMIT failed(fault);
              if (!Underway::isOpen(fault))
                  deleteLater();
          }});
}

// What follows is for what this save changes, and not for what colleagues have changed since the stay was loaded.
void StaySave::sendTyped(const Reply<FMasterDto> &saved, const Reply<Fault> &failed)
{
    const auto leaving = [this](const FMasterDto &typed, const FMasterDto &now) {
        stay = typed;
        loaded = now;
        Q_EMIT learned(now.masterBase.id,
                       [marks = now.masterBase.extraFlag](FMasterDto &guest) { guest.masterBase.extraFlag = marks; });
    };
    saveTyped(stay, loaded, saved, failed, {this, leaving});
}

void StaySave::followUp(const FMasterDto &answer)
{
    // Gone with the last answer that it waits for.
    const std::shared_ptr<void> alive(nullptr, [self = QPointer(this)](void *) {
        if (self)
            self->deleteLater();
    });
    const auto flag = QString(QLatin1Char(RateKind::ofCategory(answer.masterBase.ratecodeCategory).flag));
    const auto todo = StayDesk::followUps(loaded, answer, flag, DateUtils::serverTime().date());
    const LookUp background(UserManager::whileLoggedIn());
    const auto &base = answer.masterBase;
    if (!isRegistered)
        for (const auto &guest : todo.police)
            report(guest, alive);
    FaceMatch::arrived(stay, base.id);
    Q_EMIT saved(answer);
    if (isOn("interface", "send_to_police"))
        for (const auto &guest : todo.newcomers)
            if (!elsewhere.contains(guest.masterGuest.idNo))
                MasterUtil::sendDataToPolice(guest, MasterUtil::CHECK_IN, true,
                                             {this, [this, alive, id = guest.masterBase.id] {
                                                  Q_EMIT learned(
                                                      id, [](FMasterDto &guest) { guest.masterBase.isSend = "T"; });
                                              }});
    keepDocument(answer);
    if (todo.deposit)
        FMasterFacadeService::updateAbstractMasterBase({base.hotelGroupId, base.hotelId}, base, "F");
    tellDesk(answer, todo);
    if (todo.checkedIn) {
        MasterIdNoLiving::checkStaByIdNo(answer.masterGuest.idNo);
        if (isOn("walkin", "print_master_auto"))
            printRegistration(answer, true);
        if (!isOneOfMany)
            offerDoorCard(answer);
    }
}

// What the desk should know of the guest, in passing: by then the next one's name is typed.
void StaySave::tellDesk(const FMasterDto &answer, const StayDesk::FollowUps &todo)
{
    const auto &base = answer.masterBase;
    auto *login = UserManager::whileLoggedIn();
    const auto say = [who = answer.called() + ": "](const char *name, const QString &text) {
        NoticeBar::say(name + who, who + text);
    };
    if (todo.freeNights && !goesOn)
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_rsvrate_f", sqlText(u"a.rsv_src_id = ?", {base.rsvSrcId.toDouble()}),
            {login, [say, days = StayTime{base.arr, base.dep}](const QVariantList &nights) {
                 const auto night = freeNight(nights, days, DateUtils::bizDate.value().date());
                 if (night.isValid())
                     say("freeNight", DateUtils::format(night, DateUtils::MM_DD) + Language::text("day_price_0"));
             }});
    if (isOn("reserve", "newMasterOpenWechatLink") && !todo.cards.isEmpty()) {
        QVariantList cardNos;
        for (const auto &guest : todo.cards)
            cardNos << (guest.masterBase.memberNo.isEmpty() ? QVariant() : guest.masterBase.memberNo);
        CardFacadeService::isExistMemberOpenByMemberIds(
            base.hotelGroupId, cardNos, "WEIXIN",
            {login, [say, guests = todo.cards](const QVariantList &linked) {
                 QStringList names;
                 for (int i = 0; i < std::min(linked.size(), guests.size()); ++i)
                     if (!linked[i].toBool())
                         names << guests[i].masterGuest.name;
                 if (!names.isEmpty())
                     say("messaging",
                         LanguageUtil::getMessage(Language::text("messaging_not_linked"), names.join(u", ")));
             }});
    }
    if (!todo.checkedIn || isOneOfMany)
        return;
    if (isOn("reserve", "master_check_in_alert_returned"))
        MasterFacadeService::findRepeatCustomersByMasterBaseId(
            base.id.toString(), {login, [say](const QString &answer) {
                                     if (answer.contains("YES"))
                                         say("returned", Language::text("guest_returned"));
                                 }});
    if (todo.birthday)
        say("birthday", Language::text("today_p_birthday"));
}

// Not before the keys that were pressed meanwhile have gone on.
void StaySave::offerDoorCard(const FMasterDto &answer)
{
    if (!isOn("reserve", "auto_make_doorcard"))
        return;
    auto *login = UserManager::whileLoggedIn();
    QTimer::singleShot(500, login, [answer, login] {
        const auto who = answer.called();
        const auto question = who + u'\n' + Language::text("make_door_card_tip");
        const auto make = [answer] { DoorCardMake::make(answer, true); };
        // Whoever types the next guest by now isn't stopped.
        const auto isBegun = [](const auto &shown) { return shown && shown->isNew(); };
        if (TypedAhead::waits() || isBegun(StaticVar::masterClientData) || isBegun(StaticVar::resrvDto))
            return NoticeBar::say("doorCard" + who, question, {{"yesLabel", {login, make}}, {"noLabel"}});
        // With one key to the card. What was typed before the question showed answers nothing.
        TheAlert::show(question, Language::text("vuz_operation_tips"), TheAlert::YES | TheAlert::NO, nullptr,
                       {login,
                        [make](TheAlert::Button pressed) {
                            if (pressed == TheAlert::YES)
                                make();
                        }},
                       {.defaultButtonFlag = TheAlert::YES});
    });
}

// With the photo of the guest's document where there is one; without it the report leaves all the same.
void StaySave::report(const StayDesk::FollowUps::Report &report, const std::shared_ptr<void> &alive)
{
    const auto id = report.guest.masterBase.id;
    const auto send = PoliceDesk::report(report.point, id);
    const auto photo = documents.value(report.guest.masterGuest.idNo).pic;
    if (photo.isEmpty())
        return send();
    UploadFile file;
    file.serviceName = "MasterGuest";
    file.serviceId = id;
    file.realName = id.toString() + "_id.png";
    file.fileType = "PHOTO";
    auto *login = UserManager::whileLoggedIn();
    FileUtil::saveUploadFileForSingleByteArray(
        photo, file,
        {.done = {this,
                  [=, this](Num photo) {
                      Q_UNUSED(alive)
                      // The next save would take it away again.
                      Q_EMIT learned(id, [photo](FMasterDto &guest) { guest.masterGuest.photoPic = photo; });
                      const LookUp background(UserManager::whileLoggedIn());
                      MasterGuestFacadeService::updateMasterGuestPicPhoto(
                          id.toString(), photo.toString(), {login, send}, {login, [send](const Fault &fault) {
                                                                               send();
                                                                               MivoUtil::showFaultMessage(fault);
                                                                           }});
                  }},
         .failed = {login, [send](const QString &why) {
                        send();
                        NoticeBar::say("photo", LanguageUtil::getMessage(Language::text("photo_not_kept"), why));
                    }}});
}

void StaySave::keepDocument(const FMasterDto &answer)
{
    const auto document = documents.value(answer.masterGuest.idNo);
    if (document.pic.isEmpty())
        return;
    auto picture = ofThisHotel<InterfacePicture>();
    picture.picType = "ID";
    picture.name = document.name;
    picture.remark = 'M' + answer.masterBase.id.toString();
    picture.masterType = "MASTERGUEST";
    picture.masterId = answer.masterBase.id.toString();
    picture.scanText = document.scanText;
    picture.scanPic = document.pic;
    picture.stationId = UserManager::getWorkStationId().toString();
    picture.createUser = picture.linkUser = UserManager::getUserCode();
    InterfacePictureFacadeService::saveOrUpdateInterfacePicture({}, picture);
}

std::shared_ptr<StaySave::Owed> StaySave::owe(const Owed &owed)
{
    Kept::keep(Owed::owner(), owed.key,
               QVariantMap{{"stays", owed.stays},
                           {"before", QVariant::fromValue(owed.before)},
                           {"isLeaving", owed.isLeaving},
                           {"sentAt", owed.sentAt}});
    const auto kept = std::make_shared<Owed>(owed);
    kept->hold();
    return kept;
}

void StaySave::unheard(const std::shared_ptr<Owed> &owed, const Fault &fault)
{
    if (Underway::isRefused(fault))
        return owed->forget();
    for (const auto &id : owed->stays)
        lookLater(owed, id);
}

void StaySave::lookLater(const std::shared_ptr<Owed> &owed, const QString &id)
{
    QTimer::singleShot(PoliceReports::retryAfter, UserManager::whileLoggedIn(), [=] {
        if (owed->isOpen())
            look(owed, id);
    });
}

void StaySave::look(const std::shared_ptr<Owed> &owed, const QString &id)
{
    if (!owed->hold()) // another program may be at it, or what the last login has sent
        return lookLater(owed, id);
    auto *login = UserManager::whileLoggedIn();
    const auto follow = [=](const std::optional<FMasterDto> &now) {
        if (!owed->isOpen())
            return;
        const bool isInHouse = now && now->masterBase.sta == StaySta::IN_HOUSE;
        const bool isGone = !now || now->masterBase.sta == StaySta::DELETED;
        auto before = owed->before;
        // The deposit is asked for where the stay is opened.
        if (now && before.isNew())
            before.masterBase.extraFlag = now->masterBase.extraFlag;
        if (owed->isLeaving && isGone) {
            tellLeft(before);
        } else if (!owed->isLeaving && isInHouse &&
                   (owed->hasArrived || !StayDesk::followUps(before, *now, {}, {}).police.isEmpty())) {
            auto *save = new StaySave(*now, before);
            save->isOneOfMany = save->goesOn = owed->isOneOfMany;
            save->elsewhere = owed->documents;
            for (const auto &guest : now->masterLiveList + QList{*now})
                owed->documents << guest.masterGuest.idNo;
            save->followUp(*now);
        } else if (!owed->hasArrived &&
                   owed->sentAt.addSecs(Underway::longestWay.count()) > QDateTime::currentDateTime()) {
            return lookLater(owed, id);
        }
        owed->stays.removeOne(id);
        if (owed->stays.isEmpty())
            owed->forget();
    };
    const LookUp background(login);
    StayDesk::load(id.toDouble(), false, {login, follow}, {login, [=](const Fault &) { lookLater(owed, id); }});
}

void StaySave::takeOut(const FMasterDto &guest, const Reply<FMasterDto> &done)
{
    const auto id = guest.masterBase.id;
    const auto owed = owe({.stays = {id.toString()}, .before = guest, .isLeaving = true});
    FMasterFacadeService::deleteMaster({}, id,
                                       {UserManager::whileLoggedIn(),
                                        [=](const FMasterDto &left) {
                                            tellLeft(guest);
                                            owed->forget();
                                            done(left);
                                        }},
                                       {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                                            unheard(owed, fault);
                                            MivoUtil::showFaultMessage(fault);
                                        }});
}

void StaySave::checkIn(Num reservation, const QStringList &stays, const QStringList &rooms, const QDateTime &due,
                       const Reply<std::optional<FMasterDto>> &done, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto send = [=] { checkIn(reservation, stays, done, failed); };
    confirmEarly(due, {login, [=] { askDirtyRooms(rooms, {login, send}, {}, tellFault(login)); }});
}

void StaySave::checkIn(Num reservation, const QStringList &stays, const Reply<std::optional<FMasterDto>> &done,
                       const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    for (const auto &id : stays)
        StaticVar::updatedByMe.insert(id.toLongLong());
    const auto owed = owe({.stays = stays, .isOneOfMany = stays.size() > 1});
    FMasterFacadeService::checkIn(
        {}, reservation, stays,
        {login,
         [=](const std::optional<FMasterDto> &answer) {
             done(answer);
             const auto follows =
                 owe({.stays = stays, .isOneOfMany = stays.size() > 1, .hasArrived = true, .held = owed->held});
             for (const auto &id : stays)
                 look(follows, id);
         }},
        {login, [=](const Fault &fault) {
             failed(fault);
             if (Underway::isRefused(fault))
                 return owed->forget();
             // They are in most likely, and nobody presses the same again.
             for (const auto &id : stays)
                 look(owed, id);
         }});
}

void StaySave::checkIn(const QList<FMasterDto> &stays, const Reply<QList<ResrvListDto>> &done)
{
    struct Rooms
    {
        QHash<QString, std::shared_ptr<Owed>> sold;
        QList<Fault> faults;
        QStringList given; // to others
    };
    const auto rooms = std::make_shared<Rooms>();
    auto *login = UserManager::whileLoggedIn();
    const auto goOn = [=] {
        if (rooms->sold.size() + rooms->faults.size() < stays.size())
            return;
        QList<ResrvListDto> made;
        QList<FMasterDto> missing;
        for (const auto &stay : stays) {
            const auto owed = rooms->sold.value(stay.masterBase.rmno);
            if (!owed) {
                missing << stay;
                continue;
            }
            ResrvListDto room;
            room.id = owed->stays.first().toDouble();
            room.rmno = stay.masterBase.rmno;
            room.name = stay.masterGuest.name;
            made << room;
        }
        if (!made.isEmpty())
            done(made);
        for (const auto &others : std::as_const(rooms->given))
            TheAlert::show(others);
        for (const auto &room : std::as_const(made))
            look(rooms->sold[room.rmno], room.id.toString());
        if (!missing.isEmpty())
            Underway::orAgain({login, tellUnheard}, [=] {
                checkIn(missing, {login, [=](const auto &others) { done(made + others); }});
            })(Underway::together(rooms->faults));
    };
    StayDesk::quickCheckIn(
        stays,
        {login,
         [=](const FMasterDto &there) {
             const auto &rmno = there.masterBase.rmno, &name = there.masterGuest.name;
             // An earlier sale that nobody had heard of; its guest is looked after all the same.
             if (std::none_of(stays.begin(), stays.end(), [&](const FMasterDto &stay) {
                     return stay.masterBase.rmno == rmno && stay.masterGuest.name == name;
                 }))
                 rooms->given << LanguageUtil::getMessage(Language::text("stay_given_meanwhile"), rmno, name);
             rooms->sold[there.masterBase.rmno] =
                 owe({.stays = {there.masterBase.id.toString()}, .isOneOfMany = stays.size() > 1, .hasArrived = true});
             goOn();
         }},
        {login, [=](const Fault &fault) {
             rooms->faults << fault;
             goOn();
         }});
}

static bool isCheckIn(const Underway &sent)
{
    return sent.subject.startsWith("stay ") || sent.subject.startsWith("sharers ");
}
static bool isIn(const std::optional<FMasterDto> &there) { return there && there->masterBase.sta != StaySta::RESERVED; }
static bool isOld(const Underway &sent) { return sent.sentAt.daysTo(QDateTime::currentDateTime()) > 1; }

void StaySave::resume()
{
    const LookUp background(UserManager::whileLoggedIn());
    for (const auto &kept : Kept::all(Owed::owner())) {
        const auto owed = std::make_shared<Owed>(Owed{.stays = value(kept, "stays").toStringList(),
                                                      .before = toRecord<FMasterDto>(value(kept, "before")),
                                                      .isLeaving = value(kept, "isLeaving").toBool(),
                                                      .sentAt = value(kept, "sentAt").toDateTime()});
        // What this login owes it looks after itself.
        if (owed->sentAt < UserManager::getLoginTimeClient())
            for (const auto &id : QStringList(owed->stays))
                look(owed, id);
    }
    for (const auto &sent : Underway::all()) {
        if (sent.isDone && sent.subject.startsWith("stay ")) // another user may have parked it
            TrayManager::getInstance().removeTray(toRecord<FMasterDto>(sent.what).serialVersionUID);
        // What this program has sent it looks after itself.
        if (isCheckIn(sent) && !sent.isDone && sent.sentAt < UserManager::getLoginTimeClient())
            hearOf(sent);
        else if (isOld(sent))
            sent.forget();
    }
}

// As soon as the hotel tells that they are in, the message goes by itself, and what it kept waiting goes on.
void StaySave::tellUnheard(const Fault &fault)
{
    auto *message = MivoUtil::showFaultMessage(
        fault, nullptr, {UserManager::whileLoggedIn(), [fault](TheAlert::Button) { hearLater(fault); }});
    if (!fault.again)
        return;
    const auto goOn = [=](const std::optional<FMasterDto> &there) {
        if (!isIn(there) || !message->isOpen())
            return;
        message->dismiss();
        fault.again();
    };
    const auto look = [=] {
        const Unheard quiet;
        for (const auto &sent : Underway::of(fault))
            if (isCheckIn(sent))
                StayDesk::findCheckedIn(sent, {message, goOn}, {message, [](const Fault &) {}});
    };
    auto *next = new QTimer(message);
    connect(next, &QTimer::timeout, message, look);
    next->start(PoliceReports::retryAfter);
}

void StaySave::hearLater(const Fault &fault)
{
    static QSet<QString> awaited;
    for (const auto &sent : Underway::of(fault)) {
        if (awaited.contains(sent.subject))
            continue;
        awaited.insert(sent.subject);
        std::shared_ptr<void> until(nullptr, [subject = sent.subject](void *) { awaited.remove(subject); });
        QTimer::singleShot(PoliceReports::retryAfter, UserManager::whileLoggedIn(), [sent, until]() mutable {
            until.reset();
            hearOf(sent);
        });
    }
}

void StaySave::hearOf(const Underway &sent)
{
    const auto isOpen = [sent] {
        const auto now = Underway::of(sent.subject);
        return now && !now->isDone && now->sentAt == sent.sentAt;
    };
    const bool isStay = sent.subject.startsWith("stay ");
    if (!isOpen() || !isCheckIn(sent))
        return;
    const auto again = [sent] { hearLater(sent.fault()); };
    const auto follow = [=](const std::optional<FMasterDto> &there) {
        if (!isOpen())
            return;
        if (sent.isHeld()) // somebody sends it again just now
            return again();
        if (!isIn(there))
            return sent.mayArrive() ? again() : isOld(sent) ? sent.forget() : void();
        sent.close();
        const auto stay = toRecord<FMasterDto>(sent.what);
        auto before = stay;
        before.masterLiveList.removeIf([](const FMasterDto &sharer) { return sharer.isNew(); });
        if (isStay)
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
        // The police never heard of who was reserved only.
        const bool isNew = isStay || stay.masterBase.sta == StaySta::RESERVED;
        auto *save = new StaySave(stay, isNew ? FMasterDto() : before);
        save->goesOn = true;
        save->isRegistered = stay.valueMap.contains("pglIdStr");
        save->followUp(*there);
    };
    auto *login = UserManager::whileLoggedIn();
    const Unheard quiet;
    StayDesk::findCheckedIn(sent, {login, follow}, {login, [again](const Fault &) { again(); }});
}
