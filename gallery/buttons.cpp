/*
 * Builds the gallery page that shows push buttons, icon buttons, and check boxes with radio
 * buttons in three tables. Each row is given by a caption and a function that sets up a widget,
 * which the table receives together with the matching Qt style option type. Two local helpers
 * write these functions for push buttons and tool buttons, while the choices spell them out. At
 * the end, the three tables are framed and stacked on one page, which is returned without a
 * parent, so the caller has to take it over.
 */
#include "pages.h"
#include "ui/theme/icon.h"

#include <QCheckBox>
#include <QFrame>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

namespace {
enum InitialState { Unchecked, Checked };
}

QWidget *createButtonsPage()
{
    auto *pushButtonTable = new WidgetStateTable;
    // The style class is also the caption of the table's row.
    const auto addPushButton = [&](const char *styleClass, const char *textKey, InitialState state = Unchecked) {
        // The function copies the arguments, so it stays usable after addPushButton() has
        // returned. The copied pointers remain valid because the callers pass string literals.
        pushButtonTable->addControlRow<QPushButton, QStyleOptionButton>(styleClass, [=](QPushButton *button) {
            setText(button, textKey);
            setStyleClass(button, styleClass);
            // Has to come before setChecked(), which Qt ignores on a button that isn't checkable.
            // Rows that start unchecked aren't checkable at all, so a click doesn't leave them
            // pressed.
            button->setCheckable(state == Checked);
            button->setChecked(state == Checked);
        });
    };
    addPushButton("", "save");
    addPushButton("primary", "check_in");
    addPushButton("checked", "guest_name", Checked);
    addPushButton("quiet", "print");
    addPushButton("link", "guest_name");
    // The same style class is added twice, so that the checked and the unchecked look can be
    // compared.
    addPushButton("page", "1", Checked);
    addPushButton("page", "2");
    addPushButton("side", "market", Checked);
    addPushButton("corner", "cm_resrv_label");

    auto *toolButtonTable = new WidgetStateTable;
    constexpr const char *iconOnly = nullptr;
    const auto addToolButton = [&](const char *caption, const char *iconName, const char *textKey,
                                   InitialState state = Unchecked) {
        toolButtonTable->addControlRow<QToolButton, QStyleOptionToolButton>(caption, [=](QToolButton *button) {
            button->setIcon(icon(iconName));
            button->setCheckable(state == Checked);
            button->setChecked(state == Checked);
            // Compares with the null pointer. A button without text keeps its default style, as
            // the return also skips the style class "tile".
            if (textKey == iconOnly)
                return;
            setText(button, textKey);
            setStyleClass(button, "tile");
        });
    };
    addToolButton("", "print", iconOnly);
    addToolButton("checked", "filter", iconOnly, Checked);
    addToolButton("tile", "reservation", "cm_resrv_label");

    auto *choiceTable = new WidgetStateTable;
    choiceTable->addControlRow<QCheckBox, QStyleOptionButton>("", [](QCheckBox *box) { setText(box, "market"); });
    choiceTable->addControlRow<QCheckBox, QStyleOptionButton>("checked", [](QCheckBox *box) {
        setText(box, "market");
        box->setChecked(true);
    });
    choiceTable->addControlRow<QCheckBox, QStyleOptionButton>("partly", [](QCheckBox *box) {
        setText(box, "market");
        // Qt also makes the box tristate when it gets this state, so no separate call is needed.
        box->setCheckState(Qt::PartiallyChecked);
    });
    choiceTable->addControlRow<QRadioButton, QStyleOptionButton>("", [](QRadioButton *button) {
        setText(button, "woman");
        button->setAutoExclusive(false); // otherwise, only one button of the table could be checked
    });
    choiceTable->addControlRow<QRadioButton, QStyleOptionButton>("checked", [](QRadioButton *button) {
        setText(button, "woman");
        // Turned off before the button is checked, so that checking it can't uncheck a neighbour.
        button->setAutoExclusive(false);
        button->setChecked(true);
    });

    auto *page = new QWidget;
    Column{createTitledFrame("Push buttons", pushButtonTable), createTitledFrame("Icon buttons", toolButtonTable),
           createTitledFrame("Choices", choiceTable), stretch}
        .attachTo(page);
    return page;
}
