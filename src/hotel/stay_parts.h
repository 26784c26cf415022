#pragma once

#include "base/entity.h"

// How far a stay has come.
namespace StaySta {
inline constexpr QLatin1String RESERVED{"R"};
inline constexpr QLatin1String IN_HOUSE{"I"};
inline constexpr QLatin1String SUSPENDED{"S"}; // left, account still open
inline constexpr QLatin1String DEPARTED{"T"};  // the same
inline constexpr QLatin1String CHECKED_OUT{"O"};
inline constexpr QLatin1String CANCELLED{"X"};
inline constexpr QLatin1String NO_SHOW{"N"};
inline constexpr QLatin1String DELETED{"D"};
} // namespace StaySta

namespace StayClass {
inline constexpr QLatin1String ORDINARY{"F"};
inline constexpr QLatin1String DAY_USE{"D"};
inline constexpr QLatin1String HOUSE_ACCOUNT{"H"};
inline constexpr QLatin1String GROUP{"G"};
} // namespace StayClass

// The stay itself.
struct MasterBase : OperationInfo
{
    Q_GADGET
    FIELD(Num, rsvId, 0)          // the reservation it belongs to; its own id on the reservation itself
    FIELD(Num, masterRsvSrcId, 0) // the block this room line was made from
    FIELD(QString, groupCode, QStringLiteral(""))
    FIELD(QString, groupManager, QStringLiteral(""))
    FIELD(Num, rsvSrcId, 0)                      // the block whose daily rates count
    FIELD(QString, isResrv, QStringLiteral(""))  // "T" when made as a reservation
    FIELD(QString, rsvClass, QStringLiteral("")) // StayClass
    FIELD(Num, masterId, 0)                      // the room's main stay; its own id on the main stay, 0 on a new sharer
    FIELD(Num, grpAccnt, 0)
    FIELD(Num, blockId, 0)
    FIELD(QDateTime, bizDate)
    FIELD(QString, sta, QStringLiteral("")) // StaySta
    FIELD(QString, rmtype, QStringLiteral(""))
    FIELD(QString, rmno, QStringLiteral(""))
    FIELD(int, rmnum, 1) // on a reservation all rooms of its blocks and lines
    FIELD(QDateTime, arr)
    FIELD(QDateTime, dep)
    FIELD(int, adult, 1)
    FIELD(int, children)
    FIELD(QString, resSta, QStringLiteral(""))
    FIELD(QDateTime, resDep)
    FIELD(QString, upReason, QStringLiteral(""))
    FIELD(QString, upRmtype, QStringLiteral("")) // stands for rmtype in rate searches
    FIELD(QString, upRemark, QStringLiteral(""))
    FIELD(QString, mktactCode, QStringLiteral(""))
    FIELD(Money, rackRate, 0)
    FIELD(Money, negoRate, 0)
    FIELD(Money, realRate, 0)                     // charged for a night
    FIELD(QString, dscReason, QStringLiteral("")) // asked for when the rate was changed by hand
    FIELD(Money, dscAmount, 0)
    FIELD(Money, dscPercent, 0)
    FIELD(QString, expSta, QStringLiteral(""))
    FIELD(QString, tmSta, QStringLiteral(""))
    FIELD(QString, rmpostSta, QStringLiteral("F"))
    FIELD(QString, isRmposted, QStringLiteral("F"))
    FIELD(QString, tag0, QStringLiteral(""))
    FIELD(Num, companyId, 0)
    FIELD(Num, agentId, 0)
    FIELD(Num, sourceId, 0)
    FIELD(QString, memberType, QStringLiteral(""))
    FIELD(QString, memberNo, QStringLiteral(""))
    FIELD(Num, innerCardId)
    FIELD(QString, salesman, QStringLiteral(""))
    FIELD(QString, arno, QStringLiteral(""))
    FIELD(QString, building, QStringLiteral(""))
    FIELD(QString, src, QStringLiteral(""))
    FIELD(QString, market, QStringLiteral(""))
    FIELD(QString, rsvType, QStringLiteral(""))
    FIELD(QString, channel, QStringLiteral(""))
    FIELD(QString, ratecode, QStringLiteral(""))
    FIELD(QString, ratecodeCategory)
    FIELD(QString, cmscode, QStringLiteral(""))
    FIELD(QString, packages, QStringLiteral("")) // codes, separated by commas
    FIELD(QString, specials, QStringLiteral(""))
    FIELD(QString, amenities, QStringLiteral(""))
    FIELD(QString, isFixRate, QStringLiteral("F"))
    FIELD(QString, isFixRmno, QStringLiteral("F"))
    FIELD(QString, isSure, QStringLiteral("F"))
    FIELD(QString, isPermanent, QStringLiteral("F"))
    FIELD(QString, isWalkin, QStringLiteral("F"))
    FIELD(QString, isSecret, QStringLiteral("F")) // a code of the list "secret"
    FIELD(QString, isSecretRate, QStringLiteral("F"))
    FIELD(QString, postingFlag, QStringLiteral("0"))
    FIELD(QString, scFlag, QStringLiteral(""))
    FIELD(QString, extraFlag, QString(30, u'0')) // one mark for each position
    FIELD(int, extraBedNum)
    FIELD(Money, extraBedRate, 0)
    FIELD(int, cribNum)
    FIELD(Money, cribRate, 0)
    FIELD(QString, payCode, QStringLiteral(""))
    FIELD(Money, limitAmt, 0)
    FIELD(QString, creditNo, QStringLiteral(""))
    FIELD(QString, creditMan, QStringLiteral(""))
    FIELD(QString, creditCompany, QStringLiteral(""))
    FIELD(Num, creditMoney)
    FIELD(Money, charge, 0) // the balance is charge less pay
    FIELD(Money, pay, 0)
    FIELD(Money, credit, 0)
    FIELD(int, lastNum)
    FIELD(int, lastNumLink)
    FIELD(Num, rmoccId)
    FIELD(Num, linkId) // the group of linked rooms; on a new sharer the main stay's id
    FIELD(Num, pkgLinkId)
    FIELD(QString, rsvNo, QStringLiteral(""))
    FIELD(QString, crsNo, QStringLiteral(""))
    FIELD(QString, tourNo, QStringLiteral(""))
    FIELD(QString, whereFrom, QStringLiteral(""))
    FIELD(QString, whereTo, QStringLiteral(""))
    FIELD(QString, purpose, QStringLiteral(""))
    FIELD(QString, remark, QStringLiteral(""))
    FIELD(QString, coMsg, QStringLiteral(""))
    FIELD(QString, isSend, QStringLiteral("F")) // "T" once the police know of the check-in
    FIELD(QString, promotion, QStringLiteral(""))
    FIELD(QString, rsvCompany, QStringLiteral(""))
    FIELD(QString, salesChannel, QStringLiteral(""))
    FIELD(QString, rsvMan, QStringLiteral(""))
    FIELD(QString, mobile, QStringLiteral(""))
    FIELD(Num, cutoffDays)
    FIELD(QDateTime, cutoffDate) // how long the room is held
    FIELD(Num, oldRate)          // before it was changed by hand
    FIELD(bool, rateChanged)

