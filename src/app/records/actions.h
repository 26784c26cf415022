#pragma once

#include "app/rights.h"
#include "base/user_action.h"
#include "ui/panels/completion_handler.h"

#include <QKeySequence>

class Grid;
class ListView;
class Tile;

// The key of a text or the name of a right. It is either constant, or a function determines it from the context.
template <class Context>
class ConstantOrComputedText
{
public:
    ConstantOrComputedText() {}
    ConstantOrComputedText(const char *key)
        : isConstant(key && *key)
        , make([key](const Context &) { return QString::fromLatin1(key); })
    {}
    template <class F>
    requires std::is_invocable_r_v<QString, F, const Context &> ConstantOrComputedText(F make)
        : make(std::move(make))
    {}
    QString operator()(const Context &context) const { return make ? make(context) : QString(); }
    bool isConstant = false; // not empty, and the same for every context

private:
    std::function<QString(const Context &)> make;
};

// A function of an action. Both parameters are optional: [] { ... }, [](const Context &context) { ... } or
// [](const CompletionHandler &done) { ... }. Call `done` after a change, so that the list is reloaded.
template <class Context>
struct ActionFunction : std::function<void(const Context &context, const CompletionHandler &done)>
{
    ActionFunction() {}
    template <class F>
    requires std::is_invocable_v<F, const Context &, const CompletionHandler &> ActionFunction(F run)
        : ActionFunction::function(std::move(run))
    {}
    template <class F>
    requires std::is_invocable_v<F, const Context &> ActionFunction(F run)
        : ActionFunction::function([run](const Context &context, const CompletionHandler &) { run(context); })
    {}
    template <class F>
    requires std::is_invocable_v<F, const CompletionHandler &> ActionFunction(F run)
        : ActionFunction::function([run](const Context &, const CompletionHandler &done) { run(done); })
    {}
    template <class F>
    requires std::is_invocable_v<F> ActionFunction(F run)
        : ActionFunction::function([run](const Context &, const CompletionHandler &) { run(); })
    {}
};

// An action that the user can run on a record or on selected rows. A screen declares all its actions in a table. Their
// functions get a context object, which contains the current selection or whatever else they depend on. The table can
// be displayed as a bar of buttons or as a board of tiles:
//
//     struct Chosen { QVariantList stays; bool isArchived = false; };
//     const QList<Action<Chosen>> actions{
//         {.caption = "cancel_checkin", .icon = "back", .shortcut = 'X',
//          .isEnabled = [](const Chosen &c) { return c.stays.size() == 1; },
//          .permission = "recept!fit!ci!cxl",
//          .question = "sure_cancel_checkin",
//          .execute = [](const Chosen &c, const CompletionHandler &done) {
//              FMasterFacadeService::cancelCheckIn(value(c.stays[0], "id").toDouble(), false, done); }}};
//
//     auto *list = new ContextActionList<Chosen>(this, actions, [this] { return Chosen{grid->selectedItems()}; });
//     connect(grid, &Grid::rowSelectionChanged, list, &ActionList::refresh);
//     connect(list, &ActionList::actionFinished, this, [this] { reload(); });
//     Column{new ActionBar(list), grid}.attachTo(this);     // or new ActionBoard(list)
//     list->run("cancel_checkin");                          // from other code
//
// Before an action is executed, its fields are checked in the order of their declaration. It makes no difference
// whether the user clicks a button or uses a keyboard shortcut, or whether other code calls run().
template <class Context>
struct Action
{
    using Condition = std::function<bool(const Context &)>;
    using Text = ConstantOrComputedText<Context>;

