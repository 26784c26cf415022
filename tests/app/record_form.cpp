#include "app/records/record_form.h"

#include "hotel/rate/rate.h"
#include "ui/dates/date_field.h"
#include "ui/input/type_ahead.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTest>

namespace {

// The rates on the server.
QList<CodeRatecode> storedRates;
bool losesReplies = false;
bool replyContainsNewId = true; // whether the reply to an added rate contains its id

CodeRatecode *findStoredRate(const CodeRatecode &rate)
{
    const auto same = [&](const CodeRatecode &stored) { return stored.id == rate.id; };
    const auto found = std::find_if(storedRates.begin(), storedRates.end(), same);
    return found == storedRates.end() ? nullptr : &*found;
}

using RateSaveCallback = RecordStore<CodeRatecode>::SaveCallback;

struct RateScreen : ListWithFormScreen<CodeRatecode>
{
    RateScreen()
        : ListWithFormScreen(
              {.source = [](const ListQuery &, const ListCallback &show) { show(toVariantRows(storedRates)); },
               .columns = {{"code", "code", 90}}},
              {.fields = {{"code", "code", new QLineEdit,
                           FieldRules{.check = required("input_code"), .possibleLockReasons = {"saved"}}},
                          {"descript", "descript", new QLineEdit},
                          {"dateBegin", "begin_date", new DateField},
                          {"dateEnd", "end_date", new DateField, FieldRules{.rangeStartField = {"dateBegin"}}}},
               .createRecord = [] { return CodeRatecode(); },
               .recordStore = {.find =
                                   [](const CodeRatecode &shown, const auto &reply) {
                                       if (losesReplies)
                                           return;
                                       const auto *rate = findStoredRate(shown);
                                       reply(rate ? std::optional(*rate) : std::nullopt);
                                   },
                               .add =
                                   [](const CodeRatecode &typed, const RateSaveCallback &saved) {
                                       storedRates << typed;
                                       storedRates.last().id = 7;
                                       if (replyContainsNewId)
                                           saved.operator Callback<Num>()(7);
                                       else
                                           saved();
                                   },
                               .update =
                                   [](const CodeRatecode &typed, const RateSaveCallback &saved) {
                                       *findStoredRate(typed) = typed;
                                       saved();
                                   }}})
    {}
    using ListWithFormScreen::form;
    using ListWithFormScreen::list;
};

} // namespace

class RecordFormTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void init()
    {
        storedRates.clear();
        for (const auto *code : {"RACK", "CORP"}) {
            CodeRatecode rate;
            rate.id = int(storedRates.size()) + 1;
            rate.code = rate.descript = code;
            storedRates << rate;
        }
        screenArea = std::make_unique<MiddleContent>(
            QList<ScreenDefinition>{{"rates", createScreen<RateScreen>}, {"home", createScreen<HistroyClient>}});
        screenArea->resize(1024, 700);
        screenArea->show();
        screenArea->openView("rates");
        QVERIFY(QTest::qWaitForWindowActive(screenArea.get()));
        rateScreen = static_cast<RateScreen *>(screenArea->currentClient());
        QTRY_COMPARE(rateScreen->form->shownRecord().code, "RACK");
    }

    void leavingAsksAboutUnsavedChanges()
    {
        const std::pair<const char *, std::function<void()>> waysToLeave[] = {
            {"menu", [this] { screenArea->openView("home"); }},
            {"F5", [this] { screenArea->refresh(); }},
        };
        for (const auto &[name, leave] : waysToLeave) {
            // The user has pressed "Modify", but not changed anything yet.
            rateScreen->form->run("modify_label");
            QVERIFY(!UnsavedChanges::find(rateScreen));
            typeIntoField("descript", "Walk-in");
            leave();
            QVERIFY2(findOpenQuestion(), name);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
            QCOMPARE(screenArea->currentScreenKey(), "rates");
            QCOMPARE(rateScreen->form->fields->text("descript"), "Walk-in");

            leave();
            clickAnswer("tray_give_up");
            QVERIFY2(!rateScreen->form->isEditing(), name);
            QCOMPARE(storedRates[0].descript, "RACK");
            screenArea->openView("rates");
            QTRY_COMPARE(rateScreen->form->fields->text("descript"), "RACK");
        }
        rateScreen->form->run("modify_label");
        typeIntoField("descript", "Walk-in");
        screenArea->openView("home");
        clickAnswer("save");
        QCOMPARE(screenArea->currentScreenKey(), "home");
        QCOMPARE(storedRates[0].descript, "Walk-in");
    }

    void failedSaveKeepsFormOpen()
    {
        rateScreen->form->run("add_label");
        typeIntoField("descript", "Nameless");
        screenArea->openView("home");
        clickAnswer("save");
        QCOMPARE(screenArea->currentScreenKey(), "rates");
        QVERIFY(rateScreen->form->fields->control("code")->hasFocus());
        // The user corrects the record and saves it. The screen "home", which was requested before, doesn't open.
        typeIntoField("code", "NEW");
        rateScreen->form->run("save");
        QCOMPARE(screenArea->currentScreenKey(), "rates");
        QTRY_COMPARE(value(rateScreen->list->grid->selectedItem(), "code").toString(), "NEW");
        QCOMPARE(rateScreen->form->shownRecord().id, Num(7));
    }

    void newRecordIsSelectedWithoutReturnedId()
    {
        replyContainsNewId = false;
        rateScreen->list->grid->selectRow(1);
        rateScreen->form->run("add_label");
        typeIntoField("code", "NEW");
        rateScreen->form->run("save");
        replyContainsNewId = true;
        QTRY_COMPARE(rateScreen->form->shownRecord().id, Num(7));
        const auto *grid = rateScreen->list->grid;
        QCOMPARE(value(grid->selectedItem(), "code").toString(), "NEW");
        QVERIFY2(grid->hasFocus(), "arrow keys must select another row");
    }

    // The user types the next record at once. If they have pressed Enter too often when saving the previous one, these
    // key presses have no effect. They may also skip the first field.
    void textAfterSaveBeginsNextRecord()
    {
        TypeAhead::start();
        for (const QByteArray keys : {"a\tb", "\ra\tb", "\r\ra\tb", "\tb"}) {
            rateScreen->form->run("add_label");
            typeIntoField("code", "NEW");
            rateScreen->form->run("save");
            for (const char key : keys)
                QTest::keyClick(screenArea->windowHandle(), key);
            QTRY_COMPARE(rateScreen->form->fields->text("descript"), "b");
            QCOMPARE(rateScreen->form->fields->text("code"), keys.contains('a') ? "a" : "");
            QCOMPARE(rateScreen->form->shownRecord().id, Num());
            rateScreen->form->run("cancelLabel");
        }
    }

    void codeOfSavedRecordIsReadOnly()
    {
        const auto isLocked = [this] {
            return rateScreen->form->fields->control("code")->property("readOnly").toBool();
        };
        rateScreen->form->run("modify_label");
        QVERIFY(isLocked() && rateScreen->form->fields->control("descript")->hasFocus());
        rateScreen->form->run("cancelLabel");
        QVERIFY2(rateScreen->list->grid->hasFocus(), "the list has the focus after cancelling");
        rateScreen->form->run("add_label");
        QVERIFY(!isLocked());
    }

    void nextRowIsSelectedAfterDelete()
    {
        storedRates << storedRates[0];
        storedRates.last().id = 3;
        rateScreen->list->reload();
        rateScreen->list->grid->selectRow(1);
        storedRates.removeAt(1);
        rateScreen->list->reloadAfterChange();
        QCOMPARE(rateScreen->form->shownRecord().id, Num(3));
    }

    void selectingDeletedRecordShowsMessage()
    {
        storedRates.removeLast();
        rateScreen->list->grid->selectRow(1);
        QVERIFY(findOpenQuestion());
    }

    // The selected record can't be loaded. If the form still contained the previous record, the next action would
    // change that one.
    void failedLoadClearsForm()
    {
        losesReplies = true;
        rateScreen->list->grid->selectRow(1);
        losesReplies = false;
        rateScreen->form->run("modify_label");
        QVERIFY(!rateScreen->form->isEditing());
        QTRY_COMPARE(rateScreen->form->fields->text("descript"), "");
        rateScreen->list->reload();
        QTRY_COMPARE(rateScreen->form->shownRecord().code, "CORP");
    }

private:
    void typeIntoField(const char *field, const QString &text)
    {
        auto *control = rateScreen->form->fields->control(field);
        control->setFocus(Qt::TabFocusReason);
        static_cast<QLineEdit *>(control)->selectAll();
        QTest::keyClicks(control, text);
    }
    TheAlert *findOpenQuestion() const
    {
        for (auto *box : screenArea->findChildren<TheAlert *>())
            if (box->isOpen())
                return box;
        return nullptr;
    }
    void clickAnswer(const QString &answer)
    {
        for (auto *button : findOpenQuestion()->findChildren<QPushButton *>())
            if (button->text() == Language::text(answer))
                return button->click();
        QFAIL("the question has no such button");
    }

    std::unique_ptr<MiddleContent> screenArea;
    RateScreen *rateScreen = nullptr;
};

QTEST_MAIN(RecordFormTest)
#include "record_form.moc"
