#include "app/window/module_area.h"

#include "app/records/action_views.h"
#include "app/window/progress_view.h"
#include "app/window/tray.h"
#include "base/text/language.h"
#include "hotel/shared/constants.h"
#include "local/options.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/forms/control.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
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
constexpr int maxHistoryLength = 50;

// The one that has the focus, or whose row one of its buttons has just opened.
QWidget *lastUsedList(const QWidget *screen)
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

void HistroyClient::confirmLeave(const Callback<> &go) { UnsavedChanges::confirmLeave(this, go); }

void HistroyClient::requestLeave(const Callback<> &go)
{
    const auto slip = !isRecordEditor() || UnsavedChanges::find(this)
                          ? QString()
                          : findInputError(this); // a draft asks about all of it
    if (slip.isEmpty())
        return confirmLeave(go);
    TheAlert::show(slip + u'\n' + Language::text("leave_anyway"), Language::infoAlert(), TheAlert::YES | TheAlert::NO,
                   nullptr,
                   {this,
                    [this, go](TheAlert::Button pressed) {
                        if (pressed == TheAlert::YES)
                            confirmLeave(go);
                        else
                            focusInvalidField(this);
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
    connect(Language::instance(), &Language::changed, this, [this, shown = Language::locale()]() mutable {
        if (std::exchange(shown, Language::locale()) != shown && current && !UnsavedChanges::find(current))
            refresh();
    });
}

bool MiddleContent::hasScreen(const QString &key) const
{
    return std::any_of(screens.begin(), screens.end(),
                       [&](const Screen &screen) { return screen.key == key && screen.make; });
}

HistroyClient *MiddleContent::findOrCreateScreen(const QString &key, Num work)
{
    auto &clients = screensByKey[key];
    // The one in which this work still stands, or one that is free.
    for (const auto wanted : {work, Num()})
        if (const auto found = std::ranges::find(clients, wanted, &HistroyClient::openTrayItemId);
            found != clients.end())
            return *found;
    const auto screen =
        std::find_if(screens.begin(), screens.end(), [&](const Screen &screen) { return screen.key == key; });
    clients << screen->make();
    addWidget(clients.last());
    connect(clients.last(), &HistroyClient::refreshEnableChanged, this, &MiddleContent::navigationChanged);
    return clients.last();
}

void MiddleContent::openView(const QString &key, const QVariant &data)
{
    const bool again = key == currentKey() && !data.isValid();
    if (!hasScreen(key))
        return void(TheAlert::show(Language::text("no_such_screen")));
    if (again && !current->opensNewRecord())
        return;
    const auto open = [this, key, data, again] {
        const auto *left = current;
        closeCurrent();
        const bool isFinished = again && !left->openTrayItemId().isSet();
        history.resize(isFinished ? position : position + 1); // the way back leads past it
        if (history.size() == maxHistoryLength)
            history.removeFirst();
        history.append({key, data});
        position = history.size() - 1;
        openEntry(history.last());
    };
    requestLeave(open);
}

void MiddleContent::requestLeave(std::function<void()> go)
{
    if (!current)
        return go();
    const Callback<> leave{this, std::move(go)};
    commitFocusedField({current, [screen = current, leave] { screen->requestLeave(leave); }});
}

void MiddleContent::closeCurrent()
{
    if (!current)
        return;
    history[position].focusedList = lastUsedList(current);
    if (auto *field = current->focusWidget(); field && field->hasFocus())
        field->clearFocus(); // codes tell then what was typed
    history[position].data = current->returnHistroyData();
    Popup::closePanelsOf(current); // what is chosen there would go to the next guest
    setCurrentIndex(0);
    current = nullptr;
}

void MiddleContent::commitFocusedField(const Callback<> &then)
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
            (code && code->text() != typed ? Selection::all(place) : selection).restore(place);
        }
    }
    current ? FieldTable::runAfterCodesLoaded(current, then) : then();
}

void MiddleContent::openEntry(HistoryEntry visit)
{
    ProgressView building;
    if (!screensByKey.contains(visit.key)) {
        building.setText(Language::text("basic:module_loading"));
        building.show();
    }
    auto *next = findOrCreateScreen(visit.key, visit.data.value<TrayData>().id);
    current = next;
    runCatchingErrors([&] { next->dealWithData(visit.data); });
    // What it was opened with may have sent the user on to another screen.
    if (current == next)
        setCurrentWidget(next);
    Q_EMIT navigationChanged();
    // What opened it takes the focus along, and without one no key arrives.
    const auto takeKeys = [this, next, list = visit.focusedList] {
        if (current != next || Popup::covers(next))
            return;
        const auto *now = window()->focusWidget();
        const bool isThere = now && now->isVisible();
        // Whoever comes back goes on from the row, unless the next one is searched for by name.
        if (list && list->isVisible() && !(isThere && isText(now)))
            return OCContainer::containerOf(list)->parkFocusOn(list);
        if (auto *first = isThere ? nullptr : nextField(next, next))
            first->setFocus(Qt::PopupFocusReason); // no list or calendar covers what has just opened
    };
    QMetaObject::invokeMethod(next, takeKeys, Qt::QueuedConnection);
}

void MiddleContent::moveInHistory(int step)
{
    if (position + step < 0 || position + step >= history.size())
        return;
    closeCurrent();
    position += step;
    openEntry(history[position]);
}

void MiddleContent::backward()
{
    requestLeave([this] { moveInHistory(-1); });
}

void MiddleContent::forward()
{
    requestLeave([this] { moveInHistory(1); });
}

void MiddleContent::pop()
{
    moveInHistory(-1);
    history.resize(position + 1);
    Q_EMIT navigationChanged();
}

void MiddleContent::popTo(const QString &key, const QVariant &data)
{
    if (!data.isValid() && position > 0 && history[position - 1].key == key)
        return pop();
    closeCurrent();
    history.resize(position);
    history.append({key, data});
    openEntry(history.last());
}

void MiddleContent::refresh()
{
    if (!current)
        return;
    const Callback<> refresh{current, [screen = current] { screen->refresh(); }};
    commitFocusedField({current, [screen = current, refresh] { UnsavedChanges::confirmLeave(screen, refresh); }});
}

void MiddleContent::unloadClient()
{
    setCurrentIndex(0);
    current = nullptr;
    history.clear();
    position = -1;
    Q_EMIT navigationChanged();
}

namespace Views {

void openClient(const QString &key, const QVariant &data)
{
    if (area)
        area->openView(key, data);
}

bool hasClient(const QString &key) { return area && area->hasScreen(key); }

QLatin1String preferredScreen(QLatin1String screen)
{
    const auto onePage = screen == CLIENT_MASTER  ? CLIENT_SIMPLE_MASTER
                         : screen == CLIENT_RESRV ? CLIENT_SIMPLE_RESRV
                                                  : QLatin1String();
    return hasClient(onePage) && isOptionOn("reserve", "resrveSimple") ? onePage : screen;
}

MiddleContent *middleContent() { return area; }

} // namespace Views