    const char *caption; // a text key, which also identifies the action
    const char *icon = nullptr;
    QKeySequence shortcut{}; // a single letter is combined with Alt
    Condition isShown{};     // if not set, the action is always shown
    Condition isEnabled{};
    bool isEnabledIfArchived = false;      // also enabled for archived records (context.isArchived is true)
    Text permission{};                     // comma-separated rights, all of which are required
    bool allowsSupervisorOverride = false; // a supervisor can allow it once
    // The records that the server logs if a supervisor allows the action.
    std::function<CheckUserAuth::AffectedRecords(const Context &)> affectedRecords{};
    Text refusalReason{};              // if not empty, it is shown instead of running the action
    ActionFunction<Context> prepare{}; // runs before the question; the action only continues if this calls `done`
    // Asked before the action runs. If it is a constant, the names of the records are added to it. They come from
    // context.names() or, if that doesn't exist, from the selected rows.
    Text question{};
    ActionFunction<Context> execute{};
    Text successMessage{};                  // shown as a toast after the call
    std::function<Tile *()> makeFormTile{}; // only on a board: a tile with a form, which replaces `execute`
    bool hasWideTile = false;               // a tile of double width
    bool isInMoreMenu = false;              // only for an ActionBar: the button is in the menu "More"
};

struct ActionState
{
    bool shown = true, enabled = true;
    bool isUsable() const { return shown && enabled; }
};

template <class Context>
ActionState computeActionState(const Action<Context> &action, const Context &context)
{
    bool enabled = !action.isEnabled || action.isEnabled(context);
    if constexpr (requires { context.isArchived; })
        enabled &= action.isEnabledIfArchived || !context.isArchived;
    return {!action.isShown || action.isShown(context), enabled};
}

// The captions of all enabled actions, for tests.
template <class Context>
QStringList enabledActionCaptions(const QList<Action<Context>> &actions, const Context &context)
{
    QStringList captions;
    for (const auto &action : actions)
        if (computeActionState(action, context).isUsable())
            captions << QString::fromLatin1(action.caption);
    return captions;
}

// The part of ContextActionList that doesn't depend on the type of the context. ActionBar and ActionBoard use it.
class ActionList : public QObject
{
    Q_OBJECT

public:
    struct Entry
    {
        QString caption;
        const char *icon;
        QKeySequence shortcut;
        std::function<Tile *()> makeFormTile;
        bool hasWideTile, isInMoreMenu;
    };
    enum Outcome { Successful, MayHaveFailed };

    // Actions are identified by their index in this list.
    const QList<Entry> &entries() const { return allEntries; }
    ActionState state(int actionIndex) const { return states.value(actionIndex); }

    // Updates the states of all actions. Must be called when the context has changed.
    void refresh();
    // Updates the actions when the selection changes. Pressing Enter or double-clicking a row runs the action with the
    // caption `defaultAction`. A ListView is also reloaded after each successful action (see
    // app/records/selected_row_actions.h).
    void bindToSelection(Grid *grid, const char *defaultAction = nullptr);
    void bindToSelection(ListView *list, const char *defaultAction = nullptr);
    // Adds the names of the selected rows to the questions that actions ask.
    void showSelectionInQuestions(Grid *grid);
    void runIfEnabled(int actionIndex);
    // Runs the action with this caption, if it is enabled.
    void run(const QString &caption);
    // Whether the last action had neither a form nor a question. Otherwise, the user would have pressed another key or
    // clicked since starting it.
    bool wasLastActionImmediate() const { return lastStart.isLatest(); }
    // Returns the visible list on whose selected rows the actions are run, or null.
    Grid *visibleGrid() const;

Q_SIGNALS:
    void statesUpdated();
    // Emitted when all checks have passed, so that the tile with the action's form can open.
    void formTileRequested(int actionIndex);
    // Emitted when the call has succeeded, may have succeeded, or was refused by the server. In all these cases, the
    // displayed data may be outdated. After a failed call, actionFailed() is emitted first.
    void actionFinished(const QString &caption, ActionList::Outcome outcome);
    // Emitted after actionFinished() if the call may have failed. Views that don't reload their data after
    // actionFinished() can react to this.
    void finishedWithUnknownOutcome();
    // Emitted when a record was added in a form beside its list, which has the focus now. The user can type the next
    // record at once: see OCContainer::focusAfterAction().
    void recordAdded();
    // Emitted after every failed call, before actionFinished(). Views that already show the new data have to restore
    // the previous data.
    void actionFailed();

protected:
    using QObject::QObject;
    struct Checks
    {
        QString requiredPermission;
        bool allowsSupervisorOverride;
        CheckUserAuth::AffectedRecords affectedRecords;
        QString refusalReason;
        std::function<void(const CompletionHandler &done)> prepare;
        QString question;
    };
    virtual QList<ActionState> computeActionStates() const = 0;
    virtual void start(int actionIndex) = 0; // makes the checks and, if they pass, executes the action
    // Checks the permission, calls prepareThenAsk() and askQuestion(), and then `passed`.
    void runIfChecksPass(const Checks &checks, const std::function<void()> &passed);
    void handleSuccess(int actionIndex, const QString &successMessage);
    void handleFailure(int actionIndex, const Fault &fault);
    void emitUnknownOutcome(int actionIndex);
    // Adds the names of the records to the question. If `names` is empty, uses those of the selected rows.
    QString formatQuestionWithNames(const QString &question, QStringList names) const;

