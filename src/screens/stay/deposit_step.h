#pragma once

#include "screens/stay/stay_step.h"

class NumericTextinput;
class QLabel;
class QLineEdit;
class QPushButton;
class SuggestDataInput;

// Takes a deposit for a stay.
class AdvanceReceipt : public StayStep
{
    Q_OBJECT

public:
    explicit AdvanceReceipt(ShownStay &stay);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override {}

private:
    QVariant way() const;
    void showWay();
    void take();
    void clear();

    NumericTextinput *monTI;
    SuggestDataInput *codeTransactionInput, *bank;
    QLineEdit *cardNumText, *remarkText;
    QPushButton *takeBtn;
    QLabel *taken;
    Num begunFor = -1;
    QDateTime begun; // one entry is one payment, however often it is sent
};
