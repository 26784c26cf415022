#include "ui/dates/date_mask.h"

#include "base/date_utils.h"

#include <QRegularExpression>

namespace {
constexpr struct
{
    char16_t formatLetter;
    int size;
    const char *fault;
} partFormats[DateParts::Count] = {
    {u'Y', 4, "formatString- incorrect format， must be four Y"},
    {u'M', 2, "formatString- incorrect format，must be two M"},
    {u'D', 2, "formatString- incorrect format，must be two D"},
    {u'J', 2, "formatString- incorrect format， must be two J"},
    {u'N', 2, "formatString- incorrect format，must be two N"},
    {u'S', 2, "formatString - incorrect format， must be two S"},
};
} // namespace

DateMask::DateMask(const QString &format)
    : formatString(format)
{
    for (int i = 0; i < format.size();) {
        const auto *group = std::find_if(std::begin(partFormats), std::end(partFormats),
                                         [&](const auto &group) { return format[i] == group.formatLetter; });
        if (group == std::end(partFormats)) {
            ++i;
        } else if (QStringView(format).mid(i, group->size) == QString(group->size, group->formatLetter)) {
            numberSegments.append({DateParts::Part(group - partFormats), i, group->size});
            i += group->size;
        } else {
            formatStringSyntaxErrorText = QString::fromUtf8(group->fault);
            return;
        }
    }
    for (int i = 0; i < format.size(); ++i)
        masks.append(segmentAt(i) ? MaskCharacterRule{.accepts = EditMaskInput::isDigit}
                                  : MaskCharacterRule{format[i]});
}

bool DateMask::hasPart(DateParts::Part part) const { return formatString.contains(partFormats[part].formatLetter); }

QString DateMask::formatDate(const QDateTime &date) const { return DateUtils::format(date, formatString); }

QDateTime DateMask::parseDate(const QString &text, const QDateTime &base) const
{
    const auto parts = parseDateParts(text, formatString);
    if (!parts)
        return {};

    QDate day = base.isValid() ? base.date() : QDate::currentDate();
    const bool hasDay = hasPart(DateParts::Year) || hasPart(DateParts::Month) || hasPart(DateParts::Day);
    if (hasDay) {
        const auto orBase = [&](DateParts::Part part, int baseNumber) {
            const int number = parts->orZero(part);
            return number || !base.isValid() ? number : baseNumber;
        };
        const int year = orBase(DateParts::Year, day.year());
        if (!year)
            return {};
        day = QDate(year < 100 ? year + 1900 : year, orBase(DateParts::Month, day.month()),
                    orBase(DateParts::Day, day.day()));
    }

    const auto hour = (*parts)[DateParts::Hour], minute = (*parts)[DateParts::Minute];
    QTime time = base.isValid() ? QTime(base.time().hour(), base.time().minute()) : QTime(0, 0);
    if (hour && minute) {
        // The user may type 24:00, which is the beginning of the next day.
        day = day.addDays((*hour * 60 + *minute) / (24 * 60));
        time = QTime(0, 0).addSecs((*hour * 60 + *minute) * 60 + parts->orZero(DateParts::Second));
    } else if (hour || minute || !hasDay) {
        return {};
    }
    return day.isValid() ? dateTimeAt(day, time) : QDateTime();
}

const DateMask::Segment *DateMask::segmentAt(int position) const
{
    for (const auto &segment : numberSegments)
        if (position >= segment.start && position < segment.start + segment.size)
            return &segment;
    return nullptr;
}

int DateMask::number(const QString &text, DateParts::Part part) const
{
    for (const auto &segment : numberSegments)
        if (segment.part == part)
            return text.mid(segment.start, segment.size).replace(defaultCharacter, u'0').toInt();
    return 0;
}

std::pair<int, int> DateMask::numberLimits(const QString &text, DateParts::Part part) const
{
    switch (part) {
    case DateParts::Year:
        return {1, 9999};
    case DateParts::Month:
        return {1, 12};
    case DateParts::Day: {
        // If the month is blank, up to 31 days are valid. If the year is blank, February may have 29 days.
        const int month = number(text, DateParts::Month), year = number(text, DateParts::Year);
        const QDate first(year ? year : 2000, month, 1);
        return {1, first.isValid() ? first.daysInMonth() : 31};
    }
    case DateParts::Hour:
        return {0, 23};
    default:
        return {0, 59};
    }
}

