#include "ui/forms/field_table.h"

#include "base/callback.h"
#include "base/record.h"
#include "base/rows.h"
#include "hotel/staff/session.h"
#include "remote/call_context.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/edit_mask_input.h"
#include "ui/forms/control.h"
#include "ui/forms/step_form.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QScopedValueRollback>
#include <span>

namespace {

constexpr auto lockReasonsProperty = "locks";

// Whether a range ends before it begins. If one of the values is missing, the range is valid. With `isByDay`, the times
// of the values are ignored.
bool isRangeReversed(const QVariant &from, const QVariant &to, bool isByDay)
{
    const bool isRangeOfDates = from.metaType() == QMetaType::fromType<QDateTime>();
    if (!isRangeOfDates) {
        const bool isComplete = !from.toString().isEmpty() && !to.toString().isEmpty();
        return isComplete && QVariant::compare(from, to) == QPartialOrdering::Greater;
    }
    const auto begin = from.toDateTime(), end = to.toDateTime();
    if (!begin.isValid() || !end.isValid())
        return false;
    if (isByDay)
        return end.date() < begin.date();
    return end <= begin; // a range with times must not be empty
}

// Returns the control itself if it is a DateField, the DateField of a CDateInput, or null.
DateField *findDateFieldInControl(QWidget *control)
{
    auto *input = qobject_cast<CDateInput *>(control);
    return input ? input->typeableDateField : qobject_cast<DateField *>(control);
}

// Sets whether Tab focuses the line edits of a control. If not, the user can still click them to copy their text.
void setTabStop(QWidget *control, bool isStop)
{
    QWidgetList textWidgets;
    for (auto *line : control->findChildren<QLineEdit *>()) {
        if (isStop && isLocked(line->parentWidget())) // this part of the control was locked separately
            continue;
        textWidgets << line;
    }
    if (qobject_cast<QLineEdit *>(control) || qobject_cast<QPlainTextEdit *>(control))
        textWidgets << control;
    for (auto *text : std::as_const(textWidgets))
        text->setFocusPolicy(isStop ? Qt::StrongFocus : Qt::ClickFocus);
}

// Sets the name that screen readers announce. The focus may be in a part of the control, such as the time beside a
// date.
void setAccessibleNames(QWidget *control, const QString &caption)
{
    if (caption.isEmpty())
        return;
    callNowAndOnLanguageChange(control, [=] {
        const auto name = captionWithoutColon(caption);
        const auto parts = control->findChildren<QWidget *>() << control;
        for (auto *part : parts)
            if (part->focusPolicy() != Qt::NoFocus && !qobject_cast<QAbstractButton *>(part))
                part->setAccessibleName(name);
    });
}

} // namespace

void setLocked(QWidget *control, const QByteArray &reason, bool locked)
{
    auto reasons = control->property(lockReasonsProperty).value<QList<QByteArray>>();
    const bool wasLocked = !reasons.isEmpty();
    reasons.removeAll(reason);
    if (locked)
        reasons << reason;
    control->setProperty(lockReasonsProperty, QVariant::fromValue(reasons));
    const bool isLockedNow = !reasons.isEmpty();
    if (isLockedNow == wasLocked)
        return;
    // A locked spin box is disabled, although it could be read-only.
    const bool usesReadOnly =
        control->metaObject()->indexOfProperty("readOnly") >= 0 && !qobject_cast<QAbstractSpinBox *>(control);
    if (!usesReadOnly)
        return control->setEnabled(!isLockedNow);
    control->setProperty("readOnly", isLockedNow);
    setTabStop(control, !isLockedNow);
}

bool isLocked(const QWidget *control)
{
    return !control->property(lockReasonsProperty).value<QList<QByteArray>>().isEmpty();
}

