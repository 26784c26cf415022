#pragma once

#include "base/callback.h"
#include "base/value.h"
#include "ui/panels/oc_container.h"

#include <QStackedWidget>

class MiddleContent;

// A screen of the module area. It is built at its first opening and used again for every later one, unless unfinished
// work stands in it.
class HistroyClient : public OCContainer
{
    Q_OBJECT

public:
    using OCContainer::OCContainer;

    // What the screen is opened with: nothing, a page number, a stay, a parked item ... Each screen says what it takes.
    virtual void dealWithData(const QVariant &data) { Q_UNUSED(data) }
    virtual void refresh() {}
    // The hotel's next business day has begun. A list of the day's work is read again; a form keeps what was typed.
    virtual void handleNewBusinessDay() {}
    // What dealWithData() needs to come back to the same place later.
    virtual QVariant returnHistroyData() { return {}; }
    // Whether the short key that opened the screen starts something new in it, such as the next walk-in.
    virtual bool opensNewRecord() const { return false; }
    // The user wants to see something else. The area asks first about a number that can't be read, which no screen
    // keeps; then the screen about what else would be lost, such as a typed record.
    void requestLeave(const Callback<> &go);
    virtual void confirmLeave(const Callback<> &go);
    // Whether more is typed here than drafts ask about, such as a stay. Only then is such a number asked about.
    virtual bool isRecordEditor() const { return false; }
    // Puts unfinished work into the tray; asked before the user logs out.
    virtual void saveToTray() {}
    // The number in the tray of work that still stands here as it was left. The form knows more of it than the record
    // does, such as who told what; so other work gets a screen of its own meanwhile.
    virtual Num openTrayItemId() const { return {}; }
    // What a member found by short key is for here: "use" (the guest), "account" (the payment) or "list" (nothing).
    virtual QString memberSearchPurpose() const { return QStringLiteral("list"); }

    bool refreshEnable() const { return canRefresh; }
    void setRefreshEnable(bool enable);
    // The area that shows the screen.
    MiddleContent *container() const;

Q_SIGNALS:
    void refreshEnableChanged();

private:
    bool canRefresh = false;
};

// A row of the table of all screens.
struct Screen
{
    QString key;
    HistroyClient *(*make)() = nullptr; // none while there is no such screen
};

template <class T>
HistroyClient *make()
{
    return new T;
}

// The part of the main window that shows one screen at a time and knows the way back.
class MiddleContent : public QStackedWidget
{
    Q_OBJECT

public:
    explicit MiddleContent(const QList<Screen> &screens, QWidget *parent = nullptr);

    bool hasScreen(const QString &key) const;
    void openView(const QString &key, const QVariant &data = {});

    void backward();
    void forward();
    // For a screen that closes itself: goes back and forgets it.
    void pop();
    // The same, and on to another one.
    void popTo(const QString &key, const QVariant &data = {});
    // The user wants to see it as it is now.
    void refresh();
    // What was typed last counts as if its field had been left; the focus stays there for who goes on typing.
    void commitFocusedField(const Callback<> &then);
    // Closes the current screen and forgets the way back.
    void unloadClient();

    HistroyClient *currentClient() const { return current; }
    QString currentKey() const { return position < 0 ? QString() : history[position].key; }
    bool canRefresh() const { return current && current->refreshEnable(); }
    bool canBackward() const { return position > 0; }
    bool canForward() const { return position >= 0 && position < history.size() - 1; }

    // A screen that lacks room makes its largest parts smaller, never the window larger.
    QSize minimumSizeHint() const override { return {0, 0}; }

Q_SIGNALS:
    // The screen or the way back and forward changed.
    void navigationChanged();

private:
    struct HistoryEntry
    {
        QString key;
        QVariant data;
        QPointer<QWidget> focusedList{}; // a row of it was looked at
    };

    void requestLeave(std::function<void()> go);
    void openEntry(HistoryEntry visit);
    void closeCurrent();
    void moveInHistory(int step);
    HistroyClient *findOrCreateScreen(const QString &key, Num work);

    QList<Screen> screens;
    QHash<QString, QList<HistroyClient *>> screensByKey;
    HistroyClient *current = nullptr;
    QList<HistoryEntry> history;
    int position = -1;
};

// Opens a screen by key from anywhere in the program.
namespace Views {
void openClient(const QString &key, const QVariant &data = {});
// Whether the program has such a screen: what opens it is offered only then.
bool hasClient(const QString &key);
// The same screen, or the one-page form in its place where the hotel takes new stays and reservations on one page.
QLatin1String preferredScreen(QLatin1String screen);
// The area of the main window; none before the first login.
MiddleContent *middleContent();
} // namespace Views
