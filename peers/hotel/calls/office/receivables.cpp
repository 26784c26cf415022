#include "practice_hotel.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "hotel/receivable/receivable_account.h"
#include "hotel/receivable/receivable_entry.h"

// The practice hotel simulates the hotel's server for tests.
//
// A company that pays later has a receivable account. Its charges come from the folios of guests. When the company has
// paid, the payment is matched with the charges that it covers.

namespace {

constexpr auto selectReceivablesSql = "select * from receivable where ";
constexpr auto chargeFromFolioCode = "3900"; // a transaction code

// Values of ArAccount::auditTag
constexpr auto notAuditedTag = "0", auditedTag = "1";

QString nextReceivableEntryNumber(Call &call, const QString &account)
{
    // The numbers are stored as texts. "+ 0" converts them.
    return call.database
        .queryValue("select coalesce(max(number + 0), 0) + 1 from ar_account where accnt = ?", {account})
        .toString();
}

double postReceivableEntry(Call &call, ArAccount entry)
{
    entry.number = nextReceivableEntryNumber(call, entry.accnt);
    entry.bizDate = call.hotel.businessDate();
    entry.cashier = QString::number(call.session->shift);
    entry.auditTag = notAuditedTag;
    if (entry.moduCode.isEmpty())
        entry.moduCode = Account::receivableModuleCode;
    call.database.save(entry);
    return entry.id.toDouble();
}

// Returns an entry with this transaction code, without an amount.
ArAccount createReceivableEntry(Call &call, const QString &code)
{
    return toRecord<ArAccount>(call.database.queryRowWithFieldNames(
        "select code as ta_code, descript as ta_descript, descript_en as ta_descript_en, "
        "    arrange_code as arrage_code " // the field of ArAccount has this spelling
        "from code_transaction "
        "where code = ?",
        {code}));
}

double postToOpenReceivable(Call &call, const ArAccount &entry)
{
    requireOpenReceivable(call, entry.accnt, entry.taCode);
    return postReceivableEntry(call, entry);
}

// Posts a payment by phone. Pay codes that end in 13 are rejected for lack of money.
double postPhonePayment(Call &call, const ArAccount &entry, const QString &phoneCode)
{
    if (phoneCode.endsWith("13"))
        throw CallRejected{call.localized("余额不足", "The payer's account has no money")};
    return postToOpenReceivable(call, entry);
}

enum PhonePaymentDirection { PhonePayment, PhoneRefund };

void postMissingPhonePayment(Call &call, const QVariant &scan, PhonePaymentDirection direction)
{
    const Money amount = value(scan, "totalFee").toDouble();
    auto entry = createReceivableEntry(call, phonePaymentTransactionCode(call, scan));
    entry.accnt = value(scan, "masterId").toString();
    entry.pay = (direction == PhoneRefund ? -amount : amount).toString();
    entry.taRemark = value(scan, "hotelOutId").toString();
    entry.genDate = value(scan, "createDatetime").toDateTime();
    postReceivableEntry(call, entry);
    call.database.run("update scan_log set posted = 1 where id = ?", {value(scan, "id")});
}

// Posts payments or refunds by phone that were completed, but never posted. `id` is the account of the payments, or the
// entry that was refunded.
void postMissingPhonePayments(Call &call, PhonePaymentDirection direction, double id)
{
    const bool isRefund = direction == PhoneRefund;
    const auto scans = call.database.queryRowsWithFieldNames(
        QStringLiteral("select * from scan_log where posted = 0 and accnt_type = 'AR' and log_type = ? and %1 = ?")
            .arg(isRefund ? "account_id" : "master_id"),
        {isRefund ? "REFUND_NOT_IN_PMS" : "NOT_IN_PMS", id}); // the PMS is this hotel's system
    for (const auto &scan : scans)
        postMissingPhonePayment(call, scan, direction);
}

ArAccount requireReceivableEntry(Call &call, const QString &id)
{
    const auto entry = call.database.first<ArAccount>("id = ?", {id.toLongLong()});
    if (!entry)
        throw CallRejected{call.localized("没有这笔账目", "There is no such entry")};
    return *entry;
}

void auditReceivableEntry(Call &call, const QString &id, const QString &remark = {})
{
    auto entry = requireReceivableEntry(call, id);
    if (entry.isEntryAudited())
        return;
    entry.auditTag = auditedTag;
    entry.auditUser = call.session->userCode;
    entry.auditDatetime = QDateTime::currentDateTime();
    if (!remark.isEmpty())
        entry.taRemark = remark;
    call.database.save(entry);
}

// `charge9` and `pay9` are the amounts that are already matched.
bool hasMatchedAmount(const ArAccount &entry) { return entry.charge9.toDouble() != 0 || entry.pay9.toDouble() != 0; }

void transferReceivableEntries(Call &call, const QVariantList &entries, const QString &account, const QString &remark)
{
    requireOpenReceivable(call, account);
    QList<ArAccount> movedEntries;
    for (const auto &id : entries) {
        movedEntries << requireReceivableEntry(call, id.toString());
        if (!movedEntries.last().isEntryAudited() || hasMatchedAmount(movedEntries.last()))
            throw CallRejected{call.localized("未审核或已核销的账目不能转账：",
                                              "Only approved entries that aren't matched yet can be transferred: ") +
                               movedEntries.last().number};
    }
    for (auto &entry : movedEntries) {
        if (entry.accnt == account)
            throw CallRejected{call.localized("账目已在该账户", "The entry is on that account already")};
        // If the entry comes from a guest's folio, `card_no` of the folio line names the account that pays it. A
        // reversal of the line is posted to this account.
        call.database.run("update account set card_no = ? where id = ? and card_no = ?",
                          {Account::receivableNumberPrefix + account, entry.inumber.toLongLong(),
                           Account::receivableNumberPrefix + entry.accnt});
        constexpr auto transferredHere = "FM";
        entry.transFlag = transferredHere;
        entry.accnt = account;
        entry.number = nextReceivableEntryNumber(call, account);
        entry.taRemark = appendToLineRemark(entry.taRemark, remark);
        call.database.save(entry);
    }
}

bool haveSameSign(Money a, Money b) { return (a > Money(0)) == (b > Money(0)); }

// Reduces the open amounts of a charge and of the payment that covers it. The open amount of a payment is negative. To
// undo a match, `amount` is negative.
void changeOpenAmounts(Call &call, const ArApplyDetailDto &pair, Money amount)
{
    const auto account = pair.accnt.toString();
    const bool isNewMatch = amount > Money(0);
    const auto &chargeNumber = pair.number, &paymentNumber = pair.inumber;
    for (const auto &[number, change] : {std::pair(chargeNumber, amount), {paymentNumber, -amount}}) {
        auto entry = call.database.first<ArAccount>("accnt = ? and number = ?", {account, number.toString()})
                         .value_or(ArAccount());
        if (entry.isNew())
            throw CallRejected{call.localized("有账目已转至其他账户，未核销",
                                              "Nothing was matched, one of the entries is on another account by now")};
        const auto previousAmount = entry.entryOpenAmount();
        entry.subtractFromEntryOpenAmount(change);
        const auto remainingAmount = entry.entryOpenAmount();
        // The open amount would grow, or change its sign.
        const bool exceedsOpenAmount = !haveSameSign(previousAmount, change) ||
                                       (remainingAmount != Money(0) && !haveSameSign(remainingAmount, change));
        if (!entry.isEntryAudited() || (isNewMatch && exceedsOpenAmount))
            throw CallRejected{
                call.localized("账目已变动，未核销：", "Nothing was matched, this entry has changed meanwhile: ") +
                QStringList{DateUtils::formatDate(entry.bizDate), entry.rmno, entry.guestName,
                            (entry.entryChargeAmount() + entry.entryPaymentAmount()).toString()}
                    .join(' ')
                    .simplified()};
        call.database.save(entry);
    }
}

double matchPayments(Call &call, const QVariantList &pairs)
{
    const auto closeId =
        call.database.queryValue("select coalesce(max(close_id), 0) + 1 from ar_apply_detail_dto").toDouble();
    for (const auto &row : pairs) { // if one pair is rejected, none is matched, because the whole call is undone
        auto pair = toRecord<ArApplyDetailDto>(row);
        changeOpenAmounts(call, pair, pair.charge.toDouble());
        pair.closeId = closeId;
        pair.bizDate = call.hotel.businessDate();
        call.database.upsert("ar_apply_detail_dto", toMap(QVariant::fromValue(pair)));
    }
    return closeId;
}

QList<ArApplyDetailDto> findPaymentChargePairs(Call &call, const QString &account, double closeId)
{
    return call.database.find<ArApplyDetailDto>("accnt = ? and close_id = ?", {account.toLongLong(), closeId});
}

void undoPaymentMatch(Call &call, const QString &account, double closeId)
{
    const auto pairs = findPaymentChargePairs(call, account, closeId);
    if (pairs.isEmpty())
        throw CallRejected{call.localized("这次核销已被撤销", "This match has been undone already")};
    for (const auto &pair : pairs)
        changeOpenAmounts(call, pair, -Money(pair.charge.toDouble()));
    // Keeps the undone match under the account 0, so that its number isn't used again.
    call.database.run("update ar_apply_detail_dto set accnt = 0 where accnt = ? and close_id = ?",
                      {account.toLongLong(), closeId});
}

void saveReceivableAccount(Call &call, double id, ArMaster account, ArMasterGuest guest, const QString &name)
{
    const auto saved = call.database.first<ArMaster>("id = ?", {id}).value_or(ArMaster());
    const bool isExistingAccount = id > 0;
    if (isExistingAccount && saved.isNew())
        throw CallRejected{call.localized("没有这个账户", "There is no such account")};
    const auto savedName = call.database.queryValue("select name from ar_master_guest where id = ?", {id}).toString();
    // Each save sends the whole account. The fields that only postings may change keep their stored values.
    auto row = toMap(QVariant::fromValue(account));
    if (isExistingAccount) {
        for (const auto *field : {"charge", "pay", "credit", "limitAmt", "lastNum", "lastNumLink", "linkId",
                                  "extraFlag", "postingFlag", "checkOutType", "groupArMasterId"})
            row[field] = value(QVariant::fromValue(saved), field);
        row["id"] = id;
    }
    const auto accountId = call.database.upsert("ar_master", row);
    call.database.run("insert or ignore into ar_master_guest(id) values (?)", {accountId});
    guest.id = double(accountId);
    guest.name = name;
    // Without an English name, takes the stored one if the name is still the same, otherwise that of the company.
    if (guest.name2.isEmpty())
        guest.name2 = call.database
                          .queryValue("select name2 from ar_master_guest where id = ?1 and name = ?2 "
                                      "union all select name2 from company_base where name = ?2 limit 1",
                                      {accountId, name})
                          .toString();
    call.database.save(guest);
    logChange(call, {"AR_MASTER", accountId}, "名称", "Name", savedName, name);
    logChange(call, {"AR_MASTER", accountId}, "等级", "Level", saved.limitType, account.limitType);
    logChange(call, {"AR_MASTER", accountId}, "付款码", "Payment", saved.payCode, account.payCode);
}

} // namespace

