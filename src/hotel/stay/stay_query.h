#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "hotel/reservation/reservation.h"

// Search criteria for lists of stays and reservations.
struct MasterQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, id)
    FIELD(QString, rsvSta) // status of the reservation
    FIELD(QString, sta)    // status of the stay, one of StaySta
    FIELD(QString, gname)  // name of the guest
    FIELDS(QString, rsvUser, rmno)
    FIELDS(QDateTime, arr, arrEnd, dep, depEnd) // earliest and latest arrival and departure
    FIELD(Num, companyId)
    FIELDS(QString, companyName, memberNo, rsvClass, rateCodeCategory, market, src, channel, salesMan, rsvNo)
    FIELDS(QString, isRsvMaster, isRsvRmnoMaster, isSecret, isPayResrv) // not used by this program
    FIELD(Num, payMoney)                                                // not used by this program
    FIELDS(QString, mobile, rmtype)
    FIELDS(QString, filterSql1, filterSql2) // SQL conditions for the first and the second query of the server's list
    FIELD(QString, otaRsvNo)                // order number of an online travel agency
};

// Search criteria for the stay in a room, or for an account. Despite its name, not for the booking centre.
struct CRSQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, hotelGroupId, hotelId)
    FIELDS(QString, hotelGroupCode, hotelCode)
    FIELD(Num, masterId) // id of the stay, even if it is that of a sharer
    FIELDS(QString, rmno, sta)
};

// A block of a reservation, or one of its rooms. For a room, `id` is the id of its stay.
struct ResrvListDto : BaseDto
{
    Q_GADGET
    FIELD(QString, type) // "detail" for a room
    FIELD(QString, sta)
    FIELD(Num, rsvId)              // id of the reservation
    FIELD(QString, masterRsvSrcId) // id of the block
    FIELD(QString, rmtype)
    FIELD(Money, realRate)
    FIELDS(QString, rmnumDisplay, rmnum) // number of rooms, as shown and as sent
    FIELD(QString, rmno)                 // room number
    FIELD(QString, name)
    FIELDS(QDateTime, arr, dep)
    FIELDS(int, stayDays, breakfrast) // numbers of nights and breakfasts
    FIELD(bool, isselect)             // whether the user has selected the row
    FIELDS(Money, charge, pay)
    FIELD(Num, credit)           // not used by this program
    FIELD(QVariantMap, valueMap) // further values for the server, such as the ids of police records
};

// A member found by a search.
struct VipGuestInfoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, name, idCode, idNo, email, mobile, nation)
    FIELD(QString, innerCardNo) // internal number of the card
    FIELDS(QString, cardNo, sex, address, rateCode, market, src)
    FIELD(QDateTime, birth)
    FIELDS(QString, salesman, cardLevel)
    FIELD(QVariant, cardLevelDes)
    FIELD(bool, isSelf) // whether the guest is the card's holder
};

// A code that an online travel agency uses, such as that of a payment method.
struct CodeRuleDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, code, langCode)
    FIELD(QString, ota)  // code of the agency
    FIELD(QString, type) // what the code stands for; "PM" is a payment method
    FIELDS(QString, name, descript)
};

// An online travel agency.
struct MetaOtaDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, langCode, ota, name, descript) // `ota` is the agency's code
};

// A type of reservations, from the hotel's codes.
struct CodeRsvType : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    // What this type requires of the guest. Not used by this program.
    FIELDS_WITH_DEFAULT(QString, "F", isDefinite, mustArr, mustCreditcard, mustDeposit)
    FIELDS_WITH_DEFAULT(QString, "", expS1, expS2, expS3, expS4, expS5) // spare fields
    FIELD(QString, categoryCode, "")
    FIELD(QString, isHalt, "F") // "T" if the type can't be selected any more
    FIELD(QString, listOrder, "0")
    FIELDS_WITH_DEFAULT(QString, "", codeType, groupCode)
    FIELD(QString, isGroup, "F") // "T" if the type belongs to the whole hotel group
};

// A page of reservation blocks. Not used by this program.
struct RsvSrcQueryDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, peopleNum, rmNum)
    PART(Container, rsvsrcDto)
    FIELD(QList<RsvSrc>, rsvSrcDtoList)
};

// The dates of a guest's last stay. Not used by this program.
struct LastLeaveDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QDateTime, arr, dep)
};
