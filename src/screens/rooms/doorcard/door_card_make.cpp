#include "screens/rooms/doorcard/door_card_make.h"

#include "app/records/action_views.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/options.h"
#include "screens/rooms/doorcard/card_log.h"
#include "screens/rooms/doorcard/door_card_owner_window.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/field_error.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/grids/grid.h"
#include "ui/input/queued_click.h"
#include "ui/input/shortcut.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

namespace {

DoubleDateField *createValidityField(QWidget *parent)
{
    auto *field = new DoubleDateField(parent);
    field->setFormatString(DateUtils::dateAndTimeMask);
    return field;
}

GridColumn createValidityStartColumn()
{
    GridColumn column{"arr", "door_card_begin_date", 135, GridColumn::Text, DateUtils::dateAndTimeMask};
    column.createEditor = [](QWidget *parent, const QVariant &) { return createValidityField(parent); };
    return column;
}

// The user can't select a day after the departure.
GridColumn createValidityEndColumn()
{
    GridColumn column{"dep", "door_card_end_date", 135, GridColumn::Text, DateUtils::dateAndTimeMask};
    column.createEditor = [](QWidget *parent, const QVariant &row) {
        auto *field = createValidityField(parent);
        field->selectableRange = {value(row, "arr").toDate(), value(row, "masterDep").toDate()};
        return field;
    };
    return column;
}

GridColumn createNightsColumn()
{
    return {.title = "check_in_nights", .width = 65, .text = [](const QVariant &row) {
                return DateUtils::dayDifference(value(row, "arr").toDateTime(), value(row, "dep").toDateTime());
            }};
}

// A limit of 0 means that the number of cards is unlimited.
GridColumn createCardsToMakeColumn(int limit)
{
    GridColumn column{"adult", "card_count_gridColumn", 60}; // number of cards to make, which has no field of its own
    column.createEditor = [limit](QWidget *parent, const QVariant &) {
        const int maxCards = limit > 0 ? limit : 99; // the field needs a maximum in any case
        auto *field = new CusNumericStepper(1, maxCards, parent);
        field->setButtonSymbols(QSpinBox::NoButtons); // the column is too narrow for the buttons
        return field;
    };
    return column;
}

struct CardActionContext
{
    const DoorCardSettings &cardSettings;
    std::optional<DoorcardMakeDto> card; // the selected card
};

// Shows a text while the encoder is busy. The user can continue in the window meanwhile.
void bindLabelToEncoderBusyState(QLabel *encoderStateLabel, DoorCardManager *manager)
{
    const auto updateText = [=] {
        encoderStateLabel->setText(manager->encoder.isBusy() ? Language::text("encoder_works") : QString());
    };
    QObject::connect(&manager->encoder, &CardEncoder::busyChanged, encoderStateLabel, updateText);
    updateText();
}

using CardTimesCallback = std::function<void(const DoorcardMakeDto &card)>;

// Returns the function that handles the OK button of a form for the times of a card.
auto createCardTimesSubmitHandler(const char *endBeforeStartError, const CardTimesCallback &applyTimes)
{
    return [=](const DoorcardMakeDto &card, const CompletionHandler &done) {
        const bool areBothTimesKnown = card.arr.isValid() && card.dep.isValid();
        if (areBothTimesKnown && card.arr > card.dep) {
            TheAlert::show(Language::text(endBeforeStartError));
            return; // the form stays open
        }
        done(); // closes the form
        applyTimes(card);
    };
}

QPushButton *createAddHoursButton(const char *caption, DateTimeField *field, int hours)
{
    auto *button =
        createPushButton(caption, field, [=] { field->setSelectedDate(field->selectedDate().addSecs(hours * 3600)); });
    allowRepeatedClicks(button);
    return button;
}

QString encoderDescription(const DoorCardManager *manager)
{
    const auto &address = manager->encoder.directConnectionAddress;
    return address ? Language::text("door_card_encoder", manager->encoderName, address->host) : QString();
}

// Returns a text that says how long the cards are valid before the arrival and after the departure.
QString extraValidityText(const DoorCardSettings &settings)
{
    const int minutesBefore = settings.validMinutesBeforeArrival.value_or(0),
              minutesAfter = settings.validMinutesAfterDeparture.value_or(0);
    if (!minutesBefore && !minutesAfter)
        return {};
    if (!minutesBefore)
        return Language::text("remark_text2", minutesAfter); // "Card ends after the stay by: 30 min"
    // "Card starts before the stay by: 30 min". The last text adds ", and ends after it by: 30 min".
    const auto textBefore =
        Language::text("compare_with_reg_form") + QString::number(minutesBefore) + Language::text("minute");
    return minutesAfter ? Language::text("remark_text1", textBefore, minutesAfter) : textBefore;
}

DoorCardManager::Answer answerForPressedButton(TheAlert::Button pressed)
{
    if (pressed == TheAlert::YES || pressed == TheAlert::OK)
        return DoorCardManager::Yes;
    return pressed == TheAlert::NO ? DoorCardManager::No : DoorCardManager::Cancel;
}

void showDoorCardPrompt(const DoorCardManager::Prompt &prompt, const DoorCardManager::UserAnswerHandler &handleAnswer)
{
    const std::pair<TheAlert::Button, QString> buttonLabels[] = {
        {TheAlert::YES, prompt.yesLabel}, {TheAlert::NO, prompt.noLabel}, {TheAlert::CANCEL, prompt.cancelLabel}};
    TheAlert::Buttons buttons;
    for (const auto &[button, label] : buttonLabels)
        if (!label.isEmpty())
            buttons |= button;
    const bool isQuestion = bool(buttons); // a message has only an OK button
    const auto passAnswer = [handleAnswer](TheAlert::Button pressed) { handleAnswer(answerForPressedButton(pressed)); };
    QWidget *const noParent = nullptr;
    TheAlert::show(prompt.text, prompt.title, isQuestion ? buttons : TheAlert::OK, noParent,
                   {UserManager::sessionContext(), passAnswer},
                   {.defaultButtonFlag = isQuestion ? TheAlert::YES : TheAlert::OK,
                    .cancelLabel = prompt.cancelLabel,
                    .yesLabel = prompt.yesLabel,
                    .noLabel = prompt.noLabel});
}

void askForCardOwner(const QList<DoorcardReadMasterDto> &guests,
                     const std::function<void(const DoorcardReadMasterDto &)> &handleGuest)
{
    const QString noNote;
    const auto &room = guests[0].rmno; // all guests are in the same room
    auto *wnd =
        new DoorCardOwnerWindow(Language::text("door_card_choose_guest", room), noNote, {{"okLabel", handleGuest}});
    wnd->open();
    wnd->show(toVariantRows(guests));
}

QTime doorCardTimeFromOption(const char *item, QTime defaultTime)
{
    const auto time = QTime::fromString(SysOptionUtil::getSysOptionByCatalogItem("interface", item), "HH:mm");
    return time.isValid() ? time : defaultTime;
}

// Returns a card for a room without a stay. By default, it is valid from today until tomorrow evening.
DoorcardMakeDto createTemporaryCard(const QString &rmno)
{
    const auto today = DateUtils::localTime().date();
    DoorcardMakeDto card;
    card.rmno = rmno;
    card.id = card.linkId = card.rsvId = 0; // no stay
    card.name = Language::text("temporary_write_card");
    card.arr = dateTimeAt(today, doorCardTimeFromOption("change_arr_time", QTime(0, 0)));
    card.dep = dateTimeAt(today.addDays(1), doorCardTimeFromOption("change_dep_time", QTime(18, 0)));
    return card;
}

void makeTemporaryCard(const DoorcardMakeDto &card)
{
    auto *manager = DoorCardManager::instance();
    manager->loadSettingsAndFindEncoder(
        {manager, [manager, card] { manager->makeCards({card}, {.source = DoorcardMakeDto::QuickCardScreen}); }});
}

// Returns the room numbers and end times of the selected cards that would already have expired.
QStringList listExpiredCards(const QList<DoorcardMakeDto> &rows)
{
    const auto serverNow = DateUtils::serverTime();
    QStringList expiredCards;
    for (const auto &row : rows) {
        const bool isExpired = row.dep.isValid() && row.dep <= serverNow;
        if (row.selected && isExpired)
            expiredCards << row.rmno + "  " + DateUtils::format(row.dep, DateUtils::dateAndTimeMask);
    }
    expiredCards.removeDuplicates();
    return expiredCards;
}

// Finds the row of the guest who has lost the card. If it isn't in the list, takes the first row of the room.
QList<DoorcardMakeDto>::iterator findReplacementRow(QList<DoorcardMakeDto> &rows, const DoorcardMakeDto &lostCard)
{
    const auto rowOfGuest = std::ranges::find_if(
        rows, [&](const DoorcardMakeDto &row) { return row.id == lostCard.id && row.rmno == lostCard.rmno; });
    return rowOfGuest != rows.end() ? rowOfGuest : std::ranges::find(rows, lostCard.rmno, &DoorcardMakeDto::rmno);
}

} // namespace

