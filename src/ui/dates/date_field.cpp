#include "ui/dates/date_field.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "ui/dates/date_time_input.h"
#include "ui/dates/time_chooser.h"
#include "ui/forms/refusal.h"
#include "ui/theme/theme.h"

#include <QKeyEvent>

MaskedField::MaskedField(const QString &format, const DropPolicy &policy, QWidget *parent)
    : DropField(new DateTimeInput(format), policy, parent)
    , input(static_cast<DateTimeInput *>(edit))
    , usualFormat(format)
{
    // The button stands in the frame's own margin: of a date every digit counts.
    input->setTextMargins(0, 0, -Theme::size(Theme::Gap), 0);
    connect(input, &QLineEdit::textEdited, this, [this] {
        edited = true;
        acceptField(this);
        if (isDropDownOpen())
            showInPanel(selectedDate());
    });
}

QDateTime MaskedField::typed() const
{
    const auto text = input->meant();
    if (parseFunction)
        return parseFunction(value, text, formatString());
    const auto date = input->mask().read(text, value);
    // 1231 in place of the year: it was left out.
    return input->mask().has(DateParts::Year) && date.date().year() < 1900 ? QDateTime() : date;
}

bool MaskedField::isOnlyYearTyped() const { return input->typedUntil() == input->mask().caretAt(4); }

// An hour that was there is needed.
bool MaskedField::isEmptied() const
{
    return input->isBlank() && (input->mask().has(DateParts::Day) || !value.isValid());
}

QDateTime MaskedField::selectedDate() const
{
    const auto date = edited ? typed() : value;
    return date.isValid() || isEmptied() ? date : value;
}

QString MaskedField::fault() const
{
    const bool isRead = !edited || input->mask().has(DateParts::Day) || typed().isValid() || isEmptied();
    return isRead ? QString() : Language::text("Invalid_date_validate");
}

void MaskedField::setSelectedDate(const QDateTime &date)
{
    const auto kept = input->mask().has(DateParts::Second) ? date : scrubDateTimeValue(date);
    // What was refused stands there as long as it isn't another record's, though the hour comes to another day.
    if (property("error").toBool() && !fault().isEmpty() && input->mask().write(kept) == input->mask().write(value)) {
        value = kept;
        return;
    }
    const bool same = !edited && kept == value;
    edited = false;
    value = kept;
    former = {};
    const auto before = text();
    input->setText(labelFunction ? labelFunction(value) : input->mask().write(value));
    // An hour that only comes to another day hasn't been typed anew.
    text() == before ? acceptValue(this) : acceptField(this);
    if (isDropDownOpen())
        showInPanel(value);
    if (!same)
        Q_EMIT selectedDateChanged();
}

void MaskedField::take(const QDateTime &date)
{
    acceptField(this);
    const auto before = value;
    setSelectedDate(date);
    if (value != before)
        Q_EMIT changed();
}

bool MaskedField::settle(bool leaving)
{
    const bool isTyped = input->isTyping();
    input->finish();
    if (!edited) {
        if (isTyped) // the same as stands there, in place of what was refused
            acceptField(this);
        return true;
    }
    const auto date = typed();
    const bool readable = date.isValid() || isEmptied();
    if (!readable && !leaving)
        return refuseField(this, "Invalid_date_validate");
    if (const auto why = fault(); !why.isEmpty()) {
        markField(this, why);
        return false;
    }
    const auto before = value.isValid() ? value : former; // a slip may follow another one
    take(date);
    if (readable)
        return true;
    former = before;
    refuseLeft(this, Language::text("Invalid_date_validate"), [this] {
        if (!former.isValid())
            return Language::text("Invalid_date_validate");
        take(QDateTime(former)); // or the next save has none
        return Language::text("date_is_former");
    });
    return false;
}

QString MaskedField::formatString() const { return input->mask().format(); }

void MaskedField::setFormatString(const QString &format)
{
    const auto date = selectedDate();
    input->setFormatString(format.isEmpty() ? usualFormat : format);
    setSelectedDate(date);
}

