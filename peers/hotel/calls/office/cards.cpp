#include "practice_hotel.h"

#include "hotel/member/card_account.h"

// The practice hotel simulates the hotel's server for tests.
//
// In SQL statements, names such as CAPTURED stand for codes: see sql_codes.h.

namespace {

// An account on a member's card. It contains money or prepaid uses, such as ten visits to the spa.
using StoredValueAccount = CardAccountMaster;

std::optional<StoredValueAccount> findCardAccount(Call &call, const QString &condition, const QVariantList &values)
{
    const auto rows =
        call.database.queryRowsWithFieldNames("select * from card_account_sum where " + condition, values);
    return rows.isEmpty() ? std::nullopt : std::optional(toRecord<StoredValueAccount>(rows.first()));
}

std::optional<StoredValueAccount> findMainCardAccount(Call &call, const QString &card)
{
    return findCardAccount(call, "card_id = ? and tag = 'BASE'", {card});
}

// Returns an account of a member's card. Rejects the call if the account doesn't exist or is closed, or if the card was
// reported lost.
StoredValueAccount requireOpenCardAccount(Call &call, const QString &id, const QString &card = {})
{
    // Without `card`, the account can belong to any card.
    const auto account = findCardAccount(call, "id = ?1 and ?2 in ('', cast(card_id as text))", {id, card});
    if (!account)
        throw CallRejected{call.localized("该卡没有这个储值账户", "The card has no such account")};
    if (account->isClosed())
        throw CallRejected{call.localized("储值账户已关闭", "The account is closed")};
    constexpr QLatin1String reportedLost{"L"};
    const auto cardStatus = call.database.queryValue("select sta from card_sum where id = ?", {account->cardId.toId()});
    if (cardStatus.toString() == reportedLost)
        throw CallRejected{call.localized("会员卡已挂失", "The card was reported lost")};
    return *account;
}

enum AllowedSign { Positive, PositiveOrNegative };

double parseAmount(Call &call, const QString &text, AllowedSign sign = Positive)
{
    const double amount = text.toDouble();
    const bool isValid = sign == Positive ? amount > 0 : amount != 0;
    if (!isValid)
        throw CallRejected{call.localized("金额不正确", "The amount isn't right")};
    return amount;
}

int parseWholeNumber(Call &call, const QString &text, AllowedSign sign = Positive)
{
    const double number = parseAmount(call, text, sign);
    if (number != std::floor(number))
        throw CallRejected{call.localized("次数必须为整数", "Uses are whole")};
    return int(number);
}

// Adds an entry to an account. `pay` is the money that is added, and `charge` the money that is used. `timesPay` and
// `timesCharge` are the same for prepaid uses. Rejected if the account has too little.
double bookCardEntry(Call &call, const StoredValueAccount &account, QVariantMap entry)
{
    const auto fieldAmount = [&](const char *field) { return entry.value(field).toDouble(); };
    const double chargedAmount = fieldAmount("charge") - fieldAmount("pay"),
                 chargedUses = fieldAmount("timesCharge") - fieldAmount("timesPay");
    const bool exceedsMoney = chargedAmount > 0 && Money(chargedAmount) > account.availableAmount(),
               exceedsUses = chargedUses > 0 && chargedUses > account.remainingUses();
    if (exceedsMoney || exceedsUses)
        throw CallRejected{call.localized("储值余额不足", "There isn't enough on the card")};
    const auto code = call.database.queryRows("select descript, descript_en from code_transaction where code = ?",
                                              {entry.value("taCode")});
    if (!code.isEmpty()) {
        entry["taDescript"] = value(code.first(), "descript");
        entry["taDescriptEn"] = value(code.first(), "descript_en");
    } else if (!entry.contains("taDescript")) {
        entry["taDescript"] = "调整";
        entry["taDescriptEn"] = "Adjustment";
    }
    entry["accnt"] = account.id.toId();
    entry["cardNo"] = call.database.queryValue("select card_no from card_sum where id = ?", {account.cardId.toId()});
    entry["bizDate"] = call.hotel.businessDate();
    entry["cashier"] = call.session->shift;
    if (!entry.contains("genDate"))
        entry["genDate"] = QDateTime::currentDateTime();
    return double(call.database.upsert("card_account", entry));
}

void reverseCardEntry(Call &call, const QString &card, const QString &accountId, Ignored, const QString &id, Ignored,
                      const QString &reason)
{
    requireOpenCardAccount(call, accountId, card);
    // `struck` is 1 if the entry was reversed.
    const auto rows = call.database.queryRowsWithFieldNames(
        "select * from card_account where id = ? and accnt = ? and struck = 0", {id, accountId});
    if (rows.isEmpty())
        throw CallRejected{call.localized("该账目已冲销", "The entry was reversed already")};
    const auto entry = toMap(rows.first());
    if (entry["bizDate"].toDateTime().date() != call.hotel.businessDate().date())
        throw CallRejected{call.localized("只能冲销当天账目", "Only entries of this business date can be reversed")};
    if (entry["forBill"].toBool())
        throw CallRejected{
            call.localized("该账目用于结账，请在账单上冲销", "This has paid a bill. Reverse it at the bill")};
    if (!entry["scanNo"].toString().isEmpty())
        throw CallRejected{call.localized("该账目为手机支付，请使用“退款”", "A phone has paid this. Use \"Refund\"")};
    // A transfer has an entry on each of the two cards. `twin` is the id of the other one. Reverses both of them.
    for (const auto &row :
         call.database.queryRowsWithFieldNames("select * from card_account where id = ?1 or twin = ?1", {id})) {
        const auto original = toMap(row);
        QVariantMap reversal{{"taCode", original["taCode"]},
                             {"taDescript", original["taDescript"]},
                             {"taDescriptEn", original["taDescriptEn"]},
                             {"taRemark", reason},
                             {"struck", 1}};
        for (const auto *field : {"pay", "charge", "timesPay", "timesCharge"})
            reversal[field] = -original[field].toDouble();
        bookCardEntry(call, requireOpenCardAccount(call, original["accnt"].toString()), reversal);
        call.database.run("update card_account set struck = 1 where id = ?", {original["id"]});
    }
}

void transferCardMoney(Call &call, const QString &sourceCard, const QString &sourceAccount, const QString &targetCard,
                       const QString &targetAccount, const QString &amountText, Ignored, const QString &remark)
{
    const auto source = requireOpenCardAccount(call, sourceAccount, sourceCard),
               target = requireOpenCardAccount(call, targetAccount, targetCard);
    const double amount = parseAmount(call, amountText);
    if (sourceAccount == targetAccount || !source.acceptsMoney() || !target.acceptsMoney())
        throw CallRejected{call.localized("不能转入该账户", "Nothing can be transferred there")};
    const double withdrawal = bookCardEntry(
        call, source,
        {{"charge", amount}, {"taDescript", "转出"}, {"taDescriptEn", "Transferred"}, {"taRemark", remark}});
    const double deposit = bookCardEntry(call, target,
                                         {{"pay", amount},
                                          {"taDescript", "转入"},
                                          {"taDescriptEn", "Received"},
                                          {"taRemark", remark},
                                          {"twin", withdrawal}});
    call.database.run("update card_account set twin = ? where id = ?", {deposit, withdrawal});
}

// Adds the payments by phone that the guests have confirmed meanwhile.
void bookDuePhonePaymentsToCard(Call &call, const QString &card)
{
    for (const auto &row : call.database.queryRowsWithFieldNames(
             "select * from card_scan where card_id = ? and posted = 0 and paid_at <= now()", {card})) {
        const auto scan = toMap(row);
        bookCardEntry(call, requireOpenCardAccount(call, scan["accnt"].toString()),
                      {{"pay", scan["amount"]},
                       {"taCode", scan["taCode"]},
                       {"scanNo", "SC" + scan["id"].toString()},
                       {"genDate", scan["genDate"]}});
        call.database.run("update card_scan set posted = 1 where id = ?", {scan["id"]});
    }
}

// Charges a payment by phone. Pay codes that begin with 0 are rejected; with 1, the guest has to confirm the payment on
// the phone first. Returns the result and a text for the user, separated by a comma.
QString topUpByPhone(Call &call, const CardAccount &entry, const QString &channel, Ignored, Ignored,
                     const QString &phoneCode, Ignored, Ignored, const QString &card, const QString &amount)
{
    const auto account = findMainCardAccount(call, card);
    if (!account)
        throw CallRejected{call.localized("没有这张卡", "There is no such card")};
    if (phoneCode.startsWith(u'0'))
        return "FAIL," + call.localized("余额不足, 请更换付款方式", "Not enough money, pay another way");
    const bool needsConfirmation = phoneCode.startsWith(u'1');
    const int secondsUntilPaid = needsConfirmation ? 5 : 0;
    call.database.upsert("card_scan", {{"cardId", card},
                                       {"channel", channel},
                                       {"amount", parseAmount(call, amount)},
                                       {"taCode", entry.taCode},
                                       {"accnt", account->id.toId()},
                                       {"genDate", entry.genDate},
                                       {"paidAt", QDateTime::currentDateTime().addSecs(secondsUntilPaid)}});
    if (needsConfirmation)
        return "USERPAYING,";
    bookDuePhonePaymentsToCard(call, card);
    return "SUCCESS,";
}

double refundableAmount(Call &call, const QString &phonePaymentNumber)
{
    return call.database
        .queryValue("select round(total(pay - charge), 2) from card_account where scan_no = ?", {phonePaymentNumber})
        .toDouble();
}

// Refunds a payment by phone, or a part of it.
void refundTopUp(Call &call, Ignored, Ignored, const QString &id, const QString &amountText)
{
    const auto rows =
        call.database.queryRowsWithFieldNames("select * from card_account where id = ? and pay > 0", {id});
    if (rows.isEmpty())
        throw CallRejected{call.localized("不能退款", "This can't be refunded")};
    const double amount = parseAmount(call, amountText);
    const auto phonePaymentNumber = value(rows.first(), "scanNo").toString();
    if (Money(amount) > Money(refundableAmount(call, phonePaymentNumber)))
        throw CallRejected{call.localized("退款金额过大", "That is more than is left of the payment")};
    bookCardEntry(call, requireOpenCardAccount(call, value(rows.first(), "accnt").toString()),
                  {{"pay", -amount}, {"taCode", value(rows.first(), "taCode")}, {"scanNo", phonePaymentNumber}});
}

void redeemPoints(Call &call, const CardExchange &request)
{
    const auto pointsPerItem =
        call.database.queryValue("select point from exchange_item where code = ?", {request.itemCode}).toDouble();
    const int count = parseWholeNumber(call, request.amount);
    const auto number =
        call.database.queryValue("select 'EX' || (1001 + count(*)) from card_point where exchange_no <> ''");
    bookPoints(call, request.cardId, -pointsPerItem * count, "积分兑换", "Redeemed",
               {{"exchangeNo", number}, {"remark", QStringLiteral("%1 × %2").arg(request.itemName).arg(count)}});
}

} // namespace

