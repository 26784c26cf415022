#pragma once

#include "base/entity.h"
#include "base/record.h"

// A commission code: an agreement about the commission that companies, travel agents and booking centres get for their
// guests. It has a rule for each room type, see CodeCmsDetail.
struct CodeCms : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", code, descript, descriptEn)
    static constexpr QLatin1String Month{"M"}, Quarter{"Q"}, Year{"Y"}, WholeValidity{"N"}; // values of `periodMode`
    // The period in which nights or stays are added up. WholeValidity means: as long as the code is valid.
    FIELD(QString, periodMode, "")
    FIELD(QString, rmtypeMode) // "T" if the rules depend on the room type
    FIELDS(QDateTime, dateBegin, dateEnd)
    FIELD(QString, flag)       // not used by this program
    FIELD(QString, isHalt, "") // "T" if the code isn't used any more
    FIELD(Num, listOrder, 0)
    FIELD(QString, isNego) // "T" if the commission was negotiated

    // Returns a new commission code with default values. It is valid for a year from now.
    static CodeCms createDefault();
    // Returns search criteria that match all codes.
    static CodeCms criteriaForAllCodes();
};

// The rule of a commission code for one room type. If there is no rule yet, the record has no id.
struct CodeCmsDetail : OperationInfo
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", cmscode, rmtype)
    FIELD(QString, inhseMode, "0")  // how a stay is counted, see CommissionRule; by default CountNights
    FIELD(QString, rmrateMode, "1") // how it is paid, see CommissionRule; by default FixedAmount
    // Two letters, "T" or "F". They say whether a stay without a night earns a commission: the first one for a whole
    // day, the second one for half a day.
    FIELD(QString, dayuseMode, "FF")
    // "T" if the commission also includes the service charge, and packages such as breakfast.
    FIELDS_WITH_DEFAULT(QString, "F", isIncSrv, isIncPkg)
    // Depending on `rmrateMode`: a fraction of the room price (0.1 for 10%), a fixed amount, or the base price.
    FIELD(Num, rate)
    // Only for AboveBasePrice: the base price as the user has entered it. `rate` has a copy for the calculation.
    FIELD(Money, baseRmrate, 0)
    // The commission can increase in steps: `rate1` applies if the number of nights, the number of stays or the price
    // is at least `amount1`. `rate2` applies from `amount2` on, and so on.
    FIELDS_WITH_DEFAULT(int, 0, amount1, amount2, amount3, amount4, amount5, amount6, amount7)
    FIELDS(Num, rate1, rate2, rate3, rate4, rate5, rate6, rate7)
    FIELDS_WITH_DEFAULT(Num, 0, lowest, highest)             // limits of the commission for one stay; 0: none
    FIELDS_WITH_DEFAULT(QString, "F", isHalt, isSpecialTime) // isSpecialTime is only for the server
    FIELDS(QDateTime, dateBegin, dateEnd)
    FIELD(int, listOrder)
};

// One commission for one stay, not a list. This program doesn't use nightsType, rmpostAccnt, rmpostNum and payId.
struct CmsList : OperationInfo
{
    Q_GADGET
    FIELD(QString, sta, "")    // see CommissionSta
    FIELD(QString, isAuto, "") // "F" if entered by hand
    FIELD(QDateTime, bizDate)
    FIELD(Num, accnt)        // id of the stay
    FIELD(QString, name, "") // name of the guest
    FIELDS(QDateTime, arr, dep)
    FIELDS_WITH_DEFAULT(QString, "", rmtype, rmno, src, market, rsvType) // the same codes as in the stay
    FIELD(QString, channel)
    FIELDS_WITH_DEFAULT(QString, "", ratecode, belongName)
    FIELD(Num, belongId) // the company that gets the commission
    FIELD(QString, cmscode, "")
    // The company, the travel agent and the booking centre of the stay, with their commission codes.
    FIELD(Num, companyId)
    FIELDS(QString, companyName, companyCmscode)
    FIELD(Num, agentId)
    FIELDS(QString, agentName, agentCmscode)
    FIELD(Num, sourceId)
    FIELDS(QString, sourceName, sourceCmscode)
    FIELD(QString, nightsType, "")
    FIELD(Money, nights)              // number of nights, with two decimals like an amount
    FIELDS(Money, negoRate, realRate) // room price before and after the discount
    // Parts of the room price: total, net, service charge, tax, packages, others.
    FIELDS(Money, rmFeeTtl, rmFeeNet, rmFeeSrv, rmFeeTax, rmFeePack, rmFeeOther)
    FIELDS(Num, rmpostAccnt, rmpostNum)
    FIELD(Money, codeAmount) // calculated with the rule of the commission code
    FIELD(Money, amount)     // the amount to pay, which the user can change
    FIELD(Num, payId)
    FIELDS_WITH_DEFAULT(QString, "", payNo, remark, auditUser)
    FIELD(QDateTime, auditDatetime)
    FIELD(QString, deleteUser, "")
    FIELD(QDateTime, deleteDatetime)
    FIELD(QString, payUser, "")
    FIELD(QDateTime, payDatetime)
};

// A payment to a company for one or more of its commissions.
struct CmsPay : OperationInfo
{
    Q_GADGET
    FIELD(QString, payNo, "")
    static constexpr QLatin1String Active{"I"}, Cancelled{"X"}; // values of `sta`
    FIELD(QString, sta, "I")
    FIELD(QString, companyName, "")
    FIELD(Num, companyId)
    FIELDS(QDateTime, dateBegin, dateEnd)
    FIELDS(Money, nights, amount) // totals of the commissions
    FIELDS_WITH_DEFAULT(QString, "", remark, payUser)
    FIELD(QDateTime, payDatetime)
};
