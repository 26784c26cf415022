#pragma once

#include "app/window/module_area.h"

class SingleChoiceButtonBar;
class Grid;

// Lists the pending messages and, on a second page, those that have been handled.
class MessagesClient : public HistroyClient
{
    Q_OBJECT

public:
    MessagesClient();
    void opened() override;
    void refresh() override;

private:
    void showMessages();

    SingleChoiceButtonBar *pendingOrDoneButtons;
    Grid *messageGrid;
    QPushButton *doMessageBtn, *btnclear; // mark the selected messages as handled; delete the handled ones
    QLabel *incompleteWarningLabel;
};
