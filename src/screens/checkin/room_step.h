#pragma once

#include "hotel/stay/stay_time.h"
#include "screens/stay/rmno_change_upgrade_view.h"
#include "screens/stay/stay_step.h"
#include "ui/forms/form.h"

class ButtonBar;
class CDateInput;
class CusNumericStepper;
class FieldTable;
class Pricing;
class SuggestDataInput;
class TimeField;

// The days of a stay and its room.
class MasterStepContainer1 : public StayStep
{
    Q_OBJECT

public:
    MasterStepContainer1(ShownStay &stay, Pricing &pricing);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;
    bool eventFilter(QObject *object, QEvent *event) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    Pricing &pricing;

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
    void setUpgrade(const QString &paidRmtype);
    // The record, the price and the room follow what was typed.
    void chosen();
    // Tells beside the field why a room can't be had; one that was chosen before is taken out.
    void explainRoom(const QString &rmno, bool isChosen);
    void lock();
    void showReason();
    // Of the days; the table has the others.
    QList<FieldCheck> checks(const StayTime &days) const;

    ButtonBar *rbgRsvClass;
    CusNumericStepper *livedayNum, *dayuseHours;
    CDateInput *arrDf, *depDf;
    TimeField *arrTime, *depTime;
    SuggestDataInput *rmtypeInput, *rmnoInput, *upRmtypeInput, *roomChgReason;
    FieldTable *fields;
    StayRoom oldRoom;
    std::optional<StayRoom> needRmtypeUpgrade; // the room before, until the new one has its number
    StayTime checkedDays;                      // for which the room is free
    Latest room;
};
