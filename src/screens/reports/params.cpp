#include "screens/reports/params.h"

#include "base/date_parts.h"
#include "base/date_utils.h"
#include "base/rows.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "local/codes/transaction_codes.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_inputs.h"
#include "ui/dates/date_time_input.h"
#include "ui/fields/inputs.h"

namespace Params {

// `initialDay` is FirstOfMonth or a number of days, such as Yesterday (-1).
static QDateTime dateRelativeToBusinessDate(int initialDay)
{
    const auto businessDate = DateUtils::bizDate.value();
    if (initialDay == FirstOfMonth)
        return DateUtils::getFisrtDayOfMonth(businessDate);
    return DateUtils::addDays(businessDate, initialDay);
}

ParamField dateParam(const char *key, const char *caption, int initialDay)
{
    ParamField param{.key = key, .caption = caption, .createControl = [] { return new DateField; }};
    if (initialDay != NoDay)
        param.initialValue = [initialDay] { return dateRelativeToBusinessDate(initialDay); };
    return param;
}

ParamField dateTimeParam(const char *key, const char *caption, int initialDay, InitialTime initialTime)
{
    ParamField param{.key = key, .caption = caption, .createControl = makeDateTimeFieldRequiringYear};
    if (initialDay != NoDay)
        param.initialValue = [=] {
            const QTime time = initialTime == EndOfDay ? QTime(23, 59) : QTime(0, 0);
            return dateTimeAt(dateRelativeToBusinessDate(initialDay).date(), time);
        };
    return param;
}

ParamField monthOrYearParam(const char *key, const char *caption, const char *mask)
{
    return {.key = key,
            .caption = caption,
            .createControl = [=] { return new DateTimeInput(mask); },
            .initialValue = [=] { return DateUtils::format(DateUtils::bizDate.value(), mask); },
            .rules = {.check = [=](const QVariant &input) {
                const bool isComplete = !input.toString().contains(u'_'); // "_" stands for a missing digit
                const auto month = input.toString().section(u'-', 1);     // empty if the user enters only a year
                const bool isMonthValid = month.isEmpty() || (month.toInt() > 0 && month.toInt() <= 12);
                return QString(isComplete && isMonthValid ? "" : "qod_input_invalid");
            }}};
}

ParamField textFieldParam(const char *key, const char *caption)
{
    return {.key = key, .caption = caption, .createControl = [] { return new QLineEdit; }};
}

ParamField numberFieldParam(const char *key, const char *caption)
{
    return {.key = key,
            .caption = caption,
            .createControl = [] { return new CusNumericStepper; },
            .initialValue = [] { return 1; }};
}

ParamField constantParam(const char *key, std::function<QVariant()> value)
{
    return {.key = key, .initialValue = std::move(value)};
}

SuggestSource codeListSource(const QString &list, CodeListScope scope, const QString &condition)
{
    if (scope == CodesOfCurrentHotel)
        return createServerListSource(list, condition);
    // These lists are always queried without the hotel's ids and without a condition, so `condition` isn't used here.
    return [list](const SuggestedRecordsCallback &answer) {
        const HotelIds noIds{Num(), Num()};
        const QString noCondition;
        FCommonFacadeService::listBySyslistMeta.forHotel(noIds)(list, noCondition, answer);
    };
}

ParamField codeParam(const char *key, const char *caption, const char *list, const char *nameKey, CodeListScope scope,
                     const char *condition)
{
    return {.key = key,
            .caption = caption,
            .createControl =
                [=] {
                    return new SuggestDataInput(SuggestCodeDescript.copyAcceptingUnlistedCodes(),
                                                codeListSource(list, scope, condition));
                },
            .descriptionParamKey = nameKey};
}

ParamField companyProfileParam(const char *key, const char *caption)
{
    static constexpr CodeListDefinition profiles{
        .key = "id",
        .descript = "name|descriptEn",
        .searchedFields = {"name", "descriptEn"},
        .columns = {{{"id", "record_no" /* "Profile no." */, 80}, {"name|descriptEn", "name", 260}}},
        .inputHidesCode = true,
        .acceptsUnlistedCodes = true};
    return {.key = key, .caption = caption, .createControl = [] {
                return new SuggestDataInput(profiles, codeListSource("list_company_f", CodesOfAllHotels));
            }};
}

static QVariantList createChoiceRows(const char *listText)
{
    QVariantList rows;
    for (const auto &row : Language::itemsOfListText(listText)) {
        const auto label = value(row, "label"), description = value(row, "descript"); // each list has one of them
        rows << QVariantMap{{"code", valueToText(value(row, "code"))},
                            {"label", label.isValid() ? label : description}};
    }
    return rows;
}

ParamField translatedChoicesParam(const char *key, const char *caption, const char *listText, int initialIndex,
                                  const char *nameKey)
{
    return {.key = key,
            .caption = caption,
            .createControl =
                [=] { return new SuggestDataInput(SuggestCodeLabel, [=] { return createChoiceRows(listText); }); },
            // Empty if `initialIndex` is NoInitialChoice.
            .initialValue = [=] { return value(createChoiceRows(listText).value(initialIndex), "code"); },
            .descriptionParamKey = nameKey};
}

ParamField choiceBoxParam(const char *key, const char *caption, const ChoiceBox::Choices &choices)
{
    return {.key = key,
            .caption = caption,
            .createControl = [=] { return new ChoiceBox(choices); },
            .initialValue = [=] { return choices.first().first; }};
}

ParamField userParam(const char *key, const char *caption, const char *nameKey, CodeListScope scope,
                     InitialUser initialUser)
{
    ParamField param{.key = key,
                     .caption = caption,
                     .createControl =
                         [=] {
                             return new SuggestDataInput(SuggestUserList.copyAcceptingUnlistedCodes(),
                                                         codeListSource("list_user_f", scope));
                         },
                     .descriptionParamKey = nameKey};
    if (initialUser == CurrentUser) {
        param.initialValue = [] { return UserManager::getUserCode(); };
        param.initialCodeDescription = UserManager::getUserName;
    }
    return param;
}

ParamField shiftParam(const char *key, const char *allText, AllShiftsValue allShifts, InitialShift initialShift)
{
    static constexpr auto allShiftsCode = "0";
    const auto createShiftChoices = [allText] {
        const QVariantMap allShiftsChoice{{"code", allShiftsCode}, {"label", Language::text(allText)}};
        return QVariantList{allShiftsChoice} + StaticVar::cashiers();
    };
    ParamField param{.key = key, .caption = "classes_colon" /* "Shift" */, .createControl = [createShiftChoices] {
                         return new SuggestDataInput(SuggestCodeLabel, createShiftChoices);
                     }};
    if (initialShift == CurrentShift)
        param.initialValue = [] {
            const int currentShift = UserManager::getCashier(); // 0 if unknown
            return currentShift > 0 ? QString::number(currentShift) : QString();
        };
    if (allShifts == EmptyValue) // other reports expect the code 0 for all shifts
        param.toReportValue = [](const QVariant &shift) {
            return shift == QVariant(allShiftsCode) ? QStringLiteral("") : shift;
        };
    return param;
}

ParamField transactionCodeParam(const char *key, const char *caption, HiddenCodes hiddenCodes)
{
    const LocalDBUtil::TransactionCodeFilter filter{.includesHidden = hiddenCodes == WithHiddenCodes};
    return {.key = key, .caption = caption, .createControl = [=] {
                return new SuggestDataInput(SuggestCodeDescript.copyAcceptingUnlistedCodes(), [=] {
                    return LocalDBUtil::getCodeTransactionCharge(filter) + LocalDBUtil::getCodeTransactionPay(filter);
                });
            }};
}

static void fetchHotelChoices(HotelChoice choice, const SuggestedRecordsCallback &answer)
{
    HotelIds ids; // those of the current hotel
    const char *list = "activeHotelIdList";
    if (choice == CodeOfActiveHotel) {
        list = "activeHotelList";
    } else if (choice == IdOfGroupHotel) {
        list = "hotelGroupHelp";
        ids.hotel = 0; // the hotel group as a whole
    }
    const QString noCondition;
    FCommonFacadeService::listBySyslistMeta.forHotel(ids)(list, noCondition, answer);
}

ParamField hotelChoiceParam(const char *key, const char *caption, HotelChoice choice, const char *nameKey)
{
    const auto isSingleHotelLogin = [] { return UserManager::getLoginType() == LoginConstant::LOGIN_TYPE_HOTEL; };
    return {
        .key = key,
        .caption = caption,
        .createControl =
            [=] {
                auto *field = new SuggestDataInput(
                    SuggestCodeDescript.copyAcceptingUnlistedCodes(),
                    [choice](const SuggestedRecordsCallback &answer) { fetchHotelChoices(choice, answer); });
                constexpr auto lockReason = "login"; // the login was for this hotel only
                setLocked(field, lockReason, isSingleHotelLogin());
                return field;
            },
        .initialValue =
            [=] {
                if (!isSingleHotelLogin())
                    return QString();
                return choice == CodeOfActiveHotel ? UserManager::getHotelCode() : UserManager::getHotelId().toString();
            },
        .descriptionParamKey = nameKey,
        .initialCodeDescription =
            [] {
                return LanguageUtil::isChinese() ? UserManager::getHotelDescript() : UserManager::getHotelDescriptEn();
            }};
}

ParamField withReplacedRules(ParamField param, const FieldRules &rules)
{
    param.rules = rules;
    return param;
}

ParamField withReportValue(ParamField param, const std::function<QVariant(const QVariant &value)> &toReportValue)
{
    param.toReportValue = toReportValue;
    return param;
}

ParamField omitIfEmpty(ParamField param)
{
    param.omitsIfEmpty = true;
    return param;
}

ParamField sendNonEmptyDateWithoutTime(ParamField param)
{
    return omitIfEmpty(withReportValue(std::move(param),
                                       [](const QVariant &date) { return DateUtils::cutDateTime(date.toDateTime()); }));
}

ParamField sendAllChoiceAsEmptyText(ParamField param)
{
    param.toReportValue = [](const QVariant &code) {
        return code.toString().compare(u"ALL", Qt::CaseInsensitive) == 0 ? QStringLiteral("") : code;
    };
    return param;
}

ParamField withFallback(ParamField param, const QVariant &fallback)
{
    param.toReportValue = [fallback](const QVariant &entered) {
        return entered.toString().isEmpty() ? fallback : entered;
    };
    return param;
}

FieldRules dateRangeRules(const char *beginKey, int maxDaysBetween, const char *tooLongError)
{
    return {.check =
                [=](const QVariant &end, const FieldTable &form) {
                    const int length = DateUtils::dayDifference(form.value(beginKey).toDateTime(), end.toDateTime());
                    const bool isTooLong = maxDaysBetween != AnyNumberOfDays && length > maxDaysBetween;
                    return QString(isTooLong ? tooLongError : "");
                },
            .rangeStartField = {beginKey}};
}

FieldRules requiredDateRangeRules(const char *beginKey)
{
    return {.check = [=](const QVariant &end, const FieldTable &form) {
        const auto from = form.value(beginKey).toDateTime(), to = end.toDateTime();
        const bool isDayMissing = !from.isValid() || !to.isValid();
        if (isDayMissing)
            return QStringLiteral("card_select_dateBegin");
        const auto maxDays = SysOptionUtil::getStringSysOptionByCatalogAndItem("system", "repDateLimit", "30");
        const bool isTooLong = DateUtils::dayDifference(from, to) > int(maxDays.toDouble());
        return isTooLong ? Language::text("report_range_limit", maxDays) : QString();
    }};
}

QVariant formatDateTime(const QVariant &moment) { return DateUtils::format(moment, DateUtils::dateAndSecondsMask); }

std::pair<QDateTime, QDateTime> firstAndLastDayOfMonth(const QDateTime &day)
{
    const auto first = DateUtils::getFisrtDayOfMonth(day);
    return {first, first.addMonths(1).addDays(-1)};
}

} // namespace Params
