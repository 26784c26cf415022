#pragma once

#include "hotel/guest/profile_production.h"

// Category of a guest profile.
namespace GuestCategory {
inline constexpr QLatin1String REGULAR{"N"};
inline constexpr QLatin1String PROSPECTIVE{"P"};
inline constexpr QLatin1String BLACKLISTED{"B"};
} // namespace GuestCategory

struct GuestBase : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", name, lastName, firstName, name2, name3, nameCombine)
    FIELD(QString, isSave, "F")
    FIELDS_WITH_DEFAULT(QString, "", sex, language, title, salutation)
    FIELD(QDateTime, birth)
    FIELDS_WITH_DEFAULT(QString, "", race, religion, career, occupation)
    FIELD(QString, nation, "CN")
    FIELDS_WITH_DEFAULT(QString, "", idCode, idNo)
    FIELD(QDateTime, idEnd)
    FIELD(Num, companyId)
    FIELDS_WITH_DEFAULT(QString, "", companyName, plateNo)
    FIELDS(Num, picPhoto, picSign)
    FIELD(QString, remark, "")
    FIELDS(QString, createHotel, modifyHotel)
};

struct GuestType : OperationInfo
{
    Q_GADGET
    FIELD(Num, guestId)
    FIELD(QString, sta, "I") // "O" stopped, "X" deleted; "X" and "N" can't be saved
    FIELD(QString, manualNo, "")
    FIELD(QString, sysCat, "") // one of GuestCategory
    // `latency` is the class of a prospective guest.
    FIELDS_WITH_DEFAULT(QString, "", flagCat, grade, latency, class1, class2, class3, class4, src, market, vip,
                        belongAppCode, membershipType, membershipNo, membershipLevel)
    FIELD(QString, overRsvsrc, "F")
    FIELDS(QDateTime, validBegin, validEnd)
    FIELD(QString, code1, "") // rate code
    FIELDS_WITH_DEFAULT(QString, "", code2, code3, code4, code5, flag, saleman)
    FIELDS(Num, arNo1, arNo2)
    FIELDS_WITH_DEFAULT(QString, "", extraFlag, extraInfo, comments)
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
    FIELD(QString, isHalt, "F")
};

struct GuestLinkBase : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", mobile, phone, fax, email, website, msn, qq, sns, blog, linkman1, linkman2)
    FIELDS(QString, createHotel, modifyHotel)
};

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
    // Returns the default address. If there is none, the first address becomes the default one, or a new one is
    // created.
    GuestLinkAddr &getDefaultAddr();
    void setDefaltAddr(const QString &street) { getDefaultAddr().street = street; }
    // Doesn't change the profile, unlike getDefaultAddr().
    QString street() const;
};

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

struct IdentityCardVO : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.vo")
    FIELDS(QString, name, sex, nation)
    FIELD(QDateTime, birth)
    FIELDS(QString, country, state, city, address, cardNo)
    FIELD(QString, cardType, "01")
    FIELDS(QDateTime, idBegin, idEnd)
    FIELD(QByteArray, pic)
    FIELDS(QString, division, divisionDescript)
};
