#pragma once

#include "app/window/module_area.h"
#include "hotel/doorcard/door_card_manager.h"
#include "hotel/doorcard/staff_cards.h"

class ButtonBar;
class FieldTable;
class QLabel;
class QLineEdit;

// Makes door cards for the staff: for the manager, for a short time, or for setting up a lock. Each card is counted and
// logged.
class DoorcardMakeClient : public HistroyClient
{
    Q_OBJECT

public:
    DoorcardMakeClient();
    void opened() override;

private:
    void selectCardType(int kind);
    void focusForm();
    void showPeriod(const CardValidity &period);
    void showRules(const std::optional<DoorcardConfig> &rules);
    void findLock();
    void showNoLockError();
    void runOperation(const QString &operation);
    void sendToEncoder(const QString &operation, const DoorcardConfig &rules);

    int cardType = 0;
    FieldTable *fieldTables[std::size(staffCards)];
    ButtonBar *cardTypeButtons;
    QStackedWidget *forms;
    QLabel *madeCountLabel;
    QLineEdit *roomInput;
    std::optional<DoorcardMapDto> lock; // of the room in the form
    StaleReplyFilter latestRules, latestLock;
};
