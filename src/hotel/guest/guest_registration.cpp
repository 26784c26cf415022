#include "hotel/guest/guest_registration.h"

#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "device/police_reports.h"
#include "hotel/calls/unfinished.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/background.h"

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

PoliceReport reportOf(const QVariant &kept)
{
    const auto guest = toRecord<FMasterDto>(value(kept, "guest"));
    const auto &person = guest.masterGuest;
    const auto &stay = guest.masterBase;
    const auto time = [](const QDateTime &date) { return date.toString("yyyyMMddhhmmss"); };
    PoliceReport report;
    report.flag = value(kept, "isLeaving").toBool() ? MasterUtil::CHECK_OUT : MasterUtil::CHECK_IN;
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
    return report;
}

const char *const forMachine = "police/machine", *const forHotel = "police/reported";

// A guest's later report takes the place of an earlier one that still waits, also from another room.
Unfinished keptAs(const PoliceReport &report) { return {forMachine, report.flag + report.masterId}; }

void tellHotel(const Unfinished &reported)
{
    const auto failed = [=](const Fault &fault) {
        reported.letGo();
        if (fault.kind == Fault::Business)
            reported.done();
        else
            Unfinished::later([=] { tellHotel(reported); });
    };
    reported.attempt([=] {
        const Unheard background; // the next guest is being typed
        const auto what = reported.what();
        FMasterFacadeService::updatePoliceSendFlag(value(what, "stay").toDouble(), value(what, "isSend").toString(),
                                                   {PoliceReports::queue(), [=] { reported.done(); }},
                                                   {PoliceReports::queue(), failed});
    });
}

bool send(const Unfinished &report, const QVariant &what, const Reply<> &sent = {})
{
    const auto done = [=](bool hasLeft) {
        if (!hasLeft)
            return; // it stays until the user has decided
        report.done();
        if (value(what, "updateServer").toBool())
            MasterUtil::setReported(toRecord<FMasterDto>(value(what, "guest")).masterBase.id,
                                    !value(what, "isLeaving").toBool());
        sent();
    };
    return PoliceReports::queue()->add(reportOf(what), {PoliceReports::queue(), done});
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
    const QVariantMap what{
        {"guest", QVariant::fromValue(guest)}, {"isLeaving", flag == CHECK_OUT}, {"updateServer", updateServer}};
    const auto report = reportOf(what);
    if (report.idNo.isEmpty() || PoliceReports::queue()->awaits(report))
        return;
    const auto kept = keptAs(report);
    if (!send(kept, what, sent))
        return;
    kept.keep(what);
    kept.claim();
}

void setReported(Num stay, bool isReported)
{
    const Unfinished reported(forHotel, stay.toString());
    reported.keep(QVariantMap{{"stay", stay.toDouble()}, {"isSend", isReported ? "T" : "F"}});
    tellHotel(reported);
}

void forgetReport(const PoliceReport &report)
{
    const auto kept = keptAs(report);
    if (reportOf(kept.what()) == report)
        kept.done();
}

void resumeReports()
{
    PoliceReports::queue()->clear();
    for (const auto &report : Unfinished::all(forMachine))
        report.attempt([report] { send(report, report.what()); });
    for (const auto &reported : Unfinished::all(forHotel))
        tellHotel(reported);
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
