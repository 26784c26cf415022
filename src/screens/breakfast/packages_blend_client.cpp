#include "screens/breakfast/packages_blend_client.h"

#include "base/text/language.h"
#include "hotel/calls/pending_request.h"
#include "hotel/housekeeping/breakfast_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "screens/breakfast/meal_card_reader.h"
#include "screens/breakfast/meal_lists.h"
#include "ui/fields/inputs.h"

#include <QApplication>
#include <QCheckBox>

using namespace PosInterfaceQuellanFacadeService;

namespace {

QString roomMessage(const char *key, const QString &room, const QVariant &count = {}, const QVariant &remaining = {})
{
    return LanguageUtil::getMessage(Language::text(key), room, count, remaining);
}

ListView::Table loadedOnOpen(ListView::Table table)
{
    table.loadsWhenOpened = true;
    return table;
}

} // namespace

PackagesBlendClient::PackagesBlendClient()
    : room(new SelectAllInput)
    , packagesSearchMode(new QCheckBox)
    , stationBtn(new QPushButton)
    , timerBt(pushButton("vuz_cycle_readcard", this,
                         [this] { setContinuousReading(!cardReader->isReadingContinuously()); }))
    , timeTi(new CusNumericStepper(1, 60))
    , sign(new QLabel)
    , readerStatus(new QLabel)
    , totalsLabel(new QLabel)
    , tabs(new Tabs({{"vuz_guest_information", [this] { return createRoomPage(); }},
                     {"vuz_available_andused", createAllMealsPage},
                     {"vuz_todayused_and_detail",
                      [this] {
                          return createConsumedMealsPage(loadedOnOpen(consumedMealTable()),
                                                         {this, [this] { handleMealCancelled(); }});
                      }},
                     {"vuz_revocation_details", [] { return new ListView(loadedOnOpen(consumedMealTable(true))); }}}))
    , cardReader(new MealCardReader(this, [this] { return currentGuest || Popup::covers(this); }))
{
    setRefreshEnable(true);
    setText(packagesSearchMode, "meal_use_on_check");
    setPlaceholder(room, "room_no");
    setStyleClass(room, "figure");
    room->setFixedWidth(Theme::size(110));
    setStyleClass(readerStatus, "muted");
    if (const int seconds = optionValue("package", "auto_read_second").toInt(); seconds != 1)
        timeTi->setValue(seconds > 0 ? seconds : 3);
    sign->setAlignment(Qt::AlignCenter);
    sign->setMinimumHeight(Theme::size(124));
    sign->setWordWrap(true);
    connect(stationBtn, &QPushButton::clicked, this, [this] {
        if (UserManager::checkAuthAndAlert("mdf_point_set"))
            configureStation(station.value_or(newHotelRecord<PosBfStation>()));
    });
    replyTimer.setSingleShot(true);
    connect(&replyTimer, &QTimer::timeout, this,
            [this] { finishGuest(Unknown, roomMessage("meal_slow", currentGuest->rmno)); });
    connect(cardReader, &MealCardReader::statusChanged, readerStatus, &QLabel::setText);
    connect(cardReader, &MealCardReader::noCardFound, this, [this] {
        if (!isTyping())
            room->setText({});
    });
    connect(cardReader, &MealCardReader::guestIdentified, this,
            [this](const QString &rmno, const QString &accnt) { checkGuest({.rmno = rmno, .accnt = accnt}); });
    connect(cardReader, &MealCardReader::cardRejected, this, [this](const QString &text) {
        if (currentGuest)
            return showToast(text, ToastKind::Error);
        showRoomNumber({});
        loadRoomData();
        showSign(Refused, text);
        playSound(Refused);
    });
    auto *search = pushButton("search_label", this, [this] { checkFirst(); });
    Column{Row{noMargin, room, search, packagesSearchMode,
               pushButton("door_card_read", cardReader, [this] { cardReader->readCard(); }), timeTi, timerBt,
               readerStatus, stretch, stationBtn,
               pushButton("vuz_generate_data", this,
                          [this] {
                              breakFastRebuild({openContext(), [this] { loadDayTotals(); }});
                          })},
           sign,
           Row{noMargin, tabs->buttons, stretch, totalsLabel},
           {tabs, 1}}
        .attachTo(this);
    setDefaultButton(search);
}

