#pragma once

#include "hotel/rate/pricing.h"
#include "hotel/stay/registered_guests.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/panels/dialog.h"

class ElidedLabel;
class FieldTable;
class Grid;
class PaymentForm;
class QCheckBox;
class QLineEdit;
class RateFields;
class StaySave;
class SuggestDataInput;
class SuggestedRecordsCallback;

// Checks in guests who are already registered in the police system. They get a free room together with their
// companions, join an occupied room, or get the room that they have reserved.
class MasterCheckInByPolice : public AbstractWnd
{
    Q_OBJECT

public:
    // Values of `orgPage`, the place from which the window was opened.
    static constexpr QLatin1String OpenedFromRoomBoard{"roomSta"}, OpenedFromStay{"roomItem"};
    // Lists the guests who are registered for the room `rmno`. If it is empty, lists the guests of all rooms.
    MasterCheckInByPolice(const QString &orgPage, const QString &rmno);

private:
    void createGuestFields();
    void createDetailsLayout();
    void fetchReservedRooms(const SuggestedRecordsCallback &answer);
    QString arrivalError() const;
    QString departureError() const;
    void connectGuestList();
    void connectGuestFields();
    void connectPricing();
    void trackEdits(); // keeps `isEdited` up to date
    void opened() override;
    void handleCloseRequest() override;
    void handlePoliceSystemReply(const DeviceReply &reply);
    void showPoliceSystemFailure(const QString &reason);
    void fetchStaysOfRegisteredGuests();
    void showGuestList();
    void selectGuestInList(const std::optional<PoliceGuestLog> &guest);
    void saveOrDiscardEditsThenShowSelectedGuest();
    void showGuest(const std::optional<PoliceGuestLog> &guest);
    void clearInputForPreviousGuest();
    void applyMemberCardIfSameGuest(const QString &cardNo);
    void showCompanions(const RegisteredGuests::PoliceRecords &guests);
    RegisteredGuests::PoliceRecords selectedCompanions() const;
    void updateEnabledFields();

    void handleFieldEdited(const QByteArray &name);
    // Call after the program has changed the dates of the stay. Updates the length of stay and the price.
    void applyChangedDates();
    void showDatesAndLength(const StayPeriod &days);
    void setBookedByHour(bool byHour);
    void applySelectedReservation();
    void fillGuestFromDataInIdNo();

    // What the user has confirmed with a click on the button for the check-in.
    struct CheckInRequest
    {
        PoliceGuestLog guest; // the shown guest, as registered with the police
        bool isRoomOccupied, hasReservation;
        MasterBase quotedStay; // the dates and the price that were shown
        QList<FieldTable *> forms;
        std::shared_ptr<void> inputPause; // delays key presses until the check-in starts or the user declines it
    };
    // The steps of a check-in, in this order. A guest who joins others in an occupied room has no price and pays no
    // deposit. A guest with a reservation only pays the deposit, because the price is already agreed.
    void validateAndCheckIn();
    void checkGuests(const CheckInRequest &request);
    void ensureGuestsNotInOtherRooms(const QStringList &idNumbers, const Callback<> &proceed);
    void continueWithCheckedGuests(const CheckInRequest &request);
    void checkPrice(const CheckInRequest &request);
    void confirmPrice(const CheckInRequest &request);
    void confirmPayment(const CheckInRequest &request);
    // Completes the guest's data, loads the stay of the guests in the room, and adds the guest to it.
    void joinOccupiedRoom(const PoliceGuestLog &guest);
    void addGuestToRoom(const PoliceGuestLog &guest, const FMasterDto &enteredStay,
                        const std::optional<FMasterDto> &roomStay, const Callback<Fault> &failed);
    void checkInToReservedRoom(const PoliceGuestLog &guest);
    // Completes the guests' data, asks whether to use a reservation of the guest, and then saves. `inputPause` queues
    // key presses until the check-in starts or the user declines it.
    void checkInWalkIn(const PoliceGuestLog &guest, const std::shared_ptr<void> &inputPause);
    void saveWalkIn(FMasterDto walkInStay);
    void startSave(StaySave *save);
    void takeDeposit(const FMasterDto &checkedInStay);
    // `refusedPayment` contains the values of a deposit that couldn't be posted. The stay then opens with them.
    void openStayAfterCheckIn(Num id, const QVariant &refusedPayment);
    void setCheckInRunning(bool isRunning);

    const QString orgPage, rmno;
    ShownStay stay;
    Pricing pricing;
    QVariantList policeSystemGuests;
    // The same guests with the server's data about their rooms and stays.
    RegisteredGuests::PoliceRecords guestsWithServerData;
    RegisteredGuests::PoliceRecords companions; // other registered guests for the same room as the shown guest
    QList<QCheckBox *> companionCheckBoxes;
    QString emptyListText; // explains why the list is empty
    // The rate code for nights. It is restored when the user changes a stay by the hour back to nights.
    QString previousOvernightRatecode;
    std::optional<PoliceGuestLog> shownGuest;
    bool isEdited = false; // whether the form has unsaved edits
    bool isArrivalEdited = false;
    SelectedStayLength selectedStayLength;
    std::optional<StayPeriod> daysBeforeReservation; // restored if the user removes the selected reservation
    StaleReplyFilter latestStaysRequest, latestIdNoRequest;
    bool isCheckInRunning = false;
    // Valid while the checks before the check-in are running. A second press of Enter must not start them again,
    // because the user would have to answer the same question twice.
    std::weak_ptr<void> runningChecks;

    QLineEdit *filterRmno;
    QCheckBox *is_done; // lists the guests who have already checked in
    QCheckBox *dur;     // the stay is a day use, which is sold by the hour
    Grid *guestGrid;
    SuggestDataInput *listResrv; // the reserved room that the guest gets
    FieldTable *guestFields;
    RateFields *rateFields;
    PaymentForm *depositForm;
    ElidedLabel *daysCaption, *listStatusLabel;
    QWidget *detailStep;
    QWidget *liveG; // contains the check boxes for the companions
    QWidget *rateFieldsContainer;
    QPushButton *okBtn; // starts the check-in
    QPushButton *cancel;
};
