#include "screens/stay/record/stay_screen.h"

#include "app/rights.h"
#include "hotel/calls/pending_request.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/stay/front_desk.h"
#include "hotel/stay/stay_desk.h"
#include "hotel/stay/stay_text.h"
#include "remote/call_context.h"
#include "screens/stay/saving/stay_merge.h"
#include "ui/forms/field_error.h"
#include "ui/forms/field_table.h"
#include "ui/forms/layout.h"
#include "ui/forms/unsaved_changes.h"
#include "ui/input/shortcut.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>

namespace {

constexpr auto keepTextSelection = Qt::PopupFocusReason; // a text field keeps its selection then

// The number in the tray for the next new record that has neither a room nor a name.
int nextNewRecordLabelNumber = 0;

const TrayData *findTrayItem(Num id)
{
    const auto &items = TrayManager::getInstance().trayStack();
    const auto found =
        std::find_if(items.begin(), items.end(), [id](const TrayData &item) { return id.hasValue() && item.id == id; });
    return found == items.end() ? nullptr : &*found;
}

// `trayItem` is the stay's current item, or null if it isn't in the tray yet.
QString trayItemLabel(const FMasterDto &stay, const TrayData *trayItem)
{
    if (!stay.masterBase.rmno.isEmpty())
        return stay.masterBase.rmno;
    if (!stay.masterGuest.name.isEmpty())
        return stay.masterGuest.name;
    const auto newRecordPrefix = Language::text("add_label"); // a number follows, for example "Add3"
    const bool isAlreadyNumbered = trayItem && trayItem->label.startsWith(newRecordPrefix);
    if (isAlreadyNumbered)
        return trayItem->label;
    const int number = nextNewRecordLabelNumber;
    ++nextNewRecordLabelNumber;
    return newRecordPrefix + QString::number(number);
}

} // namespace

StayScreen::StayScreen(const ScreenConfiguration &configuration)
    : stepContainer(new StepContainer(this))
    , saveBtn(createPushButton("save", this, [this] { saveRecordAndForms(); }))
    , closeBtn(createPushButton("close_label", this, [this] { requestClose(); }))
    , screenConfiguration(configuration)
    , title(new QLabel)
    , statusMessageLabel(new QLabel)
{
    setStyleClass(title, "title");
    setStyleClass(statusMessageLabel, "good");
    constexpr bool isBold = true;
    statusMessageLabel->setFont(Theme::font(Theme::Title, isBold));
    statusMessageLabel->setIndent(Theme::size(24));
    setRefreshButtonEnabled(true);
    saveBtn->setDefault(true);
    showShortcutInToolTip(saveBtn, Qt::ALT | Qt::Key_S);
    bindShortcut(this, Qt::ALT | Qt::Key_S, [this] {
        if (!saveBtn->isVisible())
            return TypeAhead::reportUnavailableAction(saveBtn->text());
        saveBtn->setFocus(Qt::ShortcutFocusReason); // commits the field that is being edited
        saveBtn->click();
    });
}

void StayScreen::setPages(const QList<StepPageDefinition> &allPages, const QList<QPushButton *> &buttons)
{
    pages = allPages;
    QList<Step *> steps;
    for (const auto &page : allPages) {
        if (!page.step)
            continue;
        page.step->stepName = page.name;
        page.step->setTitleKey(page.title);
        steps.append(page.step);
        bindShortcut(this, QKeySequence(Qt::ALT | Qt::Key(page.key)),
                     [this, name = page.name] { goToStepIfEarlierStepsValid(name); });
    }
    stepContainer->setSteps(steps);

    auto *summaryArea = createSummaryArea();
    auto *buttonBar = new QHBoxLayout;
    buttonBar->addStretch();
    for (auto *button : buttons)
        buttonBar->addWidget(button);
    Column{Row{title, statusMessageLabel, stretch}, {Row{{stepContainer, 1}, summaryArea}, 1}, buttonBar}.attachTo(
        this);

    connect(stepContainer, &StepContainer::currentStepChanged, statusMessageLabel, &QLabel::clear);
    keepSummaryOfShownStepVisible(summaryArea);
    connectToStay();
}

