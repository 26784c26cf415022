#pragma once

#include "ui/panels/oc_container.h"

class ElidedLabel;
class MiddleContent;
class QLabel;
class QToolButton;

// The bar above all screens: the way around, the hotel's day, who is at work, and what is always at hand.
class TopContent : public OCContainer
{
    Q_OBJECT

public:
    explicit TopContent(MiddleContent *area, QWidget *parent = nullptr);

    void opened() override;
    void refreshTime();

Q_SIGNALS:
    void doubleClicked();

protected:
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    void updateNavigation();
    // Which rooms are due, as long as there are any.
    void notifyDayUseRooms();

    MiddleContent *area;
    QToolButton *back, *forward, *refresh;
    ElidedLabel *hotel;
    QLabel *training;
    QWidget *search;
    QLabel *clock, *cashier;
    QToolButton *mail, *tray, *dayUse, *user, *about;
    QString notifiedDayUseRooms; // that the user was told
};
