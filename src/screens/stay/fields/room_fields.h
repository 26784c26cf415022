#pragma once

#include "hotel/stay/stay_period.h"
#include "screens/stay/record/rmno_change_upgrade_view.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_error.h"

class SingleChoiceButtonBar;
class CDateInput;
class CusNumericStepper;
class ElidedLabel;
class FieldTable;
class Pricing;
struct RoomToopTip;
class SuggestDataInput;
class TimeField;

// Shows a hint that the room type is full. The field only lists types with free rooms, so it would reject the code
// without giving a reason.
void showRoomTypeFullHint(SuggestDataInput *rmtype, const QString &code);

// The form fields for the class of a stay (by night, by hour, or long-term), its dates and its room. The forms place
// the tables in their layouts. This class keeps the fields and the price consistent.
class RoomFields : public QObject
{
    Q_OBJECT

public:
    RoomFields(QObject *owner, ShownStay &stay, Pricing &pricing);

    // Call after another record was loaded.
    void setPageValues();
    // Gets the values of the fields, and writes them into the record.
    void getPageValues();
    // Call when the form becomes visible.
    void opened();
    // Shows an error and returns false if the dates are impossible. The forms check their other fields
    // themselves.
    bool validateDates() const { return validateFields(createDateChecks(selectedPeriod())); }
    // Checks all fields without showing errors.
    bool areFieldsValid() const;

    FieldTable *dateFields, *roomFieldTable, *upgradeAndChangeReasonFields;
    QList<FieldTable *> fieldTables() const { return {dateFields, roomFieldTable, upgradeAndChangeReasonFields}; }
    SingleChoiceButtonBar *const rbgRsvClass; // the class of the stay
    CusNumericStepper *const livedayNum;      // the number of nights
    SuggestDataInput *rmnoInput;
    // Returns the field that the user fills in first: nights or hours.
    QWidget *stayLengthField() const;
    bool opensCalendarOnNightsFocus = true; // whether the calendar opens while the user enters the number of nights
    static constexpr int maxLongStayNights = 999;
    int maxShortStayNights = maxLongStayNights; // forms can set a lower limit

    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void createInputs();
    void createDateFields();
    void createRoomFields();
    void createUpgradeAndChangeReasonFields();
    void connectFields();
    bool isOnePageForm() const;
    bool isBookedByHour() const;
    bool mustStartToday() const;
    bool isLongStay() const;
    StayPeriod selectedPeriod() const;
    QTime loadedDepartureTime() const;
    void showDates(const StayPeriod &period);
    void updateFieldsForStayClass();
    void handleStayClassSelected();
    void handleStayLengthEdited();
    void handleArrivalEdited();
    void handleDepartureEdited();
    void handleRoomTypeEdited();
    void handleRoomNumberEdited();
    // Asks whether the move to another room type is a free upgrade.
    void askIfUpgradeIsFreeAndApply(const RoomTypeAndNumber &previousRoom);
    void confirmAndCancelUpgrade();
    void setSelectedRoom(const RoomTypeAndNumber &room);
    void setPaidRoomType(const QString &paidRmtype);
    // Writes the fields to the record, updates the price, and checks whether the room is free on the new dates.
    void applyEditsAndFetchPrice();
    // Why a room may not be available: the field doesn't offer the typed number, the dates of the selected room have
    // changed, or the server has rejected the stay.
    enum RoomConflictCause { NumberNotOffered, DatesChanged, SaveRejected };
    // Asks the server why a room isn't available, and shows the reason. If the room is already selected, removes it
    // from the form.
    void fetchAndShowRoomConflict(const QString &rmno, RoomConflictCause cause);
    void showRoomConflict(const QString &rmno, RoomConflictCause cause, const RoomToopTip &roomWithStaysAndClosures);
    void updateFieldLocks();
    // Whether the user has changed the room of a saved stay.
    bool isRoomChanged() const;
    void askForReasonAndTellServerIfRoomChanged();
    // Returns the checks that compare the dates with each other and with today. The tables contain the checks of
    // single fields.
    QList<FieldCheck> createDateChecks(const StayPeriod &period) const;

    ShownStay &stay;
    Pricing &pricing;
    CusNumericStepper *dayuseHours;
    CDateInput *arrDf, *depDf; // the dates of arrival and departure
    TimeField *arrTime, *depTime;
    ElidedLabel *stayLengthFieldCaption;
    SuggestDataInput *rmtypeInput;
    SuggestDataInput *roomChgReason; // why the guest moves to another room
    SuggestDataInput *upRmtypeInput; // the room type that the guest pays after a free upgrade
    RoomTypeAndNumber selectedRoom;
    // The room that the guest had before the user changed the room type. It is only set until the user selects a room
    // of the new type. The program then asks about an upgrade, and shows the previous room in the question.
    std::optional<RoomTypeAndNumber> roomBeforeTypeChange;
    SelectedStayLength selectedStayLength;    // kept when the user changes the arrival
    StayPeriod periodCheckedForRoomConflicts; // for other dates, the program checks again whether the room is free
    StaleReplyFilter latestRoomQuery;
};
