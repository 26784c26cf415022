#pragma once

#include "hotel/doorcard/door_card_manager.h"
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
    static void openForStay(const FMasterDto &stay, bool atOnce = false);
    static void openForStays(const QList<Num> &stays);
    // A card for a room without a stay.
    static void quickdoorcardMake(const QString &rmno = {});

private:
    DoorCardMake(const DoorCardScope &stay, bool atOnce);
    void opened() override;
    void showTabs();
    void showPage(int index);
    void showLoadedCards(int index, const QList<DoorcardMakeDto> &loaded);
    void storePageEdits();
    void showCards();
    void setCards(const QList<DoorcardMakeDto> &cards);
    void handleCellEdit(int row, const QByteArray &field);
    void updateShownCards(const std::function<void(DoorcardMakeDto &row)> &change);
    void updateAllCards(const std::function<void(const CardSource &source, DoorcardMakeDto &row)> &change);
    void addToCardCount(const DoorcardMakeDto &card, int made);
    void setCardCount(Num stay, Num made);
    void selectReplacementCard(const DoorcardMakeDto &card);
    void reload();
    void makeCards(bool counts);
    void editTimes();
    std::optional<DoorcardMakeDto> selected() const;
    QList<DoorcardMakeDto> cards() const;

    DoorCardScope stay;
    DoorCardManager *const manager;
    bool makesCardAtOnce;
    // Each is loaded once, and keeps what was changed in it.
    struct Page : CardSource
    {
        std::optional<QList<DoorcardMakeDto>> cards{};
    };
    QList<Page> pages;
    int currentPage = 0;
    StaleReplyFilter latest;

    ButtonBar *tabs;
    Grid *grid;
    QLabel *timeLimitsLabel, *cardCountsLabel, *encoderStateLabel;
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

    DoorCardManager *const manager;
    QLabel *encoderLabel; // where it is reached directly
};

// What the desk has to ask shows as message boxes.
void connectDoorCardDialogs();
