#pragma once

#include "hotel/doorcard/door_card_manager.h"
#include "ui/panels/dialog.h"

class Grid;
class QLabel;

// Lists the guests to whom a door card may belong, with buttons for the selected guest. Enter runs the first action.
class DoorCardOwnerWindow : public AbstractWnd
{
    Q_OBJECT

public:
    struct GuestAction
    {
        const char *caption;
        std::function<void(const DoorcardReadMasterDto &guest)> handleGuest;
        bool keepsOpen = false; // keeps the window open, for several actions with the same guest
    };
    // `text` is a note above the list. There must be at least one action.
    DoorCardOwnerWindow(const QString &title, const QString &text, const QList<GuestAction> &guestActions);

    void show(const QVariantList &guests); // call it when the guests are loaded, after open()

private:
    void runGuestAction(const GuestAction &action);
    void setInitialFocus() override;

    QLabel *noGuestLabel;
    Grid *possibleCardOwnersGrid;
    QList<QPushButton *> guestActionButtons;
};

// Shows the guest to whom the card belongs. `cardWindow` is the window in which the user has read the card. It closes
// if the user opens the guest's stay.
void showOwnerOfReadCard(const DoorCardOwner &owner, AbstractWnd *cardWindow);
