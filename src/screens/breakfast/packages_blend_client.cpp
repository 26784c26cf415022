#include "screens/breakfast/packages_blend_client.h"

#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/housekeeping/breakfast_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/breakfast/meal_card_reader.h"
#include "screens/breakfast/meal_lists.h"
#include "ui/fields/inputs.h"

#include <QApplication>
#include <QCheckBox>

using namespace PosInterfaceQuellanFacadeService;

namespace {

QString said(const char *key, const QString &room, const QVariant &more = {}, const QVariant &most = {})
{
    return LanguageUtil::getMessage(Language::text(key), room, more, most);
}

// A list of its own behind a tab.
ListView::Table loaded(ListView::Table table)
{
    table.opensLoaded = true;
    return table;
}

} // namespace

PackagesBlendClient::PackagesBlendClient()
    : room(new RetypedInput)
    , packagesSearchMode(new QCheckBox)
    , stationBtn(new QPushButton)
    , timerBt(pushButton("vuz_cycle_readcard", this, [this] { setCycling(!cards->readsAll()); }))
    , timeTi(new CusNumericStepper(1, 60))
    , sign(new QLabel)
    , reader(new QLabel)
    , figures(new QLabel)
    , tabs(new Tabs({{"vuz_guest_information", [this] { return roomPage(); }},
                     {"vuz_available_andused", allMealsPage},
                     {"vuz_todayused_and_detail",
                      [this] {
                          return eatenPage(loaded(eatenToday()), {this, [this] { takenBack(); }});
                      }},
                     {"vuz_revocation_details", [] { return new ListView(loaded(eatenToday(true))); }}}))
    , cards(new MealCardReader(this, [this] { return guest || Popup::covers(this); }))
{
    setRefreshEnable(true);
    setText(packagesSearchMode, "meal_use_on_check");
    setPlaceholder(room, "room_no");
    setLook(room, "figure");
    room->setFixedWidth(Theme::size(110));
    setLook(reader, "muted");
    if (const int seconds = option("package", "auto_read_second").toInt(); seconds != 1)
        timeTi->setValue(seconds > 0 ? seconds : 3);
    sign->setAlignment(Qt::AlignCenter);
    sign->setMinimumHeight(Theme::size(124));
    sign->setWordWrap(true);
    connect(stationBtn, &QPushButton::clicked, this, [this] {
        if (UserManager::checkAuthAndAlert("mdf_point_set"))
            setUp(station.value_or(ofThisHotel<PosBfStation>()));
    });
    patience.setSingleShot(true);
    connect(&patience, &QTimer::timeout, this, [this] { end(Doubt, said("meal_slow", guest->rmno)); });
    connect(cards, &MealCardReader::told, reader, &QLabel::setText);
    connect(cards, &MealCardReader::nothingRead, this, [this] {
        if (!isTyping())
            room->setText({});
    });
    connect(cards, &MealCardReader::guestCame, this,
            [this](const QString &rmno, const QString &accnt) { check({.rmno = rmno, .accnt = accnt}); });
    connect(cards, &MealCardReader::refused, this, [this](const QString &text) {
        if (guest)
            return sayInPassing(text, Passing::Fault);
        name({});
        readRoom();
        show(Bad, text);
        sound(Bad);
    });
    auto *search = pushButton("search_label", this, [this] { checkFirst(); });
    Column{Row{noMargin, room, search, packagesSearchMode,
               pushButton("door_card_read", cards, [this] { cards->read(); }), timeTi, timerBt, reader, stretch,
               stationBtn,
               pushButton("vuz_generate_data", this,
                          [this] {
                              breakFastRebuild({whileOpen(), [this] { readDay(); }});
                          })},
           sign,
           Row{noMargin, tabs->buttons, stretch, figures},
           {tabs, 1}}
        .attachTo(this);
    setDefaultButton(search);
}

// What is known of the room that was asked for last.
QWidget *PackagesBlendClient::roomPage()
{
    entitled = new ListView(mealList([this](const ListQuery &, const ListAnswer &answer) { answer(asMeals(shown)); }));
    connect(entitled->grid, &Grid::picked, this, [this] {
        if (!rules.usesAtOnce && !guest)
            check({.rmno = shownRoom});
    });
    guests = new ListView(
        {.source = [](const ListQuery &query,
                      const ListAnswer &answer) { bfGuestDetail(query.fields["rmno"].toString(), answer); },
         .columns = {{"name", "guest_name", 140},
                     {"companyDescript", "company", 130},
                     {"dep", "dep_date", 100, GridColumn::Text, dayFormat},
                     chosenColumn("allowAccnt", "allow_account", 110, {{"T", "yesLabel"}, {"F", "noLabel"}}),
                     {"remark", "remark", 150}},
         .identity = "accnt"});
    auto *uses = eatenPage(eatenToday(), {this, [this] { takenBack(); }});
    eatenHere = uses->findChild<ListView *>();
    auto *page = new OCContainer;
    Column{noMargin, {entitled, 1}, Row{noMargin, {guests, 1}, {uses, 1}}}.attachTo(page);
    return page;
}

