#include "hotel/commission/commission_rules.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/send_once.h"
#include "hotel/commission/commission_service.h"
#include "hotel/stay/stay.h"
#include "local/options.h"

using namespace CommissionSta; // New, Audited, Paid and Cancelled

static const QDateTime anyTime;
static constexpr int firstRow = 0, allRows = 10000000; // the page that contains a whole list

const QList<CommissionStateCommand> &CommissionStateCommand::all()
{
    // caption, icon, previous states, new state, permission, question
    static const QList<CommissionStateCommand> commands{
        {"shenhe_lable", "ok", {New}, Audited, "cms!list!audit", "cms_shenhe"},           // "Approve"
        {"cancel_shenhe", "undo", {Audited}, New, "cms!list!audit", "cms_shenhe_cancel"}, // "Undo approval"
        {"cms_pay_lable", "wallet", {Audited}, Paid, "cms!list!pay"},                     // "Pay"
        {"delete_label", "delete", {New, Audited}, Cancelled, "cms!list!edit", "delete_sure"},
        {"renew", "back", {Cancelled}, New, "", "comm_recover"}, // "Restore"; needs no permission
    };
    return commands;
}

bool CommissionStateCommand::isStateChangeAllowed(const QString &from, const QString &to)
{
    const auto changesState = [&](const CommissionStateCommand &command) {
        return command.isAvailableInState(from) && command.newState == to;
    };
    const bool isEditOfNewRecord = from == New && to == New;
    return isEditOfNewRecord || std::ranges::any_of(all(), changesState);
}

// Fails if a colleague has changed one of the records since it was shown.
static void ensureCommissionsUnchanged(const QList<CmsList> &records, const Callback<> &unchanged,
                                       const Callback<Fault> &failed)
{
    CmsList searchCriteria;
    if (records.size() == 1) // a search can't be limited to several stays, so it then returns all commissions
        searchCriteria.accnt = records[0].accnt;
    const auto compareWithServerRecords = [=](const Container &page) {
        QHash<qint64, CmsList> serverRecords;
        for (const auto &record : toRecords<CmsList>(page.results))
            serverRecords.insert(record.id.toId(), record);
        for (const auto &record : records) {
            const auto current = serverRecords.constFind(record.id.toId());
            const bool isUnchanged = current != serverRecords.cend() && *current == record;
            if (!isUnchanged)
                return failed(Fault::createLocalBusinessFault(Language::text("commission_changed", record.name)));
        }
        unchanged();
    };
    CmsCoodeFacadeService::listCmsListWithBusyMask(searchCriteria, anyTime, anyTime, firstRow, allRows,
                                                   {UserManager::sessionContext(), compareWithServerRecords}, failed);
}

void CommissionStateCommand::saveNewStateOfRecords(const QList<CmsList> &records, const Callback<> &done,
                                                   const Callback<Fault> &failed) const
{
    auto changedRecords = records;
    for (auto &record : changedRecords)
        record.sta = newState;
    const auto saveWithNewState = [=] {
        if (changedRecords.size() == 1)
            CmsCoodeFacadeService::saveOrUpdateCmsList(changedRecords[0], done, failed);
        else // the server has a request of its own for several records
            CmsCoodeFacadeService::saveOrUpdateCmsListList(changedRecords, done, failed);
    };
    ensureCommissionsUnchanged(records, {UserManager::sessionContext(), saveWithNewState}, failed);
}

std::optional<CodeCmsDetail> CommissionRule::findRuleForRoomType(const QList<CodeCmsDetail> &rules,
                                                                 const QString &rmtype)
{
    for (const auto &rule : rules)
        if (!rule.isNew() && rule.rmtype == rmtype && rule.isHalt != u"T")
            return rule;
    return {};
}

static double countNights(const CmsList &record)
{
    return record.nights > Money(0) ? record.nights.toDouble() : double(record.arr.date().daysTo(record.dep.date()));
}

