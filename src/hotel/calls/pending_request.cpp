#include "hotel/calls/pending_request.h"

#include "base/date_utils.h"
#include "base/program/config.h"
#include "base/program/process.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "local/store/sealed_store.h"
#include "remote/call_context.h"
#include "remote/service.h"

#include <QCoreApplication>
#include <QSet>

#include "moc_pending_request.cpp"

RECORDS(PendingRequest)

std::chrono::seconds PendingRequest::maxTransitTimeAfterDisconnect = std::chrono::minutes(2);

static QString hotelIdsPath() // "hotel/1/2", or "training/1/2" in the training database
{
    return QStringList{LoadConfig::isTrain ? "training" : "hotel", UserManager::getHotelGroupId().toString(),
                       UserManager::getHotelId().toString()}
        .join(u'/');
}

// Adds the hotel's code to a path in the local store, because hotels on different servers may have the same ids.
static QString addHotelCodeAndMoveOldData(const QString &pathWithoutCode)
{
    const auto path = pathWithoutCode + u'/' + UserManager::getHotelCode();
    // Earlier versions of the program used paths without the code. Their data is moved once.
    static QSet<QString> movedPaths;
    if (UserManager::getUser() && !movedPaths.contains(pathWithoutCode)) {
        movedPaths.insert(pathWithoutCode);
        SealedStore::changeOwnerOfValues(pathWithoutCode, path);
    }
    return path;
}

QString hotelStorePath(const char *kind) { return addHotelCodeAndMoveOldData(QString(kind) + u'/' + hotelIdsPath()); }
QString userStorePath() { return addHotelCodeAndMoveOldData(hotelIdsPath() + u'/' + UserManager::getUserCode()); }
static QString pendingRequestStorePath() { return hotelStorePath("underway"); } // must not change: data is stored there

// Returns a text such as "Payment of 100.00 (Cash)". `codeName` may be empty.
static QString describePosting(const char *textKey, Money amount, const QString &codeName)
{
    const auto amountText = amount.toString();
    return Language::text(textKey,
                          codeName.isEmpty() ? amountText : QStringLiteral("%1 (%2)").arg(amountText, codeName));
}

QString PendingRequest::describePayment(Money payment, const QString &way)
{
    if (payment < Money(0))
        return describePosting("refund_of", -payment, way);
    return describePosting("payment_of", payment, way);
}

QString PendingRequest::describeCharge(Money charge, const QString &code)
{
    return describePosting("charge_of", charge, code);
}

std::optional<PendingRequest> PendingRequest::find(const QString &subject)
{
    const auto stored = SealedStore::load(pendingRequestStorePath(), subject);
    return stored.isValid() ? std::optional(toRecord<PendingRequest>(stored)) : std::nullopt;
}

// The subject of an archived copy is that of the request, this separator and a time.
static const QLatin1String archivedSubjectTimeSeparator(" aside ");

std::optional<PendingRequest> PendingRequest::findEarlierForSameSubject() const
{
    const auto last = find(subject);
    if (last && !last->isProcessed())
        return last;
    for (const auto &archived : all())
        if (archived.subject.startsWith(subject + archivedSubjectTimeSeparator) && archived.key == key)
            return archived;
    return last;
}

QList<PendingRequest> PendingRequest::find(const Fault &fault)
{
    QList<PendingRequest> sent;
    for (const auto &subject : subjectsOfFault(fault))
        if (const auto request = find(subject))
            sent << *request;
    return sent;
}

QList<PendingRequest> PendingRequest::all()
{
    // Requests that markDone() has completed have an expiry time, so loadValuesOfOwner() leaves them out.
    return toRecords<PendingRequest>(SealedStore::loadValuesOfOwner(pendingRequestStorePath()));
}

void PendingRequest::save() const { SealedStore::save(pendingRequestStorePath(), subject, QVariant::fromValue(*this)); }

