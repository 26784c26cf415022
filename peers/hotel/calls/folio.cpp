#include "practice_hotel.h"

#include "base/entity.h"
#include "hotel/folio/folio.h"

// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).
// A folio is the account of a stay. Its lines are charges and payments. A line is open while its `close_flag` is empty.
// The view `party` contains the accounts that are displayed together, such as those of linked rooms. The field
// `cashier` is the number of the user's shift.
//
// In returnRows(), runSql() and similar functions, ?1 is the first argument of the call. Most calls begin with the ids
// of the hotel group and the hotel.

double postFolioLine(Call &call, QVariantMap line)
{
    auto completeLine = toMap(call.database.queryRowWithFieldNames(
        "select code_transaction.descript as ta_descript, code_transaction.descript_en as ta_descript_en, "
        "    code_transaction.arrange_code, stay.rmno, now() as gen_date "
        "from code_transaction "
        "left join master_base stay on stay.id = :stay "
        "where code_transaction.code = :code",
        {line["accnt"], line["taCode"]}));
    completeLine.insert(line); // the fields of `line` replace those of the same name
    completeLine.insert({{"bizDate", call.hotel.businessDate()}, {"cashier", call.session->shift}});
    // If a company pays later, `cardNo` contains the company's receivable account.
    const auto cardNo = completeLine["cardNo"].toString();
    const bool isPaidLater = cardNo.startsWith(Account::receivableNumberPrefix);
    const auto receivableAccount = cardNo.mid(Account::receivableNumberPrefix.size());
    if (isPaidLater)
        requireOpenReceivable(call, receivableAccount);
    const auto id = call.database.upsert("account", completeLine);
    if (isPaidLater)
        postFolioLineToReceivable(call, receivableAccount, id);
    return id;
}

void moveFolioLines(Call &call, double from, double to)
{
    for (const auto *table : {"account", "accredit"}) // the folio lines and the pre-authorisations
        call.database.run(QStringLiteral("update %1 set accnt = ? where accnt = ?").arg(table), {to, from});
}