void installDoorCardPromptHandlers()
{
    DoorCardManager::showMessageOrQuestion = showDoorCardPrompt;
    DoorCardManager::askForCardOwner = askForCardOwner;
}

void DoorCardMake::openForStay(const FMasterDto &stay, OpeningMode mode)
{
    if (!UserManager::checkAuthAndAlert("door!make"))
        return;
    const auto openWindow = [mode](const std::optional<FMasterDto> &current) {
        if (current)
            (new DoorCardMake(DoorCardScope::fromStay(*current), mode))->open();
        else
            TheAlert::show(Language::text("stay_gone"));
    };
    // Loads the stay first. If the user has entered another room without saving it, the card must open the saved room.
    auto *login = UserManager::sessionContext();
    StayDesk::load(stay.masterBase.id, {login, openWindow}, createFaultMessageCallback(login));
}

void DoorCardMake::openForStays(const QList<Num> &stays)
{
    DoorCardScope scope;
    scope.kind = DoorCardScope::SelectedStays;
    for (const auto &stay : stays)
        scope.idsOfSelectedStays.append(stay.toString());
    if (UserManager::checkAuthAndAlert("door!make"))
        (new DoorCardMake(scope, SelectCards))->open();
}

DoorCardMake::DoorCardMake(const DoorCardScope &cardScope, OpeningMode mode)
    : AbstractWnd("door_card_make")
    , includedStays(cardScope)
    , cardManager(DoorCardManager::instance())
    , makesCardAtOnce(mode == MakeRoomCardAtOnce)
    , tabButtons(new SingleChoiceButtonBar)
    , cardGrid(new Grid)
    , extraValidityMinutesLabel(new QLabel)
    , roomAndCardCountsLabel(new QLabel)
    , encoderBusyLabel(new QLabel)
    , lateDepartureButton(new QPushButton)
    , invertChoice(createPushButton("door_card_invert", this, [this] {
        modifyShownCards([](DoorcardMakeDto &row) { row.selected = !row.selected; });
    }))
{
    createCardActions();
    // For guests who leave late: the cards stay valid until that time on their last day.
    connect(lateDepartureButton, &QPushButton::clicked, this, [this] {
        modifyShownCards([this](DoorcardMakeDto &row) {
            row.dep = dateTimeAt(row.dep.date(), cardManager->cardSettings.lateDepartureTime);
        });
    });
    cardGrid->setRowIdentity("uid");
    cardGrid->setMinimumWidth(Theme::size(860));
    cardGrid->setFixedHeight(Theme::size(210));
    connect(tabButtons, &SingleChoiceButtonBar::changedByUser, this, &DoorCardMake::switchToTab);
    // Queued, because this function replaces the rows.
    connect(cardGrid, &Grid::edited, this, &DoorCardMake::handleCardEdited, Qt::QueuedConnection);
    bindLabelToEncoderBusyState(encoderBusyLabel, cardManager);

    auto *markDoorCard = createPushButton("door_card_make", this, [this] { makeSelectedCards(AdditionalCards); });
    bindShortcut(markDoorCard, Qt::ALT | Qt::Key_M);
    setStyleClass(markDoorCard, "primary");
    focusWhenOpened(markDoorCard);
    Column{Row{noMargin, tabButtons, stretch, roomAndCardCountsLabel}, cardGrid,
           Row{noMargin, extraValidityMinutesLabel, stretch, encoderBusyLabel, invertChoice,
               createPushButton("door_card_times", this, [this] { openValidityForm(); }), lateDepartureButton},
           Row{noMargin,
               markDoorCard,
               {new ActionBar(cardActions), 1},
               createPushButton("close_label", this, [this] { dismiss(); })}}
        .attachTo(content());
}