void DateMask::replaceSegmentNumber(QString &text, const Segment &segment, int number) const
{
    text.replace(segment.start, segment.size, QString::number(number).rightJustified(segment.size, u'0'));
}

void DateMask::limitDayToMonthLength(QString &text) const
{
    const int lastDayOfMonth = numberLimits(text, DateParts::Day).second;
    for (const auto &segment : numberSegments)
        if (segment.part == DateParts::Day && number(text, DateParts::Day) > lastDayOfMonth)
            replaceSegmentNumber(text, segment, lastDayOfMonth);
}

// Replaces the digit at the caret by a blank, because the user has typed an invalid one. If the old digit stayed,
// typing 24 over 10:00 would result in 20:00.
TextWithCaret DateMask::clearDigitAtCaret(TextWithCaret state) const
{
    if (!state.text.isEmpty() && (state.caret < state.text.size() || !state.text.contains(defaultCharacter)))
        state.text[std::min(state.caret, int(state.text.size()) - 1)] = defaultCharacter;
    return {state.text, int(state.text.size())};
}

TextWithCaret DateMask::setNumberFromSingleDigit(TextWithCaret state, const Segment &segment, int digit) const
{
    replaceSegmentNumber(state.text, segment, digit);
    state.caret = nearestEditablePosition(segment.start + segment.size);
    // If the day doesn't exist in the new month, it is reduced. Otherwise, the user couldn't type 11 over 05-31,
    // because November 31 is invalid.
    if (segment.part == DateParts::Month)
        limitDayToMonthLength(state.text);
    return state;
}

TextWithCaret DateMask::typeDigit(TextWithCaret state, int digit) const
{
    const auto *segment = segmentAt(state.caret);
    if (!segment)
        return state;
    const auto writeDigit = [&] {
        state.text[state.caret] = QChar(u'0' + digit);
        state.caret = nearestEditablePosition(state.caret + 1);
    };
    const auto [least, most] = numberLimits(state.text, segment->part);
    const bool isFirstDigit = state.caret == segment->start;
    const QChar otherCharacter = state.text[isFirstDigit ? state.caret + 1 : state.caret - 1];
    const int otherDigit = EditMaskInput::isDigit(otherCharacter) ? otherCharacter.digitValue() : 0;
    const int value = isFirstDigit ? digit * 10 + otherDigit : otherDigit * 10 + digit;
    if (segment->part == DateParts::Year || (isFirstDigit && value <= most)) {
        writeDigit();
        return state;
    }
    // The old second digit would make the number too large: typing 2 over 19:00 results in 2_:00.
    if (isFirstDigit && digit == most / 10) {
        state.text[state.caret + 1] = defaultCharacter;
        writeDigit();
        return state;
    }
    if (isFirstDigit) // no number begins with this digit, so it is complete: the month 4 becomes 04
        return setNumberFromSingleDigit(state, *segment, digit);
    if (value < least || value > most)
        return clearDigitAtCaret(state);
    writeDigit();
    if (segment->part == DateParts::Month)
        limitDayToMonthLength(state.text);
    return state;
}

