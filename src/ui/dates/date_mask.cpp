#include "ui/dates/date_mask.h"

#include "base/date_utils.h"

#include <QRegularExpression>

namespace {
constexpr struct
{
    char16_t letter;
    int size;
    const char *fault;
} groups[DateParts::Count] = {
    {u'Y', 4, "formatString- incorrect format， must be four Y"},
    {u'M', 2, "formatString- incorrect format，must be two M"},
    {u'D', 2, "formatString- incorrect format，must be two D"},
    {u'J', 2, "formatString- incorrect format， must be two J"},
    {u'N', 2, "formatString- incorrect format，must be two N"},
    {u'S', 2, "formatString - incorrect format， must be two S"},
};
} // namespace

DateMask::DateMask(const QString &format)
    : letters(format)
{
    for (int i = 0; i < format.size();) {
        const auto *group = std::find_if(std::begin(groups), std::end(groups),
                                         [&](const auto &group) { return format[i] == group.letter; });
        if (group == std::end(groups)) {
            ++i;
        } else if (QStringView(format).mid(i, group->size) == QString(group->size, group->letter)) {
            segments.append({DateParts::Part(group - groups), i, group->size});
            i += group->size;
        } else {
            formatProblem = QString::fromUtf8(group->fault);
            return;
        }
    }
    for (int i = 0; i < format.size(); ++i)
        masks.append(segmentAt(i) ? MaskPosition{.accepts = EditMaskInput::isDigit} : MaskPosition{format[i]});
}

bool DateMask::hasPart(DateParts::Part part) const { return letters.contains(groups[part].letter); }

QString DateMask::write(const QDateTime &date) const { return DateUtils::format(date, letters); }

