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

ListView::Table withRowsLoadedWhenOpened(ListView::Table table)
{
    table.loadsWhenOpened = true;
    return table;
}

} // namespace

PackagesBlendClient::PackagesBlendClient()
    : roomNumberInput(new SelectAllInput)
    , packagesSearchMode(new QCheckBox)
    , stationBtn(new QPushButton)
    , timerBt(createPushButton("vuz_cycle_readcard", this,
                               [this] { setContinuousReading(!doorCardReader->isReadingContinuously()); }))
    , timeTi(new CusNumericStepper(1, 60))
    , sign(new QLabel)
    , readerStatusLabel(new QLabel)
    , totalsLabel(new QLabel)
    , tabs(new Tabs({{"vuz_guest_information", [this] { return createSingleRoomMealsPage(); }},
                     {"vuz_available_andused", createAllRoomsMealsPage},
                     {"vuz_todayused_and_detail",
                      [this] {
                          return createConsumedMealsPage(withRowsLoadedWhenOpened(todaysConsumedMealsTableDefinition()),
                                                         {this, [this] { handleConsumedMealCancelled(); }});
                      }},
                     {"vuz_revocation_details",
                      [] {
                          return new ListView(
                              withRowsLoadedWhenOpened(todaysConsumedMealsTableDefinition(PosBfCost::Cancelled)));
                      }}}))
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
    timeTi->setValue(cardReadIntervalSeconds > 0 ? cardReadIntervalSeconds : 3);
    sign->setAlignment(Qt::AlignCenter);
    sign->setMinimumHeight(Theme::size(124));
    sign->setWordWrap(true);
    connect(stationBtn, &QPushButton::clicked, this, [this] {
        if (UserManager::checkAuthAndAlert("mdf_point_set"))
            openStationSettings(stationSettings.value_or(createRecordWithHotelIds<PosBfStation>()));
    });
    // A question interrupts the user in the next room number. They type it again, so it replaces the first digits.
    Popup::connectToPopupChanges(this, [this] {
        if (Popup::isCoveredByModalPopup(this))
            roomNumberInput->selectAll();
    });
    serverTimeoutTimer.setSingleShot(true);
    connect(&serverTimeoutTimer, &QTimer::timeout, this,
            [this] { finishMealCheck(Unknown, Language::text("meal_slow", currentMealCheck->rmno)); });
    connect(doorCardReader, &GuestDoorCardReader::statusChanged, readerStatusLabel, &QLabel::setText);
    connect(doorCardReader, &GuestDoorCardReader::noCardFound, this, [this] {
        if (!isTypingRoomNumber())
            roomNumberInput->setText({});
    });
    connect(
        doorCardReader, &GuestDoorCardReader::guestIdentified, this,
        [this](const QString &rmno, const QString &accnt) { startOrQueueMealCheck({.rmno = rmno, .accnt = accnt}); });
    connect(doorCardReader, &GuestDoorCardReader::cardRejected, this, [this](const QString &text) {
        if (currentMealCheck)
            return showToast(text, ToastKind::Error);
        setShownRoom({});
        loadRoomData();
        showCheckResult(Refused, text);
        playResultSound(Refused);
    });
    auto *search = createPushButton("search_label", this, [this] { checkFirst(); });
    Column{Row{noMargin, roomNumberInput, search, packagesSearchMode,
               createPushButton("door_card_read", doorCardReader, [this] { doorCardReader->readCard(); }), timeTi,
               timerBt, readerStatusLabel, stretch, stationBtn,
               createPushButton("vuz_generate_data", this,
                                [this] {
                                    breakFastRebuild({contextWhileOpen(), [this] { loadDayTotals(); }});
                                })},
           sign,
           Row{noMargin, tabs->buttons, stretch, totalsLabel},
           {tabs, 1}}
        .attachTo(this);
    setDefaultButton(search);
}