QScrollArea *StayScreen::createSummaryArea()
{
    auto *summaries = new QWidget;
    auto *summaryColumn = new QVBoxLayout(summaries);
    summaryColumn->setContentsMargins(0, 0, 0, 0);
    for (const auto &page : std::as_const(pages)) {
        if (!page.summaryPanel)
            continue;
        page.summaryPanel->stepName = page.name;
        page.summaryPanel->setTitleKey(page.title);
        stepContainer->addSummaryPanel(page.summaryPanel);
        summaryColumn->addWidget(page.summaryPanel);
    }
    const bool hasSummaries = summaryColumn->count() > 0;
    summaryColumn->addStretch();
    auto *summaryArea = makeScrollArea(summaries, this);
    summaryArea->setFixedWidth(Theme::size(270));
    if (!hasSummaries)
        summaryArea->hide();
    return summaryArea;
}

void StayScreen::keepSummaryOfShownStepVisible(QScrollArea *summaryArea)
{
    const auto scrollToSummary = [this, summaryArea] {
        for (const auto &page : std::as_const(pages))
            if (page.summaryPanel && page.name == stepContainer->selectedStepName())
                summaryArea->ensureWidgetVisible(page.summaryPanel, 0, 0);
    };
    // Queued, so that the summaries have their new positions.
    connect(stepContainer, &StepContainer::currentStepChanged, summaryArea, scrollToSummary, Qt::QueuedConnection);
    // Scrolls again when the server's replies add lines to the summaries above.
    connect(summaryArea->verticalScrollBar(), &QScrollBar::rangeChanged, summaryArea, scrollToSummary,
            Qt::QueuedConnection);
}

void StayScreen::connectToStay()
{
    connect(&stay, &ShownStay::statusMessageRequested, this, &StayScreen::showStatusMessage);
    connect(&stay, &ShownStay::balanceUpdated, this, [this](Money balance) {
        latestBalance = balance;
        showTitle();
    });
    connect(&stay, &ShownStay::recordChanged, this, &StayScreen::showTitle);
    connect(&stay, &ShownStay::mergeWithServerVersionRequested, this, &StayScreen::mergeWithServerVersion);
    callNowAndOnLanguageChange(this, [this] { showTitle(); });
    connect(&stay, &ShownStay::recordReplaced, this, [this] {
        const bool isThisScreenOpen = openFlag(); // a late reply can arrive after the user has left it
        if (isThisScreenOpen)
            screenConfiguration.globalOpenStayRecord = stay.editedRecord();
        fetchMainGuestName();
        for (const auto &page : std::as_const(pages)) {
            if (page.step)
                page.step->setPageValues();
            if (page.summaryPanel)
                page.summaryPanel->setPageValues();
        }
    });
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        for (const auto &page : std::as_const(pages))
            if (page.summaryPanel)
                page.summaryPanel->setPageValues();
    });
    // Queued, because one reply causes several changes.
    connect(&stay, &ShownStay::recordChanged, this, &StayScreen::updateTrayItemIfScreenClosed, Qt::QueuedConnection);
    connect(&stay, &ShownStay::stepRequested, stepContainer, &StepContainer::setSelected);
}

