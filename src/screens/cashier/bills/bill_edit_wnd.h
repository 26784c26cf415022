#pragma once

#include "hotel/bill/bill.h"
#include "hotel/bill/bill_correction.h"

#include <QFrame>

class FieldTable;
class Grid;
class QLabel;

// A bill as fields that can be corrected before it is printed. What is confirmed becomes an edition of its own; the
// folio stays as it is.
class BillEditWnd : public QFrame
{
    Q_OBJECT

public:
    explicit BillEditWnd(const BillView &bill);

    void focusFirst();
    void saveEdition();
    bool isEdited = false; // since it was saved for printing

Q_SIGNALS:
    // The edition is saved, and this is how to print it.
    void toPrintEvent(const BillView &edition);

private:
    void showLines(const QVariantList &rows);
    void addLine();
    void removeLine();
    void markEdited();
    void upRefrs();

    BillView bill;
    FieldTable *fields;
    Grid *lines;
    QLabel *totals;
    BillCorrection::Sums originalSums;
};
