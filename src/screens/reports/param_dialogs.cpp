/*
 * Maps the dialog name from a report's definition to the spec of the dialog that asks for the
 * report's parameters. Most specs sit in one static table built from small field helpers, while a
 * few come from factories that need the report's own parameter descriptors. A spec merely
 * describes fields; after the user confirms, its `completeValues` function, if set, gets the
 * collected values, adds or converts some and hands them on through `ready`, either at once or
 * from a server callback. The failures checked here show an alert and skip `ready`, which leaves
 * the dialog open for another try. Keys that begin with "_" steer visibility and these
 * conversions.
 */
#include "screens/reports/param_dialogs.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/audit/audit.h"
#include "hotel/audit/audit_service.h"
#include "hotel/calls/common_service.h"
#include "hotel/rate/rate_kind.h"
#include "hotel/staff/session.h"
#include "screens/profiles/company_input.h"
#include "screens/reports/generated_params.h"
#include "screens/reports/params.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/panels/the_alert.h"

using namespace Params;

namespace {

// If a parameter's name begins with "_", its value isn't sent to the report. Others are computed from it.

const auto currentWorkstationId = [] { return QVariant(UserManager::getWorkStationId().toDouble()); };
// Like the workstation id, this is a function and not a value: the table of specs is built once,
// so a stored name would stay that of the user at the first lookup.
const auto currentUserName = [] { return QVariant(UserManager::getUserName()); };

// Sets nothing but the visibility; the other rules keep their defaults, so a field that also needs
// a check must get it elsewhere.
FieldRules showIfFieldEquals(const char *field, const char *value)
{
    // The lambda copies the two pointers, not the texts, and may run as long as the spec exists.
    // Pass string literals or other static texts. The comparison is exact and uses the code of the
    // choice, not its translated caption.
    return {.isShown = [=](const FieldTable &form) { return form.text(field) == QLatin1String(value); }};
}

// Shared by the visibility rules in createPeriodParams() and by convertMonthToPeriod(), so the
// fields that the user sees and the values that are computed follow the same test.
bool isPeriodSelected(const FieldTable &fields)
{
    constexpr QLatin1String period{"R"}; // otherwise, the user selects a month
    // Anything but this code, including an empty text, counts as a month.
    return fields.text("_analysis") == period;
}

// Returns the fields in which the user enters either a period or a month. The report needs a period, so the dialog also
// needs convertMonthToPeriod().
QList<ParamField> createPeriodParams(const QList<ParamField> &additionalParams = {})
{
    // The two day fields use the report's own keys, while `_analysis` and `_month` stay in the
    // dialog. The month field is required because convertMonthToPeriod() derives both days from
    // it. Its rule is the exact negation of the one for the days, so either the month or the two
    // days are visible, not both.
    return QList<ParamField>{
               translatedChoicesParam("_analysis", "analyze_type_colon", "analyse_arr" /* date range or month */,
                                      FirstChoice),
               withReplacedRules(dateParam("BEGIN_DATE", "begin_date"), {.isShown = isPeriodSelected}),
               withReplacedRules(dateParam("END_DATE", "end_date"), {.isShown = isPeriodSelected}),
               withReplacedRules(dateParam("_month", "month_colon"),
                                 {.check = required("choose_month"), .isShown = std::not_fn(isPeriodSelected)})} +
           additionalParams;
}
// `values` is taken by copy so that it can be changed here before it goes to `ready`.
void convertMonthToPeriod(const FieldTable &fields, QVariantMap values, const Callback<QVariantMap> &ready)
{
    // With a free period, the entered days already have the right keys and pass through unchanged.
    if (!isPeriodSelected(fields)) {
        // For a month value in February 2024, the report gets February 1 as BEGIN_DATE and
        // February 29 as END_DATE.
        const auto [firstDay, lastDay] = firstAndLastDayOfMonth(fields.value("_month").toDateTime());
        values["BEGIN_DATE"] = firstDay;
        values["END_DATE"] = lastDay;
    }
    ready(values);
}

// Four dialogs share these fields. Two of them add sendAllMemberCardTypesIfEmpty(), which relies
// on the key "CARD_TYPE" used here.
QList<ParamField> createMemberCardUsageParams()
{
    // Counts the days between the two dates, so the period has 100 days if both ends are included,
    // for example January 1 to April 10 in a year that isn't a leap year. Change the text of the
    // error together with this limit.
    constexpr int maxDaysBetween = 99;
    return {
        dateParam("BEGIN_DATE", "begin_date", Yesterday),
        withReplacedRules(dateParam("END_DATE", "end_date", Yesterday),
                          dateRangeRules("BEGIN_DATE", maxDaysBetween,
                                         "zup_selectdate_set_in" /* "The period can be at most 100 days." */)),
        withFallback(hotelChoiceParam("USE_HOTEL_ID", "hotel_colon", IdOfActiveHotel, "HOTEL_DESCRIPT"), allHotelsCode),
        codeParam("CARD_TYPE", cardTypeCaption, "card_type_f", "CARD_TYPE_DESCRIPT")};
}
// If no card type is selected, sends the codes of all types.
void sendAllMemberCardTypesIfEmpty(const FieldTable &, QVariantMap values, const Callback<QVariantMap> &ready)
{
    // A selected type needs no request, so the values go on at once. If the key is missing,
    // operator[] inserts a null value, which also counts as empty here.
    if (!values["CARD_TYPE"].toString().isEmpty())
        return ready(values);
    // Captures copies, because the answer can arrive after the enclosing function has returned.
    // `mutable` lets the lambda write to its own copy of `values`.
    const auto sendAllTypes = [=](const QVariantList &types) mutable {
        QStringList codes;
        for (const auto &type : types)
            codes << value(type, "code").toString();
        // Types with the codes "A" and "B" are sent as "A,B", in the order of the server's list.
        // An empty list gives an empty text.
        values["CARD_TYPE"] = codes.join(u',');
        ready(values);
    };
    const QString noCondition;
    // Uses the same list as the CARD_TYPE field, so the report gets the codes that the user could
    // have selected there. The dialog stays open until the answer calls `ready`.
    FCommonFacadeService::listBySyslistMeta("card_type_f", noCondition, {UserManager::sessionContext(), sendAllTypes});
}

// Each row supplies a choice in the box for the kind, a company field that is shown for this
// choice, and the name that addCompanyKindNameToParams() sends.
struct ReportCompanyKind
{
    // `profileType` is compared as a whole text, but createCompanyParam() passes just its first
    // character to the field, so it must be exactly one character long. `caption` is the key of a
    // translated text.
    const char *profileType, *caption;
    const char *paramKey; // the report's parameter for the selected company
};
// The order of the rows is the order of the choices and of the fields. A new row needs its own
// profile type and parameter, since the type decides which field is visible.
constexpr ReportCompanyKind reportCompanyKinds[] = {{"C", "company", "M_COMPANY_ID"},
                                                    {"A", "travel", "M_AGENT_ID"},
                                                    {"S", "order_center" /* "Reservation center" */, "M_SOURCE_ID"}};
// Kept out of the array because groups are selected in another kind of field and have no company
// profile type.
constexpr auto groupKind = "G"; // some dialogs also offer groups
// This key has no leading "_", so the selected kind itself is sent too, except for groups, where
// addCompanyKindNameToParams() removes it.
constexpr auto companyKindKey = "M_CMS_CODE";

// Creates the field for one kind. The fields of all kinds are in the dialog at once and compare
// the same box with different types, so at most one of them is visible.
ParamField createCompanyParam(const ReportCompanyKind &companyKind)
{
    // The field reads only the profile type of the rate kind.
    constexpr char unused = 0;
    const RateKind rateKind{
        .categoryFlag = unused, .optionNameSuffix = unused, .profileType = companyKind.profileType[0]};
    // Keeps a copy of the rate kind, because the field is created later, when the local variable
    // no longer exists.
    const auto createCompanyInput = [rateKind] {
        constexpr bool isForNewBookings = false;
        // The inner lambda returns a reference to the copy in its own closure, which is valid as
        // long as that closure exists. The explicit return type matters: without it, the lambda
        // would return a temporary copy.
        return new CompanyInput([rateKind]() -> const RateKind & { return rateKind; }, isForNewBookings);
    };
    // Without omitIfEmpty(), the parameters of the kinds that weren't selected would be sent as
    // well, with empty values.
    return omitIfEmpty({.key = companyKind.paramKey,
                        .caption = "company_lable_colon",
                        .createControl = createCompanyInput,
                        .rules = showIfFieldEquals(companyKindKey, companyKind.profileType)});
}

enum GroupChoice { WithoutGroups, WithGroups };
// Puts the box for the kind first, then the fields that depend on it, then the caller's dates.
// Dialogs that use these fields also set addCompanyKindNameToParams() as `completeValues`.
QList<ParamField> createCompanyReportParams(const QList<ParamField> &dates, GroupChoice groups = WithoutGroups)
{
    ChoiceBox::Choices kindChoices;
    for (const auto &companyKind : reportCompanyKinds)
        kindChoices << std::pair(companyKind.profileType, companyKind.caption);
    // The choice and the group field further down must be added under the same condition;
    // otherwise the choice would show no field, or the field could never be shown.
    if (groups == WithGroups)
        kindChoices << std::pair(groupKind, "group");
    QList<ParamField> params{choiceBoxParam(companyKindKey, "type_colon", kindChoices)};
    for (const auto &companyKind : reportCompanyKinds)
        params << createCompanyParam(companyKind);
    // Takes the place of the company fields when the group choice is selected, as its rule
    // compares the same box with `groupKind`.
    if (groups == WithGroups)
        params << ParamField{
            .key = "GRP_ACCNT",
            .caption = "group",
            .createControl =
                [] { return new SuggestDataInput(SuggestGroupAccnt, createServerListSource("list_grp_f")); },
            .rules = showIfFieldEquals(companyKindKey, groupKind)};
    return params + dates;
}
// Runs after the user has confirmed. It needs no server, so it calls `ready` before it returns.
void addCompanyKindNameToParams(const FieldTable &, QVariantMap values, const Callback<QVariantMap> &ready)
{
    // The default, which remains unless one of the rows below has the selected type. For "A", for
    // example, it is replaced by the translation of "travel".
    values["M_COMPANY_NAME"] = Language::text("all");
    for (const auto &companyKind : reportCompanyKinds)
        if (values[companyKindKey] == QLatin1String(companyKind.profileType))
            values["M_COMPANY_NAME"] = Language::text(companyKind.caption);
    // The report selects either one group or the companies of a kind.
    const bool isForGroup = values[companyKindKey].toString() == QLatin1String(groupKind);
    // For a group, the kind is removed and GRP_ACCNT stays; for a company kind such as "C", it is
    // the other way round. In dialogs without groups, GRP_ACCNT isn't there, and removing a
    // missing key does nothing. This must come after the loop, which still reads the kind.
    const auto *unusedParam = isForGroup ? companyKindKey : "GRP_ACCNT";
    values.remove(unusedParam);
    ready(values);
}

// Adds the figures of the debit and credit report (in Chinese "jie dai") to its parameters. The server returns them as
// texts, but the report needs numbers. If one of them isn't a number, shows an error and returns false.
bool addDebitAndCreditFigures(const JieDaiDto &figures, QVariantMap &values)
{
    // Goes through the fields of the record by reflection, so a field that is added to JieDaiDto
    // is sent under its own name without a change here, and must then contain a number or be
    // empty.
    for (const auto &field : RecordType::of<JieDaiDto>().fields) {
        // The test looks at the beginning of the name alone: any further field that starts with
        // "D" or "OP" would be left out too.
        const bool isMissingInReport =
            field.name.startsWith('D') || field.name.startsWith("OP"); // D1 to D5, OP1 to OP8
        if (isMissingInReport)
            continue;
        // Trimming makes a text of blanks count as empty, and therefore as 0.
        const auto text = field.value(&figures).toString().trimmed();
        bool isNumber = true;
        const double figure = text.isEmpty() ? 0 : text.toDouble(&isNumber);
        if (!isNumber) {
            // Names the field and shows its text, so that the wrong figure can be found in the
            // server's data.
            TheAlert::show(Language::text("data_error") + '\n' + field.name + ": " + text);
            // Figures that were converted before this one are already in `values`, so the caller
            // must discard the map after a failure.
            return false;
        }
        values[field.name] = Money(figure).toDouble(); // rounded to two decimals
    }
    return true;
}

// Takes `values` by reference, unlike its neighbours, because the copy that gets changed is made
// when the answer arrives.
void fetchDebitAndCreditFigures(const FieldTable &, const QVariantMap &values, const Callback<QVariantMap> &ready)
{
    // Both captures are copies, as the references given to this function may be gone when the
    // server answers.
    const auto addFigures = [values, ready](const JieDaiDto &figures) {
        // Captured copies are constant in a lambda without `mutable`, so the figures go into a
        // fresh map. If a figure is invalid, this map is dropped together with the figures added
        // so far.
        auto completedValues = values;
        // Without the call of `ready`, the dialog stays open behind the alert, and the user can
        // select another date.
        if (addDebitAndCreditFigures(figures, completedValues))
            ready(completedValues);
    };
    // The server expects texts: the formatted date, the code "D" or "M" from the choice box, and
    // the id of the hotel.
    AuditFacadeService::updateGetJieDaiDto(formatDateTime(values["BIZ_DATE"]).toString(), values["DMY"].toString(),
                                           UserManager::getHotelId().toString(),
                                           {UserManager::sessionContext(), addFigures});
}

// Sets the beginning of the report's period to that of an accounting month, which the server defines.
void useBeginningOfAccountingMonth(const QDate &month, const QVariantMap &values, const Callback<QVariantMap> &ready)
{
    // Compares month numbers without the year. This is sufficient because the request below asks
    // for the accounting months of a single year.
    const auto setBeginDate = [=](const QList<BizMonth> &monthsOfYear) {
        for (const auto &accountingMonth : monthsOfYear)
            if (accountingMonth.bizMonth == month.month()) {
                // Only `beginDate` is replaced; the end that completeReportPeriod() has set before
                // is kept.
                auto completedValues = values;
                completedValues["beginDate"] = accountingMonth.beginDate;
                return ready(completedValues);
            }
        // Reached if the server has no accounting month with this number. `ready` isn't called, so
        // the user can select another day or kind of period.
        TheAlert::show(Language::text("report_no_month"));
    };
    // Asks for the whole year, although one month is used; the answer is searched above.
    BizMonthFacadeService::findBizMonths(month.year(), {UserManager::sessionContext(), setBeginDate});
}

// Converts the selected day and the kind of period to the first and the last day of the report.
void completeReportPeriod(const FieldTable &fields, QVariantMap values, const Callback<QVariantMap> &ready)
{
    // The codes compared below are those of the "_mode" choices in createPeriodDialogSpec(), so
    // change both together.
    const auto periodKind = fields.text("_mode");
    if (periodKind == u"interval") // the user has entered both days
        return ready(values);
    // Kept as a date and time for the values that are sent, while `date` serves for the calendar
    // arithmetic.
    const auto selectedDay = values["beginDate"].toDateTime();
    const auto date = selectedDay.date();
    // For a day, week, month or year, the report ends on the selected day, not at the end of the
    // calendar period. This must be set before the branches below, because
    // useBeginningOfAccountingMonth() copies the map it is given.
    values["endDate"] = selectedDay;
    // If March 15 is selected, the period runs from the server's beginning of accounting month 3,
    // which needn't be March 1, to March 15.
    if (periodKind == u"month")
        return useBeginningOfAccountingMonth(date, values, ready);
    // January 1 only tells the lookup the year and the month number 1. The actual first day comes
    // from the server.
    if (periodKind == u"year") // begins with the first accounting month
        return useBeginningOfAccountingMonth(QDate(date.year(), 1, 1), values, ready);
    // dayOfWeek() counts from 1 for Monday to 7 for Sunday. A Wednesday gives 1 - 3 = -2 days, a
    // Sunday -6, and a Monday stays as it is.
    if (periodKind == u"week")
        values["beginDate"] = selectedDay.addDays(1 - date.dayOfWeek()); // Monday
    // With "day", the report begins and ends on the selected day.
    ready(values);
}

enum RoomReportType { ByRoomType, ByFloor, ByBuilding }; // the order of the texts in "rmty_build_floor"

// Creates a dialog for a day, a week, an accounting month or year, or a free period. The user also selects one of the
// texts in `reportTypes`.
ParamDialogSpec createPeriodDialogSpec(const char *reportTypes, int initialType)
{
    // `beginDate` has two roles: with "interval" it is the first day, otherwise the selected day
    // from which completeReportPeriod() computes both ends. That is why it is always visible and
    // required, while `endDate` is shown for "interval" alone and overwritten in the other cases.
    return {.params = {withReplacedRules(dateParam("beginDate", "biz_date_colon", Yesterday),
                                         {.check = required("card_select_dateBegin")}),
                       choiceBoxParam("_mode", "date_mode_colon",
                                      {{"day", "day"},
                                       {"week", "week"},
                                       {"month", "month"},
                                       {"year", "year"},
                                       {"interval", "section" /* "Range" */}}),
                       withReplacedRules(dateParam("endDate", "end_date", Yesterday),
                                         showIfFieldEquals("_mode", "interval")),
                       translatedChoicesParam("repType", "analyze_type_colon", reportTypes, initialType)},
            .completeValues = completeReportPeriod};
}

// Adds the dates for a comparison with the previous year. In their names, "LastMonth" stands for that year.
void addComparisonDates(const FieldTable &, QVariantMap values, const Callback<QVariantMap> &ready)
{
    // For May 20, 2024, the report gets May 1, 2024 as dateMonth, January 1, 2024 as dateYear, May
    // 20, 2023 as bizDateLastMonth and January 1, 2023 as dateLastMonth. From February 29,
    // addYears(-1) leads to February 28.
    const auto businessDate = values["bizDate"].toDateTime();
    // With a valid date and an empty time, QDateTime starts at midnight.
    const QDateTime firstDayOfYear(QDate(businessDate.date().year(), 1, 1), {});
    // Inserting a map replaces entries with the same keys and keeps the others, so `bizDate` and
    // `repType` are still sent.
    values.insert({{"dateMonth", DateUtils::getFisrtDayOfMonth(businessDate)},
                   {"dateYear", firstDayOfYear},
                   {"bizDateLastMonth", businessDate.addYears(-1)},
                   {"dateLastMonth", firstDayOfYear.addYears(-1)}});
    ready(values);
}

// The report expects codes between commas, or "*" for all.
ParamField createRoomFilterParam(const char *key, const char *caption, const char *list)
{
    // `key`, `caption` and `list` are kept as pointers in a spec that lives in the static table,
    // so they must point to static texts.
    return {.key = key,
            .caption = caption,
            .createControl =
                [=] {
                    // "*" is a wildcard and not a code of the list, so the field has to accept
                    // entries that aren't listed.
                    return new SuggestDataInput(SuggestMultCodeDescript.copyAcceptingUnlistedCodes(),
                                                codeListSource(list, CodesOfAllHotels));
                },
            .initialValue = [] { return "*"; },
            .toReportValue = [](const QVariant &enteredCodes) -> QVariant {
                // "A, B" is split and trimmed to "A" and "B" and sent as ",A,B,". As each code is
                // enclosed by commas, a search for ",A," doesn't find a code such as "AB".
                auto codes = enteredCodes.toString().split(u',');
                for (auto &code : codes)
                    code = code.trimmed();
                // Checked after trimming, so " * " also selects all. The wildcard counts only if
                // it is the sole entry, and it is sent without commas.
                const bool selectsAll = codes == QStringList("*");
                return selectsAll ? QString("*") : u',' + codes.join(u',') + u',';
            }};
}

// The order matters: the debit and credit dialog takes the first two entries as its choice of day
// or month. The trial balance dialog offers all three and also derives a name from them.
const ChoiceBox::Choices periodLengths{{"D", "day_report"}, {"M", "month_report"}, {"Y", "year_report"}};

// The states in which a room can't be used.
const ChoiceBox::Choices unusableRoomStateChoices{
    {"", "all"}, {"O", "ditch_house" /* "Out of order" */}, {"S", "lock_room" /* "Out of service" */}};

// The field for a date of the report about unusable rooms. It is hidden if the user selects the current state.
ParamField createUnusableRoomDateParam(const char *key, const char *caption)
{
    // Four dates use this rule. useBusinessDateForCurrentState() fills the same four keys when the
    // fields are hidden, so a new date must be added there as well.
    return withReplacedRules(dateParam(key, caption), showIfFieldEquals("_source", "history"));
}
void useBusinessDateForCurrentState(const FieldTable &fields, QVariantMap values, const Callback<QVariantMap> &ready)
{
    // Sets all four dates to the same business date, in place of whatever the hidden fields hold.
    // With "history", the entered dates are sent unchanged.
    if (fields.text("_source") == u"current")
        for (const auto *key : {"begin", "end", "inbegin", "inend"})
            values[key] = DateUtils::bizDate.value();
    ready(values);
}

// The calendar of the end date doesn't offer days before BEGIN_DATE, but the user can type one.
const FieldRules endDateRulesWithoutCheck{.rangeStartField = {.field = "BEGIN_DATE", .reversedRangeError = nullptr}};

// The user can't select a day before the business date.
ParamField createDateParamFromBusinessDate(const char *key, const char *caption)
{
    // Starts from the usual date parameter and replaces just its control, so its other settings
    // stay the same as in other dialogs.
    auto param = dateParam(key, caption);
    // The business date is read when the field is created. Read outside this lambda, it would be
    // frozen in the static table and become outdated after the next change of the business date.
    param.createControl = [] {
        auto *field = new DateField;
        field->selectableRange.rangeStart = DateUtils::bizDate.value().date();
        return field;
    };
    return param;
}

// Gives a text with a point and two decimals: 2 becomes "2.00". A value that can't be converted to
// a number becomes "0.00".
QVariant formatWithTwoDecimals(const QVariant &number) { return QString::number(number.toDouble(), 'f', 2); }

// Contains the dialogs by name. The names are those in the reports' definitions, with their spelling.
const QHash<QString, ParamDialogSpec> &paramDialogSpecs()
{
    // The table below is built at the first call and then kept, so whatever can change while the
    // program runs, such as dates, the user or the language, has to be read inside a function of
    // the spec.
    static const char *conditionsTitle = "choose_input_condition";
    // Stand in for empty fields to leave that end of the range open. They are texts: in ASCII
    // order, "0" comes before the other digits and the letters, and "Z" after the digits and the
    // other capital letters.
    constexpr auto lowestBillNumber = "0", highestBillNumber = "ZZZZZZZZZZZ";
    constexpr int weekBeforeBusinessDate = -7, weekAfterBusinessDate = 7;
    // Leaves out the entry for the year, which the debit and credit report doesn't offer.
    const auto dayOrMonth = periodLengths.first(2);
    constexpr auto combinedRoomStateList = "r";
    const QVariant noReason;                            // null instead of an empty text
    constexpr auto accountStates = "language_type_ary"; // "All", "Suspended" and "Left owing"
    constexpr int suspendedAccounts = 1;                // an index in this list
    // The names must be unique, because a later entry with the same name would silently replace
    // the earlier one. The parameter keys belong to the reports and differ between them even for
    // the same kind of value, for example BEGIN_DATE, DATE_BEGIN and begindate, so they can't be
    // unified here.
    static const QHash<QString, ParamDialogSpec> specs{
        // Dialogs that only ask for days, months or numbers.
        {"EditAccountBalanceSimpleAllDialog", {.params = {dateParam("biz_date_begin", "biz_date_colon", Yesterday)}}},
        {"EditBeforeBizDateDialog", {.params = {dateParam("BIZ_DATE", "biz_date_colon", Yesterday)}}},
        {"EditBeginAndEndDateSeleteDialog",
         {.params = {dateParam("BEGIN_DATE", "time_begin_colon", FirstOfMonth),
                     dateParam("END_DATE", "time_end_colon")}}},
        {"EditBizDateDialog",
         {.params = {{.key = "BIZ_DATE",
                      .caption = "biz_date_colon",
                      .createControl = [] { return new DateField; },
                      .initialValue = [] { return DateUtils::localTime(); }}}}}, // not the business date
        {"EditBwtweenReportDialog",
         {.params = {dateParam("BIZ_DATE_START", "biz_date_colon", Yesterday),
                     withReplacedRules(dateParam("BIZ_DATE_END", ""), {.isBesidePreviousField = true})}}},
        {"EditCuiKaunDialog",
         {.params = {withReportValue(numberFieldParam("ROOM_DAY", "room_charge_days" /* "Nights charged" */),
                                     formatWithTwoDecimals)}}},
        {"EditDateCustSeleteDialog",
         {.params = {dateParam("BEGIN_DATE", "time_begin_colon", FirstOfMonth), dateParam("END_DATE", "time_end_colon"),
                     numberFieldParam("COUNT", "check_in_times" /* "Stays" */)}}},
        {"EditeRoomRateWnd", {.params = {dateParam("BIZ_DATE", "biz_date_colon", Yesterday)}}},
        {"EditExpArrDialog", {.params = {dateParam("arrdate", "choose_date_colon")}}},
        {"EditExpBetweenDialog",
         {.params = {dateParam("begindate", "begin_date", Yesterday), dateParam("enddate", "end_date")}}},
        {"EditMonthDialog",
         {.params = {monthOrYearParam("MONTH", "choose_month_colon", "YYYY-MM")}, .title = "choose_month"}},
        {"EditReceiptDialog",
         {.params = {withFallback(textFieldParam("BILL_NO_S", "invoice_no_star_colon"), lowestBillNumber),
                     withFallback(textFieldParam("BILL_NO_E", "invoice_no_end_colon"), highestBillNumber)}}},
        {"EditRepPaySumDialog", {.params = {dateParam("BIZ_DATE", "report_date_colon")}}},
        {"EditRoomAccounttReportDialog", {.params = {dateParam("BIZ_DATE", "biz_date_colon", Yesterday)}}},
        {"EditRoomDayUseDialog",
         {.params = {dateParam("BEGIN_DATE", "begin_date", Yesterday), dateParam("END_DATE", "end_date")}}},
        {"EditRsvNoForm", {.params = {textFieldParam("RSV_NO", "res_mark_colon" /* "Reservation no." */)}}},
        {"EditYearDialog", {.params = {monthOrYearParam("YEAR", "choose_year_colon", "YYYY")}, .title = "choose_year"}},

        // Dialogs that ask for a shift or a user.
        {"EditBetweenShuDialog",
         {.params = {dateParam("BIZ_DATE_START", "begin_date", Yesterday), dateParam("BIZ_DATE_END", "end_date"),
                     userParam("USER_CODE", "user", "USER_NAME", CodesOfCurrentHotel),
                     shiftParam("CASHIER", "all_classes_colon", ZeroValue),
                     constantParam("STATION_ID", currentWorkstationId), constantParam("cashierUser", currentUserName)},
          .title = conditionsTitle}},
        {"EditeCahierSumWnd",
         {.params = {dateParam("BIZ_DATE", "biz_date_colon", Yesterday),
                     userParam("USER_CODE", "cashier_colon", "USER_NAME", CodesOfAllHotels),
                     shiftParam("CASHIER", "all_classes", ZeroValue),
                     transactionCodeParam("TA_CODE", "inAccount_collect_colon" /* "Posting summary" */)},
          .title = "cashier_inAccount_collect"}},
        {"EditGuestTypeForm",
         {.params = {dateParam("BIZ_DATE", "biz_date_colon"),
                     sendAllChoiceAsEmptyText(
                         translatedChoicesParam("GUESTTYPE", "guest_type_colon", "guest_type_ary")),
                     constantParam("selUserName", currentUserName)}}},
        {"EditPaySumtReportDialog",
         {.params = {dateParam("BIZ_DATE", "biz_date_colon", Yesterday),
                     userParam("USER_CODE", "user", "USER_NAME", CodesOfCurrentHotel),
                     shiftParam("CASHIER", "all_classes", EmptyValue)}}},
        {"EditPaySumtReportDialog2",
         {.params = {dateParam("DATE_BEGIN", "begin_date", Yesterday), dateParam("DATE_END", "end_date"),
                     userParam("USER_CODE", "user", "USER_NAME", CodesOfAllHotels)}}},
        {"EditShuReportDialog",
         {.params = {dateParam("BIZ_DATE", "biz_date_colon", Yesterday),
                     userParam("USER_CODE", "user", "selUserName", CodesOfAllHotels),
                     shiftParam("CASHIER", "all_classes", ZeroValue), constantParam("STATION_ID", currentWorkstationId),
                     constantParam("cashierUser", currentUserName)},
          .title = conditionsTitle}},
        {"EditUserBizDateForm",
         {.params = {dateParam("BIZ_DATE", "biz_date_colon"),
                     userParam("USER_CODE", "user", noNameKey, CodesOfAllHotels, CurrentUser),
                     shiftParam("CASHIER", "all_classes", EmptyValue, CurrentShift),
                     constantParam("selUserName", currentUserName)}}},
        {"EditUserBizDateRangeForm",
         {.params = {dateParam("START_BIZ_DATE", "biz_date_colon", Yesterday),
                     withReplacedRules(dateParam("END_BIZ_DATE", ""), {.isBesidePreviousField = true}),
                     userParam("USER_CODE", "user", noNameKey, CodesOfAllHotels, CurrentUser),
                     shiftParam("CASHIER", "all_classes", ZeroValue)}}},

        // Dialogs for reports about postings.
        {"EditArticleBetwwenDateDialog",
         {.params = {dateTimeParam("BIZ_DATE_START", "begin_date", Yesterday),
                     dateTimeParam("BIZ_DATE_END", "end_date", Today, EndOfDay),
                     userParam("USER_CODE", "user", noNameKey, CodesOfCurrentHotel),
                     shiftParam("CASHIER", "all_classes_colon", EmptyValue),
                     transactionCodeParam("TA_CODE", "charge_code_colon")}}},
        {"EditArticleDialog",
         {.params = {dateTimeParam("BIZ_DATE_START", "begin_date", Yesterday),
                     dateTimeParam("BIZ_DATE_END", "end_date", Today, EndOfDay),
                     userParam("USER_CODE", "user", noNameKey, CodesOfCurrentHotel),
                     shiftParam("CASHIER", "all_classes_colon", EmptyValue)}}},
        {"EditArticleDialog2",
         // The period begins and ends by the server's clock, not with a business date.
         {.params = {{.key = "BIZ_DATE_START",
                      .caption = "begin_date",
                      .createControl = makeDateTimeFieldRequiringYear,
                      .initialValue =
                          [] { return DateUtils::cutDateTime(DateUtils::addDays(DateUtils::serverTime(), -1)); },
                      .toReportValue = formatDateTime},
                     {.key = "BIZ_DATE_END",
                      .caption = "end_date",
                      .createControl = makeDateTimeFieldRequiringYear,
                      .initialValue = DateUtils::serverTime,
                      .toReportValue = formatDateTime,
                      .rules = requiredDateRangeRules("BIZ_DATE_START")},
                     userParam("USER_CODE", "user", "USER_NAME", CodesOfCurrentHotel, CurrentUser),
                     shiftParam("CASHIER", "all_classes_colon", EmptyValue)}}},
        {"EditFrontDeatailDialog",
         {.params = {dateParam("BIZ_DATE", "date_colon", Yesterday),
                     userParam("USER_CODE", "user", "USER_NAME", CodesOfAllHotels),
                     shiftParam("CASHIER", "all_classes", EmptyValue),
                     transactionCodeParam("TA_CODE", "charge_code_colon")},
          .title = conditionsTitle}},
        {"EditFrontDeatailDialog1",
         {.params = {dateParam("DATE_START", "begin_date", weekBeforeBusinessDate),
                     dateParam("DATE_END", "end_date", Yesterday),
                     transactionCodeParam("TA_CODE", "charge_code_colon", WithHiddenCodes)},
          .title = conditionsTitle}},
        {"EditFrontDeatailQuJianDialog",
         {.params = {dateParam("BIZ_DATE", "begin_date", Yesterday), dateParam("BIZ_END_DATE", "end_date", Yesterday),
                     userParam("USER_CODE", "user", noNameKey, CodesOfAllHotels),
                     shiftParam("CASHIER", "all_classes", EmptyValue),
                     transactionCodeParam("TA_CODE", "charge_code_colon")},
          .title = conditionsTitle}},

        // Dialogs in which the user selects a hotel.
        {"EditAreaRepjourDialog",
         {.params = {hotelChoiceParam("hotelId", "hotel_colon", IdOfActiveHotel), dateParam("BEGIN_DATE", "begin_date"),
                     dateParam("END_DATE", "end_date")}}},
        {"EditBetweenDateAndHotelAndUserDialog",
         {.params = {dateParam("BEGIN_DATE", "begin_date", NoDay),
                     withReplacedRules(dateParam("END_DATE", "end_date", NoDay), dateRangeRules("BEGIN_DATE")),
                     hotelChoiceParam("USE_HOTEL", "hotel_colon", CodeOfActiveHotel, "HOTEL_DESCRIPT"),
                     codeParam("USER_CODE", "user", "selUser")}}},
        {"EditDateAndHotel",
         {.params = {withReplacedRules(hotelChoiceParam("HOTEL_ID", "hotel_colon", IdOfGroupHotel),
                                       {.check = required("report_choose_hotel")}),
                     dateParam("BEGIN_DATE", "time_begin_colon"),
                     withReplacedRules(dateParam("END_DATE", "time_end_colon"), endDateRulesWithoutCheck)}}},
        {"EditDateAndHotelBeginDate",
         {.params = {withReplacedRules(hotelChoiceParam("HOTEL_ID", "hotel_colon", IdOfGroupHotel),
                                       {.check = required("report_choose_hotel")}),
                     createDateParamFromBusinessDate("BEGIN_DATE", "time_begin_colon"),
                     withReplacedRules(dateParam("END_DATE", "time_end_colon"), endDateRulesWithoutCheck)}}},

        // Dialogs for reports about member cards.
        {"EditCardNoRangeAndIssHotel",
         {.params = {dateParam("BEGIN_DATE", "begin_date", NoDay),
                     withReplacedRules(dateParam("END_DATE", "end_date", NoDay), dateRangeRules("BEGIN_DATE")),
                     hotelChoiceParam("ISS_HOTEL", "hotel_colon", CodeOfActiveHotel, "HOTEL_DESCRIPT"),
                     codeParam("CARD_TYPE", cardTypeCaption, "card_type_f", "CARD_TYPE_DESCRIPT")},
          .title = "input_condition"}},
        {"EditCardParams_csm_det",
         {.params = createMemberCardUsageParams(), .completeValues = sendAllMemberCardTypesIfEmpty}},
        {"EditCardParams_csm_sum",
         {.params = createMemberCardUsageParams(), .completeValues = sendAllMemberCardTypesIfEmpty}},
        // If no card type is selected, these two reports get an empty text instead of all types.
        {"EditCardParams_csm_det_blk", {.params = createMemberCardUsageParams()}},
        {"EditCardParams_csm_sum_blk", {.params = createMemberCardUsageParams()}},
        {"EditCardPointExchangeDialog",
         {.params = createPeriodParams({{.key = "CHANNEL",
                                         .caption = "exchange_channel_colon",
                                         .createControl = [] { return new CodeBaseInput("exchangeChannel"); }}}),
          .title = "vip_integral_exchange" /* "Points redemption" */,
          .completeValues = convertMonthToPeriod}},

        // Dialogs for reports about companies, sales people and receivables.
        {"EditArAccountDialog",
         {.params =
              {withReplacedRules(dateParam("BIZ_DATE_START", "begin_date", Yesterday),
                                 {.check = required("card_select_dateBegin")}),
               withReplacedRules(dateParam("BIZ_DATE_END", "end_date"), {.check = required("card_select_dateEnd")}),
               {.key = "AR_ACCNT",
                .caption = "accnt_gridColumn",
                .createControl =
                    [] { return new SuggestDataInput(SuggestCodeDescript, createServerListSource("list_ar_f")); },
                .rules = {.check = required("zup_pleaselect_aruse"), .unknownCodeError = "zup_pleaselect_aruse"}}}}},
        {"EditCmsListInputDialog",
         {.params = {omitIfEmpty(companyProfileParam("ACCNT", "accnt_gridColumn")),
                     sendNonEmptyDateWithoutTime(dateParam("DATE_BEGIN", "time_begin_colon", Yesterday)),
                     sendNonEmptyDateWithoutTime(dateParam("DATE_END", "time_end_colon")),
                     omitIfEmpty(
                         sendAllChoiceAsEmptyText(translatedChoicesParam("STA", "record_sta_colon", "sta_ary"))),
                     omitIfEmpty(translatedChoicesParam("IS_AUTO", "self_motion_or_handwork" /* "Auto/manual" */,
                                                        "handel_type_ary")),
                     omitIfEmpty(textFieldParam("PAY_USER", "pay_user_colon" /* "Paid by" */)),
                     omitIfEmpty(textFieldParam("PAY_NO", "pay_no_colon"))}}},
        {"EditCmsListInputDialog3",
         {.params = {omitIfEmpty(companyProfileParam("BELONG_ID", "rake_back_company_colon" /* "Payee" */)),
                     sendNonEmptyDateWithoutTime(dateParam("PAY_DATE_BEGIN", "pay_time_colon", FirstOfMonth)),
                     withReplacedRules(sendNonEmptyDateWithoutTime(dateParam("PAY_DATE_END", "")),
                                       {.isBesidePreviousField = true}),
                     omitIfEmpty(textFieldParam("PAY_USER", "pay_people_colon")),
                     omitIfEmpty(textFieldParam("PAY_NO", "ta_code_colon" /* "Voucher no." */))}}},
        {"EditCompanyInputDialog",
         {.params = createCompanyReportParams(
              {dateParam("M_START_DATE", "time_begin_colon", FirstOfMonth), dateParam("M_END_DATE", "time_end_colon")}),
          .completeValues = addCompanyKindNameToParams}},
        {"EditCompanyInputAreaDialog",
         {.params = createCompanyReportParams(
              {dateParam("M_START_DATE", "time_begin_colon", FirstOfMonth), dateParam("M_END_DATE", "time_end_colon"),
               dateParam("C_START_DATE", "qod_createdate" /* "Created on" */, NoDay),
               withReplacedRules(dateParam("C_END_DATE", "", NoDay), {.isBesidePreviousField = true})}),
          .completeValues = addCompanyKindNameToParams}},
        {"EditCompanyInputDialogGroup",
         {.params = createCompanyReportParams({dateParam("M_START_DATE", "time_begin_colon"),
                                               dateParam("M_END_DATE", "time_end_colon", weekAfterBusinessDate)},
                                              WithGroups),
          .completeValues = addCompanyKindNameToParams}},
        {"EditPaySumReportDialog1",
         {.params = createPeriodParams(), .title = "set_report_condition", .completeValues = convertMonthToPeriod}},
        {"EditPaySumReportDialog2",
         {.params = createPeriodParams(
              {codeParam("SALEMAN", "salesman_colon", "list_salesman_f", noNameKey, CodesOfAllHotels)}),
          .title = conditionsTitle,
          .completeValues = convertMonthToPeriod}},
        {"EditSalesmanInputDialog",
         {.params = {codeParam("SALES_MAN_CODE", "salesman_colon", "list_salesman_f", noNameKey, CodesOfAllHotels),
                     dateParam("DATE_BEGIN", "time_begin_colon", FirstOfMonth),
                     dateParam("DATE_END", "time_end_colon")}}},

        // Dialogs for reports with the figures of a day.
        {"EditJieDaiReportDialog",
         {.params = {dateParam("BIZ_DATE", "biz_date_colon", Yesterday),
                     choiceBoxParam("DMY", "report_sign", dayOrMonth)},
          .completeValues = fetchDebitAndCreditFigures}},
        {"EditTrailBanlancetReportDialog",
         {.params = {dateParam("BIZ_DATE", "biz_date_colon", Yesterday),
                     choiceBoxParam("DMY", "report_sign_colon", periodLengths)},
          .completeValues =
              [](const FieldTable &, QVariantMap values, const Callback<QVariantMap> &ready) {
                  // Adds the translated name of the selected length: with "M", STYLE_NAME becomes
                  // the text of "month_report". The text is looked up on confirmation, so it is in
                  // the language in use at that moment.
                  for (const auto &[letter, name] : periodLengths)
                      if (values["DMY"] == letter)
                          values["STYLE_NAME"] = Language::text(name);
                  ready(values);
              }}},
        {"EditRoomBizDialog", createPeriodDialogSpec("rmty_build_floor", ByRoomType)},
        {"EditRoomBizFloorDialog", createPeriodDialogSpec("rmty_build_floor", ByFloor)},
        {"EditRoomBizBuildingDialog", createPeriodDialogSpec("rmty_build_floor", ByBuilding)},
        {"EditRepRevenueType2Dialog", createPeriodDialogSpec("rep_types_ary", FirstChoice)},
        {"EditRepRevenueTypeDialog",
         {.params = {withReplacedRules(dateParam("bizDate", "biz_date_colon", Yesterday),
                                       {.check = required("card_select_dateBegin")}),
                     translatedChoicesParam("repType", "analyze_type_colon", "rep_types_ary", FirstChoice)},
          .completeValues = addComparisonDates}},

        // Dialogs for reports about rooms.
        {"EditCurrentRoomStaDialog",
         {.params = {createRoomFilterParam("VARO_RMTYPE", "room_type_colon", "list_rmtype_f"),
                     createRoomFilterParam("VARO_FLAG", "combination_room_sta_colon", combinedRoomStateList),
                     createRoomFilterParam("VARO_FLOOR", "floor_colon", "room_floor"),
                     createRoomFilterParam("VARO_BUILDING", "building", "building")}}},
        {"EditRoomOutOfOrderServiceDialog",
         {.params =
              {choiceBoxParam("_source", "data_source", {{"current", "now"}, {"history", "section" /* "Range" */}}),
               choiceBoxParam("type", "report_sign_colon", unusableRoomStateChoices),
               createUnusableRoomDateParam("begin", "begin_date"), createUnusableRoomDateParam("end", "end_date"),
               createUnusableRoomDateParam("inbegin", "include_begin_date_colon"),
               createUnusableRoomDateParam("inend", "include_end_date_colon"),
               withFallback(codeParam("reason", "for_reason_colon", "room_maint_reason", noNameKey, CodesOfAllHotels),
                            noReason)},
          .completeValues = useBusinessDateForCurrentState}},
        {"EditRoomStatusDialog", {.params = {codeParam("floor", "floor_colon", "floor")}}},
        {"EditSuspendReportDialog",
         {.params = {withReportValue(dateParam("ARR", "arr_date", Yesterday), formatDateTime),
                     withReportValue(dateParam("DEP", "dep_date"), formatDateTime),
                     translatedChoicesParam("SUS_TYPE", "account_s_type_colon", accountStates, suspendedAccounts,
                                            "SUS_TYPE_STR")},
          .title = conditionsTitle}},
    };
    // The reference stays valid until the program ends, because the table is a static variable.
    return specs;
}

// Dialogs that depend on the report's definition, or whose fields depend on each other.
struct ParamDialogSpecFactory
{
    // The name without a path, as lookup() compares it after shortening.
    const char *dialogName;
    // A plain function pointer, so that the array below can be constexpr; a lambda with captures
    // wouldn't fit.
    ParamDialogSpec (*createSpec)(const ReportParamDescriptors &descriptors);
};
// lookup() searches this array before the table, so a name that was in both would get the spec
// from here. The spec is built anew at each lookup, from the descriptors of the report in
// question.
constexpr ParamDialogSpecFactory dialogSpecFactories[] = {{"EditParamDialog", dialogSpecFromDefinition},
                                                          {"EditRemoteDialog", externalReportDialogSpec},
                                                          {"EditAccountCashier", closedShiftDialogSpec},
                                                          {"EditCardProductionRep", memberCardRevenueDialogSpec}};

} // namespace

