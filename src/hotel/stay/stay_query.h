#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "hotel/reservation/reservation.h"

// Search criteria for lists of stays and reservations. `gname` is the name of the guest.
struct MasterQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(Num, id)
    FIELDS(QString, rsvSta, sta, gname, rsvUser, rmno)
    FIELDS(QDateTime, arr, arrEnd, dep, depEnd)
    FIELD(Num, companyId)
    FIELDS(QString, companyName, memberNo, rsvClass, rateCodeCategory, market, src, channel, salesMan, rsvNo,
           isRsvMaster, isRsvRmnoMaster, isSecret, isPayResrv)
    FIELD(Num, payMoney)
    FIELDS(QString, mobile, rmtype, filterSql1, filterSql2, otaRsvNo)
};

// Search criteria for the stay in a room, or for an account.
struct CRSQueryDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(Num, hotelGroupId, hotelId)
    FIELDS(QString, hotelGroupCode, hotelCode)
    FIELD(Num, masterId)
    FIELDS(QString, rmno, sta)
};

// A block of a reservation, or one of its rooms. For a room, `id` is the id of its stay.
struct ResrvListDto : BaseDto
{
    Q_GADGET
    FIELDS(QString, type, sta)
    FIELD(Num, rsvId)
    FIELDS(QString, masterRsvSrcId, rmtype) // `masterRsvSrcId` is the id of the block
    FIELD(Money, realRate)
    FIELDS(QString, rmnumDisplay, rmnum, rmno, name) // `rmnum` is the number of rooms, and `rmno` the room number
    FIELDS(QDateTime, arr, dep)
    FIELDS(int, stayDays, breakfrast)
    FIELD(bool, isselect)
    FIELDS(Money, charge, pay)
    FIELD(Num, credit)
    FIELD(QVariantMap, valueMap)
};

// A member found by a search.
struct VipGuestInfoDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, name, idCode, idNo, email, mobile, nation, innerCardNo, cardNo, sex, address, rateCode, market, src)
    FIELD(QDateTime, birth)
    FIELDS(QString, salesman, cardLevel)
    FIELD(QVariant, cardLevelDes)
    FIELD(bool, isSelf)
};

// A code that an online travel agency uses, such as that of a payment method.
struct CodeRuleDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, code, langCode, ota, type, name, descript)
};

// An online travel agency.
struct MetaOtaDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, langCode, ota, name, descript)
};

// A type of reservations, from the hotel's codes.
struct CodeRsvType : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    FIELDS_WITH_DEFAULT(QString, "F", isDefinite, mustArr, mustCreditcard, mustDeposit)
    FIELDS_WITH_DEFAULT(QString, "", expS1, expS2, expS3, expS4, expS5, categoryCode)
    FIELD(QString, isHalt, "F")
    FIELD(QString, listOrder, "0")
    FIELDS_WITH_DEFAULT(QString, "", codeType, groupCode)
    FIELD(QString, isGroup, "F")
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
