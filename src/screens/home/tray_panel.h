#pragma once

#include "ui/panels/callout_panel.h"

class QLabel;
class QScrollArea;
class QVBoxLayout;

// The cards of parked work. A press on one goes on with it.
class TrayPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit TrayPanel(QWidget *owner = nullptr);
    void opened() override;

protected:
    void setInitialFocus() override;

private:
    void showCards();

    QVBoxLayout *cards;
    QLabel *emptyLabel;
    QWidget *list;
    QScrollArea *scrollArea;
    QList<QPair<QString, QWidget *>> screenButtons; // the buttons by the screens that they open
};
