#include "screens/breakfast/packages_blend_client.h"

#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/housekeeping/breakfast_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "screens/breakfast/guest_door_card_reader.h"
#include "screens/breakfast/meal_lists.h"
#include "ui/fields/inputs.h"

#include <QApplication>
#include <QCheckBox>

using namespace PosInterfaceQuellanFacadeService;

namespace {

constexpr int singleRoomTab = 0;

ListView::Table withRowsLoadedWhenOpened(ListView::Table table)
{
    table.loadsWhenOpened = true;
    return table;
}

} // namespace

PackagesBlendClient::PackagesBlendClient()
    : roomNumberInput(new SelectAllInput)
    , packagesSearchMode(new QCheckBox) // whether a check also uses a portion
    , stationBtn(new QPushButton)
    , timerBt(createPushButton("vuz_cycle_readcard" /* "Read every card" */, this,
                               [this] { setContinuousReading(!doorCardReader->isReadingContinuously()); }))
    , timeTi(new CusNumericStepper(1, 60)) // seconds between two cards
    , sign(new QLabel)                     // shows the result to the guest
    , readerStatusLabel(new QLabel)
    , totalsLabel(new QLabel)
    , tabs(createTabs())
    , doorCardReader(
          new GuestDoorCardReader(this, [this] { return currentMealCheck || Popup::isCoveredByModalPopup(this); }))
{
    setRefreshButtonEnabled(true);
    setText(packagesSearchMode, "meal_use_on_check");
    setPlaceholder(roomNumberInput, "room_no");
    setStyleClass(roomNumberInput, "figure");
    roomNumberInput->setFixedWidth(Theme::size(110));
    setStyleClass(readerStatusLabel, "muted");
    const int cardReadIntervalSeconds = optionValue("package", "auto_read_second").toInt();
    constexpr int defaultIntervalSeconds = 3;
    timeTi->setValue(cardReadIntervalSeconds > 0 ? cardReadIntervalSeconds : defaultIntervalSeconds);
    sign->setAlignment(Qt::AlignCenter);
    sign->setMinimumHeight(Theme::size(124));
    sign->setWordWrap(true);
    connect(stationBtn, &QPushButton::clicked, this, [this] {
        if (UserManager::checkAuthAndAlert("mdf_point_set"))
            openStationSettings(stationSettings.value_or(createRecordWithHotelIds<PosBfStation>()));
    });
    // A question can interrupt the user while they type a room number. Afterwards, they type the whole number again,
    // which must replace the first digits.
    Popup::connectToPopupChanges(this, [this] {
        if (Popup::isCoveredByModalPopup(this))
            roomNumberInput->selectAll();
    });
    serverTimeoutTimer.setSingleShot(true);
    const auto continueWithoutReply = [this] { // the timer only runs while a guest is being checked
        finishMealCheck(Unknown, Language::text("meal_slow", currentMealCheck->rmno));
    };
    connect(&serverTimeoutTimer, &QTimer::timeout, this, continueWithoutReply);
    connectDoorCardReader();
    createLayout();
}

Tabs *PackagesBlendClient::createTabs()
{
    const auto createTodaysConsumedMealsPage = [this] {
        return createConsumedMealsPage(withRowsLoadedWhenOpened(todaysConsumedMealsTableDefinition()),
                                       {this, [this] { resetSignAndReload(); }});
    };
    const auto createCancelledMealsList = [] {
        return new ListView(withRowsLoadedWhenOpened(todaysConsumedMealsTableDefinition(PosBfCost::Cancelled)));
    };
    return new Tabs({{"vuz_guest_information" /* "This room" */, [this] { return createSingleRoomMealsPage(); }},
                     {"vuz_available_andused" /* "All breakfasts" */, createAllRoomsMealsPage},
                     {"vuz_todayused_and_detail", createTodaysConsumedMealsPage},
                     {"vuz_revocation_details" /* "Undone" */, createCancelledMealsList}});
}

