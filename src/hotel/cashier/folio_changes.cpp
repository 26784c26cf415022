#include "hotel/cashier/folio_changes.h"

#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/send_once.h"
#include "hotel/cashier/folio_request.h"
#include "hotel/folio/folio_service.h"

namespace {

constexpr char posted[] = "SUCCESS";

// The lines say neither of what they are the charge nor for which order: one of that amount since.
void findRoomCharge(const Underway &sent, const Reply<std::optional<QString>> &found, const Reply<Fault> &failed)
{
    const auto request = toRecord<AccountDto>(sent.what);
    auto *login = UserManager::whileLoggedIn();
    const auto look = [=](const QVariantList &rooms) {
        const auto *name = request.fixedCharge->amount == Money(0) ? "halfDay" : "wholeDay";
        const auto compare = [=, since = sent.atHotel()](const QList<Account> &lines) {
            const bool isThere = std::any_of(lines.begin(), lines.end(), [&](const Account &line) {
                return line.genDate >= since && std::any_of(rooms.begin(), rooms.end(), [&](const QVariant &room) {
                           return value(room, "rmno").toString() == line.rmno &&
                                  line.charge == Money(value(room, name).toDouble());
                       });
            });
            found(isThere ? std::optional<QString>(posted) : std::nullopt);
        };
        const auto accounts = FolioRequest::ids(request.fixedCharge->arrangeCode);
        AccountFacadeService::listAccountByAccnt(accounts.value(0), true, false, {login, compare}, failed);
    };
    FAccountSubFacadeService::preAddRoomCharge(request, {login, look}, failed);
}

} // namespace

void FolioChanges::addRoomCharge(const AccountDto &request, const QString &room, const QDateTime &begun,
                                 const Reply<QString> &done, const Reply<Fault> &failed)
{
    Underway order;
    order.subject = "room charge " + request.fixedCharge->arrangeCode;
    order.key = QString::number(begun.toMSecsSinceEpoch());
    order.text = LanguageUtil::getMessage(Language::text("room_charge_of"), room);
    order.what = QVariant::fromValue(request);
    const auto send = [=](const Reply<QString> &done, const Reply<Fault> &failed) {
        // What the hotel refuses comes as an answer.
        const auto answered = [=](const QString &answer) {
            if (answer == QLatin1String(posted))
                return done(answer);
            Fault refused;
            refused.kind = Fault::Business;
            refused.faultString = answer;
            failed(refused);
        };
        FAccountSubFacadeService::addRoomCharge(request, {UserManager::whileLoggedIn(), answered}, failed);
    };
    SendOnce<QString>{.request = order, .send = send, .find = findRoomCharge}(done, failed);
}

void FolioChanges::takeBack(Num account, Num settlement, const QDateTime &begun, const Reply<> &done,
                            const Reply<Fault> &failed)
{
    Underway order;
    order.subject = "settlement " + account.toString();
    order.key = QString::number(begun.toMSecsSinceEpoch());
    order.text = LanguageUtil::getMessage(Language::text("settle_back_of"), settlement.toString());
    order.what = settlement.toString();
    auto *login = UserManager::whileLoggedIn();
    const auto send = [=](const Reply<Num> &done, const Reply<Fault> &failed) {
        AccountSubFacadeService::revocationCheckOut(FolioRequest{{account}, {}, settlement}.dto(),
                                                    {login, [=] { done(settlement); }}, failed);
    };
    const auto find = [=](const Underway &sent, const Reply<std::optional<Num>> &found, const Reply<Fault> &failed) {
        const auto look = [=](const QVariantList &settlements) {
            const bool isThere = std::any_of(settlements.begin(), settlements.end(), [&](const QVariant &row) {
                return Num(value(row, "closeId").toDouble()).toString() == sent.what.toString();
            });
            found(isThere ? std::nullopt : std::optional(settlement));
        };
        AccountFacadeService::listAccountClose(account, {login, look}, failed);
    };
    SendOnce<Num>{.request = order, .send = send, .find = find}({login, [done](Num) { done(); }}, failed);
}
