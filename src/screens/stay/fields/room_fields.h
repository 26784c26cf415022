#pragma once

#include "hotel/stay/stay_time.h"
#include "screens/stay/record/rmno_change_upgrade_view.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_error.h"

class ButtonBar;
class CDateInput;
class CusNumericStepper;
class ElidedLabel;
class FieldTable;
class Pricing;
class SuggestDataInput;
class TimeField;

// Lists of room types have only those with free rooms: whoever types another one hears that it is full.
void showRoomTypeFull(SuggestDataInput *rmtype, const QString &code);

// The fields for the class of a stay, its days and its room. Forms lay the tables out; here they follow each other, and
// the price follows them.
class RoomFields : public QObject
{
    Q_OBJECT

public:
    RoomFields(QObject *owner, ShownStay &stay, Pricing &pricing);

    // After another record came.
    void setPageValues();
    void getPageValues();
    // The form that has them is shown.
    void opened();
    // Refuses days that can't be; the forms have their own rules.
    bool checkDays() const { return checkFields(fieldChecks(selectedTime())); }
    // All of it, without a word.
    bool isValid() const;

    FieldTable *dateFields, *roomFields, *roomChangeFields;
    QList<FieldTable *> forms() const { return {dateFields, roomFields, roomChangeFields}; }
    ButtonBar *const rbgRsvClass;
    CusNumericStepper *const livedayNum;
    SuggestDataInput *rmnoInput;
    // The first field that is typed in: nights or hours.
    QWidget *firstField() const;
    bool showsCalendar = true; // while nights are typed
    static constexpr int unlimitedNights = 999;
    int maxNights = unlimitedNights; // of all but long stays

    bool eventFilter(QObject *object, QEvent *event) override;

private:
    bool isBookedByHour() const;
    bool startsToday() const;
    bool isLongStay() const;
    StayTime selectedTime() const;
    void showTime(const StayTime &time);
    void showClass();
    void chooseClass();
    void lengthChanged();
    void arrivalChanged();
    void departureChanged();
    void rmtypeChanged();
    void rmnoChanged();
    // Another room type may be an upgrade, for which the guest doesn't pay.
    void confirmUpgrade(const StayRoom &before);
    void cancelUpgrade();
    void setRoom(const StayRoom &chosen);
    void setUpgrade(const QString &paidRmtype);
    // The record, the price and the room follow what was typed.
    void applySelection();
    // Tells beside the field why a room can't be had, unless the user knows; one that was chosen before is taken out.
    void showRoomConflict(const QString &rmno, bool isChosen, bool isTold = false);
    void lock();
    void showReason();
    // Of the days; the table has the others.
    QList<FieldCheck> fieldChecks(const StayTime &days) const;

    ShownStay &stay;
    Pricing &pricing;
    CusNumericStepper *dayuseHours;
    CDateInput *arrDf, *depDf;
    TimeField *arrTime, *depTime;
    ElidedLabel *daysCaption;
    SuggestDataInput *rmtypeInput, *upRmtypeInput, *roomChgReason;
    StayRoom oldRoom;
    std::optional<StayRoom> needRmtypeUpgrade; // the room before, until the new one has its number
    ChosenStayLength length;
    StayTime checkedDays; // for which the room is free
    StaleReplyFilter latestRoomQuery;
};