TextWithCaret DateMask::applyTypedText(const TextWithCaret &before, const QString &typed, bool isDone) const
{
    const bool hasDay = hasPart(DateParts::Year) || hasPart(DateParts::Month) || hasPart(DateParts::Day);
    const QStringView separators = hasDay ? u"-/.:, 。" : u".:, 。";
    // The user may type a month and day without a year. 12-31 is converted to 1231, and 1-5 or 1.5 to 0105. But 12-3
    // becomes only 123, because another digit of the day may follow.
    static const QRegularExpression monthAndDay("\\A([1-9]|[0-9]{2})[-/.。]([0-9]{0,2})\\z");
    const auto *firstSegment = segmentAt(before.caret);
    const auto startsWithPart = [&](DateParts::Part part) {
        return firstSegment && firstSegment->part == part && before.caret == firstSegment->start && !typed.isEmpty();
    };
    const auto withoutYear = monthAndDay.match(typed);
    if (startsWithPart(DateParts::Year) && withoutYear.hasMatch()) {
        const auto month = withoutYear.captured(1), day = withoutYear.captured(2);
        const bool isWhole = isDone && month.size() == 1 && day.size() == 1;
        return applyTypedText(before, month.rightJustified(2, u'0') + day.rightJustified(isWhole ? 2 : 0, u'0'),
                              isDone);
    }
    auto state = before;
    // If a digit of the minutes was rejected, they are reset to 00 when the user begins to type a new hour.
    for (const auto &segment : numberSegments)
        if (startsWithPart(DateParts::Hour) && segment.part == DateParts::Minute &&
            state.text.mid(segment.start, segment.size).count(defaultCharacter) == 1)
            replaceSegmentNumber(state.text, segment, 0);
    const Segment *startedSegment = nullptr; // set after the first digit of a part, such as the month
    int positionAfterSeparator = -1;
    // Whether the part is complete. That may already be the case after one digit: a month that begins with 4 can only
    // be 04.
    const auto isComplete = [&] { return state.caret != startedSegment->start + 1; };
    const auto firstDigit = [&] { return state.text[startedSegment->start].digitValue(); };
    const auto canComplete = [&] {
        return startedSegment->part < DateParts::Minute &&
               (isComplete() || firstDigit() >= numberLimits(state.text, startedSegment->part).first);
    };
    const auto completedState = [&] {
        return isComplete() ? state : setNumberFromSingleDigit(state, *startedSegment, firstDigit());
    };
    for (const QChar character : typed) {
        const auto *segment = segmentAt(state.caret);
        if (EditMaskInput::isDigit(character)) {
            // After a separator and a complete part, another digit is invalid: 02-30 must not become February 3.
            if (!segment || (startedSegment && isComplete() && startedSegment->start == positionAfterSeparator))
                return clearDigitAtCaret(state);
            startedSegment = state.caret == segment->start && segment->part != DateParts::Year ? segment : nullptr;
            state = typeDigit(state, character.digitValue());
            continue;
        }
        const bool isInYear = segment && segment->part == DateParts::Year && state.caret > segment->start;
        if (!separators.contains(character) || isInYear || (startedSegment && !canComplete()))
            return clearDigitAtCaret(state);
        if (startedSegment)
            state = completedState();
        startedSegment = nullptr;
        positionAfterSeparator = state.caret;
    }
    if (!isDone || !startedSegment)
        return state;
    const bool followsSeparator = startedSegment->start == positionAfterSeparator;
    // A single digit of the minutes is rejected, because its meaning is unclear: 230 may stand for 2:30.
    const bool isSingleMinuteDigit = startedSegment->part >= DateParts::Minute && before.caret < startedSegment->start;
    if (!followsSeparator && !isSingleMinuteDigit)
        return state;
    // If the single digit can't get a leading zero, the other digit is still missing. It becomes a blank, and the caret
    // stays there, so that the user can type it.
    return canComplete() ? completedState() : TextWithCaret{clearDigitAtCaret(state).text, state.caret};
}

TextWithCaret DateMask::changeNumberAtCaret(TextWithCaret state, int change) const
{
    const auto *segment = segmentAt(state.caret);
    if (!segment)
        return state;
    const auto [least, most] = numberLimits(state.text, segment->part);
    int newNumber = number(state.text, segment->part) + change;
    if (segment->part == DateParts::Year)
        newNumber = std::clamp(newNumber, least, most);
    else if (newNumber < least || newNumber > most)
        newNumber = change > 0 ? least : most;
    replaceSegmentNumber(state.text, *segment, newNumber);
    if (segment->part == DateParts::Month)
        limitDayToMonthLength(state.text);
    state.caret = segment->start + segment->size - 1;
    return state;
}

TextWithCaret DateMask::applyKey(const TextWithCaret &state, int key) const
{
    if (key >= Qt::Key_0 && key <= Qt::Key_9)
        return typeDigit(state, key - Qt::Key_0);
    if (key == Qt::Key_Up || key == Qt::Key_Down)
        return changeNumberAtCaret(state, key == Qt::Key_Up ? 1 : -1);
    auto newState = TextEditManager::applyKey(state, key);
    if (key == Qt::Key_Backspace && newState != state)
        newState.text = TextEditManager::applyKey(newState, Qt::Key_Delete).text;
    return newState;
}

QDateTime scrubDateTimeValue(const QDateTime &date)
{
    return date.isValid() ? date.addSecs(-date.time().second()).addMSecs(-date.time().msec()) : date;
}
