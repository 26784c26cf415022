#pragma once

#include "screens/reports/param_dialog.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/fields/choice_box.h"

namespace Params {

// In these functions, `key` is the name of the report's parameter, and `nameKey` that of another parameter, which gets
// the description of the selected code.
inline constexpr const char *noNameKey = nullptr;
inline constexpr auto cardTypeCaption = "vip_plan_colon";

// `initialDay` determines the date that the field contains at first: a number of days after the business date (-7 is a
// week before it), the first day of its month, or nothing.
enum { Yesterday = -1, Today = 0, FirstOfMonth = 1000, NoDay };
ParamField dateParam(const char *key, const char *caption, int initialDay = Today);
enum InitialTime { StartOfDay, EndOfDay };
ParamField dateTimeParam(const char *key, const char *caption, int initialDay, InitialTime initialTime = StartOfDay);
// `mask` is "YYYY-MM" or "YYYY".
ParamField monthOrYearParam(const char *key, const char *caption, const char *mask);
ParamField textFieldParam(const char *key, const char *caption);
ParamField numberFieldParam(const char *key, const char *caption);
ParamField constantParam(const char *key, std::function<QVariant()> value);

// Offers the codes from a list of the server. With CodesOfAllHotels, queries the list without the id of the hotel,
// which some lists require.
enum CodeListScope { CodesOfCurrentHotel, CodesOfAllHotels };
SuggestSource codeListSource(const QString &list, CodeListScope scope, const QString &condition = {});
ParamField codeParam(const char *key, const char *caption, const char *list, const char *nameKey = noNameKey,
                     CodeListScope scope = CodesOfCurrentHotel, const char *condition = "");
// The user selects a company, travel agent or booking centre. Sends the number of its profile.
ParamField companyProfileParam(const char *key, const char *caption);
// The user selects one of several translated texts. `listText` is the key of a JSON list in the language files. Each of
// its items has a `code`, and a text that is called `label` or `descript`. `initialIndex` is the index of the
// preselected item.
constexpr int NoInitialChoice = -1, FirstChoice = 0;
ParamField translatedChoicesParam(const char *key, const char *caption, const char *listText,
                                  int initialIndex = NoInitialChoice, const char *nameKey = noNameKey);
// A fixed set of choices, one of which is always selected.
ParamField choiceBoxParam(const char *key, const char *caption, const ChoiceBox::Choices &choices);

enum InitialUser { NoUser, CurrentUser };
ParamField userParam(const char *key, const char *caption, const char *nameKey, CodeListScope scope,
                     InitialUser initialUser = NoUser);
// The user selects a shift, or all shifts: `allText` is the text of this choice. The report then expects "0" or an
// empty text.
enum AllShiftsValue { ZeroValue, EmptyValue };
enum InitialShift { NoShift, CurrentShift };
ParamField shiftParam(const char *key, const char *allText, AllShiftsValue allShifts,
                      InitialShift initialShift = NoShift);
enum HiddenCodes { WithoutHiddenCodes, WithHiddenCodes };
ParamField transactionCodeParam(const char *key, const char *caption, HiddenCodes hiddenCodes = WithoutHiddenCodes);
// Lets users with access to several hotels select one. The report gets the id or the code of the hotel. With
// IdOfGroupHotel, the hotels are fetched for the whole hotel group instead of the current hotel.
enum HotelChoice { IdOfActiveHotel, CodeOfActiveHotel, IdOfGroupHotel };
ParamField hotelChoiceParam(const char *key, const char *caption, HotelChoice choice, const char *nameKey = noNameKey);
inline constexpr auto allHotelsCode = "-1"; // for reports about several hotels

ParamField withReplacedRules(ParamField param, const FieldRules &rules);
// Sends the result of `toReportValue` instead of the field's value.
ParamField withReportValue(ParamField param, const std::function<QVariant(const QVariant &value)> &toReportValue);
ParamField omitIfEmpty(ParamField param);
ParamField sendNonEmptyDateWithoutTime(ParamField param);
// If the user selects "ALL", sends an empty text.
ParamField sendAllChoiceAsEmptyText(ParamField param);
// If the field is empty, sends `fallback`.
ParamField withFallback(ParamField param, const QVariant &fallback);
// Returns the rules for the field in which the user enters the end of a period. The end must not be before the
// beginning, which is in the field `beginKey`. The two days may be at most `maxDaysBetween` apart.
constexpr int AnyNumberOfDays = 0;
FieldRules dateRangeRules(const char *beginKey, int maxDaysBetween = AnyNumberOfDays, const char *tooLongError = "");
// Returns rules for the same field that require both days, but accept an end before the beginning. The hotel's options
// contain the longest period.
FieldRules requiredDateRangeRules(const char *beginKey);

// Returns a text such as "2024-03-05 08:30:00".
QVariant formatDateTime(const QVariant &moment);
std::pair<QDateTime, QDateTime> firstAndLastDayOfMonth(const QDateTime &day);

} // namespace Params
