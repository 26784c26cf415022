#pragma once

#include "ui/forms/form.h"
#include "ui/theme/texts.h"

#include <QBoxLayout>
#include <QPushButton>

class QScrollArea;

// Layouts that read like the form they make:
//
//     Column{
//         Form{"guest_name", name, br, "remark", note},
//         {list, 1}, // takes the room that is left
//     }.attachTo(this);
//
// A text is the language key of a caption. Tab walks the fields in the order in which they are written.
class LayoutItem
{
public:
    enum Special { Stretch, Break, Spacing, NoMargin };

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
    bool caption = false;
    std::optional<Special> special;
    int number = 0;
};
using LayoutItems = std::initializer_list<LayoutItem>;

inline constexpr auto stretch = LayoutItem::Stretch;
inline constexpr auto br = LayoutItem::Break;
inline constexpr auto noMargin = LayoutItem::NoMargin;
// Any widget can be the caption of a form's field.
inline LayoutItem asCaption(QWidget *widget)
{
    LayoutItem item(widget);
    item.caption = true;
    return item;
}
inline LayoutItem spacing(int pixels) { return {LayoutItem::Spacing, pixels}; }

// What the builders below have in common: they make a layout that somebody has to take.
template <class L>
class LayoutBuilder
{
public:
    operator LayoutItem() const { return layout; }
    operator QLayout *() const { return layout; }
    L *operator->() const { return layout; }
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
struct WideForm : Form
{
    WideForm(LayoutItems items)
        : Form(items)
    {
        layout->measures = FormLayout::wide;
    }
};

// A button with the key of its text: Row{stretch, pushButton("save", this, [this] { save(); })}
QPushButton *pushButton(const QString &textKey, const QObject *owner, std::function<void()> press);

// Lets the widget scroll where it lacks room, as in Column{{scrolling(form), 1}}. Qt styles all fields anew for each
// widget that they are put into; a large form is put straight into its place: scrolling(form, this).
QScrollArea *makeScrollArea(QWidget *content, QWidget *parent = nullptr);
// The same for a form with its buttons below: no taller than the form, so that they stand beside it, and they stay in
// sight while it scrolls. A list in it takes what room there is. Column{{fitting(form), 1}, buttons, {stretch, 0}}
QScrollArea *makeFittingScrollArea(QWidget *content, QWidget *parent = nullptr);

// Makes Tab walk the fields inside the widget in the order of its layouts.
void setTabOrderByLayout(QWidget *widget);
// The field inside the area that Tab, or Shift+Tab, goes to next; after the last one the first. None without fields.
QWidget *nextField(const QWidget *area, QWidget *from, bool forward = true);
// The next one in which something can be typed.
QWidget *nextInputField(const QWidget *area, QWidget *from);
// What is typed next takes the place of what stands in the field, as after Tab, also where it had the focus already.
void selectText(QWidget *field);
// Goes there, for a widget that keeps Tab inside. Qt by itself also stops at what only hands the focus on to a field,
// wherever that was made, and passes the fields between.
void goToNextField(QWidget *area, bool forward);
// Moves the focus once the change of it that is under way has ended, unless a click has led into a text or onto a
// button. A key that is pressed meanwhile already goes there.
void afterFocusChange(QWidget *owner, std::function<void()> move);

template <class L>
void LayoutBuilder<L>::attachTo(QWidget *widget) const
{
    delete widget->layout();
    widget->setLayout(layout);
    setTabOrderByLayout(widget);
}
