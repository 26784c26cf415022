#pragma once

#include "hotel/doorcard/card_desk.h"
#include "screens/doorcard/card_sources.h"
#include "ui/panels/dialog.h"

class ButtonBar;
class Grid;
class QLabel;

// The door cards of a stay and of the rooms that go with it: made, read, cancelled and counted. What it shows may
// change or close while a card is written; the desk goes on.
class DoorCardMake : public AbstractWnd
{
    Q_OBJECT

public:
    // For whoever may make cards. At once: with the card of the room, without another press.
    static void make(const FMasterDto &stay, bool atOnce = false);

private:
    DoorCardMake(const CardStay &stay, bool atOnce);
    void opened() override;
    void showSources();
    void load(int index);
    void prepare(const QList<DoorcardMakeDto> &loaded);
    void setCards(const QList<DoorcardMakeDto> &cards);
    void edited(int row, const QByteArray &field);
    void count(const DoorcardMakeDto &card, int made);
    void makeCards(bool counts);
    void makeTemporary();
    void changeTimes();
    std::optional<DoorcardMakeDto> selected() const;
    QList<DoorcardMakeDto> cards() const;

    const CardStay stay;
    CardDesk *const desk;
    bool atOnce;
    QList<CardSource> sources;
    int source = 0;
    Latest latest;

    ButtonBar *tabs;
    Grid *grid;
    QLabel *times, *figures, *state;
    QPushButton *markDoorCard, *readDoorCard, *killDoorCard, *noCardCancle, *temporary1, *handTime, *depChange,
        *cardRefresh;
};

// Only reads and cancels.
class DoorCardReader : public AbstractWnd
{
    Q_OBJECT

public:
    // Reads the card at once, in the window that is open already or in a new one.
    static Popup *readCard();

private:
    DoorCardReader();
    QLabel *state;
};

// What the desk has to ask shows as message boxes.
void connectCardDesk();
