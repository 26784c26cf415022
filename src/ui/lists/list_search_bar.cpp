#include "ui/lists/list_search_bar.h"

#include "base/date_utils.h"
#include "ui/forms/layout.h"
#include "ui/panels/fault_message.h"
#include "ui/theme/theme.h"

#include <QComboBox>
#include <QFocusEvent>
#include <QLineEdit>
#include <QTimer>

namespace {

constexpr int maxFieldsInLine = 6;
constexpr int filterDelayMs = 200, searchDelayMs = 1000; // after the last typed letter

// Whether the field only hides some of the loaded rows, and isn't sent to the server.
bool isLocalFilter(const SearchFieldDefinition &search) { return search.conditionOrFieldName.isEmpty(); }

QByteArray formFieldName(const SearchFieldDefinition &search)
{
    return isLocalFilter(search) ? QByteArray(search.caption) : search.conditionOrFieldName.toUtf8();
}

QList<FormField> createFieldTableFields(const QList<SearchFieldDefinition> &searches)
{
    QList<FormField> fields;
    for (const auto &search : searches)
        fields.append({formFieldName(search), search.caption, search.field, search.rules});
    return fields;
}

// Returns null if there are no advanced fields.
QPushButton *createAdvancedFieldsButton(const QList<SearchFieldDefinition> &searches)
{
    const bool hasAdvancedFields = std::ranges::any_of(searches, &SearchFieldDefinition::isAdvanced);
    return hasAdvancedFields ? new QPushButton : nullptr;
}

// Hides the advanced fields unless the "More" button is checked. They have no rule of their own that hides them. Hidden
// fields add no conditions to the query.
QList<SearchFieldDefinition> bindAdvancedFieldsToButton(const QPushButton *more, QList<SearchFieldDefinition> searches)
{
    for (auto &search : searches)
        if (search.isAdvanced)
            search.rules.isShown = [more] { return more->isChecked(); };
    return searches;
}

} // namespace

ListSearchBar::ListSearchBar(const QList<SearchFieldDefinition> &allFields, QWidget *parent)
    : OCContainer(parent)
    , advancedFieldsButton(createAdvancedFieldsButton(allFields))
    , searchFields(bindAdvancedFieldsToButton(advancedFieldsButton, allFields))
    , fields(new FieldTable(this, createFieldTableFields(searchFields)))
{
    auto *searchButton = createPushButton("search_label", this, [this] { Q_EMIT searchRequested(); });
    const auto needsSearchButton = [](const SearchFieldDefinition &search) {
        return !isLocalFilter(search) && !search.searchesOnEdit;
    };
    hasSearchButton = std::ranges::any_of(searchFields, needsSearchButton);
    for (const auto &search : searchFields) {
        if (search.initialValue)
            fields->set(formFieldName(search), search.initialValue());
        initialValues << fields->value(formFieldName(search));
        if (auto *lineEdit = qobject_cast<QLineEdit *>(search.field))
            connectLineEdit(lineEdit, search);
    }
    connect(fields, &FieldTable::edited, this, &ListSearchBar::handleEditedField);
    const auto takesWholeRow = [](const SearchFieldDefinition &search) { return search.rules.takesWholeRow; };
    // Only the form contains the button for advanced fields.
    const bool needsSeveralLines = advancedFieldsButton || searchFields.size() > maxFieldsInLine ||
                                   std::ranges::any_of(searchFields, takesWholeRow);
    if (needsSeveralLines)
        createForm(searchButton);
    else
        Row{noMargin, createSearchRow(searchButton)}.attachTo(this);
    if (hasSearchButton)
        setDefaultButton(searchButton);
    else
        searchButton->hide();
    // If a new business day begins while the list is open, fields that search on edit change to the new day, unless the
    // user has edited them, and the list is searched again. The other fields change when the list is opened again.
    bizDateNotifier = DateUtils::bizDate.addNotifier([this] {
        if (!openFlag())
            return;
        const LookupScope background(this); // the search doesn't block the window
        const bool hasDateChanged = updateUneditedDefaults(FieldsThatSearchOnEdit);
        if (hasDateChanged)
            Q_EMIT automaticSearchRequested();
    });
}

void ListSearchBar::connectLineEdit(QLineEdit *lineEdit, const SearchFieldDefinition &search)
{
    lineEdit->installEventFilter(this);
    const bool isFilter = isLocalFilter(search);
    if (!isFilter)
        connect(lineEdit, &QLineEdit::returnPressed, this, &ListSearchBar::searchRequested);
    if (!isFilter && !search.searchesOnEdit)
        return;
    // Searches or filters when the user pauses, and not after each letter.
    auto *typingTimer = new QTimer(this);
    typingTimer->setSingleShot(true);
    typingTimer->setInterval(isFilter ? filterDelayMs : searchDelayMs);
    connect(lineEdit, &QLineEdit::textEdited, typingTimer, qOverload<>(&QTimer::start));
    if (isFilter)
        connect(typingTimer, &QTimer::timeout, this, &ListSearchBar::filterChanged);
    else
        connect(typingTimer, &QTimer::timeout, this, &ListSearchBar::automaticSearchRequested);
}