namespace {

// A caption between two fields, such as "to". It is hidden together with the second one.
class CaptionBetweenFields : public ElidedLabel
{
public:
    CaptionBetweenFields(const char *caption, QWidget *field)
    {
        setCaption(this, caption);
        field->installEventFilter(this);
        // isHidden() is also true for a new widget whose window hasn't been shown yet.
        const bool isHiddenByProgram = field->isHidden() && field->testAttribute(Qt::WA_WState_ExplicitShowHide);
        if (isHiddenByProgram)
            hide();
    }

protected:
    bool eventFilter(QObject *field, QEvent *event) override
    {
        if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent)
            setHidden(static_cast<QWidget *>(field)->isHidden());
        return false;
    }
};

} // namespace

std::function<QString(const QVariant &)> required(const char *reason)
{
    return [reason](const QVariant &value) {
        const bool isNumber = value.typeId() == QMetaType::Double || value.typeId() == QMetaType::Int;
        // The text "-" has the value NaN. It isn't greater than 0 either, so it is rejected, too.
        const bool hasValue = isNumber ? std::abs(value.toDouble()) > 0 : !value.toString().trimmed().isEmpty();
        return hasValue ? QString() : QString(reason);
    };
}

std::function<QString(const QVariant &)> errorUnless(const char *reason, std::function<bool()> isValid)
{
    return [=](const QVariant &) { return isValid() ? QString() : QString(reason); };
}

bool FieldTable::Row::hasCaption() const { return caption && *caption; }

bool FieldTable::Row::isExcludedFromSave() const
{
    const bool isHiddenByRule = rules.isShown && control->isHidden();
    const bool isDisabledByCheckBox = enablingCheckBox && !enablingCheckBox->isChecked();
    return isHiddenByRule || isDisabledByCheckBox;
}

QList<QPointer<FieldTable>> FieldTable::allFieldTables;

// Normally, a widget belongs to the one whose layout contains it. If it isn't in a layout, deletes it with the form.
static void deleteWithFormUnlessInLayout(const FieldTable *form, QWidget *widget)
{
    QObject::connect(form, &QObject::destroyed, widget, [widget] {
        if (!widget->parent())
            delete widget;
    });
}

static void lockWhileUnticked(QWidget *control, const QAbstractButton *checkBox)
{
    const auto updateLock = [control](bool ticked) { setLocked(control, "unticked", !ticked); };
    QObject::connect(checkBox, &QAbstractButton::toggled, control, updateLock);
    updateLock(checkBox->isChecked());
}

FieldTable::FieldTable(QObject *owner, const QList<FormField> &fields)
    : QObject(owner)
{
    allFieldTables.removeAll(nullptr);
    allFieldTables << this;
    rows.reserve(fields.size()); // lambdas below keep references to the rows, so these must not move
    for (const auto &field : fields) {
        rows.push_back({field});
        for (auto *widget : {field.control, field.rules.captionWidget})
            if (widget)
                deleteWithFormUnlessInLayout(this, widget);
    }
    const QAbstractButton *enablingCheckBox = nullptr;
    QString caption;
    for (auto &row : rows) {
        // Fields beside each other may share the caption of the first one. A caption widget shows its own text.
        if (!row.rules.isBesidePreviousField || row.hasCaption())
            caption = row.rules.captionWidget ? nullptr : row.caption;
        setAccessibleNames(row.control, caption);
        if (!row.rules.isBesidePreviousField)
            enablingCheckBox = qobject_cast<QAbstractButton *>(row.rules.captionWidget);
        if (enablingCheckBox && enablingCheckBox->isCheckable()) {
            row.enablingCheckBox = enablingCheckBox;
            lockWhileUnticked(row.control, enablingCheckBox);
        }
        if (row.name.isEmpty())
            continue;
        row.originalShownValue = row.reportedValue = Control::currentValue(row.control);
        Control::callWhenEdited(row.control, this, [this, &row] { reportEditIfChanged(row, ControlSignal); });
    }
}

// Returns an error if the edited date is in an impossible year. This is a typing error, such as 3026 for 2026.
static QString yearError(const DateField *calendar, const QVariant &date)
{
    const int year = date.toDate().year(); // 0 if there is no date
    const bool isPossible = year == 0 || (year >= calendar->minYear && year <= calendar->maxYear);
    return isPossible ? QString() : QStringLiteral("Invalid_date_validate");
}

