#pragma once

#include "ui/lists/list_query.h"
#include "ui/panels/oc_container.h"

#include <QProperty>

class QLineEdit;

// The search fields above a list. A few fields are placed in a single line. More fields are placed in a form with
// several lines and a reset button.
class ListSearchBar : public OCContainer
{
    Q_OBJECT

    // Declared before `fields`, because members are initialized in this order, and `fields` is created from them.
    QPushButton *const advancedFieldsButton; // shows the advanced fields; null if there are none
    const QList<SearchFieldDefinition> searchFields;

public:
    explicit ListSearchBar(const QList<SearchFieldDefinition> &allFields, QWidget *parent = nullptr);
    void opened() override;

    ListQuery query() const { return createSearchQuery(searchFields); }
    // Restores the initial values of the fields. With KeepFilters, fields that only filter the loaded rows keep their
    // values.
    enum ResetMode { ResetAllFields, KeepFilters };
    void reset(ResetMode mode = ResetAllFields);
    QVariantList filterRows(QVariantList rows) const;
    // The table that contains the search fields. The name of a field in this table is its `conditionOrFieldName`. A
    // filter has none, so its caption is used as its name.
    FieldTable *const fields;
    // If false, there is no search button, because each field searches or filters as soon as it changes.
    bool hasSearchButton = false;

Q_SIGNALS:
    // The user has clicked "Search", pressed Enter, or chosen another value in a field with `searchesOnEdit`.
    void searchRequested();
    // The list should be searched without moving the focus to it. Emitted when the user pauses while typing in a field
    // with `searchesOnEdit`, and when a new business day begins, which is after the night audit and not at midnight.
    void automaticSearchRequested();
    void filterChanged();
    // The initial values of some fields have changed, for example because a new business day has begun. Fields that the
    // user has edited keep their values. `before` is the query with the old values.
    void initialValuesChanged(const ListQuery &before);

protected:
    bool eventFilter(QObject *field, QEvent *event) override;

private:
    void connectLineEdit(QLineEdit *lineEdit, const SearchFieldDefinition &search);
    void handleEditedField(const QByteArray &name);
    void createForm(QPushButton *searchButton);
    QLayout *createSearchRow(QPushButton *searchButton);
    enum UpdatedFields { AllFields, FieldsThatSearchOnEdit };
    bool updateUneditedDefaults(UpdatedFields updatedFields);

    QVariantList initialValues; // of the `searchFields`, in the same order
    QPropertyNotifier bizDateNotifier;
};
