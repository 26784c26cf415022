#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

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

// A field of a guest that forms show, and what they call it.
#define SHOWN(type, name, start, caption)                                                                              \
    FIELD(type, name, start)                                                                                           \
    Q_CLASSINFO(#name, caption)

// The stay itself.
struct MasterBase : OperationInfo
{
    Q_GADGET
    // Fields that aren't the stay's own: the guest's, who may take another place; the room's, which all who share it
    // have alike; and how it is sold, which they have alike unless one of them pays otherwise.
    Q_CLASSINFO("guest", "amenities,memberNo,memberType,innerCardId,isSend")
    Q_CLASSINFO("room", "rmno,rmtype,upRmtype")
    Q_CLASSINFO("sale", "rsvClass,ratecodeCategory,ratecode,mktactCode,market,src,rsvType,channel")
    FIELD(Num, rsvId, 0)          // the reservation it belongs to; its own id on the reservation itself
    FIELD(Num, masterRsvSrcId, 0) // the block this room line was made from
    FIELDS(QString, "", groupCode, groupManager)
    FIELD(Num, rsvSrcId, 0)      // the block whose daily rates count
    FIELD(QString, isResrv, "")  // "T" when made as a reservation
    FIELD(QString, rsvClass, "") // StayClass
    FIELD(Num, masterId, 0)      // the room's main stay; its own id on the main stay, 0 on a new sharer
    FIELDS(Num, 0, grpAccnt, blockId)
    FIELD(QDateTime, bizDate)
    FIELD(QString, sta, "") // StaySta
    FIELDS(QString, "", rmtype, rmno)
    FIELD(int, rmnum, 1) // on a reservation all rooms of its blocks and lines
    FIELDS(QDateTime, , arr, dep)
    FIELD(int, adult, 1)
    FIELD(int, children)
    FIELD(QString, resSta, "")
    FIELD(QDateTime, resDep)
    FIELD(QString, upReason, "")
    FIELD(QString, upRmtype, "") // stands for rmtype in rate searches
    FIELDS(QString, "", upRemark, mktactCode)
    FIELDS(Money, 0, rackRate, negoRate)
    FIELD(Money, realRate, 0)     // charged for a night
    FIELD(QString, dscReason, "") // asked for when the rate was changed by hand
    FIELDS(Money, 0, dscAmount, dscPercent)
    FIELDS(QString, "", expSta, tmSta)
    FIELDS(QString, "F", rmpostSta, isRmposted)
    FIELD(QString, tag0, "")
    FIELDS(Num, 0, companyId, agentId, sourceId)
    FIELD(QString, memberType, "")
    SHOWN(QString, memberNo, "", "vip_no_colon")
    FIELD(Num, innerCardId)
    FIELDS(QString, "", salesman, arno, building, src, market, rsvType, channel, ratecode)
    FIELD(QString, ratecodeCategory)
    FIELD(QString, cmscode, "")
    FIELD(QString, packages, "") // codes, separated by commas
    FIELD(QString, specials, "")
    SHOWN(QString, amenities, "", "guest_house_fix_colon")
    FIELDS(QString, "F", isFixRate, isFixRmno, isSure, isPermanent, isWalkin)
    FIELD(QString, isSecret, "F") // a code of the list "secret"
    FIELD(QString, isSecretRate, "F")
    FIELD(QString, postingFlag, "0")
    FIELD(QString, scFlag, "")
    FIELD(QString, extraFlag, QString(30, u'0')) // one mark for each place, see stay_marks.h
    FIELD(int, extraBedNum)
    FIELD(Money, extraBedRate, 0)
    FIELD(int, cribNum)
    FIELD(Money, cribRate, 0)
    FIELD(QString, payCode, "")
    FIELD(Money, limitAmt, 0)
    FIELDS(QString, "", creditNo, creditMan, creditCompany)
    FIELD(Num, creditMoney)
    FIELD(Money, charge, 0) // the balance is charge less pay
    FIELDS(Money, 0, pay, credit)
    FIELDS(int, , lastNum, lastNumLink)
    FIELD(Num, rmoccId)
    FIELD(Num, linkId) // the group of linked rooms; on a new sharer the main stay's id
    FIELD(Num, pkgLinkId)
    FIELDS(QString, "", rsvNo, crsNo, tourNo, whereFrom, whereTo, purpose, remark, coMsg)
    FIELD(QString, isSend, "F") // "T" once the police know of the check-in
    FIELDS(QString, "", promotion, rsvCompany, salesChannel, rsvMan, mobile)
    FIELD(Num, cutoffDays)
    FIELD(QDateTime, cutoffDate) // how long the room is held
    FIELD(Num, oldRate)          // before it was changed by hand
    FIELD(bool, rateChanged)

    bool isDayuse() const { return rsvClass == StayClass::DAY_USE; }
    // A member's coupons are found by the inner number of the card.
    void setCard(const QString &number, Num inner = {})
    {
        memberNo = number;
        innerCardId = inner;
    }
    // The guest of another stay takes this place.
    void copyGuestFields(const MasterBase &from);
};

// The guest of a stay. All of it goes with them when somebody else takes their place.
struct MasterGuest : OperationInfo
{
    Q_GADGET
    FIELD(QString, profileType, "")
    FIELD(Num, profileId, 0)
    SHOWN(QString, name, "", "name_colon")
    SHOWN(QString, name2, "", "name2_colon")
    SHOWN(QString, idCode, "", "card_no_type_colon")
    SHOWN(QString, idNo, "", "id_card_no")
    SHOWN(QString, mobile, "", "cellphone_colon")
    SHOWN(QString, phone, "", "phone_colon")
    SHOWN(QString, email, "", "email_colon")
    SHOWN(QString, sex, "", "sex_colon")
    SHOWN(QDateTime, birth, , "birthday_colon")
    SHOWN(QString, nation, "", "nationality_colon")
    SHOWN(QString, street, "", "address_colon")
    SHOWN(QString, interest, "", "interest_fav_colon")
    SHOWN(QString, language, "", "lang_colon")
    SHOWN(QString, race, "", "nation_colon")
    SHOWN(QString, plateNo, "", "plate_no")
    FIELDS(QString, "", lastName, firstName, name3, nameCombine, title, salutation, religion, career, occupation,
           country, state, city, division, zipCode, fax)
    FIELD(QString, vip, "0")
    FIELD(QDateTime, idEnd)
    FIELDS(QString, "", visaType, visaNo)
    FIELDS(QDateTime, , visaBegin, visaEnd)
    FIELDS(QString, "", visaGrant, enterPort)
    FIELDS(QDateTime, , enterDate, enterDateEnd)
    FIELDS(Num, , photoPic, photoSign)
    FIELD(QString, remark, "")
    FIELD(QString, timesIn, "0")
    FIELDS(QString, "0", companyId, agentId, sourceId)
    FIELD(QString, memberNo, "")
};

// Where it was booked, when it came from the web or an agency.
struct MasterSub : OperationInfo
{
    Q_GADGET
    FIELDS(QString, "", otaChannel, otaRsvNo, otherRsvNo, vyRsvNo, srcHotelGroupCode, srcHotelGroupDesc, srcHotelCode,
           srcHotelDesc, srcMemberNo, srcMemberLevel, srcMemberDesc, srcChannel1, srcChannel2, srcChannel3, srcChannel4,
           otaRemark, agencyOrderNo, appid, openid, unionid, payback, webFrom, webClass, productCode)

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
    FIELDS(QString, , rmtype, rmtypeDes, rsvType, rsvTypeDes)
    FIELD(Num, companyId)
    FIELDS(QString, , companyDes, cmsCode, salesMan, salesManDes, cardType, cardTypeDes, cardLevel, cardLevelDes)
};

// Who reserved, checked in and checked out, and when.
struct MasterStalog : OperationInfo
{
    Q_GADGET
    FIELD(QString, rsvUser, "")
    FIELD(QDateTime, rsvDatetime)
    FIELD(QString, ciUser, "")
    FIELD(QDateTime, ciDatetime)
    FIELD(QString, coUser, "")
    FIELD(QDateTime, coDatetime)
    FIELD(QString, depUser, "")
    FIELD(QDateTime, depDatetime)
};