void PackagesBlendClient::connectDoorCardReader()
{
    connect(doorCardReader, &GuestDoorCardReader::statusChanged, readerStatusLabel, &QLabel::setText);
    connect(doorCardReader, &GuestDoorCardReader::noCardFound, this, [this] {
        if (!isTypingRoomNumber())
            roomNumberInput->setText({});
    });
    connect(
        doorCardReader, &GuestDoorCardReader::guestIdentified, this,
        [this](const QString &rmno, const QString &accnt) { startOrQueueMealCheck({.rmno = rmno, .accnt = accnt}); });
    connect(doorCardReader, &GuestDoorCardReader::cardRejected, this, &PackagesBlendClient::showRejectedCard);
}

void PackagesBlendClient::createLayout()
{
    auto *searchButton = createPushButton("search_label", this, [this] { checkFirst(); });
    auto *readCardButton = createPushButton("door_card_read", doorCardReader, [this] { doorCardReader->readCard(); });
    // Unlike rebuildTodaysMealEntitlements(), this button doesn't reload the lists.
    auto *rebuildMealsButton = createPushButton("vuz_generate_data" /* "Rebuild" */, this, [this] {
        breakFastRebuild({contextWhileOpen(), [this] { loadDayTotals(); }});
    });
    Column{Row{noMargin, roomNumberInput, searchButton, packagesSearchMode, readCardButton, timeTi, timerBt,
               readerStatusLabel, stretch, stationBtn, rebuildMealsButton},
           sign,
           Row{noMargin, tabs->buttons, stretch, totalsLabel},
           {tabs, 1}}
        .attachTo(this);
    setDefaultButton(searchButton);
}

// Shows the breakfasts and the guests of the room that the sign displays.
QWidget *PackagesBlendClient::createSingleRoomMealsPage()
{
    entitledMealListView = new ListView(
        entitledMealsTableDefinition([this](const ListCallback &answer) { answer(toMealRows(shownMeals)); }));
    // A double click or Enter in the list checks the room again.
    connect(entitledMealListView->grid, &Grid::rowActivated, this, [this] {
        const bool wouldUsePortionAtOnce = mealCheckSettings.usesPortionWithoutAsking;
        if (!wouldUsePortionAtOnce && !currentMealCheck)
            startOrQueueMealCheck({.rmno = shownRoom}); // if breakfasts are checked by guest, asks for the card again
    });
    guestListView = new ListView(
        {.source = [](const ListQuery &query,
                      const ListCallback &answer) { bfGuestDetail(query.fields["rmno"].toString(), answer); },
         .columns = {{"name", "guest_name", 140},
                     {"companyDescript", "company", 130},
                     {"dep", "dep_date", 100},
                     createChoiceTextColumn("allowAccnt", "allow_account", 110, {{"T", "yesLabel"}, {"F", "noLabel"}}),
                     {"remark", "remark", 150}},
         .identity = "accnt"});
    auto *consumedMealsPage =
        createConsumedMealsPage(todaysConsumedMealsTableDefinition(), {this, [this] { resetSignAndReload(); }});
    consumedMealListView = consumedMealsPage->findChild<ListView *>();
    auto *page = new OCContainer;
    Column{noMargin, {entitledMealListView, 1}, Row{noMargin, {guestListView, 1}, {consumedMealsPage, 1}}}.attachTo(
        page);
    return page;
}

void PackagesBlendClient::opened()
{
    mealCheckSettings = MealCheckSettings::load();
    packagesSearchMode->setChecked(true);
    tabs->open(singleRoomTab);
    const bool isFirstOpeningAfterLogin = loginSessionOfShownData != UserManager::sessionContext();
    if (isFirstOpeningAfterLogin) {
        loginSessionOfShownData = UserManager::sessionContext();
        stationSettings.reset();
        stationBtn->setText(Language::text("vuz_change_operatingpoint" /* "Breakfast station" */));
        roomNumberInput->clear();
        clearShownRoom();
        loadRoomData();
    }
    doorCardReader->connectEncoder(contextWhileOpen());
    // If the hotel has disabled continuous reading, cards are read one at a time.
    const bool isContinuousReadingOffered = optionValue("package", "auto_read") != u"F";
    timeTi->setVisible(isContinuousReadingOffered);
    timerBt->setVisible(isContinuousReadingOffered);
    showCheckResult(InfoOnly, Language::text("meal_welcome"));
    loadStationSettings();
    roomNumberInput->setFocus();
}