void bookPoints(Call &call, const QString &card, double points, const char *chinese, const char *english,
                QVariantMap entry)
{
    const auto availablePoints =
        call.database.queryValue("select point_pay - point_charge from card_sum where id = ?", {card});
    if (availablePoints.isNull())
        throw CallRejected{call.localized("没有这张卡", "There is no such card")};
    if (points == 0 || availablePoints.toDouble() + points < 0)
        throw CallRejected{call.localized("积分不足", "There aren't enough points")};
    const auto *pointsField = points > 0 ? "produce" : "apply"; // points that the member has earned or used
    entry.insert({{"cardNo", card.toLongLong()},
                  {pointsField, std::abs(points)},
                  {"bizDate", call.hotel.businessDate()},
                  {"descript", QString::fromUtf8(chinese)},
                  {"descriptEn", QString::fromUtf8(english)}});
    call.database.upsert("card_point", entry);
}

void chargeMemberCard(Call &call, const QVariantMap &payment)
{
    const double amount = payment["pay"].toDouble();
    const auto kindOfPayment =
        call.database.queryValue("select cat_posting from code_transaction where code = ?", {payment["taCode"]})
            .toString();
    const bool isStoredMoney = kindOfPayment == u"RCV", isPoints = kindOfPayment == u"RCP";
    if (amount == 0 || !(isStoredMoney || isPoints))
        return;
    // If a guest pays for a sale with points, only the remark contains the card number.
    const auto number = payment["cardNo"].toString().isEmpty() ? payment["taRemark"] : payment["cardNo"];
    const auto card = payment["cardId"].toDouble() > 0 ? findMemberCard(call, "id = ?", payment["cardId"])
                                                       : findMemberCard(call, "card_no = ?", number);
    const auto cardId = card ? card->cardBase.innerCardNo : QString();
    if (isPoints) {
        const auto pointsPerUnit =
            call.database.queryValue("select set_value from sys_option where item = 'point_money_rate'");
        bookPoints(call, cardId, -amount * pointsPerUnit.toDouble(), "积分付款", "Paid");
        return;
    }
    const auto account = findMainCardAccount(call, cardId);
    if (!account)
        throw CallRejected{call.localized("没有这张卡", "There is no such card")};
    auto payingAccount = requireOpenCardAccount(call, account->id.toString());
    // The amount that is held on the card for this stay can be used for the payment.
    const auto fromHoldsForStay = QStringLiteral(" from card_hold where card_id = ? and accnt = ?");
    const QVariantList cardAndStay{cardId, payment["accnt"]};
    const auto heldAmount = call.database.queryValue("select total(amount)" + fromHoldsForStay, cardAndStay);
    payingAccount.freeze -= heldAmount.toDouble();
    bookCardEntry(call, payingAccount,
                  {{"charge", amount}, {"taCode", payment["taCode"]}, {"taRemark", payment["rmno"]}, {"forBill", 1}});
    if (amount > 0)
        call.database.run("update accredit set tag = CAPTURED, amount_use = amount where id in (select id" +
                              fromHoldsForStay + ')',
                          cardAndStay);
}

