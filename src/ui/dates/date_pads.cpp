/*
 * Builds the pages of the calendars that open below date fields. Free functions turn a month or a
 * run of days into grid cells; the pads choose which days to show and which one is selected. A
 * click or an arrow key goes through the virtual selectDay(), and updateCells() then rebuilds
 * header and cells from the current state, so a change must be followed by that call to become
 * visible. DatePad shares its CalendarSettings with its creator: it reads them at each update and
 * writes the user's selected ranges back into them.
 */
#include "ui/dates/date_pads.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/input/queued_click.h"
#include "ui/theme/icon.h"

#include <QGuiApplication>
#include <QLabel>
#include <QToolButton>

namespace {

// Qt numbers the days from Monday = 1 to Sunday = 7, so the remainder changes only Sunday.
int weekdayFromSunday(QDate date) { return date.dayOfWeek() % 7; } // 0 is Sunday

// Returns 0 for the first column, which contains the `firstDayOfWeek`.
int weekdayColumnIndex(QDate date, int firstDayOfWeek) { return (weekdayFromSunday(date) + 7 - firstDayOfWeek) % 7; }

QDate firstOfMonth(QDate date) { return {date.year(), date.month(), 1}; }

bool isInAnyRange(const QList<DateRange> &ranges, QDate date)
{
    return std::any_of(ranges.begin(), ranges.end(), [date](const DateRange &range) { return range.contains(date); });
}

QString monthTitle(QDate month, const CalendarSettings &settings)
{
    // A single custom name or symbol is enough to switch from the language's own title pattern to
    // the fixed order of year, then month.
    const bool usesNamesOfLanguage =
        settings.monthNames.isEmpty() && settings.yearSymbol.isEmpty() && settings.monthSymbol.isEmpty();
    if (usesNamesOfLanguage)
        return QLocale().toString(month, Language::text("calendar_title"));
    // Without a name for this month, its number is used: with the symbols 年 and 月, May 2024
    // becomes "2024年 5月".
    const QString name = settings.monthNames.value(month.month() - 1, QString::number(month.month()));
    return QString::number(month.year()) + settings.yearSymbol + ' ' + name + settings.monthSymbol;
}

} // namespace

bool CalendarSettings::isSelectable(QDate date) const
{
    return selectableRange.contains(date) && !disabledDays.contains(weekdayFromSunday(date)) &&
           !isInAnyRange(disabledRanges, date);
}

QList<CalendarOrClockCell> makeDayCellsOfMonth(QDate month, const CalendarSettings &settings, QDate selected)
{
    // The page always begins with days of the previous month: if the 1st is in the first column, with a whole week.
    const QDate first = firstOfMonth(month);
    // For example, 1 May 2024 is a Wednesday (3). If weeks begin on Monday (1), its column is (3 +
    // 7 - 1) % 7 = 2, so two days of April precede it.
    const int firstColumn = weekdayColumnIndex(first, settings.firstDayOfWeek);
    const int daysOfPreviousMonth = firstColumn == 0 ? 7 : firstColumn;
    // Six weeks are enough for any month: at most 7 days before it and 31 of its own make 38 of
    // the 42 cells.
    constexpr int weeks = 6;
    QList<CalendarOrClockCell> cells;
    for (int i = 0; i < weeks * 7; ++i) {
        const QDate date = first.addDays(i - daysOfPreviousMonth);
        // Comparing the month without the year is enough, because 42 days can't reach the same
        // month of another year.
        const bool isInMonth = date.month() == month.month();
        cells.append({.text = QString::number(date.day()),
                      .date = date,
                      .enabled = isInMonth && settings.isSelectable(date),
                      .selected = date == selected || isInAnyRange(settings.selectedRanges, date),
                      .today = settings.showToday && date == QDate::currentDate()});
    }
    return cells;
}

QList<CalendarOrClockCell> makeDayRangeCells(QDate start, int days, QDate selected)
{
    const CalendarOrClockCell emptyCell{.enabled = false};
    // The first column is Sunday here, as in weekdayHeaders() without arguments. A start on
    // Wednesday gives three empty cells.
    const int emptyCellsBeforeStart = weekdayFromSunday(start);
    QList<CalendarOrClockCell> cells(emptyCellsBeforeStart, emptyCell);
    for (int i = 0; i < days; ++i) {
        const QDate date = start.addDays(i);
        // Even and odd months alternate across the turn of the year too (12, then 1), so adjacent
        // months differ in shading.
        const bool isFirstOfMonth = date.day() == 1, isInEveryOtherMonth = date.month() % 2 == 0;
        cells.append({.text = isFirstOfMonth ? QLocale().standaloneMonthName(date.month(), QLocale::ShortFormat)
                                             : QString::number(date.day()),
                      .date = date,
                      .selected = date == selected,
                      .today = date == QDate::currentDate(),
                      .bold = isFirstOfMonth,
                      .shaded = isInEveryOtherMonth});
    }
    return cells;
}

