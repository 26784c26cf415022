#include "ui/dates/date_mask.h"

#include "base/date_utils.h"

#include <QRegularExpression>

namespace {

// How a format string contains each part of a date. The index is a DateParts::Part.
constexpr struct
{
    char16_t letter;
    int digits;
    const char *syntaxError; // logged if the format has another number of these letters
} partFormats[DateParts::Count] = {
    {u'Y', 4, "formatString- incorrect format， must be four Y"},
    {u'M', 2, "formatString- incorrect format，must be two M"},
    {u'D', 2, "formatString- incorrect format，must be two D"},
    {u'J', 2, "formatString- incorrect format， must be two J"}, // hour
    {u'N', 2, "formatString- incorrect format，must be two N"},  // minute
    {u'S', 2, "formatString - incorrect format， must be two S"},
};

// The user may type a month and day without a year. Returns their digits, for example 1231 for 12-31. Returns nothing
// for any other text. `isDone`: the user has finished typing, so 1-5 becomes 0105. Until then it is 015, because
// another digit may follow.
std::optional<QString> digitsOfMonthAndDay(const QString &typed, bool isDone)
{
    static const QRegularExpression monthAndDay("\\A([1-9]|[0-9]{2})[-/.。]([0-9]{0,2})\\z");
    const auto match = monthAndDay.match(typed);
    if (!match.hasMatch())
        return {};
    const auto month = match.captured(1), day = match.captured(2);
    // A user who types 1 for January also types 5 for the 5th. But in 12-3, a digit of the day may be missing.
    const bool isSingleDigitDay = isDone && month.size() == 1 && day.size() == 1;
    return month.rightJustified(2, u'0') + (isSingleDigitDay ? day.rightJustified(2, u'0') : day);
}

} // namespace

DateMask::DateMask(const QString &format)
    : formatString(format)
{
    for (int i = 0; i < format.size();) {
        const auto hasThisLetter = [&](const auto &candidate) { return format[i] == candidate.letter; };
        const auto *partFormat = std::find_if(std::begin(partFormats), std::end(partFormats), hasThisLetter);
        const bool isSeparator = partFormat == std::end(partFormats);
        if (isSeparator) {
            ++i;
            continue;
        }
        const QString letters(partFormat->digits, partFormat->letter);
        if (QStringView(format).mid(i, partFormat->digits) != letters) {
            formatStringSyntaxErrorText = QString::fromUtf8(partFormat->syntaxError);
            return;
        }
        const auto part = DateParts::Part(partFormat - partFormats);
        numberSegments.append({part, i, partFormat->digits});
        i += partFormat->digits;
    }
    // The base class needs a rule for each character.
    for (int i = 0; i < format.size(); ++i)
        masks.append(segmentAt(i) ? MaskCharacterRule{.accepts = EditMaskInput::isDigit}
                                  : MaskCharacterRule{.literal = format[i]});
}

bool DateMask::hasPart(DateParts::Part part) const { return formatString.contains(partFormats[part].letter); }

bool DateMask::hasDate() const
{
    return hasPart(DateParts::Year) || hasPart(DateParts::Month) || hasPart(DateParts::Day);
}

QString DateMask::formatDate(const QDateTime &date) const { return DateUtils::format(date, formatString); }