void PackagesBlendClient::loadStationSettings()
{
    const auto applyOrPromptSettings = [this](const std::optional<PosBfStation> &found) {
        if (!found || found->taCode.isEmpty())
            return openStationSettings(found.value_or(createRecordWithHotelIds<PosBfStation>()));
        const bool servesOtherMeals = applyStationSettings(*found);
        if (!servesOtherMeals) // otherwise, applyStationSettings() has already called this function
            rebuildTodaysMealEntitlements();
    };
    bfStationget({contextWhileOpen(), applyOrPromptSettings});
}

void PackagesBlendClient::closed()
{
    setContinuousReading(false);
    soundPlayer.stop();
    serverTimeoutTimer.stop();
    ++currentMealCheckId; // pending replies now belong to an earlier check
    currentMealCheck.reset();
    waitingMealChecks.clear();
}

void PackagesBlendClient::refresh()
{
    if (!stationSettings)
        return loadStationSettings();
    loadRoomData();
    loadDayTotals();
    auto *page = tabs->currentWidget();
    auto *list = qobject_cast<ListView *>(page); // null if the page only contains a list
    if (!list)
        list = page->findChild<ListView *>();
    list->reload();
}

bool PackagesBlendClient::applyStationSettings(const PosBfStation &newStation)
{
    const bool servesOtherMeals = !stationSettings || stationSettings->taCode != newStation.taCode ||
                                  stationSettings->packageCat != newStation.packageCat;
    stationSettings = newStation;
    stationBtn->setText(LanguageUtil::localizedName(newStation.taDescript, newStation.taDescriptEn));
    if (servesOtherMeals) {
        clearShownRoom();
        rebuildTodaysMealEntitlements();
    }
    return servesOtherMeals;
}

void PackagesBlendClient::openStationSettings(const PosBfStation &initialStation)
{
    const auto applySettings = [this](const PosBfStation &savedStation) { applyStationSettings(savedStation); };
    const auto showMissingSettings = [this] {
        if (!stationSettings)
            showCheckResult(Unknown, Language::text("meal_no_station"));
    };
    openMealStationSettings(initialStation, {contextWhileOpen(), applySettings},
                            {contextWhileOpen(), showMissingSettings});
}

// Lets the server compute again how many breakfasts the guests can have today.
void PackagesBlendClient::rebuildTodaysMealEntitlements()
{
    breakFastRebuild({contextWhileOpen(), [this] { refresh(); }});
}

// Loads the breakfasts again, because yesterday's are no longer valid.
void PackagesBlendClient::handleNewBusinessDay()
{
    const IgnoreFailuresScope backgroundCallScope;
    if (stationSettings)
        rebuildTodaysMealEntitlements();
    else
        loadStationSettings();
}

void PackagesBlendClient::checkFirst(bool byCard)
{
    // A second Enter right after the first doesn't mean another guest, unless the user has typed another number.
    const bool isSecondEnter = timeSinceLastRoomNumberCheck.isValid() &&
                               timeSinceLastRoomNumberCheck.elapsed() < QApplication::doubleClickInterval();
    timeSinceLastRoomNumberCheck.start();
    const bool isNewNumberTyped = roomNumberInput->isModified();
    if (isSecondEnter && !isNewNumberTyped)
        return;
    const auto roomNumber = roomNumberInput->text().trimmed();
    const bool isCardRequired = mealCheckSettings.checksSingleGuest; // startOrQueueMealCheck() will ask for the card
    if (roomNumber.isEmpty() && !isCardRequired) {
        const auto focusRoomNumber = [this](TheAlert::Button) { roomNumberInput->setFocus(); };
        TheAlert::showThen(Language::text("vuz_querycontent_isnotnull"), {contextWhileOpen(), focusRoomNumber});
        return;
    }
    // With this option, the permission is only needed for numbers that the user has typed.
    const bool needsNoPermission = byCard && optionValue("package", "read_door_card_model") == u"0";
    if (!needsNoPermission && !UserManager::checkAuthAndAlert("rmno_use_pkg"))
        return;
    roomNumberInput->selectAll(); // the next room number replaces the current one
    roomNumberInput->setModified(false);
    startOrQueueMealCheck({.rmno = roomNumber});
}