void PendingRequest::saveBeforeSending()
{
    sentAt = QDateTime::currentDateTime();
    until = sentAt.addSecs(LoadConfig::requestTimeout + maxTransitTimeAfterDisconnect.count());
    program = QCoreApplication::applicationPid();
    if (user.isEmpty())
        user = UserManager::getUserCode();
    save();
}

// If the request needed several calls, or shared one call with other requests, it can't be repeated automatically. A
// phone payment can't either, because it needs a new code from the guest's phone.
void PendingRequest::saveCallForResend(const QList<RemoteCall> &recordedCalls)
{
    if (recordedCalls.size() != 1 || onPhone)
        return;
    const auto &recorded = recordedCalls.first();
    call = QVariantMap{{"destination", recorded.destination},
                       {"operation", recorded.operation},
                       {"options", int(recorded.options)},
                       {"arguments", recorded.arguments}};
    save();
}

// Replaces the business date in the arguments of a call. A request that is sent again is booked on the current business
// date, not on that of the first attempt.
static QVariant withCurrentBizDate(QVariant argument)
{
    if (argument.typeId() == QMetaType::QVariantList) {
        QVariantList updatedItems;
        for (const auto &item : argument.toList())
            updatedItems << withCurrentBizDate(item);
        return updatedItems;
    }
    if (value(argument, "bizDate").toDateTime().isValid())
        setValue(argument, "bizDate", DateUtils::bizDate.value());
    return argument;
}

void PendingRequest::resend(const Callback<QVariant> &answered, const Callback<Fault> &failed) const
{
    const auto stored = toMap(call);
    Service::send({.destination = stored["destination"].toString(),
                   .operation = stored["operation"].toString(),
                   .options = CallOptions(stored["options"].toInt()),
                   .arguments = withCurrentBizDate(stored["arguments"]).toList(),
                   .replyType = {}, // any type
                   .successCallback = answered,
                   .failureCallback = failed,
                   .endpoint = {}}); // the current server
}

void PendingRequest::handleLostReply(const Fault &fault) const
{
    if (onUnanswered)
        onUnanswered(*this); // starts the background check
    const auto updateLatestArrival = [sent = *this] {
        auto current = find(sent.subject);
        const bool isSameAttempt = current && !current->isDone && current->sentAt == sent.sentAt;
        if (!isSameAttempt)
            return;
        // The connection has just been closed.
        current->until = QDateTime::currentDateTime().addSecs(maxTransitTimeAfterDisconnect.count());
        current->save();
    };
    Service::notifyWhenCancelledCallEnds(fault.messageId, {Service::dispatcher(), updateLatestArrival});
}

// Compares whole seconds, because some server texts have no milliseconds.
bool PendingRequest::isAttemptOfSameRequest(const PendingRequest &other) const
{
    return key == other.key && begun.toSecsSinceEpoch() == other.begun.toSecsSinceEpoch();
}

bool PendingRequest::isStillPending() const
{
    const auto current = find(subject);
    return current && !current->isProcessed() && current->sentAt == sentAt;
}

void PendingRequest::deleteFromStore() const { SealedStore::remove(pendingRequestStorePath(), subject); }

std::shared_ptr<SealedStore::ValueLock> PendingRequest::claim() const
{
    return SealedStore::tryAcquireValueLock(pendingRequestStorePath(), subject);
}

bool PendingRequest::isClaimed() const
{
    return SealedStore::isValueLockedByAnyInstance(pendingRequestStorePath(), subject);
}

void PendingRequest::markDone() const
{
    if (subject.contains(archivedSubjectTimeSeparator))
        return deleteFromStore();
    auto completedRequest = *this;
    completedRequest.isDone = true;
    completedRequest.foundAt = {}; // the user knows that the request is complete
    completedRequest.sentAt = QDateTime::currentDateTime();
    // Completed requests expire after two days, because each guest leaves several of them. They are only needed to
    // recognise old copies of the same request.
    SealedStore::save(pendingRequestStorePath(), subject, QVariant::fromValue(completedRequest),
                      completedRequest.sentAt.addDays(2));
}

