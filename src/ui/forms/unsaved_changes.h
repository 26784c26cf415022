#pragma once

#include "base/callback.h"

#include <QWidget>

// Registers a widget that may contain unsaved input. The user is then asked before the input is lost, for example when
// they open another screen, log out, or press Esc or F5. Record forms register themselves. For other widgets, pass
// functions that tell whether there is input, and discard it:
//
//     new UnsavedChanges(this, {.isModified = [this] { return !text->toPlainText().isEmpty(); },
//                               .discard = [this] { text->clear(); }});
class UnsavedChanges : public QObject
{
    Q_OBJECT

public:
    struct Callbacks
    {
        std::function<bool()> isModified;
        std::function<void()> discard;
        // The others are optional. `save` adds a Save button to the question.
        std::function<void(const Callback<> &saved)> save{};
        // Whether the form can be saved although the user hasn't edited it, because the program has filled it in.
        std::function<bool()> canSaveUnedited{};
    };
    // `owner` is a widget on the screen, or a child object of such a widget.
    UnsavedChanges(QObject *owner, const Callbacks &callbacks)
        : QObject(owner)
        , callbacks(callbacks)
    {}

    // What the user is going to do with the screen. Before they save it, they are also asked about forms that can be
    // saved without an edit: see `canSaveUnedited`.
    enum Purpose { BeforeLeaving, BeforeSaving };
    // Returns the first widget with unsaved input in this part of the screen, or null if there is none.
    static const UnsavedChanges *find(const QWidget *part, Purpose purpose = BeforeLeaving);
    // Asks the user to save or discard the unsaved input in this part of the screen, and then calls `then`. Calls it at
    // once if there is none.
    static void confirmLeave(const QWidget *part, const Callback<> &then, Purpose purpose = BeforeLeaving);

private:
    static void discardWithSimilarInput(const UnsavedChanges *input, const QWidget *part);

    const Callbacks callbacks;
};
