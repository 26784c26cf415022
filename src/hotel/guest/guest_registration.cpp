#include "hotel/guest/guest_registration.h"

#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "device/police_reports.h"
#include "hotel/calls/underway.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "local/store/kept.h"

#include <QTimer>

namespace {

void fillEmpty(QString &field, const QString &standard)
{
    if (field.isEmpty())
        field = standard;
}

void complete(MasterGuest &guest, bool isMain)
{
    const bool national = MasterUtil::hasNationalId(guest) && guest.idNo.size() == 18;
    if (national) {
        if (const auto birth = MasterUtil::birthOf(guest); birth.isValid())
            guest.birth = birth.startOfDay();
        if (guest.division.isNull())
            guest.division = guest.idNo.first(6);
    }
    if (national || isMain) {
        fillEmpty(guest.race, "HA");
        fillEmpty(guest.nation, "CN");
    }
    if (isMain && guest.division.isNull())
        guest.division = QStringLiteral("");
    guest.nameCombine = guest.name.trimmed() + guest.name2.trimmed() + guest.name3.trimmed();
}

// A guest's later report takes the place of an earlier one that still waits.
QHash<QString, PoliceReport> waitingReport;

QString keyOf(const PoliceReport &report) { return report.flag + report.masterId + u' ' + report.rmno; }

void forgetWaiting(const QString &owner, const PoliceReport &report)
{
    const auto key = keyOf(report);
    if (waitingReport.value(owner + key) != report)
        return;
    waitingReport.remove(owner + key);
    Kept::forget(owner, key);
}

} // namespace

namespace MasterUtil {

bool hasNationalId(const MasterGuest &guest)
{
    const auto national = option("profile", "cn_id_code");
    return !national.isEmpty() && guest.idCode == national;
}

QDate birthOf(const MasterGuest &guest)
{
    return hasNationalId(guest) && guest.idNo.size() == 18 ? QDate::fromString(guest.idNo.mid(6, 8), "yyyyMMdd")
                                                           : QDate();
}

void prepareData(FMasterDto &stay)
{
    const auto sex = option("walkin", "default_sex");
    fillEmpty(stay.masterGuest.sex, sex);
    complete(stay.masterGuest, true);
    for (auto &sharer : stay.masterLiveList) {
        fillEmpty(sharer.masterGuest.sex, sex);
        complete(sharer.masterGuest, false);
    }
    for (auto &linked : stay.masterLinkList)
        complete(linked.masterGuest, false);
}

void sendDataToPolice(const FMasterDto &guest, QLatin1String flag, bool updateServer, const Reply<> &sent)
{
    const auto &person = guest.masterGuest;
    const auto &stay = guest.masterBase;
    if (person.idNo.isEmpty())
        return;
    const auto time = [](const QDateTime &date) { return date.toString("yyyyMMddhhmmss"); };
    PoliceReport report;
    report.flag = flag;
    report.masterId = stay.id.toString();
    report.name = person.name;
    report.sex = person.sex;
    report.race = person.race;
    report.birth = person.birth.toString("yyyyMMdd");
    report.idCode = person.idCode.isEmpty() ? "01" : person.idCode;
    report.idNo = person.idNo;
    report.division = person.idNo.size() == 18 ? person.idNo.first(6) : QString(); // a passport has none
    report.street = person.street;
    report.arr = time(stay.arr);
    report.dep = time(stay.dep);
    report.rmno = stay.rmno;
    const auto owner = waitingReports("machine");
    const auto key = keyOf(report);
    const auto done = [=, id = stay.id, held = Kept::hold(owner, key)](bool hasLeft) {
        if (!hasLeft)
            return; // it stays until the user has decided
        forgetWaiting(owner, report);
        if (updateServer)
            FMasterFacadeService::updatePoliceSendFlag(id, flag == CHECK_OUT ? "F" : "T");
        sent();
    };
    if (!PoliceReports::queue()->add(report, {PoliceReports::queue(), done}))
        return;
    waitingReport.insert(owner + key, report);
    Kept::keep(owner, key,
               QVariantMap{{"guest", QVariant::fromValue(guest)},
                           {"isLeaving", flag == CHECK_OUT},
                           {"updateServer", updateServer}});
}

QString waitingReports(const char *way) { return keptHere(QByteArray("police/") + way); }

void forgetReport(const PoliceReport &report) { forgetWaiting(waitingReports("machine"), report); }

static void resumeReport(const QString &owner, const QString &key)
{
    const auto report = Kept::get(owner, key);
    if (!report.isValid() || owner != waitingReports("machine"))
        return;
    if (Kept::isHeld(owner, key)) // another program sends it, unless it ends before
        return QTimer::singleShot(PoliceReports::retryAfter, UserManager::whileLoggedIn(),
                                  [=] { resumeReport(owner, key); });
    sendDataToPolice(toRecord<FMasterDto>(value(report, "guest")),
                     value(report, "isLeaving").toBool() ? CHECK_OUT : CHECK_IN,
                     value(report, "updateServer").toBool());
}

void resumeReports()
{
    PoliceReports::queue()->clear();
    const auto owner = waitingReports("machine");
    const auto waiting = Kept::versions(owner);
    auto keys = waiting.keys();
    std::ranges::sort(keys, {}, [&](const QString &key) { return waiting[key]; });
    for (const auto &key : keys)
        resumeReport(owner, key);
}

GuestFault faultOf(const FMasterDto &stay, GuestNeeds needs)
{
    const auto &guest = stay.masterGuest;
    const bool needsIdNo =
        stay.masterBase.sta == StaySta::IN_HOUSE && hasNationalId(guest) && option("walkin", "allowIdNoEmpty") == u"F";
    const bool wrongMobile =
        LanguageUtil::isChinese() && !guest.mobile.isEmpty() && !StringUtils::isMobileNO(guest.mobile);
    const struct
    {
        GuestNeed need;
        bool isFault;
        GuestFault fault;
    } checks[] = {
        {GuestNeed::Name, guest.name.trimmed().isEmpty(), {"name", "name_not_null"}},
        {GuestNeed::RealName, guest.name == StaticConst::NoName, {"name", "name_not_null"}},
        {GuestNeed::IdType, guest.idCode.isEmpty(), {"idCode", "card_type_not_null"}},
        {GuestNeed::IdNo, needsIdNo && guest.idNo.isEmpty(), {"idNo", "dax_ID_No_not_null"}},
        {GuestNeed::Mobile, wrongMobile, {"mobile", "edit_vip_mobile_error"}},
        {GuestNeed::Email,
         guest.email.isEmpty() && option("walkin", "email_empty") == u"F",
         {"email", "email_cannot_be_empty"}},
        {GuestNeed::MemberNo,
         stay.masterBase.memberNo.isEmpty() && option("walkin", "memberNo_allow_empty") == u"F",
         {"masterBase.memberNo", "member_no_empty"}},
    };
    const auto found = std::find_if(std::begin(checks), std::end(checks),
                                    [needs](const auto &check) { return check.isFault && needs.testFlag(check.need); });
    return found == std::end(checks) ? GuestFault() : found->fault;
}

} // namespace MasterUtil
