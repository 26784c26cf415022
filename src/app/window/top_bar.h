#pragma once

#include "ui/panels/oc_container.h"

class ElidedLabel;
class MiddleContent;
class QLabel;
class QToolButton;

// The bar above all screens: navigation, business date, current user and frequently used tools.
class TopContent : public OCContainer
{
    Q_OBJECT

public:
    explicit TopContent(MiddleContent *area, QWidget *parent = nullptr);

    void opened() override;
    void refreshTime(); // also updates the names of the hotel, the user and the shift

Q_SIGNALS:
    void doubleClicked();

protected:
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    void createLayout();
    void bindShortcuts();
    void connectToMessagesAndDayUses();
    void updateNavigation();
    // Shows a notice with the rooms whose day-use guests should leave now. If there are none, removes the notice.
    void updateDayUseNotice();

    MiddleContent *middleContent;
    QToolButton *backButton, *forwardButton, *refreshButton;
    ElidedLabel *hotelLabel;
    QLabel *trainingLabel;
    QWidget *quickSearchBox;
    QLabel *clockLabel, *shiftLabel;
    QToolButton *mailButton, *trayButton, *dayUseButton, *userButton, *aboutButton, *logoutButton;
    QString notifiedDayUseRooms; // the rooms in the notice of updateDayUseNotice()
};
