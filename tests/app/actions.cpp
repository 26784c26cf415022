#include "app/records/list_screen.h"

#include "base/user_action.h"
#include "hotel/staff/session.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"
#include "ui/tiles/tile.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>

namespace {

struct RoomSelection
{
    QStringList rooms;
    bool isArchived = false;
};

struct Remark : Tile
{
    Remark() { Column{field}.attachTo(content()); }
    QLineEdit *field = new QLineEdit;
};

} // namespace

class ActionsTest : public QObject
{
    Q_OBJECT

    RoomSelection selection;
    QStringList calledActions;

    const QList<Action<RoomSelection>> table{
        {.caption = "Check out",
         .shortcut = 'O',
         .isEnabled = [](const RoomSelection &c) { return !c.rooms.isEmpty(); },
         .permission = "act!checkout",
         .refusalReason = [](const RoomSelection &c) { return c.rooms.size() > 1 ? "Only one" : QString(); },
         .prepare =
             [this](const RoomSelection &, const CompletionHandler &proceed) {
                 calledActions << "prepare";
                 proceed();
             },
         .question = [](const RoomSelection &c) { return "Sure of " + c.rooms[0] + "?"; },
         .execute =
             [this](const RoomSelection &c, const CompletionHandler &done) {
                 calledActions << c.rooms[0];
                 const Callback<int> answered = done; // the reply may contain a value
                 answered(7);
             }},
        {.caption = "Print",
         .isShown = [](const RoomSelection &c) { return c.rooms != QStringList("805"); },
         .isEnabledIfArchived = true,
         .execute = [this](const RoomSelection &, const CompletionHandler &) { calledActions << "print"; }},
        {.caption = "Remark", .shortcut = 'R', .makeFormTile = [] { return new Remark; }},
    };

    static void logIn(const QString &rights)
    {
        UserDto answer;
        answer.authCode = rights;
        UserManager::clearUserManager();
        UserManager::setToken("t");
        UserManager::setLoginReply(answer);
    }
    static TheAlert *alert(QWidget &window)
    {
        for (auto *box : window.findChildren<TheAlert *>())
            if (box->isOpen())
                return box;
        return nullptr;
    }
    // Shows the buttons of the actions above the list, and focuses the first one. Returns null if the window doesn't
    // become active.
    static QPushButton *showAndFocusFirstButton(OCContainer &window, ActionBar *bar, ListView *list)
    {
        Column{bar, list}.attachTo(&window);
        window.show();
        if (!QTest::qWaitForWindowActive(&window))
            return nullptr;
        list->search();
        auto *button = bar->findChild<QPushButton *>();
        button->setFocus();
        return button;
    }

private Q_SLOTS:
    void initTestCase() { TypeAhead::typingPause = {}; }
    void init()
    {
        selection = {};
        calledActions.clear();
        logIn("act!checkout");
    }

    void availableActionsNeedNoWindow()
    {
        QCOMPARE(enabledActionCaptions(table, {{"805"}}), QStringList({"Check out", "Remark"}));
        QCOMPARE(enabledActionCaptions(table, {}), QStringList({"Print", "Remark"}));
        QCOMPARE(enabledActionCaptions(table, {.rooms = {"703"}, .isArchived = true}), QStringList("Print"));
    }

