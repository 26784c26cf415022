#pragma once

#include <QAbstractSpinBox>
#include <QLineEdit>

// Remembers which text is selected in a field, because a line edit drops its selection when it loses the focus. For
// example, restore() is called when a popup closes and the field gets the focus back.
struct SavedTextSelection
{
    int start = -1, length = 0;

    static SavedTextSelection of(QWidget *widget)
    {
        const auto *line = lineEditOf(widget);
        return line && line->hasSelectedText()
                   ? SavedTextSelection{line->selectionStart(), int(line->selectedText().size())}
                   : SavedTextSelection();
    }
    // Returns a selection of the whole text, for a field that hasn't had the focus before.
    static SavedTextSelection ofWholeText(QWidget *widget)
    {
        const auto *line = lineEditOf(widget);
        return line ? SavedTextSelection{0, std::numeric_limits<int>::max()} : SavedTextSelection();
    }
    // Like of(), but if nothing is selected, remembers the position of the cursor.
    static SavedTextSelection ofSelectionOrCursor(QWidget *widget)
    {
        const auto selected = of(widget);
        const auto *line = lineEditOf(widget);
        return selected.start < 0 && line ? SavedTextSelection{.start = line->cursorPosition(), .length = 0} : selected;
    }
    void restore(QWidget *widget) const
    {
        if (auto *line = lineEditOf(widget); line && start >= 0)
            line->setSelection(start, std::min(length, int(line->text().size()) - start)); // length 0 moves the cursor
    }

private:
    static QLineEdit *lineEditOf(QWidget *widget)
    {
        const bool isSpinBox = qobject_cast<QAbstractSpinBox *>(widget);
        return isSpinBox ? widget->findChild<QLineEdit *>() : qobject_cast<QLineEdit *>(widget);
    }
};