// Shows everything about the last room that was checked.
QWidget *PackagesBlendClient::createRoomPage()
{
    mealListView = new ListView(
        mealTable([this](const ListQuery &, const ListCallback &answer) { answer(toMealRows(shownMeals)); }));
    connect(mealListView->grid, &Grid::picked, this, [this] {
        if (!rules.usesPortionImmediately && !currentGuest)
            checkGuest({.rmno = shownRoom});
    });
    guests = new ListView(
        {.source = [](const ListQuery &query,
                      const ListCallback &answer) { bfGuestDetail(query.fields["rmno"].toString(), answer); },
         .columns = {{"name", "guest_name", 140},
                     {"companyDescript", "company", 130},
                     {"dep", "dep_date", 100, GridColumn::Text, dayFormat},
                     choiceColumn("allowAccnt", "allow_account", 110, {{"T", "yesLabel"}, {"F", "noLabel"}}),
                     {"remark", "remark", 150}},
         .identity = "accnt"});
    auto *consumedMealsPage = createConsumedMealsPage(consumedMealTable(), {this, [this] { handleMealCancelled(); }});
    consumedListView = consumedMealsPage->findChild<ListView *>();
    auto *page = new OCContainer;
    Column{noMargin, {mealListView, 1}, Row{noMargin, {guests, 1}, {consumedMealsPage, 1}}}.attachTo(page);
    return page;
}

void PackagesBlendClient::opened()
{
    rules = MealRules::load();
    packagesSearchMode->setChecked(true);
    tabs->open(0);
    if (std::exchange(shownSession, UserManager::sessionContext()) != UserManager::sessionContext()) {
        station.reset();
        stationBtn->setText(Language::text("vuz_change_operatingpoint"));
        room->clear();
        showRoomNumber({});
        loadRoomData();
    }
    cardReader->connectEncoder(openContext());
    // Hides these controls if the hotel has disabled continuous reading. Cards are then read one at a time.
    for (QWidget *control : {static_cast<QWidget *>(timeTi), static_cast<QWidget *>(timerBt)})
        control->setVisible(optionValue("package", "auto_read") != u"F");
    showSign(Neutral, Language::text("meal_welcome"));
    loadStation();
    room->setFocus();
}

void PackagesBlendClient::loadStation()
{
    bfStationget({openContext(), [this](const std::optional<PosBfStation> &found) {
                      if (!found || found->taCode.isEmpty())
                          return configureStation(found.value_or(newHotelRecord<PosBfStation>()));
                      if (!setStation(*found))
                          rebuildMeals();
                  }});
}

void PackagesBlendClient::closed()
{
    setContinuousReading(false);
    sounds.stop();
    replyTimer.stop();
    ++guestNumber;
    currentGuest.reset();
    waitingGuests.clear();
}

void PackagesBlendClient::refresh()
{
    if (!station)
        return loadStation();
    loadRoomData();
    loadDayTotals();
    auto *page = tabs->currentWidget();
    auto *list = qobject_cast<ListView *>(page);
    (list ? list : page->findChild<ListView *>())->reload();
}

bool PackagesBlendClient::setStation(const PosBfStation &newStation)
{
    const bool servesOtherMeals =
        !station || station->taCode != newStation.taCode || station->packageCat != newStation.packageCat;
    station = newStation;
    stationBtn->setText(LanguageUtil::localizedName(newStation.taDescript, newStation.taDescriptEn));
    if (servesOtherMeals) {
        showRoomNumber({});
        rebuildMeals();
    }
    return servesOtherMeals;
}

void PackagesBlendClient::configureStation(const PosBfStation &initialStation)
{
    editStation(initialStation, {openContext(), [this](const PosBfStation &savedStation) { setStation(savedStation); }},
                {openContext(), [this] {
                     if (!station)
                         showSign(Unknown, Language::text("meal_no_station"));
                 }});
}

void PackagesBlendClient::rebuildMeals()
{
    breakFastRebuild({openContext(), [this] { refresh(); }});
}

// Loads the breakfasts again, because yesterday's are no longer valid.
void PackagesBlendClient::handleNewBusinessDay()
{
    const IgnoreFailures background;
    station ? rebuildMeals() : loadStation();
}

