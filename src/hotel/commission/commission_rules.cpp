#include "hotel/commission/commission_rules.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/send_once.h"
#include "hotel/commission/commission_service.h"
#include "hotel/stay/stay.h"
#include "local/options.h"

using namespace CommissionSta;

const QList<CommissionStep> &CommissionStep::all()
{
    static const QList<CommissionStep> table{
        {"shenhe_lable", "ok", "I", Audited, "cms!list!audit", "cms_shenhe"},
        {"cancel_shenhe", "undo", "A", New, "cms!list!audit", "cms_shenhe_cancel"},
        {"cms_pay_lable", "wallet", "A", Paid, "cms!list!pay"},
        {"delete_label", "delete", "IA", Cancelled, "cms!list!edit", "delete_sure"},
        {"renew", "back", "X", New, "", "comm_recover"},
    };
    return table;
}

bool CommissionStep::leads(const QString &from, const QString &to)
{
    return (from == New && to == New) ||
           std::ranges::any_of(all(), [&](const auto &step) { return step.takes(from) && step.to == to; });
}

// Fails when a colleague has changed one of the records since it was shown.
static void demandSame(const QList<CmsList> &records, const Reply<> &same, const Reply<Fault> &failed)
{
    CmsList example;
    if (records.size() == 1)
        example.accnt = records[0].accnt;
    const auto compare = [=](const Container &page) {
        QHash<qint64, CmsList> now;
        for (const auto &record : asRecords<CmsList>(page.results))
            now.insert(record.id.toId(), record);
        for (const auto &record : records)
            if (const auto known = now.constFind(record.id.toId()); known == now.cend() || *known != record)
                return failed(
                    Fault::business(LanguageUtil::getMessage(Language::text("commission_changed"), record.name)));
        same();
    };
    CmsCoodeFacadeService::readCmsList(example, {}, {}, 0, 10000000, {UserManager::whileLoggedIn(), compare}, failed);
}

void CommissionStep::take(const QList<CmsList> &records, const Reply<> &done, const Reply<Fault> &failed) const
{
    const auto save = [=, to = to] {
        auto changed = records;
        for (auto &record : changed)
            record.sta = to;
        if (changed.size() == 1)
            CmsCoodeFacadeService::saveOrUpdateCmsList(changed[0], done, failed);
        else
            CmsCoodeFacadeService::saveOrUpdateCmsListList(changed, done, failed);
    };
    demandSame(records, {UserManager::whileLoggedIn(), save}, failed);
}

std::optional<CodeCmsDetail> CommissionRule::of(const QList<CodeCmsDetail> &rules, const QString &rmtype)
{
    for (const auto &rule : rules)
        if (!rule.isNew() && rule.rmtype == rmtype && rule.isHalt != u"T")
            return rule;
    return {};
}

// Those that aren't told are the nights of the stay.
static double nightsOf(const CmsList &record)
{
    return record.nights > Money(0) ? record.nights.toDouble() : double(record.arr.date().daysTo(record.dep.date()));
}

// A day-use room counts like a night, if the rule lets it.
static double nightsOf(const CodeCmsDetail &rule, const CmsList &record)
{
    if (const auto nights = nightsOf(record); nights > 0)
        return nights;
    const bool isHalfDay = record.arr.secsTo(record.dep) <= 6 * 60 * 60;
    return rule.dayuseMode.mid(isHalfDay, 1) == u"T";
}

static double countOf(const CodeCmsDetail &rule, const CmsList &record)
{
    const auto nights = nightsOf(rule, record);
    return rule.inhseMode == CommissionRule::Once ? qMin(nights, 1.) : nights;
}

static std::array<std::pair<int, Num>, 7> levelsOf(const CodeCmsDetail &rule)
{
    return {{{rule.amount1, rule.rate1},
             {rule.amount2, rule.rate2},
             {rule.amount3, rule.rate3},
             {rule.amount4, rule.rate4},
             {rule.amount5, rule.rate5},
             {rule.amount6, rule.rate6},
             {rule.amount7, rule.rate7}}};
}

std::pair<QDate, QDate> CommissionRule::periodOf(const CodeCms &code, const QDate &day)
{
    const int months = code.periodMode == u"M" ? 1 : code.periodMode == u"Q" ? 3 : code.periodMode == u"Y" ? 12 : 0;
    if (months == 0)
        return {code.dateBegin.date(), code.dateEnd.date()};
    const QDate begin(day.year(), (day.month() - 1) / months * months + 1, 1);
    return {begin, begin.addMonths(months).addDays(-1)};
}

