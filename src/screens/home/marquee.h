#pragma once

#include "ui/panels/opened.h"

class QLabel;
class QPropertyAnimation;

// The hotel's announcements, moving through a strip below the top bar while there are any. They rest under the pointer.
class MarqueeClient : public OCContainer
{
    Q_OBJECT

public:
    MarqueeClient();

    // The current ones among the answer's rows.
    static QVariantList current(const QVariantList &rows, const QDateTime &now);
    static QString textOf(const QVariantList &rows);

protected:
    void enterEvent(QEnterEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    void getMarqueeData();
    void complete();

    QVariantList rows;
    QLabel *text;
    QPropertyAnimation *move;
};