void PackagesBlendClient::checkFirst(bool byCard)
{
    // Ignores a second Enter right after the first, because it doesn't mean another guest.
    const bool isRepeated = sinceLastCheck.isValid() && sinceLastCheck.elapsed() < QApplication::doubleClickInterval();
    sinceLastCheck.start();
    if (isRepeated && !room->isModified())
        return;
    const auto roomNumber = room->text().trimmed();
    if (roomNumber.isEmpty() && !rules.checksByAccount) {
        TheAlert::show(Language::text("vuz_querycontent_isnotnull"), Language::infoAlert(), TheAlert::OK, nullptr,
                       {openContext(), [this](TheAlert::Button) { room->setFocus(); }});
        return;
    }
    const bool needsNoPermission = byCard && optionValue("package", "read_door_card_model") == u"0";
    if (!needsNoPermission && !UserManager::checkAuthAndAlert("rmno_use_pkg"))
        return;
    room->selectAll(); // the next room number replaces the current one
    room->setModified(false);
    checkGuest({.rmno = roomNumber});
}

void PackagesBlendClient::checkGuest(const MealCheck &guest)
{
    if (!station)
        return showSign(Unknown, Language::text("meal_no_station"));
    if (rules.checksByAccount && guest.accnt.isEmpty())
        return void(TheAlert::show(Language::text("meal_needs_card"), {}));
    if (currentGuest)
        return waitingGuests.append(guest);
    currentGuest = guest;
    currentGuest->isInfoOnly = !packagesSearchMode->isChecked();
    showRoomNumber(guest.rmno, guest.accnt);
    tabs->open(0); // shows the data of the room whose number is on the sign
    showSign(Neutral, guest.rmno);
    fetchMeals({openContext(), forCurrentGuest([this](const QList<PackageBfDetail> &meals) {
                    currentGuest->meals = shownMeals = meals;
                    if (currentGuest->isInfoOnly)
                        return processGuest();
                    const auto proceed = [this](int portions) {
                        // An earlier request whose reply was lost has already consumed these portions.
                        portions ? finishGuest(Allowed, roomMessage("meal_eaten", currentGuest->rmno, portions,
                                                                    currentGuest->remainingPortions()))
                                 : processGuest();
                    };
                    findUnreportedPortions(meals, {openContext(), forCurrentGuest(proceed)}, errorHandler());
                })},
               errorHandler());
}

void PackagesBlendClient::processGuest()
{
    const auto meal = currentGuest->availableMeal();
    const auto consumeOne = [this, meal] { consumeMeals({{*meal, 1}}); };
    const Callback<> showOnly{
        openContext(), [this] {
            finishGuest(Neutral, roomMessage("meal_shown", currentGuest->rmno, currentGuest->remainingPortions()));
        }};
    const auto step = currentGuest->nextStep(rules);
    if (step == MealCheck::ConfirmDepartedGuest || step == MealCheck::ChoosePortions || step == MealCheck::OfferToPay)
        loadRoomData();
    switch (step) {
    case MealCheck::Show:
        return currentGuest->meals.isEmpty() ? finishGuest(Refused, roomMessage("meal_none", currentGuest->rmno))
                                             : showOnly();
    case MealCheck::Use:
        return consumeOne();
    case MealCheck::ConfirmDepartedGuest:
        TheAlert::show(
            roomMessage("vuz_guest_checkout_isblending", currentGuest->rmno), Language::infoAlert(),
            TheAlert::OK | TheAlert::CANCEL, nullptr,
            {openContext(), [=](TheAlert::Button pressed) { pressed == TheAlert::OK ? consumeOne() : showOnly(); }});
        return;
    case MealCheck::ChoosePortions:
        return choosePortions(
            *currentGuest,
            {openContext(),
             [=, this](const QList<MealPortions> &meals) { meals.isEmpty() ? showOnly() : consumeMeals(meals); }},
            showOnly);
    case MealCheck::OfferToPay:
        if (UserManager::checkAuth("see_master_info") != u"1")
            return offerPayment();
        return bfGuestDetail(currentGuest->rmno,
                             {openContext(), forCurrentGuest([this](const QList<BreakFastGuestInfoDto> &guests) {
                                  guests.isEmpty()
                                      ? finishGuest(Refused, roomMessage("meal_nobody", currentGuest->rmno))
                                      : offerPayment();
                              })},
                             errorHandler());
    case MealCheck::Reject:
        return finishGuest(
            Refused, roomMessage(currentGuest->meals.isEmpty() ? "meal_none" : "meal_all_used", currentGuest->rmno));
    }
}

