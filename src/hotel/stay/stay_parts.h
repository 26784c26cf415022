#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "hotel/stay/stay_marks.h"

// Status of a stay.
namespace StaySta {
inline constexpr QLatin1String RESERVED{"R"};
inline constexpr QLatin1String IN_HOUSE{"I"};
inline constexpr QLatin1String LEFT_ACCOUNT_OPEN{"S"};       // the guest has left, but the account is still open
inline constexpr QLatin1String LEFT_ACCOUNT_OPEN_ALIAS{"T"}; // has the same meaning as LEFT_ACCOUNT_OPEN
inline constexpr QLatin1String CHECKED_OUT{"O"};
inline constexpr QLatin1String CANCELLED{"X"};
inline constexpr QLatin1String NO_SHOW{"N"};
inline constexpr QLatin1String DELETED{"D"};
} // namespace StaySta

namespace StayClass {
inline constexpr QLatin1String ORDINARY{"F"};
inline constexpr QLatin1String DAY_USE{"D"};   // the room is rented by the hour
inline constexpr QLatin1String LONG_STAY{"L"}; // only in forms and on the room board; saved as ORDINARY
inline constexpr QLatin1String HOUSE_ACCOUNT{"H"};
inline constexpr QLatin1String GROUP{"G"};
} // namespace StayClass

// Defines a field that forms show, with the text key of its caption.
#define SHOWN(type, name, start, caption)                                                                              \
    FIELD(type, name, start)                                                                                           \
    Q_CLASSINFO(#name, caption)

// The data of a stay, without its guest. Some fields aren't used by this program, which only returns them to the server
// as it has received them: blockId, resSta, resDep, expSta, tmSta, rmpostSta, isRmposted, tag0, postingFlag, scFlag,
// lastNum, lastNumLink and rmoccId.
struct MasterBase : OperationInfo
{
    Q_GADGET
    // Groups of fields that change together. "guest": the fields belong to the guest. "room": all guests of the room
    // have the same values. "sale": all guests of the room have the same values, unless one of them pays differently.
    Q_CLASSINFO("guest", "amenities,memberNo,memberType,innerCardId,isSend")
    Q_CLASSINFO("room", "rmno,rmtype,upRmtype")
    Q_CLASSINFO("sale", "rsvClass,ratecodeCategory,ratecode,mktactCode,market,src,rsvType,channel")
    FIELD(Num, rsvId, 0)          // id of the reservation; for the reservation itself, its own id
    FIELD(Num, masterRsvSrcId, 0) // id of the block from which this room was created
    FIELDS_WITH_DEFAULT(QString, "", groupCode, groupManager)
    FIELD(Num, rsvSrcId, 0)      // id of the block whose daily rates apply
    FIELD(QString, isResrv, "")  // "T" if the stay began as a reservation
    FIELD(QString, rsvClass, "") // one of StayClass
    FIELD(Num, masterId, 0)      // id of the main guest's stay; for that stay its own id, for a new sharer 0
    FIELDS_WITH_DEFAULT(Num, 0, grpAccnt, blockId) // `grpAccnt` is the id of the group's stay, 0 for individual guests
    FIELD(QDateTime, bizDate)
    FIELD(QString, sta, "") // one of StaySta
    FIELDS_WITH_DEFAULT(QString, "", rmtype, rmno)
    FIELD(int, rmnum, 1) // number of rooms; for a reservation, of all its blocks
    FIELDS(QDateTime, arr, dep)
    FIELD(int, adult, 1)
    FIELD(int, children)
    FIELD(QString, resSta, "")
    FIELD(QDateTime, resDep)
    FIELD(QString, upReason, "")
    FIELD(QString, upRmtype, "") // room type that the guest pays for after an upgrade
    FIELDS_WITH_DEFAULT(QString, "", upRemark,
                        mktactCode)                   // `mktactCode` is the code of a promotion ("market activity")
    FIELDS_WITH_DEFAULT(Money, 0, rackRate, negoRate) // the normal price, and that of the rate code
    FIELD(Money, realRate, 0)                         // price per night that the guest pays
    FIELD(QString, dscReason, "")                     // reason for a rate that was changed by hand
    FIELDS_WITH_DEFAULT(Money, 0, dscAmount, dscPercent)
    FIELDS_WITH_DEFAULT(QString, "", expSta, tmSta)
    FIELDS_WITH_DEFAULT(QString, "F", rmpostSta, isRmposted)
    FIELD(QString, tag0, "")
    FIELDS_WITH_DEFAULT(Num, 0, companyId, agentId, sourceId)
    FIELD(QString, memberType, "")
    SHOWN(QString, memberNo, "", "vip_no_colon")
    FIELD(Num, innerCardId)
    FIELDS_WITH_DEFAULT(QString, "", salesman, arno, building, src, market, rsvType, channel, ratecode)
    FIELD(QString, ratecodeCategory)
    FIELD(QString, cmscode, "")  // code of the commission that an agency gets
    FIELD(QString, packages, "") // codes of packages, separated by commas
    FIELD(QString, specials, "")
    SHOWN(QString, amenities, "", "guest_house_fix_colon")
    FIELDS_WITH_DEFAULT(QString, "F", isFixRate, isFixRmno, isSure, isPermanent, isWalkin)
    FIELD(QString, isSecret, "F") // a code from the list "secret"
    FIELD(QString, isSecretRate, "F")
    FIELD(QString, postingFlag, "0")
    FIELD(QString, scFlag, "")
    FIELD(QString, extraFlag, QString(StayMark::MarksTextLength, u'0')) // one character for each mark
    FIELD(int, extraBedNum)
    FIELD(Money, extraBedRate, 0)
    FIELD(int, cribNum)
    FIELD(Money, cribRate, 0)
    FIELD(QString, payCode, "")
    FIELD(Money, limitAmt, 0)
    FIELDS_WITH_DEFAULT(QString, "", creditNo, creditMan, creditCompany)
    FIELD(Num, creditMoney)
    FIELD(Money, charge, 0) // the balance is charge - pay
    FIELDS_WITH_DEFAULT(Money, 0, pay, credit)
    FIELDS(int, lastNum, lastNumLink)
    FIELD(Num, rmoccId)
    FIELD(Num, linkId) // id of the group of linked rooms; for a new sharer, id of the main guest's stay
    FIELD(Num, pkgLinkId)
    FIELDS_WITH_DEFAULT(QString, "", rsvNo, crsNo, tourNo, whereFrom, whereTo, purpose, remark, coMsg)
    FIELD(QString, isSend, "F") // "T" after the check-in was reported to the police
    FIELDS_WITH_DEFAULT(QString, "", promotion, rsvCompany, salesChannel, rsvMan, mobile)
    FIELD(Num, cutoffDays)
    FIELD(QDateTime, cutoffDate) // time until which the room is held
    FIELD(Num, oldRate)          // rate before it was changed by hand
    FIELD(bool, rateChanged)

    bool isDayuse() const { return rsvClass == StayClass::DAY_USE; }
    // `inner` is the card number by which the server finds the member's coupons.
    void setMemberCard(const QString &number, Num inner = {})
    {
        memberNo = number;
        innerCardId = inner;
    }
    // Copies the fields of the group "guest". Used if a guest from another stay replaces the guest of this one.
    void copyGuestFieldsFrom(const MasterBase &from);
};

// The guest of a stay. If another guest replaces this one, all fields are replaced together.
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
    FIELDS_WITH_DEFAULT(QString, "", lastName, firstName, name3, nameCombine, title, salutation, religion, career,
                        occupation, country, state, city, division, zipCode, fax)
    FIELD(QString, vip, "0")
    FIELD(QDateTime, idEnd)
    FIELDS_WITH_DEFAULT(QString, "", visaType, visaNo)
    FIELDS(QDateTime, visaBegin, visaEnd)
    FIELDS_WITH_DEFAULT(QString, "", visaGrant, enterPort)
    FIELDS(QDateTime, enterDate, enterDateEnd)
    FIELDS(Num, photoPic, photoSign)
    FIELD(QString, remark, "")
    FIELD(QString, timesIn, "0")
    // Not used by this program: the company and the card of the stay are in MasterBase.
    FIELDS_WITH_DEFAULT(QString, "0", companyId, agentId, sourceId)
    FIELD(QString, memberNo, "")
};

