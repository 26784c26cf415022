#include "pages.h"
#include "ui/icon.h"

#include <QCheckBox>
#include <QFrame>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

namespace {
QPushButton *button(const char *text, const char *look = nullptr, bool checked = false)
{
    auto *button = new QPushButton(word(text));
    if (look)
        setLook(button, look);
    button->setCheckable(checked);
    button->setChecked(checked);
    return button;
}

QToolButton *tool(const char *name, const char *text = nullptr)
{
    auto *button = new QToolButton;
    button->setIcon(icon(name));
    button->setAutoRaise(true);
    if (text) {
        button->setText(word(text));
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setIconSize(QSize(1, 1) * Theme::size(28));
        setLook(button, "tile");
    }
    return button;
}

template <class T>
T *choice(const char *text, bool checked)
{
    auto *box = new T(word(text));
    box->setChecked(checked);
    return box;
}

QWidget *segments()
{
    auto *frame = new QFrame;
    setLook(frame, "segments");
    auto *layout = new QHBoxLayout(frame);
    const int inset = Theme::size(2);
    layout->setContentsMargins(inset, inset, inset, inset);
    layout->setSpacing(inset);
    for (const char *text : {"Arrivals today", "In house", "Departure"}) {
        auto *segment = button(text, "segment");
        segment->setCheckable(true);
        segment->setAutoExclusive(true);
        segment->setChecked(layout->isEmpty());
        layout->addWidget(segment);
    }
    return frame;
}
} // namespace

QWidget *buttons()
{
    auto *page = new QWidget;
    auto *partly = choice<QCheckBox>("Breakfast included", false);
    partly->setTristate(true);
    partly->setCheckState(Qt::PartiallyChecked);
    auto *layout = column({
        card("Push buttons", column({})),
    });
    auto *pushes = new QVBoxLayout;
    pushes->addLayout(row({button("Check in", "primary"), button("Save"), button("Cancel"),
                           button("In house", nullptr, true), button("More", "quiet"), button("More", "link")}));
    pushes->addLayout(row({disabled(button("Check in", "primary")), disabled(button("Save")),
                           disabled(button("Cancel")), disabled(button("In house", nullptr, true)),
                           disabled(button("More", "quiet")), disabled(button("More", "link"))}));
    delete layout->takeAt(0)->widget();
    layout->addWidget(card("Push buttons", pushes));
    layout->addWidget(card("One of several", row({segments(), disabled(segments())})));
    layout->addWidget(
        card("Icon buttons",
             row({tool("arrival"), tool("departure"), tool("print"), tool("refresh"), disabled(tool("delete")),
                  tool("bed", "Room"), tool("reservation", "Reservation"), disabled(tool("departure", "Check out"))})));
    layout->addWidget(
        card("Choices", row({choice<QCheckBox>("Breakfast included", true), choice<QCheckBox>("Deposit", false), partly,
                             disabled(choice<QCheckBox>("Deposit", true)), choice<QRadioButton>("Guest", true),
                             choice<QRadioButton>("Room", false), disabled(choice<QRadioButton>("Room", true))})));
    page->setLayout(layout);
    return page;
}