void PackagesBlendClient::startOrQueueMealCheck(const MealCheck &guest)
{
    if (!stationSettings)
        return showCheckResult(Unknown, Language::text("meal_no_station"));
    if (mealCheckSettings.checksSingleGuest && guest.accnt.isEmpty()) {
        TheAlert::show(Language::text("meal_needs_card"), TheAlert::noTitle);
        return;
    }
    if (currentMealCheck)
        return waitingMealChecks.append(guest);
    currentMealCheck = guest;
    currentMealCheck->onlyShowsMeals = !packagesSearchMode->isChecked();
    setShownRoom(guest.rmno, guest.accnt);
    tabs->open(singleRoomTab);
    showCheckResult(InfoOnly, guest.rmno);
    const auto storeMealsAndContinue = [this](const QList<PackageBfDetail> &meals) {
        shownMeals = meals;
        currentMealCheck->meals = meals;
        if (currentMealCheck->onlyShowsMeals)
            continueMealCheck();
        else
            findPortionsWithLostReply(meals);
    };
    fetchMealsOfShownRoom({contextWhileOpen(), awaitReplyForCurrentGuest(storeMealsAndContinue)},
                          makeMealErrorHandler());
}

// If an earlier request has consumed portions but its reply was lost, the guest has already been served.
void PackagesBlendClient::findPortionsWithLostReply(const QList<PackageBfDetail> &meals)
{
    const auto continueUnlessServed = [this](int portions) {
        if (portions == 0)
            return continueMealCheck();
        // The server has already deducted these portions from the remaining ones.
        finishMealCheck(Allowed, Language::text("meal_eaten", currentMealCheck->rmno, portions,
                                                currentMealCheck->remainingPortions()));
    };
    countPortionsWithLostReply(meals, {contextWhileOpen(), awaitReplyForCurrentGuest(continueUnlessServed)},
                               makeMealErrorHandler());
}

void PackagesBlendClient::continueMealCheck()
{
    const auto step = currentMealCheck->nextStep(mealCheckSettings);
    const bool asksUser =
        step == MealCheck::ConfirmDepartedGuest || step == MealCheck::ChoosePortions || step == MealCheck::OfferToPay;
    if (asksUser)
        loadRoomData(); // the user can read it before answering
    switch (step) {
    case MealCheck::ShowMeals:
        if (currentMealCheck->meals.isEmpty())
            return finishMealCheck(Refused, mealRefusalText());
        return showRemainingMeals();
    case MealCheck::UsePortion:
        return consumeOnePortion();
    case MealCheck::ConfirmDepartedGuest:
        return confirmDepartedGuest();
    case MealCheck::ChoosePortions:
        return choosePortions();
    case MealCheck::OfferToPay:
        return offerMealPaymentIfRoomHasGuests();
    case MealCheck::Reject:
        return finishMealCheck(Refused, mealRefusalText());
    }
}

void PackagesBlendClient::showRemainingMeals()
{
    finishMealCheck(InfoOnly,
                    Language::text("meal_shown", currentMealCheck->rmno, currentMealCheck->remainingPortions()));
}

void PackagesBlendClient::confirmDepartedGuest()
{
    const auto consumePortionOrShowMeals = [this](TheAlert::Button pressed) {
        if (pressed == TheAlert::OK)
            consumeOnePortion();
        else
            showRemainingMeals();
    };
    TheAlert::ask(Language::text("vuz_guest_checkout_isblending", currentMealCheck->rmno),
                  TheAlert::OK | TheAlert::CANCEL, {contextWhileOpen(), consumePortionOrShowMeals});
}

void PackagesBlendClient::choosePortions()
{
    const auto consumeChosenMeals = [this](const QList<MealPortionsToConsume> &meals) {
        if (meals.isEmpty())
            showRemainingMeals();
        else
            consumeMeals(meals);
    };
    promptPortions(*currentMealCheck, {contextWhileOpen(), consumeChosenMeals},
                   {contextWhileOpen(), [this] { showRemainingMeals(); }});
}

// Only called if a meal is available: see MealCheck::nextStep().
void PackagesBlendClient::consumeOnePortion() { consumeMeals({{*currentMealCheck->availableMeal(), 1}}); }

