/*
 * Shows text styles, badges, cards, button bars and callout frames, mostly in fixed sample states.
 * The callouts are drawn by a small widget that leaves its painting and margins to a
 * CalloutFramePainter, and the page contains one for each side of the arrow and one with "none".
 */
#include "pages.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/panels/callout_frame_painter.h"
#include "ui/theme/badge.h"
#include "ui/theme/icon.h"

#include <QGroupBox>
#include <QPushButton>
#include <QToolButton>

namespace {
// Joins a CalloutFramePainter to a widget with content. The painter is initialised before the
// constructor's body runs, which is why its margins can be read there.
struct CalloutWidget : QWidget
{
    explicit CalloutWidget(const char *side)
        : frame{side, this}
    {
        auto *save = new QPushButton;
        setText(save, "save");
        setStyleClass(save, "primary");
        Column{new QLabel(QString("Arrow: %1").arg(side)), Row{stretch, save}}.attachTo(this);
        // A layout stays within the contents margins of its widget, so this keeps the label and
        // the button off the painted frame.
        setContentsMargins(frame.margins());
    }
    // Draws only the frame. Qt paints the label and the button afterwards, as they are child
    // widgets.
    void paintEvent(QPaintEvent *) override { frame.paint(this); }
    CalloutFramePainter frame;
};
} // namespace

QWidget *createFramesPage()
{
    auto *texts = new QVBoxLayout;
    // Each label repeats the same figure and adds the name of its class, so that the styles can be
    // compared.
    for (const char *styleClass : {"title", "figure", "", "muted", "good", "warning", "error"}) {
        auto *label = new QLabel(QString("1,280.00 %1").arg(styleClass));
        setStyleClass(label, styleClass);
        texts->addWidget(label);
    }
    auto *message = new QToolButton;
    message->setIcon(icon("message"));
    // The two badges show a count of one digit and one of three digits.
    setBadgeCount(message, 7);
    auto *mail = new QToolButton;
    mail->setIcon(icon("mail"));
    setBadgeCount(mail, 250);
    auto *selected = createTitledFrame("Selected card", new QVBoxLayout);
    setSelected(selected, true);
    auto *group = new QGroupBox;
    setText(group, "cms_guest_label");
    Column{new QLabel("Grace Lin")}.attachTo(group);

    auto *bar = new SingleChoiceButtonBar({"check_in", "cm_resrv_label", "market"});
    constexpr int maxButtonWidth = 90;
    // The same kind of bar, but with a limit for the width of its buttons.
    auto *narrowBar = new SingleChoiceButtonBar({"check_in_nights", "basic:switch_to_another_hotel"}, maxButtonWidth);
    auto *disabledBar = new SingleChoiceButtonBar({"check_in", "cm_resrv_label"});
    // Qt also disables the child widgets of a disabled widget.
    disabledBar->setEnabled(false);

    auto *page = new QWidget;
    Column{Row{createTitledFrame("Texts", texts),
               Column{createTitledFrame("One of several", Row{bar, narrowBar, disabledBar, stretch}),
                      Row{createTitledFrame("Counts", Row{message, mail, stretch}), selected}, group}},
           Row{new CalloutWidget("left"), new CalloutWidget("right"), new CalloutWidget("top")},
           Row{new CalloutWidget("bottom"), new CalloutWidget("none")}, stretch}
        .attachTo(page);
    return page;
}
