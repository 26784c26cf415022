#pragma once

#include "hotel/doorcard/door_card_manager.h"
#include "ui/panels/dialog.h"

class Grid;
class QLabel;

// The guests that a card may belong to, and what can be done with the chosen one; Enter does the first.
class CardGuestPicker : public AbstractWnd
{
    Q_OBJECT

public:
    struct GuestAction
    {
        const char *caption;
        std::function<void(const DoorcardReadMasterDto &guest)> run;
        bool keepsOpen = false; // for what else is to be done with the guest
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

// Whose card it is, and the way to their stay, which closes the window that read the card.
void showCardOwner(const DoorCardHolder &owner, AbstractWnd *reader);
