#pragma once

#include "base/entity.h"
#include "base/record.h"

// A receivable account is for companies and regular guests who pay their bills later, for example once a month. Amounts
// are decimal strings.

// An account with all the data that the user can see and edit.
struct ArAccountDto : Record
{
    Q_GADGET
    Q_CLASSINFO("package", "com.ostrel.dto")
    FIELDS(QString, profileId, name, extraFlag)
    FIELD(QString, linkId) // the same for all accounts that are linked with each other; "0" if there are none
    // `credit` is the highest amount that the customer may owe; 0: no limit. `addess` is the address, misspelled on the
    // server. `idCode` is the type of the identity document, and `idNo` its number.
    FIELDS(QString, credit, payCode, addess, profileType, name2, idCode)
    FIELD(QDateTime, birth)
    FIELDS(QString, sex, language, nation, linkman, phone, email, fax, mobile, zipcode)
    FIELD(QString, manualNo)                        // number that the user has given the account
    FIELDS(QDateTime, arr, dep)                     // first and last day on which the account can be used
    FIELDS(QString, arCategory, limitType, arCycle) // codes of "ar_category", "ar_limit_type", "ar_cycle_type"
    FIELD(QDateTime, bizDate)
    static constexpr QLatin1String InUse{"I"}, Closed{"O"}; // values of `sta`
    FIELD(QString, sta)
    FIELDS(QString, charge, pay, isPermanent, remark, id, lastChargeUser)
    FIELD(QDateTime, lastChargeDatetime)
    FIELD(QString, lastPayUser)
    FIELD(QDateTime, lastPayDatetime)
    FIELD(QString, lastStatementUser)
    FIELD(QDateTime, lastStatementDatetime)
    FIELD(QString, createUser)
    FIELD(QDateTime, createDatetime)
    FIELD(QString, modifyUser)
    FIELD(QDateTime, modifyDatetime)
    FIELD(QString, balance)
    FIELDS(QString, arno, sysCat, isCompany, tag0, building, postingFlag) // not used by this program
    FIELDS(QString, lastInvoiceUser, lastInvoiceDatetime, idNo, salesman)
    FIELD(QString, checkOutType) // "hotel" if the user can't edit the account
    FIELD(QString, groupArMasterId)

    bool isNew() const { return id.isEmpty(); }
    bool isClosed() const { return !isNew() && sta != InUse; } // also for an unknown status
    bool isEditable() const { return checkOutType != u"hotel"; }
    bool hasLinkedAccounts() const { return !linkId.isEmpty() && linkId != u'0'; }
    Money amountOwed() const { return balance.toDouble(); }
    // Returns the difference if more is owed than the limit allows, otherwise 0. If `limit` is 0, the account has no
    // limit.
    static Money amountOverLimit(Money owed, Money limit)
    {
        return limit > Money(0) ? std::max(Money(0), owed - limit) : Money(0);
    }
    // Returns a new account that is valid for a year.
    static ArAccountDto createDefault();
};

// The data of an account that is sent to the server when it is saved. This program only uses the fields that
// fromAccount() sets.
struct ArMaster : OperationInfo
{
    Q_GADGET
    FIELD(QString, arno)        // the same as ArAccountDto::manualNo
    FIELD(QString, profileType) // "COMPANY", "GUEST", "NO" or empty
    FIELD(QString, profileId)
    FIELD(QDateTime, bizDate)
    FIELD(QString, sta)
    FIELDS(QDateTime, arr, dep) // first and last day on which the account can be used
    FIELDS(QString, expSta, tmSta, tag0, building, arCycle, arCategory, isPermanent, postingFlag, extraFlag, payCode,
           limitType, limitAmt, creditNo, creditMan, creditCompany, salesman, phone, fax, email, charge, pay)
    FIELDS(QString, credit, lastNum, lastNumLink, linkId, remark, coMsg, reminderMsg, lastChargeUser)
    FIELD(QDateTime, lastChargeDatetime)
    FIELD(QString, lastPayUser)
    FIELD(QDateTime, lastPayDatetime)
    FIELD(QString, lastInvoiceUser)
    FIELD(QDateTime, lastInvoiceDatetime)
    FIELD(QString, lastStatementUser)
    FIELD(QDateTime, lastStatementDatetime)
    FIELDS(QString, lastReminderTo, lastReminderUser)
    FIELD(QDateTime, lastReminderDatetime)
    FIELDS(QString, checkOutType, groupArMasterId)

    static ArMaster fromAccount(const ArAccountDto &edited);
};

// The name and address of the customer. Also sent when the account is saved.
struct ArMasterGuest : OperationInfo
{
    Q_GADGET
    FIELDS(QString, name, name2, nameCombine, coding, language, nation, linkman, zipcode, address)

    static ArMasterGuest fromAccount(const ArAccountDto &edited);
};