// Origin of a booking from the web or an agency.
struct MasterSub : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", otaChannel, otaRsvNo, otherRsvNo, vyRsvNo, srcHotelGroupCode, srcHotelGroupDesc,
                        srcHotelCode, srcHotelDesc, srcMemberNo, srcMemberLevel, srcMemberDesc, srcChannel1,
                        srcChannel2, srcChannel3, srcChannel4, otaRemark, agencyOrderNo, appid, openid, unionid,
                        payback, webFrom, webClass, productCode)

    // Two kinds of orders from an online marketplace, which are paid after the departure. isTaoBaoFace(), with a
    // capital B, returns true for both.
    bool isTaobaoface() const { return webClass == u"TAOBAO_FACE"; }
    bool isTaobaoface_GW() const { return webClass == u"GW_FACE"; }
    bool isTaoBaoFace() const { return isTaobaoface() || isTaobaoface_GW(); }
    // An order of the booking portal HRS. It is settled like a marketplace order, and its dates can't be changed.
    bool isHrs8Tp() const { return webFrom == u"HRS" && webClass == u"8TP"; }
};

// Descriptions of the stay's codes, sent by the server.
struct MasterDes : OperationInfo
{
    Q_GADGET
    FIELDS(QString, rmtype, rmtypeDes, rsvType, rsvTypeDes)
    FIELD(Num, companyId)
    FIELDS(QString, companyDes, cmsCode, salesMan, salesManDes, cardType, cardTypeDes, cardLevel, cardLevelDes)
};

// Users and times of the reservation, check-in and check-out.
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