void DoorCardMake::createCardActions()
{
    const auto canRefreshCards = [](const CardActionContext &context) {
        return context.cardSettings.allowsRefreshingExistingCards;
    };
    const auto cancelCardOnEncoder = [this](const CardActionContext &context) {
        if (!cardManager->isBusy())
            cardManager->cancelCard(context.card);
    };
    // Only needed if the encoder is connected through the device gateway.
    const auto lostCardPermission = [](const CardActionContext &context) {
        return QString(context.cardSettings.usesEncoderWithoutGateway ? "" : "sys!noDoorcard");
    };
    const auto guestOfSelectedCard = [](const CardActionContext &context) {
        return CheckUserAuth::AffectedRecords{context.card ? context.card->id.toString() : QString(),
                                              context.card ? context.card->name : QString()};
    };
    const auto canMakeTemporaryCard = [](const CardActionContext &context) {
        return context.cardSettings.allowsCardsWithoutGuest;
    };
    const QList<Action<CardActionContext>> actions{
        {.caption = "door_card_refresh",
         .isShown = canRefreshCards,
         .execute = [this] { makeSelectedCards(ExistingCards); }},
        {.caption = "door_card_read", .shortcut = 'R', .execute = [this] { readCardAndShowOwner(); }},
        {.caption = "door_card_cancel", .shortcut = 'X', .execute = cancelCardOnEncoder},
        {.caption = "door_card_lost",
         .shortcut = 'L',
         .permission = lostCardPermission,
         .allowsSupervisorOverride = true,
         .affectedRecords = guestOfSelectedCard,
         .execute = [this](const CardActionContext &context) { cardManager->cancelLostCard(context.card); }},
        {.caption = "temporary_write_card",
         .shortcut = 'T',
         .isShown = canMakeTemporaryCard,
         .execute = [] { quickdoorcardMake(); }},
        {.caption = "door_card_log",
         .execute = [this] { (new DoorcardLogDiolog(includedStays.id.toString()))->open(); }}};
    cardActions = new ContextActionList<CardActionContext>(this, actions, [this] {
        return CardActionContext{cardManager->cardSettings, selectedCard()};
    });
}

