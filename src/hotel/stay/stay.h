#pragma once

#include "hotel/reservation/reservation.h"
#include "hotel/stay/stay_parts.h"
#include "local/codes/fields.h"

// A stay with all that belongs to it: a reservation, a guest in a room, somebody who shares the room, or a house
// account. It travels whole, there and back.
struct FMasterDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(MasterBase, masterBase)
    FIELD(MasterGuest, masterGuest)
    FIELD(MasterStalog, masterStalog)
    FIELD(MasterSub, masterSub)
    FIELD(MasterDes, masterDes)
    FIELD(Num, serialVersionUID, newSerial()) // tells unsaved work apart
    FIELD(QString, ratecodeFlag)
    FIELD(Num, liveDayNum, 1) // nights
    FIELD(Num, liveHour)      // hours of a day use
    FIELD(QString, discountNo, QStringLiteral(""))
    FIELD(QString, msType) // "history" for a closed stay, which is only shown
    FIELD(QString, fromCrs)
    FIELD(QVariant, value) // handed on to its form: the room board's choice, a member, a refused deposit
    FIELD(QString, selectedStepName)
    FIELD(bool, isTray) // was parked
    FIELDS(QString, , rmtypeDes, idtypeDes, sexDes, ratecodeCateDes, ratecodeDes, companyDes, marketDes, srcDes,
           channelDes, salemanDes, cmsCodeDes, rsvTypeDes, cardName)
    FIELD(QString, locked) // "T": the booking centre keeps the reservation's dates, rooms and rates
    FIELD(QList<RsvSrc>, rsvSrcList)
    FIELD(QList<FMasterDto>, masterLiveList) // who shares the room
    FIELD(QList<FMasterDto>, masterLinkList) // room lines of a reservation, linked rooms of a stay
    FIELD(QList<FMasterDto>, masterGroupList)
    FIELD(QVariantMap, valueMap)
    FIELD(QList<RsvRate>, stayRsvRate) // nights that an extension adds

    // The room and the name, as the desk speaks of it.
    QString displayName() const { return (masterBase.rmno + u' ' + masterGuest.name).trimmed(); }
    bool isNew() const { return masterBase.isNew(); }
    bool isHistory() const { return msType == u"history"; }
    bool isReservation() const { return !isNew() && masterBase.rsvId == masterBase.id; }
    bool isMainGuest() const { return !isNew() && masterBase.masterId == masterBase.id; }
    bool isCoGuest() const { return !isNew() && masterBase.masterId > 0 && !isMainGuest(); }
    bool isDayuse() const { return masterBase.isDayuse(); }
    bool isTaobaoface() const { return masterSub.isTaobaoface(); }
    bool isTaobaoface_GW() const { return masterSub.isTaobaoface_GW(); }
    bool isOnlineCredit() const { return masterSub.isTaoBaoFace(); }
    bool isHrs8Tp() const { return masterSub.isHrs8Tp(); }
    // Of the guest and of who shares the room.
    QStringList memberCards() const;

    // A new stay with the same values and nobody else in it.
    FMasterDto cloneEx() const;
    // Makes of a copy a sharer without identity: dates, room, rates and codes stay.
    void prepareAsCheckInPeople();
    // The same for a sharer who is still to be named.
    void prepareAsMasterLive();

private:
    static double newSerial();
};

// A stay on its way to a screen, with the step to show.
struct MTDetailTransVo
{
    FMasterDto dataSource;
    QString selectStep;
};