// Returns the number of nights for which the rule grants a commission. A stay without a night counts as one night if
// the rule allows it.
static double countPaidNights(const CodeCmsDetail &rule, const CmsList &record)
{
    const auto nights = countNights(record);
    if (nights > 0)
        return nights;
    constexpr int sixHours = 6 * 60 * 60; // in seconds
    const bool isHalfDay = record.arr.secsTo(record.dep) <= sixHours;
    const auto wholeDaySetting = rule.dayuseMode.mid(0, 1), halfDaySetting = rule.dayuseMode.mid(1, 1);
    const bool isPaid = (isHalfDay ? halfDaySetting : wholeDaySetting) == u"T";
    return isPaid ? 1 : 0;
}

static double countPaidNightsOrStays(const CodeCmsDetail &rule, const CmsList &record)
{
    const auto nights = countPaidNights(rule, record);
    constexpr double oneStay = 1;
    // If no night earns a commission, the stay doesn't, either.
    return rule.inhseMode == CommissionRule::CountStays ? std::min(nights, oneStay) : nights;
}

// The commission rates of a rule that apply from a number of nights, a number of stays or a price on.
struct RateStep
{
    int threshold;
    Num rate;
};

static std::array<RateStep, 7> rateSteps(const CodeCmsDetail &rule)
{
    return {{{rule.amount1, rule.rate1},
             {rule.amount2, rule.rate2},
             {rule.amount3, rule.rate3},
             {rule.amount4, rule.rate4},
             {rule.amount5, rule.rate5},
             {rule.amount6, rule.rate6},
             {rule.amount7, rule.rate7}}};
}

std::pair<QDate, QDate> CommissionRule::periodForDate(const CodeCms &code, const QDate &day)
{
    static const QHash<QString, int> monthsInPeriod{{CodeCms::Month, 1}, {CodeCms::Quarter, 3}, {CodeCms::Year, 12}};
    const int months = monthsInPeriod.value(code.periodMode); // 0 for CodeCms::WholeValidity
    if (months == 0)
        return {code.dateBegin.date(), code.dateEnd.date()};
    const int periodsBefore = (day.month() - 1) / months; // in the same year
    const QDate begin(day.year(), periodsBefore * months + 1, 1);
    return {begin, begin.addMonths(months).addDays(-1)};
}

void CommissionRule::fetchOtherCommissionsOfCompany(const CodeCmsDetail &rule, const CmsList &record,
                                                    const Callback<QList<CmsList>> &found)
{
    const auto steps = rateSteps(rule);
    const bool hasSteps = std::ranges::any_of(steps, [](const RateStep &step) { return step.threshold > 0; });
    const bool doesRateDependOnCount = hasSteps && rule.inhseMode != CountNightsWithRateByPrice;
    const bool hasCompany = record.belongId > 0;
    if (!doesRateDependOnCount || !hasCompany)
        return found({});
    auto *login = UserManager::sessionContext();
    const auto keepOthers = [=](const Container &page) {
        auto records = toRecords<CmsList>(page.results);
        records.removeIf([&](const CmsList &other) {
            return other.id == record.id || other.sta == Cancelled || other.cmscode != record.cmscode;
        });
        found(records);
    };
    const auto findInPeriod = [=](const QList<CodeCms> &codes) {
        const auto code = std::ranges::find(codes, record.cmscode, &CodeCms::code);
        if (code == codes.end())
            return found({});
        CmsList searchCriteria;
        searchCriteria.belongId = record.belongId;
        const auto day = record.bizDate.isValid() ? record.bizDate : QDateTime(DateUtils::bizDate);
        const auto [begin, end] = periodForDate(*code, day.date());
        CmsCoodeFacadeService::listCmsList(searchCriteria, begin.startOfDay(), end.startOfDay(), firstRow, allRows,
                                           {login, keepOthers});
    };
    CmsCoodeFacadeService::listCodeCms(CodeCms::criteriaForAllCodes(), {login, findInPeriod});
}

