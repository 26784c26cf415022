#include "ui/dates/date_field.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "ui/dates/date_time_input.h"
#include "ui/dates/time_chooser.h"
#include "ui/forms/field_error.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>

MaskedDateField::MaskedDateField(const QString &format, const DropDownPolicy &policy, QWidget *parent)
    : DropField(new DateTimeInput(format), policy, parent)
    , input(static_cast<DateTimeInput *>(edit))
    , defaultFormat(format)
{
    // A negative margin extends the text towards the button. Otherwise, a digit of the date might be cut off.
    input->setTextMargins(0, 0, -Theme::size(Theme::Gap), 0);
    connect(input, &QLineEdit::textEdited, this, [this] {
        hasUncommittedText = true;
        clearFieldError(this);
        if (isDropDownOpen())
            showValueInDropDown(selectedDate());
    });
}

QDateTime MaskedDateField::parseTypedDate() const
{
    const auto text = input->completedText();
    if (parseFunction)
        return parseFunction(value, text, formatString());
    const auto date = input->mask().parseDate(text, value);
    // If the year is something like 1231, the user has probably typed month and day without a year, which isn't a valid
    // date here.
    const bool isYearMissing = input->mask().hasPart(DateParts::Year) && date.date().year() < 1900;
    return isYearMissing ? QDateTime() : date;
}

bool MaskedDateField::hasTypedOnlyFourDigits() const
{
    const int positionAfterFourDigits = input->mask().findEditablePositionFrom(4); // a separator may follow them
    return input->typedLength() == positionAfterFourDigits;
}

// Whether the field is empty, and that is allowed. The user can remove a date, but not a time that was already set.
bool MaskedDateField::hasValidEmptyText() const
{
    return input->isBlank() && (input->mask().hasPart(DateParts::Day) || !value.isValid());
}

QDateTime MaskedDateField::selectedDate() const
{
    if (!hasUncommittedText)
        return value;
    const auto typedDate = parseTypedDate();
    const bool isTextValid = typedDate.isValid() || hasValidEmptyText();
    return isTextValid ? typedDate : value;
}

QString MaskedDateField::fault() const
{
    const bool isTimeField = !input->mask().hasPart(DateParts::Day);
    const bool isTimeInvalid = isTimeField && hasUncommittedText && !parseTypedDate().isValid() && !hasValidEmptyText();
    return isTimeInvalid ? Language::text("Invalid_date_validate") : QString();
}

void MaskedDateField::setSelectedDate(const QDateTime &date)
{
    const auto newValue = input->mask().hasPart(DateParts::Second) ? date : scrubDateTimeValue(date);
    // A time field also has a date, which it doesn't display. If only that changes, an invalid time that the user has
    // typed stays.
    const bool isErrorShown = property("error").toBool();
    const bool hasInvalidTime = isErrorShown && !fault().isEmpty();
    const bool isDisplayedValueUnchanged = input->mask().formatDate(newValue) == input->mask().formatDate(value);
    if (hasInvalidTime && isDisplayedValueUnchanged) {
        value = newValue;
        return;
    }
    const bool isUnchanged = !hasUncommittedText && newValue == value;
    hasUncommittedText = false;
    value = newValue;
    valueBeforeInvalidText = {};
    showValueAsText();
    if (isDropDownOpen())
        showValueInDropDown(value);
    if (!isUnchanged)
        Q_EMIT selectedDateChanged();
}

void MaskedDateField::showValueAsText()
{
    const auto previousText = text();
    input->setText(formatFunction ? formatFunction(value) : input->mask().formatDate(value));
    const bool isTypedTextReplaced = text() != previousText;
    if (isTypedTextReplaced)
        clearFieldError(this);
    else
        clearErrorFromSaving(this); // an error about the typed text stays
}

void MaskedDateField::applyUserValue(const QDateTime &date)
{
    clearFieldError(this);
    const auto oldValue = value;
    setSelectedDate(date);
    Q_EMIT enteredByUser();
    if (value != oldValue)
        Q_EMIT changedByUser();
}

