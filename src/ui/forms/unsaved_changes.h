#pragma once

#include "base/callback.h"

#include <QWidget>

// Something typed on a screen that isn't saved yet. Every way out asks before it is lost: another screen, back, Esc, F5
// and logging out. Record forms have one by themselves; what else is typed into says when it holds work, and how that
// is given up:
//
//     new UnsavedChanges(this, {.isTyped = [this] { return sheet->isChanged(); }, .giveUp = [this] {
//     sheet->showStored(); }});
class UnsavedChanges : public QObject
{
    Q_OBJECT

public:
    struct Callbacks
    {
        std::function<bool()> isModified;
        std::function<void()> discard;
        std::function<void(const Callback<> &saved)> save{}; // offered in the question, too
        std::function<bool()> isReady{};                     // filled in, though nobody typed there
    };
    // The owner is a widget of the screen, or belongs to one.
    UnsavedChanges(QObject *owner, const Callbacks &table)
        : QObject(owner)
        , callbacks(table)
    {}

    // Who saves the screen means a form that stands ready on it, too; who leaves it may only have looked.
    enum Purpose { Leaving, Saving };
    // What would be lost with this part of the screen; nothing while all is saved.
    static const UnsavedChanges *find(const QWidget *part, Purpose way = Leaving);
    // Goes on at once, or when the user has saved or given up what was typed there.
    static void confirmLeave(const QWidget *part, const Callback<> &go, Purpose way = Leaving);

private:
    const Callbacks callbacks;
};
