#include "ui/dates/date_field.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "ui/dates/date_time_input.h"
#include "ui/dates/time_chooser.h"
#include "ui/forms/field_error.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>

MaskedField::MaskedField(const QString &format, const DropPolicy &policy, QWidget *parent)
    : DropField(new DateTimeInput(format), policy, parent)
    , input(static_cast<DateTimeInput *>(edit))
    , defaultFormat(format)
{
    // Lets the button use the margin of the frame. Otherwise, a digit of the date might be cut off.
    input->setTextMargins(0, 0, -Theme::size(Theme::Gap), 0);
    connect(input, &QLineEdit::textEdited, this, [this] {
        isEdited = true;
        clearFieldError(this);
        if (isDropDownOpen())
            showInPanel(selectedDate());
    });
}

QDateTime MaskedField::parseTypedDate() const
{
    const auto text = input->completedText();
    if (parseFunction)
        return parseFunction(value, text, formatString());
    const auto date = input->mask().read(text, value);
    // If the year is something like 1231, the user has probably typed month and day without a year, which isn't a valid
    // date here.
    return input->mask().hasPart(DateParts::Year) && date.date().year() < 1900 ? QDateTime() : date;
}

bool MaskedField::isOnlyYearTyped() const { return input->typedLength() == input->mask().editablePosition(4); }

// Whether the user has emptied the field and that is allowed. A date can be removed; a time can't once it is set.
bool MaskedField::isCleared() const
{
    return input->isBlank() && (input->mask().hasPart(DateParts::Day) || !value.isValid());
}

QDateTime MaskedField::selectedDate() const
{
    const auto date = isEdited ? parseTypedDate() : value;
    return date.isValid() || isCleared() ? date : value;
}

QString MaskedField::fault() const
{
    const bool isReadable =
        !isEdited || input->mask().hasPart(DateParts::Day) || parseTypedDate().isValid() || isCleared();
    return isReadable ? QString() : Language::text("Invalid_date_validate");
}

void MaskedField::setSelectedDate(const QDateTime &date)
{
    const auto newValue = input->mask().hasPart(DateParts::Second) ? date : scrubDateTimeValue(date);
    // Keeps an invalid text that the user has typed if the new value would be displayed like the old one. For example,
    // only the hidden date of a time field has changed.
    if (property("error").toBool() && !fault().isEmpty() &&
        input->mask().write(newValue) == input->mask().write(value)) {
        value = newValue;
        return;
    }
    const bool isUnchanged = !isEdited && newValue == value;
    isEdited = false;
    value = newValue;
    previousValue = {};
    const auto before = text();
    input->setText(labelFunction ? labelFunction(value) : input->mask().write(value));
    // If the text hasn't changed, the error stays, because the user hasn't corrected the text. For example, a time
    // field may only have got another date.
    text() == before ? clearValueError(this) : clearFieldError(this);
    if (isDropDownOpen())
        showInPanel(value);
    if (!isUnchanged)
        Q_EMIT selectedDateChanged();
}

void MaskedField::applyUserValue(const QDateTime &date)
{
    clearFieldError(this);
    const auto before = value;
    setSelectedDate(date);
    if (value != before)
        Q_EMIT changed();
}

bool MaskedField::commitTypedDate(bool isLeaving)
{
    const bool isTyped = input->isTyping();
    input->finish();
    if (!isEdited) {
        if (isTyped) // the user has typed the current value again, which corrects an error
            clearFieldError(this);
        return true;
    }
    const auto date = parseTypedDate();
    const bool isValid = date.isValid() || isCleared();
    if (!isValid && !isLeaving)
        return rejectField(this, "Invalid_date_validate");
    if (const auto error = fault(); !error.isEmpty()) {
        markInvalid(this, error);
        return false;
    }
    // If the field is already empty because of an invalid text, the last valid value is used.
    const auto before = value.isValid() ? value : previousValue;
    applyUserValue(date);
    if (isValid)
        return true;
    previousValue = before;
    rejectLeftField(this, Language::text("Invalid_date_validate"), [this] {
        if (!previousValue.isValid())
            return Language::text("Invalid_date_validate");
        // Restores the last valid date; otherwise the next save would store an empty one.
        applyUserValue(QDateTime(previousValue));
        return Language::text("date_is_former");
    });
    return false;
}

QString MaskedField::formatString() const { return input->mask().format(); }

void MaskedField::setFormatString(const QString &format)
{
    const auto date = selectedDate();
    input->setFormatString(format.isEmpty() ? defaultFormat : format);
    setSelectedDate(date);
}

void MaskedField::setLabelFunction(const std::function<QString(const QDateTime &date)> &function)
{
    const auto date = selectedDate();
    labelFunction = function;
    setSelectedDate(date);
}