void PackagesBlendClient::opened()
{
    rules = MealRules::ofHotel();
    packagesSearchMode->setChecked(true);
    tabs->open(0);
    if (std::exchange(login, UserManager::whileLoggedIn()) != UserManager::whileLoggedIn()) {
        station.reset();
        stationBtn->setText(Language::text("vuz_change_operatingpoint"));
        room->clear();
        name({});
        readRoom();
    }
    cards->open(whileOpen());
    // Who switched it off lays one card at a time.
    for (QWidget *control : {static_cast<QWidget *>(timeTi), static_cast<QWidget *>(timerBt)})
        control->setVisible(option("package", "auto_read") != u"F");
    show(Quiet, Language::text("meal_welcome"));
    findStation();
    room->setFocus();
}

void PackagesBlendClient::findStation()
{
    bfStationget({whileOpen(), [this](const std::optional<PosBfStation> &found) {
                      if (!found || found->taCode.isEmpty())
                          return setUp(found.value_or(ofThisHotel<PosBfStation>()));
                      if (!take(*found))
                          rebuild();
                  }});
}

void PackagesBlendClient::closed()
{
    setCycling(false);
    sounds.stop();
    patience.stop();
    ++served;
    guest.reset();
    waiting.clear();
}

void PackagesBlendClient::refresh()
{
    if (!station)
        return findStation();
    readRoom();
    readDay();
    auto *page = tabs->currentWidget();
    auto *list = qobject_cast<ListView *>(page);
    (list ? list : page->findChild<ListView *>())->reload();
}

bool PackagesBlendClient::take(const PosBfStation &now)
{
    const bool isOther = !station || station->taCode != now.taCode || station->packageCat != now.packageCat;
    station = now;
    stationBtn->setText(LanguageUtil::localName(now.taDescript, now.taDescriptEn));
    if (isOther) {
        name({});
        rebuild();
    }
    return isOther;
}

void PackagesBlendClient::setUp(const PosBfStation &from)
{
    editStation(from, {whileOpen(), [this](const PosBfStation &now) { take(now); }},
                {whileOpen(), [this] {
                     if (!station)
                         show(Doubt, Language::text("meal_no_station"));
                 }});
}

void PackagesBlendClient::rebuild()
{
    breakFastRebuild({whileOpen(), [this] { refresh(); }});
}

// Nobody eats on yesterday's breakfasts.
void PackagesBlendClient::dayBegun()
{
    const Unheard background;
    station ? rebuild() : findStation();
}

void PackagesBlendClient::checkFirst(bool byCard)
{
    // Enter twice on one number is no second guest of the room.
    const bool isAgain = pressed.isValid() && pressed.elapsed() < QApplication::doubleClickInterval();
    pressed.start();
    if (isAgain && !room->isModified())
        return;
    const auto typed = room->text().trimmed();
    if (typed.isEmpty() && !rules.goesByAccount) {
        TheAlert::show(Language::text("vuz_querycontent_isnotnull"), Language::infoAlert(), TheAlert::OK, nullptr,
                       {whileOpen(), [this](TheAlert::Button) { room->setFocus(); }});
        return;
    }
    const bool isFree = byCard && option("package", "read_door_card_model") == u"0";
    if (!isFree && !UserManager::checkAuthAndAlert("rmno_use_pkg"))
        return;
    room->selectAll(); // the next number takes its place
    room->setModified(false);
    check({.rmno = typed});
}

void PackagesBlendClient::check(const MealCheck &next)
{
    if (!station)
        return show(Doubt, Language::text("meal_no_station"));
    if (rules.goesByAccount && next.accnt.isEmpty())
        return void(TheAlert::show(Language::text("meal_needs_card"), {}));
    if (guest)
        return waiting.append(next);
    guest = next;
    guest->onlyShows = !packagesSearchMode->isChecked();
    name(next.rmno, next.accnt);
    tabs->open(0); // what the sign says is of this room
    show(Quiet, next.rmno);
    askMeals({whileOpen(), ofGuest([this](const QList<PackageBfDetail> &meals) {
                  guest->meals = shown = meals;
                  if (guest->onlyShows)
                      return decide();
                  const auto goOn = [this](int eaten) {
                      // Who was told to ask again.
                      eaten ? end(Good, said("meal_eaten", guest->rmno, eaten, guest->left())) : decide();
                  };
                  findEaten(meals, {whileOpen(), ofGuest(goOn)}, failed());
              })},
             failed());
}

