#include "app/window/module_area.h"

#include "app/records/action_views.h"
#include "app/window/progress_view.h"
#include "app/window/tray.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/control.h"
#include "ui/forms/draft.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/refusal.h"
#include "ui/panels/popup.h"
#include "ui/panels/selection.h"
#include "ui/panels/the_alert.h"

#include <QAbstractItemView>
#include <QFocusEvent>
#include <QLineEdit>

using namespace StaticConst;

namespace {

QPointer<MiddleContent> area;
// Entries can hold whole stays.
constexpr int longestHistory = 50;

// The one that has the focus, or whose row one of its buttons has just opened.
QWidget *listLeft(const QWidget *screen)
{
    auto *place = screen->focusWidget();
    if (qobject_cast<QAbstractItemView *>(place))
        return place;
    const bool isAction = place && qobject_cast<ActionBar *>(place->parentWidget());
    const auto lists = isAction ? screen->findChildren<QAbstractItemView *>() : QList<QAbstractItemView *>();
    const auto isChosenFrom = [](const QAbstractItemView *list) {
        return list->isVisible() && list->selectionModel() && list->selectionModel()->hasSelection();
    };
    const auto chosen = std::ranges::find_if(lists, isChosenFrom);
    return chosen == lists.end() ? nullptr : *chosen;
}

bool isText(const QWidget *field)
{
    return qobject_cast<const QLineEdit *>(field) && !qobject_cast<const DropField *>(field->parentWidget());
}

} // namespace

void HistroyClient::setRefreshEnable(bool enable)
{
    if (canRefresh == enable)
        return;
    canRefresh = enable;
    Q_EMIT refreshEnableChanged();
}

void HistroyClient::leaving(const Reply<> &go) { Draft::leave(this, go); }

void HistroyClient::askToLeave(const Reply<> &go)
{
    const auto slip = !hasWork() || Draft::in(this) ? QString() : slipIn(this); // a draft asks about all of it
    if (slip.isEmpty())
        return leaving(go);
    TheAlert::show(slip + u'\n' + Language::text("leave_anyway"), Language::infoAlert(), TheAlert::YES | TheAlert::NO,
                   nullptr,
                   {this,
                    [this, go](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            leaving(go);
                        else
                            returnToLeft(this);
                    }},
                   {.defaultButtonFlag = TheAlert::NO});
}

MiddleContent *HistroyClient::container() const
{
    for (auto *widget = parentWidget(); widget; widget = widget->parentWidget())
        if (auto *found = qobject_cast<MiddleContent *>(widget))
            return found;
    return nullptr;
}

MiddleContent::MiddleContent(const QList<Screen> &screens, QWidget *parent)
    : QStackedWidget(parent)
    , screens(screens)
{
    area = this;
    addWidget(new QWidget);
    // New texts in the same language change captions, and those follow by themselves.
    connect(Language::object(), &Language::changed, this, [this, shown = Language::locale()]() mutable {
        if (std::exchange(shown, Language::locale()) != shown && current && !Draft::in(current))
            refresh();
    });
}

bool MiddleContent::has(const QString &key) const
{
    return std::any_of(screens.begin(), screens.end(),
                       [&](const Screen &screen) { return screen.key == key && screen.make; });
}

HistroyClient *MiddleContent::client(const QString &key, Num work)
{
    auto &clients = built[key];
    // The one in which this work still stands, or one that is free.
    for (const auto wanted : {work, Num()})
        if (const auto found = std::ranges::find(clients, wanted, &HistroyClient::parkedHere); found != clients.end())
            return *found;
    const auto screen =
        std::find_if(screens.begin(), screens.end(), [&](const Screen &screen) { return screen.key == key; });
    clients << screen->make();
    addWidget(clients.last());
    connect(clients.last(), &HistroyClient::refreshEnableChanged, this, &MiddleContent::moved);
    return clients.last();
}

void MiddleContent::openView(const QString &key, const QVariant &data)
{
    const bool again = key == currentKey() && !data.isValid();
    if (!has(key))
        return void(TheAlert::show(Language::text("no_such_screen")));
    if (again && !current->beginsAnew())
        return;
    const auto open = [this, key, data, again] {
        const auto *left = current;
        leave();
        const bool isFinished = again && !left->parkedHere().isSet();
        history.resize(isFinished ? position : position + 1); // the way back leads past it
        if (history.size() == longestHistory)
            history.removeFirst();
        history.append({key, data});
        position = history.size() - 1;
        enter(history.last());
    };
    askToLeave(open);
}

