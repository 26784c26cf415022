#pragma once

#include "ui/codes/code_list.h"

#include <QFrame>

struct SuggestRows;
class QLabel;
class QPushButton;

// The list under a code field. It never hides a row because of the typed text: it highlights the one that the text
// points at.
class SuggestDataGrid : public QFrame
{
    Q_OBJECT

public:
    explicit SuggestDataGrid(const CodeList &list, QWidget *parent = nullptr);

    // Says so when the hotel has none.
    void setSuggestDatas(const CodeLookup &candidates, bool answered = true);
    // Highlights what the text stands for; while it is being typed also what it may become.
    void open(const QString &text, bool typed);

    QVariantList selectedItems() const;
    // Whether the user chose a row here, and the highlight doesn't just follow the text.
    bool isChosenByUser() const { return chosenByUser; }
    // Whether the user has opened a category, and chosen nothing in it yet.
    bool isInCategory() const;
    // True when the key was for the list alone.
    bool transfer_keyDownHandler(QKeyEvent *key);

    // Narrows the list to some rows.
    void setFilter(std::function<bool(const QVariant &row)> filter);

Q_SIGNALS:
    // The user took what is selected.
    void selected();
    // The user looked into a category, and may type a code of it now.
    void categoryOpened();
    void closed();

private:
    void showRows();
    void clicked(int row);

    const CodeList list;
    CodeLookup candidates;
    std::function<bool(const QVariant &)> filter;
    SuggestRows *grid;
    QLabel *emptyLabel;
    QPushButton *btnOk, *btnReverse;
    QString text;
    bool answered = false;
    bool typed = false;
    bool chosenByUser = false;
};
