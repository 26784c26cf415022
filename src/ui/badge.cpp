#include "ui/badge.h"

#include "ui/theme.h"

#include <QEvent>
#include <QLabel>

namespace {
// Stays at the corner of its button and lets clicks through.
class Badge : public QLabel
{
public:
    explicit Badge(QWidget *button)
        : QLabel(button)
    {
        setLook(this, "badge");
        setAlignment(Qt::AlignCenter);
        setAttribute(Qt::WA_TransparentForMouseEvents);
        button->installEventFilter(this);
    }

    void place()
    {
        adjustSize();
        move(parentWidget()->width() - width(), 0);
    }

    bool eventFilter(QObject *button, QEvent *event) override
    {
        if (event->type() == QEvent::Resize)
            place();
        return QLabel::eventFilter(button, event);
    }
};
} // namespace

void setCount(QWidget *button, double count)
{
    auto *badge = static_cast<Badge *>(button->findChild<QLabel *>("badge", Qt::FindDirectChildrenOnly));
    if (!badge) {
        badge = new Badge(button);
        badge->setObjectName("badge");
    }
    const QString text = countText(count);
    badge->setText(text);
    badge->setVisible(!text.isEmpty());
    badge->place();
}

QString countText(double count) { return count >= 100 ? "99+" : count >= 1 ? QString::number(int(count)) : QString(); }
