#pragma once

#include "hotel/guest/profile_production.h"

// The name, the address and the contacts of a company.
struct CompanyBase : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", name, name2, name3, nameCombine) // name2: English name; nameCombine: all names
    // The hotels that can see the company: "*" for all, "." and an id for one hotel, or a code for a selection of
    // hotels.
    FIELD(QString, strict, "*")
    FIELD(QString, isSave, "F") // "T" protects the company from being deleted
    FIELDS_WITH_DEFAULT(QString, "", language, nation, phone, fax, mobile, email, website, blog, linkman1, linkman2,
                        country, state, city, division, street, zipcode, representative, registerNo, bankName,
                        bankAccount, taxNo, remark)
    FIELDS_WITH_DEFAULT(QString, "", createHotel, modifyHotel, occupation)
    FIELD(QDateTime, birth)
    FIELDS_WITH_DEFAULT(QString, "", occupation2, mobile2, email2)
    FIELD(QDateTime, birth2)
    FIELD(QString, isVisible, "T")
};

// The category of a company, and its contract with one hotel. This program only returns some fields to the server as it
// has received them: flagCat, grade, class2 to class4, belongAppCode, overRsvsrc, code2, code4, code5, arNo1, arNo2,
// extraInfo and isVerified.
struct CompanyType : OperationInfo
{
    Q_GADGET
    FIELD(Num, companyId)
    static constexpr QLatin1String Active{"I"}, Stopped{"O"}, Deleted{"X"}; // values of `sta`
    FIELD(QString, sta, Active)
    FIELD(QString, manualNo, "") // the company's short number in the hotel
    static constexpr QLatin1String Company{"C"}, TravelAgent{"A"}, BookingCentre{"S"}; // values of `sysCat`
    FIELD(QString, sysCat, "")
    // `latency` is the type of a company that isn't a customer yet. `class1` is a code of "profile_class1".
    FIELDS_WITH_DEFAULT(QString, "", flagCat, grade, latency, class1, class2, class3, class4, src, channel, market, vip,
                        belongAppCode, membershipType, membershipNo)
    FIELD(QString, membershipLevel)
    FIELD(QString, overRsvsrc, "F")
    FIELDS(QDateTime, validBegin, validEnd)
    FIELD(QString, code1) // rate codes that the company can use, separated by ","
    FIELD(QString, code2)
    FIELD(QString, code3) // commission code
    FIELDS(QString, code4, code5)
    FIELDS_WITH_DEFAULT(QString, "", flag, saleman)
    FIELDS(Num, arNo1, arNo2)
    FIELDS_WITH_DEFAULT(QString, "", extraFlag, extraInfo)
    FIELD(QString, comments)
    FIELD(QString, isVerified, "F")

    QString ratecode() const { return code1.section(',', 0, 0); }
    // "N" is a further status of companies that can't be edited.
    bool doesCompanyStatusAllowEditing() const { return sta != Deleted && sta != Stopped && sta != u'N'; }
};

// Preferences of the company's guests. Codes are separated by ",". `preferFb` is about food and beverages.
struct CompanyPrefer : OperationInfo
{
    Q_GADGET
    FIELD(Num, companyId)
    FIELDS(QString, specials, amenity, feature, roomPrefer, interest, preferFront, preferFb, preferOther)
};

struct CompanyProduction : ProfileProduction
{
    Q_GADGET
    FIELD(Num, companyId, 0)
};

struct CompanyProfileDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(QString, isShare)
    PART(CompanyPrefer, companyPrefer) // unset if the company has no preferences
    FIELD(CompanyBase, companyBase)
    FIELD(CompanyProduction, companyProduction)
    FIELD(CompanyType, companyType)

    bool isNew() const { return companyType.isNew(); }
};