    void buttonMenuAndKeyRunTheSameChecks()
    {
        QWidget window;
        auto *actions = new ContextActionList<RoomSelection>(&window, table, [this] { return selection; });
        auto *bar = new ActionBar(actions);
        Column{bar, stretch}.attachTo(&window);
        window.resize(800, 600);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        auto *checkOut = bar->findChildren<QPushButton *>()[0];
        int doneCount = 0;
        connect(actions, &ActionList::actionFinished, this, [&] { ++doneCount; });

        const QList<std::function<void()>> triggers{[&] { checkOut->click(); },
                                                    [&] { QTest::keyClick(&window, Qt::Key_O, Qt::AltModifier); },
                                                    [&] { actions->run("Check out"); }};
        for (const auto &runCheckOut : triggers) {
            selection = {};
            actions->refresh();
            QVERIFY(!checkOut->isEnabled());
            runCheckOut();
            QVERIFY(!alert(window));

            selection.rooms = QStringList{"703", "805"};
            actions->refresh();
            runCheckOut();
            QVERIFY(alert(window) && calledActions.isEmpty());
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);

            selection.rooms = QStringList("703");
            runCheckOut();
            QCOMPARE(calledActions, QStringList("prepare"));
            QVERIFY(alert(window));
            selection.rooms = QStringList("805"); // a colleague changes the room while the question is open
            alert(window)->findChild<QPushButton *>()->click();
            QCOMPARE(calledActions, QStringList({"prepare", "703"}));
            calledActions.clear();
        }
        QCOMPARE(doneCount, 3);
        logIn({});
        actions->run("Check out");
        QVERIFY(calledActions.isEmpty());
    }

    void clickWaitsUntilLastEditIsSaved()
    {
        QWidget window;
        ActionBar bar(new ContextActionList<RoomSelection>(&window, table, [this] { return selection; }), 0, &window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        auto *print = bar.findChildren<QPushButton *>()[1];
        auto inputPause = TypeAhead::pauseInput();
        print->click();
        QVERIFY(calledActions.isEmpty());
        inputPause.reset();
        QTRY_COMPARE(calledActions, QStringList("print"));

        TheAlert::show("The edit has opened a question");
        print->click();
        QCOMPARE(calledActions.size(), 1);
    }

    void failedActionReloadsData_data()
    {
        QTest::addColumn<int>("kind");
        QTest::addColumn<bool>("isReloaded");
        QTest::addColumn<bool>("isInDoubt");
        QTest::addRow("session lost") << int(Fault::NoSession) << false << false;
        QTest::addRow("refused by a business rule") << int(Fault::Business) << true << false;
        QTest::addRow("connection lost") << int(Fault::Transport) << true << true;
        QTest::addRow("timeout") << int(Fault::TimedOut) << true << true;
        QTest::addRow("server error") << int(Fault::UnexpectedServerError) << true << true;
    }
    void failedActionReloadsData()
    {
        QFETCH(int, kind);
        QFETCH(bool, isReloaded);
        QFETCH(bool, isInDoubt);
        QWidget window;
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        Fault fault;
        fault.kind = Fault::Kind(kind);
        const auto failAction = [&](const QVariant &, const CompletionHandler &done) { done.failureCallback()(fault); };
        ContextActionList<QVariant> actions(&window, {{.caption = "Write off", .execute = failAction}},
                                            [] { return QVariant(); });
        int reloadCount = 0;
        connect(&actions, &ActionList::actionFinished, this, [&] { ++reloadCount; });
        // The previous data must be restored before the new data is loaded.
        connect(&actions, &ActionList::actionFailed, this, [&] { QCOMPARE(reloadCount, 0); });
        actions.run("Write off");
        QCOMPARE(reloadCount, int(isReloaded));
        QCOMPARE(alert(window) != nullptr, isInDoubt);
        if (!isInDoubt)
            return;
        QTRY_VERIFY(!alert(window)->visibleRegion().isEmpty());
        QTest::qWait(50);
        alert(window)->findChild<QPushButton *>()->click(); // the button reloads the data
        QCOMPARE(reloadCount, 2);

        // The request gets no reply, and the user cancels the dialog. The request may have succeeded, so the action
        // counts as finished. But no success message is shown.
        int requestCount = 0;
        FormDialog *dialog = nullptr;
        const auto openRemarkDialog = [&](const QVariant &, const CompletionHandler &done) {
            dialog = new FormDialog("remark", QVariantMap(), {{"remark", "remark", new QLineEdit}},
                                    [&](const QVariantMap &, const CompletionHandler &done) {
                                        ++requestCount;
                                        done.failureCallback()(fault);
                                    });
            dialog->open(done);
        };
        ContextActionList<QVariant> dialogActions(
            &window, {{.caption = "Use", .execute = openRemarkDialog, .successMessage = "Used"}},
            [] { return QVariant(); });
        connect(&dialogActions, &ActionList::actionFinished, this, [&] { ++reloadCount; });
        dialogActions.run("Use");
        dialog->defaultButton()->click();
        alert(window)->closeWithoutAnswer();
        dialog->defaultButton()->click();
        QVERIFY2(alert(window) && requestCount == 1, "a second click must not send the request again");
        alert(window)->closeWithoutAnswer();
        QTest::keyClick(dialog, Qt::Key_Escape);
        QCOMPARE(reloadCount, 3);
        QVERIFY(!alert(window));

        // Only a query has failed. Nothing was changed, so the data isn't reloaded.
        fault.hasActionOnlyReadData = true;
        dialogActions.run("Use");
        dialog->defaultButton()->click();
        QVERIFY(!alert(window));
        QTest::keyClick(dialog, Qt::Key_Escape);
        QCOMPARE(reloadCount, 3);
    }

    // The payment needs neither a form nor a question. If the user presses Enter twice by accident, the second press
    // must not pay again, also if it waits for the reply to the first one.
    void secondEnterDoesNotRunActionAgain()
    {
        OCContainer window;
        int paymentCount = 0;
        bool isServerSlow = false;
        std::function<void()> receiveReply;
        const auto pay = [&](const QVariant &, const CompletionHandler &done) {
            ++paymentCount;
            if (!isServerSlow)
                return done();
            receiveReply = releaseAfter(TypeAhead::pauseInput(), [done, request = UserActionId::current()] {
                const UserActionScope scope(request);
                done();
            });
        };
        auto *actions =
            new ContextActionList<QVariant>(&window, {{.caption = "Pay", .execute = pay}}, [] { return QVariant(); });
        auto *bar = new ActionBar(actions);
        auto *grid = new Grid({{"code", "code", 90}});
        actions->bindToSelection(grid, "Pay");
        grid->setRows(QVariantList{QVariantMap{{"code", "A"}}, QVariantMap{{"code", "B"}}});
        Column{bar, grid}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto pressKeys = [&](const QList<Qt::Key> &keys) {
            for (const auto key : keys)
                QTest::keyClick(window.windowHandle(), key);
        };
        bar->findChild<QPushButton *>()->setFocus();
        pressKeys({Qt::Key_Return, Qt::Key_Return});
        QCOMPARE(paymentCount, 1);

        isServerSlow = true;
        UserActionId::begin();
        bar->findChild<QPushButton *>()->setFocus();
        pressKeys({Qt::Key_Return, Qt::Key_Return});
        receiveReply();
        receiveReply = {};
        QTRY_VERIFY(!TypeAhead::queuesNewInput());
        QCOMPARE(paymentCount, 2);

        // The list has the focus now. Enter pays for a row only once, and only after the user has selected it.
        isServerSlow = false;
        pressKeys({Qt::Key_Return, Qt::Key_Down, Qt::Key_Return, Qt::Key_Return});
        QCOMPARE(paymentCount, 3);

        // The same applies if the action has opened a form, in which the user then presses Enter twice.
        isServerSlow = true;
        pressKeys({Qt::Key_Up, Qt::Key_Return});
        UserActionId::begin();
        receiveReply();
        receiveReply = {};
        pressKeys({Qt::Key_Return});
        QCOMPARE(paymentCount, 4);
    }

    // After a check-in, the guest disappears from the list, and the next guest's row takes this place. Pressing Enter
    // again must not check in that guest.
    void repeatedActionDoesNotHitNextRow_data()
    {
        QTest::addColumn<bool>("fromList");
        QTest::newRow("button") << false;
        QTest::newRow("list") << true;
    }
    void repeatedActionDoesNotHitNextRow()
    {
        QFETCH(bool, fromList);
        OCContainer window;
        QVariantList arrivals;
        for (int i = 0; i < 4; ++i)
            arrivals << QVariantMap{{"id", i}};
        std::optional<ListCallback> pendingReply;
        auto *list =
            new ListView({.source = [&](const ListQuery &, const ListCallback &show) { pendingReply.emplace(show); },
                          .columns = {{"id", "id"}}});
        auto *actions = new SelectedRowActions(list,
                                               {{.caption = "check_in",
                                                 .shortcut = 'I',
                                                 .execute =
                                                     [&](const QVariant &guest, const CompletionHandler &done) {
                                                         arrivals.removeOne(guest);
                                                         done();
                                                     }}},
                                               "check_in");
        auto *bar = new ActionBar(actions);
        Column{bar, list}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto sendReply = [&] {
            (*std::exchange(pendingReply, {}))(arrivals);
            QTest::qWait(20);
        };
        list->search();
        sendReply();
        const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
            QTest::keyClick(window.windowHandle(), key, modifiers);
        };
        if (fromList)
            list->grid->setFocus();
        else
            bar->findChild<QPushButton *>()->setFocus();
        press(Qt::Key_Return);
        QCOMPARE(arrivals.size(), 3);
        press(Qt::Key_Return); // the list hasn't been reloaded yet
        QCOMPARE(arrivals.size(), 3);
        sendReply();
        press(Qt::Key_Return);
        QCOMPARE(arrivals.size(), 3);
        press(Qt::Key_I, Qt::AltModifier);
        QCOMPARE(arrivals.size(), 2);
        sendReply();
        press(Qt::Key_Return);
        const auto isHintShown = [&] {
            const auto labels = window.findChildren<QLabel *>();
            return std::ranges::any_of(
                labels, [](const QLabel *label) { return label->text() == Language::text("list_row_unchosen"); });
        };
        QVERIFY(isHintShown());
        QCOMPARE(arrivals.size(), 2);
        press(Qt::Key_Down); // selects the current row
        press(Qt::Key_Return);
        QCOMPARE(arrivals, QVariantList{QVariantMap({{"id", 3}})});
    }

    // After Alt+S, Enter isn't an accidental repetition. It waits for the changed row and opens it.
    void enterAfterShortcutOpensChangedRow()
    {
        const auto restore = qScopeGuard([] { TypeAhead::typingPause = {}; });
        TypeAhead::typingPause = std::chrono::hours(1);
        TypeAhead::start();
        OCContainer window;
        std::optional<ListCallback> pendingReply;
        auto *list =
            new ListView({.source = [&](const ListQuery &, const ListCallback &show) { pendingReply.emplace(show); },
                          .columns = {{"id", "id"}, {"name", "name"}}});
        QString openedName;
        new ActionBar(new SelectedRowActions(
                          list,
                          {{.caption = "Save",
                            .shortcut = 'S',
                            .execute = [](const QVariant &, const CompletionHandler &saved) { saved(); }},
                           {.caption = "Open",
                            .execute = [&](const QVariant &row,
                                           const CompletionHandler &) { openedName = value(row, "name").toString(); }}},
                          "Open"),
                      0, &window);
        Column{list}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        const auto sendReply = [&](const char *name) {
            (*std::exchange(pendingReply, {}))(QVariantList{QVariantMap{{"id", 1}, {"name", name}}});
        };
        list->search();
        sendReply("old");
        list->grid->setFocus();
        QTest::keyClick(window.windowHandle(), Qt::Key_S, Qt::AltModifier);
        QTest::keyClick(window.windowHandle(), Qt::Key_Return);
        sendReply("new");
        QTRY_COMPARE(openedName, "new");
    }

    void formsOpenInTheirTile()
    {
        QWidget window;
        auto *actions = new ContextActionList<RoomSelection>(&window, table, [this] { return selection; });
        auto *board = new ActionBoard(actions);
        Column{board}.attachTo(&window);
        window.resize(600, 400);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        auto *remark = board->findTile("Remark");
        QTest::keyClick(&window, Qt::Key_R, Qt::AltModifier);
        QVERIFY(remark->appOpened());
        QVERIFY(static_cast<Remark *>(remark)->field->hasFocus());
        selection = {.rooms = {"805"}, .isArchived = true};
        actions->refresh();
        QVERIFY(!remark->appOpened() && !remark->isEnabled());
        QVERIFY(board->findTile("Print")->isHidden());
    }

    // Switching tabs must not lose unsaved input.
    void hiddenTabsLoadWhenShown()
    {
        QStringList loadedTabs, removed;
        bool hasUnsavedInput = false;
        const auto page = [&](const char *name) {
            return [&, name] {
                const QList<Action<QVariantList>> table{
                    {.caption = "Remove",
                     .isEnabled = [](const QVariantList &rows) { return rows.size() > 1; },
                     .execute = [&](const QVariantList &rows,
                                    const CompletionHandler &) { removed << QString::number(rows.size()); }}};
                auto *page = new ListScreen<QVariantList>(
                    {.source =
                         [&loadedTabs, name](const ListQuery &, const ListCallback &show) {
                             loadedTabs << name;
                             show(QVariantList{QVariantMap{{"id", 1}}, QVariantMap{{"id", 2}}});
                         },
                     .columns = {{"id", "Id"}},
                     .allowsMultiSelection = true},
                    table, "Remove");
                new UnsavedChanges(
                    page, {.isModified = [&] { return hasUnsavedInput; }, .discard = [&] { hasUnsavedInput = false; }});
                return page;
            };
        };
        TabbedScreen screen({{"Rented", page("rented")}, {"Articles", page("articles")}});
        screen.resize(800, 600);
        screen.show();
        QVERIFY(QTest::qWaitForWindowActive(&screen));
        QCOMPARE(loadedTabs, QStringList("rented"));
        auto *grid = screen.findChild<Grid *>();
        QTest::keyClick(grid, Qt::Key_Return);
        QVERIFY2(removed.isEmpty(), "the action needs two rows");
        grid->selectAll();
        QTest::keyClick(grid, Qt::Key_Return);
        QCOMPARE(removed, QStringList("2"));

        hasUnsavedInput = true;
        auto *tabs = screen.findChild<Tabs *>();
        tabs->buttons->button(1)->click();
        QCOMPARE(tabs->currentIndex(), 0);
        QCOMPARE(tabs->buttons->selectedIndex(), 0);
        QVERIFY(alert(screen));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
        hasUnsavedInput = false;
        tabs->buttons->button(1)->click();
        QCOMPARE(loadedTabs, QStringList({"rented", "articles"}));
        QVERIFY2(qobject_cast<Grid *>(QApplication::focusWidget()), "the list of the opened tab has the focus");
        screen.refresh();
        QCOMPARE(loadedTabs.last(), "articles");
        QCOMPARE(loadedTabs.size(), 3);
    }

    void selectionSurvivesReloadAfterAction()
    {
        QVariantList rooms;
        for (const auto *number : {"703", "805", "901"})
            rooms << QVariantMap{{"id", number}};
        ListView list({.source = [&](const ListQuery &, const ListCallback &show) { show(rooms); },
                       .columns = {{"id", "room_no"}},
                       .rowNameFields = "id"});
        bool isReplyLost = false;
        const auto add = [&](const QVariant &, const CompletionHandler &done) {
            rooms.prepend(QVariantMap{{"id", "999"}});
            done();
        };
        const auto remove = [&](const QVariant &room, const CompletionHandler &done) {
            rooms.removeOne(room);
            Fault fault;
            fault.kind = Fault::TimedOut;
            if (isReplyLost)
                done.failureCallback()(fault);
            else
                done();
        };
        auto *actions = new SelectedRowActions(
            &list,
            {{.caption = "Remove", .isEnabled = &QVariant::isValid, .execute = remove},
             {.caption = "Ask", .question = "Sure?", .execute = [](const QVariant &, const CompletionHandler &) {}},
             {.caption = "add_label", .execute = add}},
            "Remove");
        list.show();
        list.search();
        list.grid->selectRow(1);
        QTest::keyClick(list.grid, Qt::Key_Return);
        QCOMPARE(list.selected(), QVariantList{rooms[1]});
        actions->run("add_label");
        QCOMPARE(list.selected(), QVariantList{rooms[0]}); // the new row is selected instead of the previous one
        actions->run("Ask");
        QVERIFY(alert(list));
        QCOMPARE(alert(list)->accessibleDescription(), "Sure?\n999");
        alert(list)->findChild<QPushButton *>()->click();
        isReplyLost = true;
        QTest::keyClick(list.grid, Qt::Key_Return);
        QVERIFY2(list.selected().isEmpty(), "another Enter would remove the next row");
    }

    // The list shows only its first page, and the new rows are on the second one. This doesn't count as a removal of
    // the selected row, after which the list would get the focus.
    void buttonKeepsFocusAfterAddingToLaterPage()
    {
        OCContainer window;
        auto *list = new ListView({.source =
                                       [](const ListQuery &, const ListCallback &show) {
                                           show(QVariantList{QVariantMap{{"id", 1}}});
                                       },
                                   .columns = {{"id", "id"}}});
        auto *bar = new ActionBar(new SelectedRowActions(
            list,
            {{.caption = "add_label", .execute = [](const QVariant &, const CompletionHandler &done) { done(); }}}));
        auto *add = showAndFocusFirstButton(window, bar, list);
        QVERIFY(add);
        add->click();
        add->click();
        QCOMPARE(QApplication::focusWidget(), add);
    }

    // The action disables its own button. The search field then gets the focus, and ignores an accidental second Enter.
    // Otherwise, an empty search would start, and the list would get the focus.
    void searchFieldGetsFocusIfButtonIsDisabled()
    {
        const auto restore = qScopeGuard([] { TypeAhead::typingPause = {}; });
        TypeAhead::typingPause = std::chrono::hours(1);
        struct Window : OCContainer // reacts to a disabled button as the program's window does
        {
            bool focusNextPrevChild(bool next) override
            {
                focusNextWidget(this, next);
                return true;
            }
        } window;
        auto *name = new QLineEdit;
        QVariantMap activity{{"id", 1}, {"isSignedUp", false}};
        auto *list = new ListView({.source = [&](const ListQuery &, const ListCallback &show) { show({activity}); },
                                   .columns = {{"id", "room_no"}},
                                   .search = {{"name", name, "name"}}});
        const auto isOpen = [](const QVariant &row) { return row.isValid() && !value(row, "isSignedUp").toBool(); };
        const auto signUp = [&](const QVariant &, const CompletionHandler &done) {
            activity["isSignedUp"] = true;
            done();
        };
        auto *bar =
            new ActionBar(new SelectedRowActions(list, {{.caption = "Sign", .isEnabled = isOpen, .execute = signUp}}));
        auto *button = showAndFocusFirstButton(window, bar, list);
        QVERIFY(button);
        for (int i = 0; i < 2; ++i)
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        QVERIFY(!button->isEnabled());
        QCOMPARE(QApplication::focusWidget(), name);
    }
};

QTEST_MAIN(ActionsTest)
#include "actions.moc"
