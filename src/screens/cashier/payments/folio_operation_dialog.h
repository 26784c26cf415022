#pragma once

#include "hotel/folio/folio.h"
#include "hotel/stay/stay.h"
#include "remote/fault.h"
#include "ui/panels/dialog.h"

class FieldTable;
class NumericTextinput;
class QLabel;
class SuggestDataInput;
struct CodeTransaction;

// The form for all changes of a folio except payments: charges, adjustments, reversals, splits and transfers. A table
// in the source file defines the fields and the request for each kind of change.
class FolioOperationDialog : public AbstractWnd
{
    Q_OBJECT

public:
    enum Kind {
        PostCharge,
        PostArticle,    // charges an article, such as a drink
        PostAdjustment, // posts a correction, such as -50
        Reverse,
        Split,   // divides a folio line into two
        Transfer // moves folio lines to another guest's account
    };

    FolioOperationDialog(Kind kind, const FMasterDto &stay, const QList<AccountTransRmDto> &lines,
                         const Callback<QList<Num>> &done);

private:
    void createFields();
    CodeTransaction selectedChargeCode() const;
    QString selectedTargetAccount() const;
    void send();
    void handleFault(const Fault &fault);
    void restoreFocusAfterFault(bool opensMessageBox);
    void refreshLinesOnScreen();

    const Kind kind;
    const FMasterDto stay;
    const QList<AccountTransRmDto> lines;
    const Callback<QList<Num>> onDone;         // gets the lines to select in the folio
    const QDateTime startedAt;                 // prevents posting the entry twice
    SuggestDataInput *code, *article, *target; // `target` is the account that gets the transferred lines
    NumericTextinput *quantity, *amount;
    FieldTable *fields = nullptr;
    QLabel *errorLabel;
};
