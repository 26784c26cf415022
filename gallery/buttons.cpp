#include "pages.h"
#include "ui/theme/icon.h"

#include <QCheckBox>
#include <QFrame>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

QWidget *createButtonsPage()
{
    auto *pushButtonTable = new WidgetStateTable;
    const auto addPushButton = [&](const char *styleClass, const char *key, bool checked = false) {
        pushButtonTable->addControlRow<QPushButton, QStyleOptionButton>(styleClass, [=](QPushButton *button) {
            setText(button, key);
            setStyleClass(button, styleClass);
            button->setCheckable(checked);
            button->setChecked(checked);
        });
    };
    addPushButton("", "save");
    addPushButton("primary", "check_in");
    addPushButton("checked", "guest_name", true);
    addPushButton("quiet", "print");
    addPushButton("link", "guest_name");
    addPushButton("page", "1", true);
    addPushButton("page", "2");
    addPushButton("side", "market", true);
    addPushButton("corner", "cm_resrv_label");

    auto *toolButtonTable = new WidgetStateTable;
    const auto addToolButton = [&](const char *caption, const char *name, const char *key, bool checked = false) {
        toolButtonTable->addControlRow<QToolButton, QStyleOptionToolButton>(caption, [=](QToolButton *button) {
            button->setIcon(icon(name));
            button->setCheckable(checked);
            button->setChecked(checked);
            if (!key)
                return;
            setText(button, key);
            setStyleClass(button, "tile");
        });
    };
    addToolButton("", "print", nullptr);
    addToolButton("checked", "filter", nullptr, true);
    addToolButton("tile", "reservation", "cm_resrv_label");

    auto *choiceTable = new WidgetStateTable;
    choiceTable->addControlRow<QCheckBox, QStyleOptionButton>("", [](QCheckBox *box) { setText(box, "market"); });
    choiceTable->addControlRow<QCheckBox, QStyleOptionButton>("checked", [](QCheckBox *box) {
        setText(box, "market");
        box->setChecked(true);
    });
    choiceTable->addControlRow<QCheckBox, QStyleOptionButton>("partly", [](QCheckBox *box) {
        setText(box, "market");
        box->setCheckState(Qt::PartiallyChecked);
    });
    choiceTable->addControlRow<QRadioButton, QStyleOptionButton>("", [](QRadioButton *button) {
        setText(button, "woman");
        button->setAutoExclusive(false);
    });
    choiceTable->addControlRow<QRadioButton, QStyleOptionButton>("checked", [](QRadioButton *button) {
        setText(button, "woman");
        button->setAutoExclusive(false);
        button->setChecked(true);
    });

    auto *page = new QWidget;
    Column{createTitledFrame("Push buttons", pushButtonTable), createTitledFrame("Icon buttons", toolButtonTable),
           createTitledFrame("Choices", choiceTable), stretch}
        .attachTo(page);
    return page;
}