// Shows the breakfasts and the guests of the room that was checked last.
QWidget *PackagesBlendClient::createSingleRoomMealsPage()
{
    entitledMealListView = new ListView(
        entitledMealsTableDefinition([this](const ListCallback &answer) { answer(toMealRows(shownMeals)); }));
    connect(entitledMealListView->grid, &Grid::rowActivated, this, [this] {
        if (!mealCheckSettings.usesPortionWithoutAsking && !currentMealCheck)
            startOrQueueMealCheck({.rmno = shownRoom});
    });
    guests = new ListView(
        {.source = [](const ListQuery &query,
                      const ListCallback &answer) { bfGuestDetail(query.fields["rmno"].toString(), answer); },
         .columns = {{"name", "guest_name", 140},
                     {"companyDescript", "company", 130},
                     {"dep", "dep_date", 100},
                     createChoiceTextColumn("allowAccnt", "allow_account", 110, {{"T", "yesLabel"}, {"F", "noLabel"}}),
                     {"remark", "remark", 150}},
         .identity = "accnt"});
    auto *consumedMealsPage = createConsumedMealsPage(todaysConsumedMealsTableDefinition(),
                                                      {this, [this] { handleConsumedMealCancelled(); }});
    consumedMealListView = consumedMealsPage->findChild<ListView *>();
    auto *page = new OCContainer;
    Column{noMargin, {entitledMealListView, 1}, Row{noMargin, {guests, 1}, {consumedMealsPage, 1}}}.attachTo(page);
    return page;
}

void PackagesBlendClient::opened()
{
    mealCheckSettings = MealCheckSettings::load();
    packagesSearchMode->setChecked(true);
    tabs->open(0);
    if (loginSessionOfShownData != UserManager::sessionContext()) {
        loginSessionOfShownData = UserManager::sessionContext();
        stationSettings.reset();
        stationBtn->setText(Language::text("vuz_change_operatingpoint"));
        roomNumberInput->clear();
        setShownRoom({});
        loadRoomData();
    }
    doorCardReader->connectEncoder(contextWhileOpen());
    // Hides these controls if the hotel has disabled continuous reading. Cards are then read one at a time.
    for (QWidget *control : {static_cast<QWidget *>(timeTi), static_cast<QWidget *>(timerBt)})
        control->setVisible(optionValue("package", "auto_read") != u"F");
    showCheckResult(InfoOnly, Language::text("meal_welcome"));
    loadStationSettings();
    roomNumberInput->setFocus();
}

void PackagesBlendClient::loadStationSettings()
{
    bfStationget({contextWhileOpen(), [this](const std::optional<PosBfStation> &found) {
                      if (!found || found->taCode.isEmpty())
                          return openStationSettings(found.value_or(createRecordWithHotelIds<PosBfStation>()));
                      if (!applyStationSettings(*found))
                          rebuildTodaysMealEntitlements();
                  }});
}

void PackagesBlendClient::closed()
{
    setContinuousReading(false);
    soundPlayer.stop();
    serverTimeoutTimer.stop();
    ++currentMealCheckId;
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
    auto *list = qobject_cast<ListView *>(page);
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
        setShownRoom({});
        rebuildTodaysMealEntitlements();
    }
    return servesOtherMeals;
}