void MaskedField::setLabelFunction(const std::function<QString(const QDateTime &date)> &function)
{
    const auto date = selectedDate();
    labelFunction = function;
    setSelectedDate(date);
}

// What follows from a typed date, such as the nights, shows with the panel.
void MaskedField::opening()
{
    if (edited && typed().isValid())
        settle(false);
    showInPanel(selectedDate());
}

bool MaskedField::keyPress(QKeyEvent *event)
{
    // Enter may start what the dialog is for, which needs the date.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        return !settle(false);
    const bool isTyped = input->isTyping() && !event->text().isEmpty() && event->text().front().isPrint();
    if (!isDropDownOpen() || isTyped || (event->modifiers() & (Qt::AltModifier | Qt::MetaModifier)))
        return false;
    const auto chosen = pressInPanel(event->key());
    if (chosen && *chosen != selectedDate())
        take(*chosen);
    return chosen.has_value();
}

DayField::DayField(QWidget *parent, DropPolicy::Button button)
    : MaskedField("YYYY-MM-DD", {.icon = "calendar", .button = button, .sparesFields = true}, parent)
{}

QWidget *DayField::makePanel()
{
    pad = makePad();
    connect(pad, &DayPad::picked, this, [this](QDate day) {
        take(dateOf(day));
        picked();
    });
    return pad;
}

std::optional<QDateTime> DayField::pressInPanel(int key)
{
    const QDate before = pad->selectedDate();
    if (!pad->press(key))
        return {};
    return pad->selectedDate() == before ? selectedDate() : dateOf(pad->selectedDate());
}

// A picked day begins at midnight, unless the field shows a time.
QDateTime DayField::dateOf(QDate day) const
{
    const auto date = selectedDate();
    return date.isValid() && formatString().contains("JJ") ? momentAt(day, date.time()) : day.startOfDay();
}

void DateField::followBizDate()
{
    setSelectedDate(DateUtils::bizDate);
    bizDate = DateUtils::bizDate.addNotifier([this, shown = selectedDate()]() mutable {
        if (selectedDate() == shown)
            setSelectedDate(DateUtils::bizDate);
        shown = DateUtils::bizDate;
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

void RangeDateField::opening()
{
    static_cast<RangeDatePad *>(pad)->setWindow(startDate, days);
    DayField::opening();
}

TimeField::TimeField(QWidget *parent)
    : MaskedField("JJ:NN", {.icon = "clock"}, parent)
{
    showWhenFocusIn = autoSetFocus = false;
}

QWidget *TimeField::makePanel()
{
    chooser = new TimeChooser;
    connect(chooser, &TimeChooser::picked, this, [this](QTime time, bool done) {
        take(at(time));
        if (done)
            picked();
    });
    return chooser;
}

void TimeField::showInPanel(const QDateTime &date) { chooser->setTime(date.time()); }

std::optional<QDateTime> TimeField::pressInPanel(int key)
{
    if (!chooser->press(key))
        return {};
    return at(chooser->time());
}

QDateTime TimeField::at(QTime time) const
{
    const auto date = selectedDate();
    return momentAt(date.isValid() ? date.date() : QDate::currentDate(), time);
}

DateField *birthdayField()
{
    auto *birth = new DateField;
    birth->yearNavigationEnabled = true;
    birth->usualDate = {QDate::currentDate().year() - 35, 1, 1};
    const auto born = [] { return DateRange{{1900, 1, 1}, QDate::currentDate()}; };
    birth->selectableRange = born();
    birth->parseFunction = [born](const QDateTime &base, const QString &text, const QString &format) {
        const auto date = DateField::stringToDate(base, text, format);
        return born().contains(date.date()) ? date : QDateTime(); // who is born today may come while the field stands
    };
    return birth;
}

QWidget *DateFieldEditor(QWidget *parent, const QVariant &) { return new DateField(parent); }