namespace {

// Handles a call that returns a summary in one text, such as "300.00,1,0.00,0,88.00,388.00": the sum and the number of
// the payments, the sum and the number of the pre-authorisations, the open balance and all charges. `accounts` is the
// SQL that selects the accounts.
auto createAccountSummaryHandler(const QString &accounts)
{
    return returnCell(qPrintable(
        QStringLiteral("with selected as (%1), "
                       "hold as ("
                       "    select total(amount - amount_use) as amount, count(*) as number "
                       "    from accredit "
                       "    where accnt in selected and tag = HELD) "
                       "select printf('%.2f,%d,%.2f,%d,%.2f,%.2f', total(pay), count(nullif(pay, 0)), "
                       "              (select amount from hold), (select number from hold), "
                       "              total(iif(coalesce(close_flag, '') = '', charge - pay, 0)), total(charge)) "
                       "from account "
                       "where accnt in selected")
            .arg(accounts)));
}

double saveAccount(Call &call, QVariantMap line)
{
    // A line with a reason, but without `actFlag`, corrects a price. Its quantity is 0, because no article or night is
    // sold.
    const bool isPriceCorrection = !line["reason"].toString().isEmpty() && line["actFlag"].toString().isEmpty();
    if (isPriceCorrection)
        line["quantity"] = 0;
    // An account accepts new lines while the guest is expected or in house, or if the guest has left without paying.
    // After another departure or a cancellation, it accepts them only as long as it has open ones.
    const bool acceptsPostings = call.database.queryBool(
        "select 1 from master_base stay "
        "where id = ? and "
        "    (sta in (IN_HOUSE, RESERVED, LEFT_ACCOUNT_OPEN) or "
        "     exists (select 1 from account where accnt = stay.id and coalesce(close_flag, '') = ''))",
        {line["accnt"]});
    if (!acceptsPostings) {
        const bool hasLeft =
            call.database.queryBool("select sta = CHECKED_OUT from master_base where id = ?", {line["accnt"]});
        throw CallRejected{hasLeft ? call.localized("宾客已离店。如需入账，请先撤销结账",
                                                    "The guest has checked out. Undo the check-out first, then post")
                                   : call.localized("该账户不能入账", "Nothing can be posted to this account")};
    }
    chargeMemberCard(call, line);
    return postFolioLine(call, line);
}

// Returns the folio lines of a stay, and those of the linked rooms unless `onlyThisRoom` is true.
Container listAccountByAccntWithPage(Call &call, double stay, bool onlyThisRoom, bool onlyOpenLines, int firstRow,
                                     int pageSize)
{
    QString roomCondition("stay.id = requested.id or stay.master_id = requested.master_id");
    if (!onlyThisRoom)
        roomCondition += " or (stay.link_id > 0 and stay.link_id = requested.link_id)";
    QString fromAndWhereSql = "from account line "
                              "join master_base stay on stay.id = line.accnt "
                              "join master_base requested on requested.id = :stay "
                              "where (" +
                              roomCondition + ')';
    if (onlyOpenLines)
        fromAndWhereSql += " and coalesce(line.close_flag, '') = ''";
    Container answer;
    answer.totalRows = call.database.queryValue("select count(*) " + fromAndWhereSql, {stay}).toInt();
    answer.firstResult = firstRow;
    answer.maxResults = pageSize;
    constexpr int unlimited = -1; // in SQLite
    answer.results = call.database.queryRowsWithFieldNames(
        // `trans_accnt` is the account to which the line was transferred, or from which it came.
        "select line.*, (select rmno from master_base where id = line.trans_accnt) as trans_rmno " + fromAndWhereSql +
            " order by line.gen_date, line.id limit :page_size offset :first_row",
        {stay, pageSize > 0 ? pageSize : unlimited, firstRow});
    return answer;
}

Money wholeDayPrice(const QVariant &stay) { return value(stay, "price").toDouble(); }
Money halfDayPrice(const QVariant &stay) { return value(stay, "price").toDouble() / 2; }

// The client sends the accounts in the field `arrangeCode`.
QStringList accountsToCharge(const QVariantMap &request)
{
    return value(request, "fixedCharge.arrangeCode").toString().split(u',', Qt::SkipEmptyParts);
}

// Returns the rooms that addRoomCharge() would charge, with their prices.
QVariantList preAddRoomCharge(Call &call, const QVariantMap &request)
{
    QVariantList rooms;
    for (const auto &account : accountsToCharge(request))
        for (const auto &stay :
             call.database.queryRowsWithFieldNames("select stay.rmno, tonight_price.price, guest.name "
                                                   "from master_base stay "
                                                   "join tonight_price on tonight_price.id = stay.id "
                                                   "join master_guest guest on guest.id = stay.id "
                                                   "where stay.id = ? and stay.sta = IN_HOUSE",
                                                   {account}))
            rooms.append(QVariantMap{{"rmno", value(stay, "rmno")},
                                     {"name", value(stay, "name")},
                                     {"wholeDay", wholeDayPrice(stay).toDouble()},
                                     {"halfDay", halfDayPrice(stay).toDouble()}});
    return rooms;
}

// Lists the rooms of a reservation with their sums. The client requests the lines of a room separately.
QVariantList listResrvAllAccount(Call &call, double reservation, bool onlyOpenLines)
{
    auto rooms = call.database.queryRowsWithFieldNames(
        "select stay.rmno, total(line.charge) as charge, total(line.pay) as pay, "
        "    count(*) filter (where line.arrange_code < PAYMENT_CODES) as charge_num, "
        "    count(*) filter (where line.arrange_code >= PAYMENT_CODES) as pay_num "
        "from party "
        "join master_base stay using (id) "
        "left join account line on line.accnt = stay.id and "
        "    (not :only_open_lines or coalesce(line.close_flag, '') = '') "
        "where party.accnt = :reservation "
        "group by stay.rmno",
        {onlyOpenLines, reservation});
    for (auto &room : rooms) {
        auto row = room.toMap();
        row["children"] = QVariantList{QVariantMap{{"id", "Loading"}}}; // so that the client can expand the row
        room = row;
    }
    return rooms;
}

QVariantList listResrvRmnoAccount(Call &call, double reservation, const QString &rmno, bool onlyOpenLines)
{
    QVariantList lines;
    for (const auto &line : call.database.find<Account>("accnt in (select id from party join master_base using (id) "
                                                        "          where accnt = :reservation and rmno = :room) and "
                                                        "    (not :only_open_lines or coalesce(close_flag, '') = '') "
                                                        "order by gen_date, id",
                                                        {reservation, rmno, onlyOpenLines}))
        lines.append(QVariantMap{{"id", line.id.toDouble()}, {"account", QVariant::fromValue(line)}});
    return lines;
}

// Charges one room or all linked rooms. Returns "SUCCESS", or a message for the user.
QString addRoomCharge(Call &call, const QVariantMap &request)
{
    const auto accounts = accountsToCharge(request);
    // `amount` is the number of days: 0 stands for half a day, 1 for a whole day.
    const bool isHalfDay = value(request, "fixedCharge.amount").toDouble() == 0;
    constexpr auto halfDayCode = "1010", halfDayMode = "H", wholeDayMode = "D";
    const auto code = isHalfDay ? halfDayCode : readHotelOption(call, "audit", "ta_code_for_room_fee");
    for (const auto &account : accounts) {
        const auto stay =
            call.database.queryRowWithFieldNames("select * from master_base join tonight_price using (id) "
                                                 "where id = ? and sta = IN_HOUSE",
                                                 {account});
        if (!stay.isValid())
            return call.localized("客人不在店", "The guest is not in house");
        postFolioLine(call, {{"accnt", value(stay, "id")},
                             {"taCode", code},
                             {"rmpostMode", isHalfDay ? halfDayMode : wholeDayMode},
                             {"charge", (isHalfDay ? halfDayPrice(stay) : wholeDayPrice(stay)).toDouble()}});
    }
    return "SUCCESS";
}

// Voucher numbers begin with the date: 2401150042.
QString voucherPrefix() { return QDate::currentDate().toString("yyMMdd"); }
int lastVoucherNumber(Call &call)
{
    return call.database
        .queryValue("select max(substr(ta_no, length(:prefix) + 1) + 0) from account where ta_no like :prefix || '%'",
                    {voucherPrefix()})
        .toInt();
}

// Gives a line the next voucher number.
QVariant updateAccountTano(Call &call, double line)
{
    const auto number = QString::number(lastVoucherNumber(call) + 1).rightJustified(4, u'0');
    call.database.run("update account set ta_no = ? where id = ?", {voucherPrefix() + number, line});
    return call.database.queryRowWithFieldNames("select * from account where id = ?", {line});
}

// Charges a payment by phone. To simulate a guest without money, rejects pay codes that end in 13.
double scanAndCharge(Call &call, const QVariantMap &line, const QString &phoneCode)
{
    const bool hasNoMoney = phoneCode.endsWith("13");
    if (hasNoMoney)
        throw CallRejected{call.localized("余额不足", "The guest's account has no money")};
    return saveAccount(call, line);
}

// Saves a pre-authorisation, which is an amount that is held on a guest's card.
void saveAccredit(Call &call, int kind, QVariantMap accredit, const QString &, double stay)
{
    constexpr int memberCard = 1, memberCardOfOtherVendor = 4;
    if (kind == memberCard || kind == memberCardOfOtherVendor)
        requireCardBalance(call, accredit["cardNo"], accredit["amount"].toDouble());
    accredit.insert({{"accnt", stay}, {"createBizDate", call.hotel.businessDate()}});
    call.database.upsert("accredit", accredit);
}

// Returns the data for the header of a bill, with the names that the client expects.
QVariant getMasterObj(Call &call, const QVariantMap &request)
{
    return call.database.queryRowWithFieldNames(
        "select guest.name as master_name, guest.name2 as master_name2, '' as guest_address, "
        "    company.name as company_name, company.name2 as company_name2, group_guest.name as group_name, "
        "    group_guest.name2 as group_name2, stay.rmno, stay.id as accnt, stay.arr, stay_end.dep, "
        "    stay.member_no as card_no, card.card_type, card.card_level, card.charge as card_charge, "
        "    card.pay - card.charge as card_balance, room_type.descript as rm_type_ch, "
        "    room_type.descript_en as rm_type_en, stay.adult as persons, stay.real_rate as rate, "
        "    (select group_concat(distinct linked.rmno) from party "
        "     join master_base linked using (id) "
        "     where party.accnt = stay.id and is_linked and linked.rmno <> '') as link_rmno, "
        "    guest.sex, guest.id_code, guest.id_no, stay.remark as master_remark, stay.pay - stay.charge as bla, "
        "    stay.pay - stay.charge as bla_value, stay.pay as pre, now() as gen_date "
        "from master_base stay "
        "join stay_end on stay_end.id = stay.id "
        "join master_guest guest on guest.id = stay.id "
        // A stay can have a company, a travel agent and a booking centre (`source_id`). Most have only one of them: the
        // other ids are 0.
        "left join company_base company on company.id = max(stay.company_id, stay.agent_id, stay.source_id) "
        "left join master_guest group_guest on group_guest.id = stay.grp_accnt "
        "left join card_sum card on card.card_no = stay.member_no "
        "left join room_type on room_type.code = stay.rmtype "
        "where stay.id = ?",
        {request["accnt"]});
}

} // namespace

