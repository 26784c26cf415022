/*
 * Shows the common input controls in each state of WidgetStateTable, and below them longer texts
 * and progress bars. The table calls a setup function once for each state, with a new control each
 * time, so these functions must not rely on being called once. Their changes come before the table
 * enables or disables the control.
 */
#include "pages.h"
#include "ui/fields/inputs.h"
#include "ui/theme/icon.h"

#include <QComboBox>
#include <QDateEdit>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QSpinBox>

QWidget *createFieldsPage()
{
    auto *table = new WidgetStateTable;
    // Adds a row of line edits that share a placeholder. The inner lambda copies `setUp`, which
    // runs after the placeholder is set and could therefore replace it. Qt shows a placeholder
    // only while the field is empty, as in the "empty" row.
    const auto addLineEdit = [&](const char *caption, std::function<void(QLineEdit *)> setUp) {
        table->addControlRow<QLineEdit, QStyleOptionFrame>(caption, [=](QLineEdit *edit) {
            setPlaceholder(edit, "guest_name");
            setUp(edit);
        });
    };
    addLineEdit("", [](QLineEdit *edit) { edit->setText("Grace Lin 林晓雯"); });
    addLineEdit("empty", [](QLineEdit *) {});
    // Added directly, because addLineEdit() creates plain QLineEdit controls.
    table->addControlRow<NameTextInput, QStyleOptionFrame>("name", [](NameTextInput *) {});
    addLineEdit("search", [](QLineEdit *edit) { edit->addAction(icon("search"), QLineEdit::TrailingPosition); });
    addLineEdit("to empty", [](QLineEdit *edit) {
        // The clear button appears only in a field with text, so this row needs a value.
        edit->setText("1208");
        edit->setClearButtonEnabled(true);
    });
    addLineEdit("refused", [](QLineEdit *edit) {
        // February 2024 has 29 days, so this date doesn't exist. A line edit doesn't check that;
        // the next line sets the error style explicitly.
        edit->setText("2024-02-31");
        setErrorStyle(edit, true);
    });
    addLineEdit("read-only", [](QLineEdit *edit) {
        edit->setText("1208");
        edit->setReadOnly(true);
    });
    table->addControlRow<QComboBox, QStyleOptionComboBox>("list", [](QComboBox *box) {
        box->addItems({"Deluxe King", "Twin"});
    });
    table->addControlRow<QComboBox, QStyleOptionComboBox>("flat", [](QComboBox *box) {
        box->addItems({"English", "简体中文"});
        setStyleClass(box, "flat");
    });
    table->addControlRow<QSpinBox, QStyleOptionSpinBox>("number", [](QSpinBox *box) { box->setValue(2); });
    // QDateEdit takes the same style option as QSpinBox, since both derive from QAbstractSpinBox.
    // Another type wouldn't compile, because WidgetInState overrides initStyleOption().
    table->addControlRow<QDateEdit, QStyleOptionSpinBox>("date", [](QDateEdit *edit) {
        edit->setDisplayFormat("yyyy-MM-dd");
        edit->setDate({2024, 5, 17});
    });

    auto *text = new QPlainTextEdit("Arrives late and asks for a quiet room.\n客人晚到，需要安静的房间。");
    text->setFixedHeight(Theme::size(60));
    auto *readOnlyText = new QPlainTextEdit("Paid by the company.");
    readOnlyText->setReadOnly(true);
    readOnlyText->setFixedHeight(Theme::size(60));
    auto *progress = new QProgressBar;
    // The default range is 0 to 100, so this shows 40%.
    progress->setValue(40);
    auto *endlessProgress = new QProgressBar;
    // With an equal minimum and maximum of 0, Qt shows a busy indicator instead of a percentage.
    endlessProgress->setRange(0, 0);

    auto *page = new QWidget;
    Column{createTitledFrame("Fields", table), createTitledFrame("Longer texts", Row{text, readOnlyText}),
           createTitledFrame("Progress", Column{progress, endlessProgress}), stretch}
        .attachTo(page);
    return page;
}