QString FieldTable::errorOf(const Row &field) const
{
    // The user can't correct hidden or locked fields.
    if (field.control->isHidden() || isLocked(field.control))
        return {};
    if (const auto error = findInputError(field.control); !error.isEmpty())
        return error;
    const auto current = Control::currentValue(field.control);
    const auto &rules = field.rules;
    if (rules.emptyError && Control::isBlank(field.control))
        return QString::fromLatin1(rules.emptyError);
    const auto errorOfCheck = rules.check ? rules.check(current, *this) : QString();
    if (!errorOfCheck.isEmpty())
        return errorOfCheck;
    const bool isUnfinishedNumber = current.typeId() == QMetaType::Double && std::isnan(current.toDouble()); // only "-"
    if (isUnfinishedNumber)
        return QStringLiteral("qod_input_invalid");
    const auto *choice = qobject_cast<const QComboBox *>(field.control);
    const bool isNothingChosen = choice && choice->currentIndex() < 0;
    if (isNothingChosen)
        return QStringLiteral("not_is_null");
    // A code or date that the user hasn't changed is accepted, even if it isn't valid any more.
    const bool isChanged = current != field.originalShownValue;
    const auto *code = qobject_cast<const SuggestDataInput *>(field.control);
    if (rules.unknownCodeError && code && isChanged) {
        const bool isCodeKnown = code->isEmptyOrAcceptedCode() && code->invalidCodes().isEmpty();
        if (!isCodeKnown)
            return QString::fromLatin1(rules.unknownCodeError);
    }
    const auto *dateTime = qobject_cast<const DateTimeField *>(field.control);
    const auto *calendar = dateTime ? dateTime->ddf : findDateFieldInControl(field.control);
    const auto errorOfYear = calendar && isChanged ? yearError(calendar, current) : QString();
    if (!errorOfYear.isEmpty())
        return errorOfYear;
    const bool isByDay = !dateTime;
    if (rules.rangeStartField.field && isRangeReversed(value(rules.rangeStartField.field), current, isByDay))
        return QString::fromLatin1(rules.rangeStartField.reversedRangeError);
    return {};
}

void FieldTable::updateSelectableDateRanges()
{
    for (const auto &row : rows) {
        const auto &start = row.rules.rangeStartField;
        if (!start.field)
            continue;
        if (auto *endCalendar = findDateFieldInControl(row.control))
            endCalendar->selectableRange.rangeStart = value(start.field).toDate();
        auto *startCalendar = findDateFieldInControl(control(start.field));
        if (startCalendar && start.disablesDaysAfterEnd)
            startCalendar->selectableRange.rangeEnd = value(row.name).toDate();
    }
}

FullWidthForm FieldTable::form(int fieldsPerLine) const
{
    FullWidthForm form{};
    addFieldsToLayout(form.get(), fieldsPerLine);
    return form;
}

FullWidthForm FieldTable::formForDialog(int fieldsPerLine) const
{
    auto form = this->form(fieldsPerLine);
    form->measures.paddingTop = Theme::Gap;
    return form;
}

// Returns the widget beside the field. It is null if the field has no caption and needs no place for one.
static QWidget *createFieldCaption(const FormField &field, bool hasCaptionColumn)
{
    auto *caption = field.rules.captionWidget;
    if (!caption && field.caption)
        caption = LayoutItem(field.caption).widget;
    else if (!caption && hasCaptionColumn)
        caption = new QLabel; // keeps the place of the caption free
    if (auto *label = qobject_cast<QLabel *>(caption))
        label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    return caption;
}

