#pragma once

#include "ui/panels/oc_container.h"

class QLabel;
class QPropertyAnimation;

// Scrolls the hotel's announcements through a strip below the top bar. The text stops while the mouse pointer is over
// it.
class MarqueeClient : public OCContainer
{
    Q_OBJECT

public:
    MarqueeClient();

    static QVariantList activeAnnouncements(const QVariantList &rows, const QDateTime &now);
    static QString joinAnnouncementTexts(const QVariantList &rows);
    // The start and end position of the text, and the duration of one pass in milliseconds.
    struct Movement
    {
        QPoint from, to;
        int duration = 0;
    };
    static Movement computeMovement(const QString &mode, int durationTime, QSize area, QSize text);

    // The direction: "hrl" right to left, "hlr" left to right, "vtb" top to bottom, "vbt" bottom to top.
    QString mode = "hrl";
    int durationTime = 25'000; // milliseconds for a text of up to 600 pixels

protected:
    void enterEvent(QEnterEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void getMarqueeData(); // fetches the announcements
    void showAnnouncements(const QVariantList &rows);
    void complete(); // draws the announcements, and begins to scroll them
    void drawAnnouncements();
    void restartScrolling();

    QVariantList announcements;
    QLabel *text;
    QPropertyAnimation *animation;
};
