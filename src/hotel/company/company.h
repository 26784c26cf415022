#pragma once

#include "hotel/guest/production.h"

// Who a company is.
struct CompanyBase : OperationInfo
{
    Q_GADGET
    FIELDS(QString, "", name, name2, name3, nameCombine)
    FIELD(QString, strict, "*") // who sees it: everybody, "." and a hotel's id, or a code for several hotels
    FIELD(QString, isSave, "F")
    FIELDS(QString, "", language, nation, phone, fax, mobile, email, website, blog, linkman1, linkman2, country, state,
           city, division, street, zipcode, representative, registerNo, bankName, bankAccount, taxNo, remark)
    FIELDS(QString, "", createHotel, modifyHotel, occupation)
    FIELD(QDateTime, birth)
    FIELDS(QString, "", occupation2, mobile2, email2)
    FIELD(QDateTime, birth2)
    FIELD(QString, isVisible, "T")
};

// What it is to a hotel, and on which terms it books there.
struct CompanyType : OperationInfo
{
    Q_GADGET
    FIELD(Num, companyId)
    FIELD(QString, sta, "I") // "X" when deleted; neither that nor "O" or "N" can be changed
    FIELD(QString, manualNo, "")
    FIELD(QString, sysCat, "") // "C" company, "A" travel agent, "S" booking centre
    FIELDS(QString, "", flagCat, grade, latency, class1, class2, class3, class4, src, channel, market, vip,
           belongAppCode, membershipType, membershipNo)
    FIELD(QString, membershipLevel)
    FIELD(QString, overRsvsrc, "F")
    FIELDS(QDateTime, , validBegin, validEnd)
    FIELD(QString, code1) // its rate codes, separated by ","
    FIELD(QString, code2)
    FIELD(QString, code3) // commission
    FIELDS(QString, , code4, code5)
    FIELDS(QString, "", flag, saleman)
    FIELDS(Num, , arNo1, arNo2)
    FIELDS(QString, "", extraFlag, extraInfo)
    FIELD(QString, comments)
    FIELD(QString, isVerified, "F")

    QString ratecode() const { return code1.section(',', 0, 0); }
    bool isEditable() const { return sta != u'X' && sta != u'O' && sta != u'N'; }
};

// What its guests like. Codes are separated by ",".
struct CompanyPrefer : OperationInfo
{
    Q_GADGET
    FIELD(Num, companyId)
    FIELDS(QString, , specials, amenity, feature, roomPrefer, interest, preferFront, preferFb, preferOther)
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
    PART(CompanyPrefer, companyPrefer) // none until one is entered
    FIELD(CompanyBase, companyBase)
    FIELD(CompanyProduction, companyProduction)
    FIELD(CompanyType, companyType)

    bool isNew() const { return companyType.isNew(); }
};