void DoorCardMake::readCardAndShowOwner()
{
    if (!cardManager->isBusy())
        cardManager->readCard(
            {contextWhileOpen(), [this](const DoorCardOwner &owner) { showOwnerOfReadCard(owner, this); }});
}

void DoorCardMake::opened()
{
    const Callback<> closeIfNoEncoder{this, [this] { dismiss(); }};
    cardManager->loadSettingsAndFindEncoder({this, [this] { showAvailableTabs(); }}, closeIfNoEncoder);
}

void DoorCardMake::showAvailableTabs()
{
    const auto &settings = cardManager->cardSettings;
    // The way in which the encoder is connected also decides which tabs and buttons the window offers.
    QStringList captions;
    for (const auto &tab : createDoorCardTabs(settings.usesEncoderWithoutGateway))
        if (tab.isAvailable(includedStays)) {
            availableTabs.append({tab});
            captions.append(tab.caption);
        }
    tabButtons->setTexts(captions);
    cardActions->refresh();
    lateDepartureButton->setVisible(settings.usesEncoderWithoutGateway);
    lateDepartureButton->setText(Language::text("door_card_until", settings.lateDepartureTime.hour()));
    extraValidityMinutesLabel->setText(extraValidityText(settings));
    if (settings.usesEncoderWithoutGateway)
        extraValidityMinutesLabel->setText(encoderDescription(cardManager) + "  " + extraValidityMinutesLabel->text());

    // "tongzhu" is Chinese for sharing a room.
    const bool preselectsSharers = isOptionOn("interface", "doorcard_tongzhu") && !settings.usesEncoderWithoutGateway;
    const int sharersTab = int(captions.indexOf("door_card_sharers")); // -1 if the guest has the room alone
    const int initialTab = preselectsSharers ? std::max(0, sharersTab) : 0;
    tabButtons->setSelectedIndex(initialTab);
    switchToTab(initialTab);
    connectCardManager(); // not earlier, because the connected functions need the tabs
}