void PackagesBlendClient::openStationSettings(const PosBfStation &initialStation)
{
    openMealStationSettings(
        initialStation,
        {contextWhileOpen(), [this](const PosBfStation &savedStation) { applyStationSettings(savedStation); }},
        {contextWhileOpen(), [this] {
             if (!stationSettings)
                 showCheckResult(Unknown, Language::text("meal_no_station"));
         }});
}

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
    // Ignores a second Enter right after the first, because it doesn't mean another guest.
    const bool isSecondEnter = timeSinceLastRoomNumberCheck.isValid() &&
                               timeSinceLastRoomNumberCheck.elapsed() < QApplication::doubleClickInterval();
    timeSinceLastRoomNumberCheck.start();
    if (isSecondEnter && !roomNumberInput->isModified())
        return;
    const auto roomNumber = roomNumberInput->text().trimmed();
    if (roomNumber.isEmpty() && !mealCheckSettings.checksSingleGuest) {
        TheAlert::show(Language::text("vuz_querycontent_isnotnull"), Language::infoAlert(), TheAlert::OK, nullptr,
                       {contextWhileOpen(), [this](TheAlert::Button) { roomNumberInput->setFocus(); }});
        return;
    }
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
    tabs->open(0); // opens the tab with the data of the room that the sign displays
    showCheckResult(InfoOnly, guest.rmno);
    fetchMealsOfShownRoom(
        {contextWhileOpen(), makeCurrentGuestHandler([this](const QList<PackageBfDetail> &meals) {
             currentMealCheck->meals = shownMeals = meals;
             if (currentMealCheck->onlyShowsMeals)
                 return continueMealCheck();
             // `portions` is the number that an earlier request, whose reply was lost, has already consumed.
             const auto handleEarlierPortions = [this](int portions) {
                 if (portions == 0)
                     return continueMealCheck();
                 finishMealCheck(Allowed, Language::text("meal_eaten", currentMealCheck->rmno, portions,
                                                         currentMealCheck->remainingPortions()));
             };
             countPortionsWithLostReply(meals, {contextWhileOpen(), makeCurrentGuestHandler(handleEarlierPortions)},
                                        makeMealErrorHandler());
         })},
        makeMealErrorHandler());
}

void PackagesBlendClient::continueMealCheck()
{
    const auto meal = currentMealCheck->availableMeal();
    const auto consumeOnePortion = [this, meal] { consumeMeals({{*meal, 1}}); };
    const Callback<> showRemainingMeals{contextWhileOpen(), [this] {
                                            finishMealCheck(InfoOnly,
                                                            Language::text("meal_shown", currentMealCheck->rmno,
                                                                           currentMealCheck->remainingPortions()));
                                        }};
    const auto handleDepartedGuestAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::OK)
            consumeOnePortion();
        else
            showRemainingMeals();
    };
    const auto step = currentMealCheck->nextStep(mealCheckSettings);
    if (step == MealCheck::ConfirmDepartedGuest || step == MealCheck::ChoosePortions || step == MealCheck::OfferToPay)
        loadRoomData();
    switch (step) {
    case MealCheck::ShowMeals:
        if (currentMealCheck->meals.isEmpty())
            return finishMealCheck(Refused, Language::text("meal_none", currentMealCheck->rmno));
        return showRemainingMeals();
    case MealCheck::UsePortion:
        return consumeOnePortion();
    case MealCheck::ConfirmDepartedGuest:
        TheAlert::show(Language::text("vuz_guest_checkout_isblending", currentMealCheck->rmno), Language::infoAlert(),
                       TheAlert::OK | TheAlert::CANCEL, nullptr, {contextWhileOpen(), handleDepartedGuestAnswer});
        return;
    case MealCheck::ChoosePortions:
        return promptPortions(*currentMealCheck,
                              {contextWhileOpen(),
                               [=, this](const QList<MealPortionsToConsume> &meals) {
                                   if (meals.isEmpty())
                                       showRemainingMeals();
                                   else
                                       consumeMeals(meals);
                               }},
                              showRemainingMeals);
    case MealCheck::OfferToPay:
        if (!UserManager::hasRights("see_master_info"))
            return offerMealPayment();
        return bfGuestDetail(
            currentMealCheck->rmno,
            {contextWhileOpen(), makeCurrentGuestHandler([this](const QList<BreakFastGuestInfoDto> &guests) {
                 if (guests.isEmpty())
                     finishMealCheck(Refused, Language::text("meal_nobody", currentMealCheck->rmno));
                 else
                     offerMealPayment();
             })},
            makeMealErrorHandler());
    case MealCheck::Reject:
        return finishMealCheck(
            Refused,
            Language::text(currentMealCheck->meals.isEmpty() ? "meal_none" : "meal_all_used", currentMealCheck->rmno));
    }
}

