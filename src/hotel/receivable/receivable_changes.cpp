#include "hotel/receivable/receivable_changes.h"

#include "base/rows.h"
#include "hotel/calls/common_service.h"
#include "hotel/calls/send_once.h"
#include "hotel/calls/sql.h"
#include "hotel/receivable/receivable_service.h"
#include "local/codes/pay_kind.h"
#include "local/language_util.h"
#include "local/options.h"

namespace {

const QObject *login() { return UserManager::whileLoggedIn(); }

Underway orderOf(const char *subject, const QString &account, const char *text, const QString &name,
                 const QDateTime &begun, const QVariant &what)
{
    Underway order;
    order.subject = subject + account;
    order.key = name;
    order.begun = begun;
    order.text = LanguageUtil::getMessage(Language::text(text), name);
    order.what = what;
    return order;
}

using Found = Reply<std::optional<Num>>;

void listEntries(const Underway &sent, const Reply<QVariantList> &entries, const Reply<Fault> &failed)
{
    const auto entry = toRecord<ArAccount>(sent.what);
    const auto look = [=](const QList<ArAccount> &known) {
        entries(rowsWith(known, [&](const ArAccount &other) {
            return other.taCode == entry.taCode && other.charged() == entry.charged() && other.paid() == entry.paid();
        }));
    };
    const Reply<> list{login(), [=] { ArAccountFacade::findArAccountByAccnt(entry.accnt, {login(), look}, failed); }};
    if (!sent.onPhone)
        return list();
    // The phone may have paid before the hotel could post it.
    ArAccountFacade::getLastScan({}, entry.accnt.toDouble(), {login(), [list](const QVariant &) { list(); }},
                                 sent.unlessNone(list, failed));
}

void listNamesakes(const Underway &sent, const Reply<QVariantList> &accounts, const Reply<Fault> &failed)
{
    FCommonFacadeService::listBySyslistMeta({}, "findMasterAr_f", sqlText(u"b.name = ?", {sent.what}), accounts,
                                            failed);
}

// Only the account itself says who opened it.
void takeAccount(const Underway &, const QVariant &row, const Reply<std::optional<ArAccountDto>> &found,
                 const Reply<Fault> &failed)
{
    const auto look = [found](const QList<ArAccountDto> &accounts) { found(accounts.value(0)); };
    ArAccountFacade::findArByArid(plainText(value(row, "id")), "0", {login(), look}, failed);
}

const SendOnce<Num> anyEntry{.alike = listEntries};
const LostKind lostEntries("receivable ", LostKind::Receivable, anyEntry);

} // namespace

void ReceivableChanges::open(const ArAccountDto &account, const QDateTime &begun, const Reply<Num> &opened,
                             const Reply<Fault> &failed)
{
    Underway order;
    order.subject = "new receivable";
    order.key = account.name;
    order.begun = begun;
    order.text = account.name;
    order.what = account.name;
    const auto send = [=](const Reply<ArAccountDto> &done, const Reply<Fault> &failed) {
        const auto name = [=](const QString &id) {
            auto made = account;
            made.id = id;
            done(made);
        };
        ArAccountFacade::addArAccount(ArMaster::of(account), ArMasterGuest::of(account), account.name, {login(), name},
                                      failed);
    };
    const auto allow = [opened](const ArAccountDto &made) {
        const Num id = made.id.toDouble();
        if (id > 0)
            ArAccountFacade::addSubPosting(id.toString(), "*");
        opened(id);
    };
    SendOnce<ArAccountDto>{.request = order, .send = send, .alike = listNamesakes, .take = takeAccount}(
        {login(), allow}, failed);
}

ArAccount ReceivableChanges::entryOf(const QString &account, const CodeTransaction &code, Money amount,
                                     const QDateTime &begun)
{
    auto entry = ofThisHotel<ArAccount>();
    entry.accnt = account;
    entry.taCode = code.code;
    entry.arrageCode = code.arrangeCode;
    entry.taDescript = code.descript;
    entry.taDescriptEn = code.descriptEn;
    entry.quantity = "1";
    (code.arrangeCode >= u"9" ? entry.pay : entry.charge) = amount.toString();
    entry.genDate = begun;
    return entry;
}

