#include "practice_hotel.h"

#include "opening.h"
#include "remote/envelope.h"

#include <QFile>
#include <QTimer>

namespace {

// What a workstation may call before its user is known, and while a lost session waits for the password.
const QSet<QByteArray> forStrangers{"ssoAppFacadeService.loginAppById",
                                    "ssoAppFacadeService.resetSession",
                                    "hotelUrlFacadeService.getHotelUrlList",
                                    "vyFansMainFacadeService.generateQRCode",
                                    "vyFansMainFacadeService.getLoginStatus",
                                    "vyFansMainFacadeService.sendLoginSuccess",
                                    "workStationStatusFacadeService.exitWorkStation"};
const QSet<QByteArray> forLocked{"superSystemFacadeService.unlockAPP"};

// What nobody posts whose books are closed.
const QSet<QByteArray> forCashiers{"fAccountFacade.saveAccount",
                                   "fAccountFacade.scanAndCharge",
                                   "fAccountFacade.balanceAccountReason",
                                   "fAccountFacade.transferAccount",
                                   "accountSubFacade.splitAccount",
                                   "fAccountSubFacade.addRoomCharge",
                                   "fAccountSubFacade.updateBusinessCheckOutMivo",
                                   "accountSubFacade.revocationCheckOutPayClient",
                                   "arAccountFacadeService.addaccount",
                                   "arAccountPmsFacade.saveScanAccountForAr",
                                   "cardFacadeService.saveAccountPay",
                                   "cardFacadeService.saveAccountPayTimes",
                                   "cardFacadeService.saveScanAccountForCard",
                                   "cardFacadeService.saveReturnScanPay"};

// "from" marks what the hotel itself says, "bizType" what is no error but a message to read.
ErrorMessage refusal(const QString &text, const QString &detail, bool message)
{
    ErrorMessage error;
    error.faultCode = "1";
    error.faultString = text;
    error.faultDetail = detail;
    error.extendedData = {{"from", "VY"}};
    if (message)
        error.extendedData.insert("bizType", "1");
    return error;
}

ErrorMessage failure(const QString &code, const QString &text)
{
    ErrorMessage error;
    error.faultCode = code;
    error.faultString = error.faultDetail = text;
    return error;
}

// Tests hear at once of a call that leaves wrong books.
QString wrongSums([[maybe_unused]] Store &store)
{
#ifdef NDEBUG
    return {};
#else
    return store.cell("select group_concat(what, '. ') from wrong_sum").toString();
#endif
}

HttpAnswer spoiled(const QString &trouble, HttpAnswer answer)
{
    if (trouble == "stall")
        answer.delivery = HttpAnswer::Never;
    else if (trouble == "cut" || trouble == "colleague")
        answer.delivery = HttpAnswer::Cut;
    else if (trouble == "slow")
        answer.pause = 4000;
    else if (trouble == "garbage")
        answer.body = "\xff\xfe\x0b not what you asked for";
    else if (!trouble.isEmpty())
        answer = {"Trouble, as ordered", 500};
    return answer;
}

} // namespace

PracticeHotel::PracticeHotel(const QString &file, int extraCodes)
    : store(usableFile(file))
    , file(file)
    , http([this](const HttpRequest &request) { return answer(request); })
{
    openBooks(*this, extraCodes);
    for (const auto &area :
         {loginMethods(),         codeMethods(),        listMethods(),        messageMethods(),    rightsMethods(),
          stayMethods(),          reservationMethods(), roomMethods(),        folioMethods(),      settlementMethods(),
          saleMethods(),          invoiceMethods(),     scanPaymentMethods(), guestMethods(),      profileMethods(),
          guestServiceMethods(),  memberMethods(),      cardMethods(),        couponMethods(),     phoneMethods(),
          doorCardMethods(),      billMethods(),        rateMethods(),        catalogueMethods(),  commissionMethods(),
          housekeepingMethods(),  breakfastMethods(),   reportMethods(),      receivableMethods(), nightAuditMethods(),
          userMethods(),          settingMethods(),     salesPeopleMethods(), budgetMethods(),     channelMethods(),
          marketActivityMethods()})
        for (const auto &[name, method] : area) {
            if (methods.contains(name))
                qFatal("Two methods of the practice hotel are called %s.", name.constData());
            methods.insert(name, method);
        }
}