void MiddleContent::askToLeave(std::function<void()> go)
{
    if (!current)
        return go();
    const Reply<> leave{this, std::move(go)};
    readField({current, [screen = current, leave] { screen->askToLeave(leave); }});
}

void MiddleContent::leave()
{
    if (!current)
        return;
    history[position].list = listLeft(current);
    if (auto *field = current->focusWidget(); field && field->hasFocus())
        field->clearFocus(); // codes tell then what was typed
    history[position].data = current->returnHistroyData();
    Popup::screenLeft(current); // what is chosen there would go to the next guest
    setCurrentIndex(0);
    current = nullptr;
}

void MiddleContent::readField(const Reply<> &then)
{
    auto *field = current ? current->focusWidget() : nullptr;
    if (field && Popup::covers(field)) {
        // The panel took the focus in a way that doesn't leave the field.
        QFocusEvent leave(QEvent::FocusOut, Qt::OtherFocusReason);
        QCoreApplication::sendEvent(field, &leave);
        return then();
    }
    if (field && field->hasFocus()) {
        QPointer<QWidget> place = Control::tableOf(field); // whose cell closes
        if (!place)
            place = field;
        const auto selection = Selection::of(place);
        const QPointer code = qobject_cast<SuggestDataInput *>(field->parentWidget());
        const auto typed = code ? code->text() : QString();
        field->clearFocus();
        if (place) {
            place->setFocus(Qt::PopupFocusReason);
            // A wrong code has given way to the former one, which the next key replaces.
            (code && code->text() != typed ? Selection::all(place) : selection).giveBack(place);
        }
    }
    current ? FieldTable::whenCodesKnown(current, then) : then();
}

void MiddleContent::enter(Visit visit)
{
    ProgressView building;
    if (!built.contains(visit.key)) {
        building.setText(Language::text("basic:module_loading"));
        building.show();
    }
    auto *next = client(visit.key, visit.data.value<TrayData>().id);
    current = next;
    guarded([&] { next->dealWithData(visit.data); });
    // What it was opened with may have sent the user on to another screen.
    if (current == next)
        setCurrentWidget(next);
    Q_EMIT moved();
    // What opened it takes the focus along, and without one no key arrives.
    const auto takeKeys = [this, next, list = visit.list] {
        if (current != next || Popup::covers(next))
            return;
        const auto *now = window()->focusWidget();
        const bool isThere = now && now->isVisible();
        // Whoever comes back goes on from the row, unless the next one is searched for by name.
        if (list && list->isVisible() && !(isThere && isText(now)))
            return OCContainer::around(list)->restOn(list);
        if (auto *first = isThere ? nullptr : nextField(next, next))
            first->setFocus(Qt::PopupFocusReason); // no list or calendar covers what has just opened
    };
    QMetaObject::invokeMethod(next, takeKeys, Qt::QueuedConnection);
}

void MiddleContent::go(int step)
{
    if (position + step < 0 || position + step >= history.size())
        return;
    leave();
    position += step;
    enter(history[position]);
}

void MiddleContent::backward()
{
    askToLeave([this] { go(-1); });
}

void MiddleContent::forward()
{
    askToLeave([this] { go(1); });
}

void MiddleContent::pop()
{
    go(-1);
    history.resize(position + 1);
    Q_EMIT moved();
}

void MiddleContent::popTo(const QString &key, const QVariant &data)
{
    if (!data.isValid() && position > 0 && history[position - 1].key == key)
        return pop();
    leave();
    history.resize(position);
    history.append({key, data});
    enter(history.last());
}

void MiddleContent::refresh()
{
    if (!current)
        return;
    const Reply<> refresh{current, [screen = current] { screen->refresh(); }};
    readField({current, [screen = current, refresh] { Draft::leave(screen, refresh); }});
}

void MiddleContent::unloadClient()
{
    setCurrentIndex(0);
    current = nullptr;
    history.clear();
    position = -1;
    Q_EMIT moved();
}

namespace Views {

void openClient(const QString &key, const QVariant &data)
{
    if (area)
        area->openView(key, data);
}

bool hasClient(const QString &key) { return area && area->has(key); }

QLatin1String preferred(QLatin1String screen)
{
    const auto onePage = screen == CLIENT_MASTER  ? CLIENT_SIMPLE_MASTER
                         : screen == CLIENT_RESRV ? CLIENT_SIMPLE_RESRV
                                                  : QLatin1String();
    return hasClient(onePage) && isOn("reserve", "resrveSimple") ? onePage : screen;
}

MiddleContent *middleContent() { return area; }

} // namespace Views