void StayScreen::mergeWithServerVersion(FMasterDto current, const Fault &failedSave)
{
    const bool isSaveRefused = failedSave.kind == Fault::Business && !failedSave.isUserInformed &&
                               !PendingRequest::isOutcomeUnknown(failedSave);
    // The user may already be typing a correction. The reload must not overwrite it.
    if (isSaveRefused && !StayDesk::hasEnded(current))
        return;
    getStepValues(); // writes the fields into the record
    current.selectedStepName = stepContainer->selectedStepName();
    // Keeps the serial number of an edited record, because the reply to a running save finds the record by this number.
    if (stay.hasUnsavedEdits())
        current.serialVersionUID = stay->localId();
    // The user has turned `loaded` into `edited`, and colleagues have turned it into `current`.
    const auto edited = *stay, loaded = stay.loadedRecord();
    const auto preferred = mergePreferenceAfterFailedSave(failedSave);
    const auto merged = StayDesk::mergeUserEdits(current, edited, loaded, preferred);
    // If the user's values are kept, the next save has to find the conflicts with the colleague's values again.
    const auto baseVersion =
        preferred == MergePreference::Mine ? StayDesk::createBaseForNextMerge(current, edited, loaded) : current;
    showRecord(merged, baseVersion);
    // After a refused save, the user has already read that the guest has left, or that the stay was cancelled.
    if (!failedSave.isUserInformed && !isSaveRefused)
        reportLostEdits(edited, loaded, current, merged);
}

void StayScreen::reportLostEdits(FMasterDto edited, FMasterDto loaded, const FMasterDto &current,
                                 const FMasterDto &merged)
{
    StayDesk::prepareReplacedGuestsForMerge(edited, loaded, current); // adjusts both copies
    const auto error = lostEditsError(findEditedFields(edited, loaded), merged);
    if (error.isEmpty())
        return;
    const auto showToastIfEditsRemain = [this](TheAlert::Button) {
        if (stay.hasUnsavedEdits()) // the edits that weren't lost still have to be saved
            showNotSavedToast();
    };
    TheAlert::showThen(error, {contextWhileOpen(), showToastIfEditsRemain});
}

void StayScreen::updateTrayItemIfScreenClosed()
{
    const bool isThisScreenOpen = openFlag();
    if (isThisScreenOpen)
        return;
    const bool isTrayItemOutdated = *stay != lastTrayRecord;
    if (isTrayItemOutdated && findOwnTrayItemIfUnchanged())
        updateTrayItem();
}

void StayScreen::showStatusMessage(const QString &text) { statusMessageLabel->setText(text); }

void StayScreen::showSaveResult(const QString &text)
{
    QStringList messages{text};
    for (const auto &page : std::as_const(pages))
        if (page.step)
            messages << page.step->enteredDepositNotTakenWarning();
    messages.removeAll(QString()); // steps without a warning
    showStatusMessage(messages.join(u' '));
}

void StayScreen::saveRecordAndForms()
{
    showStatusMessage({}); // an old success message must not stay beside a new error
    // A step can contain small forms that are saved separately, such as one for a wake-up call.
    const bool hasOpenForm = UnsavedChanges::find(this, UnsavedChanges::BeforeSaving);
    const auto saveUnlessOnlyFormEdited = [this, hasOpenForm] {
        if (hasOpenForm) {
            getStepValues();
            if (!stay.hasUnsavedEdits()) // the form is saved already
                return;
        }
        save();
    };
    UnsavedChanges::confirmLeave(this, {contextWhileOpen(), saveUnlessOnlyFormEdited}, UnsavedChanges::BeforeSaving);
}

void StayScreen::reloadAfterFailedSave(const Fault &fault)
{
    if (PendingRequest::isAlreadyProcessedFault(fault))
        return fetchAndShowSavedVersion();
    if (stay->isNew() || !needsReloadAfterFault(fault))
        return;
    const IgnoreFailuresScope backgroundCallScope;
    const Callback<FMasterDto> noFurtherStep;
    stay.fetchAndMerge(noFurtherStep, fault);
}

void StayScreen::fetchAndShowSavedVersion()
{
    const auto showSaved = [this, step = stay->selectedStepName](std::optional<FMasterDto> saved) {
        if (!saved)
            return;
        TrayManager::getInstance().removeTray(trayItemId(*stay));
        saved->selectedStepName = step;
        showRecord(*saved);
    };
    StayDesk::fetchSavedVersion(*stay, {contextWhileOpen(), latestStayRequest(showSaved)});
}