void requireOpenReceivable(Call &call, const QString &account, const QString &taCode)
{
    const auto sta =
        call.database.queryValue("select sta from ar_master where id = ?", {account.toLongLong()}).toString();
    if (sta != ArAccountDto::InUse)
        throw CallRejected{
            sta.isEmpty() ? call.localized("没有这个应收账户：", "There is no such AR account: ") + account
                          : call.localized("应收账户已停用，不能入账：", "This AR account is inactive: ") + account};
    const auto allowed = call.database.queryValue("select ta_codes from ar_account_sub where accnt = ?", {account})
                             .toString()
                             .split(',');
    const bool isCharge = !taCode.isEmpty() && taCode < "9"; // the codes of payments begin with 9
    if (isCharge && !allowed.contains("*") && !allowed.contains(taCode))
        throw CallRejected{call.localized("该账户不允许入账：", "This account doesn't take ") + taCode};
}

void postFolioLineToReceivable(Call &call, const QString &account, double line)
{
    const auto folioLine =
        call.database.queryRowWithFieldNames("select account.*, guest.name "
                                             "from account "
                                             "left join master_guest guest on guest.id = account.accnt "
                                             "where account.id = ?",
                                             {line});
    const auto fieldText = [&](const char *field) { return valueToText(value(folioLine, field)); };
    auto entry = createReceivableEntry(call, chargeFromFolioCode);
    entry.accnt = account;
    entry.moduCode = ArAccount::FrontDeskModule;
    entry.actTag = ArAccount::FolioBill;
    entry.inumber = Num(line).toString(); // refers to the folio line
    entry.transAccnt = fieldText("accnt");
    // The folio counts the amount as paid. This account owes it now.
    entry.charge = Money(value(folioLine, "pay").toDouble()).toString();
    entry.guestName = fieldText("name");
    entry.rmno = fieldText("rmno");
    entry.taNo = fieldText("taNo");
    entry.taRemark = fieldText("taRemark");
    entry.genDate = value(folioLine, "genDate").toDateTime();
    postReceivableEntry(call, entry);
}

