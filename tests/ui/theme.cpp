#include "base/record.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid_delegate.h"
#include "ui/panels/callout_frame_painter.h"
#include "ui/theme/badge.h"
#include "ui/theme/icon.h"
#include "ui/theme/untrusted_html_document.h"

#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTest>
#include <QToolTip>

struct MarkedGuest : Record
{
    Q_GADGET
    FIELD(QString, name)
    FIELD(QString, c_0xFF0000)
    FIELD(QString, c_0x00FF00)
    FIELD(bool, c_0x0000FF, true)
};
RECORDS(MarkedGuest)

class ThemeTest : public QObject
{
    Q_OBJECT

private Q_SLOTS:
    void initTestCase() { Theme::apply(*qApp); }

    // While a list of suggestions is open, the field keeps the focus and the position of its cursor.
    void fieldRestoresCursorWhenFocusedAgain()
    {
        QWidget window;
        QLineEdit name, other;
        Column{&name, &other}.attachTo(&window);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        name.setFocus();
        QTest::keyClicks(&name, "A");
        const auto sendFocusEvent = [&](QEvent::Type type) {
            QFocusEvent event(type, Qt::PopupFocusReason);
            QCoreApplication::sendEvent(&name, &event);
        };
        sendFocusEvent(QEvent::FocusOut);
        connect(&name, &QLineEdit::textEdited, this, [&] { sendFocusEvent(QEvent::FocusIn); }); // the list closes
        QTest::keyClicks(&name, "m");
        QTest::keyClicks(&name, "y");
        QCOMPARE(name.text(), "Amy");
        name.setCursorPosition(2);
        other.setFocus();
        QCOMPARE(name.cursorPosition(), 0); // an unfocused field shows the beginning of its text
        name.setFocus();
        QCOMPARE(name.cursorPosition(), 2);
        // Pasted line breaks become spaces.
        other.setFocus();
        other.setText("Amy");
        other.setCursorPosition(2);
        other.insert("na\r\nLi\n");
        QCOMPARE(std::pair(other.text(), other.cursorPosition()), std::pair(QString("Amna Liy"), 7));
        // The user replaces the text of a table cell that doesn't have the focus yet.
        name.setFocus();
        other.setText("이준");
        other.selectAll();
        other.insert("스미스");
        other.setFocus();
        QCOMPARE(other.cursorPosition(), 3);
    }
    void coloursHaveEnoughContrast_data();
    void coloursHaveEnoughContrast();
    void textIsReadableOnDataColours();
    void everyIconHasGlyph();
    void iconsFollowWidgetState();
    void styleSheetIconsUseThemeColours();
    void rowColoursFollowState_data();
    void rowColoursFollowState();
    void calloutArrowPointsToAnchor_data();
    void calloutArrowPointsToAnchor();
    void badgeShowsAtMost99();
    void stepperHasSpaceForNumber();
    void darkDesktopDoesNotChangeColours();
    void readOnlyFieldsShowStartOfText();
    void pastedTextsAreNormalized();
    void htmlInNamesIsShownAsText();
};

void ThemeTest::coloursHaveEnoughContrast_data()
{
    using namespace Theme;
    QTest::addColumn<int>("front");
    QTest::addColumn<int>("back");
    QTest::addColumn<double>("least");
    const auto addContrastRows = [](double least, std::initializer_list<Colour> fronts,
                                    std::initializer_list<Colour> backs) {
        for (const Colour front : fronts) {
            for (const Colour back : backs)
                QTest::addRow("#%06X on #%06X", front, back) << int(front) << int(back) << least;
        }
    };
    addContrastRows(4.5, {Text},
                    {Window, Surface, RowAlternate, Hover, Selection, Track, ErrorPale, WarningPale, GreenPale});
    addContrastRows(4.5, {TextMuted}, {Window, Surface, RowAlternate, Hover, Selection, Track});
    addContrastRows(4.5, {Accent, Green, Error, Warning}, {Window, Surface, Hover});
    addContrastRows(4.5, {AccentPressed}, {Selection});
    addContrastRows(4.5, {Error}, {ErrorPale});
    addContrastRows(4.5, {Warning}, {WarningPale});
    addContrastRows(4.5, {OnAccent}, {Accent, AccentHover, AccentPressed, Green, Error, Text});
    addContrastRows(3, {Border, Accent, Green, Error}, {Window, Surface});
    addContrastRows(3, {Accent, TextMuted}, {Hover, Selection});
    addContrastRows(3, {TextDisabled}, {Disabled, Surface});
}

void ThemeTest::coloursHaveEnoughContrast()
{
    QFETCH(int, front);
    QFETCH(int, back);
    QFETCH(double, least);
    const double measuredContrast = Theme::contrastRatio(QColor(QRgb(front)), QColor(QRgb(back)));
    QVERIFY2(measuredContrast >= least, qPrintable(QString::number(measuredContrast)));
}

