#include "ui/dates/date_inputs.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "local/options.h"
#include "ui/forms/field_table.h"
#include "ui/input/type_ahead.h"

#include <QKeyEvent>

LightDateInput::LightDateInput(QWidget *parent)
    : DropField(new QLineEdit, {.icon = "calendar", .button = DropDownPolicy::Opens, .avoidsCoveringFields = true},
                parent)
{
    setEditable(false); // the user can't type a date, but only pick one in the calendar
    setFormatString(DateUtils::dateformat);
}

void LightDateInput::setFormatString(const QString &newFormat)
{
    format = newFormat;
    updateText();
}

void LightDateInput::updateText() { edit->setText(DateUtils::format(selectedDate(), format)); }

void LightDateInput::setSelectedDate(const QDateTime &date)
{
    const QDate previousDay = day;
    day = date.isValid() ? date.date() : QDate::currentDate(); // the field is never empty
    updateText();
    if (isDropDownOpen())
        calendarPad->setSelectedDate(day);
    if (day != previousDay)
        Q_EMIT selectedDateChanged();
}

void LightDateInput::applyUserValue(QDate newDay)
{
    clearFieldError(this); // the error disappears even if the user picks the day that is already selected
    const QDate previousDay = day;
    setSelectedDate(newDay.startOfDay());
    if (day != previousDay)
        Q_EMIT changedByUser();
}

QWidget *LightDateInput::createDropDownPanel()
{
    calendarPad = new RangeDatePad;
    connect(calendarPad, &RangeDatePad::dayClicked, this, [this](QDate day) {
        applyUserValue(day);
        closeAndMoveOnUnlessPickedByKey();
    });
    return calendarPad;
}

void LightDateInput::fillDropDown()
{
    calendarPad->setVisibleDays(startDate, days);
    calendarPad->setSelectedDate(day);
}

bool LightDateInput::handleKeyPress(QKeyEvent *event)
{
    const auto text = event->text();
    const bool hasModifier = event->modifiers() & ~Qt::KeypadModifier;
    const bool isDigitTyped = text.size() == 1 && text[0].isDigit() && !hasModifier;
    if (!isReadOnly() && (isDigitTyped || event->matches(QKeySequence::Paste))) {
        // The error stays until the user picks a day, because the field still contains the previous one.
        rejectFieldAfterLeaving(this, Language::text("day_is_picked"));
        const QString noFurtherMessage;
        TypeAhead::ignoreKeysUntilPause(noFurtherMessage); // ignores the rest of the typed date
        closeDropDown(); // otherwise, the Enter after the typed date would select a day in the calendar
        return true;
    }
    if (hasModifier)
        return false;
    if (!isDropDownOpen()) {
        const bool isArrowKey = event->key() >= Qt::Key_Left && event->key() <= Qt::Key_Down; // Left, Up, Right, Down
        if (isArrowKey)
            openDropDown();
        const bool isKeyHandled = isDropDownOpen();
        return isKeyHandled;
    }
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isEnter)
        return calendarPad->handleKey(event->key());
    applyUserValue(calendarPad->selectedDate());
    closeDropDown();
    constexpr bool forwards = true;
    focusNextPrevChild(forwards);
    return true;
}

// Returns the next date with this month and day: 1228 is December 28 of this year or, after that day, of the next.
static QDate findNextDate(int monthAndDay)
{
    // After midnight, guests can still arrive for the previous day, until the hotel closes that business day.
    const auto today = DateUtils::serverTime().date(), businessDay = DateUtils::bizDate.value().date();
    const auto earliestDay = businessDay.isValid() ? std::min(today, businessDay) : today;
    const bool isInNextYear = monthAndDay < earliestDay.month() * 100 + earliestDay.day();
    const int year = isInNextYear ? earliestDay.year() + 1 : earliestDay.year();
    return {year, monthAndDay / 100, monthAndDay % 100};
}

