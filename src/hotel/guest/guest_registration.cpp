#include "hotel/guest/guest_registration.h"

#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "device/police_report_queue.h"
#include "hotel/calls/pending_task.h"
#include "hotel/shared/constants.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/call_context.h"

namespace {

constexpr int nationalIdNoLength = 18;

QString regionFromIdNo(const QString &nationalIdNo) { return nationalIdNo.first(6); }

bool hasCompleteNationalIdNo(const MasterGuest &guest)
{
    return MasterUtil::hasNationalId(guest) && guest.idNo.size() == nationalIdNoLength;
}

void setIfEmpty(QString &field, const QString &defaultValue)
{
    if (field.isEmpty())
        field = defaultValue;
}

enum class GuestRole { MainGuest, OtherGuest };

void fillGuestDefaults(MasterGuest &guest, GuestRole role)
{
    const bool isMainGuest = role == GuestRole::MainGuest;
    const bool hasCitizenNumber = hasCompleteNationalIdNo(guest);
    if (hasCitizenNumber) {
        if (const auto birth = MasterUtil::birthDateFromIdNo(guest); birth.isValid())
            guest.birth = birth.startOfDay();
        if (guest.division.isNull())
            guest.division = regionFromIdNo(guest.idNo);
    }
    if (hasCitizenNumber || isMainGuest) { // the main guest gets these defaults with any document
        setIfEmpty(guest.race, StaticConst::RACE_HAN);
        setIfEmpty(guest.nation, "CN");
    }
    if (isMainGuest && guest.division.isNull())
        guest.division = QStringLiteral(""); // sent as an empty text instead of null
    guest.nameCombine = guest.name.trimmed() + guest.name2.trimmed() + guest.name3.trimmed();
}

// `taskData` is the map that sendDataToPolice() stores.
PoliceReport createPoliceReport(const QVariant &taskData)
{
    const auto guest = toRecord<FMasterDto>(value(taskData, "guest"));
    const auto &person = guest.masterGuest;
    const auto &stay = guest.masterBase;
    const auto formatTime = [](const QDateTime &time) { return time.toString("yyyyMMddhhmmss"); };
    PoliceReport report;
    report.flag = value(taskData, "isLeaving").toBool() ? MasterUtil::CHECK_OUT : MasterUtil::CHECK_IN;
    report.masterId = stay.id.toString();
    report.name = person.name;
    report.sex = person.sex;
    report.race = person.race;
    report.birth = person.birth.toString("yyyyMMdd");
    report.idCode = person.idCode.isEmpty() ? "01" : person.idCode; // "01" is an identity card
    report.idNo = person.idNo;
    const bool containsRegion = person.idNo.size() == nationalIdNoLength; // passport numbers don't
    report.division = containsRegion ? regionFromIdNo(person.idNo) : QString();
    report.street = person.street;
    report.arr = formatTime(stay.arr);
    report.dep = formatTime(stay.dep);
    report.rmno = stay.rmno;
    return report;
}

const char *const policeReportTaskKind = "police/machine";
const char *const savePoliceReportedFlagTaskKind = "police/reported";

// A later report about a guest replaces a pending one.
PendingTask pendingReportTask(const PoliceReport &report)
{
    return {policeReportTaskKind, report.flag + report.masterId};
}

void sendPoliceReportedFlag(const PendingTask &task)
{
    const auto retryUnlessRefused = [=](const Fault &fault) {
        task.releaseClaim();
        const bool isRefusedByServer = fault.kind == Fault::Business;
        if (isRefusedByServer)
            task.markDone();
        else
            PendingTask::retryLater([=] { sendPoliceReportedFlag(task); });
    };
    task.runAfterClaiming([=] {
        // Shows no faults, because the user is already entering the next guest.
        const IgnoreFailuresScope backgroundCallScope;
        const auto taskData = task.data();
        FMasterFacadeService::updatePoliceSendFlag(value(taskData, "stay").toDouble(),
                                                   value(taskData, "isSend").toString(),
                                                   {PoliceReportQueue::instance(), [=] { task.markDone(); }},
                                                   {PoliceReportQueue::instance(), retryUnlessRefused});
    });
}

// Returns false if the report is invalid.
bool queuePoliceReport(const PendingTask &task, const QVariant &taskData, const Callback<> &sent = {})
{
    const auto handleResult = [=](bool isSent) {
        if (!isSent)
            return; // the report stays pending until the user has decided
        task.markDone();
        if (value(taskData, "updateServer").toBool()) {
            const auto guest = toRecord<FMasterDto>(value(taskData, "guest"));
            const bool isRegistered = !value(taskData, "isLeaving").toBool();
            MasterUtil::savePoliceReportedFlag(guest.masterBase.id, isRegistered);
        }
        sent();
    };
    return PoliceReportQueue::instance()->add(createPoliceReport(taskData),
                                              {PoliceReportQueue::instance(), handleResult});
}

} // namespace

