#include "hotel/audit/report_rebuild.h"

#include "hotel/audit/audit_service.h"
#include "hotel/staff/session.h"

namespace {

constexpr int longestWait = 60;
bool isOut = false; // a process is at work

int weight(const QList<AuditProcess> &rows)
{
    int sum = 0;
    for (const auto &row : rows)
        sum += row.durationPre;
    return sum;
}

} // namespace

bool ReportRebuild::isAtWork() { return isOut; }

QString ReportRebuild::clock(int seconds)
{
    const auto two = [](int number) { return QString::number(100 + number % 100).mid(1); };
    return two(seconds / 3600) + u':' + two(seconds / 60 % 60) + u':' + two(seconds % 60);
}

int ReportRebuild::percent() const
{
    const int all = weight(rows);
    if (all > 0)
        return weight(rows.mid(0, place)) * 100 / all;
    return rows.isEmpty() ? 0 : place * 100 / int(rows.size());
}

int ReportRebuild::remaining() const { return weight(rows.mid(place)); }

void ReportRebuild::start()
{
    connect(&ticks, &QTimer::timeout, this, &ReportRebuild::tick, Qt::UniqueConnection);
    FAuditFacadeService::findAuditReportStatus({this,
                                                [this](const QString &status) {
                                                    if (status == u"2" || status == u"3")
                                                        return list();
                                                    Q_EMIT ended(status == u"1" ? DayIsClosed : NotAllowed);
                                                }},
                                               {this, [this](const Fault &fault) { Q_EMIT ended(Failed, {}, fault); }});
}

void ReportRebuild::list()
{
    FAuditFacadeService::findAuditProcessesForReport(
        UserManager::getWorkStationCode(),
        {this,
         [this](const QList<AuditProcess> &due) {
             rows = due;
             if (rows.isEmpty())
                 return void(Q_EMIT ended(NothingDue));
             run();
         }},
        {this, [this](const Fault &fault) { Q_EMIT ended(Failed, {}, fault); }});
}

void ReportRebuild::run()
{
    Q_EMIT changed();
    isOut = true;
    // The answer counts also when nobody looks on any longer, and when the login has ended.
    const QPointer<ReportRebuild> self(this);
    auto *anybody = Service::dispatcher();
    FAuditFacadeService::updateReportAuditProcess(rows[place].id,
                                                  {anybody,
                                                   [self](const AuditProcess &answer) {
                                                       isOut = false;
                                                       if (self)
                                                           self->done(answer);
                                                   }},
                                                  {anybody, [self](const Fault &fault) {
                                                       isOut = false;
                                                       if (self)
                                                           self->failed(fault);
                                                   }});
}

void ReportRebuild::done(const AuditProcess &answer)
{
    auto &row = rows[place++];
    row.isDone = "T";
    if (answer.startTime.isValid()) {
        row.startTime = answer.startTime;
        row.duration = answer.durationPre;
    }
    if (place < rows.size())
        return run();
    Q_EMIT changed();
    FAuditFacadeService::updateReportAuditProcessDone(
        {this, [this](const QDateTime &at) { Q_EMIT ended(Made, at); }},
        {this, [this](const Fault &fault) { Q_EMIT ended(Failed, {}, fault); }});
}

void ReportRebuild::failed(const Fault &fault)
{
    const auto detail = fault.faultDetail.trimmed();
    if (fault.extendedData.value("from") != QVariant("VY") || fault.faultCode != u"6999" || detail.isEmpty())
        return void(Q_EMIT ended(Failed, {}, fault));
    bool isNumber;
    const double asked = detail.toDouble(&isNumber);
    seconds = isNumber ? int(std::min(std::max(1., asked), 359999.)) : longestWait;
    waited = 0;
    ticks.start(1000);
    Q_EMIT changed();
}

void ReportRebuild::tick()
{
    --seconds;
    if (seconds > 0 && ++waited < longestWait)
        return void(Q_EMIT changed());
    ticks.stop();
    seconds = 0;
    run();
}