// Returns the step with the highest threshold that `value` reaches. If it reaches none, returns the rule's basic rate
// with the threshold 0.
static RateStep findReachedStep(const CodeCmsDetail &rule, double value)
{
    RateStep reached{0, rule.rate.orZero()};
    for (const auto &step : rateSteps(rule)) {
        const bool isHigherStep = step.threshold > reached.threshold && step.rate.hasValue();
        if (isHigherStep && value >= step.threshold)
            reached = step;
    }
    return reached;
}

// Returns the value that is compared with the thresholds of the rule: the room price, or the company's number of nights
// or stays.
static double valueForThresholds(const CodeCmsDetail &rule, const CmsList &record, const QList<CmsList> &others)
{
    if (rule.inhseMode == CommissionRule::CountNightsWithRateByPrice)
        return record.realRate.toDouble();
    double count = countPaidNightsOrStays(rule, record);
    for (const auto &other : others)
        count += countPaidNightsOrStays(rule, other);
    return count;
}

// The part of the room price for which there is a commission, and how it is calculated: "380.00 − 30.00".
struct CommissionablePrice
{
    Money amount;
    QString formula;
};

static CommissionablePrice commissionablePrice(const CodeCmsDetail &rule, const CmsList &record)
{
    CommissionablePrice price{record.realRate, record.realRate.toString()};
    const auto exclude = [&price](Money part) {
        if (part > Money(0)) {
            price.amount -= part;
            price.formula += QStringLiteral(" − ") + part.toString();
        }
    };
    if (rule.isIncSrv != u"T")
        exclude(record.rmFeeSrv);
    if (rule.isIncPkg != u"T")
        exclude(record.rmFeePack);
    return price;
}

CommissionRule::CalculatedCommission CommissionRule::calculate(const CodeCmsDetail &rule, const CmsList &record,
                                                               const QList<CmsList> &others)
{
    const auto count = countPaidNightsOrStays(rule, record);
    const auto reachedValue = valueForThresholds(rule, record, others);
    const auto reachedStep = findReachedStep(rule, reachedValue);
    const double rate = reachedStep.rate.toDouble(); // a fraction, a base price or an amount: see `rmrateMode`
    const auto price = commissionablePrice(rule, record);
    auto formula = Num(count).toString() + QStringLiteral(" × ");
    double amount = 0;
    constexpr int centsPerUnit = 100;
    if (rule.rmrateMode == PercentageOfRoomPrice) {
        amount = count * price.amount.cents() * rate / centsPerUnit;
        const auto percentage = Num(std::round(rate * 1e5) / 1e3); // rate * 100, rounded to three decimals
        const bool needsBrackets = price.amount != record.realRate;
        formula += (needsBrackets ? '(' + price.formula + ')' : price.formula) + QStringLiteral(" × ") +
                   percentage.toString() + u'%';
    } else if (rule.rmrateMode == AboveBasePrice) {
        const auto &basePrice = rate;
        const auto difference = price.amount - Money(basePrice);
        amount = count * std::max(0., double(difference.cents())) / centsPerUnit;
        formula += QStringLiteral("(%1 − %2)").arg(price.formula, Money(basePrice).toString());
    } else { // FixedAmount
        amount = count * rate;
        formula += Money(rate).toString();
    }
    if (reachedStep.threshold > 0)
        formula += Language::text("commission_level_reached", reachedStep.threshold, reachedValue);
    const bool earnsCommission = count > 0;
    if (earnsCommission && amount < rule.lowest.orZero()) {
        amount = rule.lowest.orZero();
        formula += QStringLiteral(", ≥ ") + Money(amount).toString();
    }
    if (rule.highest > 0 && amount > rule.highest.toDouble()) {
        amount = rule.highest.toDouble();
        formula += QStringLiteral(", ≤ ") + Money(amount).toString();
    }
    return {amount, formula};
}

CmsList createManualCommission()
{
    CmsList record;
    record.sta = New;
    record.isAuto = "F";
    return record;
}