// Lets a text fill its row. Other fields derived from QLineEdit, such as numbers, keep their width.
static void stretchIfText(QWidget *control)
{
    const bool isText =
        control->metaObject() == &QLineEdit::staticMetaObject || qobject_cast<SuggestDataInput *>(control);
    if (!isText)
        return;
    auto policy = control->sizePolicy();
    policy.setHorizontalStretch(1);
    control->setSizePolicy(policy);
}

static QLayout *placeFieldsBesideEachOther(const auto &fields)
{
    auto *layout = new QHBoxLayout;
    for (const auto &field : fields) {
        const bool isFirst = layout->count() == 0;
        if (!isFirst && field.hasCaption())
            layout->addWidget(new CaptionBetweenFields(field.caption, field.control));
        layout->addWidget(field.control);
    }
    return layout;
}

void FieldTable::addFieldsToLayout(FormLayout *form, int fieldsPerLine, LastLine lastLine) const
{
    int pairsInLine = form->pairsInCurrentRow();
    // If no field has a caption, the form has no column for captions.
    const auto needsCaptionColumn = [](const Row &row) { return row.rules.captionWidget || row.hasCaption(); };
    const bool hasCaptionColumn = fieldsPerLine > 1 || std::ranges::any_of(rows, needsCaptionColumn);
    for (auto row = rows.begin(); row != rows.end();) {
        const bool needsNewLine = pairsInLine == fieldsPerLine || (row->rules.takesWholeRow && pairsInLine > 0);
        if (needsNewLine) {
            form->endRow();
            pairsInLine = 0;
        }
        pairsInLine = row->rules.takesWholeRow ? fieldsPerLine : pairsInLine + 1;
        auto *caption = createFieldCaption(*row, hasCaptionColumn);
        const auto next =
            std::find_if(row + 1, rows.end(), [](const Row &other) { return !other.rules.isBesidePreviousField; });
        const bool isSingleField = next == row + 1;
        if (isSingleField) {
            if (row->rules.takesWholeRow)
                stretchIfText(row->control);
            form->addCaptionAndField(caption, row->control);
        } else {
            form->addCaptionAndField(caption, placeFieldsBesideEachOther(std::span(row, next)));
        }
        row = next;
    }
    if (lastLine == EndLastLine)
        form->endRow();
}

// If several fields have this name, returns the visible one.
const FieldTable::Row *FieldTable::findRow(QByteArrayView name) const
{
    const Row *matchingRow = nullptr;
    for (const auto &row : rows)
        if (row.name == name && (!matchingRow || matchingRow->control->isHidden()))
            matchingRow = &row;
    return matchingRow;
}

QWidget *FieldTable::control(QByteArrayView name) const
{
    const auto *fieldRow = findRow(name);
    return fieldRow ? fieldRow->control : nullptr;
}

QVariant FieldTable::value(QByteArrayView name) const
{
    const auto *fieldRow = findRow(name);
    return fieldRow && !fieldRow->isExcludedFromSave() ? Control::currentValue(fieldRow->control) : QVariant();
}

void FieldTable::writeToControl(Row &row, const QVariant &value)
{
    const auto newValue = row.rules.text ? row.rules.text(value) : Control::toControlValue(row.control, value);
    const QScopedValueRollback whileWriting(isUpdatingControl, true);
    const bool isValueChanged = Control::currentValue(row.control) != newValue;
    // A number field with `emptyError` is empty if the value is missing, and shows 0 if it is zero.
    const bool isMissing = row.rules.emptyError && valueToText(value).isEmpty();
    const bool confusesMissingAndZero = row.rules.emptyError && Control::isBlank(row.control) != isMissing;
    // An invalid text that the user has typed is replaced even if the value is the same as before. But it stays while
    // an edit of another field is being handled, because the user still has to correct it.
    const bool replacesInvalidText = !isHandlingEdit && !Control::inputError(row.control).isEmpty();
    if (isValueChanged || replacesInvalidText || confusesMissingAndZero) {
        if (isMissing)
            row.control->setProperty("text", QString());
        else
            Control::setCurrentValue(row.control, newValue);
        auto *focused = QApplication::focusWidget();
        const bool hasFocus = focused == row.control || row.control->isAncestorOf(focused);
        if (hasFocus)
            selectWholeText(focused); // so that typing replaces the new text
    }
    row.reportedValue = Control::currentValue(row.control);
}

