#pragma once

#include "hotel/doorcard/card_desk.h"
#include "screens/rooms/doorcard/card_sources.h"
#include "ui/panels/dialog.h"

class ActionList;
class ButtonBar;
class Grid;
class QLabel;

// The door cards of a stay and of the rooms that go with it: made, read, cancelled and counted. What it shows may
// change or close while a card is written; the desk goes on.
class DoorCardMake : public AbstractWnd
{
    Q_OBJECT

public:
    // For whoever may make cards: for a stay, for the rooms of a reservation, or for several stays. At once: with the
    // card of the room, without another press.
    static void make(const FMasterDto &stay, bool atOnce = false);
    static void makeAll(const QList<Num> &stays);
    // A card for a room without a stay.
    static void quickdoorcardMake(const QString &rmno = {});

private:
    DoorCardMake(const CardStay &stay, bool atOnce);
    void opened() override;
    void showSources();
    void showPage(int index);
    void prepare(int index, const QList<DoorcardMakeDto> &loaded);
    void keepPage();
    void showCards();
    void setCards(const QList<DoorcardMakeDto> &cards);
    void edited(int row, const QByteArray &field);
    void changeShown(const std::function<void(DoorcardMakeDto &row)> &change);
    void changeAll(const std::function<void(const CardSource &source, DoorcardMakeDto &row)> &change);
    void count(const DoorcardMakeDto &card, int made);
    void recount(Num stay, Num made);
    void replaceLost(const DoorcardMakeDto &card);
    void readAgain();
    void makeCards(bool counts);
    void changeTimes();
    std::optional<DoorcardMakeDto> selected() const;
    QList<DoorcardMakeDto> cards() const;

    CardStay stay;
    CardDesk *const desk;
    bool atOnce;
    // Each is loaded once, and keeps what was changed in it.
    struct Page : CardSource
    {
        std::optional<QList<DoorcardMakeDto>> cards{};
    };
    QList<Page> pages;
    int page = 0;
    Latest latest;

    ButtonBar *tabs;
    Grid *grid;
    QLabel *times, *figures, *state;
    QPushButton *depChange, *invertChoice;
    ActionList *actions;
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
    void read();

    CardDesk *const desk;
    QLabel *encoder; // where it is reached directly
};

// What the desk has to ask shows as message boxes.
void connectCardDesk();