QStringList weekdayHeaders(int firstDayOfWeek, const QStringList &dayNames)
{
    QStringList headers;
    // This date only serves to get the weekday names: adding 0 to 6 days gives Sunday to Saturday.
    const QDate anySunday(2024, 5, 5);
    for (int i = 0; i < 7; ++i) {
        const int day = (firstDayOfWeek + i) % 7;
        const auto nameInLanguage = DateUtils::format(anySunday.addDays(day).startOfDay(), "EEE");
        headers.append(dayNames.value(day, nameInLanguage));
    }
    return headers;
}

CalendarPad::CalendarPad(QWidget *parent)
    : QWidget(parent)
    , grid(new CalendarOrClockGrid)
{
    // The signal comes last, so that its receivers find the new selection and the updated cells.
    connect(grid, &CalendarOrClockGrid::cellClicked, this, [this](int cell) {
        selectDay(grid->cells()[cell].date);
        updateCells();
        Q_EMIT dayClicked(selectedDay);
    });
}

// Bypasses selectDay(), so a date set by the program leaves the settings' selectedRanges as they
// are. An invalid date clears the selection.
void CalendarPad::setSelectedDate(QDate date)
{
    selectedDay = date;
    showMonthOf(date);
    updateCells();
}

void CalendarPad::setDayTexts(const QHash<QDate, DayText> &newTexts)
{
    dayTexts = newTexts;
    updateCells();
}

void CalendarPad::updateCells()
{
    updateHeader();
    auto cells = makeCells();
    for (auto &cell : cells) {
        if (!cell.enabled) // only selectable days have a text
            continue;
        const auto dayText = dayTexts.value(cell.date);
        cell.secondLineText = dayText.text;
        cell.secondLineColour = dayText.colour;
    }
    grid->setCells(cells);
}

bool CalendarPad::handleKey(int key)
{
    static const QHash<int, int> daysByKey{{Qt::Key_Left, -1}, {Qt::Key_Right, 1}, {Qt::Key_Up, -7}, {Qt::Key_Down, 7}};
    if (!daysByKey.contains(key))
        return false;
    // Only enabled cells of the displayed page are candidates, so arrow keys neither turn the page
    // nor jump over disabled days. If Saturday is disabled, Right on a Friday has no effect.
    QList<QDate> selectableDays;
    for (const auto &cell : grid->cells())
        if (cell.enabled)
            selectableDays.append(cell.date);
    if (selectableDays.isEmpty())
        return true; // the key is handled, but has no effect
    const QDate today = QDate::currentDate(), nextDay = selectedDay.addDays(daysByKey[key]);
    const bool canMoveFromSelectedDay = selectableDays.contains(selectedDay); // false if another month is displayed
    // The first arrow key on such a page only picks a starting day; its direction doesn't matter.
    if (!canMoveFromSelectedDay)
        selectDay(selectableDays.contains(today) ? today : selectableDays.first());
    else if (selectableDays.contains(nextDay))
        selectDay(nextDay);
    updateCells();
    return true;
}

// The pad keeps the pointer without owning it, so the settings passed in must outlive the pad.
DatePad::DatePad(CalendarSettings *settings, QWidget *parent)
    : CalendarPad(parent)
    , settings(settings ? settings : &defaultSettings)
    , title(new QLabel)
{
    const auto makeArrowButton = [this](const char *picture, int months) {
        auto *button = new QToolButton;
        button->setAutoRaise(true);
        button->setIcon(icon(picture));
        allowRepeatedClicks(button);
        connect(button, &QToolButton::clicked, this, [=, this] { moveByMonths(months); });
        return button;
    };
    previousYearButton = makeArrowButton("first", -12);
    nextYearButton = makeArrowButton("last", 12);
    title->setAlignment(Qt::AlignCenter);
    setStyleClass(title, "title");
    Column{Row{noMargin,
               previousYearButton,
               makeArrowButton("left", -1),
               {title, 1},
               makeArrowButton("right", 1),
               nextYearButton},
           {grid, 1}}
        .attachTo(this);
    // The month must be set before the first updateCells(), which needs it for the title and the
    // cells.
    const QDate noSelectedDay;
    showMonthOf(noSelectedDay);
    callNowAndOnLanguageChange(this, [this] { updateCells(); });
}