    QList<QPointer<Grid>> selectionGridsForQuestions;
    UserActionId lastStart;     // the key press or click that has started the last action
    UserActionId rowActivation; // the last Enter or double click in a list
    QList<Entry> allEntries;
    QList<ActionState> states;

private:
    void prepareThenAsk(const Checks &checks, const std::function<void()> &passed);
    void askQuestion(const QString &question, const std::function<void()> &confirmed);
};

template <class Context>
class ContextActionList : public ActionList
{
public:
    ContextActionList(QObject *owner, const QList<Action<Context>> &actions, std::function<Context()> context)
        : ActionList(owner)
        , actions(actions)
        , createContext(std::move(context))
    {
        for (const auto &action : actions)
            allEntries.append({QString::fromLatin1(action.caption), action.icon, action.shortcut, action.makeFormTile,
                               action.hasWideTile, action.isInMoreMenu});
    }

protected:
    QList<ActionState> computeActionStates() const override
    {
        const auto current = createContext();
        QList<ActionState> states;
        for (const auto &action : actions)
            states.append(computeActionState(action, current));
        return states;
    }

    // The user may select other rows while the checks are running. The call still gets the context for which the checks
    // were made.
    void start(int actionIndex) override
    {
        const auto &action = actions[actionIndex];
        const auto context = createContext();
        std::function<void(const CompletionHandler &)> prepareWithContext;
        if (action.prepare)
            prepareWithContext = [&action, context](const CompletionHandler &done) { action.prepare(context, done); };
        const Checks checks{
            .requiredPermission = action.permission(context),
            .allowsSupervisorOverride = action.allowsSupervisorOverride,
            .affectedRecords =
                action.affectedRecords ? action.affectedRecords(context) : CheckUserAuth::AffectedRecords(),
            .refusalReason = action.refusalReason(context),
            .prepare = std::move(prepareWithContext),
            .question = createQuestion(action, context),
        };
        runIfChecksPass(checks, [this, &action, context, actionIndex] {
            if (action.makeFormTile)
                Q_EMIT formTileRequested(actionIndex);
            else if (action.execute)
                execute(actionIndex, context);
        });
    }

private:
    QString createQuestion(const Action<Context> &action, const Context &context) const
    {
        const auto question = action.question(context);
        if (!action.question.isConstant)
            return question;
        if constexpr (requires { context.names(); })
            return formatQuestionWithNames(question, context.names());
        else
            return formatQuestionWithNames(question, {});
    }

    void execute(int actionIndex, const Context &context)
    {
        const auto &action = actions[actionIndex];
        const CompletionHandler done(
            this,
            [this, actionIndex, message = action.successMessage(context)] { handleSuccess(actionIndex, message); },
            [this, actionIndex](const Fault &fault) { handleFailure(actionIndex, fault); });
        const ActionCallScope scope(done.failureCallback()); // also handles failures that `execute` doesn't handle
        action.execute(context, done);
    }

    const QList<Action<Context>> actions;
    const std::function<Context()> createContext;
};