void requireCardBalance(Call &call, const QVariant &card, double amount)
{
    const auto account = findCardAccount(
        call, "tag = 'BASE' and card_id = (select inner_card_no from member_card where card_no = ?)", {card});
    if (!account || Money(amount) > requireOpenCardAccount(call, account->id.toString()).availableAmount())
        throw CallRejected{call.localized("储值余额不足", "There isn't enough on the card")};
}

std::optional<CardInfoDto> findMemberCard(Call &call, const QString &condition, const QVariant &conditionValue)
{
    const auto rows =
        call.database.queryRowsWithFieldNames("select * from card_sum where " + condition, {conditionValue});
    if (rows.isEmpty())
        return {};
    CardInfoDto card;
    card.cardBase = toRecord<CardBase>(rows.first());
    const auto types = call.database.queryRowsWithFieldNames("select * from card_type where code = ?",
                                                             {value(rows.first(), "cardType")});
    card.cardType = toRecord<CardType>(types.value(0));
    // The program asks for a password only if the card has one.
    card.cardType.passwordValidate = card.cardBase.password.isEmpty() ? "F" : "T";
    card.cardLevel = call.database.first<CardLevel>("code = ?", {card.cardBase.cardLevel}).value_or(CardLevel());
    return card;
}

static void saveCardCreditLimit(Call &call, const StoredValueAccount &account)
{
    // The change appears in the log of the card and in that of the member.
    const auto cards = call.database.queryRows("select c.inner_card_no, c.member_id, a.credit "
                                               "from card_account_master a "
                                               "join member_card c on c.inner_card_no = a.card_id "
                                               "where a.id = ?",
                                               {account.id.toId()});
    for (const auto &row : cards)
        for (const LogSubject &subject : {LogSubject{"CARD_LOG", value(row, "inner_card_no")},
                                          LogSubject{"MEMBER_CARD_LOG", value(row, "member_id")}})
            logChange(call, subject, "信用额度", "Credit", Money(value(row, "credit").toDouble()).toString(),
                      account.credit.toString());
    call.database.run("update card_account_master set credit = ?, charge_limit = ? where id = ?",
                      {account.credit.toDouble(), account.chargeLimit.toDouble(), account.id.toId()});
}

