#pragma once

#include "base/text/language.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QGridLayout>
#include <QLabel>
#include <QStyleOption>

// Each function creates a page of the gallery. main.cpp lists them.
QWidget *createButtonsPage();
QWidget *createFieldsPage();
QWidget *createGridsPage();
QWidget *createFramesPage();
QWidget *createDialogsPage();
QWidget *createControlsPage();
QWidget *createDatesPage();
QWidget *createIconsPage();
QWidget *createCodeFieldsPage();

QWidget *createTitledFrame(const char *title, QLayout *content);

// A table with one row for each control, and one column for each state: normal, hovered, pressed, focused, disabled.
class WidgetStateTable : public QGridLayout
{
public:
    WidgetStateTable();

    // `setUp` prepares the control of each column. `Option` is the style option of this kind of control.
    template <class Control, class Option>
    void addControlRow(const char *caption, const std::function<void(Control *)> &setUp)
    {
        const int row = rowCount();
        addWidget(createCaptionLabel(caption), row, 0);
        int column = 1;
        for (const State &state : states) {
            auto *control = new WidgetInState<Control, Option>(state.state);
            setUp(control);
            control->setEnabled(state.enabled);
            addWidget(control, row, column++, Qt::AlignVCenter);
        }
    }

private:
    // A control that is painted as if it were hovered, for example.
    template <class Control, class Option>
    struct WidgetInState : Control
    {
        explicit WidgetInState(QStyle::State state)
            : state(state)
        {}
        void initStyleOption(Option *option) const override
        {
            Control::initStyleOption(option);
            option->state |= state;
        }
        QStyle::State state;
    };
    struct State
    {
        const char *title;
        QStyle::State state;
        bool enabled = true;
    };
    static const State states[5];
    static QLabel *createCaptionLabel(const char *text);
};