void PendingRequest::markDoneWithoutReply() const
{
    auto completedRequest = *this;
    completedRequest.isDone = true;
    completedRequest.sentAt = completedRequest.foundAt = QDateTime::currentDateTime();
    completedRequest.save();
}

void PendingRequest::saveArchivedCopy() const
{
    auto archivedRequest = *this;
    // The time makes the new subject unique, because several requests for the same subject may be archived.
    archivedRequest.subject += archivedSubjectTimeSeparator + begun.toString(Qt::ISODate);
    archivedRequest.save();
}

void PendingRequest::archiveSettlementPayment() const
{
    if (settled.isEmpty())
        return;
    auto completedRequest = *this;
    completedRequest.key.clear(); // so that the next payment of the same amount doesn't count as a duplicate
    completedRequest.isDone = true;
    completedRequest.sentAt = completedRequest.foundAt = QDateTime::currentDateTime();
    completedRequest.saveArchivedCopy();
}

Callback<Fault> PendingRequest::createFaultHandlerOfferingRecheck(const Callback<Fault> &failed,
                                                                  const std::function<void()> &retry)
{
    auto *login = UserManager::sessionContext();
    return {login, [=, retry = bindToCallContext(retry)](Fault fault) {
                if (isPendingFault(fault))
                    fault.retry = {login, retry};
                failed(fault);
            }};
}

bool PendingRequest::isCertainlyNotProcessed(const Fault &fault)
{
    const bool isRefused = fault.kind == Fault::NoSession || fault.kind == Fault::Business;
    const bool wasNeverReceived =
        fault.faultCode == LoginConstant::CLIENT_ERROR_MESSAGESEND || fault.requestState.isNotReceived;
    return isRefused || wasNeverReceived;
}

Fault PendingRequest::toNotReceivedFault(Fault fault)
{
    fault.requestState.isNotReceived = true;
    return fault;
}

Fault PendingRequest::toNotSentFault(Fault fault)
{
    if (fault.isReplyLost()) // the lost reply is that of the preceding query; the request itself wasn't sent
        fault.faultString = connectionFaultText(LoginConstant::CLIENT_ERROR_MESSAGESEND);
    if (!isCertainlyNotProcessed(fault))
        fault.faultCode = LoginConstant::CLIENT_ERROR_MESSAGESEND; // isCertainlyNotProcessed() recognises this code
    return fault;
}

PendingRequest PendingRequest::copyWithHighestRowId(const QVariantList &rows) const
{
    auto sent = *this;
    sent.last = 0;
    for (const auto &row : rows)
        sent.last = std::max(sent.last.toDouble(), value(row, "id").toDouble());
    return sent;
}

QVariantList PendingRequest::filterRowsCreatedSinceSending(const QVariantList &rows) const
{
    return filterRows(rows, [&](const QVariant &row) {
        return value(row, "id").toDouble() > last.orZero() && mayUserHaveCreatedRow(row);
    });
}

Callback<Fault> PendingRequest::createStatusQueryFaultHandler(const Callback<> &proceed,
                                                              const Callback<Fault> &failed) const
{
    const bool wasSent = sentAt.isValid();
    if (wasSent)
        return failed;
    return {proceed, [proceed](const Fault &) { proceed(); }}; // has the same owner as `proceed`
}

QString PendingRequest::creatorOfServerRecord(const QVariant &row)
{
    QString creator;
    for (const auto *field : {"createUser", "create_user", "masterBase.createUser", "articleReceiptMaster.createUser"})
        if (creator.isEmpty())
            creator = value(row, field).toString();
    return creator;
}

bool PendingRequest::mayUserHaveCreatedRow(const QVariant &row) const
{
    const auto creator = creatorOfServerRecord(row);
    const QStringList userCodes{user, UserManager::getUserCode()};
    // The server books a phone payment when a user queries its status. This user becomes the creator of the payment,
    // and may be a colleague.
    return onPhone || creator.isEmpty() || userCodes.contains(creator, Qt::CaseInsensitive);
}

