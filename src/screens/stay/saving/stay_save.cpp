#include "screens/stay/saving/stay_save.h"

#include "app/window/tray.h"
#include "device/police_reports.h"
#include "hotel/guest/face_match.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "screens/stay/saving/check_in_questions.h"
#include "screens/stay/saving/lost_check_ins.h"
#include "screens/stay/saving/stay_owed.h"
#include "screens/stay/saving/typed_over.h"
#include "ui/forms/field_table.h"
#include "ui/panels/fault_message.h"

StaySave::StaySave(const FMasterDto &stay, const FMasterDto &loaded)
    : QObject(UserManager::whileLoggedIn())
    , send([this](const auto &...answers) { sendTyped(answers...); })
    , stay(stay)
    , loaded(loaded)
{
    connect(PoliceReports::queue(), &PoliceReports::left, this, [this](const PoliceReport &report) {
        if (report.flag == MasterUtil::CHECK_IN)
            reported << report;
    });
}

// Into a room where they weren't before.
bool StaySave::comesIn() const
{
    const auto &base = stay.masterBase;
    return !base.rmno.isEmpty() &&
           (loaded.isNew() || (base.sta == StaySta::IN_HOUSE && base.rmno != loaded.masterBase.rmno));
}

void StaySave::begin()
{
    endNotSaved();
    if (!comesIn())
        return findUnheard();
    askDirtyRooms({stay.masterBase.rmno}, {this, [this] { findUnheard(); }},
                  {this,
                   [this] {
                       Q_EMIT declined();
                       sayNotSaved();
                       deleteLater();
                   }},
                  {this, [this](const Fault &fault) { end(fault); }});
}

void StaySave::end(const Fault &fault)
{
    MivoUtil::showFaultMessage(fault);
    Q_EMIT failed(fault);
    deleteLater();
}

void StaySave::findUnheard()
{
    const auto goOn = [this](const std::optional<FMasterDto> &there, const FMasterDto &typed) {
        if (there) {
            TrayManager::getInstance().removeTray(stay.serialVersionUID);
            stay = typed;
            loaded = *there;
            send = [this](const auto &...answers) { sendTyped(answers...); };
        }
        sendNow();
    };
    StayDesk::findUnheard(stay, {this, goOn}, {this, [this](const Fault &fault) { end(fault); }});
}

FMasterDto StaySave::withReports(FMasterDto answer) const
{
    for (const auto &report : reported) {
        auto *guest = StayDesk::guestOf(answer, Num(report.masterId.toDouble()));
        if (!guest || guest->masterGuest.idNo != report.idNo || guest->masterBase.isSend == u'T')
            continue;
        guest->masterBase.isSend = 'T';
        MasterUtil::setReported(guest->masterBase.id, true);
    }
    return answer;
}

void StaySave::sendNow()
{
    // Who is new has no id to keep; LostCheckIns looks after them.
    const auto &sharers = stay.masterLiveList;
    const bool isKnown = !stay.isNew() && std::none_of(sharers.begin(), sharers.end(),
                                                       [](const FMasterDto &sharer) { return sharer.isNew(); });
    auto there = stay;
    if (loaded.isNew()) // they come in with this save
        there.masterBase.sta = StaySta::IN_HOUSE;
    const auto owed = isKnown && !then.isRegistered && !StayDesk::followUps(loaded, there, {}, {}).police.isEmpty()
                          ? StayOwed::keep({.stays = {stay.masterBase.id.toString()}, .before = loaded})
                          : nullptr;
    send({this,
          [this, owed](const FMasterDto &received) {
              // The parked copy must not be checked in again.
              if (!isApart)
                  TrayManager::getInstance().removeTray(stay.isNew() ? stay.serialVersionUID : stay.masterBase.id);
              StaticVar::updatedByMe.insert(received.masterBase.id.toId());
              const LookUp background(UserManager::whileLoggedIn()); // the next guest may be typed by now
              const auto answer = withReports(received);
              Q_EMIT saved(answer);
              FaceMatch::arrived(stay, answer.masterBase.id);
              then.begin(loaded, answer);
              if (owed)
                  owed->done();
              deleteLater();
          }},
         {this, [this, owed](const Fault &fault) {
              if (owed)
                  owed->unheard(fault);
              if (Underway::isThere(fault) && !std::exchange(hasLookedAgain, true)) // it was just found
                  return findUnheard();
              if (fault.kind == Fault::Business && !fault.again) {
                  const auto read = [this, fault](TheAlert::Button) {
                      Q_EMIT failed(fault);
                      deleteLater();
                  };
                  return void(MivoUtil::showFaultMessage(fault, nullptr, {this, read}));
              }
              LostCheckIns::tell(fault);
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
        then.learned(now.masterBase.id,
                     [marks = now.masterBase.extraFlag](FMasterDto &guest) { guest.masterBase.extraFlag = marks; });
    };
    saveTyped(stay, loaded, saved, failed, {this, leaving});
}
