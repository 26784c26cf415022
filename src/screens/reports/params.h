#pragma once

#include "screens/reports/param_dialog.h"
#include "ui/codes/suggest_data_input.h"

// The kinds of values that the dialogs of reports are made of.
namespace Params {

// A day counted from the business date, or the first of its month.
enum { FirstOfMonth = 1000, NoDay };
ParamField dateParam(const char *key, const char *caption, int from = 0);
// With its time; from midnight on, or to the end of the day.
ParamField dateTimeParam(const char *key, const char *caption, int from, bool isEnd = false);
ParamField maskedParam(const char *key, const char *caption, const char *mask);
ParamField textParam(const char *key, const char *caption);
ParamField numberParam(const char *key, const char *caption, int begin = 1);
ParamField constantParam(const char *key, std::function<QVariant()> value);

// Codes of a list that the server keeps. Some lists are asked without naming the hotel.
enum ListScope { CurrentHotel, AllHotels };
SuggestSource codeListSource(const QString &list, ListScope of, const QString &condition = {});
ParamField codeParam(const char *key, const char *caption, const char *list, const char *nameKey = nullptr,
                     ListScope of = CurrentHotel, const char *condition = "");
// A company, travel agent or booking centre by its number.
ParamField profileParam(const char *key, const char *caption);
// Rows of `code` with `label` or `descript` that a text holds; one of them is chosen at first.
ParamField choiceParam(const char *key, const char *caption, const char *listText, int begin = -1,
                       const char *nameKey = nullptr);
// One of a few that always is chosen.
ParamField optionParam(const char *key, const char *caption, const QList<std::pair<QString, QString>> &choices);

ParamField userParam(const char *key, const char *caption, const char *nameKey, ListScope of, bool isSelf = false);
// All shifts are "0", or an empty text where the report wants that.
enum AllShiftsValue { ZeroValue, EmptyValue };
ParamField shiftParam(const char *key, const char *caption, const char *allText, AllShiftsValue all,
                      bool isOwn = false);
ParamField transactionParam(const char *key, const char *caption, bool shownOnly = true);
// A login of one hotel reports on that only. Hotels go by code or by id, as their list has them.
ParamField hotelParam(const char *key, const char *caption, const char *list, const char *nameKey = nullptr);

ParamField withRules(ParamField param, const FieldRules &rules);
ParamField omitIfEmpty(ParamField param);
// The same for a day, which travels without a time.
ParamField dateWithoutTime(ParamField param);
// "ALL" travels as an empty text.
ParamField allAsEmpty(ParamField param);
// An empty one travels as this.
ParamField withFallback(ParamField param, const QVariant &value);
// A range that may not end before it begins, nor later than so many days after.
FieldRules dateRangeRules(const char *begin, int days = 0, const char *tooLong = "");
// The same with the longest range that the hotel allows.
FieldRules limitedRangeRules(const char *begin);

// "2024-03-05 08:30:00"
QVariant dateTimeText(const QVariant &moment);
// From the first to the last day.
std::pair<QDateTime, QDateTime> monthRange(const QDateTime &day);

} // namespace Params
