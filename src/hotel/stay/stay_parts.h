#pragma once

#include "base/entity.h"
#include "base/record.h"
#include "hotel/stay/stay_marks.h"

// Status of a stay.
namespace StaySta {
inline constexpr QLatin1String RESERVED{"R"};
inline constexpr QLatin1String IN_HOUSE{"I"};
inline constexpr QLatin1String LEFT_ACCOUNT_OPEN{"S"};       // the guest has left, but the account is still open
inline constexpr QLatin1String LEFT_ACCOUNT_OPEN_ALIAS{"T"}; // another code of the server for the same status
inline constexpr QLatin1String CHECKED_OUT{"O"};
inline constexpr QLatin1String CANCELLED{"X"};
inline constexpr QLatin1String NO_SHOW{"N"}; // the guest hasn't come
inline constexpr QLatin1String DELETED{"D"};
} // namespace StaySta

namespace StayClass {
inline constexpr QLatin1String ORDINARY{"F"};
inline constexpr QLatin1String DAY_USE{"D"};       // the room is rented by the hour
inline constexpr QLatin1String LONG_STAY{"L"};     // only on screens; saved as ORDINARY with a long-stay rate
inline constexpr QLatin1String HOUSE_ACCOUNT{"H"}; // an account without a guest
inline constexpr QLatin1String GROUP{"G"};
} // namespace StayClass

