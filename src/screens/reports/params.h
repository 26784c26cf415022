#pragma once

#include "screens/reports/param_dialog.h"
#include "ui/codes/suggest_data_input.h"

// The kinds of values that the dialogs of reports are made of.
namespace Params {

// A day counted from the business date, or the first of its month.
enum { FirstOfMonth = 1000, NoDay };
Param day(const char *key, const char *caption, int from = 0);
// With its time; from midnight on, or to the end of the day.
Param moment(const char *key, const char *caption, int from, bool isEnd = false);
Param masked(const char *key, const char *caption, const char *mask);
Param text(const char *key, const char *caption);
Param number(const char *key, const char *caption, int begin = 1);
Param fixed(const char *key, std::function<QVariant()> value);

// Codes of a list that the server keeps. Some lists are asked without naming the hotel.
enum ListOf { OfHotel, OfAll };
SuggestSource listOf(const QString &list, ListOf of, const QString &condition = {});
Param code(const char *key, const char *caption, const char *list, const char *nameKey = nullptr, ListOf of = OfHotel,
           const char *condition = "");
// A company, travel agent or booking centre by its number.
Param profile(const char *key, const char *caption);
// Rows of `code` with `label` or `descript` that a text holds; one of them is chosen at first.
Param choice(const char *key, const char *caption, const char *listText, int begin = -1, const char *nameKey = nullptr);
// One of a few that always is chosen.
Param oneOf(const char *key, const char *caption, const QList<std::pair<QString, QString>> &choices);

Param user(const char *key, const char *caption, const char *nameKey, ListOf of, bool isSelf = false);
// All shifts are "0", or an empty text where the report wants that.
enum AllShifts { AsZero, AsNothing };
Param shift(const char *key, const char *caption, const char *allText, AllShifts all, bool isOwn = false);
Param transaction(const char *key, const char *caption, bool shownOnly = true);
// A login of one hotel reports on that only. Hotels go by code or by id, as their list has them.
Param hotel(const char *key, const char *caption, const char *list, const char *nameKey = nullptr);

Param with(Param param, const FieldRules &rules);
Param onlyFilled(Param param);
// The same for a day, which travels without a time.
Param wholeDay(Param param);
// "ALL" travels as an empty text.
Param orAll(Param param);
// An empty one travels as this.
Param orElse(Param param, const QVariant &value);
// A range that may not end before it begins, nor later than so many days after.
FieldRules rangeFrom(const char *begin, int days = 0, const char *tooLong = "");
// The same with the longest range that the hotel allows.
FieldRules limitedFrom(const char *begin);

// "2024-03-05 08:30:00"
QVariant momentText(const QVariant &moment);
// From the first to the last day.
std::pair<QDateTime, QDateTime> monthOf(const QDateTime &day);

} // namespace Params