bool MaskedDateField::commitTypedDate(InvalidDateHandling handling)
{
    const bool wasTyping = input->isTyping();
    input->finishTyping();
    if (!hasUncommittedText) {
        if (wasTyping) { // the user has typed the current value again, which corrects an error
            clearFieldError(this);
            Q_EMIT enteredByUser();
        }
        return true;
    }
    const auto date = parseTypedDate();
    const bool isValid = date.isValid() || hasValidEmptyText();
    if (isValid) {
        applyUserValue(date);
        return true;
    }
    if (handling == KeepInvalidDate) {
        rejectField(this, "Invalid_date_validate");
        return false;
    }
    const auto errorOfTimeField = fault();
    if (!errorOfTimeField.isEmpty()) { // unlike an invalid date, an invalid time stays in the field
        markFieldInvalid(this, errorOfTimeField);
        return false;
    }
    // If an earlier invalid text has already emptied the field, the last valid value is older.
    const auto lastValidValue = value.isValid() ? value : valueBeforeInvalidText;
    applyUserValue(date); // empties the field, because the date is invalid
    valueBeforeInvalidText = lastValidValue;
    rejectFieldAfterLeaving(this, Language::text("Invalid_date_validate"), [this] { return restoreLastValidDate(); });
    return false;
}

// Called when the focus returns to the field, which was emptied because of an invalid text. Without the last valid
// date, the next save would store an empty one. Returns the message for the user.
QString MaskedDateField::restoreLastValidDate()
{
    const auto lastValidDate = valueBeforeInvalidText;
    if (!lastValidDate.isValid())
        return Language::text("Invalid_date_validate");
    applyUserValue(lastValidDate);
    return Language::text("date_is_former"); // "The date typed here wasn't valid. This is the previous one."
}

QString MaskedDateField::formatString() const { return input->mask().format(); }

void MaskedDateField::setFormatString(const QString &format)
{
    const auto date = selectedDate();
    input->setFormatAndClearText(format.isEmpty() ? defaultFormat : format);
    setSelectedDate(date);
}

void MaskedDateField::setFormatFunction(const std::function<QString(const QDateTime &date)> &function)
{
    const auto date = selectedDate();
    formatFunction = function;
    setSelectedDate(date);
}

// A valid date that the user has typed is accepted before the panel opens. So other fields that depend on it, such as
// the number of nights, are already updated.
void MaskedDateField::fillDropDown()
{
    if (hasUncommittedText && parseTypedDate().isValid())
        commitTypedDate(KeepInvalidDate);
    showValueInDropDown(selectedDate());
}

bool MaskedDateField::handleKeyPress(QKeyEvent *event)
{
    // The same key press may also press the default button of the dialog, so the date has to be accepted first.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        return !commitTypedDate(KeepInvalidDate);
    const bool isCharacter = !event->text().isEmpty() && event->text().front().isPrint();
    const bool continuesTyping = input->isTyping() && isCharacter;
    const bool isShortcut = event->modifiers() & (Qt::AltModifier | Qt::MetaModifier);
    if (!isDropDownOpen() || continuesTyping || isShortcut)
        return false;
    const auto selectedByKey = handlePanelKey(event->key());
    if (selectedByKey && *selectedByKey != selectedDate())
        applyUserValue(*selectedByKey);
    return selectedByKey.has_value();
}

CalendarField::CalendarField(QWidget *parent, DropDownPolicy::ButtonAction button)
    : MaskedDateField("YYYY-MM-DD", {.icon = "calendar", .button = button, .avoidsCoveringFields = true}, parent)
{}

QWidget *CalendarField::createDropDownPanel()
{
    calendarPad = makeCalendarPad();
    connect(calendarPad, &CalendarPad::dayClicked, this, [this](QDate day) {
        applyUserValue(dayWithFieldTime(day));
        closeAndMoveOnUnlessPickedByKey();
    });
    return calendarPad;
}

std::optional<QDateTime> CalendarField::handlePanelKey(int key)
{
    const QDate previousDay = calendarPad->selectedDate();
    if (!calendarPad->handleKey(key))
        return {};
    const QDate newDay = calendarPad->selectedDate();
    const bool hasOnlyTurnedPage = newDay == previousDay;
    return hasOnlyTurnedPage ? selectedDate() /* unchanged */ : dayWithFieldTime(newDay);
}

