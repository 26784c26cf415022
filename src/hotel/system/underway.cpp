#include "hotel/system/underway.h"

#include "base/config.h"
#include "base/date_utils.h"
#include "base/language.h"
#include "base/rows.h"
#include "hotel/staff/session.h"
#include "local/store/kept.h"

#include "moc_underway.cpp"

RECORDS(Underway)

std::chrono::seconds Underway::longestWay = std::chrono::minutes(2);

QString keptHere(const char *what)
{
    return QStringList{what, LoadConfig::isTrain ? "training" : "hotel", UserManager::getHotelGroupId().toString(),
                       UserManager::getHotelId().toString()}
        .join(u'/');
}

std::optional<Underway> Underway::of(const QString &subject)
{
    const auto kept = Kept::get(keptHere("underway"), subject);
    return kept.isValid() ? std::optional(toRecord<Underway>(kept)) : std::nullopt;
}

QList<Underway> Underway::of(const Fault &fault)
{
    QList<Underway> sent;
    for (const auto &subject : fault.extendedData.value("underway").toStringList())
        if (const auto one = of(subject))
            sent << *one;
    return sent;
}

QList<Underway> Underway::all() { return asRecords<Underway>(Kept::all(keptHere("underway"))); }

void Underway::keep() const { Kept::keep(keptHere("underway"), subject, QVariant::fromValue(*this)); }

void Underway::forget() const { Kept::forget(keptHere("underway"), subject); }

void Underway::close() const
{
    auto done = *this;
    done.isDone = true;
    done.sentAt = QDateTime::currentDateTime();
    done.keep();
}

bool Underway::isRefused(const Fault &fault)
{
    return fault.kind == Fault::Refused || fault.kind == Fault::Business ||
           fault.faultCode == LoginConstant::CLIENT_ERROR_MESSAGESEND;
}

bool Underway::mayArrive() const { return sentAt.addSecs(longestWay.count()) > QDateTime::currentDateTime(); }

Fault Underway::fault() const
{
    const auto time = [](const QDateTime &at) { return at.toString(QStringLiteral("HH:mm:ss")); };
    Fault fault;
    if (isDone) {
        fault.kind = Fault::Business;
        fault.faultString = LanguageUtil::getMessage(Language::text("underway_done"), text);
        return fault;
    }
    fault.kind = Fault::TimedOut;
    fault.faultString = LanguageUtil::getMessage(Language::text(mayArrive() ? "underway_open" : "underway_late"), text,
                                                 time(sentAt), time(sentAt.addSecs(longestWay.count())));
    fault.extendedData = {{"underway", subject}};
    return fault;
}

Fault Underway::together(const QList<Fault> &faults)
{
    auto all = faults.value(0);
    QStringList subjects;
    std::map<QString, QStringList> said; // of whom
    for (const auto &fault : faults) {
        const auto sent = of(fault);
        const auto text = sent.isEmpty() ? QString() : sent.first().text; // with which it begins
        auto &texts = said[fault.faultString.mid(text.size())];
        if (!text.isEmpty())
            texts << text;
        subjects << fault.extendedData.value("underway").toStringList();
    }
    QStringList lines;
    for (const auto &[what, texts] : said)
        lines << texts.join(", ") + what;
    all.faultString = lines.join(u'\n');
    if (!subjects.isEmpty())
        all.extendedData["underway"] = subjects;
    return all;
}
