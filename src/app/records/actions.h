#pragma once

#include "app/rights.h"
#include "ui/panels/completion_handler.h"

#include <QKeySequence>

class Grid;
class ListView;
class Tile;

// The key of a text or a right, or a function that makes one from the context.
template <class Context>
class ActionText
{
public:
    ActionText() {}
    ActionText(const char *key)
        : isConstant(key && *key)
        , make([key](const Context &) { return QString::fromLatin1(key); })
    {}
    template <class F>
    requires std::is_invocable_r_v<QString, F, const Context &> ActionText(F make)
        : make(std::move(make))
    {}
    QString operator()(const Context &context) const { return make ? make(context) : QString(); }
    bool isConstant = false; // the same for each context

private:
    std::function<QString(const Context &)> make;
};

// What can be done with a record or a selection: a row of a table, whose rules read a plain context. The same table
// feeds a bar of buttons or a board of tiles:
//
//     struct Chosen { QVariantList stays; bool history = false; };
//     const QList<Action<Chosen>> actions{
//         {.caption = "cancel_checkin", .icon = "back", .keys = 'X',
//          .works = [](const Chosen &c) { return c.stays.size() == 1; },
//          .right = "recept!fit!ci!cxl",
//          .question = "sure_cancel_checkin",
//          .call = [](const Chosen &c, const CompletionHandler &done) {
//              FMasterFacadeService::cancelCheckIn({}, idOf(c.stays[0]), false, done); }}};
//
//     auto *list = new Actions<Chosen>(this, actions, [this] { return Chosen{grid->selectedItems()}; });
//     connect(grid, &Grid::rowsSelected, list, &ActionList::refresh);
//     connect(list, &ActionList::done, this, [this] { reload(); });
//     Column{new ActionBar(list), grid}.attachTo(this);     // or new ActionBoard(list)
//     list->run("cancel_checkin");                          // from elsewhere
//
// A press, its short key and run() pass the same checks, in the order of the fields.
template <class Context>
struct Action
{
    using Rule = std::function<bool(const Context &)>;
    using Text = ActionText<Context>;

    const char *caption; // names the action, too
    const char *icon = nullptr;
    QKeySequence keys{}; // a single letter goes with Alt
    Rule isShown{};      // always, without a rule
    Rule isEnabled{};
    bool isEnabledInHistory = false;       // also where the context says that it is `history`, which nothing may change
    Text permission{};                     // all of these comma-separated ones
    bool allowsSupervisorOverride = false; // a supervisor may let it through for this once
    std::function<CheckUserAuth::AffectedRecords(const Context &)> affectedRecords{}; // what is recorded with the grant
    Text refusalReason{};                                                          // why it can't be done, or nothing
    std::function<void(const Context &, const CompletionHandler &goOn)> prepare{}; // what has to be settled before
    Text question{}; // one for all has the context's names() below it, or those of the selected rows
    std::function<void(const Context &, const CompletionHandler &done)> call{};
    Text successMessage{};              // is said in passing after the call
    std::function<Tile *()> makeForm{}; // on a board, a tile that opens in place of the call
    bool isWide = false;                // a tile of double width
    bool isInMoreMenu = false;          // on a bar, behind "More"; the others keep their places then
};

struct ActionState
{
    bool shown = true, enabled = true;
    friend bool operator==(const ActionState &, const ActionState &) = default;
};

template <class Context>
ActionState stateOf(const Action<Context> &action, const Context &context)
{
    bool enabled = !action.isEnabled || action.isEnabled(context);
    if constexpr (requires { context.history; })
        enabled &= action.isEnabledInHistory || !context.history;
    return {!action.isShown || action.isShown(context), enabled};
}

// The actions that can be pressed there, for tests of a table.
template <class Context>
QStringList enabledActions(const QList<Action<Context>> &actions, const Context &context)
{
    QStringList captions;
    for (const auto &action : actions)
        if (stateOf(action, context) == ActionState())
            captions << QString::fromLatin1(action.caption);
    return captions;
}