void FieldTable::set(QByteArrayView name, const QVariant &value)
{
    if (const auto *found = findRow(name))
        writeToControl(const_cast<Row &>(*found), value);
    updateSelectableDateRanges();
}

void FieldTable::clear()
{
    for (auto &row : rows)
        if (!row.name.isEmpty())
            writeToControl(row, {});
}

void FieldTable::updateVisibility()
{
    for (const auto &row : rows) {
        if (!row.rules.isShown)
            continue;
        // A field that isn't in a layout yet must not be shown, because Qt would open it as a separate window.
        const bool isShown = row.rules.isShown(*this);
        if (row.control->parentWidget() || !isShown)
            row.control->setVisible(isShown);
    }
}

// Whether the text of the control, or of a part such as the time beside a date, is an invalid number or time.
static bool hasInputError(const QWidget *control)
{
    const auto parts = control->findChildren<const QWidget *>() << control;
    return std::ranges::any_of(parts, [](const auto *part) { return !Control::inputError(part).isEmpty(); });
}

int FieldTable::countModifiedFields() const
{
    return int(std::count_if(rows.begin(), rows.end(), [](const Row &row) {
        return isWrittenToRecord(row) &&
               (Control::currentValue(row.control) != row.originalShownValue || hasInputError(row.control));
    }));
}

void FieldTable::showRecord(const QVariant &record, bool onlyChanges)
{
    shownRecord = record;
    // After an edit, `onEdited` may show the same record again, with other values that depend on the edited one.
    const bool isSameRecord = onlyChanges || isHandlingEdit;
    if (!isSameRecord) {
        isSaveOutcomeUnknown = false;
        clearErrors(); // the errors belonged to the previous record
    }
    // Fields without an `isShown` rule come first, because they may decide whether others are shown.
    for (auto &row : rows)
        if (!row.rules.isShown)
            showFieldValue(row, record, onlyChanges);
    for (auto &row : rows)
        if (row.rules.isShown) {
            updateVisibility();
            showFieldValue(row, record, onlyChanges);
        }
    updateVisibility(); // shows or hides labels again, because their texts may have changed
    updateSelectableDateRanges();
}

void FieldTable::showFieldValue(Row &row, const QVariant &record, bool onlyChanges)
{
    if (row.rules.requiredPermission) {
        const bool hasPermission = UserManager::checkAuth(row.rules.requiredPermission) == u"1";
        setLocked(row.control, "noPermission", !hasPermission);
    }
    if (!row.name.isEmpty())
        showStoredValue(row, record, onlyChanges);
    else if (row.rules.text)
        writeToControl(row, record);
}

// Whether the user is still typing in the field.
bool FieldTable::Row::isUserTyping() const
{
    const auto *line = Control::findModifiedLineEdit(control);
    if (!line || isLocked(control))
        return false;
    const bool isDate = qobject_cast<const EditMaskInput *>(line);
    if (isDate) // an incomplete date can't be recognised: the field still returns the previous date, and no error
        return true;
    return Control::currentValue(control) != reportedValue || !Control::inputError(control).isEmpty();
}