void PackagesBlendClient::decide()
{
    const auto meal = guest->meal();
    const auto use = [this, meal] { eat({{*meal, 1}}); };
    const Reply<> nobodyEats{whileOpen(), [this] { end(Quiet, said("meal_shown", guest->rmno, guest->left())); }};
    const auto next = guest->next(rules);
    if (next == MealCheck::AskWhoLeft || next == MealCheck::Choose || next == MealCheck::OfferToPay)
        readRoom(); // for whoever has to answer
    switch (next) {
    case MealCheck::Show:
        return guest->meals.isEmpty() ? end(Bad, said("meal_none", guest->rmno)) : nobodyEats();
    case MealCheck::Use:
        return use();
    case MealCheck::AskWhoLeft:
        TheAlert::show(
            said("vuz_guest_checkout_isblending", guest->rmno), Language::infoAlert(), TheAlert::OK | TheAlert::CANCEL,
            nullptr, {whileOpen(), [=](TheAlert::Button pressed) { pressed == TheAlert::OK ? use() : nobodyEats(); }});
        return;
    case MealCheck::Choose:
        return choosePortions(
            *guest,
            {whileOpen(), [=, this](const QList<MealPortions> &meals) { meals.isEmpty() ? nobodyEats() : eat(meals); }},
            nobodyEats);
    case MealCheck::OfferToPay:
        if (UserManager::checkAuth("see_master_info") != u"1")
            return offerToPay();
        return bfGuestDetail(guest->rmno, {whileOpen(), ofGuest([this](const QList<BreakFastGuestInfoDto> &guests) {
                                               guests.isEmpty() ? end(Bad, said("meal_nobody", guest->rmno))
                                                                : offerToPay();
                                           })},
                             failed());
    case MealCheck::Refuse:
        return end(Bad, said(guest->meals.isEmpty() ? "meal_none" : "meal_all_used", guest->rmno));
    }
}

// One kind after the other.
void PackagesBlendClient::eat(const QList<MealPortions> &meals, int eaten)
{
    const int all = eaten + meals.first().portions;
    const auto answer = said("meal_eaten", guest->rmno, all, guest->left() - all);
    const auto eatOn = [=, this] { meals.size() > 1 ? eat(meals.mid(1), all) : end(Good, answer); };
    useMeal(meals.first().meal, meals.first().portions, *station, {whileOpen(), ofGuest(eatOn, answer)}, failed());
}

void PackagesBlendClient::offerToPay()
{
    const bool hasNone = guest->meals.isEmpty();
    const auto why = said(hasNone ? "meal_none" : "meal_all_used", guest->rmno);
    const auto refuse = [=, this] { end(Bad, why, true); };
    const auto payment = rules.payment();
    const auto how = payment == MealRules::Room     ? "meal_offer_room"
                     : payment == MealRules::Points ? "meal_offer_points"
                                                    : "meal_offer_both";
    show(Bad, why);
    sound(Bad);
    const auto yes = [=, this] {
        if (payment == MealRules::Room)
            return post();
        const auto ask = [=, this](const QStringList &cards) {
            askForPoints(
                guest->rmno, cards, payment == MealRules::PointsOrRoom,
                {whileOpen(), [this](const PointPayment &chosen) { chosen.onRoom ? post() : payWithPoints(chosen); }},
                {whileOpen(), refuse});
        };
        findMealCards(guest->rmno, {whileOpen(), ofGuest(ask)}, failed());
    };
    TheAlert::show(said(hasNone ? "meal_none_question" : "meal_used_question", guest->rmno, Language::text(how)), {},
                   TheAlert::YES | TheAlert::NO, nullptr,
                   {whileOpen(), [=](TheAlert::Button pressed) { pressed == TheAlert::YES ? yes() : refuse(); }},
                   {.defaultButtonFlag = TheAlert::YES});
}

void PackagesBlendClient::post()
{
    const auto answer = said("meal_posted", guest->rmno);
    postMeal(guest->rmno, *station, {whileOpen(), ofGuest([=, this] { end(Good, answer); }, answer)}, failed());
}

void PackagesBlendClient::payWithPoints(const PointPayment &payment)
{
    const auto answer = said("meal_points_paid", guest->rmno);
    payMeal(guest->rmno, payment.cardNo, payment.points,
            {whileOpen(), ofGuest([=, this] { end(Good, answer); }, answer)}, failed());
}

void PackagesBlendClient::end(Tone tone, const QString &text, bool isHeard)
{
    show(tone, text);
    if (!waiting.isEmpty()) // the next one has the sign already
        sayInPassing(text, tone == Good ? Passing::Done : Passing::Fault);
    if (!isHeard)
        sound(tone, guest->rmno);
    readRoom();
    readDay();
    guest.reset();
    ++served;
    if (!cards->readsAll() && !Popup::covers(this))
        room->setFocus();
    if (!waiting.isEmpty())
        check(waiting.takeFirst());
}

