#pragma once

#include "hotel/doorcard/door_card_manager.h"
#include "ui/panels/dialog.h"

class Grid;
class QLabel;

// Lists the guests to whom a door card may belong, with buttons for the selected guest. Enter runs the first action.
class CardGuestPicker : public AbstractWnd
{
    Q_OBJECT

public:
    struct GuestAction
    {
        const char *caption;
        std::function<void(const DoorcardReadMasterDto &guest)> run;
        bool keepsOpen = false; // keeps the window open, for several actions with the same guest
    };
    CardGuestPicker(const QString &title, const QString &text, const QList<GuestAction> &ways);

    void show(const QVariantList &guests);

private:
    void run(const GuestAction &way);
    void setInitialFocus() override;

    QLabel *emptyLabel;
    Grid *grid;
    QList<QPushButton *> buttons;
};

// Shows who owns the card. A button opens the stay and closes the window `reader`.
void showCardOwner(const DoorCardHolder &owner, AbstractWnd *reader);