// Returns the time until which the request may still arrive on the server. If the process that has sent the request has
// ended, this time may be earlier, because its connections are closed.
static QDateTime latestPossibleRequestArrival(const PendingRequest &sent)
{
    static const auto firstCheck = QDateTime::currentDateTime();
    // "Mivo" is this program. Another program may have got the same process id since.
    const bool hasSenderExited = sent.program > 0 && !isMivoProcess(sent.program);
    if (!hasSenderExited)
        return sent.until;
    // It is unknown when the sender has ended. Assumes that this was before the first check in this process.
    const auto latestExit = std::max(sent.sentAt, firstCheck);
    return std::min(sent.until, latestExit.addSecs(PendingRequest::maxTransitTimeAfterDisconnect.count()));
}

bool PendingRequest::mayBeInTransit() const
{
    return latestPossibleRequestArrival(*this) > QDateTime::currentDateTime();
}

static Fault makeAlreadyProcessedFault(const QString &text)
{
    auto fault = Fault::createLocalBusinessFault(text);
    fault.requestState.isAlreadyProcessed = true;
    return fault;
}

static QString formatTimeOrDate(const QDateTime &time)
{
    return time.toString(time.date() == QDate::currentDate() ? QStringLiteral("HH:mm:ss")
                                                             : QStringLiteral("yyyy-MM-dd HH:mm"));
}

static bool isSentByCurrentUser(const PendingRequest &sent)
{
    return sent.user.compare(UserManager::getUserCode(), Qt::CaseInsensitive) == 0;
}

// Returns when the payment was sent. If a colleague has sent it, adds the name, because the money is in the colleague's
// till.
static QString sentAtText(const PendingRequest &sent)
{
    const auto time = formatTimeOrDate(sent.sentAt);
    const bool isSentByColleague = !sent.user.isEmpty() && !isSentByCurrentUser(sent);
    return isSentByColleague ? QStringLiteral("%1 (%2)").arg(time, sent.user) : time;
}

Fault PendingRequest::createPendingFault() const
{
    if (isDone)
        return makeAlreadyProcessedFault(Language::text("underway_done", text));
    const bool mayStillArrive = mayBeInTransit();
    Fault fault;
    fault.kind = Fault::TimedOut;
    // "… It hasn't gone through yet, but still may until 14:05. …", or "… it still hasn't gone through."
    fault.faultString = Language::text(mayStillArrive ? "underway_open" : "underway_late", text, sentAtText(*this),
                                       formatTimeOrDate(latestPossibleRequestArrival(*this)));
    if (onPhone && !mayStillArrive)
        fault.faultString += u'\n' + Language::text("underway_phone"); // "The guest may still confirm the payment. …"
    fault.requestState = {.pendingSubjects = {subject}, .isSafeToResend = !mayStillArrive, .isPhonePayment = onPhone};
    return fault;
}

Fault PendingRequest::createPendingFaultForEditedRetry(const PendingRequest &newer) const
{
    auto result = createPendingFault();
    if (isSafeToResend(result) && newer.text != text) {
        // "If you send it again now, this is sent instead: …"
        result.faultString += u'\n' + Language::text("underway_instead", newer.text);
    }
    return result;
}

Fault PendingRequest::createBlockedRequestFault(const PendingRequest &next) const
{
    auto result = createPendingFault();
    const bool hasSameContent = key == next.key;
    // Only payments and charges may be entered twice on purpose. Any other request with the same content is a retry.
    if (hasSameContent && amount.isEmpty())
        return result;
    result.requestState.isEarlierRequest = true;
    result.requestState.isDuplicate = hasSameContent;
    return result;
}

// `next` only counts as a duplicate for ten minutes. They begin when this request was found on the server, not when it
// was sent, because the server may have been unreachable for long.
Fault PendingRequest::createAlreadyProcessedFault(const PendingRequest &next) const
{
    constexpr int tenMinutes = 10 * 60;          // in seconds
    const bool isTimeStored = foundAt.isValid(); // otherwise, the request was found just now
    const bool isRecent = !isTimeStored || foundAt.addSecs(tenMinutes) > QDateTime::currentDateTime();
    auto fault = makeAlreadyProcessedFault(Language::text("underway_arrived", text, sentAtText(*this)));
    fault.requestState.isEarlierRequest = true;
    fault.requestState.isDuplicate = key == next.key && isRecent && isSentByCurrentUser(*this);
    return fault;
}

