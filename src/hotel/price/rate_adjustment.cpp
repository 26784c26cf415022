#include "hotel/price/rate_adjustment.h"

#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/send_once.h"
#include "hotel/rate/rate_service.h"

#include "moc_rate_adjustment.cpp"

RECORDS(CodeRatecodeDetailAdjust, CodeRatecodeDetailAdjustSub, CodeRatecodeDetailAdjustDto)

static const RecordField &weekdayField(int day, const char *suffix = "")
{
    return *RecordType::of<CodeRatecodeDetailAdjust>().field('w' + QByteArray::number(day) + suffix);
}

void CodeRatecodeDetailAdjust::setWeekdayAdjustment(int day, const QString &operation, const QString &value)
{
    weekdayField(day).writeTextDistinguishingNull(this, operation);
    weekdayField(day, "Value").writeTextDistinguishingNull(this, value);
}

QString CodeRatecodeDetailAdjust::weekdayAdjustmentText(int day) const
{
    const auto operation = weekdayField(day).value(this).toString();
    bool isNumber;
    const auto number = weekdayField(day, "Value").value(this).toString().toDouble(&isNumber);
    return operation.isNull() || !isNumber ? operation : operation + Num(number).toString();
}

QString CodeRatecodeDetailAdjust::approvalText() const
{
    if (isUndecided())
        return Language::text("ar_weishenhe");
    if (isAudit == u'T')
        return Language::text("pass");
    return isAudit == u'X' ? Language::text("refuse") : QString();
}

static QString contentKey(const CodeRatecodeDetailAdjust &adjustment)
{
    QStringList parts{adjustment.name, adjustment.ratecodes, adjustment.rmtypes,
                      adjustment.beginDate.date().toString(Qt::ISODate),
                      adjustment.endDate.date().toString(Qt::ISODate)};
    for (int day = 0; day < 7; ++day)
        parts << adjustment.weekdayAdjustmentText(day);
    return parts.join(u'|');
}

void saveRateAdjustment(const CodeRatecodeDetailAdjust &adjustment, const QList<CodeRatecodeDetailAdjustSub> &periods,
                        const QDateTime &startedAt, const Callback<> &saved, const Callback<Fault> &failed)
{
    PendingRequest pending;
    pending.subject = "rate adjustment " + (adjustment.isNew() ? adjustment.name : adjustment.id.toString());
    pending.begun = startedAt;
    pending.key = adjustment.isAudit + u' ' + contentKey(adjustment);
    for (const auto &period : periods)
        pending.key += period.beginDate.toString(Qt::ISODate) + period.endDate.toString(Qt::ISODate);
    pending.text = Language::text("rates_adjustment_of", adjustment.name);
    pending.what = QVariant::fromValue(adjustment);
    auto *login = UserManager::sessionContext();
    const auto fetchAdjustments = [=](const Callback<QList<CodeRatecodeDetailAdjustDto>> &listed,
                                      const Callback<Fault> &searchFailed) {
        RatecodeFacadeService::listRatecodeAdjustUnAudit(UserManager::getHotelGroupId(), "", listed, searchFailed);
    };
    const auto sendRequest = [=](const Callback<> &requestDone, const Callback<Fault> &requestFailed) {
        const auto saveAdjustment = [=] {
            const auto &method = adjustment.isNew() ? RatecodeFacadeService::saveRatecodeAdjustAndSub
                                                    : RatecodeFacadeService::updateRatecodeAdjustAndSub;
            method(adjustment, periods.isEmpty() ? QVariant() : QVariant::fromValue(periods), requestDone,
                   requestFailed);
        };
        if (adjustment.isUndecided())
            return saveAdjustment();
        const auto saveIfUndecided = [=](const QList<CodeRatecodeDetailAdjustDto> &known) {
            const auto savedAdjustment = std::ranges::find(known, adjustment.id, &CodeRatecodeDetailAdjustDto::id);
            if (savedAdjustment == known.end() || savedAdjustment->isUndecided())
                return saveAdjustment();
            requestFailed(Fault::createLocalBusinessFault(Language::text("rates_adjust_decided", adjustment.name)));
        };
        fetchAdjustments({login, saveIfUndecided}, {login, [requestFailed](const Fault &fault) {
                                                        requestFailed(PendingRequest::toNotSentFault(fault));
                                                    }});
    };
    // Checks whether a lost request has arrived: finds the adjustment by its id, or, if it was a new one, by its
    // contents.
    const auto findMatching = [=](const PendingRequest &sent, const Callback<QVariantList> &found,
                                  const Callback<Fault> &searchFailed) {
        const auto sentAdjustment = toRecord<CodeRatecodeDetailAdjust>(sent.what);
        const auto filterMatching = [=](const QList<CodeRatecodeDetailAdjustDto> &known) {
            found(filterRows(known, [&](const auto &other) {
                return contentKey(other) == contentKey(sentAdjustment) &&
                       (sentAdjustment.isNew() ||
                        (other.id == sentAdjustment.id && other.isAudit == sentAdjustment.isAudit));
            }));
        };
        fetchAdjustments({login, filterMatching}, searchFailed);
    };
    if (adjustment.isNew())
        return createRecordOnce(pending, sendRequest, findMatching, saved, failed);
    const auto findSavedAdjustment = [=](const PendingRequest &sent, const Callback<bool> &found,
                                         const Callback<Fault> &searchFailed) {
        findMatching(sent, {login, [found](const QVariantList &matches) { found(!matches.isEmpty()); }}, searchFailed);
    };
    sendChangeOnce(pending, sendRequest, findSavedAdjustment, saved, failed);
}

bool isRatecodePriceAdjustable(const QVariant &ratecode)
{
    return value(ratecode, "parentCode").toString().trimmed().isEmpty() &&
           value(ratecode, "isDayuse").toString().trimmed() != u'T';
}