    bool isDayuse() const { return rsvClass == StayClass::DAY_USE; }
};

// Its guest.
struct MasterGuest : OperationInfo
{
    Q_GADGET
    FIELD(QString, profileType, QStringLiteral(""))
    FIELD(Num, profileId, 0)
    FIELD(QString, name, QStringLiteral(""))
    FIELD(QString, lastName, QStringLiteral(""))
    FIELD(QString, firstName, QStringLiteral(""))
    FIELD(QString, name2, QStringLiteral(""))
    FIELD(QString, name3, QStringLiteral(""))
    FIELD(QString, nameCombine, QStringLiteral(""))
    FIELD(QString, sex, QStringLiteral(""))
    FIELD(QString, language, QStringLiteral(""))
    FIELD(QString, title, QStringLiteral(""))
    FIELD(QString, salutation, QStringLiteral(""))
    FIELD(QString, interest, QStringLiteral(""))
    FIELD(QDateTime, birth)
    FIELD(QString, race, QStringLiteral(""))
    FIELD(QString, religion, QStringLiteral(""))
    FIELD(QString, career, QStringLiteral(""))
    FIELD(QString, occupation, QStringLiteral(""))
    FIELD(QString, nation, QStringLiteral(""))
    FIELD(QString, country, QStringLiteral(""))
    FIELD(QString, state, QStringLiteral(""))
    FIELD(QString, city, QStringLiteral(""))
    FIELD(QString, division, QStringLiteral(""))
    FIELD(QString, street, QStringLiteral(""))
    FIELD(QString, zipCode, QStringLiteral(""))
    FIELD(QString, vip, QStringLiteral("0"))
    FIELD(QString, phone, QStringLiteral(""))
    FIELD(QString, mobile, QStringLiteral(""))
    FIELD(QString, fax, QStringLiteral(""))
    FIELD(QString, email, QStringLiteral(""))
    FIELD(QString, idCode, QStringLiteral(""))
    FIELD(QString, idNo, QStringLiteral(""))
    FIELD(QDateTime, idEnd)
    FIELD(QString, visaType, QStringLiteral(""))
    FIELD(QString, visaNo, QStringLiteral(""))
    FIELD(QDateTime, visaBegin)
    FIELD(QDateTime, visaEnd)
    FIELD(QString, visaGrant, QStringLiteral(""))
    FIELD(QString, enterPort, QStringLiteral(""))
    FIELD(QDateTime, enterDate)
    FIELD(QDateTime, enterDateEnd)
    FIELD(Num, photoPic)
    FIELD(Num, photoSign)
    FIELD(QString, remark, QStringLiteral(""))
    FIELD(QString, timesIn, QStringLiteral("0"))
    FIELD(QString, plateNo, QStringLiteral(""))
    FIELD(QString, companyId, QStringLiteral("0"))
    FIELD(QString, agentId, QStringLiteral("0"))
    FIELD(QString, sourceId, QStringLiteral("0"))
    FIELD(QString, memberNo, QStringLiteral(""))
};

