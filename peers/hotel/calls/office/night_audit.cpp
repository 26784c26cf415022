#include "stays.h"

#include "hotel/audit/audit.h"
#include "hotel/commission/commission_rules.h"
#include "hotel/folio/bursar.h"
#include "hotel/report/report.h"

// The practice hotel simulates the hotel's server for tests.
//
// The night audit closes the business day: it charges the night to each room, marks guests who haven't arrived as
// no-shows, and opens the next day.
//
// In SQL statements, names such as IN_HOUSE stand for codes: see sql_codes.h. `business_day` has a single row, so it is
// joined without a condition.

namespace {

// Values of AuditProcess::execType: closes the business day, or creates one of its reports. In SQL, they are called
// CLOSING_PROCESS and REPORT_PROCESS.
constexpr auto closingProcess = "A", reportProcess = "R";

// Before the night audit, the user has to settle certain records, such as guests who should have left. Returns the SQL
// that selects these records, by the name of the audit's step. It follows "select … from".
const QHash<QString, QString> &unsettledRecordsSqlByStep()
{
    static const QHash<QString, QString> table{
        {"arrivals", "front_desk f, business_day b "
                     "where f.sta = RESERVED and f.rmnum > 0 and date(f.arr) <= date(b.biz_date) "
                     "order by f.arr"},
        // Guests of rooms that everybody should have left by today.
        {"departures", "front_desk f "
                       "join master_base m on m.id = f.accnt "
                       "join room_stay on room_stay.id = m.master_id, business_day b "
                       "where f.sta = IN_HOUSE and date(room_stay.until) <= date(b.biz_date) "
                       "order by f.rmno"},
        // Guests without a price, except those who stay free of charge (category O).
        {"prices",
         "front_desk f "
         "where f.ratecode_category <> 'O' and f.accnt in (select id from overnight_stay where real_rate <= 0) "
         "order by f.rmno"},
        {"shifts", "open_cashier"},
        {"adjustments", "code_ratecode_detail_adjust where is_audit = 'F'"},
    };
    return table;
}

QVariantList listUnsettledRecords(Call &call, const char *step)
{
    return call.database.queryRowsWithFieldNames("select f.*, f.accnt as id from " + unsettledRecordsSqlByStep()[step]);
}

CallHandler createUnsettledRecordsHandler(const char *step)
{
    return [step](Call &call) { return listUnsettledRecords(call, step); };
}

QList<AuditStep> listAuditSteps(Call &call)
{
    auto steps = call.database.find<AuditStep>("is_halt = 'F' order by exec_order");
    for (auto &step : steps) { // `winName` is its name, such as "arrivals"
        step.countNum =
            call.database.queryValue("select count(*) from " + unsettledRecordsSqlByStep()[step.winName]).toInt();
        step.isDone = step.countNum == 0 ? "T" : "F";
    }
    return steps;
}

// A reservation ends when all its guests have left.
void closeFinishedReservations(Call &call)
{
    call.database.run("update master_base set sta = iif(charge = pay, CHECKED_OUT, LEFT_ACCOUNT_OPEN) "
                      "where rsv_id = id and sta = RESERVED and "
                      "    date(dep) <= (select date(biz_date) from business_day) and "
                      // No rooms without a stay are reserved any more.
                      "    not exists (select 1 from rsv_src where accnt = master_base.id and rmnum > 0) and "
                      // None of its guests is in the house or expected.
                      "    not exists (select 1 from master_base guest "
                      "                where guest.rsv_id = master_base.id and guest.id <> guest.rsv_id and "
                      "                    guest.sta in (IN_HOUSE, RESERVED))");
}

void markDueArrivalsNoShow(Call &call)
{
    // Begins with whole reservations, because markNoShow() also marks their rooms.
    for (const auto &stay : call.database.queryRows("select id from master_base, business_day b "
                                                    "where sta = RESERVED and date(arr) <= date(b.biz_date) "
                                                    "order by rsv_id <> id, id"))
        markNoShow(call, value(stay, "id").toDouble());
    closeFinishedReservations(call);
}

// SQL conditions for postDueCharges(). The fixed charges of a stay, such as a parking space, have an id.
constexpr auto roomCharges = "d.fixed_id is null", fixedCharges = "d.fixed_id > 0";

// Returns the functions that the night audit runs, by the names of its processes.
const QHash<QString, CallHandler> &auditTasks()
{
    static const QHash<QString, CallHandler> table{
        {"noShows", markDueArrivalsNoShow},
        {"roomCharges", [](Call &call) { postDueCharges(call, roomCharges); }},
        {"fixedCharges", [](Call &call) { postDueCharges(call, fixedCharges); }},
        {"shifts", runSql("delete from open_cashier")},
        // The rooms in which guests sleep have to be cleaned.
        {"rooms", runSql("update room_no set room_sta = DIRTY "
                         "where room_sta = CLEAN and code in (select rmno from overnight_stay)")},
    };
    return table;
}

AuditProcess requirePendingAuditProcess(Call &call, double id, const char *type)
{
    const auto process = call.database.first<AuditProcess>("id = ? and exec_type = ?", {id, type});
    if (!process)
        throw CallRejected{call.localized("没有这个处理", "There is no such process")};
    if (process->isDone == "T")
        throw CallRejected{call.localized("今晚已处理：%1", "This was done tonight: %1")
                               .arg(call.localized(qPrintable(process->descript), qPrintable(process->descriptEn)))};
    return *process;
}

AuditProcess markAuditProcessFinished(Call &call, AuditProcess process, const QDateTime &start)
{
    process.isDone = "T";
    process.isRebuild = "F";
    process.startTime = start;
    process.duration = int(start.secsTo(QDateTime::currentDateTime()));
    call.database.save(process);
    process.durationPre = process.duration; // only in the reply
    return process;
}

// The night audit runs from the end of its first process until openNextDay() resets all of them.
bool isAuditRunning(Call &call)
{
    return call.database.queryBool("select 1 from audit_process where exec_type = CLOSING_PROCESS and is_done = 'T'");
}

AuditProcess runAuditProcess(Call &call, double id)
{
    const auto start = QDateTime::currentDateTime();
    const auto process = requirePendingAuditProcess(call, id, closingProcess);
    const bool hasPendingPredecessor =
        call.database.queryBool("select 1 from audit_process "
                                "where exec_type = CLOSING_PROCESS and is_done = 'F' and exec_order < ?",
                                {process.execOrder});
    if (hasPendingPredecessor)
        throw CallRejected{call.localized("请按顺序处理", "Something has to be done before that")};
    if (!isAuditRunning(call)) // this is the first process
        for (const auto &step : listAuditSteps(call))
            if (step.isMustZero == "T" && step.countNum > 0)
                throw CallRejected{call.localized("尚未处理：%1", "Not settled yet: %1")
                                       .arg(call.localized(qPrintable(step.descript), qPrintable(step.descriptEn)))};
    // auditStatus() tells other workstations who runs the audit.
    call.database.run("delete from audit_run");
    call.database.run("insert into audit_run values (?, ?, datetime('now', 'localtime'))",
                      {call.session->workStation, call.session->userCode});
    if (const auto task = auditTasks().constFind(process.execMethodName); task != auditTasks().constEnd())
        (*task)(call);
    return markAuditProcessFinished(call, process, start);
}

// Only one workstation at a time can run the night audit. Ten minutes after its last process, another one can continue
// the audit.
AuditResultDto auditStatus(Call &call, const QString &station)
{
    AuditResultDto result;
    if (call.hotel.businessDate().date() > QDate::currentDate()) {
        result.flag = AuditResultDto::EMPTY;
        result.message =
            call.localized("营业日尚未开始，无需夜审", "This business day hasn't begun yet, there is nothing to close");
        return result;
    }
    QVariantList otherRun;
    if (isAuditRunning(call))
        otherRun = call.database.queryRowsWithFieldNames(
            "select audit_run.*, work_station.descript, work_station.descript_en "
            "from audit_run "
            "left join work_station on work_station.code = audit_run.station "
            "where audit_run.station <> ? and audit_run.at > datetime('now', 'localtime', '-10 minutes')",
            {station});
    result.flag = otherRun.isEmpty() ? AuditResultDto::OWNER : AuditResultDto::OTHER;
    result.auditSteps = listAuditSteps(call);
    const auto nameField = call.localized("descript", "descriptEn").toLatin1();
    if (!otherRun.isEmpty())
        result.message = call.localized("%1 正在 %2 夜审", "%1 is closing the day at %2")
                             .arg(value(otherRun[0], "userCode").toString(), value(otherRun[0], nameField).toString());
    return result;
}

QDateTime openNextDay(Call &call)
{
    const bool hasPendingProcess =
        call.database.queryBool("select 1 from audit_process where exec_type = CLOSING_PROCESS and is_done = 'F'");
    if (!isAuditRunning(call) || hasPendingProcess)
        throw CallRejected{call.localized("夜审尚未完成", "The day isn't closed yet")};
    postDueCharges(call); // charges guests who arrived after the other rooms were charged
    call.database.run("update business_day set biz_date = datetime(biz_date, '+1 day')");
    updateDisplayedPrices(call.database);
    // Rooms whose repair ended yesterday have to be cleaned.
    call.database.run("update room_no set room_sta = DIRTY from room_out, business_day "
                      "where room_out.rmno = code and end_date < biz_date");
    call.database.run("delete from room_out where end_date < (select biz_date from business_day)");
    // Repairs that begin today take their rooms out of use.
    call.database.run("update room_no set room_sta = iif(kind = 'OOO', OUT_OF_ORDER, OUT_OF_SERVICE) "
                      "from room_out, business_day "
                      "where room_out.rmno = code and begin_date = biz_date and "
                      "    code not in (select rmno from master_base where sta = IN_HOUSE)");
    call.database.run("update audit_process set is_done = 'F', is_rebuild = iif(exec_type = REPORT_PROCESS, 'T', 'F')");
    call.database.run("delete from audit_run");
    return call.hotel.businessDate();
}

// Rebuilds the journal, the vouchers or the list of reports that have to be checked. Discards manual corrections.
void rebuildReport(Call &call, const QString &report, const QDateTime &day)
{
    if (report == "reports") {
        addReportsToAudit(call.database, day);
        return;
    }
    const bool isJournal = report == "journal";
    const QString table = isJournal ? "rep_jour_history_custom" : "bursar_out_history";
    const QString columns = isJournal ? "biz_date, code, descript, descript_en, list_order, day, month, year"
                                      : "bs_code, bs_item, remark, dc, amount, biz_date";
    const QString source = isJournal ? "day_journal" : "day_voucher";
    call.database.run("delete from " + table + " where date(biz_date) = date(?)", {day});
    call.database.run("insert into " + table + "(hotel_group_id, hotel_id, " + columns + ") select ?, ?, " + columns +
                          " from " + source + " where date(biz_date) = date(?)",
                      {groupId, hotelId, day});
}

AuditProcess runReportRebuildProcess(Call &call, double id)
{
    const auto start = QDateTime::currentDateTime();
    const auto process = requirePendingAuditProcess(call, id, reportProcess);
    const auto closedDay = call.hotel.businessDate().addDays(-1);
    rebuildReport(call, process.execMethodName, closedDay);
    return markAuditProcessFinished(call, process, start);
}

// Accounting months are calendar months.
QList<BizMonth> accountingMonths(Call &, Ignored, Ignored, int year)
{
    QList<BizMonth> months(12);
    for (int i = 0; i < 12; ++i) {
        const QDate first(year, i + 1, 1);
        auto &month = months[i];
        month.id = year * 100 + i + 1;
        month.bizYear = year;
        month.bizMonth = i + 1;
        month.dayNum = first.daysInMonth();
        month.beginDate = first.startOfDay();
        month.endDate = first.addDays(month.dayNum - 1).startOfDay();
    }
    return months;
}

void markNoShows(Call &call, Ignored, Ignored, const QVariantList &stays)
{
    for (const auto &id : stays)
        markNoShow(call, id.toDouble());
}

// Some changes to accounts need an approval. Approves or refuses such requests, or sends them again. Rejects the call
// if another user has already decided about one of them.
void updateApprovalRequests(Call &call, Ignored, Ignored, const QStringList &ids, const QString &state,
                            const QString &kind, const QString &remark)
{
    const bool isDecision = kind == "1";
    constexpr auto undecided = "R", refused = "F";
    const QVariant expectedState = isDecision ? undecided : refused; // only a refused request can be sent again
    constexpr auto decideSql = "update account_deal_record set state = ?2, audit_remark = ?3, audit_user = ?4, "
                               "    audit_datetime = now() "
                               "where id = ?1";
    constexpr auto sendAgainSql = "update account_deal_record set state = ?2, remark = ?3, create_user = ?4, "
                                  "    create_datetime = now(), audit_user = '', audit_datetime = null, "
                                  "    audit_remark = '' "
                                  "where id = ?1";
    for (const auto &id : ids) {
        if (call.database.queryValue("select state from account_deal_record where id = ?", {id.toDouble()}) !=
            expectedState)
            throw CallRejected{call.localized("该记录已被处理，请刷新", "Somebody else has dealt with it already")};
        call.database.run(isDecision ? decideSql : sendAgainSql,
                          {id.toDouble(), state, remark, call.session->userCode});
    }
}

template <class T>
CallHandler createSaveRecordHandler()
{
    return [](Call &call, T row) { call.database.save(row); };
}

// Vouchers transfer the daily amounts to the hotel's accounting program. A BursarCode is a kind of voucher, a BursarDef
// one of its lines, and a BursarItem the accounting item to which a line is posted.
void deleteVoucherKind(Call &call, const QString &id)
{
    if (call.database.queryBool("select 1 from bursar_def where bs_code = (select code from bursar_code where id = ?)",
                                {id}))
        throw CallRejected{call.localized("请先删除该凭证的定义", "Delete the lines of this voucher first")};
    call.database.run("delete from bursar_code where id = ?", {id});
}

void deleteAccountingItem(Call &call, const QString &id)
{
    if (call.database.queryBool("select 1 from bursar_def where bs_item = (select code from bursar_item where id = ?)",
                                {id}))
        throw CallRejected{call.localized("该科目正在使用", "A voucher uses this item")};
    call.database.run("delete from bursar_item where id = ?", {id});
}

} // namespace

