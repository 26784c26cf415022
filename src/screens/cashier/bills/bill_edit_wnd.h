#pragma once

#include "hotel/bill/bill.h"
#include "hotel/bill/bill_correction.h"

#include <QFrame>

class FieldTable;
class Grid;
class QLabel;

// Lets the user correct a bill before it is printed. The corrected bill is saved separately; the guest's folio doesn't
// change.
class BillEditWnd : public QFrame
{
    Q_OBJECT

public:
    explicit BillEditWnd(const BillView &bill);

    void focusFirstField();
    void saveCorrectedPrintout();
    bool hasUnsavedChanges = false;

Q_SIGNALS:
    // Emitted after the corrected bill was saved, so that the viewer prints it.
    void correctedBillSaved(const BillView &correctedBill);

private:
    void createHeaderFields();
    void createBillLineGrid();
    void fetchBillLines();
    void showBillLines(const QVariantList &rows);
    void addBillLine();
    void removeSelectedBillLine();
    void markAsEdited();
    void upRefrs(); // shows the totals

    BillView bill;
    FieldTable *headerFields;
    Grid *billLineGrid;
    QLabel *totalsLabel;
    BillCorrection::ChargeAndPaymentSums originalSums; // before the corrections
};