void copyStayToCommission(CmsList &record, const FMasterDto &stay)
{
    const auto &base = stay.masterBase;
    record.accnt = base.id;
    record.name = stay.masterGuest.name;
    record.bizDate = base.bizDate;
    record.arr = base.arr;
    record.dep = base.dep;
    record.rmtype = base.rmtype;
    record.rmno = base.rmno;
    record.rsvType = base.rsvType;
    record.ratecode = base.ratecode;
    record.src = base.src;
    record.market = base.market;
    record.channel = base.channel;
    record.negoRate = base.negoRate;
    record.realRate = record.rmFeeTtl = base.realRate;
    // 0 nights: countNights() then counts them from the dates.
    record.nights = record.rmFeeNet = record.rmFeeOther = record.rmFeePack = record.rmFeeSrv = record.rmFeeTax = 0;
    if (record.cmscode.isEmpty())
        record.cmscode = base.cmscode;
    const bool hasPayee = record.belongId > 0;
    if (hasPayee)
        return;
    // The booking centre gets the commission. If there is none, the travel agent or the company gets it.
    for (const auto companyId : {base.sourceId, base.agentId, base.companyId})
        if (companyId > 0) {
            record.belongId = companyId;
            return;
        }
}

bool fillCommissionWithHotelDefaults(CmsList &record)
{
    if (!record.bizDate.isValid())
        record.bizDate = DateUtils::bizDate;
    for (auto *fee : {&record.rmFeeSrv, &record.rmFeeTax, &record.rmFeePack, &record.rmFeeOther})
        if (!fee->hasValue())
            *fee = 0;
    const std::pair<QString &, const char *> codesAndOptions[] = {{record.ratecode, "default_code_rate"},
                                                                  {record.src, "default_src"},
                                                                  {record.market, "default_market"},
                                                                  {record.channel, "default_channel"}};
    for (const auto &[code, defaultOption] : codesAndOptions)
        if (code.isEmpty())
            code = optionValue("walkin", defaultOption);
    const bool hasAllCodes = std::ranges::none_of(
        QStringList{record.rmtype, record.rmno, record.ratecode, record.src, record.market, record.channel},
        &QString::isEmpty);
    return hasAllCodes && record.arr.isValid() && record.dep.isValid() && record.nights.hasValue();
}

// Fetches the commissions of the same stay and company with the same code and amount.
static void fetchSimilarCommissions(const PendingRequest &sent, const Callback<QVariantList> &records,
                                    const Callback<Fault> &failed)
{
    const auto wanted = toRecord<CmsList>(sent.what);
    CmsList searchCriteria;
    searchCriteria.accnt = wanted.accnt;
    searchCriteria.belongId = wanted.belongId;
    searchCriteria.isAuto = wanted.isAuto;
    const auto filterMatching = [=](const Container &page) {
        records(filterRows(toRecords<CmsList>(page.results), [&](const CmsList &known) {
            return known.cmscode == wanted.cmscode && known.amount == wanted.amount;
        }));
    };
    CmsCoodeFacadeService::listCmsListWithBusyMask(searchCriteria, anyTime, anyTime, firstRow, allRows,
                                                   {UserManager::sessionContext(), filterMatching}, failed);
}

static void updateCommission(CmsList record, const CmsList &before, const Callback<> &saved,
                             const Callback<Fault> &failed)
{
    // The user who makes such a change becomes the author, so that another user has to audit it.
    const bool needsAuditByOther = record.amount > before.amount || record.belongId != before.belongId;
    if (needsAuditByOther) {
        record.isAuto = "F";
        record.createUser = UserManager::getUserCode();
    }
    const auto saveRecord = [=] { CmsCoodeFacadeService::saveOrUpdateCmsList(record, saved, failed); };
    ensureCommissionsUnchanged({before}, {UserManager::sessionContext(), saveRecord}, failed);
}