void PackagesBlendClient::consumeMeals(const QList<MealPortions> &meals, int earlierPortions)
{
    const int totalPortions = earlierPortions + meals.first().portions;
    const auto result =
        roomMessage("meal_eaten", currentGuest->rmno, totalPortions, currentGuest->remainingPortions() - totalPortions);
    const auto consumeNext = [=, this] {
        meals.size() > 1 ? consumeMeals(meals.mid(1), totalPortions) : finishGuest(Allowed, result);
    };
    useMeal(meals.first().meal, meals.first().portions, *station, {openContext(), forCurrentGuest(consumeNext, result)},
            errorHandler());
}

void PackagesBlendClient::offerPayment()
{
    const bool hasNoMeals = currentGuest->meals.isEmpty();
    const auto reason = roomMessage(hasNoMeals ? "meal_none" : "meal_all_used", currentGuest->rmno);
    const auto refuse = [=, this] { finishGuest(Refused, reason, true); };
    const auto payment = rules.payment();
    const auto paymentKey = payment == MealRules::Room     ? "meal_offer_room"
                            : payment == MealRules::Points ? "meal_offer_points"
                                                           : "meal_offer_both";
    showSign(Refused, reason);
    playSound(Refused);
    const auto startPayment = [=, this] {
        if (payment == MealRules::Room)
            return postToRoom();
        const auto promptPayment = [=, this](const QStringList &cards) {
            promptPointPayment(currentGuest->rmno, cards, payment == MealRules::PointsOrRoom,
                               {openContext(),
                                [this](const PointPayment &pointPayment) {
                                    pointPayment.chargesRoom ? postToRoom() : payWithPoints(pointPayment);
                                }},
                               {openContext(), refuse});
        };
        findMemberCardsInRoom(currentGuest->rmno, {openContext(), forCurrentGuest(promptPayment)}, errorHandler());
    };
    TheAlert::show(
        roomMessage(hasNoMeals ? "meal_none_question" : "meal_used_question", currentGuest->rmno,
                    Language::text(paymentKey)),
        {}, TheAlert::YES | TheAlert::NO, nullptr,
        {openContext(), [=](TheAlert::Button pressed) { pressed == TheAlert::YES ? startPayment() : refuse(); }},
        {.defaultButtonFlag = TheAlert::YES});
}

void PackagesBlendClient::postToRoom()
{
    const auto result = roomMessage("meal_posted", currentGuest->rmno);
    chargeMealToRoom(currentGuest->rmno, *station,
                     {openContext(), forCurrentGuest([=, this] { finishGuest(Allowed, result); }, result)},
                     errorHandler());
}

void PackagesBlendClient::payWithPoints(const PointPayment &payment)
{
    const auto result = roomMessage("meal_points_paid", currentGuest->rmno);
    payMealWithPoints(currentGuest->rmno, payment.cardNo, payment.points,
                      {openContext(), forCurrentGuest([=, this] { finishGuest(Allowed, result); }, result)},
                      errorHandler());
}

void PackagesBlendClient::finishGuest(SignState state, const QString &text, bool isSoundPlayed)
{
    showSign(state, text);
    if (!waitingGuests.isEmpty()) // the sign will show the next guest
        showToast(text, state == Allowed ? ToastKind::Success : ToastKind::Error);
    if (!isSoundPlayed)
        playSound(state, currentGuest->rmno);
    loadRoomData();
    loadDayTotals();
    currentGuest.reset();
    ++guestNumber;
    if (!cardReader->isReadingContinuously() && !Popup::covers(this))
        room->setFocus();
    if (!waitingGuests.isEmpty())
        checkGuest(waitingGuests.takeFirst());
}

void PackagesBlendClient::showLateReply(const QString &text, bool isLatest)
{
    if (text.isEmpty())
        return;
    if (currentGuest || !isLatest)
        return showToast(text);
    showSign(Allowed, text);
    loadRoomData();
    loadDayTotals();
}

// Resets the sign, because it may still say that the guest has eaten.
void PackagesBlendClient::handleMealCancelled()
{
    if (!currentGuest) {
        showSign(Neutral, Language::text("meal_welcome"));
        room->setFocus(Qt::OtherFocusReason); // the next number replaces the current one
    }
    loadRoomData();
    loadDayTotals();
}