void CommissionRule::findEarlier(const CodeCmsDetail &rule, const CmsList &record, const Reply<QList<CmsList>> &found)
{
    const auto levels = levelsOf(rule);
    const bool hasLevels = std::ranges::any_of(levels, [](const auto &level) { return level.first > 0; });
    if (!hasLevels || rule.inhseMode == Price || !(record.belongId > 0))
        return found({});
    auto *login = UserManager::whileLoggedIn();
    const auto keep = [=](const Container &page) {
        auto records = asRecords<CmsList>(page.results);
        records.removeIf([&](const CmsList &other) {
            return other.id == record.id || other.sta == Cancelled || other.cmscode != record.cmscode;
        });
        found(records);
    };
    const auto look = [=](const QList<CodeCms> &codes) {
        const auto code = std::ranges::find(codes, record.cmscode, &CodeCms::code);
        if (code == codes.end())
            return found({});
        CmsList example;
        example.belongId = record.belongId;
        const auto day = record.bizDate.isValid() ? record.bizDate : QDateTime(DateUtils::bizDate);
        const auto [begin, end] = periodOf(*code, day.date());
        CmsCoodeFacadeService::listCmsList(example, begin.startOfDay(), end.startOfDay(), 0, 10000000, {login, keep});
    };
    CmsCoodeFacadeService::listCodeCms(CodeCms::any(), {login, look});
}

CommissionRule::Earned CommissionRule::earned(const CodeCmsDetail &rule, const CmsList &record,
                                              const QList<CmsList> &earlier)
{
    const auto count = countOf(rule, record);
    auto price = record.realRate;
    auto reached = rule.inhseMode == Price ? price.toDouble() : count;
    if (rule.inhseMode != Price)
        for (const auto &other : earlier)
            reached += countOf(rule, other);

    auto rate = rule.rate.orZero();
    int level = 0;
    for (const auto &[from, levelRate] : levelsOf(rule))
        if (from > level && reached >= from && levelRate.isSet()) {
            level = from;
            rate = levelRate.toDouble();
        }

    auto priced = price.toString();
    for (const auto &[isIncluded, part] :
         {std::pair(rule.isIncSrv, record.rmFeeSrv), {rule.isIncPkg, record.rmFeePack}})
        if (isIncluded != u"T" && part > Money(0)) {
            price -= part;
            priced += QStringLiteral(" − ") + part.toString();
        }

    auto how = Num(count).toString() + QStringLiteral(" × ");
    double amount = 0;
    if (rule.rmrateMode == Share) {
        amount = count * price.cents() * rate / 100;
        how += (price == record.realRate ? priced : '(' + priced + ')') + QStringLiteral(" × ") +
               Num(std::round(rate * 1e5) / 1e3).toString() + u'%';
    } else if (rule.rmrateMode == BeyondBase) {
        amount = count * qMax(0., double((price - Money(rate)).cents())) / 100;
        how += QStringLiteral("(%1 − %2)").arg(priced, Money(rate).toString());
    } else {
        amount = count * rate;
        how += Money(rate).toString();
    }
    if (level > 0)
        how += LanguageUtil::getMessage(Language::text("commission_level_reached"), level, Num(reached).toString());
    if (count > 0 && amount < rule.lowest.orZero()) {
        amount = rule.lowest.orZero();
        how += QStringLiteral(", ≥ ") + Money(amount).toString();
    }
    if (rule.highest > 0 && amount > rule.highest.toDouble()) {
        amount = rule.highest.toDouble();
        how += QStringLiteral(", ≤ ") + Money(amount).toString();
    }
    return {amount, how};
}

CmsList newCommission()
{
    CmsList record;
    record.sta = New;
    record.isAuto = "F";
    return record;
}

void takeStay(CmsList &record, const FMasterDto &stay)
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
    record.nights = record.rmFeeNet = record.rmFeeOther = record.rmFeePack = record.rmFeeSrv = record.rmFeeTax = 0;
    if (record.cmscode.isEmpty())
        record.cmscode = base.cmscode;
    for (const auto payee : {base.sourceId, base.agentId, base.companyId})
        if (!(record.belongId > 0) && payee > 0)
            record.belongId = payee;
}

