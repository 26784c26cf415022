#pragma once

#include "hotel/folio/deposits.h"
#include "screens/stay/stay_step.h"

class ButtonBar;
class NumericTextinput;
class QLabel;
class QLineEdit;
class QPushButton;
class SuggestDataInput;

// Takes a deposit for a stay, or holds an amount on the guest's card.
class AdvanceReceipt : public StayStep
{
    Q_OBJECT

public:
    explicit AdvanceReceipt(ShownStay &stay);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override {}
    QString unfinished() const override;

private:
    bool inAuth() const;
    void enter(bool inAuth);
    CodeTransaction code() const;
    void showWay();
    void take();
    void taken(const Deposits::Payment &payment, const QList<Num> &lines);
    void clear();

    ButtonBar *kinds;
    NumericTextinput *monTI;
    SuggestDataInput *codeTransactionInput, *bank;
    QLineEdit *cardNumText, *authNumText, *remarkText;
    QPushButton *takeBtn;
    QLabel *done;
    Num begunFor = -1;
    QDateTime begun, lastBegun; // one entry is one payment, however often it is sent
};
