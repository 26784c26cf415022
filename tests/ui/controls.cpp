#include "base/text/language.h"
#include "ui/fields/add_sub.h"
#include "ui/fields/check_box.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/grids/page_bar.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/label.h"
#include "ui/tiles/tile_with_list.h"

#include <QPushButton>
#include <QTest>

namespace {

struct NameListEditTile : TileWithList
{
    NameListEditTile()
        : TileWithList("one", new Grid({{"name", "name"}}))
    {
        Form{"name", name}.attachTo(content());
    }
    void opened() override { setDgDataProvider(rows); }
    void bindingVO() override { name->setText(value(datagrid->selectedItem(), "name").toString()); }
    void reset() override { name->clear(); }
    void doOk() override
    {
        rows.append(QVariantMap{{"id", rows.size()}, {"name", name->text()}});
        opened();
    }
    // Returns the first letters of the visible buttons, such as "CO" for Cancel and OK.
    QString visibleButtonInitials() const
    {
        QString letters;
        for (const auto *button : {cancelBtn, okBtn, addBtn, modifyBtn, delBtn, otherBtn})
            if (button->isVisible())
                letters += button->text().first(1);
        return letters;
    }
    using TileWithList::addBtn, TileWithList::modifyBtn, TileWithList::cancelBtn, TileWithList::okBtn,
        TileWithList::datagrid;

    QLineEdit *name = new QLineEdit;
    QVariantList rows;
};

} // namespace

class ControlsTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void pagerShowsNeighbouringPages_data()
    {
        QTest::addColumn<int>("current");
        QTest::addColumn<int>("total");
        QTest::addColumn<QString>("buttons"); // "<" previous, ">" next, "1" first, "N" last
        QTest::addRow("no pages") << 0 << 0 << "";
        QTest::addRow("a single page") << 1 << 1 << "";
        QTest::addRow("fewer pages than buttons") << 2 << 3 << "1-3";
        QTest::addRow("as many pages as buttons") << 1 << 4 << "1-4";
        QTest::addRow("one page more than buttons") << 1 << 5 << "1-4 N";
        QTest::addRow("page in the middle") << 5 << 10 << "1 < 4-7 > N";
        QTest::addRow("page near the end") << 9 << 10 << "1 < 7-10";
        QTest::addRow("last page") << 10 << 10 << "1 < 7-10";
    }
    void pagerShowsNeighbouringPages()
    {
        QFETCH(int, current);
        QFETCH(int, total);
        const auto [first, last, begin, previous, next, end] = computeVisiblePageButtons(current, total);
        QString buttons = last ? QString("%1-%2").arg(first).arg(last) : QString();
        buttons =
            (begin ? "1 " : "") + QString(previous ? "< " : "") + buttons + (next ? " >" : "") + (end ? " N" : "");
        QTEST(buttons, "buttons");
    }

    void typedPageIsClamped()
    {
        QCOMPARE(parsePageNumber("12", 10), 10);
        QCOMPARE(parsePageNumber("0", 10), 1);
        QCOMPARE(parsePageNumber("3.7", 10), 3);
        QVERIFY(!parsePageNumber("", 10) && !parsePageNumber("x", 10) && !parsePageNumber("nan", 10));
    }

    void lateRepliesAreDropped()
    {
        Grid grid({{"id", "id"}});
        PageBar pages(&grid, 2);
        QList<std::pair<int, Callback<Container>>> requestedPages;
        pages.fetchRows = [&](int page, int, auto show) { requestedPages.append({page, show}); };
        const auto answerPageRequest = [&](int requestIndex) {
            Container container;
            container.totalRows = 5;
            container.results = {QVariantMap{{"id", requestedPages[requestIndex].first}}};
            requestedPages[requestIndex].second(container);
            return grid.model()->key(0);
        };
        pages.fetchFirstPage();
        QCOMPARE(answerPageRequest(0), "1");
        QCOMPARE(pages.pageCount(), 3);
        pages.goToPage(4);
        pages.goToPage(0);
        QCOMPARE(requestedPages.size(), 1);
        pages.goToPage(2);
        pages.goToPage(3);
        QCOMPARE(pages.currentPageNumber(), 1); // stays at 1 until the replies arrive
        QCOMPARE(answerPageRequest(1), "1");
        QCOMPARE(answerPageRequest(2), "3");
        QCOMPARE(pages.currentPageNumber(), 3);

        pages.reload();
        Container containerWithFewerPages;
        containerWithFewerPages.totalRows = 4;
        requestedPages[3].second(containerWithFewerPages);
        QCOMPARE(requestedPages.size(), 5);
        QCOMPARE(requestedPages[4].first, 2);
    }

    void checkBoxesConvertTextValues()
    {
        CheckBox box;
        box.setValue("something");
        QCOMPARE(box.value(), "unchecked");
        box.setValue("indeterminate");
        box.click();
        QCOMPARE(box.value(), "checked");
        box.click();
        QCOMPARE(box.value(), "unchecked");

        CheckBoxX flag;
        flag.setValue("?");
        QVERIFY(!flag.isChecked() && flag.value() == "?");
        flag.click();
        QCOMPARE(flag.value(), "T");
        flag.click();
        QCOMPARE(flag.value(), "F");
    }

    void choicesComeFromLanguageFile()
    {
        Language::setLocale("en_US");
        ChoiceBox period(ChoiceBox::choicesFromLanguageFile("value_lbl_2412_arr", {})),
            way(ChoiceBox::choicesFromLanguageFile("auto_2413_arr", {}));
        period.setValue("Q");
        way.setValue("F");
        QCOMPARE(period.currentText() + ' ' + way.currentText(), "Quarter Manual");
        Language::setLocale("zh_CN");
        QCOMPARE(period.currentText() + ' ' + way.currentText(), "季 手动");
        const ChoiceBox::Choices defaultChoices{{"F", "cms_manual_label"}};
        QCOMPARE(ChoiceBox::choicesFromLanguageFile("all", defaultChoices), defaultChoices); // "all" is a plain text
    }

    void remainingNumbersAreRenumbered()
    {
        AddSub addSubControl;
        addSubControl.removeSelectedNumber();
        for (int i = 0; i < 3; ++i)
            addSubControl.add();
        QCOMPARE(addSubControl.selectedIndex(), 2);
        addSubControl.removeSelectedNumber();
        QCOMPARE(addSubControl.count(), 2);
        QCOMPARE(addSubControl.selectedIndex(), 1);
        addSubControl.removeSelectedNumber();
        addSubControl.removeSelectedNumber();
        QCOMPARE(addSubControl.selectedIndex(), -1);
    }

    void longLinesAreElidedSeparately()
    {
        const QString address = "Lakeside Hotel\n12 Harbour Road";
        ElidedLabel label(address);
        QLabel plainLabel(address);
        const auto isShownWithoutEllipsis = [&](int width) {
            for (QLabel *shown : {static_cast<QLabel *>(&label), &plainLabel})
                shown->resize(width, plainLabel.sizeHint().height());
            return label.grab().toImage() == plainLabel.grab().toImage();
        };
        QVERIFY(isShownWithoutEllipsis(plainLabel.sizeHint().width()));
        QVERIFY(!isShownWithoutEllipsis(plainLabel.sizeHint().width() / 2));
    }

    void tileEditsAList()
    {
        Language::setLocale("en_US");
        NameListEditTile nameTile;
        nameTile.show();
        QVERIFY(QTest::qWaitForWindowActive(&nameTile));
        nameTile.openApp();
        QCOMPARE(nameTile.visibleButtonInitials(), "CO");
        QTest::qWait(0); // the list is empty, so the form for a new entry opens and is cleared
        nameTile.name->setText("Kim");
        nameTile.okBtn->click();
        QCOMPARE(nameTile.Mode(), int(TileWithList::LIST_MODE));
        QCOMPARE(nameTile.visibleButtonInitials(), "BAMD");
        QVERIFY(nameTile.datagrid->hasFocus() && !nameTile.name->isEnabled());
        Language::setLocale("en_US"); // the language files were reloaded
        QVERIFY(nameTile.appOpened());
        nameTile.addBtn->click();
        QTRY_COMPARE(nameTile.name->text(), "");
        QVERIFY(!nameTile.datagrid->isEnabled() && nameTile.name->hasFocus());
        nameTile.cancelBtn->click();
        QTRY_COMPARE(nameTile.name->text(), "Kim");
        // Enter leads from the list to "Add", and another Enter presses it.
        TypeAhead::start();
        for (const auto key : {Qt::Key_Return, Qt::Key_Return, Qt::Key_L, Qt::Key_E, Qt::Key_E})
            QTest::keyClick(nameTile.window()->windowHandle(), key);
        QTRY_COMPARE(nameTile.name->text(), "lee");
        nameTile.okBtn->click();
        QCOMPARE(value(nameTile.datagrid->selectedItem(), "id"), 1); // the added name
        nameTile.datagrid->clearSelection();
        nameTile.modifyBtn->click();
        QCOMPARE(nameTile.Mode(), int(TileWithList::LIST_MODE));
        nameTile.cancelBtn->click();
        QVERIFY(!nameTile.appOpened());
        nameTile.isCloseMode = true;
        nameTile.openApp();
        QCOMPARE(nameTile.visibleButtonInitials(), "B");
        nameTile.cancelBtn->click();
        QVERIFY(!nameTile.appOpened() && !nameTile.isCloseMode);
    }
};

QTEST_MAIN(ControlsTest)
#include "controls.moc"