void DatePad::showMonthOf(QDate date)
{
    const QDate defaultDate =
        settings->initiallyShownDate.isValid() ? settings->initiallyShownDate : QDate::currentDate();
    const QDate newDate = date.isValid() ? date : defaultDate;
    // Only the year is limited, and the month stays: with maxYear 2100, March 2150 becomes March
    // 2100.
    const QDate newMonth(std::clamp(newDate.year(), settings->minYear, settings->maxYear), newDate.month(), 1);
    if (newMonth == firstOfDisplayedMonth)
        return;
    // Set before the signal, so that a receiver can read displayedMonth() and supply texts for the
    // new month.
    firstOfDisplayedMonth = newMonth;
    Q_EMIT monthChanged();
}

void DatePad::setDisplayedMonth(QDate newMonth)
{
    showMonthOf(newMonth);
    updateCells();
}

void DatePad::selectDay(QDate date)
{
    if (settings->allowMultipleSelection) {
        // Arrow keys get here through handleKey() as well, so holding Shift while pressing them
        // also adds a range.
        const auto modifiers = QGuiApplication::keyboardModifiers();
        auto &ranges = settings->selectedRanges;
        // selectedDay is still the previous day here, which is why the base class is called last.
        // Shift+click on 4 May after 10 May adds 4 to 10 May.
        if ((modifiers & Qt::ShiftModifier) && selectedDay.isValid()) // adds all days from the last selected one
            ranges.append({std::min(selectedDay, date), std::max(selectedDay, date)});
        else if ((modifiers & Qt::ControlModifier) && settings->allowDisjointSelection)
            ranges.append({date, date});
        else
            ranges = {{date, date}};
    }
    CalendarPad::selectDay(date);
}

void DatePad::updateHeader()
{
    previousYearButton->setVisible(settings->yearNavigationEnabled);
    nextYearButton->setVisible(settings->yearNavigationEnabled);
    title->setText(monthTitle(firstOfDisplayedMonth, *settings));
    grid->setHeaders(weekdayHeaders(settings->firstDayOfWeek, settings->dayNames));
}

QList<CalendarOrClockCell> DatePad::makeCells() const
{
    return makeDayCellsOfMonth(firstOfDisplayedMonth, *settings, selectedDay);
}

void DatePad::moveByMonths(int months)
{
    const QDate newMonth = firstOfDisplayedMonth.addMonths(months);
    // Refuses the move instead of leaving it to showMonthOf(), whose limit on the year would turn
    // a step from December 2100 to January 2101 into a jump back to January 2100.
    const bool isYearAllowed = newMonth.year() >= settings->minYear && newMonth.year() <= settings->maxYear;
    const auto &[firstDay, lastDay] = settings->selectableRange;
    // True if the whole new month ends before the first selectable day. If that is 15 May, April
    // is before the range (1 May <= 15 May), but May isn't (1 June > 15 May).
    const bool isBeforeRange = firstDay.isValid() && newMonth.addMonths(1) <= firstDay;
    const bool isAfterRange = lastDay.isValid() && newMonth > lastDay;
    // If the displayed month is outside of the range, the user can still move towards it.
    const bool movesAwayFromRange = months < 0 ? isBeforeRange : isAfterRange;
    if (isYearAllowed && !movesAwayFromRange)
        setDisplayedMonth(newMonth);
}

bool DatePad::handleKey(int key)
{
    const bool hasYearKeys = settings->yearNavigationEnabled;
    // Paging leaves the selected day unchanged. These keys count as handled even if moveByMonths()
    // refuses to move.
    if (key == Qt::Key_PageUp || key == Qt::Key_PageDown)
        moveByMonths(key == Qt::Key_PageUp ? -1 : 1);
    else if (hasYearKeys && key == Qt::Key_Minus)
        moveByMonths(-12);
    else if (hasYearKeys && (key == Qt::Key_Plus || key == Qt::Key_Equal)) // = is the + key without Shift
        moveByMonths(12);
    else
        return CalendarPad::handleKey(key);
    return true;
}

RangeDatePad::RangeDatePad(QWidget *parent)
    : CalendarPad(parent)
{
    Column{grid}.attachTo(this);
    // The headers depend only on the language, not on the visible days, so they are set here and
    // not in updateHeader().
    callNowAndOnLanguageChange(this, [this] {
        grid->setHeaders(weekdayHeaders());
        updateCells();
    });
}

void RangeDatePad::setVisibleDays(QDate newStart, int newDays)
{
    // An invalid start means today. The selected day is kept even if it is no longer visible; the
    // next arrow key then selects today or the first visible day.
    start = newStart.isValid() ? newStart : QDate::currentDate();
    days = newDays;
    updateCells();
}