void StayScreen::setSaveButtonDisabled(bool isDisabled)
{
    // Moves the focus first, because a disabled button would pass it to another one, which the next Enter would
    // press.
    if (isDisabled && saveBtn->hasFocus())
        stepContainer->restoreStepFocus(keepTextSelection);
    saveBtn->setEnabled(!isDisabled);
}

void StayScreen::showTitle()
{
    auto text = stay->roomAndGuestName();
    const auto &base = stay->masterBase;
    const auto balance = latestBalance.value_or(base.charge - base.pay);
    const bool hasOwnBalance = !stay->isNew() && !stay->isSharer(); // the main guest pays for the room
    if (hasOwnBalance && balance.hasValue()) {
        const auto caption = Language::text("balance_colon");
        const bool includesSpace = caption.endsWith(u'：'); // the wide colon of Chinese texts
        text += "    " + caption + (includesSpace ? "" : " ") + balance.toString();
    }
    // Shows every status except the usual one. Otherwise, a reserved, departed or cancelled stay would look like one
    // in the house.
    const auto usualStatus = stay->isWholeReservation() ? StaySta::RESERVED : StaySta::IN_HOUSE;
    if (!stay->isNew() && base.sta != usualStatus)
        text += "    " + FrontDesk::stayStatusText(QVariant::fromValue(base)).toString();
    // fetchMainGuestName() stores the name in `valueMap`, where sharerNoticeNamingMainGuest() reads it.
    const bool isMainGuestNameKnown = stay->valueMap.contains("mainGuest");
    if (isMainGuestNameKnown)
        text += "    " + MivoUtil::sharerNoticeNamingMainGuest(*stay);
    title->setText(text);
}

void StayScreen::fetchMainGuestName()
{
    if (!stay->isSharer())
        return;
    const auto showMainGuest = [this](const FMasterDto &main) {
        if (main.masterBase.id == stay->masterBase.masterId)
            stay.applyServerChange([&](FMasterDto &record) { record.valueMap["mainGuest"] = main.masterGuest.name; });
    };
    const auto ignoreFailure = [](const Fault &) {};
    const IgnoreFailuresScope backgroundCallScope;
    StayDesk::fetchMainGuestStay(*stay, {this, showMainGuest}, {this, ignoreFailure});
}

void StayScreen::goToStepIfEarlierStepsValid(const QString &requestedStep)
{
    stepContainer->runAfterStepRepliesReceived([this, requestedStep] {
        const bool canOpenStep = !stay->isNew() || enableStepIfEarlierStepsValid(requestedStep);
        if (canOpenStep)
            stepContainer->showAndFocusStep(requestedStep);
    });
}

bool StayScreen::enableStepIfEarlierStepsValid(const QString &requestedStep)
{
    const auto &allSteps = stepContainer->stepContent();
    const auto requiredStepCount = std::min<qsizetype>(screenConfiguration.requiredStepCount, allSteps.size());
    for (auto *step : allSteps.first(requiredStepCount)) {
        if (step->stepName == requestedStep) {
            stepContainer->setEnabled(requestedStep, true);
            return true;
        }
        static_cast<StayScreenStep *>(step)->getPageValues();
        if (!stepContainer->validate(step))
            return false;
    }
    return true; // the requested step comes after the required ones, and isn't enabled here
}

QString StayScreen::memberSearchPurpose() const
{
    for (const auto &page : pages)
        if (page.step && page.name == stepContainer->selectedStepName())
            return page.step->memberSearchPurpose();
    return HistroyClient::memberSearchPurpose();
}