void saveCommission(const CmsList &record, const CmsList &before, const QDateTime &startedAt, const Callback<> &saved,
                    const Callback<Fault> &failed)
{
    if (!record.isNew())
        return updateCommission(record, before, saved, failed);
    PendingRequest request;
    request.subject = "commission of " + record.accnt.toString();
    request.text = record.name + ' ' + record.amount.toString();
    request.key =
        QStringList{record.belongId.toString(), record.cmscode, record.amount.toString(), record.remark}.join(' ');
    request.begun = startedAt;
    request.what = QVariant::fromValue(record); // for fetchSimilarCommissions()
    const auto sendRequest = std::bind_front(CmsCoodeFacadeService::saveOrUpdateCmsList, record);
    createRecordOnce(request, sendRequest, fetchSimilarCommissions, saved, failed);
}

QString selfAuditError(const QList<CmsList> &records, const QString &user)
{
    for (const auto &record : records) {
        const bool isAuthor = !user.isEmpty() && record.createUser.compare(user, Qt::CaseInsensitive) == 0;
        const bool isEnteredByHand = record.isAuto != u"T";
        if (isAuthor && isEnteredByHand)
            return Language::text("commission_second_person", record.name);
    }
    return {};
}

std::optional<CmsPay> createPaymentForCommissions(const QList<CmsList> &records)
{
    CmsPay payment;
    payment.nights = payment.amount = 0;
    for (const auto &record : records) {
        if (record.belongId != records[0].belongId)
            return {};
        payment.nights += countNights(record);
        payment.amount += record.amount;
        if (!payment.dateBegin.isValid() || record.arr < payment.dateBegin)
            payment.dateBegin = record.arr;
        if (!payment.dateEnd.isValid() || record.dep > payment.dateEnd)
            payment.dateEnd = record.dep;
    }
    payment.companyId = records[0].belongId;
    payment.companyName = records[0].belongName;
    payment.payDatetime = DateUtils::serverTime();
    return payment;
}

// Finds out whether the server has saved a payment for all commissions of the request.
static void fetchAreCommissionsPaid(const PendingRequest &sent, const Callback<bool> &answer,
                                    const Callback<Fault> &failed)
{
    CmsList searchCriteria;
    searchCriteria.sta = Paid;
    searchCriteria.payNo = value(sent.what, "payNo").toString();
    const auto checkAllPaid = [answer, ids = value(sent.what, "ids").toStringList()](const Container &page) {
        const auto paidRecords = filterRows(toRecords<CmsList>(page.results),
                                            [&](const CmsList &record) { return ids.contains(record.id.toString()); });
        answer(paidRecords.size() == ids.size());
    };
    CmsCoodeFacadeService::listCmsList(searchCriteria, anyTime, anyTime, firstRow, allRows,
                                       {UserManager::sessionContext(), checkAllPaid}, failed);
}

void payCommissions(const QList<CmsList> &records, const CmsPay &payment, const Callback<> &paid,
                    const Callback<Fault> &failed)
{
    QStringList ids;
    for (const auto &record : records)
        ids << record.id.toString();
    PendingRequest request;
    request.subject = "commissions of " + payment.companyId.toString();
    // If a payment was cancelled, the same commissions can be paid again. The payment number distinguishes the
    // requests.
    request.key = ids.join(',') + ' ' + payment.payNo;
    request.begun = payment.payDatetime;
    request.text = payment.companyName + ' ' + payment.amount.toString();
    request.what = QVariantMap{{"ids", ids}, {"payNo", payment.payNo}}; // for fetchAreCommissionsPaid()
    auto *login = UserManager::sessionContext();
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        const auto sendPayment = [=] {
            CmsCoodeFacadeService::cmsListPay(ids.join(','), payment, requestDone, requestFailed);
        };
        // If this check gets no reply, the payment counts as lost, too, although it wasn't sent.
        ensureCommissionsUnchanged(records, {login, sendPayment}, requestFailed);
    };
    sendChangeOnce(request, sendRequest, fetchAreCommissionsPaid, paid, failed);
}