// The charge for a night gets the current time, but at the latest 23:50 of that night, even if the business day is
// closed after midnight. The charge for a day use, a stay of some hours, always gets the current time.
void postDueCharges(Call &call, const QString &condition)
{
    recordCommissions(call.database, condition);
    call.database.run(
        "insert into account(accnt, rmno, biz_date, gen_date, ta_code, ta_descript, ta_descript_en, arrange_code, "
        "                    quantity, charge, rmpost_mode, create_user, create_datetime) "
        "select stay.id, stay.rmno, business_day.biz_date, "
        "    iif(stay.rsv_class = DAY_USE, now(), min(now(), datetime(d.night, '+23 hours', '+50 minutes'))), "
        "    transaction_code.code, transaction_code.descript, transaction_code.descript_en, "
        "    transaction_code.arrange_code, d.quantity, d.charge, "
        "    iif(d.night < business_day.biz_date, LATE_NIGHT, ''), 'AUDIT', now() "
        "from due_charge d "
        "join master_base stay on stay.id = d.accnt "
        "join code_transaction transaction_code on transaction_code.code = d.ta_code, business_day "
        "where (d.charge > 0 or d.fixed_id > 0) and " +
        condition);
    // The next night audit charges only the nights after this one.
    call.database.run("update fixed_charge set charged_on = latest.night "
                      "from (select fixed_id, max(night) as night from due_charge d where " +
                      condition + " group by fixed_id) latest where latest.fixed_id = fixed_charge.id");
}

