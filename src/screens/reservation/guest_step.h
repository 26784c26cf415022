#pragma once

#include "screens/stay/stay_step.h"

class FieldTable;
class QLabel;
class QLineEdit;
class TimeField;

// Who reserves, who comes, and until when the rooms are kept.
class ResrvStep2 : public StayStep
{
    Q_OBJECT

public:
    explicit ResrvStep2(ShownStay &stay);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;

private:
    void bookerLeft();
    void splitName();

    FieldTable *fields;
    QLineEdit *resrvName, *guestName;
    TimeField *arrTime, *keepTime;
    QLabel *keepTimeDay;
    Latest latest;
};
