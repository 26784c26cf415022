#include "hotel/calls/underway.h"

#include "base/date_utils.h"
#include "base/program/config.h"
#include "base/program/process.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/staff/session.h"
#include "local/store/kept.h"
#include "remote/background.h"
#include "remote/service.h"

#include <QCoreApplication>
#include <QSet>

#include "moc_underway.cpp"

RECORDS(Underway)

std::chrono::seconds Underway::longestWay = std::chrono::minutes(2);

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
        Kept::handOver(owner, own);
    }
    return own;
}

QString keptHere(const char *what) { return ofHotel({what}, {}); }
QString keptForUser() { return ofHotel({}, {UserManager::getUserCode()}); }

QString Underway::textOf(Money payment, const QString &way)
{
    const bool isRefund = payment < Money(0);
    const auto amount = (isRefund ? -payment : payment).toString();
    return LanguageUtil::getMessage(Language::text(isRefund ? "refund_of" : "payment_of"),
                                    way.isEmpty() ? amount : QStringLiteral("%1 (%2)").arg(amount, way));
}

std::optional<Underway> Underway::of(const QString &subject)
{
    const auto kept = Kept::get(keptHere("underway"), subject);
    return kept.isValid() ? std::optional(toRecord<Underway>(kept)) : std::nullopt;
}

static const QLatin1String aside(" aside ");

std::optional<Underway> Underway::earlier() const
{
    const auto last = of(subject);
    if (last && !last->isKnown())
        return last;
    for (const auto &unheard : all())
        if (unheard.subject.startsWith(subject + aside) && unheard.key == key)
            return unheard;
    return last;
}

QList<Underway> Underway::of(const Fault &fault)
{
    QList<Underway> sent;
    for (const auto &subject : subjectsOf(fault))
        if (const auto one = of(subject))
            sent << *one;
    return sent;
}

QList<Underway> Underway::all() { return asRecords<Underway>(Kept::all(keptHere("underway"))); }

void Underway::keep() const { Kept::keep(keptHere("underway"), subject, QVariant::fromValue(*this)); }

void Underway::leave()
{
    sentAt = QDateTime::currentDateTime();
    until = sentAt.addSecs(LoadConfig::requestTimeout + longestWay.count());
    program = QCoreApplication::applicationPid();
    if (user.isEmpty())
        user = UserManager::getUserCode();
    keep();
}

// Where several leave, or one for several subjects, nobody can send just this.
void Underway::keepCall(const QList<RemoteCall> &left)
{
    if (left.size() != 1 || onPhone)
        return;
    const auto &one = left.first();
    call = QVariantMap{{"destination", one.destination},
                       {"operation", one.operation},
                       {"options", int(one.options)},
                       {"arguments", one.arguments}};
    keep();
}

// What is sent again goes into the books of the day that is open now.
static QVariant asOfToday(QVariant what)
{
    if (what.typeId() == QMetaType::QVariantList) {
        QVariantList all;
        for (const auto &one : what.toList())
            all << asOfToday(one);
        return all;
    }
    if (value(what, "bizDate").toDateTime().isValid())
        setValue(what, "bizDate", DateUtils::bizDate.value());
    return what;
}

void Underway::sendKept(const Reply<QVariant> &answered, const Reply<Fault> &failed) const
{
    const auto kept = toMap(call);
    Service::send({kept["destination"].toString(),
                   kept["operation"].toString(),
                   CallOptions(kept["options"].toInt()),
                   asOfToday(kept["arguments"]).toList(),
                   {},
                   answered,
                   failed,
                   {}});
}

void Underway::unanswered(const Fault &fault) const
{
    if (lost)
        lost(*this);
    Service::afterEnd(fault.messageId, {Service::dispatcher(), [sent = *this] {
                                            auto now = of(sent.subject);
                                            if (!now || now->isDone || now->sentAt != sent.sentAt)
                                                return;
                                            now->until = QDateTime::currentDateTime().addSecs(longestWay.count());
                                            now->keep();
                                        }});
}

// Seconds are all that some texts keep.
bool Underway::isThis(const Underway &other) const
{
    return key == other.key && begun.toSecsSinceEpoch() == other.begun.toSecsSinceEpoch();
}

