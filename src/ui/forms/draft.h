#pragma once

#include "base/reply.h"

#include <QWidget>

// Something typed on a screen that isn't saved yet. Every way out asks before it is lost: another screen, back, Esc, F5
// and logging out. Record forms have one by themselves; what else is typed into says when it holds work, and how that
// is given up:
//
//     new Draft(this, {.isTyped = [this] { return sheet->isChanged(); }, .giveUp = [this] { sheet->showStored(); }});
class Draft : public QObject
{
    Q_OBJECT

public:
    struct Table
    {
        std::function<bool()> isTyped;
        std::function<void()> giveUp;
        std::function<void(const Reply<> &saved)> save{}; // offered in the question, too
        std::function<bool()> isReady{};                  // filled in, though nobody typed there
    };
    // The owner is a widget of the screen, or belongs to one.
    Draft(QObject *owner, const Table &table)
        : QObject(owner)
        , table(table)
    {}

    // Who saves the screen means a form that stands ready on it, too; who leaves it may only have looked.
    enum Way { Out, Save };
    // What would be lost with this part of the screen; nothing while all is saved.
    static const Draft *in(const QWidget *part, Way way = Out);
    // Goes on at once, or when the user has saved or given up what was typed there.
    static void leave(const QWidget *part, const Reply<> &go, Way way = Out);

private:
    const Table table;
};
