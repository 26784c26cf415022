#pragma once

#include <QColor>
#include <QFont>
#include <QObject>

class QApplication;
class QWidget;

// The colours, sizes and fonts of the program. Each has a name that tells its purpose. Screens should use these names,
// or one of the style classes that theme.qss defines, instead of defining colours and lengths themselves. In
// theme.qss, the names are written with an @, such as @Accent.
namespace Theme {
Q_NAMESPACE

// Each value is the colour itself, 0xRRGGBB.
enum Colour {
    Accent = 0x2B69D2, // the default button, links, the focused widget, the selected step or page
    AccentHover = 0x2459B3,
    AccentPressed = 0x1E4C9A,
    OnAccent = 0xFFFFFF, // texts on a background in a strong colour, such as Accent or Error
    Text = 0x1F2933,
    TextMuted = 0x566271, // the text of captions and hints, and inactive icons
    TextDisabled = 0x7F8994,
    Window = 0xF1F4F8,
    LoginBackground = 0x22395C, // the background behind the login form
    LoginBackgroundLight = 0x3C6493,
    Surface = 0xFFFFFF, // the background of fields, cards and rows
    RowAlternate = 0xF7F9FC,
    Disabled = 0xF3F5F7,
    Track = 0xE4E9F0, // the background of scroll bars, progress bars and ButtonBars
    Hover = 0xE7F0FF,
    Selection = 0xCFE0FC,
    Border = 0x7F8994,  // the border of input fields
    Outline = 0xC3CBD5, // the border of buttons and cards
    Line = 0xD5DAE0,    // lines between widgets
    Green = 0x467820,   // items that are selected, done or connected
    GreenPale = 0xE6F2DA,
    Error = 0xC62828,
    ErrorPale = 0xFDECEA,
    Warning = 0x8A5300,
    WarningPale = 0xFFF1D6,
    CornerMark = 0xEED8AE,      // the triangle in the corner of a button
    Overdue = 0xCAFFFF,         // a row of a guest who should have arrived on an earlier day
    ReservationItem = 0x7A5AE5, // reservations in the list of open records
    StayItem = 0x73B539,        // stays in the list of open records
};
Q_ENUM_NS(Colour)

// Charts take their colours in this order.
inline constexpr QRgb barChartColours[] = {0xE74E8F, 0x9CCC44, 0xEEB935, 0x2F92E7};
inline constexpr QRgb pieChartColours[] = {0x00CC99, 0x009933, 0x999933, 0xFFCCCC, 0xCC6666,
                                           0x00CCCC, 0x006666, 0x336666, 0x3399FF, 0xCCCCCC};

// Lengths in points. A point is a pixel if the window has 1024 by 768 pixels. size() converts points to pixels for the
// current window.
enum Size {
    Gap = 8, // the space between neighbouring widgets; other distances are half or twice as much
    ControlHeight = 30,
    RowHeight = 28,
    SheetRowHeight = 25,
    HeaderRowHeight = 32,
    SheetHeaderHeight = 80,
    IconButton = 32,
    Icon = 16,
    Tile = 80,
    ScrollBar = 10,
    Radius = 4,
    CalloutFrame = 3,
};
Q_ENUM_NS(Size)

// Each value is the size of the font, in points.
enum FontRole { Body = 14, Secondary = 12, Title = 16, LargeTitle = 24 };

QColor colour(Colour);
// Returns the text colour that is easier to read on this background: dark or white.
QColor textColourOn(const QColor &background);
// Returns the contrast ratio of two colours, from 1 to 21.
double contrastRatio(const QColor &, const QColor &);

// Sets the number of pixels per point, which scales all lengths and fonts. Call this before any widget is created.
void setScaleFactor(double factor);
double currentScaleFactor();
// Returns the scale for a window of this size.
double computeScaleFactorForWindow(const QSize &window);
int size(double points);
QFont font(FontRole, bool bold = false);
inline QFont boldFont(FontRole role) { return font(role, true); }

// Sets the style, palette, style sheet and font of the application. They don't depend on the settings of the desktop.
// The font depends on the language.
void apply(QApplication &);
} // namespace Theme

// Sets the style class of a widget, such as "link", "segment" or "card". It selects the widget's rules in theme.qss,
// which begins with a list of all style classes.
void setStyleClass(QWidget *, const char *styleClass);
void setErrorStyle(QWidget *, bool error);
void setSelected(QWidget *, bool selected);