// Combines the picked day with the time that is already in the field. If the field shows no time, uses midnight.
QDateTime CalendarField::dayWithFieldTime(QDate day) const
{
    const auto date = selectedDate();
    const bool showsTime = formatString().contains("JJ"); // the hour
    return date.isValid() && showsTime ? dateTimeAt(day, date.time()) : day.startOfDay();
}

void DateField::syncWithBusinessDate()
{
    setSelectedDate(DateUtils::bizDate);
    const auto handleNewBusinessDate = [this, previousBusinessDate = selectedDate()]() mutable {
        const bool hasUserSelectedOtherDate = selectedDate() != previousBusinessDate;
        if (!hasUserSelectedOtherDate)
            setSelectedDate(DateUtils::bizDate);
        previousBusinessDate = DateUtils::bizDate;
    };
    businessDateConnection = DateUtils::bizDate.addNotifier(handleNewBusinessDate);
}

QDateTime DateField::stringToDate(const QDateTime &base, const QString &text, const QString &format)
{
    return DateMask(format).parseDate(text, base);
}

QString DateField::dateToString(const QDateTime &date, const QString &format)
{
    return DateMask(format).formatDate(date);
}

RangeDateField::RangeDateField(QWidget *parent)
    : CalendarField(parent, DropDownPolicy::Opens)
{
    autoSetFocus = false; // after a click on a day, the focus stays in this field
}

CalendarPad *RangeDateField::makeCalendarPad()
{
    auto *rangePad = new RangeDatePad;
    // CalendarField connects its own handler later, so this one still finds the previous day in the field.
    connect(rangePad, &CalendarPad::dayClicked, this, [this](QDate day) {
        const bool isAlreadySelected = selectedDate() == day.startOfDay();
        if (isAlreadySelected) // for another day, applyUserValue() emits the signal
            Q_EMIT changedByUser();
    });
    return rangePad;
}

void RangeDateField::fillDropDown()
{
    auto *rangePad = static_cast<RangeDatePad *>(calendarPad); // see makeCalendarPad()
    rangePad->setVisibleDays(startDate, days);
    CalendarField::fillDropDown();
}

TimeField::TimeField(QWidget *parent)
    : MaskedDateField("JJ:NN", {.icon = "clock"}, parent) // hour and minute
{
    showWhenFocusIn = false; // the clock opens only when the user asks for it
    autoSetFocus = false;    // after a click in the clock, the focus stays in this field
}

QWidget *TimeField::createDropDownPanel()
{
    clockPanel = new TimeChooser;
    connect(clockPanel, &TimeChooser::timeClicked, this,
            [this](QTime time) { applyUserValue(selectedDateWithTime(time)); });
    // After a click on an hour, the clock stays open, because the minute is still missing.
    connect(clockPanel, &TimeChooser::minuteClicked, this, [this] { closeAndMoveOnUnlessPickedByKey(); });
    return clockPanel;
}

void TimeField::showValueInDropDown(const QDateTime &date) { clockPanel->setTime(date.time()); }

std::optional<QDateTime> TimeField::handlePanelKey(int key)
{
    if (!clockPanel->handleKey(key))
        return {};
    return selectedDateWithTime(clockPanel->time());
}

QDateTime TimeField::selectedDateWithTime(QTime time) const
{
    const auto date = selectedDate();
    return dateTimeAt(date.isValid() ? date.date() : QDate::currentDate(), time);
}

DateField *makeBirthdayField()
{
    auto *field = new DateField;
    field->yearNavigationEnabled = true;
    field->initiallyShownDate = {QDate::currentDate().year() - 35, 1, 1};
    const auto validRange = [] { return DateRange{{1900, 1, 1}, QDate::currentDate()}; };
    field->selectableRange = validRange(); // for the calendar; a typed date is checked below
    field->parseFunction = [validRange](const QDateTime &base, const QString &text, const QString &format) {
        const auto date = DateField::stringToDate(base, text, format);
        // The valid range is computed again for each date, because the program may run for several days.
        return validRange().contains(date.date()) ? date : QDateTime();
    };
    return field;
}
