#pragma once

#include "hotel/workstation/update_chain.h"
#include "ui/panels/oc_container.h"

#include <QTimer>

class QLabel;
class QProgressBar;

// Shows and offers updates below the login form, without taking the focus from it.
class UpdateView : public OCContainer
{
    Q_OBJECT

public:
    UpdateView();

private:
    void showUpdateState();
    QString messageText(bool isPercentKnown) const;
    void startOrStopCountdown();
    void showCountdown();

    UpdateChain &updateChain;
    QLabel *text;
    QProgressBar *progressBar;
    QPushButton *acceptButton, *declineButton;
    QTimer showDelayTimer, countdownTimer;
    int countdownSecondsLeft = 0;
};