// Returns the number in place of the year, with which the text begins: 2026, or 1228 if the user has typed a month and
// day there.
static int parseYearOrMonthAndDay(const QString &text, const QString &format, bool isRestBlank)
{
    if (isRestBlank) // parseDateParts() doesn't accept a text such as 1228-__-__
        return text.first(4).toInt();
    const auto parts = parseDateParts(text, format);
    return parts ? parts->orZero(DateParts::Year) : 0;
}

// Parses the text of a field for future dates. The user can type 1228 in place of the year, which means the next
// December 28. That is valid only if the user has typed exactly these four digits, and nothing after them.
static QDateTime parseDateWithOptionalYear(const DateField &field, const QDateTime &base, const QString &text,
                                           const QString &format)
{
    const bool isRestBlank = !base.isValid() && field.hasTypedOnlyFourDigits(); // there is no previous date
    const int yearOrMonthAndDay = parseYearOrMonthAndDay(text, format, isRestBlank);
    // A year has up to two digits, such as 27, or is 1900 or later.
    const bool isYear = yearOrMonthAndDay < 100 || yearOrMonthAndDay >= 1900;
    if (isYear)
        return DateField::stringToDate(base, text, format);
    if (!field.hasTypedOnlyFourDigits()) // something follows the month and day
        return {};
    const QDate nextDate = findNextDate(yearOrMonthAndDay);
    if (!nextDate.isValid())
        return {};
    if (isRestBlank)
        return dateTimeAt(nextDate, QTime(0, 0));
    // The user has typed over a previous date, for example 1228-05-06 over 2026-05-06. The rest of the text must still
    // be the same. For the comparison, stringToDate() replaces the year 0000 by the previous one.
    const auto previousDate = DateField::stringToDate(base, "0000" + text.sliced(4), format);
    const bool isRestUnchanged = previousDate.isValid() && previousDate.date() == base.date();
    return isRestUnchanged ? dateTimeAt(nextDate, previousDate.time()) : QDateTime();
}

DateField *makeDateFieldWithOptionalYear()
{
    auto *field = new DateField;
    field->parseFunction = [field](const QDateTime &base, const QString &text, const QString &format) {
        return parseDateWithOptionalYear(*field, base, text, format);
    };
    return field;
}

// The date field of a DateTimeField, which consists of two fields.
DoubleDateField::DoubleDateField(QWidget *parent)
    : DateField(parent)
{
    showWhenFocusIn = false; // the calendar opens only when the user asks for it
    autoSetFocus = false;    // after a click on a day, the focus stays in this field
    parseFunction = [this](const QDateTime &base, const QString &text, const QString &format) {
        const auto date = parseDateWithOptionalYear(*this, base, text, format);
        return selectableRange.contains(date.date()) ? date : QDateTime();
    };
}

DateTimeField::DateTimeField(QWidget *parent)
    : QWidget(parent)
    , ddf(new DoubleDateField)
    , tf(new TimeField)
{
    Row{noMargin, {ddf, 3}, {tf, 2}}.attachTo(this);
    setFocusProxy(ddf);
    connect(ddf, &DropField::changedByUser, this, &DateTimeField::combineDateAndTime);
    connect(tf, &DropField::changedByUser, this, &DateTimeField::combineDateAndTime);
}

QDateTime DateTimeField::selectedDate() const
{
    const auto dayInField = ddf->selectedDate(), timeInField = tf->selectedDate();
    if (!dayInField.isValid() && !timeInField.isValid())
        return value;
    // If one of the fields is empty, that part of the value stays.
    const auto oldValue = value.isValid() ? value : QDate::currentDate().startOfDay();
    const auto &newDay = dayInField.isValid() ? dayInField : oldValue;
    const auto &newTime = timeInField.isValid() ? timeInField : oldValue;
    return dateTimeAt(newDay.date(), newTime.time());
}

void DateTimeField::setSelectedDate(const QDateTime &date)
{
    const auto previousValue = value;
    value = scrubDateTimeValue(date); // without seconds
    ddf->setSelectedDate(value);
    tf->setSelectedDate(value);
    if (value != previousValue)
        Q_EMIT selectedDateChanged();
}

