#pragma once

#include "app/window/module_area.h"

class ButtonBar;
class Grid;

// The messages that somebody has to deal with, and those that were dealt with.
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
