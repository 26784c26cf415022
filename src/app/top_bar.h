#pragma once

#include "ui/opened.h"

class MiddleContent;
class QLabel;
class QToolButton;

// The bar above all screens: the way around, the hotel's day, and who is at work.
class TopContent : public OCContainer
{
    Q_OBJECT

public:
    explicit TopContent(MiddleContent *area, QWidget *parent = nullptr);

    void opened() override;
    void refreshTime();

    // Ends the login, after a question when work would be lost.
    void logout();

Q_SIGNALS:
    void doubleClicked();

protected:
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    void showWay();

    MiddleContent *area;
    QToolButton *back, *forward, *refresh, *home;
    QLabel *hotel, *clock, *cashier, *user, *training;
};