static StoredValueAccount addCardAccount(Call &call, const QString &card, const QString &type, const QString &name,
                                         const QString &remark)
{
    const auto types = call.database.queryRowsWithFieldNames("select * from card_account_type where code = ?", {type});
    if (types.isEmpty())
        throw CallRejected{call.localized("没有这个账户类型", "There is no such type of account")};
    const auto id = call.database.upsert("card_account_master", {{"cardId", card.toLongLong()},
                                                                 {"tag", value(types.first(), "tag")},
                                                                 {"chargePt", value(types.first(), "chargePt")},
                                                                 {"name", name},
                                                                 {"remark", remark}});
    return *findCardAccount(call, "id = ?", {id});
}

static CardAccount payWithCardPassword(Call &call, const QString &card, const QString &account, const QString &password,
                                       const QString &amount, const QString &code, Ignored, Ignored, Ignored, Ignored,
                                       const QDateTime &moment, Ignored, const QString &remark)
{
    if (call.database.queryValue("select password from card_sum where id = ?", {card}).toString() != password)
        throw CallRejected{call.localized("密码不正确", "The password isn't right")};
    const auto id = bookCardEntry(
        call, requireOpenCardAccount(call, account, card),
        {{"charge", parseAmount(call, amount)}, {"taCode", code}, {"taRemark", remark}, {"genDate", moment}});
    return toRecord<CardAccount>(call.database.queryRowWithFieldNames("select * from card_account where id = ?", {id}));
}

