#pragma once

#include "hotel/doorcard/door_card_manager.h"
#include "screens/rooms/doorcard/card_sources.h"
#include "ui/panels/dialog.h"

class ActionList;
class SingleChoiceButtonBar;
class Grid;
class QLabel;

// Makes, reads, cancels and counts the door cards for a stay and for the rooms that belong to it. While the encoder
// (the device for the cards) writes one, the user can continue in the window or close it.
class DoorCardMake : public AbstractWnd
{
    Q_OBJECT

public:
    enum OpeningMode { SelectCards, MakeRoomCardAtOnce }; // "at once": as soon as the window has loaded the stay
    // Opens the window if the user has the right to make cards.
    static void openForStay(const FMasterDto &stay, OpeningMode mode = SelectCards);
    static void openForStays(const QList<Num> &stays);
    // Opens a form for a card without a stay. `rmno` is the room that it suggests.
    static void quickdoorcardMake(const QString &rmno = {});

private:
    DoorCardMake(const DoorCardScope &cardScope, OpeningMode mode);
    // The window opens after a reply. What the user has typed while waiting is meant for this window, unless they have
    // started another action since.
    bool isExpectedByUser() const override { return UserActionId::current().isLatest(); }
    void opened() override;
    void createCardActions();
    void readCardAndShowOwner();
    void showAvailableTabs();
    void connectCardManager();
    void switchToTab(int index);
    void prepareAndShowCards(int tabIndex, const QList<DoorcardMakeDto> &fetchedCards);
    void storeEditsOfCurrentTab();
    void showCardsOfCurrentTab();
    void fillCardGrid(const QList<DoorcardMakeDto> &cards);
    void handleCardEdited(int row, const QByteArray &editedField);
    void modifyShownCards(const std::function<void(DoorcardMakeDto &row)> &change);
    void modifyCardsOnAllTabs(const std::function<void(const DoorCardTab &tab, DoorcardMakeDto &row)> &change);
    void updateRowsAfterCardChange(const DoorcardMakeDto &card, int addedCards);
    void fetchCardCountsOfRoom(const QString &rmno);
    void updateCardCountOfGuest(Num stayId, Num cardCount);
    void prepareReplacementOfLostCard(const DoorcardMakeDto &lostCard);
    void reloadAllTabs();
    enum CardsToWrite {
        AdditionalCards,
        ExistingCards // are written again, so that the number of the guest's cards stays the same
    };
    void makeSelectedCards(CardsToWrite cards);
    void openValidityForm();
    std::optional<DoorcardMakeDto> selectedCard() const;
    QList<DoorcardMakeDto> cardsInGrid() const;

    DoorCardScope includedStays;
    DoorCardManager *const cardManager;
    bool makesCardAtOnce; // until the first card is made
    // The cards on one tab. They are loaded only once, so that the user's changes are kept.
    struct TabWithCardsToMake : DoorCardTab
    {
        std::optional<QList<DoorcardMakeDto>> cardsToMake{};
    };
    QList<TabWithCardsToMake> availableTabs;
    int currentTabIndex = 0;
    StaleReplyFilter latestOriginalCardsRequest; // fetches the start of validity, which copies take from the originals

    SingleChoiceButtonBar *tabButtons;
    Grid *cardGrid;
    QLabel *extraValidityMinutesLabel, *roomAndCardCountsLabel, *encoderBusyLabel;
    QPushButton *lateDepartureButton, *invertChoice;
    ActionList *cardActions;
};

// Reads the card on the encoder, and shows the guest to whom it belongs. The user can also cancel the card.
class ReadDoorCardDialog : public AbstractWnd
{
    Q_OBJECT

public:
    // Reads a card immediately. Opens the window first unless it is open, and returns it.
    static Popup *openAndReadCard();

private:
    ReadDoorCardDialog();
    void readCardOnEncoder();

    DoorCardManager *const cardManager;
    QLabel *encoderLabel; // empty unless the encoder is connected directly
};

// Shows the questions of DoorCardManager as message boxes.
void installDoorCardPromptHandlers();