void ThemeTest::textIsReadableOnDataColours()
{
    for (int hue = 0; hue < 360; hue += 15) {
        for (int value = 0; value < 256; value += 15) {
            const QColor background = QColor::fromHsv(hue, 160, value);
            QVERIFY2(Theme::contrastRatio(Theme::textColourOn(background), background) >= 4.5,
                     qPrintable(background.name()));
        }
    }
}

void ThemeTest::everyIconHasGlyph()
{
    for (const QByteArray &name : iconNames())
        QVERIFY2(!icon(name).pixmap(16).toImage().allGray(), name);
}

void ThemeTest::iconsFollowWidgetState()
{
    const auto iconColour = [](const QIcon &icon, QIcon::Mode mode, QIcon::State state = QIcon::Off) {
        const QImage image = icon.pixmap(QSize(64, 64), mode, state).toImage();
        for (int x = 0; x < image.width(); ++x) {
            if (const QColor pixel = image.pixelColor(x, 32); pixel.alpha() == 255)
                return pixel;
        }
        return QColor();
    };
    using namespace Theme;
    const QIcon add = icon("add");
    QCOMPARE(iconColour(add, QIcon::Normal), colour(TextMuted));
    QCOMPARE(iconColour(add, QIcon::Active), colour(Accent));
    QCOMPARE(iconColour(add, QIcon::Normal, QIcon::On), colour(Accent));
    QCOMPARE(iconColour(add, QIcon::Disabled, QIcon::On), colour(TextDisabled));
    QCOMPARE(iconColour(icon("add", OnAccent), QIcon::Active), colour(OnAccent));
}

void ThemeTest::styleSheetIconsUseThemeColours()
{
    static const QRegularExpression colour("#([0-9A-Fa-f]{6})");
    const QSet<int> allowedColours{Theme::TextMuted, Theme::TextDisabled};
    const auto files = QDir(":/icons/sheet").entryInfoList();
    QVERIFY(!files.isEmpty());
    for (const QFileInfo &info : files) {
        QFile file(info.filePath());
        QVERIFY(file.open(QFile::ReadOnly));
        const auto match = colour.match(file.readAll());
        QVERIFY2(allowedColours.contains(match.captured(1).toInt(nullptr, 16)), qPrintable(info.fileName()));
    }
}

void ThemeTest::rowColoursFollowState_data()
{
    QTest::addColumn<QVariant>("record");
    QTest::addColumn<int>("row");
    QTest::addColumn<int>("expected");
    const auto createMarkedGuest = [](std::initializer_list<std::pair<QString, QVariant>> fields) {
        return QVariant(QVariantMap(fields));
    };
    QTest::newRow("alternates") << createMarkedGuest({}) << 1 << int(Theme::RowAlternate);
    QTest::newRow("marked") << createMarkedGuest({{"c_0xCC6666", "T"}}) << 1 << 0xCC6666;
    QTest::newRow("not marked") << createMarkedGuest({{"c_0xCC6666", "F"}, {"c_0x112233", true}, {"C_0x112233", "T"}})
                                << 0 << int(Theme::Surface);
    QTest::newRow("no colour") << createMarkedGuest({{"c_0xred", "T"}}) << 0 << int(Theme::Surface);
    QTest::newRow("lowest wins") << createMarkedGuest({{"c_0xff0000", "T"}, {"c_0x00FF00", "T"}}) << 0 << 0x00FF00;
    MarkedGuest guest;
    guest.c_0xFF0000 = "T";
    QTest::newRow("record") << QVariant::fromValue(guest) << 0 << 0xFF0000;
}

void ThemeTest::rowColoursFollowState()
{
    QFETCH(QVariant, record);
    QFETCH(int, row);
    QFETCH(int, expected);
    QCOMPARE(rowColour(record, row), QColor(QRgb(expected)));
    // A row colour function of the screen overrides the default colours.
    QCOMPARE(rowColour(record, row, [](auto &, const QColor &plain) { return plain; }),
             Theme::colour(row ? Theme::RowAlternate : Theme::Surface));
}

void ThemeTest::calloutArrowPointsToAnchor_data()
{
    QTest::addColumn<QString>("side");
    QTest::addColumn<QPointF>("anchor");
    QTest::addColumn<QPointF>("tip");
    QTest::addColumn<QMarginsF>("strip");
    const double arrowHeight = 5 * std::sqrt(3.0);
    QTest::newRow("left") << "left" << QPointF(-20, 100) << QPointF(0, 100) << QMarginsF(arrowHeight, 0, 0, 0);
    QTest::newRow("anchor above") << "left" << QPointF(-20, -30) << QPointF(0, 5) << QMarginsF(arrowHeight, 0, 0, 0);
    QTest::newRow("anchor near the end") << "right" << QPointF(400, 198) << QPointF(300, 195)
                                         << QMarginsF(0, 0, arrowHeight, 0);
    QTest::newRow("top") << "top" << QPointF(80, -9) << QPointF(80, 0) << QMarginsF(0, arrowHeight, 0, 0);
    QTest::newRow("any other word") << "below" << QPointF(80, 220) << QPointF(80, 200)
                                    << QMarginsF(0, 0, 0, arrowHeight);
}

