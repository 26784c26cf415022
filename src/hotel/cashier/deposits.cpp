#include "hotel/cashier/deposits.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/calls/send_once.h"
#include "hotel/folio/folio_request.h"
#include "hotel/folio/folio_service.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/reservation/blocks.h"
#include "hotel/stay/stay_service.h"
#include "local/codes/pay_kind.h"
#include "local/codes/pay_ways.h"
#include "local/codes/transaction_codes.h"
#include "local/language_util.h"
#include "local/options.h"

namespace {

// That of the voucher, for a line that has none. The money is taken, whatever becomes of it; the receipt has it.
void giveNumber(const Account &line, const Reply<> &given)
{
    const auto code = LocalDBUtil::getCodeTransactionByCode(line.taCode);
    if (!line.taNo.isEmpty() || !code || !Deposits::isNumbered(*code))
        return given();
    auto *login = UserManager::whileLoggedIn();
    AccountFacadeService::updateAccountTano(line.id, {login, [given](const Account &) { given(); }},
                                            {login, [given](const Fault &) { given(); }});
}

// Where an amount is held: on a bank card, a member's card or a phone.
int placeOf(const QString &taCode)
{
    const auto kind = kindOf(taCode);
    return kind == PayKind::StoredValue            ? 1
           : kind == PayKind::CardValue            ? 4
           : ScanPayUtils::isAlipayPayCode(taCode) ? 5
                                                   : 0;
}

using Found = Reply<std::optional<Num>>;

// What somebody has reversed since isn't there any more; what was split is, in its parts.
QList<Account> linesIn(const QList<Account> &folio, const Account &wanted, const Underway &sent)
{
    const auto amountOf = [](const Account &line) { return line.pay + line.charge; };
    const auto amount = amountOf(wanted);
    QList<Account> parts;
    Money sum = 0;
    for (const auto &line : folio) {
        if (line.taCode != wanted.taCode || line.actFlag.startsWith(u'C') ||
            DateUtils::datetimeCompare(line.genDate, wanted.genDate) != 0 || !sent.isMine(QVariant::fromValue(line)))
            continue;
        if (amountOf(line) == amount)
            return {line};
        if (line.splitFlag != u"T" || (amountOf(line) < Money(0)) != (amount < Money(0)))
            continue;
        parts << line;
        sum += amountOf(line);
    }
    return sum == amount ? parts : QList<Account>();
}

void findLine(const Underway &sent, const Account &line, const Found &found, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto look = [=](const QList<Account> &lines) {
        const auto there = linesIn(lines, line, sent);
        if (there.isEmpty())
            return found({});
        giveNumber(there[0], {login, [=] { found(there[0].id); }});
    };
    AccountFacadeService::listAccountByAccnt(line.accnt, true, false, // it may be settled by now
                                             {login, look}, failed);
}

// The hotel itself notes when it was held.
void listHolds(const Underway &sent, const Reply<QVariantList> &holds, const Reply<Fault> &failed)
{
    const auto amount = toRecord<Accredit>(value(sent.what, "payment"));
    const auto look = [=](const QVariantList &open) {
        holds(rowsWith(asRecords<Accredit>(open), [&](const Accredit &other) {
            return other.taCode == amount.taCode && other.amount == amount.amount && other.cardNo == amount.cardNo &&
                   other.authNo == amount.authNo;
        }));
    };
    MasterFacadeService::listAccreditTagR(amount.accnt.toString(), amount.accntType,
                                          {UserManager::whileLoggedIn(), look}, failed);
}

QString subjectOf(Num account) { return "payment " + account.toString(); }

void findSent(const Underway &sent, const Found &found, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto tell = [=](const QVariantList &holds) {
        const auto made = sent.newOf(holds);
        found(made.isEmpty() ? std::nullopt : std::optional<Num>(value(made.first(), "id").toDouble()));
    };
    if (value(sent.what, "isHold").toBool())
        return listHolds(sent, {login, tell}, failed);
    const auto line = toRecord<Account>(value(sent.what, "payment"));
    const auto look = [=] { findLine(sent, line, found, failed); };
    if (!sent.onPhone)
        return look();
    // The phone may have paid before the hotel could post it.
    AccountFacadeService::getLastScan({}, line.accnt, {login, [look](const QVariant &) { look(); }}, failed);
}

const SendOnce<Num> anyPayment{.find = findSent};
const LostKind lostPayments("payment ", LostKind::Guest, anyPayment);

// After a failure the money may have been taken all the same. Whoever then changes the entry, or chooses the other
// kind, doesn't pay twice: both are payments of the account.
template <IsRecord T>
SendOnce<Num> payment(const QString &text, const T &taken, Money amount, const QDateTime &begun,
                      const std::function<void(Reply<Num>, Reply<Fault>)> &send, bool onPhone = false)
{
    Underway request;
    request.subject = subjectOf(taken.accnt);
    const auto code = LocalDBUtil::getCodeTransactionByCode(taken.taCode).value_or(CodeTransaction());
    const auto way = LocalDBUtil::stagedWay(code); // the guest may have come since
    QStringList key{QLatin1String(RecordType::of<T>().name), way.isEmpty() ? taken.taCode : way, amount.toString(),
                    taken.cardNo};
    if constexpr (std::is_same_v<T, Account>)
        key << taken.articleCode;
    request.key = key.join(u' ');
    request.begun = begun;
    request.text = text;
    request.amount = amount.toString();
    request.what = QVariantMap{{"isHold", std::is_same_v<T, Accredit>}, {"payment", QVariant::fromValue(taken)}};
    request.onPhone = onPhone;
    return {.request = request,
            .send = send,
            .find = findSent,
            .alike = std::is_same_v<T, Accredit> ? Alike(listHolds) : Alike()};
}

} // namespace