// Returns no value for an unknown name, which the caller has to handle. A spec from the table is
// returned as a copy, so changes to it don't affect later lookups.
std::optional<ParamDialogSpec> ReportDialogRegistry::lookup(const QString &name,
                                                            const ReportParamDescriptors &descriptors)
{
    // "reports.EditYearDialog" becomes "EditYearDialog". Without a dot, lastIndexOf() returns -1,
    // so mid(0) keeps the whole name.
    const auto shortName = name.mid(name.lastIndexOf(u'.') + 1); // without the path
    // The comparison is case-sensitive and includes the unusual spellings, as does the search in
    // the table.
    for (const auto &[dialogName, createSpec] : dialogSpecFactories)
        if (shortName == QLatin1String(dialogName))
            return createSpec(descriptors);
    // This check is needed because operator[] of a constant QHash returns a default value for a
    // missing key: an unknown name would open a dialog without fields.
    if (!paramDialogSpecs().contains(shortName))
        return std::nullopt;
    return paramDialogSpecs()[shortName];
}

// Returns the names in the short form, without a path. Those from the table come in the arbitrary
// order of a QHash, so sort the list where the order matters.
QStringList ReportDialogRegistry::names()
{
    // keys() returns a separate list, so appending the names of the factories leaves the table
    // unchanged.
    auto names = paramDialogSpecs().keys();
    for (const auto &factory : dialogSpecFactories)
        names << QString::fromLatin1(factory.dialogName);
    return names;
}
