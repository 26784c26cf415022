#pragma once

#include "base/entity.h"
#include "base/record.h"

// A guest's door card: the data that is written to it, and that the server records when the card is made or cancelled.
struct DoorcardMakeDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(bool, selected, true)          // the user has selected this row: its card is made
    FIELDS(QString, rmno, rmnoSon, name) // `rmnoSon` is a room within the room `rmno`
    FIELDS(QDateTime, arr, dep)          // the card is valid during this time
    FIELD(Num, id)                       // id of the stay; 0 for a temporary card
    FIELD(Num, num)                      // number of cards that the guest already has
    FIELD(bool, cardType, true)          // see isNewCard()
    FIELDS(Num, rsvId, linkId)           // ids of the reservation and of the set of linked rooms
    FIELD(Num, masterId)                 // set by the server, and sent back unchanged
    // Series number of the card. It is only set for an encoder without the device gateway. Otherwise, the server gets
    // "ll".
    FIELD(QString, lotno, "ll")
    // Values of `makeSource`: the screen where the card was made.
    static constexpr QLatin1String StayScreen{"1"}, ReadAndCancelScreen{"2"}, QuickCardScreen{"3"},
        BeforeCheckInScreen{"4"};
    FIELD(QString, makeSource, StayScreen)
    FIELD(QString, cancelMode, "1") // not used by this program
    FIELD(QString, rmsta)           // state of the room
    FIELD(QString, cardno, "")      // the number that the encoder has reported
    FIELD(QString, uid)             // identifies the row in the list of cards; its index as a text
    FIELD(bool, tag)                // not used by this program
    FIELD(QString, rmtype, "")
    FIELD(Num, resrvRmnoId) // id of the room in the reservation
    FIELD(Num, adult)       // number of guests; in a list of rooms, the number of cards to make
    FIELD(QString, remark, "")
    FIELD(QDateTime, masterDep)    // departure of the guest; the card may be valid until a little later (`dep`)
    FIELD(QString, uniqueFlag)     // a mark on the card by which the server finds it later
    FIELD(QString, cardSta, "I")   // "I" valid
    FIELD(QString, physicalCardNo) // number of the plastic card, which is used again for other guests

    bool isTemporary() const { return id.orZero() == 0; }
    // A new card invalidates all earlier cards of the room. Other cards are copies.
    bool isNewCard() const { return cardType; }
    // Returns the data for another card with the same guest, room and dates as `source`.
    static DoorcardMakeDto doorcardCopy(const DoorcardMakeDto &source);
};

// The lock of a room's door. The server calls this record a map, because it maps the room to the lock. Unlike in other
// records, the ids are strings.
struct DoorcardMap : BaseEntity
{
    Q_GADGET
    FIELDS(QString, rmno, building, floor, lockNo)
    FIELD(QString, lotNo) // number that the room's latest new card and its copies have in common
    FIELD(QString, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELD(QDateTime, modifyDatetime)
    FIELDS(QString, id, hotelId, hotelGroupId)
    FIELD(QString, extFlag) // further data for some encoders
};

// The lock of a room's door, with the names of the building and the floor.
struct DoorcardMapDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, hotelGroupId, hotelId)
    FIELDS(QString, building, rmno, floor, lockNo, buildingName, floorName)
};

// A log entry for a door card that was made or cancelled.
struct DoorcardLog : BaseEntity
{
    Q_GADGET
    FIELD(QString, sta)
    FIELD(QString, accnt) // id of the stay
    FIELDS(QString, resrvRmnoId, resrvId, rmno, guestName)
    FIELDS(QDateTime, arr, dep)                                 // the card is valid during this time
    static constexpr int NewGuestCard = 1, CopiedGuestCard = 2; // values of `cardType`; staff cards have others
    FIELD(int, cardType)
    FIELD(QString, cardTypeDescript)
    FIELD(int, num) // 1 made, -1 cancelled
    FIELD(QDateTime, bizDate)
    FIELDS(QString, stationCode, cardNo, remark, createUser)
    FIELD(QDateTime, createDatetime)

    bool isGuestCard() const { return cardType == NewGuestCard || cardType == CopiedGuestCard; }
};

// A door card in the server's list of all cards, with its current state.
struct DoorcardBusiness : BaseEntity
{
    Q_GADGET
    FIELDS(QString, hotelGroupId, hotelId)
    FIELD(QString, cardSta) // "I" valid, "X" cancelled
    FIELD(QString, accnt)   // id of the stay
    FIELDS(QString, rmno, guestName)
    FIELD(int, cardType)
    FIELDS(QString, physicalCardNo, uniqueFlag, cardNo, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELDS(QDateTime, modifyDatetime, begin, end)

    bool isCancelled() const { return cardSta == u"X"; }
};

// The guest that a door card belongs to.
struct DoorcardReadMasterDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, rmno, name)
    FIELDS(QDateTime, arr, dep)
    FIELD(QString, id)                                // id of the stay
    FIELD(QString, rsvClass, "M")                     // not used by this program
    FIELDS(QString, grpaccnt, vip, packages, balance) // `grpaccnt` is the id of the group's account
    FIELD(Num, cardNum)                               // number of cards that the guest has
};

// A workstation that makes door cards. `deviceId` is the id of its encoder.
struct DoorcardStation : BaseEntity
{
    Q_GADGET
    FIELDS(QString, code, descript, isHalt, deviceId, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELD(QDateTime, modifyDatetime)
    FIELDS(int, id, hotelId, hotelGroupId)
    FIELD(QString, params) // "2" shows the contents of a card in a separate window
};

// Limits for one kind of staff card.
struct DoorcardConfig : OperationInfo
{
    Q_GADGET
    FIELD(QString, doorcardType) // in spite of its name, the type of the hotel's locks, not of the card
    FIELD(QString, fangkaType)   // kind of card: "M" for managers, "T" sets a lock's time, "S" configures a lock
    FIELD(int, makeNum)          // maximum number of cards; 0 if unlimited
    FIELD(int, makedNum)         // number of cards made so far
    FIELD(int, dayNum)           // number of days for which a manager's card is valid
    FIELDS(QDateTime, startDatetime, endDatetime) // the dates are ignored, only the time of day is used
    FIELDS(QString, remark, isHalt)
};

// The number of staff cards of one kind. Only declared for getMakedNumData(), which this program doesn't call.
struct DoorcardFeatureNumControl : OperationInfo
{
    Q_GADGET
    FIELDS(QString, doorcardType, fangkaType)
    FIELD(int, makedNum)
};

// A log entry for a staff card that was made.
struct DoorcardManagerLog : OperationInfo
{
    Q_GADGET
    FIELD(QString, cardType) // kind of card, such as "M" for managers
    FIELD(QString, doorType) // type of the lock
    FIELD(QString, isHalt, "F")
};