// Where it was booked, when it came from the web or an agency.
struct MasterSub : OperationInfo
{
    Q_GADGET
    FIELD(QString, otaChannel, QStringLiteral(""))
    FIELD(QString, otaRsvNo, QStringLiteral(""))
    FIELD(QString, otherRsvNo, QStringLiteral(""))
    FIELD(QString, vyRsvNo, QStringLiteral(""))
    FIELD(QString, srcHotelGroupCode, QStringLiteral(""))
    FIELD(QString, srcHotelGroupDesc, QStringLiteral(""))
    FIELD(QString, srcHotelCode, QStringLiteral(""))
    FIELD(QString, srcHotelDesc, QStringLiteral(""))
    FIELD(QString, srcMemberNo, QStringLiteral(""))
    FIELD(QString, srcMemberLevel, QStringLiteral(""))
    FIELD(QString, srcMemberDesc, QStringLiteral(""))
    FIELD(QString, srcChannel1, QStringLiteral(""))
    FIELD(QString, srcChannel2, QStringLiteral(""))
    FIELD(QString, srcChannel3, QStringLiteral(""))
    FIELD(QString, srcChannel4, QStringLiteral(""))
    FIELD(QString, otaRemark, QStringLiteral(""))
    FIELD(QString, agencyOrderNo, QStringLiteral(""))
    FIELD(QString, appid, QStringLiteral(""))
    FIELD(QString, openid, QStringLiteral(""))
    FIELD(QString, unionid, QStringLiteral(""))
    FIELD(QString, payback, QStringLiteral(""))
    FIELD(QString, webFrom, QStringLiteral(""))
    FIELD(QString, webClass, QStringLiteral(""))
    FIELD(QString, productCode, QStringLiteral(""))

    // The two kinds of credit stays, paid after the departure.
    bool isTaobaoface() const { return webClass == u"TAOBAO_FACE"; }
    bool isTaobaoface_GW() const { return webClass == u"GW_FACE"; }
    bool isTaoBaoFace() const { return isTaobaoface() || isTaobaoface_GW(); }
    bool isHrs8Tp() const { return webFrom == u"HRS" && webClass == u"8TP"; }
};

// What its codes mean, as the server says.
struct MasterDes : OperationInfo
{
    Q_GADGET
    FIELD(QString, rmtype)
    FIELD(QString, rmtypeDes)
    FIELD(QString, rsvType)
    FIELD(QString, rsvTypeDes)
    FIELD(Num, companyId)
    FIELD(QString, companyDes)
    FIELD(QString, cmsCode)
    FIELD(QString, salesMan)
    FIELD(QString, salesManDes)
    FIELD(QString, cardType)
    FIELD(QString, cardTypeDes)
    FIELD(QString, cardLevel)
    FIELD(QString, cardLevelDes)
};

// Who reserved, checked in and checked out, and when.
struct MasterStalog : OperationInfo
{
    Q_GADGET
    FIELD(QString, rsvUser, QStringLiteral(""))
    FIELD(QDateTime, rsvDatetime)
    FIELD(QString, ciUser, QStringLiteral(""))
    FIELD(QDateTime, ciDatetime)
    FIELD(QString, coUser, QStringLiteral(""))
    FIELD(QDateTime, coDatetime)
    FIELD(QString, depUser, QStringLiteral(""))
    FIELD(QDateTime, depDatetime)
};