// Defines a field that forms show, with the text key of its caption.
#define SHOWN(type, name, initial, caption)                                                                            \
    FIELD(type, name, initial)                                                                                         \
    Q_CLASSINFO(#name, caption)

// The data of a stay, without its guest. Fields marked "for the server" aren't used by this program, which returns them
// as it has received them. A "block" is a part of a reservation: rooms of one type for the same nights.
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
    FIELDS_WITH_DEFAULT(QString, "", groupCode, groupManager) // the group's code and leader, which the user enters
    FIELD(Num, rsvSrcId, 0)      // owner of the daily rates that apply: id of a block, or of the main guest's stay
    FIELD(QString, isResrv, "")  // "T" if the stay began as a reservation
    FIELD(QString, rsvClass, "") // one of StayClass
    FIELD(Num, masterId, 0)      // id of the main guest's stay; for that stay its own id, for a new sharer 0
    FIELD(Num, grpAccnt, 0)      // id of the group's stay; 0 for individual guests
    FIELD(Num, blockId, 0)       // for the server
    FIELD(QDateTime, bizDate)    // set by the server when it creates the stay
    FIELD(QString, sta, "")      // one of StaySta
    FIELDS_WITH_DEFAULT(QString, "", rmtype, rmno)
    FIELD(int, rmnum, 1) // number of rooms; for a reservation, of all its blocks
    FIELDS(QDateTime, arr, dep)
    FIELD(int, adult, 1)
    FIELD(int, children)
    FIELD(QString, resSta, "")                                // for the server
    FIELD(QDateTime, resDep)                                  // for the server
    FIELD(QString, upReason, "")                              // reason for another room or an upgrade
    FIELD(QString, upRmtype, "")                              // room type that the guest pays for after an upgrade
    FIELD(QString, upRemark, "")                              // remark about the other room
    FIELD(QString, mktactCode, "")                            // code of a promotion ("market activity")
    FIELD(Money, rackRate, 0)                                 // the normal price per night
    FIELD(Money, negoRate, 0)                                 // the price of the rate code
    FIELD(Money, realRate, 0)                                 // the price that the guest pays
    FIELD(QString, dscReason, "")                             // reason for a price that was changed by hand
    FIELDS_WITH_DEFAULT(Money, 0, dscAmount, dscPercent)      // for the server
    FIELDS_WITH_DEFAULT(QString, "", expSta, tmSta)           // for the server
    FIELDS_WITH_DEFAULT(QString, "F", rmpostSta, isRmposted)  // for the server
    FIELD(QString, tag0, "")                                  // for the server
    FIELDS_WITH_DEFAULT(Num, 0, companyId, agentId, sourceId) // profiles: company, travel agent, booking centre
    FIELD(QString, memberType, "")
    SHOWN(QString, memberNo, "", "vip_no_colon")
    FIELD(Num, innerCardId) // internal number of the member card, see CardBase
    FIELD(QString, salesman, "")
    FIELDS_WITH_DEFAULT(QString, "", arno, building) // for the server
    FIELD(QString, src, "")                          // code that tells how the booking came about
    FIELD(QString, market, "")                       // code that classifies the guest
    FIELD(QString, rsvType, "")                      // code of a CodeRsvType
    FIELD(QString, channel, "")                      // sales channel
    FIELD(QString, ratecode, "")
    FIELD(QString, ratecodeCategory)
    FIELD(QString, cmscode, "")                                     // code of the commission that an agency gets
    FIELD(QString, packages, "")                                    // codes of packages, separated by commas
    FIELD(QString, specials, "")                                    // for the server
    SHOWN(QString, amenities, "", "guest_house_fix_colon")          // "Room setup:"
    FIELDS_WITH_DEFAULT(QString, "F", isFixRate, isFixRmno, isSure) // for the server
    FIELD(QString, isPermanent, "F")                                // "T" for a house account that stays open
    FIELD(QString, isWalkin, "F")
    FIELD(QString, isSecret, "F")     // what is kept secret: a code from the list "secret"; "0" and "F" are nothing
    FIELD(QString, isSecretRate, "F") // for the server
    FIELD(QString, postingFlag, "0")  // for the server
    FIELD(QString, scFlag, "")        // for the server
    FIELD(QString, extraFlag, QString(StayMark::MarksTextLength, u'0')) // one character for each mark
    FIELD(int, extraBedNum)
    FIELD(Money, extraBedRate, 0)
    FIELD(int, cribNum)
    FIELD(Money, cribRate, 0)
    FIELD(QString, payCode, "")                                          // way of payment
    FIELD(Money, limitAmt, 0)                                            // for the server
    FIELDS_WITH_DEFAULT(QString, "", creditNo, creditMan, creditCompany) // for the server
    FIELD(Num, creditMoney)                                              // for the server
    FIELD(Money, charge, 0)           // all charges of the stay; the balance is charge - pay
    FIELD(Money, pay, 0)              // all payments
    FIELD(Money, credit, 0)           // credit limit
    FIELDS(int, lastNum, lastNumLink) // for the server
    FIELD(Num, rmoccId)               // for the server
    FIELD(Num, linkId)         // id of the group of linked rooms; in the request for a new sharer, the main guest's id
    FIELD(Num, pkgLinkId)      // for the server
    FIELD(QString, rsvNo, "")  // number of the reservation in this hotel
    FIELD(QString, crsNo, "")  // its number at the booking centre
    FIELD(QString, tourNo, "") // number of a tour plan
    FIELDS_WITH_DEFAULT(QString, "", whereFrom, whereTo, purpose) // for the server
    FIELD(QString, remark, "")
    FIELD(QString, coMsg, "")                                  // for the server
    FIELD(QString, isSend, "F")                                // "T" after the check-in was reported to the police
    FIELD(QString, promotion, "")                              // code of a sales promotion
    FIELDS_WITH_DEFAULT(QString, "", rsvCompany, salesChannel) // for the server
    FIELD(QString, rsvMan, "")                                 // name of the person who has booked
    FIELD(QString, mobile, "")                                 // phone number of that person
    FIELD(Num, cutoffDays)                                     // for the server
    FIELD(QDateTime, cutoffDate)                               // time until which the room is held
    FIELD(Num, oldRate)                                        // rate before it was changed by hand
    FIELD(bool, rateChanged)                                   // whether it was changed by hand

    bool isDayuse() const { return rsvClass == StayClass::DAY_USE; }
    void setMemberCard(const QString &number, Num internalNumber = {})
    {
        memberNo = number;
        innerCardId = internalNumber;
    }
    // Copies the fields of the group "guest". Used if a guest from another stay replaces the guest of this one.
    void copyGuestFieldsFrom(const MasterBase &from);
};

