#pragma once

#include "base/entity.h"
#include "base/record.h"

struct SalesMan : OperationInfo
{
    Q_GADGET
    Q_CLASSINFO("index_1", "hotelGroupId,hotelId,code")
    FIELDS(QString, code, name)
    FIELDS_WITH_DEFAULT(QString, "", extension, territory)
    FIELD(QString, isFulltime)
    FIELDS(QDateTime, joinDate, dateBegin, dateEnd)
    FIELDS(QString, loginUser, lastName, firstName, name2, name3)
    FIELD(QString, sex, "1")
    FIELDS(QString, idCode, idNo)
    FIELD(QString, language, "C")
    FIELD(QDateTime, birth)
    FIELD(QString, nation, "CN")
    FIELDS(QString, country, state, town, street, zipcode, mobile, phone, fax, website, email, remark, picPhoto,
           picSign, listOrder, extraFlag, childrenNum)
};

// The job of a salesperson in one hotel. The same person can work for several hotels of the group.
struct SalesManBusiness : OperationInfo
{
    Q_GADGET
    FIELD(QString, sta)
    static constexpr QLatin1String Active{"I"}, Stopped{"O"}; // values of `sta`
    FIELDS(QString, salesMan, dept, job, salesGroup, loginUser)
};

struct SalesManProduction : OperationInfo
{
    Q_GADGET
    FIELDS(QString, salesmanId, salesmanCode)
    FIELD(QDateTime, firstVisitDate)
    FIELDS(QString, firstVisitRoom, firstVisitRate)
    FIELD(QDateTime, lastVisitDate)
    FIELDS(QString, lastVisitRoom, lastVisitRate)
    FIELDS_WITH_DEFAULT(QString, "0", daysIn, timesIn, timesCxl, timesNoshow, timesTrans, timesFb, timesEn,
                        productionRm, productionFb, productionEn, productionMt, productionOt, productionTtl)
};

struct SalesManDto : BaseEntity
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELD(SalesMan, salesman) // in a reply, isNew() is true if no salesperson has this code
    FIELD(SalesManBusiness, salesmanBusiness)
    FIELD(SalesManProduction, salesmanProduction)

    bool isNew() const { return salesman.isNew(); }
};

// Groups of salespeople form a tree.
struct SalesGroup : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, parentCode, descript, descriptEn)
    FIELD(QString, leader)
    FIELDS_WITH_DEFAULT(QString, "F", isHalt, isGroup)
    FIELD(int, listOrder)
};