// The table as bars and boards see it.
class ActionList : public QObject
{
    Q_OBJECT

public:
    struct Entry
    {
        QString caption;
        const char *icon;
        QKeySequence keys;
        std::function<Tile *()> makeForm;
        bool isWide, isInMoreMenu;
    };
    const QList<Entry> &entries() const { return allEntries; }
    ActionState state(int action) const { return states.value(action); }

    // Works out all states together, after a change of what they depend on.
    void refresh();
    // The actions act on what is selected there; Enter and a double click run the named one. A list is loaded again
    // after what succeeded (app/records/list_actions.h).
    void bindToSelection(Grid *grid, const char *picked = nullptr);
    // The grid's selected rows are named below what is asked.
    void showSelectionInQuestions(Grid *grid);
    void bindToSelection(ListView *list, const char *picked = nullptr);
    void trigger(int action);
    void run(const QString &caption);

Q_SIGNALS:
    void refreshed();
    // The checks are passed, and the action's tile may open.
    void formRequested(int action);
    // The call succeeded, or may have, or was refused: what is shown may be out of date.
    void done(const QString &caption);
    // The call didn't succeed for sure, for what isn't read again after each call that did.
    void outcomeUnknown();

protected:
    using QObject::QObject;
    struct Checks
    {
        QString permission;
        bool allowsSupervisorOverride;
        CheckUserAuth::AffectedRecords affectedRecords;
        QString refusalReason;
        std::function<void(const CompletionHandler &goOn)> prepare;
        QString question;
    };
    virtual QList<ActionState> computeStates() const = 0;
    virtual void start(int action) = 0;
    void check(const Checks &checks, const std::function<void()> &passed);
    void handleSuccess(int action, const QString &success);
    void handleFailure(int action, const Fault &fault);
    void reportUnknownOutcome(int action);
    QString questionWithNames(const QString &question, QStringList names) const;

    QList<QPointer<Grid>> grids;
    QList<Entry> allEntries;
    QList<ActionState> states;
    bool isOutcomeUnknown = false; // while done() tells of what may not have succeeded
};

template <class Context>
class Actions : public ActionList
{
public:
    Actions(QObject *owner, const QList<Action<Context>> &actions, std::function<Context()> context)
        : ActionList(owner)
        , actions(actions)
        , context(std::move(context))
    {
        for (const auto &action : actions)
            allEntries.append({QString::fromLatin1(action.caption), action.icon, action.keys, action.makeForm,
                               action.isWide, action.isInMoreMenu});
    }

protected:
    QList<ActionState> computeStates() const override
    {
        const auto now = context();
        QList<ActionState> states;
        for (const auto &action : actions)
            states.append(stateOf(action, now));
        return states;
    }

    // What was asked and checked is what the call gets, whatever is selected meanwhile.
    void start(int number) override
    {
        const auto &action = actions[number];
        const auto now = context();
        std::function<void(const CompletionHandler &)> first;
        if (action.prepare)
            first = [&action, now](const CompletionHandler &goOn) { action.prepare(now, goOn); };
        auto question = action.question(now);
        if (action.question.isConstant) {
            if constexpr (requires { now.names(); })
                question = questionWithNames(question, now.names());
            else
                question = questionWithNames(question, {});
        }
        check({action.permission(now), action.allowsSupervisorOverride,
               action.affectedRecords ? action.affectedRecords(now) : CheckUserAuth::AffectedRecords(),
               action.refusalReason(now), std::move(first), question},
              [this, &action, now, number] {
                  if (action.makeForm)
                      Q_EMIT formRequested(number);
                  else if (action.call) {
                      const CompletionHandler done(
                          this,
                          [this, number, success = action.successMessage(now)] { handleSuccess(number, success); },
                          [this, number](const Fault &fault) { handleFailure(number, fault); });
                      const ActionScope sent(done.failed());
                      action.call(now, done);
                  }
              });
    }

private:
    const QList<Action<Context>> actions;
    const std::function<Context()> context;
};
