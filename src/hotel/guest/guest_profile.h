#pragma once

#include "hotel/guest/profile_production.h"

// Category of a guest profile.
namespace GuestCategory {
inline constexpr QLatin1String REGULAR{"N"};
inline constexpr QLatin1String PROSPECTIVE{"P"};
inline constexpr QLatin1String BLACKLISTED{"B"};
} // namespace GuestCategory

// Who the guest is.
struct GuestBase : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", name, lastName, firstName)
    FIELDS_WITH_DEFAULT(QString, "", name2, name3) // both: the name in Latin letters
    FIELD(QString, nameCombine, "")                // all forms of the name in one text
    FIELD(QString, isSave, "F")                    // "T" if the profile is kept permanently
    FIELDS_WITH_DEFAULT(QString, "", sex, language, title, salutation)
    FIELD(QDateTime, birth)
    FIELDS_WITH_DEFAULT(QString, "", race, religion, career, occupation)
    FIELD(QString, nation, "CN")
    FIELDS_WITH_DEFAULT(QString, "", idCode, idNo) // type and number of the identity document
    FIELD(QDateTime, idEnd)                        // expiry of the document
    FIELD(Num, companyId)
    FIELDS_WITH_DEFAULT(QString, "", companyName, plateNo)
    FIELDS(Num, picPhoto, picSign) // ids of the stored photo and signature
    FIELD(QString, remark, "")
    FIELDS(QString, createHotel, modifyHotel)
};

// How the hotel treats the guest: category, membership, prices and salesperson.
struct GuestType : OperationInfo
{
    Q_GADGET
    FIELD(Num, guestId)
    FIELD(QString, sta, "I")                         // "I" valid, "O" stopped, "X" deleted
    FIELD(QString, manualNo, "")                     // short code for finding the profile
    FIELD(QString, sysCat, "")                       // one of GuestCategory
    FIELDS_WITH_DEFAULT(QString, "", flagCat, grade) // not used by this program
    FIELD(QString, latency, "")                      // in spite of its name, a prospective guest's class
    FIELDS_WITH_DEFAULT(QString, "", class1, class2, class3, class4) // not used by this program
    // `src` tells how the guest's bookings come about, and `market` classifies the guest. Both are codes.
    FIELDS_WITH_DEFAULT(QString, "", src, market, vip, belongAppCode, membershipType, membershipNo, membershipLevel)
    FIELD(QString, overRsvsrc, "F") // not used by this program
    FIELDS(QDateTime, validBegin, validEnd)
    FIELD(QString, code1, "")                                          // the guest's rate code
    FIELDS_WITH_DEFAULT(QString, "", code2, code3, code4, code5, flag) // not used by this program
    FIELD(QString, saleman, "")
    FIELDS(Num, arNo1, arNo2)                              // ids of receivable accounts
    FIELDS_WITH_DEFAULT(QString, "", extraFlag, extraInfo) // not used by this program
    FIELD(QString, comments, "")
};

// Codes of the guest's preferences, separated by ",".
struct GuestPrefer : OperationInfo
{
    Q_GADGET
    FIELD(Num, guestId)
    FIELDS_WITH_DEFAULT(QString, "", specials, amenity, feature, roomPrefer, interest, preferFront, preferFb,
                        preferOther)
};

// The reason for which the guest is blacklisted.
struct GuestBlack : OperationInfo
{
    Q_GADGET
    FIELD(Num, guestId, 0)
    FIELDS_WITH_DEFAULT(QString, "", blackType, remark)
    FIELD(QString, isHalt, "F") // "T" if the entry no longer applies
};

// How to reach the guest.
struct GuestLinkBase : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", mobile, phone, fax, email, website, msn, qq, sns, blog, linkman1, linkman2)
    FIELDS(QString, createHotel, modifyHotel)
};

// One of the guest's addresses.
struct GuestLinkAddr : OperationInfo
{
    Q_GADGET
    FIELD(Num, guestId)
    FIELDS_WITH_DEFAULT(QString, "", addrName, addrType)
    FIELD(QString, isDefault, "F")
    FIELDS_WITH_DEFAULT(QString, "", country, state, city, division, street, zipcode)
    FIELD(int, listOrder)
    FIELD(QString, remark, "")
    FIELDS(QString, createHotel, modifyHotel)
};

struct GuestProduction : ProfileProduction
{
    Q_GADGET
    FIELD(Num, guestId, 0)
};

// A guest profile with all its parts. Only those declared as PART may be missing.
struct GuestInfoDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    PART(GuestBlack, guestBlack)
    FIELD(GuestBase, guestBase)
    FIELD(GuestLinkBase, guestLinkBase)
    PART(GuestPrefer, guestPrefer)
    FIELD(GuestProduction, guestProduction)
    FIELD(GuestType, guestType)
    FIELD(QList<GuestLinkAddr>, guestLinkAddrs)

    bool isNew() const { return guestType.isNew(); }
    // Returns the default address. May change the profile: if there is no default address, the first one becomes it, or
    // a new one is created.
    GuestLinkAddr &getDefaultAddr();
    // Only sets the street of the default address.
    void setDefaltAddr(const QString &street) { getDefaultAddr().street = street; }
    // Returns the street of the default address, or else of the first one.
    QString street() const;
};

// A relation between two guest profiles. Not used by this program.
struct GuestRelation : OperationInfo
{
    Q_GADGET
    FIELD(Num, hostId)
    FIELD(QString, hostName)
    FIELD(Num, slaveId)
    FIELDS(QString, slaveName, tag1, tag2, tag3, tag4, tag5, isHalt)
    FIELD(int, listOrder)
    FIELD(QString, relationCode)
};

// A column of a database table. Only declared for listGuestCombItemByBelongClass(), which this program doesn't call.
struct GuestCombItem : OperationInfo
{
    Q_GADGET
    FIELDS(QString, tableCode, columnCode, isDelete, listOrder, belongClass)
};

// An entry of the hotel's address book.
struct Contact : OperationInfo
{
    Q_GADGET
    FIELDS(QString, catalog, code, descript, content)
    FIELD(Num, listOrder, 0)
};

// The data that the server reads from a national ID number.
struct IdentityCardVO : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.vo")
    FIELDS(QString, name, sex, nation)
    FIELD(QDateTime, birth)
    FIELDS(QString, country, state, city, address, cardNo)
    FIELD(QString, cardType, "01") // "01" is an identity card
    FIELDS(QDateTime, idBegin, idEnd)
    FIELD(QByteArray, pic)
    FIELDS(QString, division, divisionDescript)
};
