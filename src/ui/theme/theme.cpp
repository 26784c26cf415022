#include "ui/theme/theme.h"

#include "base/text/language.h"
#include "ui/theme/texts.h"
#include "ui/theme/theme_proxy_style.h"

#include <QApplication>
#include <QFile>
#include <QLineEdit>
#include <QMetaEnum>
#include <QRegularExpression>
#include <QStyle>
#include <QWidget>
#include <cmath>

namespace {
double scaleFactor = 1;

// Returns the fonts of the program, the preferred one first. In each of them, all digits have the same width, so that
// amounts below each other are aligned.
QStringList fontFamilies()
{
    static const QHash<QString, QString> fontsByLanguage{
        {"zh_TW", "Noto Sans CJK TC"}, {"zh_HK", "Noto Sans CJK HK"}, {"ko_KR", "Noto Sans CJK KR"}};
    const QString simplifiedChineseFont = "Noto Sans CJK SC";
    const auto fontForLanguage = fontsByLanguage.value(Language::locale(), simplifiedChineseFont);
    return {"Noto Sans", fontForLanguage, simplifiedChineseFont, "sans-serif"};
}

// Returns the colour or size with this name, as it is written in a style sheet: "#2b69d2" or "8px".
QString styleSheetValue(const QByteArray &name)
{
    bool isKnownName = false;
    const int rgb = QMetaEnum::fromType<Theme::Colour>().keyToValue(name, &isKnownName);
    if (isKnownName)
        return QColor(QRgb(rgb)).name();
    const int points = QMetaEnum::fromType<Theme::Size>().keyToValue(name, &isKnownName);
    if (!isKnownName)
        qFatal("The style sheet uses an unknown name: %s", name.constData());
    return QString::number(Theme::size(points)) + "px";
}

// Returns the style sheet, with each @Name replaced by its colour or size and all lengths scaled.
QString loadStyleSheet()
{
    QFile file(":/theme.qss");
    if (!file.open(QFile::ReadOnly))
        qFatal("The style sheet is missing from the program.");
    static const QRegularExpression comment(R"(/\*.*?\*/)", QRegularExpression::DotMatchesEverythingOption);
    const QString text = QString::fromUtf8(file.readAll()).remove(comment);
    // Matches "@Accent", "14px" and "radius: 6px".
    static const QRegularExpression nameOrLength(R"(@(?<name>\w+)|(?<radius>radius: )?\b(?<length>\d+(?:\.\d+)?)px)");
    constexpr int expectedGrowth = 2000; // most names are shorter than their values
    QString result;
    result.reserve(text.size() + expectedGrowth);
    qsizetype endOfLastMatch = 0;
    for (auto matches = nameOrLength.globalMatch(text); matches.hasNext();) {
        const auto match = matches.next();
        result += QStringView(text).mid(endOfLastMatch, match.capturedStart() - endOfLastMatch);
        endOfLastMatch = match.capturedEnd();
        const QByteArray name = match.captured("name").toLatin1();
        if (!name.isEmpty()) {
            result += styleSheetValue(name);
            continue;
        }
        // Radii are rounded down, because Qt draws square corners if two radii are longer than the side.
        const QString radius = match.captured("radius");
        const double points = match.captured("length").toDouble();
        const int pixels = radius.isEmpty() ? Theme::size(points) : int(points * scaleFactor);
        result += radius + QString::number(pixels) + "px";
    }
    return result += QStringView(text).mid(endOfLastMatch);
}

// Returns a palette in which all colour roles are set. Otherwise, some colours would come from the desktop, which may
// have a dark theme.
QPalette createPalette()
{
    using namespace Theme;
    static constexpr struct
    {
        QPalette::ColorRole role;
        Colour colour, disabledColour;
    } roles[] = {
        {QPalette::Window, Window, Window},
        {QPalette::WindowText, Text, TextDisabled},
        {QPalette::Base, Surface, Disabled},
        {QPalette::AlternateBase, RowAlternate, Disabled},
        {QPalette::Text, Text, TextDisabled},
        {QPalette::PlaceholderText, TextMuted, TextDisabled},
        {QPalette::Button, Surface, Disabled},
        {QPalette::ButtonText, Text, TextDisabled},
        {QPalette::BrightText, OnAccent, OnAccent},
        {QPalette::Highlight, Selection, Track},
        {QPalette::HighlightedText, Text, TextDisabled},
        {QPalette::ToolTipBase, Text, Text},
        {QPalette::ToolTipText, OnAccent, OnAccent},
        {QPalette::Link, Accent, TextDisabled},
        {QPalette::LinkVisited, Accent, TextDisabled},
        {QPalette::Light, Surface, Surface},
        {QPalette::Midlight, Track, Track},
        {QPalette::Mid, Outline, Outline},
        {QPalette::Dark, Border, Border},
        {QPalette::Shadow, TextMuted, TextMuted},
    };
    QPalette palette;
    for (const auto &[role, normal, disabledColour] : roles) {
        palette.setColor(QPalette::Active, role, colour(normal));
        palette.setColor(QPalette::Inactive, role, colour(normal));
        palette.setColor(QPalette::Disabled, role, colour(disabledColour));
    }
    return palette;
}

// Returns the relative luminance as it is defined by the Web Content Accessibility Guidelines.
double luminance(const QColor &colour)
{
    const auto linear = [](double channel) {
        return channel <= 0.04045 ? channel / 12.92 : std::pow((channel + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) + 0.0722 * linear(colour.blueF());
}

// Applies the style sheet again, because other rules may match the widget now.
void repolish(QWidget *widget)
{
    widget->style()->unpolish(widget);
    widget->style()->polish(widget);
    widget->updateGeometry();
    widget->update();
}

void setStyleProperty(QWidget *widget, const char *name, const QVariant &value)
{
    if (widget->property(name) == value)
        return;
    widget->setProperty(name, value);
    repolish(widget);
}
} // namespace

QColor Theme::colour(Colour colour) { return QColor(QRgb(colour)); }

double Theme::contrastRatio(const QColor &a, const QColor &b)
{
    const auto [dark, light] = std::minmax({luminance(a), luminance(b)});
    return (light + 0.05) / (dark + 0.05);
}

QColor Theme::textColourOn(const QColor &background)
{
    constexpr double minReadableContrast = 4.5;
    const QColor dark = colour(Text), light = colour(OnAccent);
    if (contrastRatio(dark, background) >= minReadableContrast)
        return dark;
    const QColor darkest = Qt::black; // for the few colours on which neither of them is readable
    return contrastRatio(light, background) >= minReadableContrast ? light : darkest;
}

void Theme::setScaleFactor(double newFactor)
{
    scaleFactor = qBound(0.5, newFactor, 4.0);
    const bool isThemeApplied = qApp && dynamic_cast<ThemeProxyStyle *>(qApp->style());
    if (isThemeApplied) // again, because its lengths have changed
        apply(*qApp);
}

double Theme::currentScaleFactor() { return scaleFactor; }

double Theme::computeScaleFactorForWindow(const QSize &window)
{
    const double scaleToFillWindow = std::min(window.width() / 1024.0, window.height() / 768.0);
    if (scaleToFillWindow <= 1)
        return scaleToFillWindow;
    // On a large window, half of the additional space is used for larger widgets, and the rest for more content.
    return (1 + scaleToFillWindow) / 2;
}

int Theme::size(double points) { return points > 0 ? std::max(1, qRound(points * scaleFactor)) : 0; }

QFont Theme::font(FontRole role, bool bold)
{
    QFont font(fontFamilies());
    font.setPixelSize(size(role));
    font.setBold(bold);
    return font;
}

void Theme::apply(QApplication &app)
{
    const auto sheet = loadStyleSheet();
    app.setStyle(new ThemeProxyStyle(sheet));
    app.setPalette(createPalette());
    // ThemeProxyStyle gives each window the style sheet when it is shown first. Windows that have an old one get the
    // new one here.
    for (auto *window : QApplication::topLevelWidgets())
        if (!window->parentWidget() && !window->styleSheet().isEmpty())
            window->setStyleSheet(sheet);
    // Selects the best font for the language.
    callNowAndOnLanguageChange(app.style(), [] { qApp->setFont(font(Body)); });
}

void setStyleClass(QWidget *widget, const char *styleClass) { setStyleProperty(widget, "styleClass", styleClass); }

void setErrorStyle(QWidget *widget, bool error)
{
    setStyleProperty(widget, "error", error);
    // If the field consists of several widgets, its line edits show the error.
    for (auto *line : widget->findChildren<QLineEdit *>())
        repolish(line);
}

void setSelected(QWidget *widget, bool selected) { setStyleProperty(widget, "selected", selected); }