bool Underway::isStill() const
{
    const auto now = of(subject);
    return now && !now->isKnown() && now->sentAt == sentAt;
}

void Underway::forget() const { Kept::forget(keptHere("underway"), subject); }

std::shared_ptr<Kept::Claim> Underway::claim() const { return Kept::claim(keptHere("underway"), subject); }

bool Underway::isClaimed() const { return Kept::isClaimed(keptHere("underway"), subject); }

void Underway::close() const
{
    if (subject.contains(aside))
        return forget();
    auto done = *this;
    done.isDone = true;
    done.foundAt = {};
    done.sentAt = QDateTime::currentDateTime();
    // Every guest leaves some of these, and only who comes with an old copy asks for one.
    Kept::keep(keptHere("underway"), subject, QVariant::fromValue(done), done.sentAt.addDays(2));
}

void Underway::closeUnheard() const
{
    auto done = *this;
    done.isDone = true;
    done.sentAt = done.foundAt = QDateTime::currentDateTime();
    done.keep();
}

void Underway::putAside() const
{
    auto unheard = *this;
    unheard.subject += aside + begun.toString(Qt::ISODate); // there may be several
    unheard.keep();
}

void Underway::keepForLines() const
{
    if (settled.isEmpty())
        return;
    auto there = *this;
    there.key.clear(); // the same again is another one
    there.isDone = true;
    there.sentAt = there.foundAt = QDateTime::currentDateTime();
    there.putAside();
}

Reply<Fault> Underway::orAgain(const Reply<Fault> &failed, const std::function<void()> &again)
{
    auto *login = UserManager::whileLoggedIn();
    return {login, [=, again = carried(again)](Fault fault) {
                if (isOpen(fault))
                    fault.again = {login, again};
                failed(fault);
            }};
}

bool Underway::isRefused(const Fault &fault)
{
    return fault.kind == Fault::Refused || fault.kind == Fault::Business ||
           fault.faultCode == LoginConstant::CLIENT_ERROR_MESSAGESEND || fault.extendedData.contains("missing");
}

Fault Underway::missing(Fault fault)
{
    fault.extendedData["missing"] = true;
    return fault;
}

Fault Underway::unsent(Fault fault)
{
    if (fault.isAnswerLost()) // that to the question, which followed a change
        fault.faultString = standardText(LoginConstant::CLIENT_ERROR_MESSAGESEND);
    if (!isRefused(fault))
        fault.faultCode = LoginConstant::CLIENT_ERROR_MESSAGESEND;
    return fault;
}

Underway Underway::after(const QVariantList &rows) const
{
    auto sent = *this;
    sent.last = 0;
    for (const auto &row : rows)
        sent.last = std::max(sent.last.toDouble(), value(row, "id").toDouble());
    return sent;
}

QVariantList Underway::newOf(const QVariantList &rows) const
{
    return rowsWith(rows,
                    [&](const QVariant &row) { return value(row, "id").toDouble() > last.orZero() && isMine(row); });
}

Reply<Fault> Underway::unlessNone(const Reply<> &list, const Reply<Fault> &failed) const
{
    return sentAt.isValid() ? failed : Reply<Fault>{list, [list](const Fault &) { list(); }};
}

QString Underway::makerOf(const QVariant &row)
{
    QString maker;
    for (const auto *field : {"createUser", "create_user", "masterBase.createUser", "articleReceiptMaster.createUser"})
        if (maker.isEmpty())
            maker = value(row, field).toString();
    return maker;
}

bool Underway::isMine(const QVariant &row) const
{
    const auto maker = makerOf(row);
    // Whoever asks for what a phone paid books it.
    return onPhone || maker.isEmpty() ||
           QStringList{user, UserManager::getUserCode()}.contains(maker, Qt::CaseInsensitive);
}

// A program that has ended left no connection.
static QDateTime latestOf(const Underway &sent)
{
    static const auto started = QDateTime::currentDateTime();
    const bool hasEnded = sent.program > 0 && !isRunning(sent.program);
    const auto afterEnd = std::max(sent.sentAt, started).addSecs(Underway::longestWay.count());
    return hasEnded ? std::min(sent.until, afterEnd) : sent.until;
}