ArAccount ReceivableChanges::entryOf(const Account &payment)
{
    CodeTransaction code;
    code.code = payment.taCode;
    code.arrangeCode = payment.arrangeCode;
    code.descript = payment.taDescript;
    code.descriptEn = payment.taDescriptEn;
    auto entry = entryOf(payment.accnt.toString(), code, payment.pay, payment.genDate);
    entry.taNo = payment.taNo;
    entry.taRemark = payment.taRemark;
    entry.rmno = payment.rmno;
    entry.reason = payment.reason;
    return entry;
}

Account ReceivableChanges::lineOf(const ArAccount &entry)
{
    auto line = toRecord<Account>(QVariant::fromValue(entry));
    line.moduCode = Account::receivables;
    line.accnt = entry.accnt.toDouble();
    line.arrangeCode = entry.arrageCode;
    line.pay = entry.paid();
    return line;
}

void ReceivableChanges::post(const ArAccount &entry, const QString &phoneCode, const Reply<Num> &posted,
                             const Reply<Fault> &failed)
{
    const bool isPayment = entry.paid() != Money(0);
    const auto amount = (entry.paid() + entry.charged()).toString();
    auto order = orderOf("receivable ", entry.accnt, "charge_of", amount, entry.genDate, QVariant::fromValue(entry));
    if (isPayment)
        order.text = Underway::textOf(entry.paid(), LanguageUtil::localName(entry.taDescript, entry.taDescriptEn));
    order.amount = amount;
    order.isCharge = !isPayment;
    order.onPhone = !phoneCode.isEmpty();
    order.key += u' ' + entry.taCode; // the same amount by another code is another entry
    const auto send = [=](const Reply<Num> &done, const Reply<Fault> &failed) {
        if (phoneCode.isEmpty())
            return ArAccountFacade::addaccount(entry.accnt, UserManager::getUserCode(),
                                               QString::number(UserManager::getCashier()), entry, done, failed);
        ArAccountFacade::saveScanAccountForAr(entry, phoneCode, UserManager::getHotelGroupId(),
                                              UserManager::getHotelId(), ScanPayUtils::channelOf(entry.taCode), "", "",
                                              "", "", done, failed);
    };
    SendOnce<Num>{.request = order, .send = send, .alike = listEntries}(posted, failed);
}

void ReceivableChanges::afterEarlier(Num account, const Reply<> &free, const Reply<Fault> &told)
{
    anyEntry.before("receivable " + account.toString(), free, told);
}

void ReceivableChanges::writeOff(const QList<ArApplyDetailDto> &pairs, const QDateTime &begun, const Reply<> &done,
                                 const Reply<Fault> &failed)
{
    Money sum = 0;
    QVariantList sent;
    for (auto pair : pairs) {
        pair.createDatetime = begun;
        sum += pair.charge.toDouble();
        sent << QVariant::fromValue(pair);
    }
    const auto account = pairs.value(0).accnt.toString();
    const auto order = orderOf("write-off ", account, "ar_write_off_of", sum.toString(), begun, begun);
    const auto send = [=](const Reply<Num> &done, const Reply<Fault> &failed) {
        ArAccountFacade::updateOutAmount(sent, done, failed);
    };
    const auto list = [account](const Underway &, const Reply<QVariantList> &known, const Reply<Fault> &failed) {
        const auto name = [known](const QVariantList &rows) { known(withId(rows, "closeId")); };
        ArAccountFacade::findArApplyByAccount(account, {login(), name}, failed);
    };
    SendOnce<Num>{.request = order, .send = send, .alike = list}({login(), [done](Num) { done(); }}, failed);
}

void ReceivableChanges::takeBack(const QString &account, Num closeId, const QDateTime &begun, const Reply<> &done,
                                 const Reply<Fault> &failed)
{
    const auto number = closeId.toString();
    const auto order = orderOf("write-off back ", account, "ar_write_off_back_of", number, begun, number);
    const auto send = [=](const Reply<Num> &done, const Reply<Fault> &failed) {
        ArFacadeService::updateApplyBack(account, closeId, {login(), [=] { done(closeId); }}, failed);
    };
    const auto find = [=](const Underway &sent, const Found &found, const Reply<Fault> &failed) {
        const auto look = [=, number = sent.what.toString()](const QVariantList &known) {
            const auto isIt = [&](const QVariant &one) { return plainText(value(one, "closeId")) == number; };
            found(std::ranges::any_of(known, isIt) ? std::nullopt : std::optional(closeId));
        };
        ArAccountFacade::findArApplyByAccount(account, {login(), look}, failed);
    };
    SendOnce<Num>{.request = order, .send = send, .find = find}({login(), [done](Num) { done(); }}, failed);
}