void DoorCardMake::connectCardManager()
{
    connect(cardManager, &DoorCardManager::guestCardCountChangedBy, this, &DoorCardMake::updateRowsAfterCardChange);
    connect(cardManager, &DoorCardManager::guestCardCountChangedTo, this, &DoorCardMake::updateCardCountOfGuest);
    connect(cardManager, &DoorCardManager::cardLost, this, &DoorCardMake::prepareReplacementOfLostCard);
    connect(cardManager, &DoorCardManager::guestRoomChangeDetected, this, &DoorCardMake::reloadAllTabs);
    connect(cardManager, &DoorCardManager::roomCardCancelled, this, &DoorCardMake::fetchCardCountsOfRoom);
}

void DoorCardMake::fetchCardCountsOfRoom(const QString &rmno)
{
    for (const auto &row : cardsInGrid()) {
        if (row.rmno != rmno)
            continue;
        const auto updateCount = [this, stayId = row.id](Num cardCount) { updateCardCountOfGuest(stayId, cardCount); };
        DoorcardFacadeService::sumDoorcardByaccnt(row.id, rmno, {this, updateCount});
    }
}

void DoorCardMake::storeEditsOfCurrentTab()
{
    auto &cards = availableTabs[currentTabIndex].cardsToMake;
    const bool areCardsLoaded = cards.has_value();
    if (areCardsLoaded)
        cards = cardsInGrid();
}

void DoorCardMake::showCardsOfCurrentTab()
{
    const auto &loadedCards = availableTabs[currentTabIndex].cardsToMake;
    fillCardGrid(loadedCards.value_or(QList<DoorcardMakeDto>()));
    const bool hasFoundNoCards = loadedCards && loadedCards->isEmpty();
    if (hasFoundNoCards)
        roomAndCardCountsLabel->setText(Language::text("list_nothing_found"));
}

void DoorCardMake::switchToTab(int index)
{
    storeEditsOfCurrentTab();
    currentTabIndex = index;
    const auto &tab = availableTabs[currentTabIndex];
    invertChoice->setVisible(tab.promptsForEachCard); // the tab without prompts has a single card
    QList<GridColumn> columns{{"selected", "sure_take_card", 95, GridColumn::CheckBox},
                              {"rmno", "room_no", 80},
                              {"name", "guest_name", 130},
                              createValidityStartColumn(),
                              createNightsColumn(),
                              createValidityEndColumn(),
                              // True for a new card, which locks out the earlier ones, and false for a copy.
                              {"cardType", "door_card_locks_out", 115, GridColumn::CheckBox},
                              {"num", "door_card_made", 60}};
    if (tab.makesOneCardPerPerson)
        columns.append(createCardsToMakeColumn(cardManager->cardSettings.maxCardsPerCheckedInGuest));
    cardGrid->setColumns(columns);
    showCardsOfCurrentTab();
    const bool isLoaded = tab.cardsToMake.has_value();
    if (isLoaded)
        return;
    const auto handleFetchedCards = [this, index](const QList<DoorcardMakeDto> &fetchedCards) {
        prepareAndShowCards(index, fetchedCards);
    };
    tab.fetchCardsToMake(includedStays, {this, handleFetchedCards});
}

