#include "ui/theme/badge.h"

#include "ui/theme/theme.h"

#include <QEvent>
#include <QPainter>
#include <QWidget>

namespace {
// The number at the corner of a button. Clicks on it are passed to the button.
class Badge : public QWidget
{
    Q_OBJECT

public:
    explicit Badge(QWidget *button)
        : QWidget(button)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        button->installEventFilter(this);
    }

    void showText(const QString &newText)
    {
        text = newText;
        QFont small = Theme::boldFont(Theme::Secondary);
        small.setPixelSize(Theme::size(10));
        setFont(small);
        const int height = Theme::size(14), minWidth = height; // a single digit is in a circle
        resize(std::max(minWidth, fontMetrics().horizontalAdvance(text) + Theme::size(8)), height);
        setVisible(!text.isEmpty());
        moveToCorner();
        update(); // resize() doesn't repaint if the new number is as wide as the old one
    }

    bool eventFilter(QObject *button, QEvent *event) override
    {
        if (event->type() == QEvent::Resize)
            moveToCorner();
        return QWidget::eventFilter(button, event);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(Qt::NoPen);
        painter.setBrush(Theme::colour(Theme::Error));
        painter.drawRoundedRect(rect(), height() / 2.0, height() / 2.0);
        painter.setPen(Theme::colour(Theme::OnAccent));
        painter.drawText(rect(), Qt::AlignCenter, text);
    }

private:
    void moveToCorner() { move(parentWidget()->width() - width(), 0); }

    QString text;
};
} // namespace

void setBadgeCount(QWidget *button, double count)
{
    auto *badge = button->findChild<Badge *>(QString(), Qt::FindDirectChildrenOnly);
    if (!badge) {
        badge = new Badge(button);
        const bool hasStyleClass = button->property("styleClass").isValid(); // a widget can have only one
        if (!hasStyleClass)
            setStyleClass(button, "counted"); // reserves space for the badge
    }
    badge->showText(badgeText(count));
}

QString badgeText(double count)
{
    if (count < 1)
        return {};
    return count >= 100 ? "99+" : QString::number(int(count));
}

#include "badge.moc"
