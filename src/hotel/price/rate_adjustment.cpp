#include "hotel/price/rate_adjustment.h"

#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/send_once.h"
#include "hotel/rate/rate_service.h"

#include "moc_rate_adjustment.cpp"

RECORDS(CodeRatecodeDetailAdjust, CodeRatecodeDetailAdjustSub, CodeRatecodeDetailAdjustDto)

// Returns the field `w0` for Sunday, `w1` for Monday and so on.
static const RecordField &operationField(int weekday)
{
    return *RecordType::of<CodeRatecodeDetailAdjust>().field('w' + QByteArray::number(weekday));
}

// Returns the field `w0Value` for Sunday, `w1Value` for Monday and so on.
static const RecordField &valueField(int weekday)
{
    return *RecordType::of<CodeRatecodeDetailAdjust>().field('w' + QByteArray::number(weekday) + "Value");
}

void CodeRatecodeDetailAdjust::setWeekdayAdjustment(int weekday, const QString &operation, const QString &value)
{
    operationField(weekday).writeTextDistinguishingNull(this, operation);
    valueField(weekday).writeTextDistinguishingNull(this, value);
}

QString CodeRatecodeDetailAdjust::weekdayAdjustmentText(int weekday) const
{
    const auto operation = operationField(weekday).value(this).toString();
    bool isNumber;
    const auto number = valueField(weekday).value(this).toString().toDouble(&isNumber);
    const bool hasValue = !operation.isNull() && isNumber;
    return hasValue ? operation + Num(number).toString() : operation;
}

QString CodeRatecodeDetailAdjust::approvalText() const
{
    if (isUndecided())
        return Language::text("ar_weishenhe"); // "Not approved"
    if (isAudit == Approved)
        return Language::text("pass");
    return isAudit == Refused ? Language::text("refuse") : QString();
}

// Returns a text that is different for adjustments with different contents.
static QString contentKey(const CodeRatecodeDetailAdjust &adjustment)
{
    QStringList parts{adjustment.name, adjustment.ratecodes, adjustment.rmtypes,
                      adjustment.beginDate.date().toString(Qt::ISODate),
                      adjustment.endDate.date().toString(Qt::ISODate)};
    for (int weekday = 0; weekday < 7; ++weekday)
        parts << adjustment.weekdayAdjustmentText(weekday);
    return parts.join(u'|');
}

using AdjustmentsCallback = Callback<QList<CodeRatecodeDetailAdjustDto>>;

static void fetchAllAdjustments(const AdjustmentsCallback &listed, const Callback<Fault> &failed)
{
    const auto anyDecision = QStringLiteral(""); // so that the request also returns adjustments that are decided
    RatecodeFacadeService::listRatecodeAdjustUnAudit(UserManager::getHotelGroupId(), anyDecision, listed, failed);
}

static void sendAdjustment(const CodeRatecodeDetailAdjust &adjustment,
                           const QList<CodeRatecodeDetailAdjustSub> &periods, const Callback<> &done,
                           const Callback<Fault> &failed)
{
    const auto &method = adjustment.isNew() ? RatecodeFacadeService::saveRatecodeAdjustAndSub
                                            : RatecodeFacadeService::updateRatecodeAdjustAndSub;
    method(adjustment, periods.isEmpty() ? QVariant() : QVariant::fromValue(periods), done, failed);
}

// Sends the decision to approve or refuse an adjustment, unless a colleague has already decided.
static void sendDecision(const CodeRatecodeDetailAdjust &adjustment, const QList<CodeRatecodeDetailAdjustSub> &periods,
                         const Callback<> &done, const Callback<Fault> &failed)
{
    auto *login = UserManager::sessionContext();
    const auto sendIfUndecided = [=](const QList<CodeRatecodeDetailAdjustDto> &all) {
        const auto savedAdjustment = std::ranges::find(all, adjustment.id, &CodeRatecodeDetailAdjustDto::id);
        const bool hasColleagueDecided = savedAdjustment != all.end() && !savedAdjustment->isUndecided();
        if (hasColleagueDecided)
            return failed(Fault::createLocalBusinessFault(Language::text("rates_adjust_decided", adjustment.name)));
        sendAdjustment(adjustment, periods, done, failed);
    };
    const auto reportNotSent = [failed](const Fault &fault) { failed(PendingRequest::toNotSentFault(fault)); };
    fetchAllAdjustments({login, sendIfUndecided}, {login, reportNotSent});
}

// Fetches the adjustment that a lost request has saved: by its id, or, if it was a new one, by its contents.
static void fetchSavedAdjustment(const PendingRequest &sent, const Callback<QVariantList> &found,
                                 const Callback<Fault> &failed)
{
    const auto sentAdjustment = toRecord<CodeRatecodeDetailAdjust>(sent.what);
    const auto isSaved = [sentAdjustment](const CodeRatecodeDetailAdjustDto &other) {
        if (contentKey(other) != contentKey(sentAdjustment))
            return false;
        const bool hasSameIdAndDecision = other.id == sentAdjustment.id && other.isAudit == sentAdjustment.isAudit;
        return sentAdjustment.isNew() || hasSameIdAndDecision;
    };
    const auto filterSaved = [=](const QList<CodeRatecodeDetailAdjustDto> &all) { found(filterRows(all, isSaved)); };
    fetchAllAdjustments({UserManager::sessionContext(), filterSaved}, failed);
}

static void fetchIsAdjustmentSaved(const PendingRequest &sent, const Callback<bool> &answer,
                                   const Callback<Fault> &failed)
{
    const auto reportIsFound = [answer](const QVariantList &matches) { answer(!matches.isEmpty()); };
    fetchSavedAdjustment(sent, {UserManager::sessionContext(), reportIsFound}, failed);
}

void saveRateAdjustment(const CodeRatecodeDetailAdjust &adjustment, const QList<CodeRatecodeDetailAdjustSub> &periods,
                        const QDateTime &startedAt, const Callback<> &saved, const Callback<Fault> &failed)
{
    PendingRequest request;
    request.subject = "rate adjustment " + (adjustment.isNew() ? adjustment.name : adjustment.id.toString());
    request.begun = startedAt;
    request.key = adjustment.isAudit + u' ' + contentKey(adjustment);
    for (const auto &period : periods)
        request.key += period.beginDate.toString(Qt::ISODate) + period.endDate.toString(Qt::ISODate);
    request.text = Language::text("rates_adjustment_of", adjustment.name);
    request.what = QVariant::fromValue(adjustment); // for fetchSavedAdjustment()

    const auto sendFunction = adjustment.isUndecided() ? sendAdjustment : sendDecision;
    const auto send = std::bind_front(sendFunction, adjustment, periods);
    if (adjustment.isNew())
        createRecordOnce(request, send, fetchSavedAdjustment, saved, failed);
    else
        sendChangeOnce(request, send, fetchIsAdjustmentSaved, saved, failed);
}

bool isRatecodePriceAdjustable(const QVariant &ratecode)
{
    const bool dependsOnOtherRatecode = !value(ratecode, "parentCode").toString().trimmed().isEmpty();
    const bool isByTheHour = value(ratecode, "isDayuse").toString().trimmed() == u'T';
    return !dependsOnOtherRatecode && !isByTheHour;
}
