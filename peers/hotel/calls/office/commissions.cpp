#include "practice_hotel.h"

#include "base/rows.h"
#include "hotel/commission/commission_rules.h"

// The practice hotel simulates the hotel's server for tests.
//
// Travel agents and other companies get a commission for the nights that they have sold.

namespace {

// Returns the rules of a commission code. Room types without a rule get an empty one, which the user can fill in.
QList<CodeCmsDetail> listCommissionRules(Call &call, const QString &code)
{
    auto rules = call.database.find<CodeCmsDetail>("cmscode = ? order by rmtype, id", {code});
    for (const auto &type :
         call.database.queryRows("select code from room_type where is_halt = 'F' and code not in (select rmtype "
                                 "from code_cms_detail where cmscode = ?) order by code",
                                 {code})) {
        CodeCmsDetail rule;
        rule.id = 0;
        rule.rmtype = value(type, "code").toString();
        // Null instead of the default values, because the user hasn't selected anything yet.
        rule.isIncSrv = rule.isIncPkg = rule.isHalt = rule.isSpecialTime = QString();
        rules << rule;
    }
    return rules;
}

void saveCommissionRule(Call &call, CodeCmsDetail rule)
{
    if (call.database.queryBool("select 1 from code_cms_detail where cmscode = ? and rmtype = ? and id <> ?",
                                {rule.cmscode, rule.rmtype, rule.id.orZero()}))
        throw CallRejected{call.localized("该房类已有规则：", "There is a rule for this room type already: ") +
                           rule.rmtype};
    call.database.save(rule);
}

QString statusText(Call &call, const QString &sta)
{
    if (sta == CommissionSta::Paid)
        return call.localized("已支付", "paid");
    if (sta == CommissionSta::Audited)
        return call.localized("已审核", "audited");
    if (sta == CommissionSta::Cancelled)
        return call.localized("已删除", "deleted");
    return call.localized("未审核", "not audited");
}

// Rejects a change of state if another user has changed the commission since the client read it.
void requireValidCommissionTransition(Call &call, const CmsList &record, const QString &to)
{
    const auto saved = call.database.first<CmsList>("id = ?", {record.id.orZero()});
    const auto currentState = saved ? saved->sta : QString(CommissionSta::New);
    if (!CommissionStateCommand::isStateChangeAllowed(currentState, to))
        throw CallRejected{call.localized("%1 的佣金%2", "The commission for %1 is %2")
                               .arg(record.name, statusText(call, currentState))};
}

void saveCommissionRecords(Call &call, const QList<CmsList> &records)
{
    const auto user = call.session->userCode;
    const auto now = QDateTime::currentDateTime();
    for (const auto &record : records) {
        // Only saveOrCancelCommissionPayment() can set the state Paid. An empty state is always rejected.
        const bool isPaid = record.sta == CommissionSta::Paid;
        requireValidCommissionTransition(call, record, isPaid ? QString() : record.sta);
    }
    for (auto record : records) {
        const bool isAudited = record.sta == CommissionSta::Audited,
                   isCancelled = record.sta == CommissionSta::Cancelled;
        record.auditUser = isAudited ? user : QString();
        record.auditDatetime = isAudited ? now : QDateTime();
        record.deleteUser = isCancelled ? user : QString();
        record.deleteDatetime = isCancelled ? now : QDateTime();
        call.database.save(record);
    }
}

template <class T>
Container createResultPage(const QList<T> &rows, int first, int size)
{
    Container answer;
    answer.totalRows = int(rows.size());
    answer.firstResult = first;
    answer.maxResults = size;
    answer.results = toVariantRows(rows.mid(first, size));
    return answer;
}

Container listCommissionRecords(Call &call, const CmsList &searchCriteria, const QDateTime &begin, const QDateTime &end,
                                int first, int size)
{
    // An empty criterion matches all commissions. So does the id 0.
    return createResultPage(
        call.database.find<CmsList>(
            "?1 in ('', sta) and ?2 in ('', pay_no) and ?3 in (0, belong_id) and ?4 in (0, accnt) and "
            "    ?5 in ('', is_auto) and (?6 is null or date(biz_date) >= date(?6)) and "
            "    (?7 is null or date(biz_date) <= date(?7)) "
            "order by id desc",
            {searchCriteria.sta, searchCriteria.payNo, searchCriteria.belongId.orZero(), searchCriteria.accnt.orZero(),
             searchCriteria.isAuto, begin.isValid() ? begin : QVariant(), end.isValid() ? end : QVariant()}),
        first, size);
}

void saveOrCancelCommissionPayment(Call &call, const TextOrNull &ids, CmsPay payment)
{
    const bool isCancelled = ids.isEmpty(); // otherwise, the ids of the paid commissions
    if (isCancelled) {
        constexpr QLatin1String cancelledPayment{"X"};
        call.database.run("update cms_pay set sta = ? where id = ?", {cancelledPayment, payment.id.toId()});
        // The commissions can be paid again.
        call.database.run("update cms_list set sta = ?, pay_no = '', pay_id = null, pay_user = '', pay_datetime = null "
                          "where pay_id = ?",
                          {CommissionSta::Audited, payment.id.toId()});
        return;
    }
    QList<CmsList> records;
    for (const auto &id : ids.split(','))
        if (const auto record = call.database.first<CmsList>("id = ?", {id.toLongLong()})) {
            requireValidCommissionTransition(call, *record, CommissionSta::Paid);
            records << *record;
        }
    payment.payUser = call.session->userCode;
    call.database.save(payment);
    for (auto &record : records) {
        record.sta = CommissionSta::Paid;
        record.payId = payment.id;
        record.payNo = payment.payNo;
        record.payUser = payment.payUser;
        record.payDatetime = payment.payDatetime;
        call.database.save(record);
    }
}

} // namespace

CallHandlers commissionCallHandlers()
{
    return {
        {"codeCmsFacadeService.listCodeCmsDetailByCode", listCommissionRules},
        {"codeCmsFacadeService.saveOrUpdateCodeCmsDetail", saveCommissionRule},
        {"codeCmsFacadeService.deleteCodeCmsDetail",
         [](Call &call, const CodeCmsDetail &rule) {
             call.database.run("delete from code_cms_detail where id = ?", {rule.id.toId()});
         }},
        {"codeCmsFacadeService.listCmsList", listCommissionRecords},
        {"codeCmsFacadeService.saveOrUpdateCmsList",
         [](Call &call, const CmsList &record) { saveCommissionRecords(call, {record}); }},
        {"codeCmsFacadeService.saveOrUpdateCmsListList",
         [](Call &call, const QVariantList &records) { saveCommissionRecords(call, toRecords<CmsList>(records)); }},
        {"codeCmsFacadeService.listCmsPay",
         [](Call &call, const CmsPay &searchCriteria, int first, int size) {
             return createResultPage(
                 call.database.find<CmsPay>("?1 in ('', pay_no) order by id desc", {searchCriteria.payNo}), first,
                 size);
         }},
        {"codeCmsFacadeService.cmsListPay", saveOrCancelCommissionPayment},
    };
}