// If the reply arrives only after the timeout, `resultText` is shown nevertheless.
void PackagesBlendClient::consumeMeals(const QList<MealPortionsToConsume> &meals, int earlierPortions)
{
    const auto &[meal, portions] = meals.first();
    const int totalPortions = earlierPortions + portions;
    const auto resultText = Language::text("meal_eaten", currentMealCheck->rmno, totalPortions,
                                           currentMealCheck->remainingPortions() - totalPortions);
    const auto consumeNext = [=, this] {
        if (meals.size() > 1)
            consumeMeals(meals.mid(1), totalPortions);
        else
            finishMealCheck(Allowed, resultText);
    };
    useMeal(meal, portions, *stationSettings, {contextWhileOpen(), awaitReplyForCurrentGuest(consumeNext, resultText)},
            makeMealErrorHandler());
}

void PackagesBlendClient::offerMealPaymentIfRoomHasGuests()
{
    if (!UserManager::hasRights("see_master_info")) // the user may not see the guests
        return offerMealPayment();
    const auto refuseOrOfferPayment = [this](const QList<BreakFastGuestInfoDto> &guests) {
        if (guests.isEmpty())
            finishMealCheck(Refused, Language::text("meal_nobody", currentMealCheck->rmno));
        else
            offerMealPayment();
    };
    bfGuestDetail(currentMealCheck->rmno, {contextWhileOpen(), awaitReplyForCurrentGuest(refuseOrOfferPayment)},
                  makeMealErrorHandler());
}

void PackagesBlendClient::offerMealPayment()
{
    // The guest already sees and hears that they have no breakfast left. Then the user is asked whether they pay.
    showCheckResult(Refused, mealRefusalText());
    playResultSound(Refused);
    const auto paymentOptions = mealCheckSettings.allowedPayment();
    const char *offerTextKey = "meal_offer_both"; // for PointsOrRoom; with NotAllowed, nothing is offered
    if (paymentOptions == MealCheckSettings::Room)
        offerTextKey = "meal_offer_room";
    else if (paymentOptions == MealCheckSettings::Points)
        offerTextKey = "meal_offer_points";
    const char *questionTextKey = currentMealCheck->meals.isEmpty() ? "meal_none_question" : "meal_used_question";
    const auto startPaymentOrRefuse = [this](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            startMealPayment();
        else
            finishMealCheck(Refused, mealRefusalText(), SoundAlreadyPlayed);
    };
    QWidget *const noParent = nullptr;
    TheAlert::show(Language::text(questionTextKey, currentMealCheck->rmno, Language::text(offerTextKey)),
                   TheAlert::noTitle, TheAlert::YES | TheAlert::NO, noParent,
                   {contextWhileOpen(), startPaymentOrRefuse}, {.defaultButtonFlag = TheAlert::YES});
}

void PackagesBlendClient::startMealPayment()
{
    if (mealCheckSettings.allowedPayment() == MealCheckSettings::Room)
        return chargeCurrentMealToRoom();
    const auto promptPayment = [this](const QStringList &memberCards) { promptPointsOrRoom(memberCards); };
    fetchMemberCardsInRoom(currentMealCheck->rmno, {contextWhileOpen(), awaitReplyForCurrentGuest(promptPayment)},
                           makeMealErrorHandler());
}

void PackagesBlendClient::promptPointsOrRoom(const QStringList &memberCards)
{
    const bool offersRoom = mealCheckSettings.allowedPayment() == MealCheckSettings::PointsOrRoom;
    const auto pay = [this](const MealPayment &payment) {
        if (payment.chargesRoom)
            chargeCurrentMealToRoom();
        else
            payCurrentMealWithPoints(payment);
    };
    const auto refuseMeal = [this] { finishMealCheck(Refused, mealRefusalText(), SoundAlreadyPlayed); };
    promptMealPayment(currentMealCheck->rmno, memberCards, offersRoom, {contextWhileOpen(), pay},
                      {contextWhileOpen(), refuseMeal});
}

void PackagesBlendClient::chargeCurrentMealToRoom()
{
    const auto resultText = Language::text("meal_posted", currentMealCheck->rmno);
    const auto finishWithResult = [=, this] { finishMealCheck(Allowed, resultText); };
    chargeMealToRoom(currentMealCheck->rmno, *stationSettings,
                     {contextWhileOpen(), awaitReplyForCurrentGuest(finishWithResult, resultText)},
                     makeMealErrorHandler());
}

