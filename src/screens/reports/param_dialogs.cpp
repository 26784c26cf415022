#include "screens/reports/param_dialogs.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/audit.h"
#include "hotel/audit/audit_service.h"
#include "hotel/calls/common_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/staff/session.h"
#include "screens/profiles/company_input.h"
#include "screens/reports/made_params.h"
#include "screens/reports/params.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/panels/the_alert.h"

using namespace Params;

namespace {

const auto workstation = [] { return QVariant(UserManager::getWorkStationId().toDouble()); };
const auto userName = [] { return QVariant(UserManager::getUserName()); };
const auto firstOf = [](const QVariant &day) { return DateUtils::getFisrtDayOfMonth(day.toDateTime()); };

FieldRules shownFor(const char *field, const char *value, bool is = true)
{
    return {.shows = [=](const FieldTable &form) { return (form.text(field) == QLatin1String(value)) == is; }};
}

// A period, or a whole month.
QList<Param> rangeOrMonth(const QList<Param> &more = {})
{
    return QList<Param>{choice("_analysis", "analyze_type_colon", "analyse_arr", 0),
                        with(day("BEGIN_DATE", "begin_date"), shownFor("_analysis", "R")),
                        with(day("END_DATE", "end_date"), shownFor("_analysis", "R")),
                        with(day("_month", "month_colon"),
                             {.check = required("choose_month"), .shows = shownFor("_analysis", "R", false).shows})} +
           more;
}
void takeMonth(const FieldTable &fields, QVariantMap values, const Reply<QVariantMap> &ready)
{
    if (fields.text("_analysis") != u"R")
        std::tie(values["BEGIN_DATE"], values["END_DATE"]) = monthOf(fields.value("_month").toDateTime());
    ready(values);
}

// Cards that were used: at most a hundred days.
QList<Param> cardUse()
{
    return {day("BEGIN_DATE", "begin_date", -1),
            with(day("END_DATE", "end_date", -1), rangeFrom("BEGIN_DATE", 99, "zup_selectdate_set_in")),
            orElse(hotel("USE_HOTEL_ID", "hotel_colon", "activeHotelIdList", "HOTEL_DESCRIPT"), "-1"),
            code("CARD_TYPE", "vip_plan_colon", "card_type_f", "CARD_TYPE_DESCRIPT")};
}
// No type means every one of them by name.
void takeCardTypes(const FieldTable &, QVariantMap values, const Reply<QVariantMap> &ready)
{
    if (!values["CARD_TYPE"].toString().isEmpty())
        return ready(values);
    FCommonFacadeService::listBySyslistMeta({}, "card_type_f", {},
                                            {UserManager::whileLoggedIn(), [=](const QVariantList &types) mutable {
                                                 QStringList codes;
                                                 for (const auto &type : types)
                                                     codes << value(type, "code").toString();
                                                 values["CARD_TYPE"] = codes.join(u',');
                                                 ready(values);
                                             }});
}

// One kind of profile or a group, each with a field of its own.
struct Profile
{
    const char *kind, *name, *key;
};
constexpr Profile profiles[] = {
    {"C", "company", "M_COMPANY_ID"}, {"A", "travel", "M_AGENT_ID"}, {"S", "order_center", "M_SOURCE_ID"}};

QList<Param> ofCompany(const QList<Param> &dates, bool orGroup = false)
{
    QList<std::pair<QString, QString>> kinds;
    for (const auto &profile : profiles)
        kinds << std::pair(profile.kind, profile.name);
    if (orGroup)
        kinds << std::pair("G", "group");
    QList<Param> params{oneOf("M_CMS_CODE", "type_colon", kinds)};
    for (const auto &profile : profiles) {
        static const RateKind searched[] = {{.flag = 'C', .option = 0, .profile = 'C'},
                                            {.flag = 'A', .option = 0, .profile = 'A'},
                                            {.flag = 'S', .option = 0, .profile = 'S'}};
        const auto &kind = searched[&profile - profiles];
        params << onlyFilled(
            {.key = profile.key,
             .caption = "company_lable_colon",
             .control = [&kind] { return new CompanyInput([&kind]() -> const RateKind & { return kind; }, false); },
             .rules = shownFor("M_CMS_CODE", profile.kind)});
    }
    if (orGroup)
        params << Param{.key = "GRP_ACCNT",
                        .caption = "group",
                        .control = [] { return new SuggestDataInput(SuggestGroupAccnt, serverList("list_grp_f")); },
                        .rules = shownFor("M_CMS_CODE", "G")};
    return params + dates;
}
void nameCompany(const FieldTable &, QVariantMap values, const Reply<QVariantMap> &ready)
{
    values["M_COMPANY_NAME"] = Language::text("all");
    for (const auto &profile : profiles)
        if (values["M_CMS_CODE"] == QLatin1String(profile.kind))
            values["M_COMPANY_NAME"] = Language::text(profile.name);
    if (values["M_CMS_CODE"].toString() == u"G")
        values.remove("M_CMS_CODE");
    else
        values.remove("GRP_ACCNT");
    ready(values);
}

// The figures come from the server, and the report needs them as numbers.
void takeFigures(const FieldTable &, QVariantMap values, const Reply<QVariantMap> &ready)
{
    AuditFacadeService::updateGetJieDaiDto(
        momentText(values["BIZ_DATE"]).toString(), values["DMY"].toString(), UserManager::getHotelId().toString(),
        {UserManager::whileLoggedIn(), [=](const JieDaiDto &figures) mutable {
             for (const auto &field : RecordType::of<JieDaiDto>().fields) {
                 if (field.name.startsWith('D') || field.name.startsWith("OP"))
                     continue;
                 const auto text = field.value(&figures).toString().trimmed();
                 bool isNumber = true;
                 const double figure = text.isEmpty() ? 0 : text.toDouble(&isNumber);
                 if (!isNumber)
                     return void(TheAlert::show(Language::text("data_error") + '\n' + field.name + ": " + text));
                 values[field.name] = Money(figure).toDouble();
             }
             ready(values);
         }});
}

// Months and years begin when the hotel's accounts say so.
ParamSpec period(const char *types, int type)
{
    return {
        .params =
            {with(day("beginDate", "biz_date_colon", -1), {.check = required("card_select_dateBegin")}),
             oneOf("_mode", "date_mode_colon",
                   {{"day", "day"}, {"week", "week"}, {"month", "month"}, {"year", "year"}, {"interval", "section"}}),
             with(day("endDate", "end_date", -1), shownFor("_mode", "interval")),
             choice("repType", "analyze_type_colon", types, type)},
        .finish = [](const FieldTable &fields, QVariantMap values, const Reply<QVariantMap> &ready) {
            const auto mode = fields.text("_mode");
            const auto base = values["beginDate"].toDateTime();
            if (mode == u"interval")
                return ready(values);
            values["endDate"] = base;
            if (mode == u"week")
                values["beginDate"] = base.addDays(1 - base.date().dayOfWeek());
            if (mode != u"month" && mode != u"year")
                return ready(values);
            BizMonthFacadeService::findBizMonths(
                {}, base.date().year(), {UserManager::whileLoggedIn(), [=](const QList<BizMonth> &months) mutable {
                                             const int wanted = mode == u"year" ? 1 : base.date().month();
                                             for (const auto &month : months)
                                                 if (month.bizMonth == wanted) {
                                                     values["beginDate"] = month.beginDate;
                                                     return ready(values);
                                                 }
                                             TheAlert::show(Language::text("report_no_month"));
                                         }});
        }};
}

// The same day a year before.
void takeDates(const FieldTable &, QVariantMap values, const Reply<QVariantMap> &ready)
{
    const auto date = values["bizDate"].toDateTime();
    const QDateTime year(QDate(date.date().year(), 1, 1), {});
    values.insert({{"dateMonth", firstOf(date)},
                   {"dateYear", year},
                   {"bizDateLastMonth", date.addYears(-1)},
                   {"dateLastMonth", year.addYears(-1)}});
    ready(values);
}

// One code or several, which the report looks for between commas; "*" stands for all.
Param roomFilter(const char *key, const char *caption, const char *list)
{
    return {.key = key,
            .caption = caption,
            .control = [=] { return new SuggestDataInput(SuggestMultCodeDescript.orOthers(), listOf(list, OfAll)); },
            .begin = [] { return "*"; },
            .give = [](const QVariant &typed) -> QVariant {
                auto codes = typed.toString().split(u',');
                for (auto &code : codes)
                    code = code.trimmed();
                return codes == QStringList("*") ? QString("*") : u',' + codes.join(u',') + u',';
            }};
}

const QList<std::pair<QString, QString>> lengths{{"D", "day_report"}, {"M", "month_report"}, {"Y", "year_report"}};

// Which rooms of a hotel can't be used, by the state that they have.
const QList<std::pair<QString, QString>> blockedRooms{{"", "all"}, {"O", "ditch_house"}, {"S", "lock_room"}};

constexpr const char *daysOut[] = {"begin", "end", "inbegin", "inend"};
void takeDaysOut(const FieldTable &fields, QVariantMap values, const Reply<QVariantMap> &ready)
{
    for (const auto *key : daysOut)
        if (fields.text("_source") == u"current")
            values[key] = DateUtils::bizDate.value();
    ready(values);
}

const QHash<QString, ParamSpec> &specs()
{
    static const char *conditions = "choose_input_condition";
    static const QHash<QString, ParamSpec> specs{
        // Days, months and numbers
        {"EditAccountBalanceSimpleAllDialog", {{day("biz_date_begin", "biz_date_colon", -1)}}},
        {"EditBeforeBizDateDialog", {{day("BIZ_DATE", "biz_date_colon", -1)}}},
        {"EditBeginAndEndDateSeleteDialog",
         {{day("BEGIN_DATE", "time_begin_colon", FirstOfMonth), day("END_DATE", "time_end_colon")}}},
        {"EditBizDateDialog",
         {{{.key = "BIZ_DATE",
            .caption = "biz_date_colon",
            .control = [] { return new DateField; },
            .begin = [] { return DateUtils::localTime(); }}}}},
        {"EditBwtweenReportDialog",
         {{day("BIZ_DATE_START", "biz_date_colon", -1), with(day("BIZ_DATE_END", ""), {.beside = true})}}},
        {"EditCuiKaunDialog",
         {{{.key = "ROOM_DAY",
            .caption = "room_charge_days",
            .control = number("", "").control,
            .begin = [] { return 1; },
            .give = [](const QVariant &days) { return QString::number(days.toDouble(), 'f', 2); }}}}},
        {"EditDateCustSeleteDialog",
         {{day("BEGIN_DATE", "time_begin_colon", FirstOfMonth), day("END_DATE", "time_end_colon"),
           number("COUNT", "check_in_times")}}},
        {"EditeRoomRateWnd", {{day("BIZ_DATE", "biz_date_colon", -1)}}},
        {"EditExpArrDialog", {{day("arrdate", "choose_date_colon")}}},
        {"EditExpBetweenDialog", {{day("begindate", "begin_date", -1), day("enddate", "end_date")}}},
        {"EditMonthDialog", {{masked("MONTH", "choose_month_colon", "YYYY-MM")}, "choose_month"}},
        {"EditReceiptDialog",
         {{orElse(text("BILL_NO_S", "invoice_no_star_colon"), "0"),
           orElse(text("BILL_NO_E", "invoice_no_end_colon"), "ZZZZZZZZZZZ")}}},
        {"EditRepPaySumDialog", {{day("BIZ_DATE", "report_date_colon")}}},
        {"EditRoomAccounttReportDialog", {{day("BIZ_DATE", "biz_date_colon", -1)}}},
        {"EditRoomDayUseDialog", {{day("BEGIN_DATE", "begin_date", -1), day("END_DATE", "end_date")}}},
        {"EditRsvNoForm", {{text("RSV_NO", "res_mark_colon")}}},
        {"EditYearDialog", {{masked("YEAR", "choose_year_colon", "YYYY")}, "choose_year"}},

        // Shifts and users
        {"EditBetweenShuDialog",
         {{day("BIZ_DATE_START", "begin_date", -1), day("BIZ_DATE_END", "end_date"),
           user("USER_CODE", "user", "USER_NAME", OfHotel),
           shift("CASHIER", "classes_colon", "all_classes_colon", AsZero), fixed("STATION_ID", workstation),
           fixed("cashierUser", userName)},
          conditions}},
        {"EditeCahierSumWnd",
         {{day("BIZ_DATE", "biz_date_colon", -1), user("USER_CODE", "cashier_colon", "USER_NAME", OfAll),
           shift("CASHIER", "classes_colon", "all_classes", AsZero), transaction("TA_CODE", "inAccount_collect_colon")},
          "cashier_inAccount_collect"}},
        {"EditGuestTypeForm",
         {{day("BIZ_DATE", "biz_date_colon"), orAll(choice("GUESTTYPE", "guest_type_colon", "guest_type_ary")),
           fixed("selUserName", userName)}}},
        {"EditPaySumtReportDialog",
         {{day("BIZ_DATE", "biz_date_colon", -1), user("USER_CODE", "user", "USER_NAME", OfHotel),
           shift("CASHIER", "classes_colon", "all_classes", AsNothing)}}},
        {"EditPaySumtReportDialog2",
         {{day("DATE_BEGIN", "begin_date", -1), day("DATE_END", "end_date"),
           user("USER_CODE", "user", "USER_NAME", OfAll)}}},
        {"EditShuReportDialog",
         {{day("BIZ_DATE", "biz_date_colon", -1), user("USER_CODE", "user", "selUserName", OfAll),
           shift("CASHIER", "classes_colon", "all_classes", AsZero), fixed("STATION_ID", workstation),
           fixed("cashierUser", userName)},
          conditions}},
        {"EditUserBizDateForm",
         {{day("BIZ_DATE", "biz_date_colon"), user("USER_CODE", "user", nullptr, OfAll, true),
           shift("CASHIER", "classes_colon", "all_classes", AsNothing, true), fixed("selUserName", userName)}}},
        {"EditUserBizDateRangeForm",
         {{day("START_BIZ_DATE", "biz_date_colon", -1), with(day("END_BIZ_DATE", ""), {.beside = true}),
           user("USER_CODE", "user", nullptr, OfAll, true), shift("CASHIER", "classes_colon", "all_classes", AsZero)}}},

        // Postings
        {"EditArticleBetwwenDateDialog",
         {{moment("BIZ_DATE_START", "begin_date", -1), moment("BIZ_DATE_END", "end_date", 0, true),
           user("USER_CODE", "user", nullptr, OfHotel),
           shift("CASHIER", "classes_colon", "all_classes_colon", AsNothing),
           transaction("TA_CODE", "charge_code_colon")}}},
        {"EditArticleDialog",
         {{moment("BIZ_DATE_START", "begin_date", -1), moment("BIZ_DATE_END", "end_date", 0, true),
           user("USER_CODE", "user", nullptr, OfHotel),
           shift("CASHIER", "classes_colon", "all_classes_colon", AsNothing)}}},
        {"EditArticleDialog2",
         {{{.key = "BIZ_DATE_START",
            .caption = "begin_date",
            .control = moment("", "", 0).control,
            .begin = [] { return DateUtils::cutDateTime(DateUtils::addDays(DateUtils::serverTime(), -1)); },
            .give = momentText},
           {.key = "BIZ_DATE_END",
            .caption = "end_date",
            .control = moment("", "", 0).control,
            .begin = DateUtils::serverTime,
            .give = momentText,
            .rules = limitedFrom("BIZ_DATE_START")},
           user("USER_CODE", "user", "USER_NAME", OfHotel, true),
           shift("CASHIER", "classes_colon", "all_classes_colon", AsNothing)}}},
        {"EditFrontDeatailDialog",
         {{day("BIZ_DATE", "date_colon", -1), user("USER_CODE", "user", "USER_NAME", OfAll),
           shift("CASHIER", "classes_colon", "all_classes", AsNothing), transaction("TA_CODE", "charge_code_colon")},
          conditions}},
        {"EditFrontDeatailDialog1",
         {{day("DATE_START", "begin_date", -7), day("DATE_END", "end_date", -1),
           transaction("TA_CODE", "charge_code_colon", false)},
          conditions}},
        {"EditFrontDeatailQuJianDialog",
         {{day("BIZ_DATE", "begin_date", -1), day("BIZ_END_DATE", "end_date", -1),
           user("USER_CODE", "user", nullptr, OfAll), shift("CASHIER", "classes_colon", "all_classes", AsNothing),
           transaction("TA_CODE", "charge_code_colon")},
          conditions}},

        // Hotels
        {"EditAreaRepjourDialog",
         {{hotel("hotelId", "hotel_colon", "activeHotelIdList"), day("BEGIN_DATE", "begin_date"),
           day("END_DATE", "end_date")}}},
        {"EditBetweenDateAndHotelAndUserDialog",
         {{day("BEGIN_DATE", "begin_date", NoDay), with(day("END_DATE", "end_date", NoDay), rangeFrom("BEGIN_DATE")),
           hotel("USE_HOTEL", "hotel_colon", "activeHotelList", "HOTEL_DESCRIPT"),
           code("USER_CODE", "user", "selUser")}}},
        {"EditDateAndHotel",
         {{with(hotel("HOTEL_ID", "hotel_colon", "hotelGroupHelp"), {.check = required("report_choose_hotel")}),
           day("BEGIN_DATE", "time_begin_colon"),
           with(day("END_DATE", "time_end_colon"), {.from = {"BEGIN_DATE", nullptr}})}}},
        {"EditDateAndHotelBeginDate",
         {{with(hotel("HOTEL_ID", "hotel_colon", "hotelGroupHelp"), {.check = required("report_choose_hotel")}),
           {.key = "BEGIN_DATE",
            .caption = "time_begin_colon",
            .control =
                [] {
                    auto *field = new DateField;
                    field->selectableRange.rangeStart = DateUtils::bizDate.value().date();
                    return field;
                },
            .begin = day("", "").begin},
           with(day("END_DATE", "time_end_colon"), {.from = {"BEGIN_DATE", nullptr}})}}},

        // Member cards
        {"EditCardNoRangeAndIssHotel",
         {{day("BEGIN_DATE", "begin_date", NoDay), with(day("END_DATE", "end_date", NoDay), rangeFrom("BEGIN_DATE")),
           hotel("ISS_HOTEL", "hotel_colon", "activeHotelList", "HOTEL_DESCRIPT"),
           code("CARD_TYPE", "vip_plan_colon", "card_type_f", "CARD_TYPE_DESCRIPT")},
          "input_condition"}},
        {"EditCardParams_csm_det", {.params = cardUse(), .finish = takeCardTypes}},
        {"EditCardParams_csm_sum", {.params = cardUse(), .finish = takeCardTypes}},
        {"EditCardParams_csm_det_blk", {cardUse()}},
        {"EditCardParams_csm_sum_blk", {cardUse()}},
        {"EditCardPointExchangeDialog",
         {.params = rangeOrMonth({{.key = "CHANNEL",
                                   .caption = "exchange_channel_colon",
                                   .control = [] { return new CodeBaseInput("exchangeChannel"); }}}),
          .title = "vip_integral_exchange",
          .finish = takeMonth}},

        // Companies, sales people and receivables
        {"EditArAccountDialog",
         {{with(day("BIZ_DATE_START", "begin_date", -1), {.check = required("card_select_dateBegin")}),
           with(day("BIZ_DATE_END", "end_date"), {.check = required("card_select_dateEnd")}),
           {.key = "AR_ACCNT",
            .caption = "accnt_gridColumn",
            .control = [] { return new SuggestDataInput(SuggestCodeDescript, serverList("list_ar_f")); },
            .rules = {.check = required("zup_pleaselect_aruse"), .unknown = "zup_pleaselect_aruse"}}}}},
        {"EditCmsListInputDialog",
         {{onlyFilled(profile("ACCNT", "accnt_gridColumn")), wholeDay(day("DATE_BEGIN", "time_begin_colon", -1)),
           wholeDay(day("DATE_END", "time_end_colon")), onlyFilled(orAll(choice("STA", "record_sta_colon", "sta_ary"))),
           onlyFilled(choice("IS_AUTO", "self_motion_or_handwork", "handel_type_ary")),
           onlyFilled(text("PAY_USER", "pay_user_colon")), onlyFilled(text("PAY_NO", "pay_no_colon"))}}},
        {"EditCmsListInputDialog3",
         {{onlyFilled(profile("BELONG_ID", "rake_back_company_colon")),
           wholeDay(day("PAY_DATE_BEGIN", "pay_time_colon", FirstOfMonth)),
           with(wholeDay(day("PAY_DATE_END", "")), {.beside = true}), onlyFilled(text("PAY_USER", "pay_people_colon")),
           onlyFilled(text("PAY_NO", "ta_code_colon"))}}},
        {"EditCompanyInputDialog",
         {.params =
              ofCompany({day("M_START_DATE", "time_begin_colon", FirstOfMonth), day("M_END_DATE", "time_end_colon")}),
          .finish = nameCompany}},
        {"EditCompanyInputAreaDialog",
         {.params = ofCompany({day("M_START_DATE", "time_begin_colon", FirstOfMonth),
                               day("M_END_DATE", "time_end_colon"), day("C_START_DATE", "qod_createdate", NoDay),
                               with(day("C_END_DATE", "", NoDay), {.beside = true})}),
          .finish = nameCompany}},
        {"EditCompanyInputDialogGroup",
         {.params = ofCompany({day("M_START_DATE", "time_begin_colon"), day("M_END_DATE", "time_end_colon", 7)}, true),
          .finish = nameCompany}},
        {"EditPaySumReportDialog1", {.params = rangeOrMonth(), .title = "set_report_condition", .finish = takeMonth}},
        {"EditPaySumReportDialog2",
         {.params = rangeOrMonth({code("SALEMAN", "salesman_colon", "list_salesman_f", nullptr, OfAll)}),
          .title = conditions,
          .finish = takeMonth}},
        {"EditSalesmanInputDialog",
         {{code("SALES_MAN_CODE", "salesman_colon", "list_salesman_f", nullptr, OfAll),
           day("DATE_BEGIN", "time_begin_colon", FirstOfMonth), day("DATE_END", "time_end_colon")}}},

        // Figures of a day
        {"EditJieDaiReportDialog",
         {.params = {day("BIZ_DATE", "biz_date_colon", -1), oneOf("DMY", "report_sign", lengths.mid(0, 2))},
          .finish = takeFigures}},
        {"EditTrailBanlancetReportDialog",
         {.params = {day("BIZ_DATE", "biz_date_colon", -1), oneOf("DMY", "report_sign_colon", lengths)},
          .finish =
              [](const FieldTable &, QVariantMap values, const Reply<QVariantMap> &ready) {
                  for (const auto &[letter, name] : lengths)
                      if (values["DMY"] == letter)
                          values["STYLE_NAME"] = Language::text(name);
                  ready(values);
              }}},
        {"EditRoomBizDialog", period("rmty_build_floor", 0)},
        {"EditRoomBizFloorDialog", period("rmty_build_floor", 1)},
        {"EditRoomBizBuildingDialog", period("rmty_build_floor", 2)},
        {"EditRepRevenueType2Dialog", period("rep_types_ary", 0)},
        {"EditRepRevenueTypeDialog",
         {.params = {with(day("bizDate", "biz_date_colon", -1), {.check = required("card_select_dateBegin")}),
                     choice("repType", "analyze_type_colon", "rep_types_ary", 0)},
          .finish = takeDates}},

        // Rooms
        {"EditCurrentRoomStaDialog",
         {{roomFilter("VARO_RMTYPE", "room_type_colon", "list_rmtype_f"),
           roomFilter("VARO_FLAG", "combination_room_sta_colon", "r"),
           roomFilter("VARO_FLOOR", "floor_colon", "room_floor"),
           roomFilter("VARO_BUILDING", "building", "building")}}},
        {"EditRoomOutOfOrderServiceDialog",
         {.params = {oneOf("_source", "data_source", {{"current", "now"}, {"history", "section"}}),
                     oneOf("type", "report_sign_colon", blockedRooms),
                     with(day(daysOut[0], "begin_date"), shownFor("_source", "history")),
                     with(day(daysOut[1], "end_date"), shownFor("_source", "history")),
                     with(day(daysOut[2], "include_begin_date_colon"), shownFor("_source", "history")),
                     with(day(daysOut[3], "include_end_date_colon"), shownFor("_source", "history")),
                     orElse(code("reason", "for_reason_colon", "room_maint_reason", nullptr, OfAll), {})},
          .finish = takeDaysOut}},
        {"EditRoomStatusDialog", {{code("floor", "floor_colon", "floor")}}},
        {"EditSuspendReportDialog",
         {{{.key = "ARR",
            .caption = "arr_date",
            .control = day("", "").control,
            .begin = day("", "", -1).begin,
            .give = momentText},
           {.key = "DEP",
            .caption = "dep_date",
            .control = day("", "").control,
            .begin = day("", "").begin,
            .give = momentText},
           choice("SUS_TYPE", "account_s_type_colon", "language_type_ary", 1, "SUS_TYPE_STR")},
          conditions}},
    };
    return specs;
}

// Those that depend on the definition, or whose fields depend on each other.
constexpr std::pair<const char *, ParamSpec (*)(const ReportParams &data)> made[] = {
    {"EditParamDialog", promptSpec},
    {"EditRemoteDialog", remoteSpec},
    {"EditAccountCashier", closedShiftSpec},
    {"EditCardProductionRep", cardProductionSpec}};

} // namespace

std::optional<ParamSpec> ReportDialogRegistry::lookup(const QString &name, const ReportParams &data)
{
    const auto simple = name.mid(name.lastIndexOf(u'.') + 1);
    for (const auto &[known, make] : made)
        if (simple == QLatin1String(known))
            return make(data);
    const auto found = specs().find(simple);
    return found == specs().end() ? std::nullopt : std::optional(*found);
}

QStringList ReportDialogRegistry::names()
{
    auto names = specs().keys();
    for (const auto &known : made)
        names << QString::fromLatin1(known.first);
    return names;
}
