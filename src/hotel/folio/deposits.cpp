#include "hotel/folio/deposits.h"

#include "base/date_utils.h"
#include "base/language.h"
#include "hotel/folio/folio_service.h"
#include "hotel/stay/stay_service.h"
#include "hotel/system/send_once.h"
#include "local/options.h"
#include "local/transaction_codes.h"
#include "remote/background.h"

namespace {

bool sameMoment(const QDateTime &a, const QDateTime &b) { return DateUtils::datetimeCompare(a, b) == 0; }

template <class Row>
std::optional<Num> idOf(const QList<Row> &rows, const std::function<bool(const Row &)> &test)
{
    const auto found = std::find_if(rows.begin(), rows.end(), test);
    return found == rows.end() ? std::nullopt : std::optional(found->id);
}

// The hotel may number the vouchers of a code. The money is taken, whatever becomes of that.
void giveNumber(Num line, const QString &taCode)
{
    const Background background({UserManager::whileLoggedIn(), [](const Fault &) {}});
    const auto code = LocalDBUtil::getCodeTransactionByCode(taCode);
    if (code && code->catBal == u"F" && LocalDBUtil::getSysOptionByCatalogItem("account", "ta_no_mode") == u'T')
        AccountFacadeService::updateAccountTano(line);
}

// After a failure the money may have been taken all the same. Whoever then changes the entry doesn't pay twice: the
// next payment of the account waits until that is known.
void take(Num account, Money amount, const SendOnce<Num> &payment, const Reply<Num> &taken, const Reply<Fault> &failed)
{
    static QHash<qint64, std::pair<Money, SendOnce<Num>>> open;
    const auto id = account.toId();
    const auto send = [=] {
        payment({UserManager::whileLoggedIn(),
                 [=](Num line) {
                     open.remove(id);
                     taken(line);
                 }},
                {UserManager::whileLoggedIn(), [=](const Fault &fault) {
                     open.remove(id);
                     if (payment.isOpen())
                         open.insert(id, {amount, payment});
                     failed(fault);
                 }});
    };
    const auto [earlierAmount, earlier] = open.value(id);
    if (earlier.key.isEmpty() || earlier.key == payment.key)
        return send();
    earlier.find({UserManager::whileLoggedIn(),
                  [=, earlierAmount = earlierAmount](const std::optional<Num> &found) {
                      open.remove(id);
                      if (!found)
                          return send();
                      Fault fault;
                      fault.kind = Fault::Business;
                      fault.faultString =
                          LanguageUtil::getMessage(Language::text("deposit_arrived"), earlierAmount.toString());
                      failed(fault);
                  }},
                 failed);
}

} // namespace

Account Deposits::lineOf(const FMasterDto &stay, const Payment &payment)
{
    const auto &[code, amount, cardNo, authNo, bank, remark, begun] = payment;
    Account line;
    line.hotelGroupId = UserManager::getHotelGroupId();
    line.hotelId = UserManager::getHotelId();
    line.accnt = stay.masterBase.id;
    line.subaccnt = 0;
    line.rmno = stay.masterBase.rmno;
    line.taCode = code.code;
    line.arrangeCode = code.arrangeCode;
    line.taDescript = code.descript;
    line.taDescriptEn = code.descriptEn;
    line.quantity = 1;
    line.pay = code.catPosting == u"RF" ? Money(0) - amount : amount; // a refund
    line.genDate = begun;
    line.taRemark = remark;
    if (!cardNo.isEmpty())
        line.taRemark = (Language::text("card_no_colon") + cardNo + u' ' + remark).trimmed();
    line.acceptBank = bank.isNull() ? QString("") : bank;
    if (const auto link = CodeBankLinkUtil::getCodeBankLinkByTaCode(code.code);
        link && !link->arno.isEmpty() && link->arno != u"0")
        line.cardNo = "CAR" + link->arno;
    return line;
}

Accredit Deposits::holdOf(const FMasterDto &stay, const Payment &payment)
{
    Accredit held;
    held.hotelGroupId = UserManager::getHotelGroupId();
    held.hotelId = UserManager::getHotelId();
    held.accnt = stay.masterBase.id;
    held.accntType = "F";
    held.taCode = payment.code.code;
    held.cardNo = payment.cardNo;
    held.authNo = payment.authNo;
    held.expiryDate = payment.begun;
    held.amount = payment.amount;
    held.remark = payment.remark.isNull() ? QString("") : payment.remark;
    return held;
}

void Deposits::post(const Account &line, const Reply<Num> &posted, const Reply<Fault> &failed)
{
    const auto same = [=](const Account &other) {
        return other.taCode == line.taCode && other.pay == line.pay && other.charge == line.charge &&
               sameMoment(other.genDate, line.genDate);
    };
    const SendOnce<Num> payment{
        QStringList{"line", line.accnt.toString(), line.taCode, line.pay.toString(), line.charge.toString(),
                    QString::number(line.genDate.toSecsSinceEpoch())}
            .join(u' '),
        [=](const Reply<Num> &done, const Reply<Fault> &failed) {
            AccountFacadeService::saveAccount(line, done, failed);
        },
        [=](const Reply<std::optional<Num>> &found, const Reply<Fault> &failed) {
            AccountFacadeService::listAccountByAccnt(
                line.accnt, true, true,
                {UserManager::whileLoggedIn(), [=](const QList<Account> &lines) { found(idOf<Account>(lines, same)); }},
                failed);
        }};
    take(line.accnt, line.pay, payment,
         {UserManager::whileLoggedIn(),
          [=](Num id) {
              giveNumber(id, line.taCode);
              posted(id);
          }},
         failed);
}

void Deposits::hold(const Accredit &amount, const Reply<> &held, const Reply<Fault> &failed)
{
    const auto account = amount.accnt.toString();
    const auto same = [=](const Accredit &other) {
        return other.taCode == amount.taCode && other.amount == amount.amount && other.cardNo == amount.cardNo &&
               sameMoment(other.expiryDate, amount.expiryDate);
    };
    const SendOnce<Num> payment{QStringList{"hold", account, amount.taCode, amount.cardNo, amount.amount.toString(),
                                            QString::number(amount.expiryDate.toSecsSinceEpoch())}
                                    .join(u' '),
                                [=](const Reply<Num> &done, const Reply<Fault> &failed) {
                                    AccreditFacadeService::saveAccredit(
                                        0, amount, UserManager::getUserCode(), amount.accnt,
                                        {UserManager::whileLoggedIn(), [=] { done({}); }}, failed);
                                },
                                [=](const Reply<std::optional<Num>> &found, const Reply<Fault> &failed) {
                                    MasterFacadeService::listAccreditTagR(account, "F",
                                                                          {UserManager::whileLoggedIn(),
                                                                           [=](const QVariantList &open) {
                                                                               QList<Accredit> all;
                                                                               for (const auto &row : open)
                                                                                   all.append(toRecord<Accredit>(row));
                                                                               found(idOf<Accredit>(all, same));
                                                                           }},
                                                                          failed);
                                }};
    take(amount.accnt, amount.amount, payment, {UserManager::whileLoggedIn(), [=](Num) { held(); }}, failed);
}