void PackagesBlendClient::payCurrentMealWithPoints(const MealPayment &payment)
{
    const auto resultText = Language::text("meal_points_paid", currentMealCheck->rmno);
    const auto finishWithResult = [=, this] { finishMealCheck(Allowed, resultText); };
    payMealWithPoints(currentMealCheck->rmno, payment.cardNo, payment.points,
                      {contextWhileOpen(), awaitReplyForCurrentGuest(finishWithResult, resultText)},
                      makeMealErrorHandler());
}

void PackagesBlendClient::finishMealCheck(MealCheckResult result, const QString &text, ResultSound sound)
{
    showCheckResult(result, text);
    if (!waitingMealChecks.isEmpty()) // the sign will show the next guest
        showToast(text, result == Allowed ? ToastKind::Success : ToastKind::Error);
    if (sound == PlaySound)
        playResultSound(result, currentMealCheck->rmno);
    loadRoomData();
    loadDayTotals();
    currentMealCheck.reset();
    ++currentMealCheckId;
    if (!doorCardReader->isReadingContinuously() && !Popup::isCoveredByModalPopup(this))
        roomNumberInput->setFocus();
    if (!waitingMealChecks.isEmpty())
        startOrQueueMealCheck(waitingMealChecks.takeFirst());
}

Callback<Fault> PackagesBlendClient::makeMealErrorHandler()
{
    // The callback for success has already started the timeout of the same request. Starting it again changes nothing.
    return {contextWhileOpen(),
            awaitReplyForCurrentGuest([this](const Fault &fault) { finishMealCheckAfterFault(fault); })};
}

void PackagesBlendClient::finishMealCheckAfterFault(const Fault &fault)
{
    const bool isRefused = PendingRequest::isCertainlyNotProcessed(fault);
    const auto mark = isRefused ? QStringLiteral("  ✗\n") : QStringLiteral("  ?\n");
    finishMealCheck(isRefused ? Refused : Unknown, currentMealCheck->rmno + mark + faultText(fault));
}

void PackagesBlendClient::showLateReply(const QString &text, int requestedMealCheckId)
{
    if (text.isEmpty())
        return;
    const bool wasGuestServedLast = requestedMealCheckId + 1 == currentMealCheckId; // the id counts the guests
    if (currentMealCheck || !wasGuestServedLast) // the sign already shows another guest
        return showToast(text);
    showCheckResult(Allowed, text);
    loadRoomData();
    loadDayTotals();
}

void PackagesBlendClient::showRejectedCard(const QString &reason)
{
    if (currentMealCheck)
        return showToast(reason, ToastKind::Error);
    clearShownRoom();
    loadRoomData();
    showCheckResult(Refused, reason);
    playResultSound(Refused);
}

// Resets the sign, because it may still say that the guest has eaten.
void PackagesBlendClient::resetSignAndReload()
{
    if (!currentMealCheck) {
        showCheckResult(InfoOnly, Language::text("meal_welcome"));
        roomNumberInput->setFocus(Qt::OtherFocusReason); // the next number replaces the current one
    }
    loadRoomData();
    loadDayTotals();
}

void PackagesBlendClient::playResultSound(MealCheckResult result, const QString &rmno)
{
    if (!stationSettings)
        return;
    if (stationSettings->playsSoundFiles() && result != InfoOnly) {
        // The option contains two files: the first one is for guests who may have breakfast.
        const int fileIndex = result == Allowed ? 0 : 1;
        const auto file = optionValue("package", "package_sound_file").section(u';', fileIndex, fileIndex);
        const Callback<> ignoreEnd;
        soundPlayer.playFiles({SoundPlayer::filePath(file)}, ignoreEnd);
    } else if (stationSettings->speaksRoomNumber() && result == Allowed) {
        soundPlayer.speakNumber(rmno);
    }
}

QString PackagesBlendClient::mealRefusalText() const
{
    return Language::text(currentMealCheck->meals.isEmpty() ? "meal_none" : "meal_all_used", currentMealCheck->rmno);
}