HttpAnswer PracticeHotel::answer(const HttpRequest &request)
{
    // Those who train work in a second hotel, below "varomivo1".
    if (request.path.section(u'/', 1, 1).endsWith(u'1') && !file.endsWith(".training")) {
        if (!training)
            training = std::make_unique<PracticeHotel>(file + ".training");
        return training->answer(request);
    }
    if (request.path.startsWith("/practice/"))
        return practice(request);
    if (request.path.endsWith("/messagebroker/amf"))
        return remoteCalls(request);

    const auto name = request.path.section(u'/', -1);
    if (const auto content = folderFile(name); !content.isNull())
        return spoiled(takeTrouble(name), {content, 200, "application/octet-stream"});
    const auto page = pages().value(name);
    return spoiled(takeTrouble(name),
                   page ? page(*this, request) : HttpAnswer{"There is no page " + request.path.toUtf8(), 404});
}

QByteArray PracticeHotel::folderFile(const QString &name) const
{
    QFile file(folder + u'/' + name);
    return !folder.isEmpty() && file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// POST /practice/trouble?call=saveWalkIn&kind=stall&times=2: the next calls of that name go wrong. "fail",
// "refuse" and "wait" (for two seconds, and ask again) come in place of what was asked for; the other kinds do it and
// lose the answer. "lost" never gets here, and with "colleague" somebody else does the same at that moment.
// "late" is held up on its way for some seconds, and its answer is lost; "slow" answers after four.
// POST /practice/slow?ms=800: each answer takes so long from now on.
// POST /practice/scan?status=success&user_code=LIN&shift=2: what a phone does with the code that was shown last.
// POST /practice/night: midnight has just passed, and the day that has ended isn't closed yet.
// POST /practice/lose-sessions: everybody has to give the password again.
HttpAnswer PracticeHotel::practice(const HttpRequest &request)
{
    const auto value = [&](const char *name) { return request.query.queryItemValue(QString::fromLatin1(name)); };
    if (request.method == "POST" && request.path.endsWith("/lose-sessions")) {
        sessions.clear();
        return {};
    }
    if (request.method == "POST" && request.path.endsWith("/scan")) {
        store.run("update scan set status = ?, user_code = ?, shift = ? where id = (select max(id) from scan)",
                  {value("status"), value("user_code"), value("shift")});
        return {};
    }
    if (request.method == "POST" && request.path.endsWith("/slow")) {
        http.pause = value("ms").toInt();
        return {};
    }
    if (request.method == "POST" && request.path.endsWith("/night")) {
        moveDays(store, -1);
        return {};
    }
    if (request.method == "POST" && request.path.endsWith("/trouble")) {
        for (int i = qMax(1, value("times").toInt()); i > 0; --i)
            troubles.insert(value("call"), value("kind"));
        return {};
    }
    return {"POST trouble?call=NAME&kind=fail|refuse|wait|error|stall|cut|lost|colleague|late|slow|garbage&times=1, "
            "slow?ms=N, night, "
            "or lose-sessions",
            404};
}

// What has to go wrong with this call; empty when nothing has.
QString PracticeHotel::takeTrouble(const QString &call)
{
    const auto found = troubles.find(call);
    if (found == troubles.end())
        return {};
    const auto kind = *found;
    troubles.erase(found);
    return kind;
}

HttpAnswer PracticeHotel::remoteCalls(const HttpRequest &request)
{
    const auto packet = amf::unpack(request.body);
    if (!packet.error.isEmpty())
        return {packet.error.toUtf8(), 400};
    HttpAnswer answer;
    answer.type = QByteArray(amf::contentType.data(), amf::contentType.size());
    Call call{*this, store, value(packet.message, "headers").toMap()["flex.messaging.request.language"].toString(),
              request.cookie("JSESSIONID")};
    if (call.client.isEmpty()) {
        call.client = secret();
        answer.cookie = "JSESSIONID=" + call.client;
    }
    const auto name = value(packet.message, "operation").toString();
    const auto trouble = takeTrouble(name);
    if (trouble == "lost")
        return {.body = "nothing", .delivery = HttpAnswer::Cut};
    if (trouble == "late") {
        QTimer::singleShot(lateness, &http, [this, request] { remoteCalls(request); });
        return {.delivery = HttpAnswer::Never};
    }
    call.arguments = value(packet.message, "body").toList();
    answer.body = amf::packAnswer(
        packet, reply(call, value(packet.message, "destination").toByteArray() + '.' + name.toLatin1(), trouble));
    return spoiled(trouble == "fail" || trouble == "refuse" || trouble == "wait" ? QString() : trouble, answer);
}

// The result, or an ErrorMessage.
QVariant PracticeHotel::reply(Call &call, const QByteArray &name, const QString &trouble)
{
    const auto session = sessions.find(call.client);
    call.session = session == sessions.end() ? nullptr : &*session;
    const auto method = methods.constFind(name);
    const auto error = [](const ErrorMessage &error) { return QVariant::fromValue(error); };
    if (name.startsWith('.'))
        return {}; // the channel says hello
    if (trouble == "fail")
        return error(failure("Server.Processing", "Trouble, as ordered"));
    if (trouble == "refuse")
        return error(refusal(call.say("酒店拒绝了", "The hotel says no"), {}, true));
    if (trouble == "wait") {
        auto later = refusal(call.say("请稍候", "Not yet"), "2", false);
        later.faultCode = "6999";
        return error(later);
    }
    if (method == methods.constEnd())
        return error(
            failure("Server.ResourceUnavailable", "The practice hotel has no method " + QString::fromLatin1(name)));
    if (!forStrangers.contains(name) && (!call.session || (call.session->locked && !forLocked.contains(name))))
        return error(refusal(call.say("会话已失效", "The session is lost"), "SESSION_INVALID", false));
    Session colleague;
    if (trouble == "colleague") {
        colleague.userCode = "ZHOU";
        for (auto &argument : call.arguments)
            if (argument == call.session->userCode)
                argument = colleague.userCode;
        call.session = &colleague;
    }
    // A call is done whole or not at all.
    store.runAll("begin immediate");
    store.user = call.session ? call.session->userCode : QString();
    const auto left = qScopeGuard([this] { store.user.clear(); });
    try {
        if (forCashiers.contains(name) && setting(call, "account", "accountCashierUse") == u"T" &&
            !store.cell("select 1 from open_cashier where user_code = ?", {call.session->userCode}).toBool())
            throw Refusal{call.say("请先开账", "Your books are closed. Open them first.")};
        const bool wasRight = wrongSums(store).isEmpty();
        const auto answer = (*method)(call);
        if (const auto wrong = wrongSums(store); wasRight && !wrong.isEmpty()) {
            qWarning("%s leaves wrong books. %s", name.constData(), qPrintable(wrong));
            throw std::runtime_error(name.toStdString() + " leaves wrong books");
        }
        store.runAll("commit");
        return answer;
    } catch (const Refusal &no) {
        store.runAll("rollback");
        return error(refusal(no.text, no.text, true));
    } catch (const std::exception &exception) {
        store.runAll("rollback");
        qWarning("%s: %s", name.constData(), exception.what());
        return error(failure("Server.Processing", QString::fromUtf8(exception.what())));
    }
}