bool Deposits::isNumbered(const CodeTransaction &code) { return code.catBal == u"F" && isOn("account", "ta_no_mode"); }

bool Deposits::isUnusual(const FMasterDto &stay, Money amount)
{
    if (stay.masterBase.rsvClass == StayClass::HOUSE_ACCOUNT) // which has no price
        return false;
    auto night = stay.masterBase.realRate.toDouble();
    for (const auto &block : stay.rsvSrcList)
        night = std::max(night, block.realRate.toDouble() * std::max(1, block.rmnum + arrangedRooms(stay, block)));
    const auto nights = std::max<qint64>(1, stay.masterBase.arr.daysTo(stay.masterBase.dep));
    // A tenth of a night is a key deposit; ten nights more leave room for a long evening at the bar.
    // Who stays for nothing leaves nothing.
    return night <= 0 || amount.toDouble() < night / 10 || amount.toDouble() > night * double(nights + 10);
}

// A zero too many is ten times as much.
bool Deposits::isUnusual(Money due, Money amount) { return amount.cents() >= due.cents() * 10; }

Account Deposits::lineOf(const FMasterDto &stay, const Payment &payment)
{
    const auto &[code, amount, cardNo, authNo, bank, remark, taNo, begun, memberCard, memberCardId, payer] = payment;
    auto line = ofThisHotel<Account>();
    line.accnt = stay.masterBase.id;
    line.subaccnt = 0;
    line.rmno = stay.masterBase.rmno;
    line.taCode = code.code;
    line.arrangeCode = code.arrangeCode;
    line.taDescript = code.descript;
    line.taDescriptEn = code.descriptEn;
    line.quantity = 1;
    line.pay = kindOf(code) == PayKind::Refund ? Money(0) - amount : amount;
    line.genDate = begun;
    line.taNo = StringUtils::notNull(taNo);
    // So in the books, whoever reads them.
    const auto card = memberCard.isEmpty() && !cardNo.isEmpty() ? QStringLiteral("卡号:") + cardNo : memberCard;
    line.taRemark = card.isEmpty() ? remark : (card + u' ' + remark).trimmed();
    line.acceptBank = StringUtils::notNull(bank);
    if (const auto link = CodeBankLinkUtil::getCodeBankLinkByTaCode(code.code);
        link && !link->arno.isEmpty() && link->arno != u"0")
        line.cardNo = "CAR" + link->arno;
    if (!payer.isEmpty())
        line.cardNo = "CAR" + payer;
    if (!memberCard.isEmpty()) {
        line.cardNo = memberCard;
        line.cardId = memberCardId;
        line.acceptBank = "";
    }
    return line;
}

Accredit Deposits::holdOf(const FMasterDto &stay, const Payment &payment)
{
    auto held = ofThisHotel<Accredit>();
    held.accnt = stay.masterBase.id;
    held.accntType = "F";
    held.taCode = payment.code.code;
    held.cardNo = payment.memberCard.isEmpty() ? payment.cardNo : payment.memberCard;
    held.authNo = payment.memberCard.isEmpty() ? payment.authNo : QString("");
    held.curExchgNo = StringUtils::notNull(payment.taNo);
    held.createDatetime = held.expiryDate = payment.begun; // nobody asks for the card's last month
    held.amount = payment.amount;
    held.remark = StringUtils::notNull(payment.remark);
    return held;
}