void StayScreen::dealWithData(const QVariant &data)
{
    focusPositionToRestore = {};
    needsReload = false;
    if (data.metaType() == QMetaType::fromType<TrayData>())
        return openTrayItem(data.value<TrayData>());
    FMasterDto record;
    if (!data.isValid()) {
        record = createDefaultRecord();
    } else if (data.metaType() == QMetaType::fromType<MTDetailTransVo>()) {
        const auto request = data.value<MTDetailTransVo>();
        record = request.dataSource;
        record.selectedStepName = request.selectStep;
    } else {
        record = toRecord<FMasterDto>(data);
    }
    lastTrayRecord = {};
    replaceRecord(record);
}

void StayScreen::openTrayItem(TrayData item)
{
    // The item may come from the navigation history, which contains an old copy. The tray knows whether the stay was
    // changed, saved or discarded since.
    const auto *trayItem = findTrayItem(item.id);
    const bool isInTray = trayItem;
    if (isInTray)
        item = *trayItem;
    focusPositionToRestore = lastFocusPositionByTrayItemId.value(item.id.toString());
    const bool isStillInForm = item.id.hasValue() && item.id == unsavedRecordTrayId();
    if (isStillInForm)
        return;
    auto record = toRecord<FMasterDto>(item.data);
    record.selectedStepName = item.currentStep;
    const bool hasUnsavedEdits = isInTray && !item.isSaved;
    std::optional<FMasterDto> baseVersion; // the server's version that the user has edited
    if (hasUnsavedEdits && item.loaded.isValid())
        baseVersion = toRecord<FMasterDto>(item.loaded);
    needsReload = !hasUnsavedEdits && !record.isNew();
    const bool isDiscardedNewRecord = !isInTray && record.isNew();
    if (isDiscardedNewRecord)
        record = createDefaultRecord();
    lastTrayRecord = {};
    const int guestOrBlockIndex = item.shownPart;
    replaceRecord(record, baseVersion, guestOrBlockIndex);
}

void StayScreen::replaceRecord(const FMasterDto &record, const std::optional<FMasterDto> &baseVersion,
                               int guestOrBlockIndex)
{
    stay.replaceRecord(record, baseVersion);
    // Selects the step before the screen is visible. Otherwise, the step of the previous record would open again.
    showTitleAndRequestedStep();
    showGuestOrBlockAtIndex(guestOrBlockIndex);
}

int StayScreen::shownGuestOrBlockIndex(const FMasterDto &record) const
{
    int guestOrBlockIndex = 0; // which the steps without a list of guests or blocks also return
    for (const auto &page : pages)
        if (page.step)
            guestOrBlockIndex = std::max(guestOrBlockIndex, page.step->shownGuestOrBlockIndex(record));
    return guestOrBlockIndex;
}

void StayScreen::showGuestOrBlockAtIndex(int guestOrBlockIndex)
{
    for (const auto &page : std::as_const(pages))
        if (page.step)
            page.step->showGuestOrBlockAtIndex(guestOrBlockIndex);
}

void StayScreen::showTitleAndRequestedStep()
{
    showStatusMessage({});
    latestBalance.reset();
    showTitle();
    wasFormClosedWithoutEdits = false;
    setPageStatus();
    enableSteps();
    const auto requestedIndex = findRequestedStepIndex();
    const bool isStepRequested = requestedIndex >= 0;
    stepContainer->setSelected(isStepRequested ? stepContainer->stepContent()[requestedIndex]->stepName
                                               : initialStepName());
}

void StayScreen::opened()
{
    screenConfiguration.globalOpenStayRecord = stay.editedRecord();
    const auto &refreshEvent =
        screenConfiguration.isResrv ? EventTypes::RESRV_REFRESH_RESRV : EventTypes::MASTER_REFRESH;
    EventLocator::listen(refreshEvent, contextWhileOpen(), [this](const QString &step) {
        stepContainer->setSelected(step);
        refresh();
    });
    setSaveButtonDisabled(false); // a reply that has arrived while the screen was closed doesn't enable it
    const bool hasScreenFocus = isAncestorOf(window()->focusWidget()); // the user may already be typing in a field
    if (!hasScreenFocus)
        stepContainer->restoreStepFocus(Qt::TabFocusReason);
    const auto focusPosition = std::exchange(focusPositionToRestore, {});
    restoreFocus(focusPosition); // does nothing unless the user comes back to an earlier record
    if (needsReload)
        return discardEditsAndReload();
    if (stay->isNew())
        return;
    const auto *trayItem = findTrayItem(trayItemId(*stay));
    const bool areEditsOnlyInTray = trayItem && !trayItem->isSaved && !stay.hasUnsavedEdits();
    if (areEditsOnlyInTray)
        askToRestoreUnsavedEdits(*trayItem);
    else
        updateTrayItem(); // the tray also lists the open record if it has no edits
}

