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

QPointer<MiddleContent> screenContainer; // of the current login
constexpr int emptyPageIndex = 0;        // the page that is visible while no screen is open
// The history is limited, because each entry may contain a complete stay.
constexpr int maxHistoryLength = 50;
// If a field gets the focus for this reason, it doesn't open its list or calendar.
constexpr auto withoutOpeningList = Qt::PopupFocusReason;

// Returns the list that has the focus. If a button of an ActionBar has the focus, returns the list whose selected row
// the button has opened.
QWidget *findLastUsedList(const QWidget *screen)
{
    auto *focused = screen->focusWidget();
    if (qobject_cast<QAbstractItemView *>(focused))
        return focused;
    const bool isActionFocused = focused && qobject_cast<ActionBar *>(focused->parentWidget());
    if (!isActionFocused)
        return nullptr;
    for (auto *list : screen->findChildren<QAbstractItemView *>())
        if (list->isVisible() && list->selectionModel() && list->selectionModel()->hasSelection())
            return list;
    return nullptr;
}

// Returns the first field, list or button of a screen. If possible, not a button of an ActionBar: while the record is
// loading, only "Close" may be enabled there, and another Enter would press it.
QWidget *findWidgetToFocusFirst(QWidget *screen)
{
    auto *const first = findFirstFocusableWidget(screen);
    auto *widget = first;
    while (widget && qobject_cast<ActionBar *>(widget->parentWidget())) {
        widget = findNextFocusableWidget(screen, widget);
        if (widget == first) // there are only such buttons
            break;
    }
    return widget;
}

bool isTextField(const QWidget *field)
{
    const bool isPartOfDropField = qobject_cast<const DropField *>(field->parentWidget());
    return qobject_cast<const QLineEdit *>(field) && !isPartOfDropField;
}

// Makes a field process its input although a panel or dialog covers it. When the popup opened, it took the focus, but
// the field didn't get a focus-out event. Sends it now.
void commitFieldBelowPopup(QWidget *field)
{
    QFocusEvent focusOutEvent(QEvent::FocusOut, Qt::OtherFocusReason);
    QCoreApplication::sendEvent(field, &focusOutEvent);
}

void leaveFieldAndReturnFocus(QWidget *field)
{
    // If the field is the editor of a table cell, clearFocus() closes it. The focus then returns to the table.
    QPointer<QWidget> focusTarget = Control::tableOfCellEditor(field);
    if (!focusTarget)
        focusTarget = field;
    const auto selection = SavedTextSelection::of(focusTarget);
    const QPointer codeField = qobject_cast<SuggestDataInput *>(field->parentWidget()); // accepts only known codes
    const auto enteredCode = codeField ? codeField->text() : QString();
    field->clearFocus();
    if (!focusTarget) // deleted by a handler of the new value
        return;
    focusTarget->setFocus(withoutOpeningList);
    // If the user entered an invalid code, the field has restored the previous one. It is selected, so that the next
    // key press overwrites it.
    const bool wasCodeInvalid = codeField && codeField->text() != enteredCode;
    const auto newSelection = wasCodeInvalid ? SavedTextSelection::ofWholeText(focusTarget) : selection;
    newSelection.restore(focusTarget);
}

} // namespace

// HistroyClient is the base class of all screens. "Client" means a screen in many names.
void HistroyClient::setRefreshButtonEnabled(bool enable)
{
    if (isRefreshButtonEnabled == enable)
        return;
    isRefreshButtonEnabled = enable;
    Q_EMIT refreshEnableChanged();
}

void HistroyClient::confirmLeave(const Callback<> &go) { UnsavedChanges::confirmLeave(this, go); }

void HistroyClient::checkInputThenConfirmLeave(const Callback<> &go)
{
    const bool willUnsavedChangesCheckInput = UnsavedChanges::find(this) != nullptr;
    const bool mustCheckInput = checksInvalidInputOnLeave() && !willUnsavedChangesCheckInput;
    const auto error = mustCheckInput ? findInputError(this) : QString();
    if (error.isEmpty())
        return confirmLeave(go);
    const auto handleAnswer = [this, go](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            confirmLeave(go);
        else
            focusFirstInvalidField(this);
    };
    TheAlert::ask(error + u'\n' + Language::text("leave_anyway"), TheAlert::YES | TheAlert::NO, {this, handleAnswer},
                  {.defaultButtonFlag = TheAlert::NO});
}

MiddleContent *HistroyClient::container() const
{
    for (auto *widget = parentWidget(); widget; widget = widget->parentWidget())
        if (auto *found = qobject_cast<MiddleContent *>(widget))
            return found;
    return nullptr;
}

