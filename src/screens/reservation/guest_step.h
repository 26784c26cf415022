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

    // The guest has another name, and needs its Latin form.
    void splitName();

private:
    void bookerLeft();

    FieldTable *fields;
    QLineEdit *resrvName, *guestName;
    TimeField *arrTime, *keepTime;
    QLabel *keepTimeDay;
    Latest latest;
};
