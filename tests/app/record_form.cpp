#include "app/records/record_form.h"

#include "hotel/rate/rate.h"
#include "ui/dates/date_field.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTest>

namespace {

// The rates on the server.
QList<CodeRatecode> storedRates;
bool dropReplies = false;
bool returnsNewId = true; // whether the reply to an added rate contains its id

CodeRatecode *findStoredRate(const CodeRatecode &rate)
{
    const auto same = [&](const CodeRatecode &stored) { return stored.id == rate.id; };
    const auto found = std::find_if(storedRates.begin(), storedRates.end(), same);
    return found == storedRates.end() ? nullptr : &*found;
}

using Saved = RecordStore<CodeRatecode>::SaveCallback;

struct Rates : RecordScreen<CodeRatecode>
{
    Rates()
        : RecordScreen({.source = [](const ListQuery &, const ListCallback &show) { show(toVariantRows(storedRates)); },
                        .columns = {{"code", "code", 90}}},
                       {.fields = {{"code", "code", new QLineEdit,
                                    FieldRules{.check = required("input_code"), .locks = {"saved"}}},
                                   {"descript", "descript", new QLineEdit},
                                   {"dateBegin", "begin_date", new DateField},
                                   {"dateEnd", "end_date", new DateField, FieldRules{.rangeBegin = {"dateBegin"}}}},
                        .newRecord = [] { return CodeRatecode(); },
                        .stored = {.find =
                                       [](const CodeRatecode &shown, const auto &reply) {
                                           if (dropReplies)
                                               return;
                                           const auto *rate = findStoredRate(shown);
                                           reply(rate ? std::optional(*rate) : std::nullopt);
                                       },
                                   .add =
                                       [](const CodeRatecode &typed, const Saved &saved) {
                                           storedRates << typed;
                                           storedRates.last().id = 7;
                                           returnsNewId ? saved.operator Callback<Num>()(7) : saved();
                                       },
                                   .change =
                                       [](const CodeRatecode &typed, const Saved &saved) {
                                           *findStoredRate(typed) = typed;
                                           saved();
                                       }}})
    {}
    using RecordScreen::form;
    using RecordScreen::list;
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
        area = std::make_unique<MiddleContent>(QList<Screen>{{"rates", make<Rates>}, {"home", make<HistroyClient>}});
        area->resize(1024, 700);
        area->show();
        area->openView("rates");
        QVERIFY(QTest::qWaitForWindowActive(area.get()));
        rates = static_cast<Rates *>(area->currentClient());
        QTRY_COMPARE(rates->form->shownRecord().code, "RACK");
    }

    void leavingAsksAboutUnsavedChanges()
    {
        const std::pair<const char *, std::function<void()>> ways[] = {
            {"menu", [this] { area->openView("home"); }},
            {"F5", [this] { area->refresh(); }},
        };
        for (const auto &[name, leave] : ways) {
            // A form that was opened but not edited doesn't ask.
            rates->form->run("modify_label");
            QVERIFY(!UnsavedChanges::find(rates));
            type("descript", "Walk-in");
            leave();
            QVERIFY2(question(), name);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
            QCOMPARE(area->currentKey(), "rates");
            QCOMPARE(rates->form->fields->text("descript"), "Walk-in");

            leave();
            press("tray_give_up");
            QVERIFY2(!rates->form->isEdited(), name);
            QCOMPARE(storedRates[0].descript, "RACK");
            area->openView("rates");
            QTRY_COMPARE(rates->form->fields->text("descript"), "RACK");
        }
        rates->form->run("modify_label");
        type("descript", "Walk-in");
        area->openView("home");
        press("save");
        QCOMPARE(area->currentKey(), "home");
        QCOMPARE(storedRates[0].descript, "Walk-in");
    }

    void failedSaveKeepsFormOpen()
    {
        rates->form->run("add_label");
        type("descript", "Nameless");
        area->openView("home");
        press("save");
        QCOMPARE(area->currentKey(), "rates");
        QVERIFY(rates->form->fields->control("code")->hasFocus());
        // Saving later doesn't open the other screen.
        type("code", "NEW");
        rates->form->run("save");
        QCOMPARE(area->currentKey(), "rates");
        QTRY_COMPARE(value(rates->list->grid->selectedItem(), "code").toString(), "NEW");
        QCOMPARE(rates->form->shownRecord().id, Num(7));
    }

    void newRecordIsSelectedWithoutReturnedId()
    {
        returnsNewId = false;
        rates->list->grid->selectRow(1);
        rates->form->run("add_label");
        type("code", "NEW");
        rates->form->run("save");
        returnsNewId = true;
        QTRY_COMPARE(rates->form->shownRecord().id, Num(7));
        QCOMPARE(value(rates->list->grid->selectedItem(), "code").toString(), "NEW");
    }

    void codeOfSavedRecordIsReadOnly()
    {
        const auto isLocked = [this] { return rates->form->fields->control("code")->property("readOnly").toBool(); };
        rates->form->run("modify_label");
        QVERIFY(isLocked() && rates->form->fields->control("descript")->hasFocus());
        rates->form->run("cancelLabel");
        QVERIFY2(rates->list->grid->hasFocus(), "the list has the focus after cancelling");
        rates->form->run("add_label");
        QVERIFY(!isLocked());
    }

    void nextRowIsSelectedAfterDelete()
    {
        storedRates << storedRates[0];
        storedRates.last().id = 3;
        rates->list->reload();
        rates->list->grid->selectRow(1);
        storedRates.removeAt(1);
        rates->list->reloadAfterChange();
        QCOMPARE(rates->form->shownRecord().id, Num(3));
    }

    void deletedRecordIsReported()
    {
        storedRates.removeLast();
        rates->list->grid->selectRow(1);
        QVERIFY(question());
    }

    // The next action must not change the record that was shown before.
    void failedLoadClearsForm()
    {
        dropReplies = true;
        rates->list->grid->selectRow(1);
        dropReplies = false;
        rates->form->run("modify_label");
        QVERIFY(!rates->form->isEdited());
        QTRY_COMPARE(rates->form->fields->text("descript"), "");
        rates->list->reload();
        QTRY_COMPARE(rates->form->shownRecord().code, "CORP");
    }

private:
    void type(const char *field, const QString &text)
    {
        auto *control = rates->form->fields->control(field);
        control->setFocus(Qt::TabFocusReason);
        static_cast<QLineEdit *>(control)->selectAll();
        QTest::keyClicks(control, text);
    }
    TheAlert *question() const
    {
        for (auto *box : area->findChildren<TheAlert *>())
            if (box->isOpen())
                return box;
        return nullptr;
    }
    void press(const QString &answer)
    {
        for (auto *button : question()->findChildren<QPushButton *>())
            if (button->text() == Language::text(answer))
                return button->click();
        QFAIL("the question has no such button");
    }

    std::unique_ptr<MiddleContent> area;
    Rates *rates = nullptr;
};

QTEST_MAIN(RecordFormTest)
#include "record_form.moc"