// Sets when each card is valid, and whether it is a copy. Then shows the cards, and also makes them if the window was
// opened for that.
void DoorCardMake::prepareAndShowCards(int tabIndex, const QList<DoorcardMakeDto> &fetchedCards)
{
    auto preparedCards = fetchedCards;
    prepareCardsForMaking(preparedCards, cardManager->cardSettings, DateUtils::serverTime(),
                          cardManager->roomsWithLostCard());
    const auto showCardsAndContinue = [this, tabIndex](const QList<DoorcardMakeDto> &cards) {
        availableTabs[tabIndex].cardsToMake = cards;
        showCardsOfCurrentTab();
        if (!makesCardAtOnce)
            return;
        makesCardAtOnce = false;
        makeSelectedCards(AdditionalCards);
    };
    copyValidityStartFromOriginalCards(preparedCards, cardManager->cardSettings, {this, showCardsAndContinue});
}

QList<DoorcardMakeDto> DoorCardMake::cardsInGrid() const { return cardGrid->rows<DoorcardMakeDto>(); }

void DoorCardMake::fillCardGrid(const QList<DoorcardMakeDto> &cards)
{
    cardGrid->setRows(cards);
    if (!cards.isEmpty() && !cardGrid->selectedItem().isValid())
        cardGrid->selectRow(0);
    const auto counts = countRoomsAndExistingCards(cards);
    roomAndCardCountsLabel->setText(Language::text("door_card_figures", counts.roomCount, counts.existingCardCount));
}

std::optional<DoorcardMakeDto> DoorCardMake::selectedCard() const
{
    const auto row = cardGrid->selectedItem();
    return row.isValid() ? std::optional(toRecord<DoorcardMakeDto>(row)) : std::nullopt;
}

// If the user has made this card the new one of its room, the room's other cards become copies.
void DoorCardMake::handleCardEdited(int row, const QByteArray &editedField)
{
    if (editedField != "cardType")
        return;
    auto rows = cardsInGrid();
    updateCardsAfterEdit(rows, row, cardManager->cardSettings, DateUtils::serverTime());
    fillCardGrid(rows);
    // Some encoders require that copies begin when the original card does. This time has to be fetched first.
    copyValidityStartFromOriginalCards(
        rows, cardManager->cardSettings,
        {this, latestOriginalCardsRequest([this](const QList<DoorcardMakeDto> &cards) { fillCardGrid(cards); })});
}

void DoorCardMake::modifyShownCards(const std::function<void(DoorcardMakeDto &row)> &change)
{
    auto rows = cardsInGrid();
    for (auto &row : rows)
        change(row);
    fillCardGrid(rows);
}

void DoorCardMake::modifyCardsOnAllTabs(const std::function<void(const DoorCardTab &tab, DoorcardMakeDto &row)> &change)
{
    storeEditsOfCurrentTab();
    for (auto &tab : availableTabs)
        if (tab.cardsToMake)
            for (auto &row : *tab.cardsToMake)
                change(tab, row);
    showCardsOfCurrentTab();
}

// Updates the rows after cards were made or cancelled. `addedCards` is negative for cancelled cards. It is 0 if no card
// was made, because the guest already has the maximum number.
void DoorCardMake::updateRowsAfterCardChange(const DoorcardMakeDto &card, int addedCards)
{
    const bool isNewCard = card.isNewCard(), isCardMade = addedCards > 0;
    const bool hasMaximumNumber = addedCards == 0;
    modifyCardsOnAllTabs([&](const DoorCardTab &tab, DoorcardMakeDto &row) {
        if (row.rmno != card.rmno)
            return;
        const bool isSameGuest = row.id == card.id;
        if (isCardMade && (isNewCard || isSameGuest))
            row.cardType = false; // the next card is a copy
        if (!isSameGuest)
            return;
        row.num = qMax(0.0, row.num.orZero() + addedCards);
        // A tab for a single guest keeps the selection, so that the user can make another card. With an encoder without
        // a gateway, all tabs keep it.
        const bool deselectsFinishedRows =
            tab.promptsForEachCard && !cardManager->cardSettings.usesEncoderWithoutGateway;
        const bool isRowFinished = hasMaximumNumber || (isCardMade && deselectsFinishedRows);
        if (isRowFinished)
            row.selected = false;
    });
}