void DateTimeField::setReadOnly(bool readOnly)
{
    // Each of the two fields may also be locked for another reason. Then it stays locked when this reason ends.
    constexpr auto reason = "pair";
    setLocked(ddf, reason, readOnly);
    setLocked(tf, reason, readOnly);
}

// Deletes the fields while this object still exists. A field that loses the focus while it is being deleted emits
// signals, which this object handles.
DateTimeField::~DateTimeField()
{
    delete ddf;
    delete tf;
}

// Combines the date and the time. If a field already has the resulting value, it isn't set again, because it may show
// an invalid text that has to stay.
void DateTimeField::combineDateAndTime()
{
    const auto previousValue = value;
    value = scrubDateTimeValue(selectedDate()); // without seconds
    if (ddf->selectedDate().date() != value.date())
        ddf->setSelectedDate(value);
    const auto shownTime = tf->selectedDate().time();
    if (shownTime.hour() != value.time().hour() || shownTime.minute() != value.time().minute())
        tf->setSelectedDate(value);
    if (value == previousValue)
        return;
    Q_EMIT selectedDateChanged();
    Q_EMIT changedByUser();
}

DateTimeField *makeDateTimeFieldRequiringYear()
{
    auto *field = new DateTimeField;
    auto *dateField = field->ddf;
    dateField->parseFunction = {}; // without it, the field rejects 1231, and accepts days outside the selectableRange
    return field;
}

// With this option, the user can type dates. Otherwise, they can only pick them in a calendar.
bool CDateInput::useFullDate() { return SysOptionUtil::getSysOptionByCatalogItem("system", "use_full_date") == u"Y"; }

CDateInput::CDateInput(bool canUserType, QWidget *parent)
    : QWidget(parent)
    , typeableDateField(canUserType ? makeDateFieldWithOptionalYear() : nullptr)
    , calendarOnlyDateInput(canUserType ? nullptr : new LightDateInput)
{
    if (typeableDateField) {
        typeableDateField->setFormatString(DateUtils::dateformat);
        connect(typeableDateField, &DateField::selectedDateChanged, this, &CDateInput::selectedDateChanged);
    } else {
        connect(calendarOnlyDateInput, &LightDateInput::selectedDateChanged, this, &CDateInput::selectedDateChanged);
    }
    Row{noMargin, field()}.attachTo(this);
    setFocusProxy(field());
    connect(field(), &DropField::changedByUser, this, &CDateInput::changedByUser);
    connect(field(), &DropField::editingFinished, this, &CDateInput::editingFinished);
}

// Deletes the field while this object still exists, like ~DateTimeField().
CDateInput::~CDateInput()
{
    delete typeableDateField;
    delete calendarOnlyDateInput;
}

QDateTime CDateInput::selectedDate() const
{
    return typeableDateField ? typeableDateField->selectedDate() : calendarOnlyDateInput->selectedDate();
}

void CDateInput::setSelectedDate(const QDateTime &date)
{
    if (typeableDateField)
        typeableDateField->setSelectedDate(date);
    else
        calendarOnlyDateInput->setSelectedDate(date);
}

void CDateInput::setSelectableRangeOfDateField(const DateRange &range)
{
    if (typeableDateField)
        typeableDateField->selectableRange = range;
}

void CDateInput::setMinimumDateOfLightDateInput(QDate date)
{
    if (calendarOnlyDateInput)
        calendarOnlyDateInput->startDate = date;
}

// Opens the calendar while the focus is in another field. A field for typed dates opens its calendar only when it gets
// the focus itself.
void CDateInput::openDropDown()
{
    if (calendarOnlyDateInput)
        calendarOnlyDateInput->openWithoutFocus();
}

void CDateInput::closeDropDown()
{
    if (calendarOnlyDateInput)
        calendarOnlyDateInput->closeDropDown();
}
