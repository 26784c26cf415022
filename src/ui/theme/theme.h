#pragma once

#include <QColor>
#include <QFont>
#include <QObject>

class QApplication;
class QWidget;

// The look of the whole program: one colour and one size for each meaning. Screens pick a variant (setLook) and never
// name a colour or a pixel. theme.qss uses the same names with an @ before them.
namespace Theme {
Q_NAMESPACE

// Each value is the colour itself, 0xRRGGBB.
enum Colour {
    Accent = 0x2B69D2, // the one primary action, links, focus, the selected step or page
    AccentHover = 0x2459B3,
    AccentPressed = 0x1E4C9A,
    OnAccent = 0xFFFFFF,
    Text = 0x1F2933,
    TextMuted = 0x566271, // captions, hints, icons at rest
    TextDisabled = 0x7F8994,
    Window = 0xF1F4F8,
    Backdrop = 0x22395C, // behind the login form
    BackdropLight = 0x3C6493,
    Surface = 0xFFFFFF, // fields, cards, rows
    RowAlternate = 0xF7F9FC,
    Disabled = 0xF3F5F7,
    Track = 0xE4E9F0, // behind segments, scroll bars and progress
    Hover = 0xE7F0FF,
    Selection = 0xCFE0FC,
    Border = 0x7F8994,  // around what can be filled in
    Outline = 0xC3CBD5, // around buttons and cards
    Line = 0xD5DAE0,    // between things
    Green = 0x467820,   // chosen, done, connected
    GreenPale = 0xE6F2DA,
    Error = 0xC62828,
    ErrorPale = 0xFDECEA,
    Warning = 0x8A5300,
    WarningPale = 0xFFF1D6,
    CornerMark = 0xEED8AE,
    Overdue = 0xCAFFFF,         // a row whose arrival day has passed
    ReservationItem = 0x7A5AE5, // unfinished work in the tray
    StayItem = 0x73B539,
};
Q_ENUM_NS(Colour)

// Charts take their colours in this order.
inline constexpr QRgb barChartColours[] = {0xE74E8F, 0x9CCC44, 0xEEB935, 0x2F92E7};
inline constexpr QRgb pieChartColours[] = {0x00CC99, 0x009933, 0x999933, 0xFFCCCC, 0xCC6666,
                                           0x00CCCC, 0x006666, 0x336666, 0x3399FF, 0xCCCCCC};

// Design points on a window of 1024 by 768; size() gives them as they are on this one.
enum Size {
    Gap = 8, // between neighbours; half and twice of it elsewhere
    Control = 30,
    Row = 28,
    BoardRow = 25,
    HeaderRow = 32,
    BoardHeader = 80,
    IconButton = 32,
    Icon = 16,
    Tile = 80,
    ScrollBar = 10,
    Radius = 4,
    CalloutFrame = 3,
};
Q_ENUM_NS(Size)

enum FontRole { Body = 14, Secondary = 12, Title = 16, Figure = 24 };

QColor colour(Colour);
// Dark or white, whichever reads better on a colour that comes from data.
QColor textColourOn(const QColor &background);
// How far two colours stand apart, 1 to 21.
double contrast(const QColor &, const QColor &);

// Everything grows by one factor; set it before widgets are built.
void setScale(double factor);
double scale();
// The factor for a window of this size.
double scaleFor(const QSize &window);
int size(double points);
QFont font(FontRole, bool bold = false);

// Style, palette, sheet and font of the application, whatever the desktop looks like; the font follows the language.
void apply(QApplication &);
} // namespace Theme

// The variant of a stock control, such as "link", "segment" or "card"; theme.qss lists them.
void setLook(QWidget *, const char *look);
// Marks a field whose value is refused; the text shows as its tip.
void setError(QWidget *, bool error);
void setSelected(QWidget *, bool selected);