void ListSearchBar::handleEditedField(const QByteArray &name)
{
    const auto search = std::find_if(searchFields.begin(), searchFields.end(), // always finds one
                                     [&](const SearchFieldDefinition &field) { return formFieldName(field) == name; });
    if (isLocalFilter(*search))
        Q_EMIT filterChanged();
    else if (search->searchesOnEdit) // for a text field: the user has left it, perhaps before its timer has ended
        Q_EMIT searchRequested();
}

// Places the fields in several lines, with the buttons at their right.
void ListSearchBar::createForm(QPushButton *searchButton)
{
    auto *resetBtn = createPushButton("reset_label", this, [this] {
        reset();
        fields->focusFirstField(); // the user will probably enter the next search
    });
    Row buttons{noMargin, resetBtn, searchButton};
    if (advancedFieldsButton) {
        setText(advancedFieldsButton, "more");
        advancedFieldsButton->setCheckable(true);
        buttons->insertWidget(0, advancedFieldsButton);
        resetBtn->hide(); // it is only shown together with the advanced fields
        connect(advancedFieldsButton, &QPushButton::toggled, this, [this, resetBtn](bool isOpen) {
            resetBtn->setVisible(isOpen);
            fields->updateVisibility();
        });
    }
    const bool hasFieldBesidePrevious = std::ranges::any_of(
        searchFields, [](const SearchFieldDefinition &search) { return search.rules.isBesidePreviousField; });
    const int fieldsPerLine = hasFieldBesidePrevious ? 2 : 3; // two fields beside each other need more space
    // The form has this gap below its last line, too, so the buttons are in line with the fields.
    const auto gapBelowButtons = fixedSpace(Theme::size(FormLayout::fullWidthFormMeasures.verticalGap));
    Row{noMargin, {fields->formForDialog(fieldsPerLine), 1}, Column{noMargin, stretch, buttons, gapBelowButtons}}
        .attachTo(this);
}

QLayout *ListSearchBar::createSearchRow(QPushButton *searchButton)
{
    Row row{noMargin};
    bool hasTextField = false; // a text field fills the rest of the line
    for (const auto &search : searchFields) {
        if (auto *text = qobject_cast<QLineEdit *>(search.field)) {
            setPlaceholder(text, search.caption);
            row->addWidget(text, 1);
            hasTextField = true;
            continue;
        }
        if (search.caption) {
            auto *caption = LayoutItem(search.caption).widget; // a new label
            caption->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
            row->addWidget(caption);
        }
        row->addWidget(search.field);
        // If there isn't enough space in the line, only the combo boxes get smaller, because dates have to be shown in
        // full.
        constexpr int minVisibleLetters = 4;
        if (auto *choice = qobject_cast<QComboBox *>(search.field))
            choice->setMinimumContentsLength(minVisibleLetters);
        else
            search.field->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    }
    row->addWidget(searchButton);
    if (!hasTextField)
        row->addStretch();
    return row;
}

// Selects the previous search text when the screen is opened again, so that typing replaces it.
bool ListSearchBar::eventFilter(QObject *field, QEvent *event)
{
    const bool isFocusedByProgram =
        event->type() == QEvent::FocusIn && static_cast<QFocusEvent *>(event)->reason() == Qt::OtherFocusReason;
    if (isFocusedByProgram)
        static_cast<QLineEdit *>(field)->selectAll();
    return OCContainer::eventFilter(field, event);
}

void ListSearchBar::opened()
{
    fields->updateVisibility();
    const auto oldQuery = query();
    const bool haveDefaultsChanged = updateUneditedDefaults(AllFields);
    if (haveDefaultsChanged)
        Q_EMIT initialValuesChanged(oldQuery);
}

// Updates initial values that the user hasn't edited, such as the business date. Returns whether any of them has
// changed.
bool ListSearchBar::updateUneditedDefaults(UpdatedFields updatedFields)
{
    bool isChanged = false;
    for (int i = 0; i < searchFields.size(); ++i) {
        const auto &search = searchFields[i];
        const auto name = formFieldName(search);
        const bool isUnedited = fields->value(name) == initialValues[i];
        const bool isIncluded = updatedFields == AllFields || search.searchesOnEdit;
        if (!search.initialValue || !isIncluded || !isUnedited)
            continue;
        fields->set(name, search.initialValue());
        const auto newValue = fields->value(name);
        isChanged |= newValue != initialValues[i];
        initialValues[i] = newValue;
    }
    return isChanged;
}

void ListSearchBar::reset(ResetMode mode)
{
    for (int i = 0; i < searchFields.size(); ++i) {
        const auto &search = searchFields[i];
        if (mode == KeepFilters && isLocalFilter(search))
            continue;
        const auto name = formFieldName(search);
        // An initial value such as the business date may have changed meanwhile.
        fields->set(name, search.initialValue ? search.initialValue() : initialValues[i]);
        initialValues[i] = fields->value(name); // otherwise, the new value would seem to be an edit of the user
    }
    fields->updateVisibility();
    fields->clearErrors();
}

QVariantList ListSearchBar::filterRows(QVariantList rows) const
{
    for (const auto &search : searchFields)
        if (search.matches)
            rows.removeIf([&search, chosen = fields->value(formFieldName(search))](const QVariant &row) {
                return !search.matches(row, chosen);
            });
    return rows;
}
