#pragma once

#include "ui/forms/form.h"
#include "ui/theme/texts.h"

#include <QBoxLayout>
#include <QPushButton>

class QScrollArea;

// Builds layouts with nested initializer lists, in the order in which the widgets appear on the screen:
//
//     Column{
//         Form{"guest_name", name, lineBreak, "remark", note},
//         {list, 1}, // takes the remaining space
//     }.attachTo(this);
//
// A text such as "guest_name" is the language key of a caption. Tab visits the fields in the order of the list.
class LayoutItem
{
public:
    enum Special { Stretch, Break, FixedSpace, NoMargin }; // used through the constants below, such as `lineBreak`

    LayoutItem(QWidget *widget, int share = 0)
        : widget(widget)
        , number(share)
    {}
    LayoutItem(QLayout *layout, int share = 0)
        : layout(layout)
        , number(share)
    {}
    LayoutItem(const char *textKey);
    LayoutItem(const QString &key);
    LayoutItem(Special special, int number = 1)
        : special(special)
        , number(number)
    {}

    QWidget *widget = nullptr;
    QLayout *layout = nullptr;
    bool isCaption = false;
    std::optional<Special> special;
    int number = 0; // the stretch factor `share`, or the pixels of a FixedSpace
};
using LayoutItems = std::initializer_list<LayoutItem>;

inline constexpr auto stretch = LayoutItem::Stretch;
inline constexpr auto lineBreak = LayoutItem::Break;
inline constexpr auto noMargin = LayoutItem::NoMargin;
inline LayoutItem fixedSpace(int pixels) { return {LayoutItem::FixedSpace, pixels}; }

// Base class of Column, Row and Form. Their layout has to be attached to a widget or added to another layout, which
// then owns it.
template <class L>
class LayoutBuilder
{
public:
    operator LayoutItem() const { return layout; }
    operator QLayout *() const { return layout; }
    L *operator->() const { return layout; }
    L *get() const { return layout; }
    // Replaces the layout of the widget, if it has one.
    void attachTo(QWidget *widget) const;

protected:
    L *layout = new L;
};

struct Column : LayoutBuilder<QVBoxLayout>
{
    Column(LayoutItems items);
};

struct Row : LayoutBuilder<QHBoxLayout>
{
    Row(LayoutItems items);
};

struct Form : LayoutBuilder<FormLayout>
{
    Form(LayoutItems items);
};

// A form that fills the width of its step or dialog.
struct FullWidthForm : Form
{
    FullWidthForm(LayoutItems items)
        : Form(items)
    {
        layout->measures = FormLayout::fullWidthFormMeasures;
    }
};

// Creates a button with the language key of its text: Row{stretch, createPushButton("save", this, [this] { save(); })}
QPushButton *createPushButton(const QString &textKey, const QObject *owner, std::function<void()> onClick);

// Puts the widget into a scroll area: Column{{makeScrollArea(form), 1}}. For a large form, also pass the parent:
// makeScrollArea(form, this). Otherwise, Qt would apply the style sheet to all fields once more when the scroll area
// gets its parent.
QScrollArea *makeScrollArea(QWidget *content, QWidget *parent = nullptr);
// Puts a form that has buttons below it into a scroll area. The area is never taller than the form, so the buttons stay
// directly below the form, and they are always visible. If the form contains a list, the area takes all available
// space. The stretch fills the space that the area doesn't need:
//     Column{{makeFittingScrollArea(form), 1}, buttons, {stretch, 0}}
QScrollArea *makeFittingScrollArea(QWidget *content, QWidget *parent = nullptr);

void setTabOrderByLayout(QWidget *widget);
// Returns the field inside `area` to which Tab would go after `from`, or Shift+Tab if `forward` is false. After the
// last field, the first one follows. If `from` is the area itself, returns its first field, or with Shift+Tab its last
// one. Returns null if there are no fields.
QWidget *findNextFocusableWidget(const QWidget *area, QWidget *from, bool forward = true);
inline QWidget *findFirstFocusableWidget(QWidget *area) { return findNextFocusableWidget(area, area); }
// Like findNextFocusableWidget(), but skips buttons.
QWidget *findNextInputField(const QWidget *area, QWidget *from);
// Selects the whole text of the field, as if the user had moved there with Tab.
void selectWholeText(QWidget *field);
// Focuses the next field inside `area`, or the previous one if `forward` is false. For widgets that the user must not
// leave with Tab.
void focusNextWidget(QWidget *area, bool forward);
// Runs `moveFocus`, which sets the focus, when the current focus change has ended. Doesn't run it if the user has
// clicked a text field or a button meanwhile. Keys pressed before `moveFocus` has run go to the field that it focuses.
void moveFocusAfterFocusChange(QWidget *owner, std::function<void()> moveFocus);

template <class L>
void LayoutBuilder<L>::attachTo(QWidget *widget) const
{
    delete widget->layout();
    widget->setLayout(layout);
    setTabOrderByLayout(widget);
}
