#pragma once

#include "base/entity.h"
#include "local/codes/fields.h"

// What a company, travel agent or booking centre gets for the guests it sends. Its rules stand in CodeCmsDetail.
struct CodeCms : OperationInfo
{
    Q_GADGET
    FIELDS(QString, "", code, descript, descriptEn)
    FIELD(QString, periodMode, "") // by month, quarter or year: "M", "Q", "Y"; "N" without limit
    FIELD(QString, rmtypeMode)     // "T": by room type; unset asks for both kinds
    FIELDS(QDateTime, , dateBegin, dateEnd)
    FIELD(QString, flag)
    FIELD(QString, isHalt, "")
    FIELD(Num, listOrder, 0)
    FIELD(QString, isNego)

    // In use for a year from now on.
    static CodeCms createDefault();
    // Asks for all of them.
    static CodeCms matchAll();
};

// The rule of a code for one room type. A room type without one has a row without an id.
struct CodeCmsDetail : OperationInfo
{
    Q_GADGET
    FIELDS(QString, "", cmscode, rmtype)
    FIELD(QString, inhseMode, "0")  // CommissionRule::Counts
    FIELD(QString, rmrateMode, "1") // CommissionRule::Kind
    FIELD(QString, dayuseMode,
          "FF") // whether a day-use room earns when it is taken for a whole day, and for half a day
    FIELDS(QString, "F", isIncSrv, isIncPkg)
    FIELD(Num, rate)
    FIELD(Money, baseRmrate, 0)
    FIELDS(int, 0, amount1, amount2, amount3, amount4, amount5, amount6, amount7) // from which on the rate beside holds
    FIELDS(Num, , rate1, rate2, rate3, rate4, rate5, rate6, rate7)
    FIELDS(Num, 0, lowest, highest)
    FIELDS(QString, "F", isHalt, isSpecialTime)
    FIELDS(QDateTime, , dateBegin, dateEnd)
    FIELD(int, listOrder)
};

// What one stay earned for somebody.
struct CmsList : OperationInfo
{
    Q_GADGET
    FIELD(QString, sta, "")    // CommissionSta
    FIELD(QString, isAuto, "") // "F": entered by hand
    FIELD(QDateTime, bizDate)
    FIELD(Num, accnt) // the stay
    FIELD(QString, name, "")
    FIELDS(QDateTime, , arr, dep)
    FIELDS(QString, "", rmtype, rmno, src, market, rsvType)
    FIELD(QString, channel)
    FIELDS(QString, "", ratecode, belongName)
    FIELD(Num, belongId) // who gets it
    FIELD(QString, cmscode, "")
    FIELD(Num, companyId)
    FIELDS(QString, , companyName, companyCmscode)
    FIELD(Num, agentId)
    FIELDS(QString, , agentName, agentCmscode)
    FIELD(Num, sourceId)
    FIELDS(QString, , sourceName, sourceCmscode)
    FIELD(QString, nightsType, "")
    FIELDS(Money, , nights, negoRate, realRate, rmFeeTtl, rmFeeNet, rmFeeSrv, rmFeeTax, rmFeePack, rmFeeOther)
    FIELDS(Num, , rmpostAccnt, rmpostNum)
    FIELD(Money, codeAmount) // by the rule of the code
    FIELD(Money, amount)     // as it is paid
    FIELD(Num, payId)
    FIELDS(QString, "", payNo, remark, auditUser)
    FIELD(QDateTime, auditDatetime)
    FIELD(QString, deleteUser, "")
    FIELD(QDateTime, deleteDatetime)
    FIELD(QString, payUser, "")
    FIELD(QDateTime, payDatetime)
};

// One payment settles records of one payee.
struct CmsPay : OperationInfo
{
    Q_GADGET
    FIELD(QString, payNo, "")
    FIELD(QString, sta, "I") // "X" cancelled
    FIELD(QString, companyName, "")
    FIELD(Num, companyId)
    FIELDS(QDateTime, , dateBegin, dateEnd)
    FIELDS(Money, , nights, amount)
    FIELDS(QString, "", remark, payUser)
    FIELD(QDateTime, payDatetime)
};