void recordCommissions(HotelDatabase &database, const QString &condition)
{
    database.run(
        "insert into cms_list(hotel_group_id, hotel_id, sta, is_auto, biz_date, accnt, name, arr, dep, rmtype, rmno, "
        "                     src, market, rsv_type, channel, ratecode, belong_id, belong_name, cmscode, nights, "
        "                     nego_rate, real_rate, rm_fee_ttl, code_amount, amount, create_user, create_datetime) "
        "select ?, ?, ?, 'T', d.night, stay.id, guest.name, stay.arr, stay.dep, stay.rmtype, stay.rmno, stay.src, "
        "    stay.market, stay.rsv_type, stay.channel, stay.ratecode, agent.id, agent.name, d.cmscode, 1, "
        "    stay.nego_rate, d.price, d.price, d.amount, d.amount, 'AUDIT', business_day.biz_date "
        "from commission_due d "
        "join master_base stay on stay.id = d.accnt "
        "join master_guest guest on guest.id = stay.id "
        "join company_base agent on agent.id = d.belong_id, business_day "
        "where " +
            condition + " order by stay.id",
        {groupId, hotelId, CommissionSta::New});
}

QString missingReportsNotice(Call &call)
{
    return call.database.queryBool("select 1 from audit_process where is_rebuild = 'T' and is_done = 'F'")
               ? call.localized("昨日报表尚未全部生成", "Not all of yesterday's reports are made yet")
               : QString();
}

