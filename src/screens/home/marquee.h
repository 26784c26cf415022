#pragma once

#include "ui/panels/oc_container.h"

class QLabel;
class QPropertyAnimation;

// The hotel's announcements, moving through a strip below the top bar while there are any. They rest under the pointer.
class MarqueeClient : public OCContainer
{
    Q_OBJECT

public:
    MarqueeClient();

    // The current ones among the answer's rows.
    static QVariantList activeAnnouncements(const QVariantList &rows, const QDateTime &now);
    static QString announcementText(const QVariantList &rows);
    // Where a text of this size begins and ends in a mode, and for how long it is on its way.
    struct Movement
    {
        QPoint from, to;
        int duration = 0;
    };
    static Movement movementFor(const QString &mode, int durationTime, QSize area, QSize text);

    // "hrl" from right to left, "hlr" from left to right, "vtb" from top to bottom, "vbt" from bottom to top.
    QString mode = "hrl";
    int durationTime = 25'000; // for a text of up to 600 points

protected:
    void enterEvent(QEnterEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void getMarqueeData();
    void complete();

    QVariantList announcements;
    QLabel *text;
    QPropertyAnimation *animation;
};
