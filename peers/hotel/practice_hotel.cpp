#include "practice_hotel.h"

#include "initial_data.h"
#include "remote/envelope.h"

#include <QFile>
#include <QTimer>

namespace {

// Calls that are allowed before the login, and those that are allowed while a restored session waits for the password.
const QSet<QByteArray> callsAllowedWithoutLogin{"ssoAppFacadeService.loginAppById",
                                                "ssoAppFacadeService.resetSession",
                                                "hotelUrlFacadeService.getHotelUrlList",
                                                "vyFansMainFacadeService.generateQRCode",
                                                "vyFansMainFacadeService.getLoginStatus",
                                                "vyFansMainFacadeService.sendLoginSuccess",
                                                "workStationStatusFacadeService.exitWorkStation"};
const QSet<QByteArray> callsAllowedWhileLocked{"superSystemFacadeService.unlockAPP"};

// Calls that are rejected until the user has opened a shift, if the hotel uses this option.
const QSet<QByteArray> callsNeedingOpenShift{"fAccountFacade.saveAccount",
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

// Calls that may change data although the client can repeat them. They post the charges that are due on departure, but
// each charge only once.
const QSet<QByteArray> repeatableCallsThatWrite{"accountSubFacade.getChargeAndPay",
                                                "fAccountSubFacade.findTaoBaoFaceResrvListAndBalance"};

enum RejectionStyle { ShownAsNotice, ShownAsError };

// The client recognizes the hotel's own messages by "from", and notices that aren't errors by "bizType".
ErrorMessage createRejectionMessage(const QString &text, const QString &detail, RejectionStyle style)
{
    ErrorMessage error;
    error.faultCode = "1"; // no particular code
    error.faultString = text;
    error.faultDetail = detail;
    error.extendedData = {{"from", "VY"}};
    if (style == ShownAsNotice)
        error.extendedData.insert("bizType", "1");
    return error;
}

ErrorMessage createErrorMessage(const QString &code, const QString &text)
{
    ErrorMessage error;
    error.faultCode = code;
    error.faultString = error.faultDetail = text;
    return error;
}

// Returns the error of a simulated failure that prevents the call. Returns nothing if the call has to be run.
std::optional<ErrorMessage> createSimulatedError(const Call &call, const QString &failure)
{
    if (failure == "fail")
        return createErrorMessage("Server.Processing", "Trouble, as ordered");
    if (failure == "refuse") {
        const QString noDetail;
        return createRejectionMessage(call.localized("酒店拒绝了", "The hotel says no"), noDetail, ShownAsNotice);
    }
    if (failure == "wait") {
        constexpr auto retryLaterCode = "6999", secondsUntilRetry = "2";
        auto retryError = createRejectionMessage(call.localized("请稍候", "Not yet"), secondsUntilRetry, ShownAsError);
        retryError.faultCode = retryLaterCode;
        return retryError;
    }
    return {};
}

// Whether the user has logged in, or the call is allowed without it.
bool isCallAllowed(const Call &call, const QByteArray &name)
{
    if (callsAllowedWithoutLogin.contains(name))
        return true;
    return call.session && (!call.session->isPasswordRequired || callsAllowedWhileLocked.contains(name));
}

// Returns the inconsistent sums in the database, so that tests fail at the call that causes them. Always empty in
// release builds.
QString findInconsistentSums([[maybe_unused]] HotelDatabase &database)
{
#ifdef NDEBUG
    return {};
#else
    return database.queryValue("select group_concat(what, '. ') from wrong_sum").toString();
#endif
}

void requireOpenShift(Call &call)
{
    const bool needsOpenShift = readHotelOption(call, "account", "accountCashierUse") == u"T";
    if (!needsOpenShift)
        return;
    const bool hasOpenShift =
        call.database.queryBool("select 1 from open_cashier where user_code = ?", {call.session->userCode});
    if (!hasOpenShift)
        throw CallRejected{call.localized("请先开账", "Your books are closed. Open them first.")};
}

HttpResponse simulateResponseFailure(const QString &failure, HttpResponse response)
{
    if (failure == "stall")
        response.delivery = HttpResponse::NoResponse;
    else if (failure == "cut" || failure == "colleague")
        response.delivery = HttpResponse::Truncated;
    else if (failure == "slow")
        response.delayMs = 4000;
    else if (failure == "garbage")
        response.body = "\xff\xfe\x0b not what you asked for";
    else if (!failure.isEmpty()) // "error", or any other kind for a plain HTTP page
        response = {"Trouble, as ordered", 500};
    return response;
}

} // namespace

PracticeHotel::PracticeHotel(const QString &file, int additionalCodeCount)
    : database(renameOutdatedDatabase(file))
    , databaseFile(file)
    , httpServer([this](const HttpRequest &request) { return handleRequest(request); })
{
    createOrUpdateDatabase(*this, additionalCodeCount);
    for (const auto &area : {loginCallHandlers(),        codeCallHandlers(),         listQueryCallHandlers(),
                             messageCallHandlers(),      rightsCallHandlers(),       stayCallHandlers(),
                             reservationCallHandlers(),  roomCallHandlers(),         folioCallHandlers(),
                             settlementCallHandlers(),   saleCallHandlers(),         invoiceCallHandlers(),
                             phonePaymentCallHandlers(), guestCallHandlers(),        profileCallHandlers(),
                             guestServiceCallHandlers(), memberCallHandlers(),       memberCardCallHandlers(),
                             couponCallHandlers(),       qrCodeCallHandlers(),       doorCardCallHandlers(),
                             billCallHandlers(),         rateCallHandlers(),         codeSettingsCallHandlers(),
                             commissionCallHandlers(),   housekeepingCallHandlers(), breakfastCallHandlers(),
                             reportCallHandlers(),       receivableCallHandlers(),   nightAuditCallHandlers(),
                             userCallHandlers(),         settingCallHandlers(),      salesPeopleCallHandlers(),
                             budgetCallHandlers(),       channelCallHandlers(),      marketActivityCallHandlers()})
        for (const auto &[name, handler] : area) {
            if (callHandlers.contains(name))
                qFatal("Two methods of the practice hotel are called %s.", name.constData());
            callHandlers.insert(name, handler);
        }
}

HttpResponse PracticeHotel::handleRequest(const HttpRequest &request)
{
    // Training mode uses a second hotel. Its addresses begin with "/varomivo1/" instead of "/varomivo/".
    const bool isForTraining = request.path.section(u'/', 1, 1).endsWith(u'1');
    const bool isTrainingHotel = databaseFile.endsWith(".training");
    if (isForTraining && !isTrainingHotel) {
        if (!trainingHotel)
            trainingHotel = std::make_unique<PracticeHotel>(databaseFile + ".training");
        return trainingHotel->handleRequest(request);
    }
    if (request.path.startsWith("/practice/"))
        return handleTestCommand(request);
    if (request.path.endsWith("/messagebroker/amf"))
        return handleRemoteCall(request);

    const auto name = request.path.section(u'/', -1);
    const auto failure = takeSimulatedFailure(name);
    if (const auto content = readUpdateFile(name); !content.isNull())
        return simulateResponseFailure(failure, {content, 200, "application/octet-stream"});
    if (const auto page = httpPageHandlers().value(name))
        return simulateResponseFailure(failure, page(*this, request));
    return simulateResponseFailure(failure, {"There is no page " + request.path.toUtf8(), 404});
}

QByteArray PracticeHotel::readUpdateFile(const QString &name) const
{
    QFile file(updateFolder + u'/' + name);
    return !updateFolder.isEmpty() && file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

// Commands for tests:
// POST /practice/trouble?call=saveWalkIn&kind=stall&times=2 makes the next calls of that name fail. The kinds are:
// - "fail": the call isn't run, and the reply is an error.
// - "refuse": the call isn't run, and the reply says that the hotel rejects it.
// - "wait": the call isn't run, and the reply asks the client to try again after two seconds.
// - "stall": the call is run, but the reply is missing.
// - "cut": the call is run, but the reply is cut off.
// - "garbage": the call is run, but the reply is invalid.
// - "error": the call is run, but the reply is an HTTP error.
// - "slow": the reply arrives after four seconds.
// - "lost": the request doesn't arrive.
// - "late": the request arrives after some seconds, and the reply is lost.
// - "colleague": another user makes the same call instead, and the reply is lost.
// POST /practice/slow?ms=800 delays each reply from now on.
// POST /practice/scan?status=success&user_code=LIN&shift=2 acts as a phone that scans the newest QR code.
// POST /practice/night moves the time to just after midnight; the previous day isn't closed yet.
// POST /practice/lose-sessions ends all sessions, so that users have to type their passwords again.
HttpResponse PracticeHotel::handleTestCommand(const HttpRequest &request)
{
    const auto urlParameter = [&](const char *name) { return request.query.queryItemValue(QString::fromLatin1(name)); };
    if (request.method == "POST" && request.path.endsWith("/lose-sessions")) {
        sessions.clear();
        return {};
    }
    if (request.method == "POST" && request.path.endsWith("/scan")) {
        database.run("update scan set status = ?, user_code = ?, shift = ? where id = (select max(id) from scan)",
                     {urlParameter("status"), urlParameter("user_code"), urlParameter("shift")});
        return {};
    }
    if (request.method == "POST" && request.path.endsWith("/slow")) {
        httpServer.delayMs = urlParameter("ms").toInt();
        return {};
    }
    if (request.method == "POST" && request.path.endsWith("/night")) {
        shiftDates(database, -1); // now the business date is yesterday, as after midnight
        return {};
    }
    if (request.method == "POST" && request.path.endsWith("/trouble")) {
        const int times = qMax(1, urlParameter("times").toInt());
        for (int i = 0; i < times; ++i)
            simulatedFailures.insert(urlParameter("call"), urlParameter("kind"));
        return {};
    }
    return {"POST trouble?call=NAME&kind=fail|refuse|wait|error|stall|cut|lost|colleague|late|slow|garbage&times=1, "
            "slow?ms=N, night, or lose-sessions",
            404};
}

// Returns the simulated failure for this call and removes it; empty if there is none.
QString PracticeHotel::takeSimulatedFailure(const QString &call)
{
    const auto simulatedFailure = simulatedFailures.find(call);
    if (simulatedFailure == simulatedFailures.end())
        return {};
    const auto failureKind = *simulatedFailure;
    simulatedFailures.erase(simulatedFailure);
    return failureKind;
}

// Answers a remote call, which is sent in the binary format AMF.
HttpResponse PracticeHotel::handleRemoteCall(const HttpRequest &request)
{
    const auto packet = amf::parsePacket(request.body);
    if (!packet.error.isEmpty())
        return {packet.error.toUtf8(), 400};
    HttpResponse response;
    response.contentType = QByteArray(amf::contentType.data(), amf::contentType.size());
    const auto headers = value(packet.message, "headers").toMap();
    Call call{.hotel = *this,
              .database = database,
              .locale = headers["flex.messaging.request.language"].toString(),
              .sessionId = request.cookie("JSESSIONID")};
    if (call.sessionId.isEmpty()) {
        call.sessionId = randomToken();
        response.cookie = "JSESSIONID=" + call.sessionId;
    }
    const auto name = value(packet.message, "operation").toString();
    const auto failure = takeSimulatedFailure(name);
    if (failure == "lost") // the client gets a truncated response, but the call isn't run
        return {.body = "nothing", .delivery = HttpResponse::Truncated};
    if (failure == "late") {
        // Runs the call later. Its reply isn't sent.
        QTimer::singleShot(lateFailureDelay, &httpServer, [this, request] { handleRemoteCall(request); });
        return {.delivery = HttpResponse::NoResponse};
    }
    call.arguments = value(packet.message, "body").toList();
    // Whether a call can be repeated is derived from its connection. For a call that it must not repeat, the client
    // always opens a new connection: see Http::post(). The first call on a connection counts as one of these.
    call.canBeRepeated = request.isOnReusedConnection;
    const auto service = value(packet.message, "destination").toByteArray();
    const auto result = executeCall(call, service + '.' + name.toLatin1(), failure);
    response.body = amf::packReply(packet, result);
    const bool isReplyAlreadyError = failure == "fail" || failure == "refuse" || failure == "wait";
    return isReplyAlreadyError ? response : simulateResponseFailure(failure, response);
}

// Runs a call. Returns its result, or an ErrorMessage.
QVariant PracticeHotel::executeCall(Call &call, const QByteArray &name, const QString &failure)
{
    const auto session = sessions.find(call.sessionId);
    call.session = session == sessions.end() ? nullptr : &*session;
    if (name.startsWith('.'))
        return {}; // the client calls no service, but only checks the connection
    if (const auto error = createSimulatedError(call, failure))
        return QVariant::fromValue(*error);
    const auto handler = callHandlers.constFind(name);
    if (handler == callHandlers.constEnd())
        return QVariant::fromValue(createErrorMessage("Server.ResourceUnavailable",
                                                      "The practice hotel has no method " + QString::fromLatin1(name)));
    if (!isCallAllowed(call, name))
        return QVariant::fromValue(createRejectionMessage(call.localized("会话已失效", "The session is lost"),
                                                          "SESSION_INVALID", ShownAsError));
    Session colleague;
    if (failure == "colleague") {
        // Another user from opening/people.sql makes the call, so the arguments contain another user code.
        colleague.userCode = "ZHOU";
        for (auto &argument : call.arguments)
            if (argument == call.session->userCode)
                argument = colleague.userCode;
        call.session = &colleague;
    }
    return runInTransaction(call, name, *handler);
}

QVariant PracticeHotel::runInTransaction(Call &call, const QByteArray &name, const CallHandler &handler)
{
    database.runAll("begin immediate");
    // If the client may repeat the call after a lost reply, the call can't write. Otherwise, tests would pass although
    // a guest could be charged twice.
    if (call.canBeRepeated && !repeatableCallsThatWrite.contains(name))
        database.runAll("pragma query_only = on");
    database.currentUser = call.session ? call.session->userCode : QString();
    const auto restoreDatabase = qScopeGuard([this] {
        database.currentUser.clear();
        database.runAll("pragma query_only = off");
    });
    try {
        if (callsNeedingOpenShift.contains(name))
            requireOpenShift(call);
        // Only the call that causes the inconsistency fails, not those after it.
        const bool wasConsistent = findInconsistentSums(database).isEmpty();
        const auto result = handler(call);
        if (const auto wrongSums = findInconsistentSums(database); wasConsistent && !wrongSums.isEmpty()) {
            qWarning("%s leaves wrong books. %s", name.constData(), qPrintable(wrongSums));
            throw std::runtime_error(name.toStdString() + " leaves wrong books");
        }
        database.runAll("commit");
        return result;
    } catch (const CallRejected &rejection) {
        database.runAll("rollback");
        return QVariant::fromValue(createRejectionMessage(rejection.text, rejection.text, ShownAsNotice));
    } catch (const std::exception &exception) {
        database.runAll("rollback");
        qWarning("%s: %s", name.constData(), exception.what());
        return QVariant::fromValue(createErrorMessage("Server.Processing", QString::fromUtf8(exception.what())));
    }
}