CallHandlers nightAuditCallHandlers()
{
    return {
        {"superSysOptionFacadeService.findBizDate", [](Call &call) { return call.hotel.businessDate(); }},
        {"auditFacadeService.findAuditStepsForAudit", auditStatus},
        {"auditFacadeService.findAuditSteps", listAuditSteps},
        {"auditFacadeService.findAuditProcessesForAudit",
         [](Call &call, const QString &station) {
             if (const auto status = auditStatus(call, station); status.flag != AuditResultDto::OWNER)
                 throw CallRejected{status.message};
             return call.database.find<AuditProcess>("exec_type = CLOSING_PROCESS and is_halt = 'F' "
                                                     "order by exec_order");
         }},
        {"auditFacadeService.updateAuditProcess", runAuditProcess},
        {"auditFacadeService.updateBizDate", openNextDay},
        {"fAuditFacadeService.findNightAuditMasterNoArrAudit", createUnsettledRecordsHandler("arrivals")},
        {"fAuditFacadeService.findMasterNoLeave", createUnsettledRecordsHandler("departures")},
        {"fAuditFacadeService.findMasterInfoMissing", createUnsettledRecordsHandler("prices")},
        {"fAuditFacadeService.noshowAndSettleNoArrCredit", markNoShows},

        // Returns "1" while the night audit is running, otherwise "2".
        {"auditFacadeService.findAuditReportStatus",
         [](Call &call) { return QString::fromLatin1(isAuditRunning(call) ? "1" : "2"); }},
        {"auditFacadeService.findAuditProcessesForReport",
         [](Call &call) {
             return call.database.find<AuditProcess>(
                 "exec_type = REPORT_PROCESS and is_rebuild = 'T' and is_done = 'F' and is_halt = 'F' "
                 "order by exec_order");
         }},
        {"auditFacadeService.findAuditProcessesForAllReport",
         [](Call &call) {
             return call.database.find<AuditProcess>("exec_type = REPORT_PROCESS and is_halt = 'F' "
                                                     "order by exec_order");
         }},
        // In spite of its name, selects the reports to compute again.
        {"auditFacadeService.updateAuditProcessesOrder",
         [](Call &call, const QVariantList &processes) {
             for (const auto &row : processes)
                 call.database.run("update audit_process set is_rebuild = ?2, is_done = iif(?2 = 'T', 'F', is_done) "
                                   "where id = ?1 and exec_type = REPORT_PROCESS",
                                   {value(row, "id"), value(row, "isRebuild")});
         }},
        {"auditFacadeService.updateReportAuditProcess", runReportRebuildProcess},
        // The client calls this after the last report. Returns the time at which the reports were finished.
        {"auditFacadeService.updateReportAuditProcessDone", [](Call &) { return QDateTime::currentDateTime(); }},

        {"repJourHistoryCustomFacadeService.listRepJourHistoryCustom",
         [](Call &call, Ignored, Ignored, const RepJourHistoryCustom &searchCriteria) {
             return call.database.find<RepJourHistoryCustom>("date(biz_date) = date(?) order by list_order",
                                                             {searchCriteria.bizDate});
         }},
        {"repJourHistoryCustomFacadeService.saveOrUpdateRepJourHistoryCustom",
         createSaveRecordHandler<RepJourHistoryCustom>()},
        {"repJourHistoryCustomFacadeService.updateReBuildReport",
         [](Call &call, Ignored, Ignored, const QDateTime &day) { rebuildReport(call, "journal", day); }},

        {"superBizMonthFacadeService.findBizMonths", accountingMonths},

        // A null or empty argument matches all records.
        {"auditFacadeService.listAccountDealRecord",
         returnRows("with wanted(first_day, last_day, state, requester, auditor, account_type, type) as ("
                    "    values (date(coalesce(?3, '0001-01-01')), date(coalesce(?4, '9999-12-31')), coalesce(?5, ''), "
                    "        coalesce(?6, ''), coalesce(?7, ''), coalesce(?8, ''), coalesce(?9, ''))) "
                    "select record.* from account_deal_record record, wanted "
                    "where date(biz_date) between first_day and last_day and wanted.state in ('', record.state) and "
                    "    requester in ('', create_user) and auditor in ('', audit_user) and "
                    "    wanted.account_type in ('', accnt_type) and wanted.type in ('', record.type) "
                    "order by id")},
        {"auditFacadeService.updateAccountDealRecord", updateApprovalRequests},

        {"accountSubFacade.saveBursarCode", createSaveRecordHandler<BursarCode>()},
        {"accountSubFacade.updateBursarCode", createSaveRecordHandler<BursarCode>()},
        {"accountSubFacade.saveBursarDef", createSaveRecordHandler<BursarDef>()},
        {"accountSubFacade.updateBursarDef", createSaveRecordHandler<BursarDef>()},
        {"accountSubFacade.saveBursarItem", createSaveRecordHandler<BursarItem>()},
        {"accountSubFacade.updateBursarItem", createSaveRecordHandler<BursarItem>()},
        {"accountSubFacade.deleteBursarCode", deleteVoucherKind},
        {"accountSubFacade.deleteBursarDef", runSql("delete from bursar_def where id = ?1")},
        {"accountSubFacade.deleteBursarItem", deleteAccountingItem},
    };
}