void PackagesBlendClient::consumeMeals(const QList<MealPortionsToConsume> &meals, int earlierPortions)
{
    const int totalPortions = earlierPortions + meals.first().portionsToConsume;
    const auto resultText = Language::text("meal_eaten", currentMealCheck->rmno, totalPortions,
                                           currentMealCheck->remainingPortions() - totalPortions);
    const auto consumeNext = [=, this] {
        if (meals.size() > 1)
            consumeMeals(meals.mid(1), totalPortions);
        else
            finishMealCheck(Allowed, resultText);
    };
    useMeal(meals.first().meal, meals.first().portionsToConsume, *stationSettings,
            {contextWhileOpen(), makeCurrentGuestHandler(consumeNext, resultText)}, makeMealErrorHandler());
}

void PackagesBlendClient::offerMealPayment()
{
    const bool hasNoMeals = currentMealCheck->meals.isEmpty();
    const auto refusalText = Language::text(hasNoMeals ? "meal_none" : "meal_all_used", currentMealCheck->rmno);
    const auto showRefusal = [=, this] {
        constexpr bool isSoundPlayed = true;
        finishMealCheck(Refused, refusalText, isSoundPlayed);
    };
    const auto paymentOptions = mealCheckSettings.allowedPayment();
    const char *paymentQuestionKey = "meal_offer_both";
    if (paymentOptions == MealCheckSettings::Room)
        paymentQuestionKey = "meal_offer_room";
    else if (paymentOptions == MealCheckSettings::Points)
        paymentQuestionKey = "meal_offer_points";
    showCheckResult(Refused, refusalText);
    playResultSound(Refused);
    const auto startPayment = [=, this] {
        if (paymentOptions == MealCheckSettings::Room)
            return chargeCurrentMealToRoom();
        const auto promptPayment = [=, this](const QStringList &cards) {
            promptMealPayment(currentMealCheck->rmno, cards, paymentOptions == MealCheckSettings::PointsOrRoom,
                              {contextWhileOpen(),
                               [this](const MealPayment &mealPayment) {
                                   if (mealPayment.chargesRoom)
                                       chargeCurrentMealToRoom();
                                   else
                                       payCurrentMealWithPoints(mealPayment);
                               }},
                              {contextWhileOpen(), showRefusal});
        };
        fetchMemberCardsInRoom(currentMealCheck->rmno, {contextWhileOpen(), makeCurrentGuestHandler(promptPayment)},
                               makeMealErrorHandler());
    };
    const auto handleAnswer = [=](TheAlert::Button pressed) {
        if (pressed == TheAlert::YES)
            startPayment();
        else
            showRefusal();
    };
    TheAlert::show(Language::text(hasNoMeals ? "meal_none_question" : "meal_used_question", currentMealCheck->rmno,
                                  Language::text(paymentQuestionKey)),
                   {}, TheAlert::YES | TheAlert::NO, nullptr, {contextWhileOpen(), handleAnswer},
                   {.defaultButtonFlag = TheAlert::YES});
}

void PackagesBlendClient::chargeCurrentMealToRoom()
{
    const auto resultText = Language::text("meal_posted", currentMealCheck->rmno);
    chargeMealToRoom(
        currentMealCheck->rmno, *stationSettings,
        {contextWhileOpen(), makeCurrentGuestHandler([=, this] { finishMealCheck(Allowed, resultText); }, resultText)},
        makeMealErrorHandler());
}

void PackagesBlendClient::payCurrentMealWithPoints(const MealPayment &payment)
{
    const auto resultText = Language::text("meal_points_paid", currentMealCheck->rmno);
    payMealWithPoints(
        currentMealCheck->rmno, payment.cardNo, payment.points,
        {contextWhileOpen(), makeCurrentGuestHandler([=, this] { finishMealCheck(Allowed, resultText); }, resultText)},
        makeMealErrorHandler());
}