QDateTime DateMask::read(const QString &text, const QDateTime &base) const
{
    const auto parts = parseDateParts(text, letters);
    if (!parts)
        return {};

    QDate day = base.isValid() ? base.date() : QDate::currentDate();
    const bool hasDay = hasPart(DateParts::Year) || hasPart(DateParts::Month) || hasPart(DateParts::Day);
    if (hasDay) {
        const auto orBase = [&](DateParts::Part part, int ofBase) {
            const int number = parts->orZero(part);
            return number || !base.isValid() ? number : ofBase;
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
        // 24:00 is the next day's beginning.
        day = day.addDays((*hour * 60 + *minute) / (24 * 60));
        time = QTime(0, 0).addSecs((*hour * 60 + *minute) * 60 + parts->orZero(DateParts::Second));
    } else if (hour || minute || !hasDay) {
        return {};
    }
    return day.isValid() ? dateTimeAt(day, time) : QDateTime();
}

const DateMask::Segment *DateMask::segmentAt(int position) const
{
    for (const auto &segment : segments)
        if (position >= segment.start && position < segment.start + segment.size)
            return &segment;
    return nullptr;
}

int DateMask::number(const QString &text, DateParts::Part part) const
{
    for (const auto &segment : segments)
        if (segment.part == part)
            return text.mid(segment.start, segment.size).replace(defaultCharacter, u'0').toInt();
    return 0;
}

std::pair<int, int> DateMask::limits(const QString &text, DateParts::Part part) const
{
    switch (part) {
    case DateParts::Year:
        return {1, 9999};
    case DateParts::Month:
        return {1, 12};
    case DateParts::Day: {
        // Without a month any day will do, and without a year February may have 29.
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

void DateMask::setNumber(QString &text, const Segment &segment, int number) const
{
    text.replace(segment.start, segment.size, QString::number(number).rightJustified(segment.size, u'0'));
}

void DateMask::limitDay(QString &text) const
{
    const int last = limits(text, DateParts::Day).second;
    for (const auto &segment : segments)
        if (segment.part == DateParts::Day && number(text, DateParts::Day) > last)
            setNumber(text, segment, last);
}

// Else 24:00 would end up as 20:00.
TextWithCaret DateMask::rejectDigit(TextWithCaret now) const
{
    if (!now.text.isEmpty() && (now.caret < now.text.size() || !now.text.contains(defaultCharacter)))
        now.text[std::min(now.caret, int(now.text.size()) - 1)] = defaultCharacter;
    return {now.text, int(now.text.size())};
}

TextWithCaret DateMask::completeWithOneDigit(TextWithCaret now, const Segment &segment, int digit) const
{
    setNumber(now.text, segment, digit);
    now.caret = editablePosition(segment.start + segment.size);
    // The old day gives way to a new month; else 11 typed over 05-31 would end up as 10.
    if (segment.part == DateParts::Month)
        limitDay(now.text);
    return now;
}

TextWithCaret DateMask::typeDigit(TextWithCaret now, int digit) const
{
    const auto *segment = segmentAt(now.caret);
    if (!segment)
        return now;
    const auto write = [&] {
        now.text[now.caret] = QChar(u'0' + digit);
        now.caret = editablePosition(now.caret + 1);
    };
    const auto [least, most] = limits(now.text, segment->part);
    const bool first = now.caret == segment->start;
    const QChar other = now.text[first ? now.caret + 1 : now.caret - 1];
    const int otherDigit = EditMaskInput::isDigit(other) ? other.digitValue() : 0;
    const int value = first ? digit * 10 + otherDigit : otherDigit * 10 + digit;
    if (segment->part == DateParts::Year || (first && value <= most)) {
        write();
        return now;
    }
    if (first && digit == most / 10) {
        now.text[now.caret + 1] = defaultCharacter;
        write();
        return now;
    }
    if (first)
        return completeWithOneDigit(now, *segment, digit);
    if (value < least || value > most)
        return rejectDigit(now);
    write();
    if (segment->part == DateParts::Month)
        limitDay(now.text);
    return now;
}

TextWithCaret DateMask::applyText(const TextWithCaret &before, const QString &typed, bool isDone) const
{
    const bool hasDay = hasPart(DateParts::Year) || hasPart(DateParts::Month) || hasPart(DateParts::Day);
    const QStringView separators = hasDay ? u"-/.:, 。" : u".:, 。";
    // As lists write a day: 12-31 is 1231, and 1-5 or 1.5 is 0105, where the year was left out. 12-3 may go on.
    static const QRegularExpression monthAndDay("\\A([1-9]|[0-9]{2})[-/.。]([0-9]{0,2})\\z");
    const auto *from = segmentAt(before.caret);
    const auto begins = [&](DateParts::Part part) {
        return from && from->part == part && before.caret == from->start && !typed.isEmpty();
    };
    const auto noYear = monthAndDay.match(typed);
    if (begins(DateParts::Year) && noYear.hasMatch()) {
        const auto month = noYear.captured(1), day = noYear.captured(2);
        const bool isWhole = isDone && month.size() == 1 && day.size() == 1;
        return applyText(before, month.rightJustified(2, u'0') + day.rightJustified(isWhole ? 2 : 0, u'0'), isDone);
    }
    auto now = before;
    // A new hour doesn't keep minutes that were refused.
    for (const auto &segment : segments)
        if (begins(DateParts::Hour) && segment.part == DateParts::Minute &&
            now.text.mid(segment.start, segment.size).count(defaultCharacter) == 1)
            setNumber(now.text, segment, 0);
    const Segment *begun = nullptr; // of which only the first digit was typed
    int led = -1;                   // where the last separator led to
    // Some first digits fill their part by themselves.
    const auto isFull = [&] { return now.caret != begun->start + 1; };
    const auto first = [&] { return now.text[begun->start].digitValue(); };
    const auto canEnd = [&] {
        return begun->part < DateParts::Minute && (isFull() || first() >= limits(now.text, begun->part).first);
    };
    const auto ended = [&] { return isFull() ? now : completeWithOneDigit(now, *begun, first()); };
    for (const QChar key : typed) {
        const auto *segment = segmentAt(now.caret);
        if (EditMaskInput::isDigit(key)) {
            if (!segment || (begun && isFull() && begun->start == led)) // 02-30 is no 3rd
                return rejectDigit(now);
            begun = now.caret == segment->start && segment->part != DateParts::Year ? segment : nullptr;
            now = typeDigit(now, key.digitValue());
            continue;
        }
        const bool isInYear = segment && segment->part == DateParts::Year && now.caret > segment->start;
        if (!separators.contains(key) || isInYear || (begun && !canEnd()))
            return rejectDigit(now);
        if (begun)
            now = ended();
        begun = nullptr;
        led = now.caret;
    }
    // 230 may have meant 2:30.
    const bool isHalf = begun && begun->part >= DateParts::Minute && before.caret < begun->start;
    if (!isDone || !begun || (begun->start != led && !isHalf))
        return now;
    return canEnd() ? ended() : TextWithCaret{rejectDigit(now).text, now.caret}; // which may still be gone on with
}

TextWithCaret DateMask::step(TextWithCaret now, int by) const
{
    const auto *segment = segmentAt(now.caret);
    if (!segment)
        return now;
    const auto [least, most] = limits(now.text, segment->part);
    int value = number(now.text, segment->part) + by;
    if (segment->part == DateParts::Year)
        value = std::clamp(value, least, most);
    else if (value < least || value > most)
        value = by > 0 ? least : most;
    setNumber(now.text, *segment, value);
    if (segment->part == DateParts::Month)
        limitDay(now.text);
    now.caret = segment->start + segment->size - 1;
    return now;
}

TextWithCaret DateMask::applyKey(const TextWithCaret &now, int key) const
{
    if (key >= Qt::Key_0 && key <= Qt::Key_9)
        return typeDigit(now, key - Qt::Key_0);
    if (key == Qt::Key_Up || key == Qt::Key_Down)
        return step(now, key == Qt::Key_Up ? 1 : -1);
    auto next = TextEditManager::applyKey(now, key);
    if (key == Qt::Key_Backspace && next != now)
        next.text = TextEditManager::applyKey(next, Qt::Key_Delete).text;
    return next;
}

QDateTime scrubDateTimeValue(const QDateTime &date)
{
    return date.isValid() ? date.addSecs(-date.time().second()).addMSecs(-date.time().msec()) : date;
}
