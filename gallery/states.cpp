/*
 * Defines the states and the heading row of WidgetStateTable; addControlRow() goes through the
 * same array, so headings and controls stay in the same order.
 */
#include "pages.h"

const WidgetStateTable::State WidgetStateTable::states[] = {
    {"At rest", {}},
    {"Pointer", QStyle::State_MouseOver},
    {"Pressed", QStyle::State_MouseOver | QStyle::State_Sunken},
    {"Focus", QStyle::State_HasFocus},
    {"Disabled", {}, false},
};

WidgetStateTable::WidgetStateTable()
{
    setHorizontalSpacing(Theme::size(16));
    int column = 1;
    for (const State &state : states)
        addWidget(createCaptionLabel(state.title), 0, column++);
    setColumnStretch(column, 1); // an empty column takes the remaining width
}

QLabel *WidgetStateTable::createCaptionLabel(const char *text)
{
    auto *label = new QLabel(text);
    setStyleClass(label, "muted");
    return label;
}
