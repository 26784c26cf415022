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

std::chrono::seconds PendingRequest::maxDeliveryTime = std::chrono::minutes(2);

// Two hotels may have the same numbers, each on a server of its own.
static QString ofHotel(const QStringList &before, const QStringList &after)
{
    const auto owner = (before +
                        QStringList{LoadConfig::isTrain ? "training" : "hotel",
                                    UserManager::getHotelGroupId().toString(), UserManager::getHotelId().toString()} +
                        after)
                           .join(u'/');
    const auto own = owner + u'/' + UserManager::getHotelCode();
    static QSet<QString> moved; // what was kept without the code
    if (UserManager::getUser() && !moved.contains(owner)) {
        moved.insert(owner);
        SealedStore::changeOwner(owner, own);
    }
    return own;
}

QString hotelStorePath(const char *what) { return ofHotel({what}, {}); }
QString userStorePath() { return ofHotel({}, {UserManager::getUserCode()}); }

QString PendingRequest::paymentText(Money payment, const QString &way)
{
    const bool isRefund = payment < Money(0);
    const auto amount = (isRefund ? -payment : payment).toString();
    return LanguageUtil::getMessage(Language::text(isRefund ? "refund_of" : "payment_of"),
                                    way.isEmpty() ? amount : QStringLiteral("%1 (%2)").arg(amount, way));
}

std::optional<PendingRequest> PendingRequest::find(const QString &subject)
{
    const auto kept = SealedStore::load(hotelStorePath("underway"), subject);
    return kept.isValid() ? std::optional(toRecord<PendingRequest>(kept)) : std::nullopt;
}

static const QLatin1String archiveSeparator(" aside ");

std::optional<PendingRequest> PendingRequest::findEarlier() const
{
    const auto last = find(subject);
    if (last && !last->isProcessed())
        return last;
    for (const auto &unheard : all())
        if (unheard.subject.startsWith(subject + archiveSeparator) && unheard.key == key)
            return unheard;
    return last;
}

QList<PendingRequest> PendingRequest::find(const Fault &fault)
{
    QList<PendingRequest> sent;
    for (const auto &subject : subjectsOf(fault))
        if (const auto one = find(subject))
            sent << *one;
    return sent;
}

QList<PendingRequest> PendingRequest::all()
{
    return toRecords<PendingRequest>(SealedStore::loadAll(hotelStorePath("underway")));
}

void PendingRequest::save() const
{
    SealedStore::save(hotelStorePath("underway"), subject, QVariant::fromValue(*this));
}

void PendingRequest::saveAsSent()
{
    sentAt = QDateTime::currentDateTime();
    until = sentAt.addSecs(LoadConfig::requestTimeout + maxDeliveryTime.count());
    program = QCoreApplication::applicationPid();
    if (user.isEmpty())
        user = UserManager::getUserCode();
    save();
}

// Where several leave, or one for several subjects, nobody can send just this.
void PendingRequest::saveCall(const QList<RemoteCall> &left)
{
    if (left.size() != 1 || onPhone)
        return;
    const auto &one = left.first();
    call = QVariantMap{{"destination", one.destination},
                       {"operation", one.operation},
                       {"options", int(one.options)},
                       {"arguments", one.arguments}};
    save();
}

// What is sent again goes into the books of the day that is open now.
static QVariant withCurrentBizDate(QVariant what)
{
    if (what.typeId() == QMetaType::QVariantList) {
        QVariantList all;
        for (const auto &one : what.toList())
            all << withCurrentBizDate(one);
        return all;
    }
    if (value(what, "bizDate").toDateTime().isValid())
        setValue(what, "bizDate", DateUtils::bizDate.value());
    return what;
}

void PendingRequest::resend(const Callback<QVariant> &answered, const Callback<Fault> &failed) const
{
    const auto kept = toMap(call);
    Service::send({kept["destination"].toString(),
                   kept["operation"].toString(),
                   CallOptions(kept["options"].toInt()),
                   withCurrentBizDate(kept["arguments"]).toList(),
                   {},
                   answered,
                   failed,
                   {}});
}

void PendingRequest::markUnanswered(const Fault &fault) const
{
    if (onUnanswered)
        onUnanswered(*this);
    Service::notifyWhenEnded(fault.messageId, {Service::dispatcher(), [sent = *this] {
                                                   auto now = find(sent.subject);
                                                   if (!now || now->isDone || now->sentAt != sent.sentAt)
                                                       return;
                                                   now->until =
                                                       QDateTime::currentDateTime().addSecs(maxDeliveryTime.count());
                                                   now->save();
                                               }});
}

// Seconds are all that some texts keep.
bool PendingRequest::isSameRequest(const PendingRequest &other) const
{
    return key == other.key && begun.toSecsSinceEpoch() == other.begun.toSecsSinceEpoch();
}

