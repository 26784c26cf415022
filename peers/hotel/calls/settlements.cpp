#include "stays.h"

#include "hotel/folio/folio_operation_parameters.h"
#include "hotel/folio/folio_summary.h"

// The practice hotel simulates the hotel's server for tests. This file contains its methods for settling folios and
// checking out guests.
//
// The folio of a guest is the list of charges and payments, whose lines are in the table `account`. A settlement closes
// lines whose sum is zero. A line is open while its `close_flag` is empty.
//
// For the SQL, see hotel_database.h (tables), opening/views.sql (views) and sql_codes.cpp (codes such as IN_HOUSE).

int nextSettlementNumber(Call &call)
{
    // The settlements of a new practice hotel only have numbers in `account` and `departure`.
    return call.database
        .queryValue("insert into settlement "
                    "select coalesce(max(id), 0) + 1 "
                    "from (select id from settlement "
                    "      union all select close_id from account "
                    "      union all select close_id from departure) "
                    "returning id")
        .toInt();
}

// Keeps the data that a card terminal wrote into the remark, because refunds need it to find the payment.
QString appendToLineRemark(const QString &existing, const QString &remark)
{
    auto lineRemark = LineRemark::parse(existing);
    lineRemark.userText = (lineRemark.userText + ' ' + remark).trimmed();
    return lineRemark.fullText();
}