MiddleContent::MiddleContent(const QList<ScreenDefinition> &screens, QWidget *parent)
    : QStackedWidget(parent)
    , screenDefinitions(screens)
{
    screenContainer = this;
    insertWidget(emptyPageIndex, new QWidget);
    // Reloads the screen if the user has selected another language. If only some texts were edited, this isn't
    // necessary, because captions update themselves.
    connect(Language::instance(), &Language::textsChanged, this, [this, shownLocale = Language::locale()]() mutable {
        const bool isOtherLanguage = Language::locale() != shownLocale;
        shownLocale = Language::locale();
        // For a screen with UnsavedChanges, refresh() could ask the user whether to discard them.
        if (isOtherLanguage && currentScreen && !UnsavedChanges::find(currentScreen))
            refresh();
    });
}

bool MiddleContent::isScreenImplemented(const QString &key) const
{
    return std::any_of(screenDefinitions.begin(), screenDefinitions.end(),
                       [&](const ScreenDefinition &screen) { return screen.key == key && screen.create; });
}

HistroyClient *MiddleContent::findOrCreateScreen(const QString &key, Num trayItemId)
{
    auto &existingScreens = screensByKey[key];
    const auto findScreenByUnsavedRecord = [&](Num id) -> HistroyClient * {
        const auto found = std::ranges::find(existingScreens, id, &HistroyClient::unsavedRecordTrayId);
        return found == existingScreens.end() ? nullptr : *found;
    };
    if (auto *screenWithThisRecord = findScreenByUnsavedRecord(trayItemId))
        return screenWithThisRecord;
    const Num noUnsavedRecord{};
    if (auto *reusableScreen = findScreenByUnsavedRecord(noUnsavedRecord))
        return reusableScreen;
    const auto definition = std::ranges::find(screenDefinitions, key, &ScreenDefinition::key);
    auto *newScreen = definition->create();
    existingScreens << newScreen;
    addWidget(newScreen);
    connect(newScreen, &HistroyClient::refreshEnableChanged, this, &MiddleContent::navigationAvailabilityChanged);
    return newScreen;
}

void MiddleContent::openView(const QString &key, const QVariant &data)
{
    if (!isScreenImplemented(key)) {
        TheAlert::show(Language::text("no_such_screen"));
        return;
    }
    const bool showsOtherRecord = data.isValid();
    const bool isReopened = key == currentScreenKey() && !showsOtherRecord;
    if (isReopened && !currentScreen->restartsIfAlreadyOpen())
        return;
    leaveCurrentScreen([=, this] { openAfterClosingCurrentScreen({key, data}, isReopened); });
}

void MiddleContent::openAfterClosingCurrentScreen(const HistoryEntry &entry, bool isReopened)
{
    const auto *closedScreen = currentScreen;
    closeCurrentScreen();
    history.resize(historyPosition + 1); // removes the screens to which "Forward" would lead
    // The screen begins a new record. "Back" only returns to the previous one if it has unsaved edits.
    const bool replacesSavedRecord = isReopened && !closedScreen->unsavedRecordTrayId().hasValue();
    if (replacesSavedRecord)
        history.removeLast();
    if (history.size() == maxHistoryLength)
        history.removeFirst();
    history.append(entry);
    historyPosition = history.size() - 1;
    showHistoryEntry(history.last());
}

// Calls `go` if the user agrees to leave the screen, or if none is open.
void MiddleContent::leaveCurrentScreen(std::function<void()> go)
{
    if (!currentScreen)
        return go();
    const Callback<> leave{this, std::move(go)};
    commitFocusedField({currentScreen, [screen = currentScreen, leave] { screen->checkInputThenConfirmLeave(leave); }});
}

void MiddleContent::closeCurrentScreen()
{
    if (!currentScreen)
        return;
    history[historyPosition].listToFocusOnReturn = findLastUsedList(currentScreen);
    if (auto *field = currentScreen->focusWidget(); field && field->hasFocus())
        field->clearFocus(); // a code field only reports its value when it loses the focus
    history[historyPosition].data = currentScreen->returnHistroyData();
    // The user's choice in an open panel must not be applied to the next guest.
    Popup::closeModelessPopupsOfScreen(currentScreen);
    setCurrentIndex(emptyPageIndex);
    currentScreen = nullptr;
}

void MiddleContent::commitFocusedField(const Callback<> &then)
{
    auto *field = currentScreen ? currentScreen->focusWidget() : nullptr;
    if (field && Popup::isCoveredByModalPopup(field)) {
        commitFieldBelowPopup(field);
        return then();
    }
    if (field && field->hasFocus())
        leaveFieldAndReturnFocus(field);
    if (currentScreen)
        FieldTable::runAfterCodesLoaded(currentScreen, then);
    else
        then();
}