void PackagesBlendClient::finishMealCheck(MealCheckResult result, const QString &text, bool isSoundPlayed)
{
    showCheckResult(result, text);
    if (!waitingMealChecks.isEmpty()) // the sign will show the next guest
        showToast(text, result == Allowed ? ToastKind::Success : ToastKind::Error);
    if (!isSoundPlayed)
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

void PackagesBlendClient::showLateReply(const QString &text, bool isLatest)
{
    if (text.isEmpty())
        return;
    if (currentMealCheck || !isLatest)
        return showToast(text);
    showCheckResult(Allowed, text);
    loadRoomData();
    loadDayTotals();
}

// Resets the sign, because it may still say that the guest has eaten.
void PackagesBlendClient::handleConsumedMealCancelled()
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
        soundPlayer.playFiles({SoundPlayer::filePath(file)}, {});
    } else if (stationSettings->speaksRoomNumber() && result == Allowed) {
        soundPlayer.speakNumber(rmno);
    }
}

Callback<Fault> PackagesBlendClient::makeMealErrorHandler()
{
    return {contextWhileOpen(), makeCurrentGuestHandler([this](const Fault &fault) {
                const bool isRefused = PendingRequest::isCertainlyNotProcessed(fault);
                finishMealCheck(isRefused ? Refused : Unknown,
                                currentMealCheck->rmno +
                                    (isRefused ? QStringLiteral("  ✗\n") : QStringLiteral("  ?\n")) + faultText(fault));
            })};
}

void PackagesBlendClient::showCheckResult(MealCheckResult result, const QString &text)
{
    // Long explanations are for the receptionist, so they are smaller.
    const auto explanation = text.section(u'\n', 1);
    const bool hasLongExplanation = explanation.size() >= 40;
    sign->setTextFormat(hasLongExplanation ? Qt::RichText : Qt::PlainText);
    sign->setText(hasLongExplanation ? QStringLiteral("<div>%1</div><div style='font-size:%2px'>%3</div>")
                                           .arg(text.section(u'\n', 0, 0).toHtmlEscaped())
                                           .arg(Theme::size(17))
                                           .arg(explanation.toHtmlEscaped().replace(u'\n', QLatin1String("<br>")))
                                     : text);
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
        for (auto *list : {entitledMealListView, guests, consumedMealListView})
            list->clear();
        return;
    }
    const IgnoreFailuresScope backgroundCallScope;
    fetchMealsOfShownRoom({contextWhileOpen(), latestRoomDataRequest([this](const QList<PackageBfDetail> &meals) {
                               shownMeals = meals;
                               entitledMealListView->search();
                           })});
    const ListQuery roomQuery{.fields = {{"rmno", shownRoom}}};
    consumedMealListView->search(roomQuery);
    if (UserManager::hasRights("see_master_info"))
        guests->search(roomQuery);
}

void PackagesBlendClient::loadDayTotals()
{
    const IgnoreFailuresScope backgroundCallScope;
    breakFastHeardGet({contextWhileOpen(), [this](const std::optional<BreakFastNumDto> &day) {
                           const auto totals = day.value_or(BreakFastNumDto());
                           QStringList texts;
                           for (const auto &[caption, total] :
                                {std::pair("vuz_total", totals.bfTotal),
                                 {"vuz_today_used", totals.bfUsed},
                                 {"vuz_today_surplus", remainingQuantityText(totals.bfTotal, totals.bfUsed)},
                                 {"amount", totals.bfCost}})
                               texts << Language::text(caption) + u' ' + total;
                           totalsLabel->setText(texts.join(QStringLiteral("    ")));
                       }});
}

void PackagesBlendClient::setContinuousReading(bool on)
{
    if (on)
        doorCardReader->startContinuousReading(timeTi->value());
    else
        doorCardReader->stopReading();
    timeTi->setEnabled(!on);
    setText(timerBt, on ? "vuz_stop" : "vuz_cycle_readcard");
    if (openFlag())
        roomNumberInput->setFocus();
}