void DoorCardMake::updateCardCountOfGuest(Num stayId, Num cardCount)
{
    modifyCardsOnAllTabs([=](const DoorCardTab &, DoorcardMakeDto &row) {
        if (row.id == stayId)
            row.num = cardCount;
    });
}

// Makes the next card of the room a new one instead of a copy, because only a new card invalidates the lost one.
void DoorCardMake::prepareReplacementOfLostCard(const DoorcardMakeDto &lostCard)
{
    storeEditsOfCurrentTab();
    for (auto &tab : availableTabs) {
        if (!tab.cardsToMake)
            continue;
        auto &cardRows = *tab.cardsToMake;
        const auto replacementRow = findReplacementRow(cardRows, lostCard);
        if (replacementRow == cardRows.end())
            continue;
        replacementRow->cardType = true; // a new card
        const int rowIndex = int(replacementRow - cardRows.begin());
        updateCardsAfterEdit(cardRows, rowIndex, cardManager->cardSettings, DateUtils::serverTime());
    }
    showCardsOfCurrentTab();
}

void DoorCardMake::reloadAllTabs()
{
    const auto reloadCurrentTab = [this] {
        for (auto &tab : availableTabs)
            tab.cardsToMake.reset();
        switchToTab(currentTabIndex);
    };
    if (includedStays.kind == DoorCardScope::SelectedStays)
        return reloadCurrentTab();
    const auto updateStayAndReload = [this, reloadCurrentTab](const std::optional<FMasterDto> &current) {
        if (current)
            includedStays = DoorCardScope::fromStay(*current);
        reloadCurrentTab();
    };
    StayDesk::load(includedStays.id, {this, updateStayAndReload}, createFaultMessageCallback(this));
}

void DoorCardMake::makeSelectedCards(CardsToWrite cards)
{
    const bool isCardNumberInvalid = focusFirstInvalidField(cardGrid);
    if (isCardNumberInvalid)
        return;
    const bool areTabsLoaded = !availableTabs.isEmpty();
    if (cardManager->isBusy() || !areTabsLoaded)
        return;
    const auto &tab = availableTabs[currentTabIndex];
    const auto rows = cardsInGrid();
    const auto selectedCount = std::count_if(rows.begin(), rows.end(), [](const auto &row) { return row.selected; });
    // With an encoder without a gateway, the user isn't asked to put a single card on it.
    const bool isSingleCardWrittenAtOnce = cardManager->cardSettings.usesEncoderWithoutGateway && selectedCount <= 1;
    const DoorCardManager::MakeOptions options{
        .isGuestCheckedIn = tab.isForCheckedInGuests,
        .promptsForEachCard = tab.promptsForEachCard && !isSingleCardWrittenAtOnce,
        .makesCardForEachGuest = tab.makesOneCardPerPerson,
        .increasesGuestCardCount = cards == AdditionalCards,
        .source = tab.isForCheckedInGuests ? DoorcardMakeDto::StayScreen : DoorcardMakeDto::BeforeCheckInScreen};
    const auto expiredCards = listExpiredCards(rows);
    if (expiredCards.isEmpty())
        return cardManager->makeCards(rows, options);
    TheAlert::confirmDefaultNo(TheAlert::formatQuestionWithNames(Language::text("door_card_ended"), expiredCards),
                               {this, [=, this] { cardManager->makeCards(rows, options); }});
}