namespace {

// Returns the accounts of all guests who share the rooms of these accounts, separated by commas. Guests who have
// arrived settle together, and those who are still expected settle separately. Returns "0" if there is no account.
QString accountsOfSharers(Call &call, const QList<Num> &accounts)
{
    return call.database
        .queryValue(QStringLiteral("select coalesce(group_concat(distinct sharer.id), 0) "
                                   "from master_base stay "
                                   "join master_base sharer on sharer.master_id = stay.master_id and "
                                   "    sharer.sta <> DELETED and (sharer.sta = RESERVED) = (stay.sta = RESERVED) "
                                   "where stay.id in (%1)")
                        .arg(FolioOperationParameters::joinIds(accounts)))
        .toString();
}

// Returns an SQL condition for the lines of a request: the selected ones, or all open lines of its accounts.
QString requestedLinesSql(Call &call, const FolioOperationParameters &request)
{
    if (!request.lineIds.isEmpty())
        return "id in (" + FolioOperationParameters::joinIds(request.lineIds) + ')';
    return "coalesce(close_flag, '') = '' and accnt in (" + accountsOfSharers(call, request.accounts) + ')';
}

// Rejects the call if one of the lines isn't open.
QList<Account> loadOpenLines(Call &call, const QList<Num> &ids)
{
    const auto lines = call.database.find<Account>("id in (" + FolioOperationParameters::joinIds(ids) +
                                                   ") and coalesce(close_flag, '') = '' order by id");
    if (ids.isEmpty() || lines.size() != ids.size())
        throw CallRejected{call.localized("有账目已结账、已冲账或已转出，请刷新后再试",
                                          "Some entries are settled, reversed or transferred already")};
    return lines;
}

void postLineCopy(Call &call, Account line)
{
    line.id = {}; // saves the copy as a new line
    line.taNo.clear();
    line.rmpostMode.clear(); // only the original line pays for the night
    postFolioLine(call, toMap(QVariant::fromValue(line)));
}

Account createReversalLine(Account line)
{
    line.charge = Money(0) - line.charge;
    line.pay = Money(0) - line.pay;
    return line;
}

// Posts the charges that are due on departure: the hours of a day use, or a night that wasn't charged at the night
// audit, with its extras.
void postChargesDueOnDeparture(Call &call, const QString &accounts)
{
    postDueCharges(call, "d.on_leaving and d.accnt in (" + accounts + ')'); // `d` is a charge that is due
}

// Returns the sums of the charges and the payments, such as "300.00,250.00". If the request is about whole accounts,
// first posts the charges that are due on departure.
QString getChargeAndPay(Call &call, const AccountDto &account)
{
    const auto request = FolioOperationParameters::fromAccountDto(account);
    const bool isWholeAccount = request.lineIds.isEmpty(); // the guest is about to leave
    if (isWholeAccount)
        postChargesDueOnDeparture(call, accountsOfSharers(call, request.accounts));
    return call.database
        .queryValue("select printf('%.2f,%.2f', total(charge), total(pay)) from account where " +
                    requestedLinesSql(call, request))
        .toString();
}

void requireZeroBalance(Call &call, const QString &linesCondition)
{
    const auto balance =
        call.database.queryValue("select round(total(charge) - total(pay), 2) from account where " + linesCondition)
            .toDouble();
    if (balance != 0)
        throw CallRejected{call.localized("账未结平，余额 ", "Not settled: the balance is ") +
                           QString::number(balance, 'f', 2)};
}

// These functions return the questions that the user has to answer before the accounts are checked out.
QStringList earlyDepartureQuestions(Call &call, const QString &accounts)
{
    const auto rooms = call.database.queryRows(
        "with room as ("
        "    select stay.rmno, julianday(date(until)) - julianday(date('now', 'localtime')) as nights "
        "    from master_base stay "
        "    join room_stay using (id) "
        "    where stay.rmno <> '' and stay.rsv_class <> DAY_USE and id in (" +
        accounts +
        ")) "
        "select rmno, cast(nights as int) as nights from room where nights > 0");
    QStringList questions;
    for (const auto &room : rooms) {
        const auto nights = value(room, "nights");
        questions.append(value(room, "rmno").toString() + call.localized(" 房还有 ", " is booked for ") +
                         nights.toString() +
                         call.localized(" 晚未住。", nights.toInt() == 1 ? " more night." : " more nights."));
    }
    return questions;
}

QStringList houseAccountQuestions(Call &call, const QString &accounts)
{
    const auto openHouseAccounts =
        call.database.queryRows("select guest.name, date(stay.dep) as day "
                                "from master_base stay "
                                "join master_guest guest using (id) "
                                "where stay.rsv_class = HOUSE_ACCOUNT and stay.sta = IN_HOUSE and "
                                "    date(stay.dep) > date('now', 'localtime') and stay.id in (" +
                                accounts + ')');
    QStringList questions;
    for (const auto &account : openHouseAccounts)
        questions.append(
            value(account, "name").toString() + call.localized(" 的账户有效至 ", ": this account runs until ") +
            value(account, "day").toString() + call.localized("，结账后即关闭。", ", and would be closed now."));
    return questions;
}

// All guests of a room check out together. Warns about each guest whom the user hasn't selected.
QStringList sharerQuestions(Call &call, const QString &accounts, const QList<Num> &requestedAccounts)
{
    const auto selected = FolioOperationParameters::joinIds(requestedAccounts);
    // No warning is needed if the guest was booked to leave by now, together with the main guest.
    const auto leavesAsPlanned =
        "main.id in (" + selected + ") and date(stay.dep) <= min(date(main.dep), date('now', 'localtime'))";
    const auto otherGuests = call.database.queryRows(
        "select stay.rmno, guest.name, "
        "    iif(date(stay.dep) > date('now', 'localtime'), date(stay.dep), '') as booked_until "
        "from master_base stay "
        "join master_guest guest on guest.id = stay.id "
        "join master_base main on main.id = stay.master_id "
        "where stay.sta = IN_HOUSE and stay.id in (" +
        accounts + ") and stay.id not in (" + selected + ") and not (" + leavesAsPlanned + ')');
    QStringList questions;
    for (const auto &guest : otherGuests) {
        const auto bookedUntil = value(guest, "booked_until").toString();
        const auto question =
            bookedUntil.isEmpty()
                ? call.localized(" 同时离店。", " leaves as well.")
                : call.localized("（订至 %1）同时离店。", " leaves as well, and has booked until %1.").arg(bookedUntil);
        questions.append(value(guest, "rmno").toString() + ' ' + value(guest, "name").toString() + question);
    }
    return questions;
}

QStringList getCheckOutPromp(Call &call, const AccountDto &request)
{
    const auto requestedAccounts = FolioOperationParameters::fromAccountDto(request).accounts;
    const auto accounts = accountsOfSharers(call, requestedAccounts);
    return earlyDepartureQuestions(call, accounts) + houseAccountQuestions(call, accounts) +
           sharerQuestions(call, accounts, requestedAccounts);
}

constexpr int noSettlement = 0; // the guests have left without paying

// Checks out the accounts. Their rooms become free and have to be cleaned. `newStatus` depends on whether the guests
// have paid.
void checkOutAccounts(Call &call, const QString &accounts, const QString &newStatus, int settlement)
{
    call.database.run("insert into departure(close_id, accnt, sta, dep) select ?, id, sta, dep from master_base "
                      "where sta in (IN_HOUSE, LEFT_ACCOUNT_OPEN) and id in (" +
                          accounts + ')',
                      {settlement});
    const auto occupiedRooms = call.database.queryValue(
        "select group_concat(distinct rmno) from master_base where sta = IN_HOUSE and id in (" + accounts + ')');
    // Guests who have paid get back the amounts that are still held on their members' cards.
    if (newStatus == StaySta::CHECKED_OUT)
        call.database.run("update accredit set tag = RELEASED where id in (select id from card_hold) and accnt in (" +
                          accounts + ')');
    call.database.run("update master_base set dep = iif(sta = IN_HOUSE, now(), dep), sta = ? "
                      "where sta in (IN_HOUSE, LEFT_ACCOUNT_OPEN) and id in (" +
                          accounts + ')',
                      {newStatus});
    markRoomsVacated(call, occupiedRooms.toString());
    for (const auto &account : accounts.split(u','))
        reselectMainGuest(call, account.toDouble());
}

// Returns the number of the settlement. `linesCondition` is an SQL condition for its lines.
int settleLines(Call &call, const QString &linesCondition)
{
    requireZeroBalance(call, linesCondition);
    const auto number = nextSettlementNumber(call);
    call.database.run("update account set close_flag = SETTLED, close_id = ?, modify_datetime = now() where " +
                          linesCondition,
                      {number});
    return number;
}

double checkOut(Call &call, const Account &, const QString &accountIds)
{
    const FolioOperationParameters request{.accounts = FolioOperationParameters::parseIds(accountIds)};
    const auto accounts = accountsOfSharers(call, request.accounts);
    // Guests who have left without paying are also checked out once they pay.
    const bool canCheckOut = call.database.queryBool("select 1 from master_base "
                                                     "where sta in (IN_HOUSE, LEFT_ACCOUNT_OPEN) and id in (" +
                                                     accounts + ')');
    if (!canCheckOut) {
        // All guests have already paid and left, or never arrived. Settles the lines that are still open, such as a
        // late charge or the deposit of a cancelled reservation.
        const bool hasOpenLines =
            call.database.queryBool("select 1 from account where " + requestedLinesSql(call, request));
        if (hasOpenLines)
            return settleLines(call, requestedLinesSql(call, request));
        // The client may repeat the check-out because its reply was lost.
        const auto closeId =
            call.database.queryValue("select max(close_id) from departure where accnt in (" + accounts + ')');
        if (closeId.toInt() > 0)
            return closeId.toDouble();
        throw CallRejected{call.localized("客人不在店", "The guest is not in house")};
    }
    const auto number = settleLines(call, requestedLinesSql(call, request));
    checkOutAccounts(call, accounts, StaySta::CHECKED_OUT, number);
    return number;
}

// Settles the selected lines of a guest who stays on.
double anticipatedCheckOut(Call &call, const AccountDto &account)
{
    const auto request = FolioOperationParameters::fromAccountDto(account);
    loadOpenLines(call, request.lineIds); // rejects lines that aren't open any more
    return settleLines(call, requestedLinesSql(call, request));
}

void checkOutUnpaid(Call &call, const AccountDto &request)
{
    const auto accounts = accountsOfSharers(call, FolioOperationParameters::fromAccountDto(request).accounts);
    postChargesDueOnDeparture(call, accounts);
    checkOutAccounts(call, accounts, StaySta::LEFT_ACCOUNT_OPEN, noSettlement);
}

// Posts the charges that are due on departure. Returns the accounts and their balance, which an online marketplace pays
// later.
QVariantMap prepareMarketplaceCheckOut(Call &call, Ignored, Ignored, double stay)
{
    requireMarketplaceGuarantee(call, stay);
    const auto accounts = accountsOfSharers(call, {stay});
    postChargesDueOnDeparture(call, accounts);
    return {{"accounts", accounts},
            {"balance", call.database.queryValue("select round(total(charge) - total(pay), 2) from account "
                                                 "where coalesce(close_flag, '') = '' and accnt in (" +
                                                 accounts + ')')}};
}

void checkOutThroughMarketplace(Call &call, Ignored, Ignored, double stay, const QString &accounts, double balance)
{
    const auto bill = prepareMarketplaceCheckOut(call, {}, {}, stay);
    if (bill["accounts"] != accounts || bill["balance"].toDouble() != balance)
        throw CallRejected{call.localized("账目已变动，请刷新后再试", "The bill has changed meanwhile")};
    if (balance != 0) {
        const auto receivablePaymentCode =
            call.database.queryValue("select code from code_transaction where cat_posting = 'TA'");
        constexpr auto marketplaceAccount = "CAR806"; // Account::receivableNumberPrefix and the receivable account
        postFolioLine(
            call,
            {{"accnt", stay}, {"taCode", receivablePaymentCode}, {"cardNo", marketplaceAccount}, {"pay", balance}});
    }
    checkOut(call, {}, Num(stay).toString());
}

// Rejects the undo of a settlement if one of its guests has left since, because the folio of that guest would no longer
// be settled. A settlement can include several rooms, and one room can pay for another.
void requireNoLaterDeparture(Call &call, double settlement)
{
    const auto departed =
        call.database.queryRow("select trim(stay.rmno || ' ' || guest.name) as name, stay.sta "
                               "from account line "
                               "join master_base stay on stay.id = line.accnt "
                               "join master_guest guest on guest.id = stay.master_id "
                               "where line.close_id = :settlement and line.close_flag = SETTLED and "
                               "    exists (select 1 from departure "
                               "            where departure.accnt = stay.id and "
                               "                (departure.close_id > :settlement or "
                               // The guest has left without paying, later than this settlement.
                               "                 (departure.close_id = 0 and stay.dep > line.modify_datetime))) "
                               "group by stay.master_id "
                               "having round(total(line.charge) - total(line.pay), 2) <> 0",
                               {settlement});
    if (!departed.isValid())
        return;
    const bool hasLeftUnpaid = value(departed, "sta") == QVariant(StaySta::LEFT_ACCOUNT_OPEN);
    throw CallRejected{
        value(departed, "name").toString() +
        (hasLeftUnpaid
             ? call.localized(" 之后已挂账离店，请先重新入住", " has left unpaid since: check them in again first")
             : call.localized(" 之后已离店，请先撤销其结账", " has left since: undo that check-out first"))};
}

// Undoes a settlement, and the check-out of its guests.
void revocationCheckOut(Call &call, const AccountDto &request)
{
    const auto number = FolioOperationParameters::fromAccountDto(request).closeId.toDouble();
    // A guest who has left without paying has a departure with the number 0.
    const bool isKnown = call.database.queryBool("select 1 from account where close_id = ?1 and close_flag = SETTLED "
                                                 "union select 1 from departure where close_id = ?1 and ?1 > 0",
                                                 {number});
    if (!isKnown)
        throw CallRejected{call.localized("没有这次结账", "There is no such settlement")};
    requireNoLaterDeparture(call, number);
    call.database.run("update account set close_flag = '', close_id = null where close_id = ? and close_flag = SETTLED",
                      {number});
    call.database.run("update master_base set sta = departure.sta, dep = departure.dep "
                      "from departure "
                      "where departure.accnt = master_base.id and departure.close_id = ?",
                      {number});
    // Rejects the undo if another guest has the room on one of the nights.
    for (const auto &stay :
         call.database.queryRows("select accnt as id from departure where close_id = ? and sta = IN_HOUSE", {number}))
        restoreRoomAndPrices(call, value(stay, "id").toDouble());
    call.database.run("delete from departure where close_id = ?", {number});
}

// Posts a reversal for each of the lines. The lines and their reversals are closed, so that they aren't part of a later
// settlement.
void reverseLines(Call &call, const QStringList &lines, const QString &, const QString &reason)
{
    const auto number = nextSettlementNumber(call);
    for (const auto &line : loadOpenLines(call, FolioOperationParameters::parseIds(lines.join(u',')))) {
        auto reversal = createReversalLine(line);
        reversal.genDate = reversal.createDatetime = QDateTime::currentDateTime();
        reversal.actFlag = Account::Reversal;
        reversal.closeFlag = Account::CancelledOut;
        reversal.closeId = number;
        reversal.reason = reason;
        chargeMemberCard(call, toMap(QVariant::fromValue(reversal))); // refunds a payment by member card
        postLineCopy(call, reversal);
        call.database.run("update account set act_flag = REVERSED, close_flag = CANCELLED_OUT, close_id = ? "
                          "where id = ?",
                          {number, line.id.toDouble()});
    }
}

// `actFlag` of a transferred line, and `transFlag` of the new line and of the original one.
constexpr QLatin1String transferredLine{"LT"}, fromOtherAccount{"FM"}, toOtherAccount{"TO"};

// Moves lines to another account: posts a copy there, and a reversal here. The line and its reversal are closed.
void transferLines(Call &call, const QString &, const QString &to, const QString &, int, const QString &reason,
                   const QStringList &lines, const QString &remark)
{
    const auto target =
        call.database.first<MasterBase>("id = ? and sta in (IN_HOUSE, RESERVED, LEFT_ACCOUNT_OPEN)", {to})
            .value_or(MasterBase());
    if (target.isNew())
        throw CallRejected{call.localized("对方账户不能入账", "Nothing can be posted to the other account")};
    const auto number = nextSettlementNumber(call);
    for (const auto &line : loadOpenLines(call, FolioOperationParameters::parseIds(lines.join(u',')))) {
        if (line.accnt == target.id)
            throw CallRejected{call.localized("账目已在该账户", "The entry is on that account already")};
        auto newLine = line;
        newLine.accnt = target.id;
        newLine.rmno = target.rmno;
        newLine.actFlag = transferredLine;
        newLine.transFlag = fromOtherAccount;
        newLine.transAccnt = line.accnt;
        newLine.reason = reason;
        newLine.taRemark = appendToLineRemark(line.taRemark, remark);
        postLineCopy(call, newLine);
        auto reversal = createReversalLine(line);
        reversal.actFlag = transferredLine;
        reversal.transFlag = toOtherAccount;
        reversal.transAccnt = target.id;
        reversal.closeFlag = Account::CancelledOut;
        reversal.closeId = number;
        reversal.reason = reason;
        postLineCopy(call, reversal);
        call.database.run("update account set act_flag = ?, trans_flag = ?, trans_accnt = ?, "
                          "    close_flag = CANCELLED_OUT, close_id = ? "
                          "where id = ?",
                          {transferredLine, toOtherAccount, target.id.toDouble(), number, line.id.toDouble()});
    }
}

// Moves a part of a line's amount to a new line.
void splitAccount(Call &call, const AccountDto &account)
{
    const auto request = FolioOperationParameters::fromAccountDto(account);
    const auto line = loadOpenLines(call, {request.lineToSplit.id}).first();
    // The client may have repeated the request, or shown an outdated amount.
    if (line.charge != request.lineToSplit.charge || line.pay != request.lineToSplit.pay)
        throw CallRejected{call.localized("账目已变动，请刷新后再试", "The entry has changed meanwhile")};
    const Money amount = line.isPayment() ? line.pay : line.charge;
    const auto splitAmount = request.splitAmount;
    const bool hasSameSign = (splitAmount < Money(0)) == (amount < Money(0));
    const bool isSmaller = std::abs(splitAmount.cents()) < std::abs(amount.cents());
    if (splitAmount == Money(0) || !hasSameSign || !isSmaller)
        throw CallRejected{call.localized("拆分金额应小于原金额", "The part must be smaller than the entry")};
    // The new line keeps the date, the shift and the user of the original one. It isn't posted with postFolioLine(). If
    // a company pays it, that function would add the amount to the company's account a second time.
    auto newLine = line;
    auto &newAmount = line.isPayment() ? newLine.pay : newLine.charge;
    newAmount = splitAmount;
    newLine.id = {};
    newLine.taNo.clear();
    newLine.splitFlag = "T";
    newLine.splitUser = call.session->userCode;
    newLine.splitCashier = call.session->shift;
    const auto id = call.database.upsert("account", toMap(QVariant::fromValue(newLine))); // sets the current user
    call.database.run("update account set create_user = ? where id = ?", {line.createUser, id});
    const QString amountColumn(line.isPayment() ? "pay" : "charge");
    call.database.run("update account set " + amountColumn + " = ?, split_flag = 'T' where id = ?",
                      {(amount - splitAmount).toDouble(), line.id.toDouble()});
}

} // namespace