void ThemeTest::calloutArrowPointsToAnchor()
{
    QFETCH(QString, side);
    QFETCH(QPointF, anchor);
    QFETCH(QPointF, tip);
    QFETCH(QMarginsF, strip);
    const CalloutArrowGeometry arrow = computeCalloutArrowGeometry(side, {300, 200}, anchor);
    QCOMPARE(arrow.triangle.value(2), tip);
    QCOMPARE(arrow.requiredMargins, strip);
    QVERIFY(computeCalloutArrowGeometry("none", {300, 200}, anchor).triangle.isEmpty());
}

void ThemeTest::badgeShowsAtMost99()
{
    const std::pair<double, const char *> cases[] = {{0, ""},    {-2, ""},   {0.9, ""},    {1, "1"},
                                                     {3.7, "3"}, {99, "99"}, {99.5, "99"}, {250, "99+"}};
    for (const auto &[count, text] : cases)
        QCOMPARE(badgeText(count), QString(text));
}

void ThemeTest::stepperHasSpaceForNumber()
{
    CusNumericStepper few(1, 9);
    few.resize(few.minimumSizeHint());
    few.show();
    QVERIFY(few.width() >= Theme::size(85));
}

void ThemeTest::darkDesktopDoesNotChangeColours()
{
    QApplication::setPalette(QPalette(Qt::black));
    QApplication::setPalette(QPalette(Qt::black), "QLineEdit");
    Theme::apply(*qApp);
    QLineEdit edit;
    QCOMPARE(edit.palette().color(QPalette::Text), Theme::colour(Theme::Text));
    QWidget window;
    QCOMPARE(window.palette().color(QPalette::Window), Theme::colour(Theme::Window));
}

void ThemeTest::readOnlyFieldsShowStartOfText()
{
    QLineEdit address;
    address.ensurePolished();
    address.setText("12 Harbour Road");
    address.setCursorPosition(15);
    address.setReadOnly(true);
    QCOMPARE(address.cursorPosition(), 0);
    address.setText("14 Harbour Road");
    QCOMPARE(address.cursorPosition(), 0);
    // An input method can't write into read-only fields, or into fields for Latin letters.
    QInputMethodEvent written;
    written.setCommitString("16");
    QCoreApplication::sendEvent(&address, &written);
    address.setReadOnly(false);
    address.setInputMethodHints(Qt::ImhLatinOnly);
    QCoreApplication::sendEvent(&address, &written);
    QCOMPARE(address.text(), "14 Harbour Road");
    // An input method may compose accents for a Latin name.
    const std::unique_ptr<QLineEdit> latin(makeLatinNameLineEdit());
    latin->show();
    latin->setFocus();
    QVERIFY(QTest::qWaitForWindowActive(latin.get()));
    for (const auto *text : {"Jos", "é", "李"}) {
        written.setCommitString(text);
        QCoreApplication::sendEvent(latin.get(), &written);
    }
    QCOMPARE(latin->text(), "José");
}

// Pasted texts may contain characters that a search wouldn't find.
void ThemeTest::pastedTextsAreNormalized()
{
    const std::tuple<QLineEdit *, const char *, const char *> cases[] = {
        {new QLineEdit, "Max\u00a0Stone\t", "Max Stone"},
        {new QLineEdit, "Max\u3000Stone", "Max Stone"},
        {new QLineEdit, "\tMax\r\nStone\n", "Max Stone"},
        {makeIdNumberLineEdit(), "11010519491231002x\n", "11010519491231002X"},
        {new PasswordInput, "a\tb\u00a0c\n", "a\tb\u00a0c"}};
    for (const auto &[field, pasted, text] : cases) {
        const std::unique_ptr<QLineEdit> line(field);
        line->ensurePolished();
        line->insert(pasted);
        QCOMPARE(line->text(), text);
    }
}

// Qt interprets texts that look like HTML, and loads the files that they reference.
void ThemeTest::htmlInNamesIsShownAsText()
{
    QTemporaryDir folder;
    const auto path = folder.filePath("secret.png");
    QImage secret(200, 100, QImage::Format_RGB32);
    secret.fill(Qt::red);
    QVERIFY(secret.save(path));
    const auto name = "<img src='" + path + "'><b>Li Ming</b>";
    QLabel label(name);
    QCOMPARE(label.sizeHint().height(), QLabel("Li Ming").sizeHint().height());
    QCOMPARE(label.textFormat(), Qt::PlainText);
    QVERIFY2(UntrustedHtmlDocument(name, QFont()).size().width() < 200, "the picture was loaded");

    QToolTip::showText({}, name);
    for (const auto *widget : QApplication::topLevelWidgets())
        if (const auto *tip = qobject_cast<const QLabel *>(widget); tip && tip->text() == name)
            QCOMPARE(tip->textFormat(), Qt::PlainText);
}

QTEST_MAIN(ThemeTest)
#include "theme.moc"