void MiddleContent::showHistoryEntry(HistoryEntry entry)
{
    ProgressView loadingBox; // hidden when this function returns
    const bool mustCreateScreen = !screensByKey.contains(entry.key);
    if (mustCreateScreen) {
        loadingBox.setText(Language::text("basic:module_loading"));
        loadingBox.show();
    }
    const auto trayItem = entry.data.value<TrayData>(); // without an id if the data isn't from the tray
    auto *openedScreen = findOrCreateScreen(entry.key, trayItem.id);
    currentScreen = openedScreen;
    runCatchingErrors([&] { openedScreen->dealWithData(entry.data); });
    // dealWithData() may have opened another screen.
    if (currentScreen == openedScreen)
        setCurrentWidget(openedScreen);
    Q_EMIT navigationAvailabilityChanged();
    // Called after the current event, in case that nothing else has set the focus by then.
    QMetaObject::invokeMethod(
        openedScreen,
        [this, openedScreen, list = entry.listToFocusOnReturn] { focusListOrFirstField(openedScreen, list); },
        Qt::QueuedConnection);
}

// The button that opened the screen had the focus and may be gone now. Without a focused widget, the window gets no key
// presses.
void MiddleContent::focusListOrFirstField(HistroyClient *openedScreen, QWidget *listToFocusOnReturn)
{
    if (currentScreen != openedScreen || Popup::isCoveredByModalPopup(openedScreen))
        return;
    const auto *focused = window()->focusWidget();
    const bool hasVisibleFocus = focused && focused->isVisible();
    // If the user has gone back to a list, the list gets the focus, so that they can continue at the last row. If a
    // search field already has the focus, it keeps it.
    const bool isTextFieldFocused = hasVisibleFocus && isTextField(focused);
    if (listToFocusOnReturn && listToFocusOnReturn->isVisible() && !isTextFieldFocused)
        return listToFocusOnReturn->setFocus(Qt::OtherFocusReason);
    if (hasVisibleFocus)
        return;
    if (auto *firstWidget = findWidgetToFocusFirst(openedScreen))
        firstWidget->setFocus(withoutOpeningList);
}

void MiddleContent::moveInHistory(int step)
{
    if (historyPosition + step < 0 || historyPosition + step >= history.size())
        return;
    closeCurrentScreen();
    historyPosition += step;
    showHistoryEntry(history[historyPosition]);
}

void MiddleContent::backward()
{
    leaveCurrentScreen([this] { moveInHistory(-1); });
}

void MiddleContent::forward()
{
    leaveCurrentScreen([this] { moveInHistory(1); });
}

// Unlike backward(), doesn't ask about unsaved data, and the user can't go forward to the closed screen again.
void MiddleContent::pop()
{
    moveInHistory(-1);
    history.resize(historyPosition + 1);
    Q_EMIT navigationAvailabilityChanged();
}

void MiddleContent::replaceCurrentScreen(const QString &key, const QVariant &data)
{
    const bool isPreviousScreen = historyPosition > 0 && history[historyPosition - 1].key == key;
    if (isPreviousScreen && !data.isValid())
        return pop();
    closeCurrentScreen();
    history.resize(historyPosition); // also removes the current entry; the new one takes its position
    history.append({key, data});
    showHistoryEntry(history.last());
}

void MiddleContent::refresh()
{
    if (!currentScreen)
        return;
    auto *screen = currentScreen;
    const Callback<> refreshScreen{screen, [screen] { screen->refresh(); }};
    const Callback<> confirmThenRefresh{screen, [=] { UnsavedChanges::confirmLeave(screen, refreshScreen); }};
    commitFocusedField(confirmThenRefresh);
}

// Hides the current screen and clears the history. Unlike closeCurrentScreen(), doesn't store the screen's state.
void MiddleContent::unloadClient()
{
    setCurrentIndex(emptyPageIndex);
    currentScreen = nullptr;
    history.clear();
    historyPosition = -1;
    Q_EMIT navigationAvailabilityChanged();
}

namespace Views {

void openClient(const QString &key, const QVariant &data)
{
    if (screenContainer)
        screenContainer->openView(key, data);
}

bool hasScreen(const QString &key) { return screenContainer && screenContainer->isScreenImplemented(key); }

QLatin1String screenPreferredByHotel(QLatin1String screen)
{
    QLatin1String onePageScreen;
    if (screen == CLIENT_MASTER)
        onePageScreen = CLIENT_SIMPLE_MASTER;
    else if (screen == CLIENT_RESRV)
        onePageScreen = CLIENT_SIMPLE_RESRV;
    else
        return screen;
    const bool usesOnePageScreen = hasScreen(onePageScreen) && isOptionOn("reserve", "resrveSimple");
    return usesOnePageScreen ? onePageScreen : screen;
}

MiddleContent *middleContent() { return screenContainer; }

} // namespace Views
