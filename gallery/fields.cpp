#include "pages.h"
#include "ui/icon.h"

#include <QComboBox>
#include <QDateEdit>
#include <QFormLayout>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QSpinBox>

QWidget *fields()
{
    const auto line = [](const QString &text) {
        auto *edit = new QLineEdit(text);
        edit->setPlaceholderText(word("Please enter the name"));
        return edit;
    };
    auto *refused = line("Lin 林");
    setError(refused, true);
    auto *fixed = line("Grace Lin");
    fixed->setReadOnly(true);
    auto *searching = line("");
    searching->addAction(icon("search"), QLineEdit::TrailingPosition);
    auto *list = new QComboBox;
    list->addItems({word("Guest"), word("Room"), word("Reservation")});
    auto *off = disabled(new QComboBox);
    off->addItem(word("Room"));
    auto *busy = new QProgressBar;
    busy->setRange(0, 10);
    busy->setValue(4);

    auto *form = new QFormLayout;
    form->addRow(word("Guest"), line("Grace Lin"));
    form->addRow(word("Guest"), line(""));
    form->addRow(word("Guest"), searching);
    form->addRow(word("Guest"), refused);
    form->addRow(word("Guest"), fixed);
    form->addRow(word("Guest"), disabled(line("Grace Lin")));
    form->addRow(word("Room"), list);
    form->addRow(word("Room"), off);
    form->addRow(word("Room"), new QSpinBox);
    form->addRow(word("Arrival"), new QDateEdit(QDate(2024, 5, 17)));
    form->addRow(word("Remark"), new QPlainTextEdit("Late arrival, quiet room"));
    form->addRow(word("Deposit"), busy);
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(card("Fields", form));
    return page;
}