void PackagesBlendClient::showCheckResult(MealCheckResult result, const QString &text)
{
    const auto firstLine = text.section(u'\n', 0, 0), explanation = text.section(u'\n', 1);
    // The guest reads short explanations. Long ones are for the receptionist, so they are smaller.
    constexpr int longTextSize = 40;
    const bool isForReceptionist = explanation.size() >= longTextSize;
    if (isForReceptionist) {
        sign->setTextFormat(Qt::RichText);
        sign->setText(QStringLiteral("<div>%1</div><div style='font-size:%2px'>%3</div>")
                          .arg(firstLine.toHtmlEscaped())
                          .arg(Theme::size(17))
                          .arg(explanation.toHtmlEscaped().replace(u'\n', QLatin1String("<br>"))));
    } else {
        sign->setTextFormat(Qt::PlainText);
        sign->setText(text);
    }
    const char *styleClass = "signQuiet";
    if (result == Allowed)
        styleClass = "signGood";
    else if (result == Refused)
        styleClass = "signBad";
    else if (result == Unknown)
        styleClass = "signDoubt";
    setStyleClass(sign, styleClass);
}

// Whether the user is typing the next room number, which must not be overwritten.
bool PackagesBlendClient::isTypingRoomNumber() const
{
    return roomNumberInput->isModified() && !roomNumberInput->text().trimmed().isEmpty();
}

void PackagesBlendClient::setShownRoom(const QString &rmno, const QString &accnt)
{
    shownRoom = rmno;
    shownAccnt = accnt;
    if (isTypingRoomNumber() && roomNumberInput->text().trimmed() != rmno)
        return;
    roomNumberInput->setText(rmno);
    roomNumberInput->selectAll();
}

void PackagesBlendClient::fetchMealsOfShownRoom(const Callback<QList<PackageBfDetail>> &found,
                                                const Callback<Fault> &failed) const
{
    if (mealCheckSettings.checksSingleGuest)
        breakFastInfoByRmnoAccnt(shownAccnt, shownRoom, found, failed);
    else
        breakFastInfo(shownRoom, found, failed);
}

void PackagesBlendClient::loadRoomData()
{
    if (shownRoom.isEmpty()) {
        shownMeals.clear();
        for (auto *list : {entitledMealListView, guestListView, consumedMealListView})
            list->clear();
        return;
    }
    const IgnoreFailuresScope backgroundCallScope;
    const auto showMeals = [this](const QList<PackageBfDetail> &meals) {
        shownMeals = meals;
        entitledMealListView->search(); // shows `shownMeals`
    };
    fetchMealsOfShownRoom({contextWhileOpen(), latestRoomDataRequest(showMeals)});
    const ListQuery roomQuery{.fields = {{"rmno", shownRoom}}};
    consumedMealListView->search(roomQuery);
    if (UserManager::hasRights("see_master_info"))
        guestListView->search(roomQuery);
}

void PackagesBlendClient::loadDayTotals()
{
    const IgnoreFailuresScope backgroundCallScope;
    const auto showTotals = [this](const std::optional<BreakFastNumDto> &totals) {
        showDayTotals(totals.value_or(BreakFastNumDto()));
    };
    breakFastHeardGet({contextWhileOpen(), showTotals}); // despite its name, fetches the totals of the day
}

void PackagesBlendClient::showDayTotals(const BreakFastNumDto &totals)
{
    const QStringList texts{
        Language::text("vuz_total") + u' ' + totals.bfTotal, Language::text("vuz_today_used") + u' ' + totals.bfUsed,
        Language::text("vuz_today_surplus") + u' ' + remainingQuantityText(totals.bfTotal, totals.bfUsed),
        Language::text("amount") + u' ' + totals.bfCost};
    totalsLabel->setText(texts.join(QStringLiteral("    ")));
}

void PackagesBlendClient::setContinuousReading(bool on)
{
    if (on)
        doorCardReader->startContinuousReading(std::chrono::seconds(timeTi->value()));
    else
        doorCardReader->stopReading();
    timeTi->setEnabled(!on);
    setText(timerBt, on ? "vuz_stop" : "vuz_cycle_readcard");
    const bool isScreenOpen = openFlag(); // closed() calls this function, too
    if (isScreenOpen)
        roomNumberInput->setFocus();
}
