#pragma once

#include "base/record.h"
#include "hotel/reservation/reservation.h"
#include "hotel/stay/stay_parts.h"

// A stay with all its parts. It can be a reservation, a guest in a room, another guest who shares the room, or a house
// account, which has neither a guest nor a room. A stay is always sent and returned as a whole.
struct FMasterDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(MasterBase, masterBase) // room, dates, rate and account
    FIELD(MasterGuest, masterGuest)
    FIELD(MasterStalog, masterStalog)                  // who has reserved, checked in and checked out, and when
    FIELD(MasterSub, masterSub)                        // origin of a booking from the web or an agency
    FIELD(MasterDes, masterDes)                        // descriptions of the stay's codes, sent by the server
    FIELD(Num, serialVersionUID, createUniqueSerial()) // see localId()
    FIELD(QString, ratecodeFlag)                       // the code of a rate category, not its flag
    FIELD(Num, liveDayNum, 1)                          // number of nights
    FIELD(Num, liveHour)                               // number of hours for a day use
    FIELD(QString, discountNo, QStringLiteral(""))     // number of a discount, only shown
    FIELD(QString, msType)                             // "history" for a closed stay, which can only be viewed
    FIELD(QString, fromCrs)                            // not used by this program
    // Input from another screen: for a new reservation, what the user has selected on the room board; for a stay from
    // the police list, a deposit that was refused.
    FIELD(QVariant, value)
    FIELD(QString, selectedStepName) // step of the form to show first
    FIELD(bool, isTray) // whether the stay is in the list of open forms, from which the user can return to it
    // Descriptions of the stay's codes, which forms show. MivoUtil::translatePageValues() fills in most of them.
    FIELDS(QString, rmtypeDes, idtypeDes, sexDes, ratecodeCateDes, ratecodeDes, companyDes, marketDes, srcDes,
           channelDes, salemanDes, cmsCodeDes, rsvTypeDes, cardName)
    FIELD(QString, locked) // "T" if the booking centre controls the reservation's dates, rooms and rates
    FIELD(QList<RsvSrc>, rsvSrcList)
    FIELD(QList<FMasterDto>, masterLiveList)  // the sharers, which are the other guests of the room
    FIELD(QList<FMasterDto>, masterLinkList)  // the rooms of a reservation, or the rooms linked with a stay
    FIELD(QList<FMasterDto>, masterGroupList) // not used by this program
    FIELD(QVariantMap, valueMap)       // further values for the server or a form, such as the ids of police records
    FIELD(QList<RsvRate>, stayRsvRate) // nights added by an extension

    // Identifies the stay in this program. The server gives it an id only when it is saved.
    Num localId() const { return serialVersionUID; }
    // Such as "1208 Zhou Min".
    QString roomAndGuestName() const { return (masterBase.rmno + u' ' + masterGuest.name).trimmed(); }
    bool isNew() const { return masterBase.isNew(); }
    bool isHistory() const { return msType == u"history"; }
    // A reservation's own record has its own id as `rsvId`. The stay of a main guest has its own id as `masterId`. For
    // a new stay, which has no id yet, the next three functions return false.
    bool isWholeReservation() const { return !isNew() && masterBase.rsvId == masterBase.id; }
    bool isMainGuest() const { return !isNew() && masterBase.masterId == masterBase.id; }
    bool isSharer() const { return !isNew() && masterBase.masterId > 0 && !isMainGuest(); }
    bool isDayuse() const { return masterBase.isDayuse(); }
    // Orders from an online marketplace are paid after the departure. There are two kinds of them.
    bool isTaobaoface() const { return masterSub.isTaobaoface(); }       // no early check-in
    bool isTaobaoface_GW() const { return masterSub.isTaobaoface_GW(); } // may check in early
    bool isOnlineCredit() const { return masterSub.isTaoBaoFace(); }     // one of these two kinds
    // An order of the booking portal HRS. Its dates can't be changed.
    bool isHrs8Tp() const { return masterSub.isHrs8Tp(); }
    // Returns the card numbers of the guest and the sharers.
    QStringList memberCardNumbers() const;

    // Returns a new stay with the same values, but without other guests or rooms.
    FMasterDto cloneEx() const;
    // Turns a copy of a stay into that of a sharer. Removes the ID number, the contact data, the card and the room
    // number. Keeps the name, dates, rates and codes.
    void prepareAsCheckInPeople();
    // Like prepareAsCheckInPeople(), but also removes the name, and keeps the room number. Not used by this program.
    void prepareAsMasterLive();

    static double createUniqueSerial();
};

// A stay to open on a screen, and the step of its form to show first.
struct MTDetailTransVo
{
    FMasterDto dataSource;
    QString selectStep;
};
