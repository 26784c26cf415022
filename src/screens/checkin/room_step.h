#pragma once

#include "hotel/stay/stay_time.h"
#include "screens/stay/rmno_change_upgrade_view.h"
#include "screens/stay/stay_step.h"
#include "ui/forms/form.h"

class ButtonBar;
class CusNumericStepper;
class DateField;
class SuggestDataInput;
class TimeField;

// The days of a stay and its room.
class MasterStepContainer1 : public StayStep
{
    Q_OBJECT

public:
    explicit MasterStepContainer1(ShownStay &stay);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;
    bool eventFilter(QObject *object, QEvent *event) override;

    // The member's hour of departure, or the stored one again.
    void setDepartureTime(QTime time);

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    bool byHour() const;
    bool isLong() const;
    StayTime time() const;
    void showTime(const StayTime &time);
    void showClass();
    void chooseClass();
    void arrivalChanged();
    void departureChanged();
    void rmtypeChanged();
    void rmnoChanged();
    // Another room type may be an upgrade, for which the guest doesn't pay.
    void askUpgrade(const StayRoom &before);
    void cancelUpgrade();
    void setRoom(const StayRoom &room);
    void askRate();
    void lock();
    void showReason();
    QList<FieldCheck> checks() const;

    ButtonBar *rbgRsvClass;
    CusNumericStepper *livedayNum, *dayuseHours;
    DateField *arrDf, *depDf;
    TimeField *arrTime, *depTime;
    SuggestDataInput *rmtypeInput, *rmnoInput, *upRmtypeInput, *roomChgReason;
    QWidget *upgradeRow;
    StayRoom oldRoom;
    std::optional<StayRoom> needRmtypeUpgrade; // the room before, until the new one has its number
    QString openTimeSet;                       // when rooms are rented by the hour
};