void Deposits::post(const Account &line, const Reply<Num> &posted, const Reply<Fault> &failed, const QString &phoneCode,
                    const QList<Num> &settled)
{
    if (line.isReceivable())
        return ReceivableChanges::post(ReceivableChanges::entryOf(line), phoneCode, posted, failed);
    auto *login = UserManager::whileLoggedIn();
    const auto send = [=](const Reply<Num> &done, const Reply<Fault> &failed) {
        const auto number = [=, line = line](Num id) mutable {
            line.id = id;
            giveNumber(line, {login, [=] { done(id); }});
        };
        const Reply<Num> saved{login, number};
        if (phoneCode.isEmpty())
            return AccountFacadeService::saveAccount(line, saved, failed);
        AccountFacadeService::scanAndCharge(line, phoneCode, UserManager::getHotelGroupId(), UserManager::getHotelId(),
                                            ScanPayUtils::channelOf(line.taCode), "", "", "", "", "", saved, failed);
    };
    const bool isCharge = line.charge != Money(0);
    const auto text = isCharge
                          ? LanguageUtil::getMessage(Language::text("charge_of"), line.charge.toString())
                          : Underway::textOf(line.pay, LanguageUtil::localName(line.taDescript, line.taDescriptEn));
    auto once = payment(text, line, line.pay + line.charge, line.genDate, send, !phoneCode.isEmpty());
    once.request.isCharge = isCharge;
    if (!settled.isEmpty()) {
        // What was paid for them meanwhile is newer.
        once.request.key += " lines " + std::ranges::min(settled, {}, &Num::toId).toString();
        once.request.settled = FolioRequest::listed(settled);
    }
    once(posted, failed);
}

static bool isFor(const QList<Num> &chosen, const QString &settled)
{
    const auto lines = FolioRequest::ids(settled);
    return !lines.isEmpty() && std::ranges::all_of(lines, [&](Num line) { return chosen.contains(line); });
}

QList<Num> Deposits::takeUnheard(const QList<Num> &chosen, const QList<Account> &open)
{
    QList<Num> found;
    for (const auto &sent : Underway::all()) {
        if (!isFor(chosen, sent.settled) || (sent.isDone && !sent.hasArrived()) || sent.isClaimed())
            continue;
        const auto lines = linesIn(open, toRecord<Account>(value(sent.what, "payment")), sent);
        if (lines.isEmpty())
            continue;
        giveNumber(lines[0], {});
        for (const auto &line : lines)
            if (!chosen.contains(line.id) && !found.contains(line.id)) // it may be noted twice
                found << line.id;
        if (!sent.isDone)
            sent.closeUnheard();
    }
    return found;
}

void Deposits::keepFor(const QString &settled, const Account &line, const QString &user)
{
    Underway sent;
    sent.subject = subjectOf(line.accnt);
    sent.begun = line.genDate;
    sent.user = user;
    sent.settled = settled;
    sent.what = QVariantMap{{"payment", QVariant::fromValue(line)}};
    sent.keepForLines();
}

void Deposits::found(const Account &line, const Reply<> &known)
{
    const auto sent = Underway::of(subjectOf(line.accnt));
    const auto payment = toRecord<Account>(value(sent.value_or(Underway()).what, "payment"));
    if (sent && !sent->isDone && DateUtils::datetimeCompare(payment.genDate, line.genDate) == 0)
        sent->close();
    giveNumber(line, known);
}

void Deposits::hold(const Accredit &amount, const Reply<> &held, const Reply<Fault> &failed)
{
    const auto send = [=](const Reply<Num> &done, const Reply<Fault> &failed) {
        AccreditFacadeService::saveAccredit(placeOf(amount.taCode), amount, UserManager::getUserCode(),
                                            int(amount.accnt.toId()), {UserManager::whileLoggedIn(), [=] { done({}); }},
                                            failed);
    };
    const auto text = LanguageUtil::getMessage(Language::text("hold_of"), amount.amount.toString());
    payment(text, amount, amount.amount, amount.createDatetime,
            send)({UserManager::whileLoggedIn(), [=](Num) { held(); }}, failed);
}

void Deposits::held(const QList<Num> &accounts, const Reply<QList<Accredit>> &listed, const Reply<Fault> &failed,
                    const QString &kind)
{
    if (accounts.isEmpty())
        return listed({});
    const auto *login = UserManager::whileLoggedIn();
    MasterFacadeService::listAccreditTagR(
        accounts.first().toString(), kind,
        {login,
         [=](const QVariantList &rows) {
             const auto first = asRecords<Accredit>(rows);
             held(accounts.mid(1), {login, [=](const QList<Accredit> &others) { listed(first + others); }}, failed,
                  kind);
         }},
        failed);
}

void Deposits::afterEarlier(const QList<Num> &accounts, const Reply<> &free, const Reply<Fault> &told)
{
    if (accounts.isEmpty())
        return free();
    const auto next = [=] { afterEarlier(accounts.mid(1), free, told); };
    anyPayment.before(subjectOf(accounts.first()), {UserManager::whileLoggedIn(), next}, told);
}
