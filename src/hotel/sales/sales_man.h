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
    FIELD(QString, sex, "1") // "1" male, "2" female
    FIELDS(QString, idCode, idNo)
    FIELD(QString, language, "C") // not used by this program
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

// Stays and revenue of a salesperson's guests.
struct SalesManProduction : OperationInfo
{
    Q_GADGET
    FIELDS(QString, salesmanId, salesmanCode)
    FIELD(QDateTime, firstVisitDate)
    FIELDS(QString, firstVisitRoom, firstVisitRate)
    FIELD(QDateTime, lastVisitDate)
    FIELDS(QString, lastVisitRoom, lastVisitRate)
    FIELD(QString, daysIn, "0")                                       // nights
    FIELDS_WITH_DEFAULT(QString, "0", timesIn, timesCxl, timesNoshow) // number of stays, cancellations and no-shows
    FIELDS_WITH_DEFAULT(QString, "0", timesTrans, timesFb, timesEn)   // not used by this program
    FIELD(QString, productionRm, "0")                                 // revenue from rooms
    FIELDS_WITH_DEFAULT(QString, "0", productionFb, productionEn, productionMt, productionOt) // other revenue
    FIELD(QString, productionTtl, "0")                                                        // total revenue
};

// A salesperson with all data.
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