QDateTime DateMask::parseDate(const QString &text, const QDateTime &base) const
{
    const auto parts = parseDateParts(text, formatString);
    if (!parts)
        return {};

    QDate day = base.isValid() ? base.date() : QDate::currentDate(); // the result's day if the format has only a time
    if (hasDate()) {
        const auto typedNumberOrBase = [&](DateParts::Part part, int baseNumber) {
            const int typedNumber = parts->orZero(part);
            const bool isMissing = typedNumber == 0;
            return isMissing && base.isValid() ? baseNumber : typedNumber;
        };
        const int year = typedNumberOrBase(DateParts::Year, day.year());
        if (year == 0) // neither typed nor known from `base`
            return {};
        // parseDateParts() has already turned 25 into 2025. But 0025, with four digits, stands for 1925.
        const int fullYear = year < 100 ? year + 1900 : year;
        day = QDate(fullYear, typedNumberOrBase(DateParts::Month, day.month()),
                    typedNumberOrBase(DateParts::Day, day.day()));
    }

    const std::optional<int> hour = (*parts)[DateParts::Hour], minute = (*parts)[DateParts::Minute];
    const bool isDateWithoutTime = hasDate() && !hour.has_value() && !minute.has_value();
    QTime time;
    if (isDateWithoutTime) {
        time = base.isValid() ? QTime(base.time().hour(), base.time().minute()) : QTime(0, 0);
    } else if (hour.has_value() && minute.has_value()) {
        const int minutesSinceMidnight = *hour * 60 + *minute;
        // 24:00 is the beginning of the next day. The user can't type it, but a text from elsewhere may contain it.
        day = day.addDays(minutesSinceMidnight / (24 * 60));
        time = QTime(0, 0).addSecs(minutesSinceMidnight * 60 + parts->orZero(DateParts::Second));
    } else {
        return {}; // a part of the time is missing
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

int DateMask::numberInText(const QString &text, DateParts::Part part) const
{
    for (const auto &segment : numberSegments)
        if (segment.part == part)
            return text.mid(segment.start, segment.size).replace(defaultCharacter, u'0').toInt();
    return 0;
}

DateMask::NumberLimits DateMask::numberLimits(const QString &text, DateParts::Part part) const
{
    switch (part) {
    case DateParts::Year:
        return {1, 9999};
    case DateParts::Month:
        return {1, 12};
    case DateParts::Day: {
        // If the month is blank, up to 31 days are valid. If the year is blank, February may have 29 days.
        const int month = numberInText(text, DateParts::Month), year = numberInText(text, DateParts::Year);
        constexpr int anyLeapYear = 2000;
        const QDate firstOfMonth(year ? year : anyLeapYear, month, 1);
        return {1, firstOfMonth.isValid() ? firstOfMonth.daysInMonth() : 31};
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
    const int lastDayOfMonth = numberLimits(text, DateParts::Day).highest;
    for (const auto &segment : numberSegments)
        if (segment.part == DateParts::Day && numberInText(text, DateParts::Day) > lastDayOfMonth)
            replaceSegmentNumber(text, segment, lastDayOfMonth);
}

// Called when the user has typed an invalid digit. Replaces the old digit at the caret by a blank: 25 typed over 10:00
// results in 2_:00, and not in 20:00. Then moves the caret to the end, where further digits have no effect.
TextWithCaret DateMask::rejectDigitAtCaret(TextWithCaret state) const
{
    const int end = int(state.text.size());
    // A rejected digit leaves a blank, and the caret at the end.
    const bool wasEarlierDigitRejected = state.caret >= end && state.text.contains(defaultCharacter);
    if (end > 0 && !wasEarlierDigitRejected)
        state.text[std::min(state.caret, end - 1)] = defaultCharacter;
    return {state.text, end};
}

// Writes the digit with a leading zero, and moves the caret to the next number.
TextWithCaret DateMask::setNumberFromSingleDigit(TextWithCaret state, const Segment &segment, int digit) const
{
    replaceSegmentNumber(state.text, segment, digit);
    state.caret = findEditablePositionFrom(segment.start + segment.size);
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
        state.caret = findEditablePositionFrom(state.caret + 1);
    };
    if (segment->part == DateParts::Year) { // accepts any digits
        writeDigit();
        return state;
    }
    // All other numbers have two digits.
    const auto digitAt = [&](int position) {
        const QChar character = state.text[position];
        return EditMaskInput::isDigit(character) ? character.digitValue() : 0;
    };
    const auto [lowest, highest] = numberLimits(state.text, segment->part);
    const bool isSecondDigit = state.caret > segment->start;
    if (isSecondDigit) {
        const int number = digitAt(state.caret - 1) * 10 + digit;
        if (number < lowest || number > highest)
            return rejectDigitAtCaret(state);
        writeDigit();
        if (segment->part == DateParts::Month)
            limitDayToMonthLength(state.text);
        return state;
    }
    const int highestFirstDigit = highest / 10;
    if (digit > highestFirstDigit) // the digit is already the whole number: the month 4 becomes 04
        return setNumberFromSingleDigit(state, *segment, digit);
    const int numberWithOldSecondDigit = digit * 10 + digitAt(state.caret + 1);
    if (numberWithOldSecondDigit > highest) // typing 2 over 19:00 results in 2_:00
        state.text[state.caret + 1] = defaultCharacter;
    // The number may be too low for now: typing 0 over the month 10 results in 00, until the second digit follows.
    writeDigit();
    return state;
}

// Resets the minutes to 00 if one of their digits is blank because it was rejected.
void DateMask::resetIncompleteMinutes(QString &text) const
{
    for (const auto &segment : numberSegments)
        if (segment.part == DateParts::Minute && text.mid(segment.start, segment.size).count(defaultCharacter) == 1)
            replaceSegmentNumber(text, segment, 0);
}

// Whether the first digit was already the whole number, so that the caret has moved on. For example, a month that
// begins with 4 can only be 04.
bool DateMask::isCompletedByFirstDigit(const TextWithCaret &state, const Segment &segment)
{
    const int secondDigit = segment.start + 1;
    return state.caret != secondDigit;
}

// Whether the first digit is a valid number if it gets a leading zero. Minutes and seconds always need both digits.
bool DateMask::canBeSingleDigit(const TextWithCaret &state, const Segment &segment) const
{
    const bool isMinuteOrSecond = segment.part >= DateParts::Minute;
    if (isMinuteOrSecond)
        return false;
    const int firstDigit = state.text[segment.start].digitValue();
    return isCompletedByFirstDigit(state, segment) || firstDigit >= numberLimits(state.text, segment.part).lowest;
}

TextWithCaret DateMask::addMissingLeadingZero(const TextWithCaret &state, const Segment &segment) const
{
    if (isCompletedByFirstDigit(state, segment))
        return state;
    return setNumberFromSingleDigit(state, segment, state.text[segment.start].digitValue());
}

// Called when the user has finished typing, and the last number has only its first digit.
TextWithCaret DateMask::completeLastNumber(const TextWithCaret &state, const Segment &segment,
                                           bool hasTypedPreviousNumber, bool hasTypedSeparator) const
{
    // If the user has typed the hour and one more digit, such as 230, they may mean 2:30. So they have to type the
    // missing digit.
    const bool isUnclearMinuteDigit = segment.part >= DateParts::Minute && hasTypedPreviousNumber;
    const bool changesOnlyFirstDigit = !hasTypedSeparator && !isUnclearMinuteDigit;
    if (changesOnlyFirstDigit) // 1 typed over 20:00 means 10:00; in an empty field, the second digit stays blank
        return state;
    if (canBeSingleDigit(state, segment))
        return addMissingLeadingZero(state, segment);
    // The second digit is missing. It becomes a blank, and the caret stays there, so that the user can type it.
    return {rejectDigitAtCaret(state).text, state.caret};
}

// Types the characters one after another over the text. Before that, puts a month and day without a year into the right
// form. After that, completes the last number.
TextWithCaret DateMask::applyTypedText(const TextWithCaret &before, const QString &typed, bool isDone) const
{
    const auto *initialSegment = segmentAt(before.caret);
    const bool beginsSegment = initialSegment && before.caret == initialSegment->start && !typed.isEmpty();
    if (beginsSegment && initialSegment->part == DateParts::Year) {
        const auto monthAndDay = digitsOfMonthAndDay(typed, isDone);
        // The digits, such as 1231, take the place of the year. Fields that allow a missing year recognize them there.
        if (monthAndDay)
            return applyTypedText(before, *monthAndDay, isDone);
    }
    auto state = before;
    if (beginsSegment && initialSegment->part == DateParts::Hour)
        resetIncompleteMinutes(state.text); // after a rejected minute, the user may type only an hour: 4 means 04:00

    const QStringView separators = hasDate() ? u"-/.:, 。" : u".:, 。"; // in a time, - and / are invalid
    int positionAfterSeparator = -1;
    // The month, day, hour, minute or second of which the user has typed only the first digit; otherwise null.
    const Segment *startedSegment = nullptr;
    const auto hasSeparatorBeforeStartedNumber = [&] {
        return startedSegment && startedSegment->start == positionAfterSeparator;
    };
    for (const QChar character : typed) {
        const auto *segment = segmentAt(state.caret);
        if (EditMaskInput::isDigit(character)) {
            // In 02-30, the 3 is already the whole day, because no day of February begins with 3. The 0 is then
            // invalid. Otherwise, the result would be February 3.
            const bool isDigitAfterCompleteNumber =
                hasSeparatorBeforeStartedNumber() && isCompletedByFirstDigit(state, *startedSegment);
            if (!segment || isDigitAfterCompleteNumber)
                return rejectDigitAtCaret(state);
            const bool isFirstDigit = state.caret == segment->start && segment->part != DateParts::Year;
            startedSegment = isFirstDigit ? segment : nullptr;
            state = typeDigit(state, character.digitValue());
            continue;
        }
        const bool isInYear = segment && segment->part == DateParts::Year && state.caret > segment->start;
        const bool isSecondDigitMissing = startedSegment && !canBeSingleDigit(state, *startedSegment);
        if (!separators.contains(character) || isInYear || isSecondDigitMissing)
            return rejectDigitAtCaret(state);
        if (startedSegment)
            state = addMissingLeadingZero(state, *startedSegment);
        startedSegment = nullptr;
        positionAfterSeparator = state.caret;
    }
    const bool isLastNumberIncomplete = isDone && startedSegment;
    if (!isLastNumberIncomplete)
        return state;
    const bool hasTypedPreviousNumber = before.caret < startedSegment->start;
    return completeLastNumber(state, *startedSegment, hasTypedPreviousNumber, hasSeparatorBeforeStartedNumber());
}

TextWithCaret DateMask::changeNumberAtCaret(TextWithCaret state, int change) const
{
    const auto *segment = segmentAt(state.caret);
    if (!segment)
        return state;
    const auto [lowest, highest] = numberLimits(state.text, segment->part);
    int newNumber = numberInText(state.text, segment->part) + change;
    if (segment->part == DateParts::Year)
        newNumber = std::clamp(newNumber, lowest, highest);
    else if (newNumber < lowest || newNumber > highest) // January follows December, in the same year
        newNumber = change > 0 ? lowest : highest;
    replaceSegmentNumber(state.text, *segment, newNumber);
    if (segment->part == DateParts::Month)
        limitDayToMonthLength(state.text);
    const int lastDigit = segment->start + segment->size - 1;
    state.caret = lastDigit;
    return state;
}

TextWithCaret DateMask::applyKeyToDate(const TextWithCaret &state, int key) const
{
    if (key >= Qt::Key_0 && key <= Qt::Key_9)
        return typeDigit(state, key - Qt::Key_0);
    if (key == Qt::Key_Up || key == Qt::Key_Down)
        return changeNumberAtCaret(state, key == Qt::Key_Up ? 1 : -1);
    auto newState = TextEditManager::applyKey(state, key);
    // For Backspace, the base class only moves the caret back. The digit there still has to be deleted.
    const bool hasMoved = newState != state;
    if (key == Qt::Key_Backspace && hasMoved)
        newState.text = TextEditManager::applyKey(newState, Qt::Key_Delete).text;
    return newState;
}

// Removes the seconds.
QDateTime scrubDateTimeValue(const QDateTime &date)
{
    return date.isValid() ? date.addSecs(-date.time().second()).addMSecs(-date.time().msec()) : date;
}