void StayScreen::restoreFocus(const FocusPosition &position)
{
    const bool isTextField = position.textSelection.start >= 0;
    const bool canTakeFocus = position.field && position.field->isVisible() && position.field->isEnabled();
    if (!isTextField || !canTakeFocus)
        return;
    if (auto *focusedField = window()->focusWidget())
        focusedField->clearFocus(); // closes the field's drop-down list
    position.field->setFocus(keepTextSelection);
    position.textSelection.restore(position.field);
}

void StayScreen::askToRestoreUnsavedEdits(const TrayData &trayItem)
{
    const auto handleAnswer = [this, trayItem](TheAlert::Button pressed) {
        constexpr auto continueEdits = TheAlert::YES, discardEdits = TheAlert::NO;
        if (pressed == continueEdits) {
            const auto screenOfEdits = TrayManager::screenFor(trayItem); // may be another screen than this one
            container()->replaceCurrentScreen(screenOfEdits, QVariant::fromValue(trayItem));
        } else if (pressed == discardEdits) {
            TrayManager::getInstance().removeTray(trayItem.id);
            updateTrayItem();
        } else { // Esc must not discard anything
            container()->pop();
        }
    };
    TheAlert::ask(Language::text("stay_unsaved_found"), TheAlert::YES | TheAlert::NO | TheAlert::CANCEL,
                  {contextWhileOpen(), handleAnswer}, {.defaultButtonFlag = TheAlert::YES});
}

// Reads the name of the step from the loaded record, because each step that opens writes its own name into the current
// one.
qsizetype StayScreen::findRequestedStepIndex() const
{
    const auto &allSteps = stepContainer->stepContent();
    const auto requestedStep = std::find_if(allSteps.begin(), allSteps.end(), [this](const Step *step) {
        return step->stepName == stay.loadedRecord().selectedStepName;
    });
    return requestedStep == allSteps.end() ? -1 : requestedStep - allSteps.begin();
}

void StayScreen::enableSteps()
{
    const auto &allSteps = stepContainer->stepContent();
    // A new stay from the tray opens on the step that the user had reached. The steps before it are enabled, too.
    const auto lastEnabledStep = std::max<qsizetype>(0, findRequestedStepIndex());
    for (qsizetype i = 0; i < allSteps.size(); ++i)
        stepContainer->setEnabled(allSteps[i]->stepName, !stay->isNew() || i <= lastEnabledStep);
    for (const auto &page : std::as_const(pages))
        if (!page.step) // the page only has a summary
            page.summaryPanel->setEnabled(!stay->isNew());
}

void StayScreen::closed()
{
    latestStayRequest.discardPending();
    updateTrayItem();
    Q_EMIT stay.screenClosed();
    screenConfiguration.globalOpenStayRecord = nullptr;
}