// The guest of a stay. If another guest replaces this one, all fields are replaced together.
struct MasterGuest : OperationInfo
{
    Q_GADGET
    FIELD(QString, profileType, "") // "GUEST" for new stays
    FIELD(Num, profileId, 0)
    SHOWN(QString, name, "", "name_colon")
    SHOWN(QString, name2, "", "name2_colon")         // the name in Latin letters
    SHOWN(QString, idCode, "", "card_no_type_colon") // type of the ID document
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
    SHOWN(QString, race, "", "nation_colon") // ethnic group; the caption is "Ethnicity:"
    SHOWN(QString, plateNo, "", "plate_no")
    FIELDS_WITH_DEFAULT(QString, "", lastName, firstName, name3)
    FIELD(QString, nameCombine, "") // all forms of the name in one text
    FIELDS_WITH_DEFAULT(QString, "", title, salutation, religion, career, occupation, country, state, city)
    FIELD(QString, division, "") // code of the district from the ID card
    FIELDS_WITH_DEFAULT(QString, "", zipCode, fax)
    FIELD(QString, vip, "0") // level; "0" is none
    FIELD(QDateTime, idEnd)  // expiry date of the ID document
    FIELDS_WITH_DEFAULT(QString, "", visaType, visaNo)
    FIELDS(QDateTime, visaBegin, visaEnd)
    FIELD(QString, visaGrant, "")    // office that has issued the visa
    FIELD(QString, enterPort, "")    // where the guest has entered the country
    FIELD(QDateTime, enterDate)      // when the guest has entered the country
    FIELD(QDateTime, enterDateEnd)   // how long the guest may stay in the country
    FIELDS(Num, photoPic, photoSign) // ids of the stored photo and signature
    FIELD(QString, remark, "")
    FIELD(QString, timesIn, "0") // number of earlier stays
    // Not used by this program: the company and the card of the stay are in MasterBase.
    FIELDS_WITH_DEFAULT(QString, "0", companyId, agentId, sourceId)
    FIELD(QString, memberNo, "")
};

// Origin of a booking from the web or an agency.
struct MasterSub : OperationInfo
{
    Q_GADGET
    FIELD(QString, otaChannel, "") // the online travel agency ("OTA")
    FIELD(QString, otaRsvNo, "")   // its order number
    FIELD(QString, otherRsvNo, "") // order number in another system
    FIELD(QString, vyRsvNo, "")    // order number at the booking centre
    // The hotel, the member and the channels through which the guest has booked.
    FIELDS_WITH_DEFAULT(QString, "", srcHotelGroupCode, srcHotelGroupDesc, srcHotelCode, srcHotelDesc)
    FIELDS_WITH_DEFAULT(QString, "", srcMemberNo, srcMemberLevel, srcMemberDesc)
    FIELDS_WITH_DEFAULT(QString, "", srcChannel1, srcChannel2, srcChannel3, srcChannel4)
    FIELDS_WITH_DEFAULT(QString, "", otaRemark, agencyOrderNo)
    FIELDS_WITH_DEFAULT(QString, "", appid, openid, unionid) // the booker's account in a messaging app
    FIELD(QString, payback, "")                              // not used by this program
    FIELDS_WITH_DEFAULT(QString, "", webFrom, webClass)      // website and kind of the order
    FIELD(QString, productCode, "")

    // Orders from an online marketplace are paid after the departure. There are two kinds of them.
    bool isTaobaoface() const { return webClass == u"TAOBAO_FACE"; }
    bool isTaobaoface_GW() const { return webClass == u"GW_FACE"; }
    // Whether the order is of one of these two kinds. Beware of the capital letters in the name.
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
    // The guest has left, but the account was still open.
    FIELD(QString, depUser, "")
    FIELD(QDateTime, depDatetime)
};
