#pragma once

#include <QAbstractSpinBox>
#include <QLineEdit>

// What was selected in a field when something else took the focus from it, such as a panel. Who types on after that
// replaces the same.
struct Selection
{
    int start = -1, length = 0;

    static Selection of(QWidget *widget)
    {
        const auto *line = lineOf(widget);
        return line && line->hasSelectedText() ? Selection{line->selectionStart(), int(line->selectedText().size())}
                                               : Selection();
    }
    // Of a field that the user hasn't been in yet.
    static Selection all(QWidget *widget)
    {
        const auto *line = lineOf(widget);
        return line ? Selection{0, std::numeric_limits<int>::max()} : Selection();
    }
    // Or where the caret stands, for who comes back later.
    static Selection ofCursor(QWidget *widget)
    {
        const auto selected = of(widget);
        const auto *line = lineOf(widget);
        return selected.start < 0 && line ? Selection{line->cursorPosition()} : selected;
    }
    void restore(QWidget *widget) const
    {
        if (auto *line = lineOf(widget); line && start >= 0)
            line->setSelection(start, std::min(length, int(line->text().size()) - start));
    }

private:
    static QLineEdit *lineOf(QWidget *widget)
    {
        auto *line = qobject_cast<QLineEdit *>(widget);
        return line || !qobject_cast<QAbstractSpinBox *>(widget) ? line : widget->findChild<QLineEdit *>();
    }
};
