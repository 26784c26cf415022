#pragma once

#include "app/window/module_area.h"
#include "hotel/doorcard/card_desk.h"
#include "hotel/doorcard/staff_cards.h"

class ButtonBar;
class FieldTable;
class QLabel;
class QLineEdit;

// Cards of the staff: for the manager, for a short time, and those that set up a lock. Each one is counted and logged.
class DoorcardMakeClient : public HistroyClient
{
    Q_OBJECT

public:
    DoorcardMakeClient();
    void opened() override;

private:
    void choose(int kind);
    void focusForm();
    void showPeriod(const CardPeriod &period);
    void showRules(const std::optional<DoorcardConfig> &rules);
    void findLock();
    void refuseRoom();
    void run(const QString &operation);
    void send(const QString &operation, const DoorcardConfig &rules);

    int kind = 0;
    FieldTable *tables[std::size(staffCards)];
    ButtonBar *kinds;
    QStackedWidget *forms;
    QLabel *made;
    QLineEdit *room;
    std::optional<DoorcardMapDto> lock; // of the room that stands in the form
    Latest latestRules, latestLock;
};