void PackagesBlendClient::tellLate(const QString &text, bool isLatest)
{
    if (text.isEmpty())
        return;
    if (guest || !isLatest)
        return sayInPassing(text);
    show(Good, text);
    readRoom();
    readDay();
}

// What the sign said may be of the guest who can eat again.
void PackagesBlendClient::takenBack()
{
    if (!guest) {
        show(Quiet, Language::text("meal_welcome"));
        room->setFocus(Qt::OtherFocusReason); // the next number takes the place of the last one
    }
    readRoom();
    readDay();
}

void PackagesBlendClient::sound(Tone tone, const QString &rmno)
{
    const auto mode = station ? station->isSound : QString();
    if (mode == u"1" && tone != Quiet)
        sounds.play({Sounds::file(option("package", "package_sound_file").section(u';', tone != Good, tone != Good))},
                    {});
    else if ((mode == u"2" || mode == u"T") && tone == Good)
        sounds.say(rmno);
}

Reply<Fault> PackagesBlendClient::failed()
{
    return {whileOpen(), ofGuest([this](const Fault &fault) {
                const bool isRefused = Underway::isRefused(fault);
                end(isRefused ? Bad : Doubt,
                    guest->rmno + (isRefused ? QStringLiteral("  ✗\n") : QStringLiteral("  ?\n")) + faultText(fault));
            })};
}

void PackagesBlendClient::show(Tone tone, const QString &text)
{
    // What takes long to say is for the one at the desk.
    const auto more = text.section(u'\n', 1);
    const bool isLong = more.size() >= 40;
    sign->setTextFormat(isLong ? Qt::RichText : Qt::PlainText);
    sign->setText(isLong ? QStringLiteral("<div>%1</div><div style='font-size:%2px'>%3</div>")
                               .arg(text.section(u'\n', 0, 0).toHtmlEscaped())
                               .arg(Theme::size(17))
                               .arg(more.toHtmlEscaped().replace(u'\n', QLatin1String("<br>")))
                         : text);
    setLook(sign, tone == Good ? "signGood" : tone == Bad ? "signBad" : tone == Doubt ? "signDoubt" : "signQuiet");
}

// The next room, which stays there.
bool PackagesBlendClient::isTyping() const { return room->isModified() && !room->text().trimmed().isEmpty(); }

void PackagesBlendClient::name(const QString &rmno, const QString &accnt)
{
    shownRoom = rmno;
    shownAccnt = accnt;
    if (isTyping() && room->text().trimmed() != rmno)
        return;
    room->setText(rmno);
    room->selectAll();
}

void PackagesBlendClient::askMeals(const Reply<QList<PackageBfDetail>> &found, const Reply<Fault> &lost) const
{
    if (rules.goesByAccount)
        breakFastInfoByRmnoAccnt(shownAccnt, shownRoom, found, lost);
    else
        breakFastInfo(shownRoom, found, lost);
}

void PackagesBlendClient::readRoom()
{
    if (shownRoom.isEmpty()) {
        shown.clear();
        for (auto *list : {entitled, guests, eatenHere})
            list->clear();
        return;
    }
    const Unheard background;
    askMeals({whileOpen(), latestRoom([this](const QList<PackageBfDetail> &meals) {
                  shown = meals;
                  entitled->search();
              })});
    const ListQuery here{.fields = {{"rmno", shownRoom}}};
    eatenHere->search(here);
    if (UserManager::checkAuth("see_master_info") == u"1")
        guests->search(here);
}

void PackagesBlendClient::readDay()
{
    const Unheard background;
    breakFastHeardGet({whileOpen(), [this](const std::optional<BreakFastNumDto> &day) {
                           const auto now = day.value_or(BreakFastNumDto());
                           QStringList texts;
                           for (const auto &[caption, figure] :
                                {std::pair("vuz_total", now.bfTotal),
                                 {"vuz_today_used", now.bfUsed},
                                 {"vuz_today_surplus", mealsLeft(now.bfTotal, now.bfUsed)},
                                 {"amount", now.bfCost}})
                               texts << Language::text(caption) + u' ' + figure;
                           figures->setText(texts.join(QStringLiteral("    ")));
                       }});
}

void PackagesBlendClient::setCycling(bool on)
{
    if (on)
        cards->readAll(timeTi->value());
    else
        cards->stop();
    timeTi->setEnabled(!on);
    setText(timerBt, on ? "vuz_stop" : "vuz_cycle_readcard");
    if (openFlag())
        room->setFocus();
}
