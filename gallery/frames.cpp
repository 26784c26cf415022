#include "pages.h"
#include "ui/badge.h"
#include "ui/callout_frame.h"
#include "ui/icon.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QMenu>
#include <QPushButton>
#include <QToolButton>

QWidget *frames()
{
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    int place = 0;
    for (const char *side : {"left", "right", "top", "bottom", "none"}) {
        auto *frame = new CalloutFrame;
        auto *text = new QLabel(QString("Callout, arrow %1").arg(side));
        auto *close = new QPushButton(word("Cancel"));
        auto *layout = new QVBoxLayout(frame);
        layout->addWidget(text);
        layout->addWidget(close, 0, Qt::AlignRight);
        frame->pointAt(page, side);
        grid->addWidget(frame, place / 3, place % 3);
        ++place;
    }
    auto *message = new QToolButton;
    message->setIcon(icon("message"));
    setCount(message, 7);
    auto *mail = new QToolButton;
    mail->setIcon(icon("mail"));
    setCount(mail, 250);
    auto *texts = new QVBoxLayout;
    for (const char *look : {"title", "figure", "muted", "good", "warning", "error"}) {
        auto *label = new QLabel(QString("%1 128.00").arg(look));
        setLook(label, look);
        texts->addWidget(label);
    }
    grid->addWidget(card("Badges", row({message, mail})), 2, 0);
    grid->addWidget(card("Texts", texts), 2, 1);
    auto *group = new QGroupBox(word("Guest"));
    auto *inside = new QVBoxLayout(group);
    inside->addWidget(new QLabel("Grace Lin"));
    grid->addWidget(group, 2, 2);
    return page;
}
