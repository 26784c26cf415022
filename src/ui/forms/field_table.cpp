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

// Sets whether Tab stops at the texts of a control. If not, the user can still click them, for example to copy them.
void setTabStop(QWidget *control, bool isStop)
{
    QWidgetList textWidgets;
    for (auto *line : control->findChildren<QLineEdit *>()) {
        const bool isPartLocked = isLocked(line->parentWidget()); // separately from the whole control
        if (isStop && isPartLocked)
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

bool FieldTable::Field::hasCaption() const { return caption && *caption; }

bool FieldTable::Field::isInactive() const
{
    const bool isHiddenByRule = rules.isShown && control->isHidden();
    const bool isDisabledByCheckBox = enablingCheckBox && !enablingCheckBox->isChecked();
    return isHiddenByRule || isDisabledByCheckBox;
}

QList<QPointer<FieldTable>> FieldTable::allFieldTables;

// A widget in a layout has a parent, which deletes it. A widget that was never added to a layout is deleted here,
// together with the form.
static void deleteWithFormUnlessInLayout(const FieldTable *form, QWidget *widget)
{
    QObject::connect(form, &QObject::destroyed, widget, [widget] {
        if (!widget->parent())
            delete widget;
    });
}

// Returns the checkbox that is used as the caption of a field; null if the caption is another widget or a text.
static const QAbstractButton *checkBoxInCaption(const FormField &field)
{
    const auto *button = qobject_cast<const QAbstractButton *>(field.rules.captionWidget);
    return button && button->isCheckable() ? button : nullptr;
}

static void lockWhileUnticked(QWidget *control, const QAbstractButton *checkBox)
{
    const auto updateLock = [control](bool ticked) { setLocked(control, "unticked", !ticked); };
    QObject::connect(checkBox, &QAbstractButton::toggled, control, updateLock);
    updateLock(checkBox->isChecked());
}

FieldTable::FieldTable(QObject *owner, const QList<FormField> &definitions)
    : QObject(owner)
{
    allFieldTables.removeAll(nullptr);
    allFieldTables << this;
    fields.reserve(definitions.size()); // lambdas below keep references to the fields, so these must not move
    for (const auto &definition : definitions) {
        fields.push_back({definition});
        for (auto *widget : {definition.control, definition.rules.captionWidget})
            if (widget)
                deleteWithFormUnlessInLayout(this, widget);
    }
    // Fields beside each other share the checkbox of the first one, and its caption if they have none of their own.
    const QAbstractButton *enablingCheckBox = nullptr;
    QString caption;
    for (auto &field : fields) {
        if (!field.rules.isBesidePreviousField || field.hasCaption())
            caption = field.rules.captionWidget ? nullptr : field.caption; // a caption widget has its own text
        setAccessibleNames(field.control, caption);
        if (!field.rules.isBesidePreviousField)
            enablingCheckBox = checkBoxInCaption(field);
        if (enablingCheckBox) {
            field.enablingCheckBox = enablingCheckBox;
            lockWhileUnticked(field.control, enablingCheckBox);
        }
        if (field.name.isEmpty())
            continue;
        field.originalShownValue = field.reportedValue = Control::currentValue(field.control);
        Control::callWhenEdited(field.control, this, [this, &field] { reportEditIfChanged(field, ControlSignal); });
    }
}

// Returns an error if the edited date is in an impossible year. This is a typing error, such as 3026 for 2026.
static QString yearError(const DateField *dateField, const QVariant &date)
{
    const int year = date.toDate().year(); // 0 if there is no date
    const bool isPossible = year == 0 || (year >= dateField->minYear && year <= dateField->maxYear);
    return isPossible ? QString() : QStringLiteral("Invalid_date_validate");
}

QString FieldTable::errorOf(const Field &field) const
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
        return QStringLiteral("not_is_null"); // "This field is required."
    // A code or date that the user hasn't changed is accepted, even if it isn't valid any more.
    const bool isChanged = current != field.originalShownValue;
    const auto *code = qobject_cast<const SuggestDataInput *>(field.control);
    if (rules.unknownCodeError && code && isChanged) {
        // A field for several codes may contain a known and an unknown one. Only invalidCodes() finds the latter.
        const bool isCodeKnown = code->isEmptyOrAcceptedCode() && code->invalidCodes().isEmpty();
        if (!isCodeKnown)
            return QString::fromLatin1(rules.unknownCodeError);
    }
    const auto *dateTime = qobject_cast<const DateTimeField *>(field.control);
    const auto *dateField = dateTime ? dateTime->ddf : findDateFieldInControl(field.control);
    const auto errorOfYear = dateField && isChanged ? yearError(dateField, current) : QString();
    if (!errorOfYear.isEmpty())
        return errorOfYear;
    const bool isByDay = !dateTime; // the field has no time
    if (rules.rangeStartField.field && isRangeReversed(value(rules.rangeStartField.field), current, isByDay))
        return QString::fromLatin1(rules.rangeStartField.reversedRangeError);
    return {};
}

void FieldTable::updateSelectableDateRanges()
{
    for (const auto &field : fields) {
        const auto &start = field.rules.rangeStartField;
        if (!start.field)
            continue;
        if (auto *endField = findDateFieldInControl(field.control))
            endField->selectableRange.rangeStart = value(start.field).toDate();
        auto *startField = findDateFieldInControl(control(start.field));
        if (startField && start.disablesDaysAfterEnd)
            startField->selectableRange.rangeEnd = value(field.name).toDate();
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
        caption = LayoutItem(field.caption).widget; // a new label
    else if (!caption && hasCaptionColumn)
        caption = new QLabel; // keeps the place of the caption free
    if (auto *label = qobject_cast<QLabel *>(caption))
        label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    return caption;
}

// Lets a text fill its line. Other fields derived from QLineEdit, such as numbers, keep their width.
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
    // If no field has a caption, the form needs no column for captions. But with several fields in a line, each gets a
    // caption, even if it is empty, because a field without one would take the whole line.
    const auto needsCaptionColumn = [](const Field &field) { return field.rules.captionWidget || field.hasCaption(); };
    const bool hasCaptionColumn = fieldsPerLine > 1 || std::ranges::any_of(fields, needsCaptionColumn);
    for (auto field = fields.begin(); field != fields.end();) {
        const bool needsNewLine = pairsInLine == fieldsPerLine || (field->rules.takesWholeRow && pairsInLine > 0);
        if (needsNewLine) {
            form->endRow();
            pairsInLine = 0;
        }
        pairsInLine = field->rules.takesWholeRow ? fieldsPerLine : pairsInLine + 1;
        auto *caption = createFieldCaption(*field, hasCaptionColumn);
        const auto next = // the next field that isn't placed beside this one
            std::find_if(field + 1, fields.end(),
                         [](const Field &other) { return !other.rules.isBesidePreviousField; });
        const bool isSingleField = next == field + 1;
        if (isSingleField) {
            if (field->rules.takesWholeRow)
                stretchIfText(field->control);
            form->addCaptionAndField(caption, field->control);
        } else {
            form->addCaptionAndField(caption, placeFieldsBesideEachOther(std::span(field, next)));
        }
        field = next;
    }
    if (lastLine == EndLastLine)
        form->endRow();
}

// If several fields have this name, returns the visible one.
const FieldTable::Field *FieldTable::findField(QByteArrayView name) const
{
    const Field *matchingField = nullptr;
    for (const auto &field : fields)
        if (field.name == name && (!matchingField || matchingField->control->isHidden()))
            matchingField = &field;
    return matchingField;
}

QWidget *FieldTable::control(QByteArrayView name) const
{
    const auto *field = findField(name);
    return field ? field->control : nullptr;
}

QVariant FieldTable::value(QByteArrayView name) const
{
    const auto *field = findField(name);
    return field && !field->isInactive() ? Control::currentValue(field->control) : QVariant();
}

void FieldTable::writeToControl(Field &field, const QVariant &value)
{
    const auto newValue = field.rules.text ? field.rules.text(value) : Control::toControlValue(field.control, value);
    const QScopedValueRollback whileWriting(isUpdatingControl, true);
    const bool isValueChanged = Control::currentValue(field.control) != newValue;
    // A number field with `emptyError` is empty if the value is missing, and shows 0 if it is zero.
    const bool isMissing = field.rules.emptyError && valueToText(value).isEmpty();
    const bool confusesMissingAndZero = field.rules.emptyError && Control::isBlank(field.control) != isMissing;
    // An invalid text that the user has typed is replaced even if the value is the same as before. But it stays while
    // an edit of another field is being handled, because the user still has to correct it.
    const bool replacesInvalidText = !isHandlingEdit && !Control::inputError(field.control).isEmpty();
    if (isValueChanged || replacesInvalidText || confusesMissingAndZero) {
        if (isMissing)
            field.control->setProperty("text", QString());
        else
            Control::setCurrentValue(field.control, newValue);
        auto *focused = QApplication::focusWidget();
        const bool hasFocus = focused == field.control || field.control->isAncestorOf(focused);
        if (hasFocus)
            selectWholeText(focused); // so that typing replaces the new text
    }
    field.reportedValue = Control::currentValue(field.control); // so that this doesn't count as an edit of the user
}

void FieldTable::set(QByteArrayView name, const QVariant &value)
{
    if (const auto *found = findField(name))
        writeToControl(const_cast<Field &>(*found), value);
    updateSelectableDateRanges();
}

void FieldTable::clear()
{
    for (auto &field : fields)
        if (!field.name.isEmpty())
            writeToControl(field, {});
}

void FieldTable::updateVisibility()
{
    for (const auto &field : fields) {
        if (!field.rules.isShown)
            continue;
        // A field that isn't in a layout yet must not be shown, because Qt would open it as a separate window.
        const bool isShown = field.rules.isShown(*this);
        if (field.control->parentWidget() || !isShown)
            field.control->setVisible(isShown);
    }
}

// Whether the text of the control, or of a part such as the time beside a date, is an invalid number or time. Unlike
// findInputError(), this also checks hidden and disabled controls.
static bool hasInputError(const QWidget *control)
{
    const auto parts = control->findChildren<const QWidget *>() << control;
    return std::ranges::any_of(parts, [](const auto *part) { return !Control::inputError(part).isEmpty(); });
}

int FieldTable::countModifiedFields() const
{
    return int(std::count_if(fields.begin(), fields.end(), [](const Field &field) {
        const bool isModified =
            Control::currentValue(field.control) != field.originalShownValue || hasInputError(field.control);
        return isModified && isWrittenToRecord(field);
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
    for (auto &field : fields)
        if (!field.rules.isShown)
            showField(field, record, onlyChanges);
    for (auto &field : fields)
        if (field.rules.isShown) {
            updateVisibility(); // the previous field may decide whether this one is shown
            showField(field, record, onlyChanges);
        }
    updateVisibility(); // shows or hides labels again, because their texts may have changed
    updateSelectableDateRanges();
}

void FieldTable::showField(Field &field, const QVariant &record, bool onlyChanges)
{
    if (field.rules.requiredPermission) {
        const bool hasPermission = UserManager::checkAuth(field.rules.requiredPermission) == u"1";
        setLocked(field.control, "noPermission", !hasPermission);
    }
    if (!field.name.isEmpty())
        showValueOfNamedField(field, record, onlyChanges);
    else if (field.rules.text)
        writeToControl(field, record);
}

// Whether the user is still typing in the field.
bool FieldTable::Field::isUserTyping() const
{
    const auto *line = Control::findModifiedLineEdit(control);
    if (!line || isLocked(control))
        return false;
    const bool isDate = qobject_cast<const EditMaskInput *>(line);
    if (isDate) // an incomplete date can't be recognised: the field still returns the previous date, and no error
        return true;
    return Control::currentValue(control) != reportedValue || !Control::inputError(control).isEmpty();
}

void FieldTable::showValueOfNamedField(Field &field, const QVariant &record, bool onlyChanges)
{
    const bool canBeEdited = !field.rules.isSetByServer && !qobject_cast<QLabel *>(field.control);
    if (canBeEdited && !field.wasTypeMatchChecked)
        Q_ASSERT_X(Control::canFieldStoreControlValue(record, field.name, field.control), record.typeName(),
                   field.name + " can't store the value of its control");
    field.wasTypeMatchChecked = true;
    const auto newStoredValue = ::value(record, field.name);
    const bool isInactive = field.isInactive();
    const bool hasAppeared = field.wasInactiveWhenShown && !isInactive; // so it is still empty
    field.wasInactiveWhenShown = isInactive;
    const bool isShownAlready = newStoredValue == field.storedValue && !hasAppeared;
    // What the user types in a field with `isSetByServer` isn't saved in the record. It stays until the server sends
    // another value.
    const bool keepsTypedText =
        onlyChanges || (field.rules.isSetByServer && Control::findModifiedLineEdit(field.control));
    if (isShownAlready && keepsTypedText)
        return;
    if (onlyChanges && field.isUserTyping()) { // the typed text stays, and counts as an edit of the new value
        field.storedValue = newStoredValue;
        field.originalShownValue = field.reportedValue = Control::toControlValue(field.control, newStoredValue);
        return;
    }
    field.storedValue = newStoredValue;
    writeToControl(field, isInactive ? QVariant() : newStoredValue);
    // If the value is the same in both records, writeToControl() may have kept an invalid text that the user typed for
    // the previous record.
    if (!isHandlingEdit && hasInputError(field.control))
        Control::setCurrentValue(field.control, field.reportedValue);
    // When a hidden field appears, its content counts as an edit if it differs from the record.
    field.originalShownValue =
        isInactive ? Control::toControlValue(field.control, newStoredValue) : field.reportedValue;
    field.isEdited = false;
}

// Whether `value`, the current value of the control, must be ignored because its text is invalid.
static bool isValueUnusable(const QWidget *control, const QVariant &value)
{
    // While its text is invalid, an integer field returns its last valid number, which can be used.
    const bool isInteger = value.typeId() == QMetaType::Int;
    return !isInteger && !Control::inputError(control).isEmpty();
}

bool FieldTable::isWrittenToRecord(const Field &field)
{
    return !field.name.isEmpty() && !field.rules.isSetByServer && !field.rules.text && !field.isInactive();
}

bool FieldTable::writeEdits(QVariant &record, bool includesUnedited)
{
    bool hasWrittenValue = false;
    for (auto &field : fields) {
        if (!isWrittenToRecord(field))
            continue;
        const auto current = Control::currentValue(field.control);
        if (isValueUnusable(field.control, current))
            continue;
        field.isEdited |= current != field.originalShownValue;
        if (includesUnedited || field.isEdited) {
            const bool isWritten = setValue(record, field.name, current);
            hasWrittenValue |= isWritten;
        }
    }
    return hasWrittenValue;
}

void FieldTable::collectEdits(FormEdits &formEdits)
{
    const bool isMap = formEdits.record.metaType() == QMetaType::fromType<QVariantMap>();
    QString caption;
    for (auto &field : fields) {
        const auto *checkBox = qobject_cast<const QAbstractButton *>(field.control);
        // A field without a caption belongs to the one beside it, and shares its caption.
        if (field.caption || checkBox)
            caption = field.caption ? captionWithoutColon(field.caption) : checkBox->text();
        if (!isWrittenToRecord(field))
            continue;
        const auto current = Control::currentValue(field.control);
        field.isEdited |= current != field.originalShownValue;
        if (field.isEdited)
            formEdits.edits.append({.form = this,
                                    .name = field.name,
                                    .caption = caption,
                                    .originalValue = field.storedValue,
                                    .editedValue = current,
                                    .isCheckBox = checkBox != nullptr});
        // If there is no record, or it is a map without this key, the values of fields that the user hasn't edited are
        // also needed.
        const bool isKeyMissing = isMap && !::value(formEdits.record, field.name).isValid();
        if (field.isEdited || !shownRecord.isValid() || isKeyMissing)
            setValue(formEdits.record, field.name, current);
    }
}

void FieldTable::acceptServerValue(QByteArrayView name, const QVariant &serverRecord)
{
    for (auto &field : fields)
        if (field.name == name)
            showField(field, serverRecord);
    updateVisibility();
    updateSelectableDateRanges();
    Q_EMIT serverValueAccepted();
}

void FieldTable::reportEditIfChanged(Field &field, EditSource source)
{
    if (isUpdatingControl)
        return;
    const auto current = Control::currentValue(field.control);
    if (isValueUnusable(field.control, current))
        return;
    // The user may have selected another record with the same code. A submit doesn't check this, because it calls this
    // function for all fields, also for those that the user hasn't touched.
    const auto *code = qobject_cast<const SuggestDataInput *>(field.control);
    const auto selectedItems = code ? code->selectedItems() : QVariantList();
    const bool isOtherRecord = source == ControlSignal && selectedItems != field.reportedItems;
    if (current == field.reportedValue && !isOtherRecord)
        return;
    field.reportedValue = current;
    field.reportedItems = selectedItems;
    field.isEdited = true;
    updateSelectableDateRanges();
    updateVisibility();
    // An edit may also make other fields valid. For example, whether a passport number is valid depends on the document
    // type.
    for (const auto &other : fields) {
        const bool showsError = other.control->property("error").toBool(); // set by setErrorStyle()
        if (showsError && errorOf(other).isEmpty())
            clearErrorFromSaving(other.control);
    }
    // A submit of the form waits for the requests that are sent in this scope.
    const Callback<Fault> noFailureCallback;
    const ActionCallScope requestsOfEdit(noFailureCallback, createSubmitDelayToken(field.control));
    const QScopedValueRollback whileHandling(isHandlingEdit, true);
    if (field.rules.onEdited)
        runCatchingErrors(field.rules.onEdited);
    Q_EMIT edited(field.name);
}

void FieldTable::lock(const QByteArray &reason, bool locked)
{
    for (const auto &field : fields) {
        if (!field.rules.possibleLockReasons.contains(reason))
            continue;
        // The user won't be able to correct an invalid text in a locked field, so the previous value is restored.
        if (locked && !findInputError(field.control).isEmpty()) {
            clearFieldError(field.control);
            Control::setCurrentValue(field.control, field.reportedValue);
        }
        setLocked(field.control, reason, locked);
    }
}

void FieldTable::lockAllFields(const QByteArray &reason, bool locked)
{
    for (const auto &field : fields)
        if (!field.name.isEmpty() && !field.rules.text) // labels aren't locked, because they have to stay readable
            setLocked(field.control, reason, locked);
}

void FieldTable::focusFirstField()
{
    const auto canFocus = [](const Field &field) {
        const bool isLabel = bool(field.rules.text);
        const bool isUsable = field.control->isVisible() && field.control->isEnabled() && !isLocked(field.control);
        return !field.name.isEmpty() && !isLabel && isUsable;
    };
    if (const auto first = std::find_if(fields.begin(), fields.end(), canFocus); first != fields.end())
        first->control->setFocus(Qt::TabFocusReason);
}

// Reports edits whose controls haven't sent a signal yet. A control sends it when it loses the focus, but after a
// keyboard shortcut it still has the focus.
void FieldTable::reportEdits()
{
    for (auto &field : fields)
        if (!field.name.isEmpty())
            reportEditIfChanged(field, Submit);
}

bool FieldTable::validate()
{
    reportEdits();
    for (const auto &field : fields) {
        clearErrorFromSaving(field.control);
        const auto reason = errorOf(field);
        if (reason.isEmpty())
            continue;
        if (auto *steps = StepContainer::findContaining(field.control); steps && !field.control->isVisible())
            steps->showStepOf(field.control);
        // If the field is empty because its text was rejected earlier, that error is shown instead of `reason`.
        if (!focusFirstInvalidField(field.control))
            rejectField(field.control, reason);
        return false;
    }
    return true;
}

bool FieldTable::isValid() const
{
    return std::all_of(fields.begin(), fields.end(), [this](const Field &field) { return errorOf(field).isEmpty(); });
}

void FieldTable::clearErrorsFromSaving()
{
    for (const auto &field : fields)
        clearErrorFromSaving(field.control);
}

void FieldTable::clearErrors()
{
    for (const auto &field : fields)
        clearFieldError(field.control);
}