void StayScreen::updateTrayItem()
{
    getStepValues();
    const bool hasChanges = stay.hasUnsavedEdits();
    const bool wasInTray = stay->isTray; // then a new form isn't empty, even without edits since it was reopened
    const bool isEmptyNewForm = stay->isNew() && !hasChanges && !wasInTray;
    if (StayDesk::isReadOnly(*stay) || isEmptyNewForm)
        return;
    const bool isSaved = !stay->isNew() && !hasChanges;
    const auto *trayItem = findTrayItem(trayItemId(*stay));
    const bool areEditsOnlyInTray = isSaved && trayItem && !trayItem->isSaved;
    if (areEditsOnlyInTray) // the shown record must not replace them
        return;
    if (isSaved && wasFormClosedWithoutEdits) { // the user has pressed "Close", and doesn't need the stay any more
        TrayManager::getInstance().removeTray(trayItemId(*stay));
        return;
    }
    stay->isTray = true;
    stay->selectedStepName = stepContainer->selectedStepName();
    auto item = createTrayItem();
    if (!stay->isNew())
        item.loaded = QVariant::fromValue(stay.loadedRecord());
    item.label = trayItemLabel(*stay, trayItem);
    item.screen = screenConfiguration.key;
    item.isResrv = screenConfiguration.isResrv;
    item.isSaved = isSaved;
    auto &tray = TrayManager::getInstance();
    const bool isThisScreenOpen = openFlag();
    if (isThisScreenOpen || !trayItem)
        tray.addTray(item); // moves it to the first place
    else
        tray.updateItem(item); // leaves it in its place
    lastTrayRecord = *stay;
}

TrayData StayScreen::createTrayItem()
{
    TrayData item;
    item.id = trayItemId(*stay);
    item.data = QVariant::fromValue(*stay);
    item.currentStep = stepContainer->selectedStepName();
    item.shownPart = shownGuestOrBlockIndex(*stay);
    return item;
}

const TrayData *StayScreen::findOwnTrayItemIfUnchanged() const
{
    const auto record = stay.editedRecord();
    const auto *trayItem = findTrayItem(trayItemId(*record));
    const bool isUnchanged = trayItem && toRecord<FMasterDto>(trayItem->data) == lastTrayRecord;
    return isUnchanged ? trayItem : nullptr;
}

Num StayScreen::unsavedRecordTrayId() const
{
    const auto *trayItem = findOwnTrayItemIfUnchanged();
    return trayItem && !trayItem->isSaved ? trayItem->id : Num();
}

QVariant StayScreen::returnHistroyData()
{
    updateTrayItem();
    // Returns a read-only stay as a tray item, because such an item is reloaded when the user comes back. A cancelled
    // stay may have been restored by then.
    if (StayDesk::isReadOnly(*stay))
        return QVariant::fromValue(createTrayItem());
    const auto *trayItem = findTrayItem(trayItemId(*stay));
    return trayItem ? QVariant::fromValue(*trayItem) : QVariant::fromValue(*stay);
}

QVariant StayScreen::dataForOtherScreen(const QString &step)
{
    getStepValues();
    if (stay.hasUnsavedEdits())
        return returnHistroyData();
    auto record = *stay;
    record.selectedStepName = step;
    return QVariant::fromValue(record);
}

void StayScreen::refresh()
{
    setSaveButtonDisabled(false);
    updateTrayItem();
    if (stay->isNew())
        return;
    const bool hasInput = stay.hasUnsavedEdits() || !findInputError(this).isEmpty();
    if (StayDesk::isReadOnly(*stay) || !hasInput)
        return discardEditsAndReload();
    constexpr auto discardLabel = "tray_give_up";
    askSaveOrDiscard(discardLabel, [this] {
        TrayManager::getInstance().removeTray(trayItemId(*stay));
        discardEditsAndReload();
    });
}

void StayScreen::askSaveOrDiscard(const char *discardTextKey, const std::function<void()> &discard)
{
    constexpr auto saveButton = TheAlert::YES, discardButton = TheAlert::NO;
    const auto handleAnswer = [this, discard](TheAlert::Button pressed) {
        if (pressed == saveButton)
            save();
        else if (pressed == discardButton)
            discard();
    };
    TheAlert::ask(Language::text("content_modify_not_save"), saveButton | discardButton | TheAlert::CANCEL,
                  {contextWhileOpen(), handleAnswer},
                  {.defaultButtonFlag = saveButton,
                   .cancelLabel = Language::text("cancelLabel"),
                   .yesLabel = Language::text("save"),
                   .noLabel = Language::text(discardTextKey)});
}