bool completeCommission(CmsList &record)
{
    if (!record.bizDate.isValid())
        record.bizDate = DateUtils::bizDate;
    for (auto *fee : {&record.rmFeeSrv, &record.rmFeeTax, &record.rmFeePack, &record.rmFeeOther})
        if (!fee->isSet())
            *fee = 0;
    for (const auto &[code, item] : {std::pair(&record.ratecode, "default_code_rate"),
                                     {&record.src, "default_src"},
                                     {&record.market, "default_market"},
                                     {&record.channel, "default_channel"}})
        if (code->isEmpty())
            *code = option("walkin", item);
    return record.arr.isValid() && record.dep.isValid() && record.nights.isSet() && !record.rmtype.isEmpty() &&
           !record.rmno.isEmpty() && !record.ratecode.isEmpty() && !record.src.isEmpty() && !record.market.isEmpty() &&
           !record.channel.isEmpty();
}

void saveCommission(const CmsList &record, const CmsList &before, const QDateTime &begun, const Reply<> &saved,
                    const Reply<Fault> &failed)
{
    if (!record.isNew()) {
        auto changed = record;
        if (record.amount > before.amount || record.belongId != before.belongId) {
            changed.isAuto = "F";
            changed.createUser = UserManager::getUserCode();
        }
        const auto save = [=] { CmsCoodeFacadeService::saveOrUpdateCmsList(changed, saved, failed); };
        return demandSame({before}, {UserManager::whileLoggedIn(), save}, failed);
    }
    Underway request;
    request.subject = "commission of " + record.accnt.toString();
    request.text = record.name + ' ' + record.amount.toString();
    request.key =
        QStringList{record.belongId.toString(), record.cmscode, record.amount.toString(), record.remark}.join(' ');
    request.begun = begun;
    request.what = QVariant::fromValue(record);
    const auto send = [=](const Reply<> &done, const Reply<Fault> &failed) {
        CmsCoodeFacadeService::saveOrUpdateCmsList(record, done, failed);
    };
    const auto list = [](const Underway &sent, const Reply<QVariantList> &records, const Reply<Fault> &failed) {
        const auto wanted = toRecord<CmsList>(sent.what);
        CmsList example;
        example.accnt = wanted.accnt;
        example.belongId = wanted.belongId;
        example.isAuto = wanted.isAuto;
        const auto look = [=](const Container &page) {
            records(rowsWith(asRecords<CmsList>(page.results), [&](const CmsList &known) {
                return known.cmscode == wanted.cmscode && known.amount == wanted.amount;
            }));
        };
        CmsCoodeFacadeService::listCmsList(example, {}, {}, 0, 10000000, {UserManager::whileLoggedIn(), look}, failed);
    };
    sendNewOnce(request, send, list, saved, failed);
}

QString enteredByAuditor(const QList<CmsList> &records, const QString &user)
{
    for (const auto &record : records)
        if (record.isAuto != u"T" && !user.isEmpty() && record.createUser.compare(user, Qt::CaseInsensitive) == 0)
            return LanguageUtil::getMessage(Language::text("commission_second_person"), record.name);
    return {};
}

std::optional<CmsPay> paymentOf(const QList<CmsList> &records)
{
    CmsPay payment;
    payment.nights = payment.amount = 0;
    for (const auto &record : records) {
        if (record.belongId != records[0].belongId)
            return {};
        payment.nights += nightsOf(record);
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

void payCommissions(const QList<CmsList> &records, const CmsPay &payment, const Reply<> &paid,
                    const Reply<Fault> &failed)
{
    QStringList ids;
    for (const auto &record : records)
        ids << record.id.toString();
    Underway request;
    request.subject = "commissions of " + payment.companyId.toString();
    // Records whose payment was cancelled are paid anew.
    request.key = ids.join(',') + ' ' + payment.payNo;
    request.begun = payment.payDatetime;
    request.text = payment.companyName + ' ' + payment.amount.toString();
    request.what = QVariantMap{{"ids", ids}, {"payNo", payment.payNo}};
    auto *login = UserManager::whileLoggedIn();
    const auto send = [=](const Reply<> &done, const Reply<Fault> &failed) {
        const auto pay = [=] { CmsCoodeFacadeService::cmsListPay(ids.join(','), payment, done, failed); };
        demandSame(records, {login, pay}, failed);
    };
    const auto find = [=](const Underway &sent, const Reply<bool> &found, const Reply<Fault> &failed) {
        CmsList example;
        example.sta = Paid;
        example.payNo = value(sent.what, "payNo").toString();
        const auto look = [=, ids = value(sent.what, "ids").toStringList()](const Container &page) {
            const auto paid = rowsWith(asRecords<CmsList>(page.results),
                                       [&](const CmsList &record) { return ids.contains(record.id.toString()); });
            found(paid.size() == ids.size());
        };
        CmsCoodeFacadeService::listCmsList(example, {}, {}, 0, 10000000, {login, look}, failed);
    };
    sendOnce(request, send, find, paid, failed);
}