bool PendingRequest::isStillPending() const
{
    const auto now = find(subject);
    return now && !now->isProcessed() && now->sentAt == sentAt;
}

void PendingRequest::discard() const { SealedStore::remove(hotelStorePath("underway"), subject); }

std::shared_ptr<SealedStore::Claim> PendingRequest::claim() const
{
    return SealedStore::claim(hotelStorePath("underway"), subject);
}

bool PendingRequest::isClaimed() const { return SealedStore::isClaimed(hotelStorePath("underway"), subject); }

void PendingRequest::markDone() const
{
    if (subject.contains(archiveSeparator))
        return discard();
    auto done = *this;
    done.isDone = true;
    done.foundAt = {};
    done.sentAt = QDateTime::currentDateTime();
    // Every guest leaves some of these, and only who comes with an old copy asks for one.
    SealedStore::save(hotelStorePath("underway"), subject, QVariant::fromValue(done), done.sentAt.addDays(2));
}

void PendingRequest::markDoneUnreported() const
{
    auto done = *this;
    done.isDone = true;
    done.sentAt = done.foundAt = QDateTime::currentDateTime();
    done.save();
}

void PendingRequest::archive() const
{
    auto unheard = *this;
    unheard.subject += archiveSeparator + begun.toString(Qt::ISODate); // there may be several
    unheard.save();
}

void PendingRequest::archiveForSettledLines() const
{
    if (settled.isEmpty())
        return;
    auto there = *this;
    there.key.clear(); // the same again is another one
    there.isDone = true;
    there.sentAt = there.foundAt = QDateTime::currentDateTime();
    there.archive();
}

Callback<Fault> PendingRequest::withRetry(const Callback<Fault> &failed, const std::function<void()> &again)
{
    auto *login = UserManager::sessionContext();
    return {login, [=, again = inCallContext(again)](Fault fault) {
                if (isPendingFault(fault))
                    fault.retry = {login, again};
                failed(fault);
            }};
}

bool PendingRequest::isNotProcessed(const Fault &fault)
{
    return fault.kind == Fault::NoSession || fault.kind == Fault::Business ||
           fault.faultCode == LoginConstant::CLIENT_ERROR_MESSAGESEND || fault.extendedData.contains("missing");
}

Fault PendingRequest::markNotReceived(Fault fault)
{
    fault.extendedData["missing"] = true;
    return fault;
}

Fault PendingRequest::markNotSent(Fault fault)
{
    if (fault.isReplyLost()) // that to the question, which followed a change
        fault.faultString = connectionFaultText(LoginConstant::CLIENT_ERROR_MESSAGESEND);
    if (!isNotProcessed(fault))
        fault.faultCode = LoginConstant::CLIENT_ERROR_MESSAGESEND;
    return fault;
}

PendingRequest PendingRequest::excludingRows(const QVariantList &rows) const
{
    auto sent = *this;
    sent.last = 0;
    for (const auto &row : rows)
        sent.last = std::max(sent.last.toDouble(), value(row, "id").toDouble());
    return sent;
}

QVariantList PendingRequest::newRows(const QVariantList &rows) const
{
    return filterRows(
        rows, [&](const QVariant &row) { return value(row, "id").toDouble() > last.orZero() && isCreatedByUser(row); });
}

Callback<Fault> PendingRequest::ignoreFaultBeforeSend(const Callback<> &list, const Callback<Fault> &failed) const
{
    return sentAt.isValid() ? failed : Callback<Fault>{list, [list](const Fault &) { list(); }};
}

QString PendingRequest::creatorOf(const QVariant &row)
{
    QString maker;
    for (const auto *field : {"createUser", "create_user", "masterBase.createUser", "articleReceiptMaster.createUser"})
        if (maker.isEmpty())
            maker = value(row, field).toString();
    return maker;
}

bool PendingRequest::isCreatedByUser(const QVariant &row) const
{
    const auto maker = creatorOf(row);
    // Whoever asks for what a phone paid books it.
    return onPhone || maker.isEmpty() ||
           QStringList{user, UserManager::getUserCode()}.contains(maker, Qt::CaseInsensitive);
}

// A program that has ended left no connection.
static QDateTime latestDelivery(const PendingRequest &sent)
{
    static const auto started = QDateTime::currentDateTime();
    const bool hasEnded = sent.program > 0 && !isMivoProcess(sent.program);
    const auto afterEnd = std::max(sent.sentAt, started).addSecs(PendingRequest::maxDeliveryTime.count());
    return hasEnded ? std::min(sent.until, afterEnd) : sent.until;
}

bool PendingRequest::mayBeInTransit() const { return latestDelivery(*this) > QDateTime::currentDateTime(); }

static Fault makeAlreadySentFault(const QString &text)
{
    auto fault = Fault::businessFault(text);
    fault.extendedData["arrived"] = true;
    return fault;
}

