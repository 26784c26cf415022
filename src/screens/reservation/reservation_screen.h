#pragma once

#include "screens/stay/record/stay_screen.h"

class BookerAndGuestNameFields;

// Base class of the screens that create and edit reservations. They only differ in the layout of the form.
class ReservationScreen : public StayScreen
{
    Q_OBJECT

public:
    // `data` can be a new reservation for rooms that the user selected on the room board. This function adds the
    // defaults of a reservation.
    void dealWithData(const QVariant &data) override;

protected:
    explicit ReservationScreen(QLatin1String key);

    FMasterDto createDefaultRecord() override;
    void setPageStatus() override; // shows the buttons that suit the loaded record
    // Esc asks about unsaved changes, like the Close button.
    void keyPressEvent(QKeyEvent *event) override;

    void save() override { save(SaveRequestedByUser); }
    void save(SaveTrigger trigger);
    virtual QString requiredSavePermission() const { return "resrv!fit!edit"; }
    // Calls `allowed` when all prices in the form have arrived and the user has the right to grant them.
    virtual void checkPricesBeforeSave(const Callback<> &allowed) = 0;
    virtual void handleSaved(const FMasterDto &answer, SaveTrigger trigger) = 0;

    // Call when the prices of a new reservation have arrived, so that they don't count as unsaved changes.
    void excludePricesFromUnsavedChanges();
    // Enters the holder of the member card as the booker and the guest.
    void applyMemberCardHolder(const QVariant &card);

    BookerAndGuestNameFields *const bookerAndGuestNameFields;
    QPushButton *detail; // opens the reservation on another screen
    QPushButton *printBtn;

private:
    void printCurrentReservation();
    void printServerRecord(const FMasterDto &current);
    // A save consists of these steps, in this order.
    void validateAndSave(SaveTrigger trigger);
    void checkPricesAndSave(SaveTrigger trigger);
    void sendReservation(SaveTrigger trigger);

    const bool hasOnePageLayout; // otherwise, the form has several steps
    StaleReplyFilter latestSaveCheck;
    QString previousCardHolderMobile; // replaced by the number of the new holder if another member card is selected
};