CallHandlers settlementCallHandlers()
{
    return {
        {"accountSubFacade.getChargeAndPay", getChargeAndPay},
        {"accountSubFacade.getCheckOutPromp", getCheckOutPromp},
        {"accountSubFacade.checkOut", checkOut},
        {"accountSubFacade.anticipatedCheckOut", anticipatedCheckOut},
        {"accountSubFacade.addRoomChargeAndsuspend", checkOutUnpaid},
        {"accountSubFacade.revocationCheckOut", revocationCheckOut},
        {"fAccountSubFacade.findTaoBaoFaceResrvListAndBalance", prepareMarketplaceCheckOut},
        {"fAccountSubFacade.updateCheckOutTaoBaoFace", checkOutThroughMarketplace},
        {"accountSubFacade.splitAccount", splitAccount},
        {"fAccountFacade.balanceAccountReason", reverseLines},
        {"fAccountFacade.transferAccount", transferLines},
        {"fAccountFacade.listAccountClose",
         // Returns the settlements of an account. The sums include all accounts that were settled together, and
         // `guests` is the number of guests who checked out. If nothing was on their accounts, the settlement has no
         // lines.
         returnRows(
             "with closed as ("
             "    select close_id from account where close_flag = SETTLED and accnt = ?1 "
             "    union select close_id from departure where close_id > 0 and accnt = ?1) "
             "select closed.close_id, max(line.modify_datetime) as gen_date, round(total(line.charge), 2) as charge, "
             "    round(total(line.pay), 2) as pay, "
             "    (select count(*) from departure where close_id = closed.close_id and sta = IN_HOUSE) as guests "
             "from closed "
             "left join account line on line.close_id = closed.close_id and line.close_flag = SETTLED "
             "group by closed.close_id "
             "order by closed.close_id")},
    };
}