void FieldTable::showStoredValue(Row &row, const QVariant &record, bool onlyChanges)
{
    const bool isWrittenBack = !row.rules.isSetByServer && !qobject_cast<QLabel *>(row.control);
    if (isWrittenBack && !row.wasTypeMatchChecked)
        Q_ASSERT_X(Control::canFieldStoreControlValue(record, row.name, row.control), record.typeName(),
                   row.name + " can't store the value of its control");
    row.wasTypeMatchChecked = true;
    const auto newStoredValue = ::value(record, row.name);
    const bool isExcluded = row.isExcludedFromSave();
    const bool hasAppeared = row.wasExcludedFromSaveWhenShown && !isExcluded;
    row.wasExcludedFromSaveWhenShown = isExcluded;
    const bool isShownAlready = newStoredValue == row.storedValue && !hasAppeared;
    // What the user types in a field with `isSetByServer` isn't saved in the record. It stays until the server sends
    // another value.
    const bool keepsTypedText = onlyChanges || (row.rules.isSetByServer && Control::findModifiedLineEdit(row.control));
    if (isShownAlready && keepsTypedText)
        return;
    if (onlyChanges && row.isUserTyping()) { // the typed text stays, and counts as an edit of the new value
        row.storedValue = newStoredValue;
        row.originalShownValue = row.reportedValue = Control::toControlValue(row.control, newStoredValue);
        return;
    }
    row.storedValue = newStoredValue;
    writeToControl(row, row.isExcludedFromSave() ? QVariant() : newStoredValue);
    // If the value is the same in both records, writeToControl() may have kept an invalid text that the user typed for
    // the previous record.
    if (!isHandlingEdit && hasInputError(row.control))
        Control::setCurrentValue(row.control, row.reportedValue);
    // When a hidden field appears, its content counts as an edit if it differs from the record.
    row.originalShownValue =
        row.isExcludedFromSave() ? Control::toControlValue(row.control, newStoredValue) : row.reportedValue;
    row.isEdited = false;
}

// Whether `value`, the current value of the control, must be ignored because its text is invalid.
static bool isValueUnusable(const QWidget *control, const QVariant &value)
{
    const bool isLastValidValue = value.typeId() == QMetaType::Int; // returned by integer fields with an invalid text
    return !isLastValidValue && !Control::inputError(control).isEmpty();
}

bool FieldTable::isWrittenToRecord(const Row &row)
{
    return !row.name.isEmpty() && !row.rules.isSetByServer && !row.rules.text && !row.isExcludedFromSave();
}

bool FieldTable::writeEdits(QVariant &record, bool includesUnedited)
{
    bool hasWrittenValue = false;
    for (auto &row : rows) {
        if (!isWrittenToRecord(row))
            continue;
        // `isEdited` stays true once it is set. So a field is written again even if the user has typed the original
        // value again.
        const auto current = Control::currentValue(row.control);
        if (isValueUnusable(row.control, current))
            continue;
        row.isEdited |= current != row.originalShownValue;
        if (includesUnedited || row.isEdited) {
            const bool isWritten = setValue(record, row.name, current);
            hasWrittenValue |= isWritten;
        }
    }
    return hasWrittenValue;
}

void FieldTable::collectEdits(FormEdits &typed)
{
    const bool isMap = typed.record.metaType() == QMetaType::fromType<QVariantMap>();
    QString caption;
    for (auto &row : rows) {
        const auto *checkBox = qobject_cast<const QAbstractButton *>(row.control);
        // A field without a caption belongs to the one beside it, and shares its caption.
        if (row.caption || checkBox)
            caption = row.caption ? captionWithoutColon(row.caption) : checkBox->text();
        if (!isWrittenToRecord(row))
            continue;
        const auto current = Control::currentValue(row.control);
        row.isEdited |= current != row.originalShownValue;
        if (row.isEdited)
            typed.edits.append({.form = this,
                                .name = row.name,
                                .caption = caption,
                                .originalValue = row.storedValue,
                                .editedValue = current,
                                .isCheckBox = checkBox != nullptr});
        // If there is no record, or it is a map without this key, the values of fields that the user hasn't edited are
        // also needed.
        const bool isKeyMissing = isMap && !::value(typed.record, row.name).isValid();
        if (row.isEdited || !shownRecord.isValid() || isKeyMissing)
            setValue(typed.record, row.name, current);
    }
}

void FieldTable::acceptServerValue(QByteArrayView name, const QVariant &serverRecord)
{
    for (auto &row : rows)
        if (row.name == name)
            showFieldValue(row, serverRecord);
    updateVisibility();
    updateSelectableDateRanges();
}

