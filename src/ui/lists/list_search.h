#pragma once

#include "ui/lists/list_query.h"
#include "ui/panels/oc_container.h"

#include <QProperty>

// What a list is searched by, above it: a few fields stand in one line, more of them as a form with a button that
// empties it.
class ListSearch : public OCContainer
{
    Q_OBJECT

    QPushButton *const moreButton; // shows the rare fields, if there are some
    const QList<SearchField> searchFields;

public:
    explicit ListSearch(const QList<SearchField> &all, QWidget *parent = nullptr);
    void opened() override;

    ListQuery query() const { return queryFromFields(searchFields); }
    // Back to what the fields held at first; the filters, too, unless they are to stay.
    void reset(bool filters = true);
    // Those of the rows that the filters leave.
    QVariantList applyFilters(QVariantList rows) const;
    // Named by their conditions, or by captions where there are none.
    FieldTable *const fields;
    // Whether there is a button to search with; else the fields choose among the rows by themselves.
    bool hasSearchButton = false;

Q_SIGNALS:
    void searchRequested();
    // Somebody who types a text that searches `atOnce` made a pause.
    void typingPaused();
    // Another filter is chosen.
    void filterChanged();
    // What nobody has changed is of another day than before.
    void defaultsChanged(const ListQuery &before);

protected:
    bool eventFilter(QObject *field, QEvent *event) override;

private:
    QLayout *makeSearchLine(QPushButton *button);
    bool updateUneditedDefaults(const std::function<bool(const SearchField &search)> &isMeant);

    QVariantList initialValues; // what the fields held at first
    QPropertyNotifier bizDate;
};
