#pragma once

#include "screens/stay/record/stay_screen.h"

class BookerNames;

// A screen that takes reservations, and shows and changes those that are there: how they are saved and confirmed in
// writing, whatever its form looks like.
class ReservationScreen : public StayScreen
{
    Q_OBJECT

public:
    // Rooms that were picked on the room board get their blocks here.
    void dealWithData(const QVariant &data) override;

protected:
    explicit ReservationScreen(QLatin1String key);

    FMasterDto newRecord() override;
    void setPageStatus() override;
    // Esc asks about what was changed, as the close button does.
    void keyPressEvent(QKeyEvent *event) override;

    void save() override { save(false); }
    // Going on from the last step that a new reservation needs saves it.
    void save(bool goingOn);
    virtual QString savePermission() const { return "resrv!fit!edit"; }
    // Of the form: goes on with prices that are known, and allowed.
    virtual void confirmPrices(const Callback<> &allowed) = 0;
    // In place of the record that was typed.
    virtual void showSaved(const FMasterDto &answer, bool goingOn) = 0;

    // The price that a new reservation begins with is nobody's change.
    void markPricesUnchanged();
    // The holder of the card books, and comes.
    void applyCardHolder(const QVariant &card);

    BookerNames *const bookerNames;
    QPushButton *detail, *printBtn;

private:
    void print();
    void validateAndSave(bool goingOn);
    void send(bool goingOn);

    const bool isOnePage;
    StaleReplyFilter latestConfirmation;
    QString cardHolderMobile; // which came with the last card
};
