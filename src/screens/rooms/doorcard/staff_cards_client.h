#pragma once

#include "app/window/module_area.h"
#include "hotel/doorcard/door_card_manager.h"
#include "hotel/doorcard/staff_cards.h"

class SingleChoiceButtonBar;
class FieldTable;
class QLabel;
class QLineEdit;

// The screen for the door cards of the staff, not of guests: for the manager, for setting the clock of a lock, or for
// setting up a lock. Each card is counted and logged. The encoder is the device that writes and reads the cards.
class DoorcardMakeClient : public HistroyClient
{
    Q_OBJECT

public:
    DoorcardMakeClient();
    void opened() override;

private:
    void createForms();
    QLayout *createOperationButtons();
    void selectCardType(int index);
    void updatePeriodAndCardCount();
    void focusCurrentForm();
    void showCardPeriod(const CardValidity &period);
    void applyManagerCardRules(const std::optional<DoorcardConfig> &rules);
    void fetchLockOfRoom();
    void showMissingRoomLockError();
    void validateAndSendToEncoder(const QString &operation);
    void sendCardCommandToEncoder(const QString &operation, const DoorcardConfig &rules);

    int selectedCardType = 0; // an index of staffCardKinds
    FieldTable *fieldsByCardType[std::size(staffCardKinds)];
    SingleChoiceButtonBar *cardTypeButtons;
    QStackedWidget *cardForms;
    QLabel *madeCardCountLabel;
    QLineEdit *doorLockRoomInput;
    std::optional<DoorcardMapDto> lockOfEnteredRoom; // of the room in the form
    StaleReplyFilter latestRulesRequest, latestRoomLockRequest;
};