void PackagesBlendClient::playSound(SignState state, const QString &rmno)
{
    const auto mode = station ? station->isSound : QString();
    if (mode == u"1" && state != Neutral)
        sounds.play(
            {SoundPlayer::filePath(
                optionValue("package", "package_sound_file").section(u';', state != Allowed, state != Allowed))},
            {});
    else if ((mode == u"2" || mode == u"T") && state == Allowed)
        sounds.speakNumber(rmno);
}

Callback<Fault> PackagesBlendClient::errorHandler()
{
    return {openContext(), forCurrentGuest([this](const Fault &fault) {
                const bool isRefused = PendingRequest::isNotProcessed(fault);
                finishGuest(isRefused ? Refused : Unknown,
                            currentGuest->rmno + (isRefused ? QStringLiteral("  ✗\n") : QStringLiteral("  ?\n")) +
                                faultText(fault));
            })};
}

void PackagesBlendClient::showSign(SignState state, const QString &text)
{
    // Long explanations are for the receptionist, so they are smaller.
    const auto more = text.section(u'\n', 1);
    const bool isLong = more.size() >= 40;
    sign->setTextFormat(isLong ? Qt::RichText : Qt::PlainText);
    sign->setText(isLong ? QStringLiteral("<div>%1</div><div style='font-size:%2px'>%3</div>")
                               .arg(text.section(u'\n', 0, 0).toHtmlEscaped())
                               .arg(Theme::size(17))
                               .arg(more.toHtmlEscaped().replace(u'\n', QLatin1String("<br>")))
                         : text);
    setStyleClass(sign, state == Allowed   ? "signGood"
                        : state == Refused ? "signBad"
                        : state == Unknown ? "signDoubt"
                                           : "signQuiet");
}

// Whether the user is typing the next room number, which must not be overwritten.
bool PackagesBlendClient::isTyping() const { return room->isModified() && !room->text().trimmed().isEmpty(); }

void PackagesBlendClient::showRoomNumber(const QString &rmno, const QString &accnt)
{
    shownRoom = rmno;
    shownAccnt = accnt;
    if (isTyping() && room->text().trimmed() != rmno)
        return;
    room->setText(rmno);
    room->selectAll();
}

void PackagesBlendClient::fetchMeals(const Callback<QList<PackageBfDetail>> &found, const Callback<Fault> &failed) const
{
    if (rules.checksByAccount)
        breakFastInfoByRmnoAccnt(shownAccnt, shownRoom, found, failed);
    else
        breakFastInfo(shownRoom, found, failed);
}

void PackagesBlendClient::loadRoomData()
{
    if (shownRoom.isEmpty()) {
        shownMeals.clear();
        for (auto *list : {mealListView, guests, consumedListView})
            list->clear();
        return;
    }
    const IgnoreFailures background;
    fetchMeals({openContext(), latestRoom([this](const QList<PackageBfDetail> &meals) {
                    shownMeals = meals;
                    mealListView->search();
                })});
    const ListQuery roomQuery{.fields = {{"rmno", shownRoom}}};
    consumedListView->search(roomQuery);
    if (UserManager::checkAuth("see_master_info") == u"1")
        guests->search(roomQuery);
}

void PackagesBlendClient::loadDayTotals()
{
    const IgnoreFailures background;
    breakFastHeardGet({openContext(), [this](const std::optional<BreakFastNumDto> &day) {
                           const auto totals = day.value_or(BreakFastNumDto());
                           QStringList texts;
                           for (const auto &[caption, total] :
                                {std::pair("vuz_total", totals.bfTotal),
                                 {"vuz_today_used", totals.bfUsed},
                                 {"vuz_today_surplus", remainingMeals(totals.bfTotal, totals.bfUsed)},
                                 {"amount", totals.bfCost}})
                               texts << Language::text(caption) + u' ' + total;
                           totalsLabel->setText(texts.join(QStringLiteral("    ")));
                       }});
}

void PackagesBlendClient::setContinuousReading(bool on)
{
    if (on)
        cardReader->startContinuousReading(timeTi->value());
    else
        cardReader->stop();
    timeTi->setEnabled(!on);
    setText(timerBt, on ? "vuz_stop" : "vuz_cycle_readcard");
    if (openFlag())
        room->setFocus();
}
