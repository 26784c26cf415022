#pragma once

#include "app/window/module_area.h"

class ButtonBar;
class Grid;

// Lists the messages that still have to be handled, and those that were handled.
class MessagesClient : public HistroyClient
{
    Q_OBJECT

public:
    MessagesClient();
    void opened() override;
    void refresh() override;

private:
    void showMessages();

    ButtonBar *pages;
    Grid *messages;
    QPushButton *doMessageBtn, *btnclear;
    QLabel *incompleteWarning;
};