// The charges of an entry are `charge` and `charge0`, its payments `pay` and `pay0`. The parts that are already matched
// are in `charge9` and `pay9`.
static QVariantList listGroupAccountEntries(Call &call, Ignored, Ignored, double account)
{
    return call.database.queryRows(
        "select ta_code, gen_date, ta_descript, rmno, guest_name, act_tag, "
        "    coalesce(charge, 0) + coalesce(charge0, 0) as charge, charge9, "
        "    coalesce(pay, 0) + coalesce(pay0, 0) as pay, pay9, open as balance9, ta_no, ta_remark, "
        "    trans_accnt, create_user, cashier, create_datetime "
        "from receivable_entry "
        "where accnt = ? "
        "order by gen_date",
        {Num(account).toString()});
}

CallHandlers receivableCallHandlers()
{
    return {
        {"arAccountFacadeService.findArByArid",
         [](Call &call, const QString &account, const QString &link) {
             const bool listsLinkedAccounts = account == "0";
             if (listsLinkedAccounts)
                 return call.database.queryRowsWithFieldNames(
                     selectReceivablesSql + QStringLiteral("link_id = ? order by id"), {link});
             return call.database.queryRowsWithFieldNames(selectReceivablesSql + QStringLiteral("id = ?"), {account});
         }},
        {"arAccountFacadeService.findArAccountInfo", returnRows("select * from receivable where id = ?1")},
        {"arAccountFacadeService.addArAccount",
         [](Call &call, const ArMaster &account, const ArMasterGuest &guest, const QString &name) {
             constexpr double idOfNewAccount = 0;
             saveReceivableAccount(call, idOfNewAccount, account, guest, name);
             return call.database.queryValue("select max(id) from ar_master").toString();
         }},
        {"arAccountFacadeService.updateAraccount",
         [](Call &call, const QString &id, const ArMaster &account, const ArMasterGuest &guest, const QString &name) {
             saveReceivableAccount(call, id.toDouble(), account, guest, name);
         }},
        // ?2 contains the transaction codes that can be posted to account ?1, or "*" for all codes.
        {"arAccountFacadeService.addSubPosting",
         runSql("insert into ar_account_sub(accnt, type, tag, ta_codes) values (?1, 'POSTING', '1', ?2)")},
        {"arAccountFacadeService.updateSubPosting", runSql("update ar_account_sub set ta_codes = ?2 where accnt = ?1")},
        {"arAccountFacadeService.findAraccountSubByAccntId",
         returnRows("select * from ar_account_sub where accnt = ?1")},
        // Links two accounts, and all accounts that are already linked with one of them. Linked accounts have the same
        // `link_id`. If both accounts already have one, that of the first account is used.
        {"arAccountFacadeService.addParty",
         runSql("with existing_link as ("
                "    select link_id from ar_master where id in (?1, ?2) and link_id + 0 > 0 order by id = ?1 desc) "
                "update ar_master set link_id = coalesce((select link_id from existing_link), ?1) "
                "where id in (select id from ar_master where id in (?1, ?2) or link_id in existing_link)")},
        {"arAccountFacadeService.removeParty",
         [](Call &call, const QString &account) {
             const auto linkId = call.database.queryValue("select link_id from ar_master where id = ?", {account});
             call.database.run("update ar_master set link_id = 0 where id = ?", {account});
             constexpr auto anyAccount = "true";
             updateLinkIdsAfterUnlink(call, "ar_master", anyAccount, linkId);
         }},

        {"arAccountFacadeService.findArAccountByAccnt",
         [](Call &call, const QString &account) {
             return call.database.find<ArAccount>("accnt = ? order by gen_date, id", {account});
         }},
        {"arAccountFacadeService.findArAccountByAccntEffective",
         [](Call &call, Ignored, Ignored, const QString &account, bool openOnly) {
             auto entries = call.database.find<ArAccount>("accnt = ? order by gen_date, id", {account});
             if (openOnly)
                 entries.removeIf([](const ArAccount &entry) { return entry.entryOpenAmount() == Money(0); });
             return entries;
         }},
        // Returns a row for each of the last ?2 months, with its charges, payments and balance. The row with the date
        // 1991-01-01 contains the time before them, and the row without a date contains the totals.
        {"arAccountFacadeService.findAccountAnalysisByAccount",
         returnRows("with period(first_day) as ("
                    "    values (date('now', 'localtime', 'start of month', (1 - ?2) || ' months'))), "
                    "month as ("
                    "    select iif(biz_date < first_day, '1991-01-01 00:00:00', "
                    "               strftime('%Y-%m-01 00:00:00', biz_date)) as now_date, "
                    "        coalesce(charge, 0) + coalesce(charge0, 0) as charge, "
                    "        coalesce(pay, 0) + coalesce(pay0, 0) as pay, open "
                    "    from receivable_entry, period "
                    "    where accnt = ?1) "
                    "select now_date, total(charge) as charge, total(pay) as pay, total(open) as balance "
                    "from month "
                    "group by now_date "
                    "union all select null, total(charge), total(pay), total(open) from month")},
        // Returns the lines that an entry consists of: the folio lines of a guest's settlement, or the dishes on a
        // restaurant bill. An entry refers to a single folio line by `trans_accnt` and `inumber`, or to all lines of a
        // settlement by `close_id`. The code of a dish is that of its payment: "TA" means that a company pays later.
        {"arAccountFacadeService.findArDetailByAccount",
         returnRows("select line.gen_date as gen_date, line.rmno, line.ta_code, line.ta_descript, line.ta_descript_en, "
                    "    line.charge, line.pay, line.create_user, line.ta_remark "
                    "from ar_account entry "
                    "join account line on (line.accnt = entry.trans_accnt and line.id = entry.inumber) or "
                    "    line.close_id = nullif(entry.close_id, '') "
                    "where entry.id = ?1 "
                    "union all select biz_date, '', code, descript, descript_en, fee, 0, '', '' "
                    "from pos_dish "
                    "where link_accnt_id = ?1 and code in (select code from code_transaction where cat_posting = 'TA') "
                    "order by gen_date")},
        {"arAccountFacadeService.updateArAccountTa", runSql("update ar_account set ta_remark = ?3 where id = ?1")},
        // Posts an entry that a user has entered.
        {"arAccountFacadeService.addaccount",
         [](Call &call, const QString &account, const QString &, const QString &, ArAccount entry) {
             entry.accnt = account;
             return postToOpenReceivable(call, entry);
         }},
        {"arAccountFacadeService.auditArAccount",
         [](Call &call, const QString &entry, const QString &, const QString &, const QString &, const QString &,
            const QString &remark) { auditReceivableEntry(call, entry, remark); }},
        {"arAccountFacadeService.updateArDetailById", transferReceivableEntries},

        {"arAccountFacadeService.updateOutAmount", matchPayments},
        {"arAccountFacadeService.findArApplyByAccount",
         returnRows("select close_id, create_datetime, create_user, total(charge) as charge, "
                    "    count(distinct number) as charges, count(distinct inumber) as payments "
                    "from ar_apply_detail_dto "
                    "where accnt = ?1 "
                    "group by close_id "
                    "order by close_id desc")},
        {"arAccountFacadeService.listArApplyDetail",
         [](Call &call, const ArApplyDetailDto &searchCriteria) {
             // In `closeId` and `number`, 0 stands for any number.
             return call.database.queryRowsWithFieldNames(
                 "select * from ar_apply_detail_dto "
                 "where accnt = ?1 and (?2 = 0 or close_id = ?2) and (?3 = 0 or ?3 in (number, inumber)) "
                 "order by close_id desc, id",
                 {searchCriteria.accnt.toId(), searchCriteria.closeId.orZero(), searchCriteria.number.orZero()});
         }},
        {"arFacadeService.updateApplyBack", undoPaymentMatch},

        {"arFacadeService.updateShenhePos",
         [](Call &call, const QString &entry) { auditReceivableEntry(call, entry); }},
        {"arFacadeService.updateClearAr",
         [](Call &call, const QString &account) {
             if (call.database.queryValue("select balance from receivable where id = ?", {account}).toDouble() != 0)
                 throw CallRejected{call.localized("账户尚有余额，不能关闭", "Something is still owed")};
             call.database.run("update ar_master set sta = ? where id = ?", {ArAccountDto::Closed, account});
             logChange(call, {"AR_MASTER", account}, "状态", "Status", ArAccountDto::InUse, ArAccountDto::Closed);
         }},
        // Recalculates the matched amount of each entry from the pairs of charges and payments. A reversed charge can
        // take the place of the payment in a pair. The pairs contain numbers, and the entries texts: "|| ''" converts
        // them.
        {"arFacadeService.updateRebuildAr",
         runSql("update ar_account set charge9 = iif(matched.is_payment, charge9, printf('%.2f', matched.amount)), "
                "    pay9 = iif(matched.is_payment, printf('%.2f', 0 - matched.amount), pay9) "
                "from (select entry.id, coalesce(entry.pay, 0) + coalesce(entry.pay0, 0) <> 0 as is_payment, "
                "          total(iif(pair.number || '' = entry.number, pair.charge, -pair.charge)) as amount "
                "      from ar_account entry "
                "      left join ar_apply_detail_dto pair on pair.accnt || '' = entry.accnt and "
                "          entry.number in (pair.number || '', pair.inumber || '') "
                "      where entry.accnt = ?1 "
                "      group by entry.id) matched "
                "where ar_account.id = matched.id")},

        {"arAccountPmsFacade.saveScanAccountForAr", postPhonePayment},
        {"arAccountPmsFacade.getLastScan",
         [](Call &call, Ignored, Ignored, double account) { postMissingPhonePayments(call, PhonePayment, account); }},
        // ?1 and ?2 are the ids of the hotel group and the hotel.
        {"arAccountFacadeService.findArAccountByHotelOutId",
         returnRows("select account_id as id from scan_log where accnt_type = 'AR' and hotel_out_id = ?3")},
        {"arAccountPmsFacade.scanPayRefundCheck",
         [](Call &call, Ignored, Ignored, double entry) {
             postMissingPhonePayments(call, PhoneRefund, entry);
             return QVariantMap{{"status", "SUCCESS"}};
         }},

        {"superSystemFacadeService.getGrpAr",
         returnRows("select id as accnt, arno, arno as coding, arr, dep, remark, name as descript, sta, credit, "
                    "    balance as amount "
                    "from receivable "
                    "order by id")},
        {"superSystemFacadeService.getGrpAccount", listGroupAccountEntries},
    };
}