void StayScreen::discardEditsAndReload()
{
    const auto showLoaded = [this, step = stay->selectedStepName](std::optional<FMasterDto> record) {
        if (!record) {
            TheAlert::show(Language::text("data_error"));
            return;
        }
        record->selectedStepName = step;
        showRecord(*record);
    };
    StayDesk::load(stay->masterBase.id, stay->isHistory(), {contextWhileOpen(), latestStayRequest(showLoaded)});
}

void StayScreen::showRecord(const FMasterDto &record, const std::optional<FMasterDto> &baseVersion)
{
    replaceRecord(record, baseVersion, shownGuestOrBlockIndex(record));
}

void StayScreen::getStepValues()
{
    if (StayDesk::isReadOnly(*stay))
        return;
    for (const auto &page : std::as_const(pages))
        if (page.step)
            page.step->getPageValues();
}

void StayScreen::setPageStatus() { saveBtn->setVisible(!StayDesk::isReadOnly(*stay)); }

void StayScreen::confirmLeave(const Callback<> &proceed)
{
    const bool hasOpenForm = UnsavedChanges::find(this);
    if (hasOpenForm) {
        // The form is saved or discarded by then, so the next call only asks about deposits.
        const auto askAboutDeposits = [this, proceed] { confirmLeave(proceed); };
        return UnsavedChanges::confirmLeave(this, {contextWhileOpen(), askAboutDeposits});
    }
    for (const auto &page : std::as_const(pages)) {
        const auto warning = page.step ? page.step->enteredDepositNotTakenWarning() : QString();
        if (!warning.isEmpty())
            return askToLeaveWithoutDeposit(page.step, warning, proceed);
    }
    auto *field = focusWidget();
    const FocusPosition position{field, SavedTextSelection::ofSelectionOrCursor(field)};
    lastFocusPositionByTrayItemId[trayItemId(*stay).toString()] = position;
    proceed();
}

void StayScreen::askToLeaveWithoutDeposit(StayScreenStep *depositStep, const QString &warning,
                                          const Callback<> &proceed)
{
    stepContainer->setSelected(depositStep->stepName);
    const auto handleAnswer = [this, proceed, depositStep](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            return proceed();
        // The user may have pressed Enter repeatedly, and the first key press has answered this question. The others
        // must not take the deposit.
        const bool hasMovedFocus = depositStep->focusPreferredInitialField();
        if (!hasMovedFocus)
            stepContainer->restoreStepFocus(Qt::TabFocusReason);
        TypeAhead::requireReading(this);
    };
    TheAlert::ask(warning + u'\n' + Language::text("leave_anyway"), TheAlert::YES | TheAlert::NO,
                  {contextWhileOpen(), handleAnswer}, {.defaultButtonFlag = TheAlert::NO});
}

void StayScreen::requestClose()
{
    if (StayDesk::isReadOnly(*stay))
        return leaveScreenWithoutAsking();
    getStepValues();
    confirmLeave({contextWhileOpen(), [this] { offerSaveThenLeave(); }});
}

void StayScreen::leaveScreenWithoutAsking() { container()->pop(); }

void StayScreen::leaveToRoomBoard()
{
    if (UserManager::hasRights("rsv!map"))
        container()->replaceCurrentScreen(StaticConst::CLIENT_ROOM);
    else
        StayScreen::leaveScreenWithoutAsking(); // not the overriding function, which may call this one
}

void StayScreen::offerSaveThenLeave()
{
    wasFormClosedWithoutEdits = !stay.hasUnsavedEdits() && findInputError(this).isEmpty();
    if (wasFormClosedWithoutEdits)
        return leaveScreenWithoutAsking();
    askSaveOrDiscard("close_label", [this] { leaveScreenWithoutAsking(); });
}