namespace MasterUtil {

bool hasNationalId(const MasterGuest &guest)
{
    const auto national = optionValue("profile", "cn_id_code");
    return !national.isEmpty() && guest.idCode == national;
}

QDate birthDateFromIdNo(const MasterGuest &guest)
{
    return hasCompleteNationalIdNo(guest) ? QDate::fromString(guest.idNo.mid(6, 8), "yyyyMMdd") : QDate();
}

QLatin1String sexFromIdNo(const QString &idNo)
{
    const auto digitForSex = idNo[16];
    const bool isOdd = digitForSex.digitValue() % 2 != 0;
    return isOdd ? StaticConst::SEX_MALE : StaticConst::SEX_FEMALE;
}

void prepareData(FMasterDto &stay)
{
    const auto sex = optionValue("walkin", "default_sex");
    setIfEmpty(stay.masterGuest.sex, sex);
    fillGuestDefaults(stay.masterGuest, GuestRole::MainGuest);
    for (auto &sharer : stay.masterLiveList) {
        setIfEmpty(sharer.masterGuest.sex, sex);
        fillGuestDefaults(sharer.masterGuest, GuestRole::OtherGuest);
    }
    for (auto &linked : stay.masterLinkList) // these guests get no default sex
        fillGuestDefaults(linked.masterGuest, GuestRole::OtherGuest);
}

void sendDataToPolice(const FMasterDto &guest, QLatin1String flag, ReportedFlag reportedFlag, const Callback<> &sent)
{
    const QVariantMap taskData{{"guest", QVariant::fromValue(guest)},
                               {"isLeaving", flag == CHECK_OUT},
                               {"updateServer", reportedFlag == ReportedFlag::SaveOnServer}};
    const auto report = createPoliceReport(taskData);
    if (report.idNo.isEmpty() || PoliceReportQueue::instance()->isPending(report))
        return;
    const auto task = pendingReportTask(report);
    const bool isQueued = queuePoliceReport(task, taskData, sent);
    if (!isQueued)
        return;
    // The device can't have replied yet: its reply is handled later, in the event loop. If the program ends before
    // that, resumePoliceReports() queues the report again.
    task.save(taskData);
    task.claim(); // so that no other instance of this program sends it, too
}

void savePoliceReportedFlag(Num stay, bool isReported)
{
    const PendingTask task(savePoliceReportedFlagTaskKind, stay.toString());
    task.save(QVariantMap{{"stay", stay.toDouble()}, {"isSend", isReported ? "T" : "F"}});
    sendPoliceReportedFlag(task);
}

void discardPoliceReport(const PoliceReport &report)
{
    const auto task = pendingReportTask(report);
    const bool wasReplacedByLaterReport = createPoliceReport(task.data()) != report;
    if (!wasReplacedByLaterReport)
        task.markDone();
}

void resumePoliceReports()
{
    PoliceReportQueue::instance()->clear(); // its reports are also stored as tasks
    for (const auto &task : PendingTask::all(policeReportTaskKind))
        task.runAfterClaiming([task] { queuePoliceReport(task, task.data()); });
    for (const auto &task : PendingTask::all(savePoliceReportedFlagTaskKind))
        sendPoliceReportedFlag(task);
}

GuestFieldError validateGuest(const FMasterDto &stay, RequiredGuestFields requiredFields)
{
    const auto &guest = stay.masterGuest;
    const bool needsIdNo = stay.masterBase.sta == StaySta::IN_HOUSE && hasNationalId(guest) &&
                           optionValue("walkin", "allowIdNoEmpty") == u"F";
    // isMobileNO() only knows Chinese numbers, so it isn't used if the program runs in another language.
    const bool isMobileInvalid =
        LanguageUtil::isChinese() && !guest.mobile.isEmpty() && !StringUtils::isMobileNO(guest.mobile);
    const struct
    {
        RequiredGuestField field;
        bool isInvalid;
        GuestFieldError error;
    } checks[] = {
        {RequiredGuestField::Name, guest.name.trimmed().isEmpty(), {"name", "name_not_null"}},
        {RequiredGuestField::RealName, guest.name == StaticConst::NoName, {"name", "name_not_null"}},
        {RequiredGuestField::IdType, guest.idCode.isEmpty(), {"idCode", "card_type_not_null"}},
        {RequiredGuestField::IdNo,
         needsIdNo && guest.idNo.isEmpty(),
         {"idNo", "dax_ID_No_not_null" /* "Enter the ID number." */}},
        {RequiredGuestField::Mobile, isMobileInvalid, {"mobile", "edit_vip_mobile_error"}},
        {RequiredGuestField::Email,
         guest.email.isEmpty() && optionValue("walkin", "email_empty") == u"F",
         {"email", "email_cannot_be_empty"}},
        {RequiredGuestField::MemberNo,
         stay.masterBase.memberNo.isEmpty() && optionValue("walkin", "memberNo_allow_empty") == u"F",
         {"masterBase.memberNo", "member_no_empty"}},
    };
    for (const auto &check : checks)
        if (check.isInvalid && requiredFields.testFlag(check.field))
            return check.error;
    return {};
}

} // namespace MasterUtil
