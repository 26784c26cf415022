#include "pages.h"
#include "ui/theme/icon.h"

#include <QCheckBox>
#include <QFrame>
#include <QPushButton>
#include <QRadioButton>
#include <QToolButton>

QWidget *buttons()
{
    auto *pushes = new StateTable;
    const auto push = [&](const char *look, const char *key, bool checked = false) {
        pushes->add<QPushButton, QStyleOptionButton>(look, [=](QPushButton *button) {
            setText(button, key);
            setLook(button, look);
            button->setCheckable(checked);
            button->setChecked(checked);
        });
    };
    push("", "save");
    push("primary", "check_in");
    push("checked", "guest_name", true);
    push("quiet", "print");
    push("link", "guest_name");
    push("page", "1", true);
    push("page", "2");
    push("side", "market", true);
    push("corner", "cm_resrv_label");

    auto *tools = new StateTable;
    const auto tool = [&](const char *caption, const char *name, const char *key, bool checked = false) {
        tools->add<QToolButton, QStyleOptionToolButton>(caption, [=](QToolButton *button) {
            button->setIcon(icon(name));
            button->setCheckable(checked);
            button->setChecked(checked);
            if (!key)
                return;
            setText(button, key);
            setLook(button, "tile");
        });
    };
    tool("", "print", nullptr);
    tool("checked", "filter", nullptr, true);
    tool("tile", "reservation", "cm_resrv_label");

    auto *choices = new StateTable;
    choices->add<QCheckBox, QStyleOptionButton>("", [](QCheckBox *box) { setText(box, "market"); });
    choices->add<QCheckBox, QStyleOptionButton>("checked", [](QCheckBox *box) {
        setText(box, "market");
        box->setChecked(true);
    });
    choices->add<QCheckBox, QStyleOptionButton>("partly", [](QCheckBox *box) {
        setText(box, "market");
        box->setCheckState(Qt::PartiallyChecked);
    });
    choices->add<QRadioButton, QStyleOptionButton>("", [](QRadioButton *button) {
        setText(button, "woman");
        button->setAutoExclusive(false);
    });
    choices->add<QRadioButton, QStyleOptionButton>("checked", [](QRadioButton *button) {
        setText(button, "woman");
        button->setAutoExclusive(false);
        button->setChecked(true);
    });

    auto *page = new QWidget;
    Column{card("Push buttons", pushes), card("Icon buttons", tools), card("Choices", choices), stretch}.attachTo(page);
    return page;
}