bool Underway::mayArrive() const { return latestOf(*this) > QDateTime::currentDateTime(); }

static Fault there(const QString &text)
{
    auto fault = Fault::business(text);
    fault.extendedData["arrived"] = true;
    return fault;
}

static QString timeOf(const QDateTime &at)
{
    return at.toString(at.date() == QDate::currentDate() ? QStringLiteral("HH:mm:ss")
                                                         : QStringLiteral("yyyy-MM-dd HH:mm"));
}

static bool isOwn(const Underway &sent)
{
    return sent.user.compare(UserManager::getUserCode(), Qt::CaseInsensitive) == 0;
}

// Whoever posts what a colleague took has it in their own books, but not in their till.
static QString leftAt(const Underway &sent)
{
    const auto at = timeOf(sent.sentAt);
    return sent.user.isEmpty() || isOwn(sent) ? at : QStringLiteral("%1 (%2)").arg(at, sent.user);
}

Fault Underway::fault() const
{
    if (isDone)
        return there(LanguageUtil::getMessage(Language::text("underway_done"), text));
    Fault fault;
    fault.kind = Fault::TimedOut;
    fault.faultString = LanguageUtil::getMessage(Language::text(mayArrive() ? "underway_open" : "underway_late"), text,
                                                 leftAt(*this), timeOf(latestOf(*this)));
    if (onPhone && !mayArrive())
        fault.faultString += u'\n' + Language::text("underway_phone");
    fault.extendedData = {{"underway", subject}, {"isLate", !mayArrive()}, {"onPhone", onPhone}};
    return fault;
}

Fault Underway::faultBefore(const Underway &newer) const
{
    auto open = fault();
    if (mayResend(open) && newer.text != text)
        open.faultString += u'\n' + LanguageUtil::getMessage(Language::text("underway_instead"), newer.text);
    return open;
}

Fault Underway::faultFirst(const Underway &next) const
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
Fault Underway::arrived(const Underway &next) const
{
    const bool isSoon = !hasArrived() || foundAt.addSecs(600) > QDateTime::currentDateTime();
    auto fault = there(LanguageUtil::getMessage(Language::text("underway_arrived"), text, leftAt(*this)));
    fault.extendedData["isTypedAgain"] = key == next.key && isSoon && isOwn(*this);
    return fault;
}

QString Underway::unnamedText() const
{
    return LanguageUtil::getMessage(Language::text("underway_unnamed"), text, leftAt(*this));
}

Fault Underway::posted() const
{
    auto fault = there(LanguageUtil::getMessage(Language::text("underway_posted"), text));
    fault.isTold = true;
    return fault;
}

Reply<Fault> Underway::earlierAlone(const Reply<Fault> &told)
{
    return {UserManager::whileLoggedIn(), [told](Fault fault) {
                if (fault.earlierAlone && !isTypedAgain(fault)) // "2 x 100.00" says it
                    fault.earlierFirst = fault.earlierAlone;
                told(fault);
            }};
}

Fault Underway::unheard(const Fault &fault, bool isEarlier) const
{
    auto unknown = fault;
    // The lock window says why it couldn't be asked.
    unknown.faultString =
        text + ": " + (fault.kind == Fault::Refused ? Language::text("action_in_doubt") : fault.faultString);
    unknown.extendedData = {{"underway", subject}, {"isEarlier", isEarlier}};
    unknown.isQuestion = false;
    return unknown;
}

Fault Underway::together(const QList<Fault> &faults)
{
    auto all = faults.value(0);
    QStringList subjects;
    std::map<QString, QStringList> said; // of whom
    const bool isLate = std::all_of(faults.begin(), faults.end(), mayResend);
    for (const auto &fault : faults) {
        const auto sent = of(fault);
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

QDateTime newMoment()
{
    static QDateTime last;
    const auto now = DateUtils::atServer(QDateTime::currentDateTime());
    return last = last.isValid() ? std::max(now, last.addSecs(1)) : now;
}
