#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// Receivable accounts: what companies and guests owe over a longer time. Amounts are decimal texts.

// An account as it is shown and edited.
struct ArAccountDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, , profileId, name, extraFlag)
    FIELD(QString, linkId) // of the accounts that belong together; "0" for none
    FIELDS(QString, , credit, payCode, addess, profileType, name2, idCode)
    FIELD(QDateTime, birth)
    FIELDS(QString, , sex, language, nation, linkman, phone, email, fax, mobile, zipcode, manualNo)
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, , arCategory, limitType, arCycle)
    FIELD(QDateTime, bizDate)
    FIELD(QString, sta) // "I" in use, "O" closed
    FIELDS(QString, , charge, pay, isPermanent, remark, id, lastChargeUser)
    FIELD(QDateTime, lastChargeDatetime)
    FIELD(QString, lastPayUser)
    FIELD(QDateTime, lastPayDatetime)
    FIELD(QString, lastStatementUser)
    FIELD(QDateTime, lastStatementDatetime)
    FIELD(QString, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELD(QDateTime, modifyDatetime)
    FIELDS(QString, , balance, arno, sysCat, isCompany, tag0, building, postingFlag, lastInvoiceUser,
           lastInvoiceDatetime, idNo, salesman)
    FIELD(QString, checkOutType) // "hotel": can't be changed here
    FIELD(QString, groupArMasterId)

    bool isNew() const { return id.isEmpty(); }
    bool isStopped() const { return !isNew() && sta != u'I'; }
    bool isLinked() const { return !linkId.isEmpty() && linkId != u'0'; }
    Money amountOwed() const { return balance.toDouble(); }
    // Without a limit there is nothing beyond it.
    static Money amountOverLimit(Money owed, Money limit)
    {
        return limit > Money(0) ? std::max(Money(0), owed - limit) : Money(0);
    }
    // A new one holds for a year.
    static ArAccountDto createDefault();
};

// What is sent of it.
struct ArMaster : OperationInfo
{
    Q_GADGET
    FIELD(QString, arno)
    FIELD(QString, profileType) // "COMPANY", "GUEST", "NO" or empty
    FIELD(QString, profileId)
    FIELD(QDateTime, bizDate)
    FIELD(QString, sta)
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, , expSta, tmSta, tag0, building, arCycle, arCategory, isPermanent, postingFlag, extraFlag, payCode,
           limitType, limitAmt, creditNo, creditMan, creditCompany, salesman, phone, fax, email, charge, pay)
    FIELDS(QString, , credit, lastNum, lastNumLink, linkId, remark, coMsg, reminderMsg, lastChargeUser)
    FIELD(QDateTime, lastChargeDatetime)
    FIELD(QString, lastPayUser)
    FIELD(QDateTime, lastPayDatetime)
    FIELD(QString, lastInvoiceUser)
    FIELD(QDateTime, lastInvoiceDatetime)
    FIELD(QString, lastStatementUser)
    FIELD(QDateTime, lastStatementDatetime)
    FIELDS(QString, , lastReminderTo, lastReminderUser)
    FIELD(QDateTime, lastReminderDatetime)
    FIELDS(QString, , checkOutType, groupArMasterId)

    static ArMaster of(const ArAccountDto &edited);
};

struct ArMasterGuest : OperationInfo
{
    Q_GADGET
    FIELDS(QString, , name, name2, nameCombine, coding, language, nation, linkman, zipcode, address)

    static ArMasterGuest of(const ArAccountDto &edited);
};