// Opens the form for a card without a stay.
void DoorCardMake::quickdoorcardMake(const QString &rmno)
{
    if (!UserManager::checkAuthAndAlert("door!make"))
        return;
    auto *begin = new DateTimeField, *end = new DateTimeField;
    auto *beginDayField = begin->ddf, *endDayField = end->ddf;
    const auto keepEndAfterBegin = [=] {
        const auto day = begin->selectedDate().date();
        endDayField->selectableRange.rangeStart = day;
        if (end->selectedDate().date() < day)
            end->setSelectedDate(dateTimeAt(day.addDays(1), end->selectedDate().time()));
    };
    // A card can begin on the business date. Until the night audit closes the day, this is still yesterday.
    beginDayField->selectableRange.rangeStart = DateUtils::bizDate.value().date();
    endDayField->selectableRange.rangeStart = DateUtils::localTime().date();
    (new FormDialog("temporary_write_card", createTemporaryCard(rmno),
                    {{"rmno", "room_no", new QLineEdit, {.check = required("write_roomno")}},
                     {"arr",
                      "door_card_begin_date",
                      begin,
                      {.check = required("staff_card_begin_missing"), .onEdited = keepEndAfterBegin}},
                     {"dep", "door_card_end_date", end, {.check = required("staff_card_end_missing")}}},
                    createCardTimesSubmitHandler("effect_time_error", makeTemporaryCard)))
        ->open();
}

// The form begins with the times of the selected card, but changes those of all cards on the tab.
void DoorCardMake::openValidityForm()
{
    const auto card = selectedCard();
    if (!card) {
        TheAlert::show(Language::text("door_card_select"));
        return;
    }
    const auto applyTimes = [self = QPointer(this)](const DoorcardMakeDto &times) {
        if (self)
            self->modifyShownCards([&](DoorcardMakeDto &row) {
                if (times.arr.isValid())
                    row.arr = times.arr;
                if (times.dep.isValid())
                    row.dep = times.dep;
            });
    };
    auto *begin = new DateTimeField, *end = new DateTimeField;
    // The buttons have neither a field of the card nor a caption.
    (new FormDialog("door_card_times_once", *card,
                    {{"arr", "door_card_begin_date", begin},
                     {{}, noCaption, createAddHoursButton("door_card_hour_earlier", begin, -1)},
                     {"dep", "door_card_end_date", end},
                     {{}, noCaption, createAddHoursButton("door_card_hour_later", end, 1)}},
                    createCardTimesSubmitHandler("door_card_times_error", applyTimes)))
        ->open();
}

Popup *ReadDoorCardDialog::openAndReadCard()
{
    static QPointer<ReadDoorCardDialog> window;
    if (!window) {
        window = new ReadDoorCardDialog;
        window->open();
    }
    auto *doorCardManager = DoorCardManager::instance();
    const Callback<> closeIfNoEncoder{window, [] { window->dismiss(); }};
    if (!doorCardManager->isBusy())
        doorCardManager->loadSettingsAndFindEncoder({window, [] { window->readCardOnEncoder(); }}, closeIfNoEncoder);
    return window;
}

void ReadDoorCardDialog::readCardOnEncoder()
{
    encoderLabel->setText(encoderDescription(cardManager));
    encoderLabel->setHidden(encoderLabel->text().isEmpty());
    cardManager->readCard({this, [this](const DoorCardOwner &owner) { showOwnerOfReadCard(owner, this); }});
}

ReadDoorCardDialog::ReadDoorCardDialog()
    : AbstractWnd("door_card")
    , cardManager(DoorCardManager::instance())
    , encoderLabel(new QLabel)
{
    auto *readButton = createPushButton("door_card_read", this, openAndReadCard);
    auto *cancelButton = createPushButton("door_card_cancel", this, [this] {
        if (!cardManager->isBusy())
            cardManager->cancelCard(std::nullopt); // no guest is selected in this window
    });
    bindShortcut(readButton, Qt::ALT | Qt::Key_R);
    bindShortcut(cancelButton, Qt::ALT | Qt::Key_X);
    setStyleClass(readButton, "primary");
    focusWhenOpened(readButton);
    auto *logButton = createPushButton("door_card_log", this, [this] {
        dismiss();
        (new DoorcardLogDiolog)->open();
    });
    auto *encoderBusyLabel = new QLabel;
    bindLabelToEncoderBusyState(encoderBusyLabel, cardManager);
    encoderBusyLabel->setMinimumWidth(Theme::size(200));
    Column{encoderLabel, encoderBusyLabel,
           Row{noMargin, readButton, cancelButton, logButton, stretch,
               createPushButton("close_label", this, [this] { dismiss(); })}}
        .attachTo(content());
}