static QString timeOf(const QDateTime &at)
{
    return at.toString(at.date() == QDate::currentDate() ? QStringLiteral("HH:mm:ss")
                                                         : QStringLiteral("yyyy-MM-dd HH:mm"));
}

static bool isSentByUser(const PendingRequest &sent)
{
    return sent.user.compare(UserManager::getUserCode(), Qt::CaseInsensitive) == 0;
}

// Whoever posts what a colleague took has it in their own books, but not in their till.
static QString sentAtText(const PendingRequest &sent)
{
    const auto at = timeOf(sent.sentAt);
    return sent.user.isEmpty() || isSentByUser(sent) ? at : QStringLiteral("%1 (%2)").arg(at, sent.user);
}

Fault PendingRequest::fault() const
{
    if (isDone)
        return makeAlreadySentFault(LanguageUtil::getMessage(Language::text("underway_done"), text));
    Fault fault;
    fault.kind = Fault::TimedOut;
    fault.faultString = LanguageUtil::getMessage(Language::text(mayBeInTransit() ? "underway_open" : "underway_late"),
                                                 text, sentAtText(*this), timeOf(latestDelivery(*this)));
    if (onPhone && !mayBeInTransit())
        fault.faultString += u'\n' + Language::text("underway_phone");
    fault.extendedData = {{"underway", subject}, {"isLate", !mayBeInTransit()}, {"onPhone", onPhone}};
    return fault;
}

Fault PendingRequest::faultForNewerCopy(const PendingRequest &newer) const
{
    auto open = fault();
    if (isSafeToResend(open) && newer.text != text)
        open.faultString += u'\n' + LanguageUtil::getMessage(Language::text("underway_instead"), newer.text);
    return open;
}

Fault PendingRequest::faultForNextRequest(const PendingRequest &next) const
{
    auto open = fault();
    const bool isTypedAgain = key == next.key;
    if (isTypedAgain && amount.isEmpty()) // one of it is enough
        return open;
    open.extendedData["isEarlier"] = true;
    open.extendedData["isTypedAgain"] = isTypedAgain;
    return open;
}

// After an outage everybody types again, however long it was.
Fault PendingRequest::alreadySentFault(const PendingRequest &next) const
{
    const bool isSoon = !isFoundOnServer() || foundAt.addSecs(600) > QDateTime::currentDateTime();
    auto fault =
        makeAlreadySentFault(LanguageUtil::getMessage(Language::text("underway_arrived"), text, sentAtText(*this)));
    fault.extendedData["isTypedAgain"] = key == next.key && isSoon && isSentByUser(*this);
    return fault;
}

QString PendingRequest::unknownCreatorText() const
{
    return LanguageUtil::getMessage(Language::text("underway_unnamed"), text, sentAtText(*this));
}

Fault PendingRequest::resentFault() const
{
    auto fault = makeAlreadySentFault(LanguageUtil::getMessage(Language::text("underway_posted"), text));
    fault.isReported = true;
    return fault;
}

Callback<Fault> PendingRequest::offerResendOfEarlierOnly(const Callback<Fault> &told)
{
    return {UserManager::sessionContext(), [told](Fault fault) {
                if (fault.resendEarlier && !isDuplicate(fault)) // "2 x 100.00" says it
                    fault.resendEarlierAndRetry = fault.resendEarlier;
                told(fault);
            }};
}

Fault PendingRequest::unverifiedFault(const Fault &fault, bool isEarlier) const
{
    auto unknown = fault;
    // The lock window says why it couldn't be asked.
    unknown.faultString =
        text + ": " + (fault.kind == Fault::NoSession ? Language::text("action_in_doubt") : fault.faultString);
    unknown.extendedData = {{"underway", subject}, {"isEarlier", isEarlier}};
    unknown.isReadOnly = false;
    return unknown;
}

Fault PendingRequest::mergeFaults(const QList<Fault> &faults)
{
    auto all = faults.value(0);
    QStringList subjects;
    std::map<QString, QStringList> said; // of whom
    const bool isLate = std::all_of(faults.begin(), faults.end(), isSafeToResend);
    for (const auto &fault : faults) {
        const auto sent = find(fault);
        const auto text = sent.isEmpty() ? QString() : sent.first().text; // with which it begins
        auto &texts = said[fault.faultString.mid(text.size())];
        if (!text.isEmpty())
            texts << text;
        subjects << subjectsOf(fault);
    }
    QStringList lines;
    for (const auto &[what, texts] : said)
        lines << texts.join(", ") + what;
    all.faultString = lines.join(u'\n');
    if (!subjects.isEmpty())
        all.extendedData = {{"underway", subjects}, {"isLate", isLate}};
    return all;
}

QDateTime newTimestamp()
{
    static QDateTime last;
    const auto now = DateUtils::toServerTime(QDateTime::currentDateTime());
    return last = last.isValid() ? std::max(now, last.addSecs(1)) : now;
}
