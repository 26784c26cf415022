#pragma once

#include "base/callback.h"
#include "base/value.h"
#include "ui/panels/oc_container.h"

#include <QStackedWidget>

class MiddleContent;

// A screen in the main window, such as the check-in or the room list. It is created when the user first opens it.
// Later, the same object is shown again. If it still contains an unfinished record, a new object is created. "Client"
// means a screen in many names, and "Histroy" is the history of screens that the user can go back to.
class HistroyClient : public OCContainer
{
    Q_OBJECT

public:
    using OCContainer::OCContainer;

    // Called when the screen is opened. `data` is what it should show, such as a page number, a stay or an unfinished
    // record from the tray. The screen recognises it by its type.
    virtual void dealWithData(const QVariant &data) { Q_UNUSED(data) }
    virtual void refresh() {}
    // Called when the hotel's next business day begins. Screens with a list of the day's work should reload it. Forms
    // should keep the user's input.
    virtual void handleNewBusinessDay() {}
    // Returns the current state of the screen. If the user comes back to this screen, dealWithData() gets this value
    // and restores the state.
    virtual QVariant returnHistroyData() { return {}; }
    // Whether the screen starts a new record if the user presses its keyboard shortcut while it is already open. For
    // example, the check-in screen then begins with the next guest.
    virtual bool restartsIfAlreadyOpen() const { return false; }
    // Called when the user wants to leave the screen. Asks about fields with invalid numbers, and then calls
    // confirmLeave().
    void checkInputThenConfirmLeave(const Callback<> &go);
    // Asks about unsaved data that would be lost. Calls `go` if the user agrees.
    virtual void confirmLeave(const Callback<> &go);
    // Whether checkInputThenConfirmLeave() asks about invalid numbers. Screens with UnsavedChanges don't need this,
    // because that already asks about them.
    virtual bool checksInvalidInputOnLeave() const { return false; }
    // Called before a logout. Adds an unfinished record to the tray or updates it there, so that the user can continue
    // later.
    virtual void updateTrayItem() {}
    // Returns the tray id of the unsaved record in this screen, if any. The screen is then kept for this record, and
    // other records open in a new screen.
    virtual Num unsavedRecordTrayId() const { return {}; }
    // The user can search for a member with a keyboard shortcut on every screen. Returns what the screen does with the
    // selected member: "use" (as the guest), "account" (for the payment) or "list" (nothing).
    virtual QString memberSearchPurpose() const { return QStringLiteral("list"); }

    // Whether the user can press the button "Refresh" in the top bar.
    bool refreshEnable() const { return isRefreshButtonEnabled; }
    void setRefreshButtonEnabled(bool enable);
    MiddleContent *container() const;

Q_SIGNALS:
    void refreshEnableChanged();

private:
    bool isRefreshButtonEnabled = false;
};

struct ScreenDefinition
{
    QString key;
    HistroyClient *(*create)() = nullptr; // nullptr if this version of the program doesn't have the screen
};

template <class T>
HistroyClient *createScreen()
{
    return new T;
}

// Shows one screen at a time, with a history of the previous ones.
class MiddleContent : public QStackedWidget
{
    Q_OBJECT

public:
    explicit MiddleContent(const QList<ScreenDefinition> &screens, QWidget *parent = nullptr);

    bool isScreenImplemented(const QString &key) const;
    void openView(const QString &key, const QVariant &data = {});

    void backward();
    void forward();
    // Goes back and removes the current screen from the history. Called by screens that close themselves, so it doesn't
    // ask about unsaved data.
    void pop();
    // Replaces the current screen in the history by another one.
    void replaceCurrentScreen(const QString &key, const QVariant &data = {});
    // Reloads the current screen, after asking about unsaved changes.
    void refresh();
    // Makes the focused field process its input, as it does when the user leaves it. Then returns the focus to the
    // field and calls `then`.
    void commitFocusedField(const Callback<> &then);
    // Closes the current screen and clears the history. Called by a screen that closes itself if there is no previous
    // one.
    void unloadClient();

    HistroyClient *currentClient() const { return currentScreen; }
    QString currentScreenKey() const { return historyPosition < 0 ? QString() : history[historyPosition].key; }
    bool canRefresh() const { return currentScreen && currentScreen->refreshEnable(); }
    bool canBackward() const { return historyPosition > 0; }
    bool canForward() const { return historyPosition >= 0 && historyPosition < history.size() - 1; }

    // Returns no minimum size, so that a large screen can't enlarge the window. The screen must make its largest parts
    // smaller instead.
    QSize minimumSizeHint() const override { return {0, 0}; }

Q_SIGNALS:
    void navigationAvailabilityChanged();

private:
    struct HistoryEntry
    {
        QString key;
        QVariant data;
        // The list that the user has used last. It gets the focus again when the user comes back.
        QPointer<QWidget> listToFocusOnReturn{};
    };

    void leaveCurrentScreen(std::function<void()> go);
    void openAfterClosingCurrentScreen(const HistoryEntry &entry, bool isReopened);
    void showHistoryEntry(HistoryEntry entry);
    void focusListOrFirstField(HistroyClient *openedScreen, QWidget *listToFocusOnReturn);
    void closeCurrentScreen();
    void moveInHistory(int step);
    HistroyClient *findOrCreateScreen(const QString &key, Num trayItemId);

    QList<ScreenDefinition> screenDefinitions;
    QHash<QString, QList<HistroyClient *>> screensByKey;
    HistroyClient *currentScreen = nullptr;
    QList<HistoryEntry> history;
    int historyPosition = -1; // of the current screen; -1 if none is open
};

namespace Views {
void openClient(const QString &key, const QVariant &data = {});
// Whether this version of the program has the screen. If not, buttons that open it are hidden.
bool hasScreen(const QString &key);
// Some hotels use a simple form with a single page for new stays or reservations. For these hotels, returns that form
// instead of the usual screen. All other screens are returned unchanged.
QLatin1String screenPreferredByHotel(QLatin1String screen);
// Returns the area of the main window that shows the screens, or nullptr before the first login.
MiddleContent *middleContent();
} // namespace Views
