#pragma once

#include "screens/stay/stay_step.h"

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
    struct Text
    {
        QLineEdit *field;
        std::function<QString &(FMasterDto &)> stored;
    };

    void bookerLeft();
    void splitName();

    QLineEdit *resrvName, *guestName, *mobileTi, *phoneTi, *groupCodeTi, *groupManagerTi, *remark;
    TimeField *arrTime, *keepTime;
    QLabel *keepTimeDay;
    QList<Text> texts;
    Latest latest;
};
