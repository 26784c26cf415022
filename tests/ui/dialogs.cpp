#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/file_choice.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/forms/step_form.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/tiles/tile.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTest>
#include <QToolButton>

namespace {

struct NameInputPanel : DialogWithResult<QString>
{
    explicit NameInputPanel(QWidget *owner)
        : DialogWithResult("name", owner)
        , first(new QLineEdit)
        , last(new QLineEdit)
        , list(new QComboBox)
    {
        list->addItems({"a", "b"});
        Column{first, last, list, createOkCancelButtons([this] { closeWithResult(last->text()); })}.attachTo(content());
    }
    QLineEdit *first, *last;
    QComboBox *list;
};

// A field that asks a question on a key press, such as a room number that needs a confirmation.
struct LineEditWithQuestion : QLineEdit
{
    void keyPressEvent(QKeyEvent *key) override
    {
        openQuestion();
        key->ignore();
    }
    std::function<void()> openQuestion;
};

struct OneFieldStep : Step
{
    explicit OneFieldStep(const QString &name)
        : Step(name, name)
        , field(new QLineEdit)
    {
        Column{field}.attachTo(this);
    }
    bool validate() override { return validateFields({{field, field->text() != "?", "wrong"}}); }
    void opened() override { ++openedCount; }
    QLineEdit *field;
    int openedCount = 0;
};

struct OpenCloseLogger : OCContainer
{
    OpenCloseLogger(const QString &name, QStringList &log, QWidget *parent)
        : OCContainer(parent)
        , name(name)
        , log(log)
    {}
    void opened() override { log << "+" + name; }
    void closed() override { log << "-" + name; }
    const QString name;
    QStringList &log;
};

} // namespace

class DialogsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void init()
    {
        window = std::make_unique<QWidget>();
        openButton = new QPushButton("open");
        otherButton = new QPushButton("other");
        Column{Row{openButton, stretch, otherButton}, stretch}.attachTo(window.get());
        window->resize(1024, 768);
        window->show();
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        openButton->setFocus();
    }

    void childrenOpenAndCloseBeforeParent()
    {
        QStringList log;
        OpenCloseLogger form("form", log, window.get());
        OpenCloseLogger step("step", log, new QWidget(&form));
        form.show();
        form.hide();
        QCOMPARE(log, QStringList({"+step", "+form", "-step", "-form"}));
    }

    void panelIsPlacedBesideAnchor_data()
    {
        QTest::addColumn<QString>("side");
        QTest::addColumn<QPoint>("corner");
        QTest::addColumn<QString>("expectedSide");
        QTest::addRow("below") << "top" << QPoint(390, 424) << "top";
        QTest::addRow("above") << "bottom" << QPoint(390, 250) << "bottom";
        QTest::addRow("right") << "left" << QPoint(580, 337) << "left";
        QTest::addRow("left") << "right" << QPoint(200, 337) << "right";
    }
    void panelIsPlacedBesideAnchor()
    {
        QFETCH(QString, side);
        const auto placement = computeCalloutPlace({500, 400, 80, 24}, {300, 150}, side, {1024, 768});
        QTEST(placement.topLeft, "corner");
        QTEST(placement.arrowSide, "expectedSide");
    }
    void panelStaysInsideItsWindow()
    {
        const auto placement = computeCalloutPlace({1000, 700, 20, 24}, {300, 150}, "top", {1024, 768});
        QCOMPARE(placement.topLeft, QPoint(724, 550));
        QCOMPARE(placement.arrowSide, "bottom");

        // A list that fits neither above nor below its field is placed beside it, and stays inside the window.
        auto *field = new QLineEdit(window.get()), *list = new QLineEdit(window.get());
        field->setGeometry(100, 390, 200, 30);
        list->resize(270, 400);
        placePopupNearField(list, field);
        QCOMPARE(list->pos(), QPoint(300, 368));
    }

    void panelTakesQueuedKeysAndRepliesOnce()
    {
        QStringList answers;
        auto *panel = new NameInputPanel(openButton);
        const Callback<QString> recordAnswer{this, [&](const QString &name) { answers.append(name); }};
        connect(openButton, &QPushButton::clicked, this, [&] { panel->open(openButton, recordAnswer); });
        pressKeyInFocusedWidget(Qt::Key_Space);
        QTest::keyClicks(QApplication::focusWidget(), "Li");
        pressKeyInFocusedWidget(Qt::Key_Return);
        QTest::keyClicks(QApplication::focusWidget(), "Na");
        QCOMPARE(panel->first->text(), "Li");
        pressKeyInFocusedWidget(Qt::Key_Return);
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(!panel->isOpen() && openButton->hasFocus());
        QCOMPARE(answers, QStringList{"Na"});

        pressKeyInFocusedWidget(Qt::Key_Space);
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QVERIFY(!panel->isOpen());
        QCOMPARE(answers.size(), 1);
    }

    void enterHandledByFieldDoesNotMoveFocus()
    {
        auto *panel = new NameInputPanel(openButton);
        panel->open(openButton, {});
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(panel->last->hasFocus());
        connect(panel->last, &QLineEdit::returnPressed, panel, [panel] { rejectField(panel->first, "unknown"); });
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(panel->first->hasFocus());
    }

    void enterDoesNotAnswerQuestionItOpens()
    {
        auto *panel = new CalloutPanel("", openButton);
        auto *question = new NameInputPanel(openButton);
        auto *fieldWithQuestion = new LineEditWithQuestion;
        fieldWithQuestion->openQuestion = [&] { question->open(openButton, {}); };
        Column{fieldWithQuestion, new QLineEdit}.attachTo(panel->content());
        panel->open(openButton);
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(question->first->hasFocus());
    }

    void enterDoesNotChangeSelectedChoice()
    {
        auto *panel = new CalloutPanel("", openButton);
        auto *choices = new SingleChoiceButtonBar({"yes", "no"});
        auto *next = new QLineEdit;
        choices->setSelectedIndex(1);
        Column{new QLineEdit("Ann"), choices, next, panel->createOkCancelButtons([] {})}.attachTo(panel->content());
        panel->open(openButton);
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(choices->isAncestorOf(QApplication::focusWidget()));
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(next->hasFocus());
        QCOMPARE(choices->selectedIndex(), 1);
    }

    void enterInLastFieldPressesOk()
    {
        auto *panel = new CalloutPanel("", openButton);
        auto *choices = new SingleChoiceButtonBar({"yes", "no"});
        auto *last = new QLineEdit;
        bool isDone = false;
        choices->setSelectedIndex(1);
        Column{choices, new QLineEdit, panel->createOkCancelButtons([&] { isDone = true; }), last}.attachTo(
            panel->content());
        panel->open(openButton);
        last->setFocus();
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(isDone);
    }

    void spaceTogglesBoxAndEnterMovesOn()
    {
        auto *panel = new CalloutPanel("", openButton);
        auto *box = new QCheckBox("secret");
        auto *next = new QLineEdit("120.00");
        Column{box, next, panel->createOkCancelButtons([] {})}.attachTo(panel->content());
        panel->open(openButton);
        pressKeyInFocusedWidget(Qt::Key_Space);
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(box->isChecked() && next->hasFocus());
    }

    void okRejectsHalfTypedValue()
    {
        auto *panel = new CalloutPanel("", openButton);
        auto *date = new DateField;
        auto *price = new NumericTextinput;
        std::optional<SuggestedRecordsCallback> answer;
        auto *code =
            new SuggestDataInput(SuggestCodeDescript, [&](const SuggestedRecordsCallback &rows) { answer = rows; });
        int acceptedCount = 0;
        Column{date, price, code, panel->createOkCancelButtons([&] { ++acceptedCount; })}.attachTo(panel->content());
        panel->open(openButton);
        auto *ok = panel->defaultButton();
        QTest::keyClicks(QApplication::focusWidget(), "20");
        QTest::mouseClick(ok, Qt::LeftButton);
        QVERIFY(acceptedCount == 0 && date->hasFocus() && date->text().startsWith("20__"));
        date->setSelectedDate({});

        price->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(price, "1,25");
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY2(price->hasFocus(), "the focus must stay in the invalid field");
        QTest::keyClicks(price, "1250");
        pressKeyInFocusedWidget(Qt::Key_Return);
        QVERIFY(!price->hasFocus() && price->text() == "1250.00");

        for (const bool byMouse : {true, false}) {
            acceptedCount = 0;
            answer.reset();
            code->setText({});
            code->invalidateSuggestedRecords();
            code->setFocus(Qt::TabFocusReason);
            QTest::keyClicks(QApplication::focusWidget(), "WLK");
            if (byMouse)
                QTest::mouseClick(ok, Qt::LeftButton);
            else
                pressKeyInFocusedWidget(Qt::Key_Return);
            QVERIFY2(acceptedCount == 0 && answer, "OK must wait until the list is loaded");
            (*answer)(QVariantList{QVariantMap{{"code", "WLK"}, {"descript", "Walk-in"}}});
            QTRY_COMPARE(acceptedCount, 1);
            QCOMPARE(code->text(), "WLK");
        }

        code->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(QApplication::focusWidget(), "NO");
        QTest::mouseClick(ok, Qt::LeftButton);
        QVERIFY(acceptedCount == 1 && code->hasFocus());
    }

    void clickOutsideClosesOnlyNonModalPanels()
    {
        constexpr bool isModal = true;
        auto *panel = new NameInputPanel(openButton);
        panel->open(openButton, {}, isModal);
        QTest::mouseClick(panel->content(), Qt::LeftButton);
        panel->list->showPopup();
        QTest::mouseClick(panel->list->view()->viewport(), Qt::LeftButton);
        QVERIFY(panel->isOpen());
        panel->close();

        int closedCount = 0;
        panel->CalloutPanel::open(openButton, !isModal, {this, [&] { ++closedCount; }});
        panel->list->showPopup();
        QTest::mouseClick(panel->list->view()->viewport(), Qt::LeftButton);
        QVERIFY2(panel->isOpen(), "a click into the panel's own list must not close it");
        QTest::mouseClick(otherButton, Qt::LeftButton);
        QVERIFY(!panel->isOpen() && closedCount == 0);

        // The callback runs when the panel closes, and may open it again. If the open panel is then opened at another
        // button, only the latest callback runs.
        panel->CalloutPanel::open(
            openButton, !isModal,
            {this, [&] {
                 panel->CalloutPanel::open(otherButton, !isModal, {this, [&] { closedCount = 10; }});
             }});
        panel->close();
        QVERIFY(panel->isOpen());
        panel->CalloutPanel::open(openButton, !isModal, {this, [&] { ++closedCount; }});
        panel->close();
        QCOMPARE(closedCount, 1);
    }

    void escClosesInnermostPanelFirst()
    {
        auto *panel = new NameInputPanel(openButton);
        panel->open(openButton, {});
        auto *suggestions = new DropDown(panel->first);
        suggestions->open();
        QVERIFY(panel->first->hasFocus());
        QTest::mouseClick(suggestions, Qt::LeftButton);
        QVERIFY(suggestions->isOpen() && panel->isOpen());
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QVERIFY(!suggestions->isOpen() && panel->isOpen());
        suggestions->open();
        pressKeyInFocusedWidget(Qt::Key_Tab);
        QVERIFY(!suggestions->isOpen());
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QVERIFY(!panel->isOpen());
    }

    void invalidStepCannotBeLeft()
    {
        auto *form = new StepContainer;
        auto *one = new OneFieldStep("one"), *two = new OneFieldStep("two"), *three = new OneFieldStep("three");
        auto *panel = new StepPanel("two", "two");
        form->setSteps({one, two, three});
        form->addSummaryPanel(panel);
        form->setEnabled("three", false);
        Column{form, panel}.attachTo(window.get());
        QTRY_VERIFY(form->isVisible());
        form->setSelected("one");
        QVERIFY(one->field->hasFocus());

        QTest::keyClicks(one->field, "?");
        pressKeyInFocusedWidget(Qt::Key_Tab);
        QTest::qWait(0);
        QCOMPARE(form->selectedStepName(), "one");
        QVERIFY(one->field->hasFocus());

        one->field->setText("Li");
        pressKeyInFocusedWidget(Qt::Key_Return);
        QTest::keyClick(window->windowHandle(), Qt::Key_W); // typed while the next step opens
        QCOMPARE(form->selectedStepName(), "two");
        QCOMPARE(two->field->text(), "w");
        QVERIFY(two->field->hasFocus() && panel->property("selected").toBool());

        pressKeyInFocusedWidget(Qt::Key_Tab);
        QTest::qWait(0);
        QVERIFY2(form->selectedStepName() == "two", "the next step is disabled");
        two->field->deselect();
        form->showAndFocusStep("two");
        QVERIFY2(two->field->selectedText() == "w", "the text must be selected, so that typing replaces it");
        form->showAndFocusStep("three");
        QTest::keyClick(window->windowHandle(), Qt::Key_5);
        QCOMPARE(form->selectedStepName(), "two");
        QVERIFY2(two->field->text() == "w", "keys for a disabled step must be discarded");

        // The remark field had the focus when the user left the third step. Now another field of that step is invalid,
        // so that one gets the focus.
        auto *remark = new QLineEdit;
        three->layout()->addWidget(remark);
        form->setEnabled("three", true);
        form->setSelected("three");
        remark->setFocus();
        form->setSelected("two");
        form->setEnabled("three", false);
        three->field->setText("?");
        QVERIFY(!form->validateAll());
        QCOMPARE(form->selectedStepName(), "three");
        QVERIFY(three->field->hasFocus() && three->isEnabled());
        QTest::mouseClick(panel, Qt::LeftButton);
        QCOMPARE(form->selectedStepName(), "two");
        QCOMPARE(one->field->text(), "Li");
        QCOMPARE(one->openedCount, 1);
        QCOMPARE(two->openedCount, 3);

        // The text is invalid when the user clicks the next step. Leaving the field corrects it, as when the room
        // number sets the room type.
        form->setSelected("one");
        one->field->setText("?");
        connect(one->field, &QLineEdit::editingFinished, this, [one] { one->field->setText("Li"); });
        for (auto *button : form->findChildren<QPushButton *>())
            if (button->isVisible() && button->text() == "two")
                QTest::mouseClick(window->windowHandle(), Qt::LeftButton, {},
                                  button->mapTo(window.get(), button->rect().center()));
        QCOMPARE(form->selectedStepName(), "two");

        const auto visibleStepTitles = [form] {
            QStringList shown;
            for (const auto *button : form->findChildren<QPushButton *>())
                if (button->isVisible())
                    shown << button->text();
            return shown;
        };
        two->setTitleKey("Stay");
        QCOMPARE(visibleStepTitles(), QStringList({"one", "Stay", "three"}));
        static_cast<QWidget *>(form)->setEnabled(false);
        QVERIFY2(visibleStepTitles().isEmpty(), "a disabled form has no step buttons");
    }

    // While the user is typing a wake-up call, the guest asks for the balance, which is on another step.
    void leavingStepWithOpenFormNeedsConfirmation()
    {
        auto *form = new StepContainer;
        auto *call = new OneFieldStep("call"), *folio = new OneFieldStep("folio");
        form->setSteps({call, folio});
        Column{form}.attachTo(window.get());
        new UnsavedChanges(call, {.isModified = [call] { return !call->field->text().isEmpty(); },
                                  .discard = [call] { call->field->clear(); }});
        QTRY_VERIFY(form->isVisible());
        QStringList executedSteps;
        const auto runInFolioStep = [&] {
            form->showStepAndRun("folio", [&] { executedSteps << form->selectedStepName(); });
        };
        form->setSelected("call");
        runInFolioStep();
        QCOMPARE(executedSteps, QStringList("folio")); // nothing was typed
        form->setSelected("call");

        pressKeyInFocusedWidget(Qt::Key_7);
        runInFolioStep();
        QCOMPARE(form->selectedStepName(), "call");
        QVERIFY(!call->field->hasFocus());
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QVERIFY(call->field->hasFocus());
        QCOMPARE(call->field->text(), "7");
        QCOMPARE(executedSteps.size(), 1);

        runInFolioStep();
        for (auto *button : window->findChildren<QPushButton *>())
            if (button->isVisible() && button->text() == Language::text("tray_give_up"))
                button->click();
        QCOMPARE(executedSteps, QStringList({"folio", "folio"}));
        QVERIFY(folio->field->hasFocus());
    }

    void nextStepSelectsFieldText()
    {
        auto *form = new StepContainer;
        auto *name = new Step("name", "name"), *phone = new Step("phone", "phone");
        auto *number = new QLineEdit("139");
        Column{new QLineEdit}.attachTo(name);
        Column{number}.attachTo(phone);
        form->setSteps({name, phone});
        Column{form}.attachTo(window.get());
        QTRY_VERIFY(form->isVisible());
        form->showAndFocusStep("name");
        form->setSelected("phone");
        pressKeyInFocusedWidget(Qt::Key_5);
        QCOMPARE(number->text(), "5");
    }

    void stepShortcutFocusesFirstField()
    {
        auto *form = new StepContainer;
        auto *guest = new Step("guest", "guest");
        auto *nights = new CusNumericStepper;
        Column{new QPushButton, new QPushButton, nights}.attachTo(guest);
        form->setSteps({guest});
        Column{form}.attachTo(window.get());
        QTRY_VERIFY(form->isVisible());
        for (const int key : {Qt::Key_4, Qt::Key_5}) { // the second digit replaces the first
            form->showAndFocusStep("guest");
            QVERIFY(nights->hasFocus());
            pressKeyInFocusedWidget(key);
        }
        QCOMPARE(nights->value(), 5);
    }

    // The server proposes the name of a downloaded file. If the name contained a path, it could overwrite any file.
    void suggestedFileNameHasNoPath()
    {
        for (const auto &[name, proposed] : {std::pair("Li Ming.pdf", "Li Ming.pdf"),
                                             {"/root/.config/autostart/bill.desktop", "bill.desktop"},
                                             {"..\\..\\.bashrc", "bashrc"},
                                             {"bills/ .. .profile", "profile"}}) {
            QWidget window;
            FileUtil::downLoadFile(&window, "1", name, {});
            auto *dialog = window.findChild<QFileDialog *>();
            QVERIFY(dialog);
            QCOMPARE(dialog->selectedFiles(), QStringList(dialog->directory().absoluteFilePath(proposed)));
        }
    }

    // A request fails in the background while the user may be entering a payment. If the message said "try again", they
    // might repeat that payment by mistake.
    void backgroundFailureOffersNoRetry()
    {
        Fault fault;
        for (const auto &[code, message] : {std::pair("Channel.Call.Failed", Language::text("fault_in_background")),
                                            {"Client.Error.DeliveryInDoubt", Language::text("fault_in_background")},
                                            {"27", QString("No such guest")}}) {
            fault.faultCode = code;
            fault.faultString = connectionFaultText(code).isEmpty() ? message : connectionFaultText(code);
            createFaultToastCallback(window.get())(fault);
            QCOMPARE(qobject_cast<QLabel *>(currentToast())->text(), message);
        }
    }

    void tilesOpenInPlace()
    {
        auto *tile = new Tile("one", {}, 'W'), *wide = new Tile("two", {}, 'M'), *third = new Tile("three"),
             *last = new Tile("four");
        wide->isDoubleWidth = true;
        auto *field = new QLineEdit;
        Column{field}.attachTo(tile->content());
        auto *board = new QWidget(window.get());
        board->setLayout(new TileLayout({tile, wide, third, last}));
        board->setGeometry(0, 100, 450, 400);
        board->show();
        QCOMPARE(wide->geometry(), QRect(117, 5, 214, 102));
        QCOMPARE(last->pos(), QPoint(5, 117));
        QCOMPARE(board->layout()->heightForWidth(450), 224);

        QTest::keyClick(window.get(), Qt::Key_W, Qt::AltModifier);
        QVERIFY(tile->appOpened());
        QVERIFY(field->hasFocus());
        QCoreApplication::sendPostedEvents();
        QCOMPARE(tile->geometry(), board->rect());
        QTest::keyClick(window.get(), Qt::Key_M, Qt::AltModifier);
        QVERIFY(!wide->appOpened());
        const auto isErrorToast = [](const QLabel *label) { return label->property("styleClass") == "passingFault"; };
        QVERIFY(std::ranges::any_of(window->findChildren<QLabel *>(), isErrorToast));
        tile->setEnabled(false);
        QVERIFY(!field->isVisible());
        tile->setEnabled(true);
        QVERIFY(field->isVisible());
        field->setFocus();
        pressKeyInFocusedWidget(Qt::Key_Escape);
        QVERIFY(!tile->appOpened());
        QTest::mouseClick(tile->findChild<QToolButton *>(), Qt::LeftButton);
        QVERIFY(tile->appOpened() && field->hasFocus());
    }

private:
    static void pressKeyInFocusedWidget(int key) { QTest::keyClick(QApplication::focusWidget(), Qt::Key(key)); }

    std::unique_ptr<QWidget> window;
    QPushButton *openButton = nullptr, *otherButton = nullptr;
};

QTEST_MAIN(DialogsTest)
#include "dialogs.moc"
