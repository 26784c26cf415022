#include "base/text/language.h"
#include "base/user_action.h"
#include "code_fixtures.h"
#include "remote/call_context.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/forms/field_error.h"
#include "ui/forms/layout.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "user_pauses.h"

#include <QCheckBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QTableView>
#include <QTest>
#include <QToolButton>

namespace {

QVariantMap createCodeRow(const char *code, const char *descript, const char *english)
{
    return {{"code", code}, {"descript", descript}, {"descriptEn", english}};
}

// Contains two traps for the search: "ABC" comes before "AB", and "Rack" is the beginning of a description, not of a
// code.
const QVariantList rateCodeRows{createCodeRow("ABC", "早餐", "Advance"), createCodeRow("AB", "门市", "Rack rate"),
                                createCodeRow("RA2", "代理", "Agent"), createCodeRow("XX", "单语", "")};

QVariantList createPaymentMethodRows()
{
    auto bankCardCategory = createCodeRow("CC", "银行卡", "Bank cards");
    bankCardCategory["children"] =
        QVariantList{createCodeRow("9100", "国内卡", "Domestic"), createCodeRow("9110", "国外卡", "Foreign")};
    return {createCodeRow("CA", "现金", "Cash"), bankCardCategory};
}

const QVariantList guestRows{QVariantMap{{"id", 1024}, {"name", "林晓雯"}}, QVariantMap{{"id", 1030}, {"name", "Lin"}}};

const QVariantList accountRows{QVariantMap{{"accnt", 7}, {"name", "Lin"}}};
const QVariantList hourlyRateRows{QVariantMap{{"rmtype", "TWN"}, {"descriptEn", "Twin"}}};

// Sets the focus as part of a new user action. Otherwise, the focus would stay in a field in which the user has typed.
void focusField(QWidget *field, Qt::FocusReason reason = Qt::OtherFocusReason)
{
    UserActionId::begin();
    field->setFocus(reason);
}

// A code field between two other fields. Records the signals of the code field.
struct CodeFieldScreen : OCContainer
{
    explicit CodeFieldScreen(const CodeListDefinition &list, const SuggestSource &source = {})
        : field(new SuggestDataInput(list, source))
        , previousField(new QLineEdit)
        , nextField(new QLineEdit)
    {
        Column{previousField, field, nextField, stretch}.attachTo(this);
        resize(600, 700);
        QObject::connect(field, &SuggestDataInput::changedByUser, this, [this] { emittedSignals += '!'; });
        QObject::connect(field, &SuggestDataInput::editingFinished, this, [this] { emittedSignals += '.'; });
        show();
        if (!QTest::qWaitForWindowActive(this))
            qFatal("no window");
        focusField(previousField);
    }

    void clickRow(int row)
    {
        auto *grid = field->panel()->findChild<QTableView *>();
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, {},
                          grid->visualRect(grid->model()->index(row, 0)).center());
    }

    // Letters are typed, other characters stand for keys, and "*" clicks the current row of the list.
    void pressKeys(const QString &keys)
    {
        static const QHash<QChar, Qt::Key> keyByCharacter{
            {u'>', Qt::Key_Tab},    {u'\n', Qt::Key_Return}, {u'^', Qt::Key_Up},        {u'v', Qt::Key_Down},
            {u'!', Qt::Key_Escape}, {u'?', Qt::Key_F1},      {u'<', Qt::Key_Backspace}, {u'~', Qt::Key_Backtab}};
        for (const auto key : keys) {
            auto *target = focusWidget();
            if (keyByCharacter.contains(key))
                QTest::keyClick(target, keyByCharacter[key]);
            else if (key == u'*')
                clickRow(field->panel()->findChild<QTableView *>()->currentIndex().row());
            else if (key.unicode() < 128)
                QTest::keyClicks(target, QString(key));
            else
                QTest::sendKeyEvent(QTest::Click, target, Qt::Key_unknown, key, Qt::NoModifier);
        }
    }

    SuggestDataInput *field;
    QLineEdit *previousField, *nextField;
    QString emittedSignals;
};

} // namespace

class CodeFieldTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    // A long pause, so that a slow computer can't cause one between two keys.
    void initTestCase() { TypeAhead::screenReadingPause = std::chrono::seconds(5); }
    void init() { Language::setLocale("en_US"); }

    void typedCodesAreCompleted_data()
    {
        QTest::addColumn<const CodeListDefinition *>("list");
        QTest::addColumn<QVariantList>("rows");
        QTest::addColumn<QString>("start");
        QTest::addColumn<QString>("keys"); // typed after Tab has moved the focus to the field
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("description");
        QTest::addColumn<QString>("emittedSignals"); // signals: "!" value changed, "." focus left
        const auto addCase = [](const char *name, const CodeListDefinition &list, const QVariantList &rows,
                                const char *start, const char *keys, const char *text, const char *description,
                                const char *emittedSignals) {
            QTest::newRow(name) << &list << rows << start << keys << text << description << emittedSignals;
        };
        const auto addRateCodeCase = [&](const char *name, const char *start, const char *keys, const char *text,
                                         const char *description, const char *emittedSignals) {
            addCase(name, SuggestRateCode, rateCodeRows, start, keys, text, description, emittedSignals);
        };
        addRateCodeCase("untouched", "AB", ">", "AB", "Rack rate", ".");
        addRateCodeCase("untouched, with Enter", "", "\n>", "", "", ".");
        addRateCodeCase("untouched and unknown", "OLD", "\n>", "OLD", "", ".");
        addRateCodeCase("exact code before an earlier match", "", "ab\n", "AB", "Rack rate", "!.");
        addRateCodeCase("full-width letters", "", "ａｂ>", "AB", "Rack rate", "!.");
        addRateCodeCase("exact, left with Tab", "", "ab>", "AB", "Rack rate", "!.");
        addRateCodeCase("beginning of a code", "", "ra2\n", "RA2", "Agent", "!.");
        addRateCodeCase("beginning of a description", "", "rack\n", "AB", "Rack rate", "!.");
        addRateCodeCase("Tab doesn't complete a beginning", "AB", "ra>", "AB", "Rack rate", ".");
        addRateCodeCase("Tab accepts a complete name", "AB", "agent>", "RA2", "Agent", "!.");
        addRateCodeCase("unknown, with Enter", "AB", "zz\n>", "AB", "Rack rate", ".");
        addRateCodeCase("refused by Enter, typed again", "AB", "zz\nra2>", "RA2", "Agent", "!.");
        addRateCodeCase("refused with the list closed", "AB", "zz!\nra2>", "RA2", "Agent", "!.");
        addRateCodeCase("arrows and Enter", "", "vvv^\n", "AB", "Rack rate", "!.");
        addRateCodeCase("arrows and Tab select nothing", "AB", "vv>", "AB", "Rack rate", ".");
        addRateCodeCase("the same code again", "AB", "ab\n", "AB", "Rack rate", ".");
        addRateCodeCase("Esc closes, typing opens", "", "!a!b?\n", "AB", "Rack rate", "!.");
        addRateCodeCase("Esc closes, Down opens", "AB", "!vv\n", "RA2", "Agent", "!.");
        addRateCodeCase("cleared", "AB", "<>", "", "", "!.");
        addRateCodeCase("shown in the other language", "", "xx>", "XX", "单语", "!.");
        const auto addMultipleCodesCase = [&](const char *name, const char *start, const char *keys, const char *text,
                                              const char *description, const char *emittedSignals) {
            addCase(name, SuggestMultCodeDescript, rateCodeRows, start, keys, text, description, emittedSignals);
        };
        addMultipleCodesCase("several with a blank", "", "ab, ra2>", "AB,RA2", "Rack rate,Agent", "!.");
        addMultipleCodesCase("several, one unknown", "", "ab,zz>", "ab,zz", "Rack rate", "!.");
        addMultipleCodesCase("a blank at the end", "", "ab \n", "AB", "Rack rate", "!.");
        addMultipleCodesCase("arrows alone select nothing", "", "vv \n", "AB", "Rack rate", "!.");
        addMultipleCodesCase("arrows and Space add one", "AB", "v \n", "AB,RA2", "Rack rate,Agent", "!.");
        addMultipleCodesCase("selection is kept when the field is left", "AB", "v >", "AB,RA2", "Rack rate,Agent",
                             "!.");
        addMultipleCodesCase("disabled code is kept", "OLD,AB", "v >", "AB,RA2,OLD", "Rack rate,Agent", "!.");
        addMultipleCodesCase("selection is dropped after Esc", "AB", "v !>", "AB", "Rack rate", ".");
        addCase("payment in a category", SuggestAdvancedPayMent, createPaymentMethodRows(), "", "911\n", "9110",
                "Foreign", "!.");
        addCase("a category opens", SuggestAdvancedPayMent, createPaymentMethodRows(), "", "vv\nv\n", "9100",
                "Domestic", "!.");
        addCase("a code after its category", SuggestAdvancedPayMent, createPaymentMethodRows(), "", "cc\n9110\n",
                "9110", "Foreign", "!.");
        addCase("a code after a click", SuggestAdvancedPayMent, createPaymentMethodRows(), "", "cc*9110\n", "9110",
                "Foreign", "!.");
        addCase("a category stays open", SuggestAdvancedPayMent, createPaymentMethodRows(), "9100", "cc\nvv\n", "9110",
                "Foreign", "!.");
        addCase("a click closes the category", SuggestAdvancedPayMent, createPaymentMethodRows(), "9100", "cc**vv\n",
                "9110", "Foreign", "!.");
        addCase("a guest by name", SuggestGuestProfie, guestRows.first(1), "", "lin\n", "1024", "林晓雯", "!.");
        addCase("a guest by number", SuggestGuestProfie, guestRows, "", "1030>", "1030", "Lin", "!.");
        static constexpr CodeListDefinition guestsByRoomList{
            .key = "id", .descript = "name", .searchedFields = {"rmno"}, .isServerSearch = true};
        const QVariantList rooms{QVariantMap{{"id", 7}, {"rmno", "302"}, {"name", "Lin"}},
                                 QVariantMap{{"id", 8}, {"rmno", "1302"}, {"name", "Amy"}}};
        addCase("a guest by the whole room number", guestsByRoomList, rooms, "8", "302>", "7", "Lin", "!.");
        static constexpr CodeListDefinition guestNameList{.key = "id",
                                                          .descript = "name",
                                                          .searchedFields = {"rmno"},
                                                          .acceptsMultipleCodes = true,
                                                          .inputHidesCode = true};
        addCase("a single match can be cleared", guestsByRoomList, rooms.first(1), "7", "<\n", "", "", "!.");
        addCase("several by room number", guestNameList, rooms, "", "302,1302>", "7,8", "Lin,Amy", "!.");
        addCase("empty list", SuggestRateCode, {}, "OLD", "v\n>", "OLD", "", ".");
        addCase("a category can be selected if allowed", SuggestSingleTree, createPaymentMethodRows(), "", "cc\n", "CC",
                "Bank cards", "!.");
        addCase("a new name beside the scanned ones", SuggestScanNamePanel, guestRows, "", "kim>", "kim", "", "!.");
        addCase("an account", SuggestCodeDescriptSta, accountRows, "", "7>", "7", "Lin", "!.");
        addCase("a room type by the hour", SuggestHourRmType, hourlyRateRows, "", "tw\n", "TWN", "Twin", "!.");
        static constexpr auto listWithUnlistedCodes = SuggestMultCodeDescript.copyAcceptingUnlistedCodes();
        addCase("unlisted user", listWithUnlistedCodes, rateCodeRows, "", "ab,zz>", "AB,zz", "Rack rate", "!.");
        addCase("users match in one language only", SuggestUserList, rateCodeRows, "", "rack>", "", "", ".");
    }
    void typedCodesAreCompleted()
    {
        QFETCH(const CodeListDefinition *, list);
        QFETCH(QVariantList, rows);
        QFETCH(QString, start);
        QFETCH(QString, keys);
        CodeFieldScreen screen(*list, [rows] { return rows; });
        screen.field->setText(start);
        screen.pressKeys('>' + keys);
        QTEST(screen.field->text(), "text");
        QTEST(screen.field->translate(), "description");
        QTEST(screen.emittedSignals, "emittedSignals");
        QCOMPARE(screen.field->isEmptyOrAcceptedCode(), screen.field->text() != "OLD");
        QCOMPARE(joinCodes(*list, screen.field->selectedItems()).isEmpty(), screen.field->translate().isEmpty());
    }

    void lateRepliesKeepTypedText()
    {
        QStringList requestedTexts;
        QList<SuggestedRecordsCallback> pendingAnswers;
        CodeFieldScreen screen(SuggestRateCode, [&](const QString &text, const SuggestedRecordsCallback &answer) {
            requestedTexts.append(text);
            pendingAnswers.append(answer);
        });
        auto *field = screen.field;
        screen.pressKeys(">a");
        pendingAnswers[0](rateCodeRows);
        screen.pressKeys("b>");
        QCOMPARE(requestedTexts, QStringList({"", "a", "ab"}));
        QCOMPARE(field->text(), "ab");
        pendingAnswers[1](QVariantList{});
        QCOMPARE(field->text(), "ab");
        pendingAnswers[2](rateCodeRows);
        QCOMPARE(field->text(), "AB");
        QCOMPARE(screen.emittedSignals, ".!");

        // The user types an exact code, which is accepted without a reply. The reply for an earlier text is ignored.
        focusField(field);
        screen.pressKeys("ra2>");
        QCOMPARE(field->translate(), "Agent");
        focusField(field);
        screen.pressKeys("ad\n>");
        pendingAnswers.last()(rateCodeRows);
        QCOMPARE(field->text(), "RA2");
        QCOMPARE(screen.emittedSignals, ".!!..");

        // The server doesn't find the code of the field. Its known description is kept.
        focusField(field);
        pendingAnswers.last()(QVariantList());
        screen.pressKeys("zz>");
        pendingAnswers.last()(QVariantList());
        QCOMPARE(field->translate(), "Agent");

        // While the user is typing, no request is sent. The server is queried after a pause.
        field->delay = 50;
        requestedTexts.clear();
        focusField(field);
        screen.pressKeys("xyz");
        QTRY_COMPARE(requestedTexts, QStringList({"RA2", "xyz"}));
    }

    // The user selects a code and types a name into the next field before the codes are loaded.
    void keysAreQueuedUntilListLoads()
    {
        QList<SuggestedRecordsCallback> pendingAnswers;
        CodeFieldScreen screen(SuggestRateCode,
                               [&](const SuggestedRecordsCallback &answer) { pendingAnswers.append(answer); });
        int saveCount = 0;
        QShortcut save(QKeySequence(Qt::ALT | Qt::Key_S), &screen);
        connect(&save, &QShortcut::activated, this, [&] { saveCount += screen.nextField->text() == u"Amy"; });
        auto *window = screen.windowHandle();
        const auto pressKeys = [window](const QList<Qt::Key> &keys) {
            for (const auto key : keys)
                QTest::keyClick(window, key);
        };
        focusField(screen.field, Qt::TabFocusReason);
        pressKeys({Qt::Key_Down, Qt::Key_Down, Qt::Key_Return});
        for (const auto letter : QString("Amy"))
            QTest::sendKeyEvent(QTest::Click, window, Qt::Key_unknown, letter, Qt::NoModifier);
        QTest::keyClick(window, Qt::Key_S, Qt::AltModifier);
        QCOMPARE(screen.field->text() + screen.nextField->text(), "");
        pendingAnswers.last()(rateCodeRows);
        QTRY_COMPARE(screen.nextField->text(), "Amy");
        QCOMPARE(screen.field->text(), "AB");
        QTRY_COMPARE(saveCount, 1);

        // Esc discards the queued keys.
        screen.field->invalidateSuggestedRecords();
        focusField(screen.field, Qt::TabFocusReason);
        pressKeys({Qt::Key_Down, Qt::Key_Escape});

        // A guest's name is typed into the room field by mistake. The keys after it are discarded, even if the rooms
        // have changed or the user types on without a pause.
        screen.field->holdsFocusUntilLoaded = true;
        for (int i = 0; i < 2; ++i) {
            QTest::sendKeyEvent(QTest::Click, window, Qt::Key_unknown, 'R', Qt::NoModifier);
            QCOMPARE(screen.field->text(), "R");
            pressKeys({Qt::Key_Tab, Qt::Key_X});
            pendingAnswers.last()(rateCodeRows);
            QTRY_COMPARE(screen.field->text(), "AB");
            QTest::qWait(1);
            QVERIFY(screen.field->hasFocus());
            pressKeys({Qt::Key_Tab, Qt::Key_X});
            QVERIFY(screen.field->hasFocus());
            QCOMPARE(screen.nextField->text(), "Amy");
            pauseAsUser(TypeAhead::screenReadingPause);
            CodeTableCache::invalidate();
        }
    }

    // The user types an unknown code. If the focus moved on, each of the next values would be typed one field too
    // early.
    void refusedCodeKeepsFocus()
    {
        CodeFieldScreen screen(SuggestMultCodeDescript, [] { return rateCodeRows; });
        screen.field->setText("AB");
        focusField(screen.field, Qt::TabFocusReason);
        for (const auto key : {Qt::Key_Z, Qt::Key_Return, Qt::Key_X, Qt::Key_X, Qt::Key_Tab, Qt::Key_X})
            QTest::keyClick(screen.windowHandle(), key);
        QVERIFY(screen.field->hasFocus());
        QCOMPARE(screen.field->text() + screen.nextField->text(), "AB");
        pauseAsUser(TypeAhead::screenReadingPause);

        // The same keys are typed while the program is busy. They go to the fields for which they were meant.
        auto inputPause = TypeAhead::pauseInput();
        for (const auto key : {Qt::Key_Z, Qt::Key_Tab, Qt::Key_X})
            QTest::keyClick(screen.windowHandle(), key);
        inputPause.reset();
        QTRY_COMPARE(screen.field->text() + screen.nextField->text(), "ABx");
    }

    // The list is high enough for all rows, including those of an open category.
    void listHeightFitsRows()
    {
        for (const auto &[offeredRows, lines] : {std::pair(createPaymentMethodRows(), 5), {rateCodeRows, 4}}) {
            CodeFieldScreen screen(SuggestAdvancedPayMent, [rows = offeredRows] { return rows; });
            focusField(screen.field, Qt::TabFocusReason);
            screen.field->openDropDown();
            const auto *grid = screen.field->panel()->findChild<QTableView *>();
            QTRY_COMPARE(grid->viewport()->height() / grid->rowHeight(0), lines);
        }
    }

    // The user types the disabled code W. It must not be completed to WEB, unless W is only disabled in another
    // catalogue.
    void disabledCodeIsNotCompleted()
    {
        insertCodeRow<CodeBase>({{"parentCode", "market"}, {"code", "W"}, {"isHalt", "T"}});
        insertCodeRow<CodeReason>({{"code", "W"}, {"isHalt", "T"}});
        insertCodeRow<TranslateTable>({{"catalog", "rate_code"}, {"code", "W"}, {"isHalt", "T"}});
        CodeBase market, channel;
        market.code = channel.code = "WEB";
        market.parentCode = "market";
        channel.parentCode = "channel";
        const QVariantList serverRows{createCodeRow("WEB", "网络", "Web")};
        for (const auto &[list, offeredRows, expected] :
             {std::tuple(&SuggestCodeBase, toVariantRows(QList{market}), ""),
              {&SuggestCodeBase, toVariantRows(QList{channel}), "WEB"},
              {&SuggestDescReason, serverRows, ""},
              {&SuggestRateCode, serverRows, ""},
              {&SuggestSalesMan, serverRows, "WEB"}}) {
            CodeFieldScreen screen(*list, [rows = offeredRows] { return rows; });
            screen.pressKeys(">w\n");
            QCOMPARE(screen.field->text(), expected);
        }
        clearCodeTables();
    }

    // The user types a name and Enter before they can have read which guests match. If there are two, they have to
    // choose one.
    void ambiguousNameNeedsSelection()
    {
        QList<SuggestedRecordsCallback> pendingAnswers;
        CodeFieldScreen screen(SuggestGuestProfie,
                               [&](const SuggestedRecordsCallback &answer) { pendingAnswers.append(answer); });
        const QScopedValueRollback<std::chrono::milliseconds> longPause(TypeAhead::screenReadingPause,
                                                                        std::chrono::hours(1));
        for (const auto &[found, isReplyFast] :
             {std::pair(guestRows, true), {guestRows, false}, {guestRows.first(1), false}}) {
            screen.field->invalidateSuggestedRecords();
            focusField(screen.field, Qt::TabFocusReason);
            for (const auto letter : QString("li"))
                QTest::sendKeyEvent(QTest::Click, screen.windowHandle(), Qt::Key_unknown, letter, Qt::NoModifier);
            if (isReplyFast)
                pendingAnswers.last()(found);
            QTest::keyClick(screen.windowHandle(), Qt::Key_Return);
            QTest::sendKeyEvent(QTest::Click, screen.windowHandle(), Qt::Key_unknown, 'x', Qt::NoModifier);
            if (!isReplyFast) {
                // The queued Enter takes effect only when the results have been visible for a while.
                const QScopedValueRollback noPause(TypeAhead::screenReadingPause, std::chrono::milliseconds(0));
                pendingAnswers.last()(found);
            }
            QTRY_VERIFY(!TypeAhead::queuesNewInput());
            const bool isSingleMatch = found.size() == 1;
            QCOMPARE(screen.field->isDropDownOpen(), !isSingleMatch);
            QCOMPARE(screen.field->translate() + screen.nextField->text(), isSingleMatch ? "林晓雯x" : "");
            // Through the window, like the other keys: otherwise, it may count as a repetition of the previous one.
            QTest::keyClick(screen.windowHandle(), Qt::Key_Escape);
        }
    }

    void arrowKeyBeforeResultsSelectsGuest()
    {
        // In the second field, any name is valid, so its list only opens when there are suggestions.
        const std::tuple<CodeListDefinition, QList<Qt::Key>, const char *> cases[] = {
            {SuggestGuestProfie, {Qt::Key_L, Qt::Key_I, Qt::Key_Return, Qt::Key_Down, Qt::Key_Return}, "1030"},
            {SuggestScanNamePanel, {Qt::Key_L, Qt::Key_I, Qt::Key_Down, Qt::Key_Return}, "Lin"}};
        const QVariantList found{QVariantMap{{"id", 1024}, {"name", "Lin"}},
                                 QVariantMap{{"id", 1030}, {"name", "Lina"}}};
        for (const auto &[list, keys, selected] : cases) {
            QMap<QString, SuggestedRecordsCallback> answersByText;
            CodeFieldScreen screen(list, [&](const QString &text, const SuggestedRecordsCallback &answer) {
                answersByText.insert(text, answer);
            });
            screen.field->showWhenFocusIn = !list.acceptsAnyText;
            focusField(screen.field, Qt::TabFocusReason);
            for (const auto key : keys)
                QTest::keyClick(screen.windowHandle(), key);
            QTRY_VERIFY(answersByText.contains("li"));
            (*answersByText.find("li"))(found);
            QTRY_COMPARE(screen.field->text(), selected);
        }
    }

    void enterBeforeResultsIsQueued()
    {
        QMap<QString, SuggestedRecordsCallback> answersByText;
        CodeFieldScreen screen(SuggestGuestProfie, [&](const QString &text, const SuggestedRecordsCallback &answer) {
            answersByText.insert(text, answer);
        });
        auto *field = screen.field;
        screen.pressKeys(">lin\n");
        (*answersByText.find("lin"))(guestRows.first(1));
        QTRY_COMPARE(field->text() + ' ' + field->translate(), "1024 林晓雯");
        QTRY_VERIFY(screen.nextField->hasFocus());
        // If two guests match, or if the user has pressed Tab instead of Enter, they have to choose one.
        for (const auto &[keys, found] : {std::pair("lee\n", guestRows), std::pair("kim>", guestRows.last(1))}) {
            focusField(field);
            screen.pressKeys(keys);
            (*answersByText.find(QString(keys).first(3)))(found);
            QTest::qWait(1); // delivers the queued keys
            // The next keys must not be applied to the previous guest.
            QVERIFY(field->isDropDownOpen() && field->hasFocus());
            screen.pressKeys("!>");
            QCOMPARE(field->text(), "1024");
        }
        // The same text is typed again. The reply for its beginning is outdated.
        focusField(field);
        screen.pressKeys("kim");
        (*answersByText.find("ki"))(guestRows);
        screen.pressKeys("\n");
        QCOMPARE(field->text(), "1030");
        // No guest matches. The field shows the former guest again, and the list is loaded for that guest.
        focusField(field);
        answersByText.clear();
        screen.pressKeys("nob>");
        (*answersByText.find("nob"))({});
        QTRY_VERIFY(field->isDropDownOpen() && answersByText.contains("1030"));
        // In a company field, Tab and Shift+Tab also select a single match.
        field->acceptsSingleMatch = true;
        for (const auto &[keys, found, id] : {std::tuple("har>", guestRows, "1030"),
                                              {"mea >", guestRows.first(1), "1024"},
                                              {"sea~", guestRows.last(1), "1030"}}) {
            focusField(field);
            screen.pressKeys(keys);
            (*answersByText.find(QString(keys).first(3)))(found);
            QTRY_COMPARE(field->isDropDownOpen(), found.size() > 1);
            screen.pressKeys("!>");
            QCOMPARE(field->text(), id);
        }
        // Clicking another field also selects a single match, unless the reply arrives after the click.
        focusField(field);
        screen.pressKeys("mar");
        (*answersByText.find("mar"))(guestRows.first(1));
        focusField(screen.nextField);
        QCOMPARE(field->text(), "1024");
        focusField(field);
        screen.pressKeys("kat");
        focusField(screen.nextField);
        (*answersByText.find("kat"))(guestRows.last(1));
        QCOMPARE(field->text(), "1024");
    }

    // The user types the name of a new guest. A known guest with this name is selected only if the user moves to that
    // row.
    void typedNameSelectsNoKnownGuest()
    {
        const QVariantList knownGuests{QVariantMap{{"name", "Lin"}}, QVariantMap{{"name", "Lina"}}};
        CodeFieldScreen screen(SuggestScanNamePanel, [knownGuests] { return knownGuests; });
        const auto textAfterTyping = [&](const char *keys) {
            screen.field->setText({});
            focusField(screen.field);
            screen.pressKeys(keys);
            return screen.field->text() + (screen.field->panel()->hasUserSelection() ? " known" : "");
        };
        QCOMPARE(textAfterTyping("li\n"), "li");
        QCOMPARE(textAfterTyping("liv\n"), "Lin known");
        QCOMPARE(textAfterTyping("livv\n"), "Lina known");
        QCOMPARE(textAfterTyping("linv!>"), "lin");
    }

    // The user may type the full name of a company instead of its number. The beginning of a name, or a name that two
    // companies share, selects nothing.
    void fullNameOrNumberSelectsCompany()
    {
        const QVariantList companyRows{QVariantMap{{"companyId", 7}, {"name", "Lakeside"}},
                                       QVariantMap{{"companyId", 8}, {"name", "Harbour"}},
                                       QVariantMap{{"companyId", 9}, {"name", "Harbour"}}};
        constexpr CodeListDefinition list{
            .key = "companyId", .descript = "name", .searchedFields = {"name"}, .inputHidesCode = true};
        CodeFieldScreen screen(list.copyAcceptingUnlistedCodes(), [companyRows] { return companyRows; });
        for (const auto &[keys, id] :
             {std::pair(">lakeside>", "7"), {">12>", "12"}, {">lake>", "12"}, {">harbour>", "12"}}) {
            focusField(screen.previousField);
            screen.pressKeys(keys);
            QCOMPARE(screen.field->text(), id);
        }
    }

    void wholeListIsLoadedOnce()
    {
        QList<SuggestedRecordsCallback> pendingAnswers;
        CodeFieldScreen screen(SuggestRateCode,
                               [&](const SuggestedRecordsCallback &answer) { pendingAnswers.append(answer); });
        screen.pressKeys(">ab");
        QCOMPARE(pendingAnswers.size(), 1);
        pendingAnswers[0](rateCodeRows);
        const auto *list = screen.field->panel()->findChild<QTableView *>();
        QVERIFY(list->rowHeight(0) < 2 * list->fontMetrics().lineSpacing()); // each row is a single line high
        screen.pressKeys("\n");
        QCOMPARE(screen.field->translate(), "Rack rate");
    }

    // The list contains only some companies. The server returns the names of all others.
    void unlistedCodeIsDescribedByServer()
    {
        static QList<Callback<QString>> pendingAnswers;
        constexpr CodeListDefinition companyCodeList{
            .descript = "name", .fetchDescriptionOfUnlistedCode = [](const QString &, const Callback<QString> &name) {
                pendingAnswers.append(name);
            }};
        CodeFieldScreen screen(companyCodeList, [] {
            return QVariantList{QVariantMap{{"code", "7"}, {"name", "Lakeside"}}};
        });
        auto *field = screen.field;
        field->setText("7");
        QVERIFY(pendingAnswers.isEmpty());
        screen.pressKeys(">12>");
        field->setText("13");
        QCOMPARE(pendingAnswers.size(), 2);
        pendingAnswers[1]("Harbour");
        pendingAnswers[0]("Meadow");
        QCOMPARE(field->text() + ' ' + field->translate(), "13 Harbour");
        QVERIFY(!field->selectedItem().isValid());
        QCOMPARE(screen.emittedSignals, "!.");
    }

    void failedLookupKeepsCode()
    {
        CodeFieldScreen screen(SuggestRsvType, createServerListSource("list_rsvtype_f"));
        screen.pressKeys(">7>");
        QTRY_COMPARE(screen.emittedSignals, ".!");
        QCOMPARE(screen.field->text(), "7");
        QVERIFY(!screen.field->isEmptyOrAcceptedCode());
    }

    // Any name is valid, so the user can go on if the search for suggestions fails.
    void failedSearchKeepsQueuedKeys()
    {
        QList<Callback<Fault>> pendingFailures;
        CodeFieldScreen screen(SuggestScanNamePanel, [&](const QString &, const SuggestedRecordsCallback &) {
            pendingFailures.append(BackgroundCallScope::current()->onFailure);
        });
        focusField(screen.field, Qt::TabFocusReason);
        for (const auto key : {Qt::Key_L, Qt::Key_I, Qt::Key_Down, Qt::Key_Return, Qt::Key_7})
            QTest::keyClick(screen.windowHandle(), key);
        pendingFailures.last()(Fault());
        QTRY_COMPARE(screen.nextField->text(), "7");
        QCOMPARE(screen.field->text(), "li");
    }

    // The codes change after they were loaded. For example, a group has other rate categories than a single guest.
    void changedListIsUsedForValidation()
    {
        auto offeredCodes = rateCodeRows.mid(0, 2);
        CodeFieldScreen screen(SuggestCodeDescript, [&] { return SuggestedRecords(offeredCodes); });
        screen.field->setText("AB");
        QVERIFY(screen.field->isEmptyOrAcceptedCode());
        offeredCodes = rateCodeRows.mid(2);
        screen.field->setText("RA2");
        QVERIFY(screen.field->isEmptyOrAcceptedCode());
        QCOMPARE(screen.field->translate(), QString("Agent"));
    }

    // The list contains the code 9000 only if exactly this code is searched. A record may still contain it.
    void unlistedCodeOfRecordIsValid()
    {
        CodeFieldScreen screen(SuggestAdvancedPayMent, [](const QString &typed) {
            return SuggestedRecords(typed == u"9000" ? QVariantList{createCodeRow("9000", "现金", "Notes")}
                                                     : createPaymentMethodRows());
        });
        screen.field->setSuggestedRecords(createPaymentMethodRows());
        for (const auto &[code, name] : {std::pair("9000", "Notes"), {"CA", "Cash"}, {"9000", "Notes"}, {"9001", ""}}) {
            screen.field->setText(code);
            QCOMPARE(screen.field->translate(), name);
        }
        screen.pressKeys(">9000>");
        QCOMPARE(screen.field->text() + ' ' + screen.field->translate(), "9000 Notes");
        QCOMPARE(screen.emittedSignals, "!.");
        // Opening the list shows all other codes.
        focusField(screen.previousField);
        screen.pressKeys(">v");
        QCOMPARE(screen.field->panel()->findChild<QTableView *>()->model()->rowCount(),
                 createPaymentMethodRows().size());
        screen.pressKeys("!>");
        QCOMPARE(screen.field->text() + ' ' + screen.field->translate(), "9000 Notes");
        QCOMPARE(screen.emittedSignals, "!..");
    }

    void lateCodesValidateTypedText()
    {
        CodeFieldScreen screen(SuggestRateCode);
        screen.field->setText("AB");
        QVERIFY(!screen.field->isEmptyOrAcceptedCode());
        screen.pressKeys(">ra2>");
        QCOMPARE(screen.field->text(), "ra2");
        screen.field->setSuggestedRecords(rateCodeRows);
        QCOMPARE(screen.field->text(), "RA2");
        // New rates arrive while the user is typing. The cursor doesn't move, and a typed code is valid even before the
        // field loses the focus.
        focusField(screen.field);
        QTest::keyClick(screen.focusWidget(), Qt::Key_End);
        screen.field->setSuggestedRecords(QVariantList{rateCodeRows[2], rateCodeRows[1]});
        screen.pressKeys("<<<ab");
        QCOMPARE(value(screen.field->selectedItem(), "code"), "AB");
        screen.pressKeys("<<ra2>");
        Language::setLocale("zh_CN");
        QCOMPARE(screen.field->translate(), "代理");
        screen.field->setText("AB");
        QCOMPARE(value(screen.field->selectedItem(), "descriptEn"), "Rack rate");
        QCOMPARE(screen.emittedSignals, ".!.");
    }

    void mouseSelectsCode()
    {
        CodeFieldScreen screen(SuggestRateCode, [] { return rateCodeRows; });
        auto *field = screen.field;
        screen.pressKeys(">");
        screen.clickRow(1);
        QCOMPARE(field->text(), "AB");
        QVERIFY(screen.nextField->hasFocus() && !field->isDropDownOpen());
        QCOMPARE(screen.emittedSignals, "!.");
        QTest::mouseClick(field->textInput->findChild<QToolButton *>(), Qt::LeftButton);
        QVERIFY(field->text().isEmpty() && field->isDropDownOpen());
        field->autoSetFocus = false;
        screen.clickRow(0);
        QVERIFY(field->textInput->hasFocus() && !field->isDropDownOpen());
        QCOMPARE(screen.emittedSignals, "!.!!");
        // The row also replaces a text that the user is still composing, even if the input method commits it later.
        TypeAhead::start();
        field->openDropDown();
        QInputMethodEvent composing("门", {}), committed;
        committed.setCommitString("门");
        QCoreApplication::sendEvent(field->textInput, &composing);
        const auto *grid = field->panel()->findChild<QTableView *>();
        const auto thirdRow = grid->visualRect(grid->model()->index(2, 0)).center();
        QTest::mouseClick(screen.windowHandle(), Qt::LeftButton, {}, grid->viewport()->mapTo(&screen, thirdRow));
        QCoreApplication::sendEvent(field->textInput, &committed);
        QCOMPARE(field->text(), "RA2");
    }

    void invalidPaymentCodeLeavesFieldEmpty_data()
    {
        QTest::addColumn<QString>("keys"); // pressed in the list, on the row "Domestic"
        QTest::addColumn<QString>("error");
        const auto category = "Bank cards: " + Language::text("pay_choose_entry");
        const auto incompleteCodeError = ": " + Language::text("code_needs_enter");
        QTest::newRow("category opened by a click") << "^**" << category;
        QTest::newRow("category closed by a click") << "^*" << category;
        QTest::newRow("moved to an entry") << "v"
                                           << "Foreign" + incompleteCodeError;
        QTest::newRow("moved out of the category") << "^^"
                                                   << "Cash" + incompleteCodeError;
        QTest::newRow("unknown code") << "zz" << Language::text("code_not_in_list", "zz");
    }
    // The user leaves the field with an invalid code. If the previous code were restored, a second press of the button
    // would post the payment under that one.
    void invalidPaymentCodeLeavesFieldEmpty()
    {
        QFETCH(QString, keys);
        CodeFieldScreen screen(SuggestAdvancedPayMent, [] { return createPaymentMethodRows(); });
        screen.field->setText("9100");
        screen.pressKeys('>' + keys);
        focusField(screen.nextField);
        QTEST(errorAfterLeavingField(screen.field), "error");
        QVERIFY(screen.field->text().isEmpty() && !screen.field->selectedItem().isValid());
        focusField(screen.field, Qt::TabFocusReason);
        screen.clickRow(1);
        screen.clickRow(2);
        QCOMPARE(screen.field->text() + errorAfterLeavingField(screen.field), "9100");
        screen.field->setText("CA"); // the next payment
        focusField(screen.field, Qt::PopupFocusReason);
        focusField(screen.nextField);
        QCOMPARE(screen.field->text() + errorAfterLeavingField(screen.field), "CA");
    }

    void onlyCategoryOfCurrentCodeIsOpen_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("keys");
        QTest::addColumn<int>("rows");
        QTest::newRow("closed for cash") << "CA"
                                         << ">" << 2;
        QTest::newRow("closed when a code is typed") << "CA"
                                                     << ">!c" << 2;
        QTest::newRow("open for a card") << "9110"
                                         << ">" << 4;
    }
    void onlyCategoryOfCurrentCodeIsOpen()
    {
        QFETCH(QString, code);
        QFETCH(QString, keys);
        CodeFieldScreen screen(SuggestAdvancedPayMent, [] { return createPaymentMethodRows(); });
        screen.field->setText("CA");
        screen.pressKeys(">");
        screen.clickRow(1); // opens the category
        screen.pressKeys("!");
        focusField(screen.previousField);
        screen.field->setText(code);
        screen.pressKeys(keys);
        QTEST(screen.field->panel()->findChild<QTableView *>()->model()->rowCount(), "rows");
    }

    void mouseSelectsSeveralCodes()
    {
        QVariantList stationRows;
        for (const char *station : {"DESK1 R", "DESK2 R", "NIGHT S"}) {
            const auto part = QString(station).split(u' ');
            stationRows.append(QVariantMap{{"code", part[0]}, {"status", part[1]}});
        }
        CodeFieldScreen screen(SuggestMultWorkStations, [stationRows] { return stationRows; });
        screen.field->setText("desk1");
        screen.pressKeys(">");
        auto *panel = screen.field->panel();
        const auto *rows = panel->findChild<QTableView *>()->model();
        panel->findChild<QCheckBox *>("R")->click();
        QCOMPARE(rows->rowCount(), 2);
        const auto buttons = panel->findChildren<QPushButton *>(Qt::FindDirectChildrenOnly);
        for (auto *button : {buttons[1], buttons[0]}) // inverts the selection and accepts it
            QTest::mouseClick(button, Qt::LeftButton);
        QCOMPARE(screen.field->text(), "DESK2");
        QVERIFY(screen.nextField->hasFocus());
        QCOMPARE(rows->rowCount(), 3);
    }

    void roomListIsFilteredByFloor()
    {
        QVariantList rooms;
        for (const char *room :
             {"0301 03 VC", "0302 03 VD", "305A 3 VC", "1208 12 OC", "1209 12 VC", "1210 12 R", "9001  VC"}) {
            const auto part = QString(room).split(u' ');
            rooms.append(QVariantMap{{"code", part[0]}, {"floor", part[1]}, {"flag", part[2]}});
        }
        const auto shownRoomsOfFloor = [](CodeFieldScreen &screen, const QString &floor) {
            screen.pressKeys("?" + floor);
            QStringList codes;
            const auto *model = screen.field->panel()->findChild<QTableView *>()->model();
            for (int row = 0; row < model->rowCount(); ++row)
                codes.append(model->index(row, 0).data().toString());
            return codes.join(u' ');
        };
        auto list = SuggestRmno;
        list.checkUnlistedCodeExists = [](const QString &room, const Callback<bool> &answer) {
            QTimer::singleShot(0, answer.owner(), [=] { answer(room == u"120"); });
        };
        CodeFieldScreen roomScreen(list, [rooms] { return rooms; });
        roomScreen.pressKeys(">");
        QCOMPARE(shownRoomsOfFloor(roomScreen, "3"), "0301 0302 305A 9001");
        roomScreen.pressKeys("v\n");
        QCOMPARE(roomScreen.field->text(), "0301");
        QVERIFY(roomScreen.nextField->hasFocus());
        focusField(roomScreen.field);
        roomScreen.pressKeys("1208>");
        QCOMPARE(roomScreen.field->text(), "1208");
        // A room that isn't in the list must be typed in full.
        focusField(roomScreen.field);
        roomScreen.pressKeys("12\n");
        QTRY_COMPARE(roomScreen.field->text(), "1209");
        // Room 120 exists but is occupied, so the number must not be completed to 1209.
        focusField(roomScreen.field);
        roomScreen.pressKeys("9001>");
        focusField(roomScreen.field);
        roomScreen.pressKeys("120\n");
        QTRY_COMPARE(roomScreen.field->text(), "9001");

        CodeFieldScreen masterRoomScreen(SuggestRmnoMaster, [rooms] { return rooms; });
        masterRoomScreen.pressKeys(">");
        QCOMPARE(shownRoomsOfFloor(masterRoomScreen, "3"), "0301 0302 305A");
        QCOMPARE(shownRoomsOfFloor(masterRoomScreen, "05"), "305A 1209 1210 9001");
        masterRoomScreen.pressKeys(">");
        QVERIFY(masterRoomScreen.nextField->hasFocus() && !masterRoomScreen.field->isDropDownOpen());
    }

    void listDoesNotCoverButtons()
    {
        const QVariantList nineCodes(9, rateCodeRows[0]);
        CodeFieldScreen screen(SuggestRateCode, [nineCodes] { return nineCodes; });
        QPushButton ok(&screen), cancel(&screen);
        ok.setDefault(true);
        // Tests the first field of a form, and one with space above it.
        for (const int top : {0, 400}) {
            screen.layout()->setContentsMargins(0, top, 0, 0);
            focusField(screen.previousField);
            QCoreApplication::processEvents();
            ok.move(0, screen.field->geometry().bottom() + 150);
            cancel.move(120, ok.y());
            ok.show();
            cancel.show();
            screen.pressKeys(">");
            const auto *list = screen.findChild<DropDown *>();
            QVERIFY(list->isOpen() && screen.rect().contains(list->geometry()));
            QVERIFY(!list->geometry().intersects(ok.geometry()) && !list->geometry().intersects(cancel.geometry()));
            QVERIFY(!list->geometry().intersects(screen.field->geometry()));
        }
        // If there is less space beside the field, the list becomes narrower. Its last column stays visible.
        const auto *list = screen.findChild<DropDown *>();
        const int wide = list->width();
        focusField(screen.previousField);
        screen.layout()->setContentsMargins(0, 0, wide * 9 / 10, 0);
        QCoreApplication::processEvents();
        ok.move(0, screen.field->geometry().bottom() + 60);
        screen.pressKeys(">");
        QVERIFY(list->isOpen() && list->width() < wide);
        QVERIFY(list->findChild<QTableView *>()->width() <= list->width());
    }

    void commandWaitsForCodeLookup()
    {
        CodeFieldScreen screen(SuggestRateCode,
                               [] { return rateCodeRows + QVariantList{createCodeRow("C", "现金", "Cash")}; });
        QStringList savedTexts;
        bindShortcut(&screen, Qt::ALT | Qt::Key_S, [&] { savedTexts.append(screen.field->text()); });
        screen.field->setText("AB");
        for (const char *typed : {">zz", "ra2"}) {
            screen.pressKeys(typed);
            QTest::keyClick(screen.focusWidget(), Qt::Key_S, Qt::AltModifier);
            pauseAsUser(TypeAhead::screenReadingPause); // waits for the look-up
        }
        QCOMPARE(savedTexts, QStringList("RA2"));
        // The user types an invalid code, and then the former one again. That clears the error.
        screen.field->setText("C");
        for (const char *typed : {"zz>", "C>"}) {
            focusField(screen.field);
            screen.pressKeys(typed);
        }
        QCOMPARE(errorAfterLeavingField(screen.field), QString());
    }

    void screenCanRejectCode()
    {
        CodeFieldScreen screen(SuggestRateCode, [] { return rateCodeRows; });
        rejectField(screen.field, "rate_code_not_exist");
        QVERIFY(screen.field->textInput->hasFocus() && screen.field->property("error").toBool());
        screen.pressKeys("a");
        QVERIFY(!screen.field->property("error").toBool());

        // While a hint is shown, the user types a letter. That removes the hint.
        showFieldHint(screen.field, "No such rate");
        const QPointer<QLabel> hintLabel = screen.findChildren<QLabel *>().last();
        QVERIFY(hintLabel && hintLabel->text().contains("No such rate"));
        QTest::qWait(50);
        screen.pressKeys("b");
        QTest::qWait(50);
        QVERIFY(!hintLabel);
    }

    void inputMethodsWorkForNames()
    {
        // The second column contains names, although its caption isn't "name".
        static constexpr CodeListDefinition accountList{.key = "id",
                                                        .columns = {{{"id", "accounts"}, {"name", "ar_client_name"}}}};
        SuggestDataInput code(SuggestRateCode), guest(SuggestGuestProfie), account(accountList);
        CusNumericStepper nights;
        for (const auto &[field, names] : {std::pair<QWidget *, bool>(code.textInput, false),
                                           {guest.textInput, true},
                                           {account.textInput, true},
                                           {&nights, false}}) {
            QInputMethodQueryEvent question(Qt::ImEnabled);
            QCoreApplication::sendEvent(field, &question);
            QCOMPARE(question.value(Qt::ImEnabled).toBool(), names);
        }
    }
};

QTEST_MAIN(CodeFieldTest)
#include "codes.moc"