CallHandlers folioCallHandlers()
{
    return {
        {"fAccountFacade.findPreAccountInfo", createAccountSummaryHandler("select ?1")},
        {"fAccountFacade.findPreAccountInfoLink", createAccountSummaryHandler("select id from party where accnt = ?1")},
        {"fAccountFacade.updateTaremark", runSql("update account set ta_remark = ?2 where id = ?1")},
        {"fAccountFacade.updateHistoryTaremark", runSql("update account set ta_remark = ?2 where id = ?1")},
        {"fAccountFacade.saveAccount", saveAccount},
        {"fAccountFacade.transAccountCreditToMB", [](Call &call, Ignored, Ignored, double reservation,
                                                     double stay) { moveFolioLines(call, reservation, stay); }},
        {"fAccountFacade.updateAccountTano", updateAccountTano},
        // Returns the last voucher number.
        {"superSystemFacadeService.findSysExtraId",
         [](Call &call, Ignored, Ignored, const QString &sequence) {
             return QVariantMap{{"code", sequence}, {"posCur", lastVoucherNumber(call)}, {"posInterval", 1}};
         }},
        {"fAccountFacade.findAccountById", returnRow("select * from account where id = ?1")},
        {"fAccountFacade.findAccountHistoryById", returnRow("select * from account where id = ?1")},
        {"fAccountFacade.listAccountByAccntWithPage", listAccountByAccntWithPage},
        {"fAccountFacade.listAccountByAccnt",
         [](Call &call, double stay, bool thisRoom, bool openLines) {
             constexpr int firstRow = 0, allRows = 0;
             return listAccountByAccntWithPage(call, stay, thisRoom, openLines, firstRow, allRows).results;
         }},
        // The practice hotel stores archived lines in the same tables as current ones.
        {"fAccountFacade.listAccountHistoryByAccntWithPage", listAccountByAccntWithPage},
        {"fAccountFacade.listResrvAllAccount", listResrvAllAccount},
        {"fAccountFacade.listResrvAllAccountHistory", listResrvAllAccount},
        {"fAccountFacade.listResrvRmnoAccount", listResrvRmnoAccount},
        {"fAccountFacade.listResrvRmnoAccountHistory", listResrvRmnoAccount},
        // Returns the accounts of the linked rooms twice. The client displays the first list, and charges the accounts
        // in the second one.
        {"fAccountFacade.listGroupAccnts",
         returnCell("select group_concat(id) || '|' || group_concat(id) from party where accnt = ?1")},
        {"fAccountFacade.listFixedCharge",
         returnRows("select * from fixed_charge where accnt_type = ?3 and accnt = ?4")},
        {"fAccountFacade.listCodeTransactionAndArticle",
         returnRows("select code as tacode, descript, descript_en from code_transaction "
                    "where arrange_code < PAYMENT_CODES and is_halt = 'F'")},
        {"fAccountSubFacade.addRoomCharge", addRoomCharge},
        {"fAccountSubFacade.preAddRoomCharge", preAddRoomCharge},
        {"fAccountFacade.scanAndCharge", scanAndCharge},
        // Remembers how the guest has paid the deposit, which is line ?2.
        {"accountSubFacade.updateMasterPayway",
         runSql("update master_base set pay_code = (select ta_code from account where id = ?2) where id = ?1")},
        {"accountSubFacade.getMasterObj", getMasterObj},
        {"accreditFacadeService.saveAccredit", saveAccredit},
        {"accreditFacadeService.updateAccredit",
         [](Call &call, const QString &, const QVariantMap &accredit) { call.database.upsert("accredit", accredit); }},
        // Links the card payments and the signed slips to a settlement.
        {"fyFacadeService.updateAccreditCloseId",
         [](Call &call, const QStringList &ids, double closeId) {
             for (const auto &id : ids)
                 call.database.run("update accredit set close_id = ? where id = ?", {closeId, id});
         }},
        {"fyFacadeService.updateSignCloseId",
         [](Call &call, const QStringList &signs, double closeId) {
             // Each slip is linked only once, even if the client repeats the call after a slow reply.
             for (const auto &sign : signs)
                 call.database.run("insert into card_slip(sign, close_id) "
                                   "select :sign, :close_id "
                                   "except select sign, close_id from card_slip",
                                   {sign, closeId});
         }},
        // Marks a card payment as cancelled at the terminal.
        {"fyFacadeService.updateCancelAccount", runSql("insert into cancelled_card_payment values (?1)")},
        {"fyFacadeService.updateCancelAccredit", runSql("insert into cancelled_card_payment values (?1)")},
        // Links signed slips to a line of a folio.
        {"fyFacadeService.updateMisposConfig",
         [](Call &call, const QStringList &, const QStringList &signs, double line) {
             for (const auto &sign : signs)
                 call.database.run("insert into card_slip(sign, line) values (?, ?)", {sign, line});
         }},
        {"masterFacadeService.listAccreditTagR",
         returnRows("select * from accredit where accnt = ?1 and accnt_type = ?2 and tag = HELD")},

        // Returns the payments that the user has received today, as a text with three sums: by card, in cash and in
        // other ways. The codes of card payments begin with 91, those of cash payments with 90.
        {"fAccountFacade.findCashInfo",
         [](Call &call) {
             return call.database.queryValue(
                 "select printf('%.2f,%.2f,%.2f', total(iif(ta_code like '91%', pay, 0)), "
                 "              total(iif(ta_code like '90%', pay, 0)), total(iif(ta_code > '92', pay, 0))) "
                 "from received_payment "
                 "join business_day using (biz_date) "
                 "where create_user = ?",
                 {call.session->userCode});
         }},
        {"accountCashierLogFacadeService.findOpenCashierStatus",
         [](Call &call, Ignored, Ignored, const QString &user) {
             return call.database.queryBool("select 1 from open_cashier where user_code = ?", {user});
         }},
        {"accountCashierLogFacadeService.updateOpenCahsier",
         runSql("insert or ignore into open_cashier(user_code, cashier) values (?3, ?5)")},
        {"accountCashierLogFacadeService.updateCloseCahsier",
         [](Call &call, Ignored, Ignored, const QString &user, const QString &, const QString &shift) {
             const bool hasOpenedOtherShift = call.database.queryBool(
                 "select 1 from open_cashier where user_code = ? and cashier <> ?", {user, shift});
             if (hasOpenedOtherShift)
                 throw CallRejected{call.localized("该用户在别的班次", "This user works in another shift")};
             call.database.run("delete from open_cashier where user_code = ?", {user});
         }},
        {"accountCashierLogFacadeService.checkUserPassword",
         [](Call &call, Ignored, Ignored, const QString &user, const QString &password) {
             if (!call.hotel.isCorrectPassword(user, password))
                 throw CallRejected{call.localized("密码不正确", "The password is wrong")};
         }},
    };
}