QString PendingRequest::warningAboutFoundRowWithoutCreator() const
{
    return Language::text("underway_unnamed", text, sentAtText(*this));
}

Fault PendingRequest::createRequestResentFault() const
{
    auto fault = makeAlreadyProcessedFault(Language::text("underway_posted", text));
    fault.isUserInformed = true; // the user has just sent the request again, and needs no message about it
    return fault;
}

Callback<Fault> PendingRequest::createFaultHandlerWithEarlierResend(const Callback<Fault> &reportFault)
{
    return {UserManager::sessionContext(), [reportFault](Fault fault) {
                // After the earlier payment was sent again, the new one must not follow, so both callbacks only send
                // the earlier one. Only for a duplicate, the message has a button "2 × 100.00" that sends both.
                if (fault.resendEarlierRequest && !isDuplicateOfEarlierRequest(fault))
                    fault.resendEarlierRequestAndRetry = fault.resendEarlierRequest;
                reportFault(fault);
            }};
}

Callback<Fault> PendingRequest::addNotSentNoteToFaults(const Callback<Fault> &reportFault) const
{
    return {UserManager::sessionContext(), [reportFault, unsent = text](Fault fault) {
                if (isFaultAboutEarlierRequest(fault) && !isDuplicateOfEarlierRequest(fault))
                    fault.faultString += u'\n' + Language::text("underway_unsent", unsent);
                reportFault(fault);
            }};
}

Fault PendingRequest::createOutcomeUnknownFault(const Fault &fault, bool isEarlier) const
{
    auto outcomeUnknownFault = fault;
    // If the session has ended, the lock screen already tells the user why the server couldn't be asked.
    const auto reason = fault.kind == Fault::NoSession ? Language::text("action_in_doubt") : fault.faultString;
    outcomeUnknownFault.faultString = text + ": " + reason;
    // The rest of `fault` is about the search, not about this request.
    outcomeUnknownFault.extendedData.clear();
    outcomeUnknownFault.requestState = {.pendingSubjects = {subject}, .isEarlierRequest = isEarlier};
    outcomeUnknownFault.hasActionOnlyReadData = false;
    return outcomeUnknownFault;
}

Fault PendingRequest::mergeFaultsOfRequests(const QList<Fault> &faults)
{
    auto merged = faults.value(0);
    QStringList subjects;
    std::map<QString, QStringList> requestsByReason; // descriptions of the requests with the same fault text
    const bool areSafeToResend = std::all_of(faults.begin(), faults.end(), isSafeToResend);
    for (const auto &fault : faults) {
        const auto sent = find(fault);
        // The fault text begins with the description of the request.
        const auto description = sent.isEmpty() ? QString() : sent.first().text;
        auto &descriptions = requestsByReason[fault.faultString.mid(description.size())];
        if (!description.isEmpty())
            descriptions << description;
        subjects << subjectsOfFault(fault);
    }
    QStringList lines;
    for (const auto &[reason, descriptions] : requestsByReason)
        lines << descriptions.join(", ") + reason;
    merged.faultString = lines.join(u'\n');
    if (!subjects.isEmpty()) {
        merged.extendedData.clear();
        merged.requestState = {.pendingSubjects = subjects, .isSafeToResend = areSafeToResend};
    }
    return merged;
}

QDateTime createUniqueTimestamp()
{
    static QDateTime previousTimestamp;
    auto timestamp = DateUtils::toServerClockTime(QDateTime::currentDateTime());
    if (previousTimestamp.isValid())
        timestamp = std::max(timestamp, previousTimestamp.addSecs(1));
    previousTimestamp = timestamp;
    return timestamp;
}