static void freezeCardAmount(Call &call, Ignored, Ignored, Ignored, const QString &id, const QString &amountText,
                             const QString &billNo, const QDateTime &until, const QString &remark)
{
    const auto account = requireOpenCardAccount(call, id);
    const double amount = parseAmount(call, amountText);
    if (Money(amount) > account.availableAmount())
        throw CallRejected{call.localized("储值余额不足", "There isn't enough on the card")};
    call.database.upsert("card_freeze", {{"accnt", account.id.toId()},
                                         {"amount", amount},
                                         {"billNo", billNo},
                                         {"expiryDate", until},
                                         {"remark", remark}});
}

CallHandlers memberCardCallHandlers()
{
    return {
        {"cardFacadeService.findCardInfoDtoByCardId",
         [](Call &call, const QString &card) { return findMemberCard(call, "id = ?", card); }},
        {"cardFacadeService.findCardInfoDtoByCardNo",
         [](Call &call, const QString &cardNo) { return findMemberCard(call, "card_no = ?", cardNo); }},
        {"cardFacadeService.findCardLevelByCode",
         [](Call &call, Ignored, const QString &code) { return call.database.first<CardLevel>("code = ?", {code}); }},
        {"cardFacadeService.listCardByMemberId",
         returnRows("select * from card_sum where member_id = ?1 order by card_no")},
        {"cardFacadeService.findCardAccountMasterBaseByCardId",
         [](Call &call, const QString &card) { return findMainCardAccount(call, card); }},
        {"cardFacadeService.findCardAccountMasterByCardId",
         [](Call &call, Ignored, const QString &card, const QString &tag) {
             return findCardAccount(call, "card_id = ? and tag = ?", {card, tag});
         }},
        {"cardFacadeService.findCardAccountMasterById",
         [](Call &call, const QString &id) { return findCardAccount(call, "id = ?", {id}); }},
        {"cardFacadeService.updateCardAccountMaster", saveCardCreditLimit},
        {"cardFacadeService.addAccountByType", addCardAccount},
        {"cardFacadeService.closeCardAccountMaster",
         [](Call &call, const QVariant &id) {
             const auto account = requireOpenCardAccount(call, id.toString());
             if (account.balance() != Money(0) || account.remainingUses() > 0)
                 throw CallRejected{call.localized("账户仍有余额", "There is still something on the account")};
             constexpr QLatin1String closed{"X"};
             call.database.run("update card_account_master set sta = ? where id = ?", {closed, account.id.toId()});
         }},

        {"cardFacadeService.saveAccountPay",
         [](Call &call, const QString &card, const QString &account, const QString &amount, const QString &code,
            Ignored, Ignored, Ignored, Ignored, const QString &remark) {
             bookCardEntry(call, requireOpenCardAccount(call, account, card),
                           {{"pay", parseAmount(call, amount)}, {"taCode", code}, {"taRemark", remark}});
         }},
        // Adds uses to a card. Their number is the paid amount divided by the price of one use.
        {"cardFacadeService.saveAccountPayTimes",
         [](Call &call, const QString &card, const QString &id, const QString &amount, const QString &code, Ignored,
            Ignored, Ignored, const QString &remark) {
             const auto account = requireOpenCardAccount(call, id, card);
             const int uses = qRound(parseAmount(call, amount) / account.chargePt.toDouble());
             bookCardEntry(call, account, {{"timesPay", uses}, {"taCode", code}, {"taRemark", remark}});
             return double(account.remainingUses() + uses);
         }},
        {"cardFacadeService.adjustAccount",
         [](Call &call, const QString &card, const QString &account, const QString &amount, const QString &code,
            Ignored, Ignored, Ignored, const QString &reason) {
             const double difference = parseAmount(call, amount, PositiveOrNegative);
             bookCardEntry(
                 call, requireOpenCardAccount(call, account, card),
                 {{difference > 0 ? "pay" : "charge", std::abs(difference)}, {"taCode", code}, {"taRemark", reason}});
         }},
        {"cardFacadeService.adjustAccountTimes",
         [](Call &call, const QString &card, const QString &account, const QString &uses, const QString &code, Ignored,
            Ignored, Ignored, const QString &reason) {
             const int difference = parseWholeNumber(call, uses, PositiveOrNegative);
             bookCardEntry(call, requireOpenCardAccount(call, account, card),
                           {{difference > 0 ? "timesPay" : "timesCharge", std::abs(difference)},
                            {"taCode", code},
                            {"taRemark", reason}});
         }},
        {"cardFacadeService.transferAccount", transferCardMoney},
        {"cardFacadeService.strikeAccount", reverseCardEntry},
        {"cardFacadeService.saveAccountChargeOwn", payWithCardPassword},
        {"cardFacadeService.saveAccountChargeTimes",
         [](Call &call, const QString &card, const QString &id, Ignored, const QString &text, Ignored,
            const QString &remark) {
             const auto account = requireOpenCardAccount(call, id, card);
             const int uses = parseWholeNumber(call, text);
             bookCardEntry(
                 call, account,
                 {{"timesCharge", uses}, {"taDescript", "扣次"}, {"taDescriptEn", "Used"}, {"taRemark", remark}});
             return double(account.remainingUses() - uses);
         }},
        {"cardFacadeService.saveAccountFreeze", freezeCardAmount},
        // "U" means that the amount isn't frozen any more.
        {"cardFacadeService.saveAccountUnfreeze", runSql("update card_freeze set tag = 'U' where id = ?1")},

        {"cardFacadeService.saveScanAccountForCard", topUpByPhone},
        {"cardFacadeService.getLastScan",
         [](Call &call, Ignored, Ignored, const QString &card) { bookDuePhonePaymentsToCard(call, card); }},
        {"cardFacadeService.getRemainFee",
         [](Call &call, Ignored, Ignored, const QString &number) { return refundableAmount(call, number); }},
        {"cardFacadeService.saveReturnScanPay", refundTopUp},

        {"cardFacadeService.adjustPoint",
         [](Call &call, const QString &card, const QString &points, const QString &kind, const QString &reason) {
             const bool isInput = kind == u"INPUT";
             bookPoints(call, card, parseAmount(call, points, isInput ? Positive : PositiveOrNegative),
                        isInput ? "积分录入" : "积分调整", isInput ? "Entered" : "Adjusted",
                        {{"src", kind}, {"remark", reason}});
         }},
        {"cardFacadeService.transferPoint",
         [](Call &call, const QString &card, const QString &to, const QString &text, Ignored, const QString &remark) {
             const double points = parseAmount(call, text);
             if (card == to || !findMemberCard(call, "id = ?", to))
                 throw CallRejected{call.localized("不能转入该卡", "Nothing can be transferred to this card")};
             bookPoints(call, card, -points, "积分转出", "Transferred", {{"remark", remark}});
             bookPoints(call, to, points, "积分转入", "Received", {{"remark", remark}});
         }},
        {"cardFacadeService.pointExchange", redeemPoints},
    };
}
