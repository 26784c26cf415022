#pragma once

#include "hotel/doorcard/card_desk.h"
#include "ui/panels/dialog.h"

class Grid;
class QLabel;

// The guests that a card may belong to, and what can be done with the chosen one; Enter does the first.
class CardGuests : public AbstractWnd
{
    Q_OBJECT

public:
    struct Way
    {
        const char *caption;
        std::function<void(const DoorcardReadMasterDto &guest)> go;
        bool staysOpen = false; // for what else is to be done with the guest
    };
    CardGuests(const QString &title, const QString &text, const QList<Way> &ways);

    void show(const QVariantList &guests);

private:
    void run(const Way &way);
    void focusStart() override;

    QLabel *nobody;
    Grid *grid;
    QList<QPushButton *> buttons;
};

// Whose card it is, and the way to their stay, which closes the window that read the card.
void showCardOwner(const CardOwner &owner, AbstractWnd *reader);