// A valid date that the user has typed is accepted before the panel opens. So other fields that depend on it, such as
// the number of nights, are already updated.
void MaskedField::fillPanel()
{
    if (isEdited && parseTypedDate().isValid())
        commitTypedDate(false);
    showInPanel(selectedDate());
}

bool MaskedField::keyPress(QKeyEvent *event)
{
    // The same key press may also press the default button of the dialog, so the date has to be accepted first.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        return !commitTypedDate(false);
    const bool isTyped = input->isTyping() && !event->text().isEmpty() && event->text().front().isPrint();
    if (!isDropDownOpen() || isTyped || (event->modifiers() & (Qt::AltModifier | Qt::MetaModifier)))
        return false;
    const auto chosen = handlePanelKey(event->key());
    if (chosen && *chosen != selectedDate())
        applyUserValue(*chosen);
    return chosen.has_value();
}

DayField::DayField(QWidget *parent, DropPolicy::Button button)
    : MaskedField("YYYY-MM-DD", {.icon = "calendar", .button = button, .avoidsFields = true}, parent)
{}

QWidget *DayField::makePanel()
{
    pad = makePad();
    connect(pad, &DayPad::picked, this, [this](QDate day) {
        applyUserValue(toDateTime(day));
        picked();
    });
    return pad;
}

std::optional<QDateTime> DayField::handlePanelKey(int key)
{
    const QDate before = pad->selectedDate();
    if (!pad->handleKey(key))
        return {};
    return pad->selectedDate() == before ? selectedDate() : toDateTime(pad->selectedDate());
}

// Combines the picked day with midnight, or with the current time if the field shows one.
QDateTime DayField::toDateTime(QDate day) const
{
    const auto date = selectedDate();
    return date.isValid() && formatString().contains("JJ") ? dateTimeAt(day, date.time()) : day.startOfDay();
}

void DateField::followBizDate()
{
    setSelectedDate(DateUtils::bizDate);
    bizDate = DateUtils::bizDate.addNotifier([this, lastBizDate = selectedDate()]() mutable {
        if (selectedDate() == lastBizDate)
            setSelectedDate(DateUtils::bizDate);
        lastBizDate = DateUtils::bizDate;
    });
}

QDateTime DateField::stringToDate(const QDateTime &base, const QString &text, const QString &format)
{
    return DateMask(format).read(text, base);
}

QString DateField::dateToString(const QDateTime &date, const QString &format) { return DateMask(format).write(date); }

RangeDateField::RangeDateField(QWidget *parent)
    : DayField(parent, DropPolicy::Opens)
{
    autoSetFocus = false;
}

DayPad *RangeDateField::makePad()
{
    auto *days = new RangeDatePad;
    connect(days, &DayPad::picked, this, [this](QDate day) {
        if (selectedDate() == day.startOfDay())
            Q_EMIT changed();
    });
    return days;
}

void RangeDateField::fillPanel()
{
    static_cast<RangeDatePad *>(pad)->setWindow(startDate, days);
    DayField::fillPanel();
}

TimeField::TimeField(QWidget *parent)
    : MaskedField("JJ:NN", {.icon = "clock"}, parent)
{
    showWhenFocusIn = autoSetFocus = false;
}

QWidget *TimeField::makePanel()
{
    clockPanel = new TimeChooser;
    connect(clockPanel, &TimeChooser::picked, this, [this](QTime time, bool done) {
        applyUserValue(withTime(time));
        if (done)
            picked();
    });
    return clockPanel;
}

void TimeField::showInPanel(const QDateTime &date) { clockPanel->setTime(date.time()); }

std::optional<QDateTime> TimeField::handlePanelKey(int key)
{
    if (!clockPanel->handleKey(key))
        return {};
    return withTime(clockPanel->time());
}

QDateTime TimeField::withTime(QTime time) const
{
    const auto date = selectedDate();
    return dateTimeAt(date.isValid() ? date.date() : QDate::currentDate(), time);
}

DateField *makeBirthdayField()
{
    auto *birth = new DateField;
    birth->yearNavigationEnabled = true;
    birth->initialDate = {QDate::currentDate().year() - 35, 1, 1};
    const auto validRange = [] { return DateRange{{1900, 1, 1}, QDate::currentDate()}; };
    birth->selectableRange = validRange();
    birth->parseFunction = [validRange](const QDateTime &base, const QString &text, const QString &format) {
        const auto date = DateField::stringToDate(base, text, format);
        // Computed again, because the program may run for several days.
        return validRange().contains(date.date()) ? date : QDateTime();
    };
    return birth;
}

QWidget *DateFieldEditor(QWidget *parent, const QVariant &) { return new DateField(parent); }