void FieldTable::reportEditIfChanged(Row &row, EditSource source)
{
    if (isUpdatingControl)
        return;
    const auto current = Control::currentValue(row.control);
    if (isValueUnusable(row.control, current))
        return;
    // The user may have selected another record with the same code. A submit doesn't check this, because it calls this
    // function for all fields, also for those that the user hasn't touched.
    const auto *code = qobject_cast<const SuggestDataInput *>(row.control);
    const auto selectedItems = code ? code->selectedItems() : QVariantList();
    const bool isOtherRecord = source == ControlSignal && selectedItems != row.selectedItems;
    if (current == row.reportedValue && !isOtherRecord)
        return;
    row.reportedValue = current;
    row.selectedItems = selectedItems;
    row.isEdited = true; // the field counts as edited even if the user has typed the original value again
    updateSelectableDateRanges();
    updateVisibility();
    // An edit may also make other fields valid. For example, whether a passport number is valid depends on the document
    // type.
    for (const auto &other : rows)
        if (other.control->property("error").toBool() && errorOf(other).isEmpty())
            clearErrorFromSaving(other.control);
    // A submit of the form waits for the requests that are sent in this scope.
    const Callback<Fault> noFailureCallback;
    const ActionCallScope requestsOfEdit(noFailureCallback, createSubmitDelayToken(row.control));
    const QScopedValueRollback whileHandling(isHandlingEdit, true);
    if (row.rules.onEdited)
        runCatchingErrors(row.rules.onEdited);
    Q_EMIT edited(row.name);
}

void FieldTable::lock(const QByteArray &reason, bool locked)
{
    for (const auto &row : rows) {
        if (!row.rules.possibleLockReasons.contains(reason))
            continue;
        // The user won't be able to correct an invalid text in a locked field, so the previous value is restored.
        if (locked && !findInputError(row.control).isEmpty()) {
            clearFieldError(row.control);
            Control::setCurrentValue(row.control, row.reportedValue);
        }
        setLocked(row.control, reason, locked);
    }
}

void FieldTable::lockAllFields(const QByteArray &reason, bool locked)
{
    for (const auto &row : rows)
        if (!row.name.isEmpty() && !row.rules.text) // labels aren't locked, because they have to stay readable
            setLocked(row.control, reason, locked);
}

void FieldTable::focusFirstField()
{
    const auto canFocus = [](const Row &row) {
        return !row.name.isEmpty() && !row.rules.text && row.control->isVisible() && row.control->isEnabled() &&
               !isLocked(row.control);
    };
    if (const auto first = std::find_if(rows.begin(), rows.end(), canFocus); first != rows.end())
        first->control->setFocus(Qt::TabFocusReason);
}

// Reports edits whose controls haven't sent a signal yet. A control sends it when it loses the focus, but after a
// keyboard shortcut it still has the focus.
void FieldTable::reportEdits()
{
    for (auto &row : rows)
        if (!row.name.isEmpty())
            reportEditIfChanged(row, Submit);
}

bool FieldTable::validate()
{
    reportEdits();
    for (const auto &row : rows) {
        clearErrorFromSaving(row.control);
        const auto reason = errorOf(row);
        if (reason.isEmpty())
            continue;
        if (auto *steps = StepContainer::findContaining(row.control); steps && !row.control->isVisible())
            steps->showStepOf(row.control);
        // If the field is empty because its text was rejected earlier, that error is shown instead of `reason`.
        if (!focusFirstInvalidField(row.control))
            rejectField(row.control, reason);
        return false;
    }
    return true;
}

bool FieldTable::isValid() const
{
    return std::all_of(rows.begin(), rows.end(), [this](const Row &row) { return errorOf(row).isEmpty(); });
}

void FieldTable::clearErrorsFromSaving()
{
    for (const auto &row : rows)
        clearErrorFromSaving(row.control);
}

void FieldTable::clearErrors()
{
    for (const auto &row : rows)
        clearFieldError(row.control);
}
