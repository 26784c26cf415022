#include "screens/breakfast/packages_blend_client.h"

#include "base/text/language.h"
#include "device/commands.h"
#include "hotel/calls/underway.h"
#include "hotel/doorcard/door_card.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/housekeeping/breakfast_service.h"
#include "hotel/staff/session.h"
#include "local/language_util.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/fields/inputs.h"
#include "ui/panels/fault_message.h"

#include <QCheckBox>

using namespace PosInterfaceQuellanFacadeService;

namespace {

QString said(const char *key, const QString &room, const QVariant &more = {}, const QVariant &most = {})
{
    return LanguageUtil::getMessage(Language::text(key), room, more, most);
}

// Nobody serves the next guest while a window waits for an answer about this one.
constexpr std::chrono::seconds longestRead{10};

const GridColumn roomNumber{"rmno", "room_no", 70};

QList<GridColumn> mealColumns()
{
    return {roomNumber,
            {"descript|descriptEn", "descript", 150},
            {"name", "guest_name", 130},
            {"quantity", "meal_granted", 80},
            {"quantityUsed", "vuz_hasbeen_used", 80},
            {"quantityleft", "vuz_surplus", 80},
            {"startingTime", "meal_from", 70},
            {"closingTime", "meal_until", 70}};
}

ListFigure mealsIn(const char *caption, const char *field)
{
    return {caption, [field](const QVariantList &rows) {
                double sum = 0;
                for (const auto &row : rows)
                    sum += value(row, field).toDouble();
                return QVariant(sum);
            }};
}

QList<ListFigure> mealFigures()
{
    return {mealsIn("vuz_total", "quantity"), mealsIn("vuz_hasbeen_used", "quantityUsed"),
            mealsIn("vuz_surplus", "quantityleft")};
}

QList<PackageBfDetail> counted(QList<PackageBfDetail> meals)
{
    for (auto &meal : meals)
        meal.quantityleft = mealsLeft(meal.quantity, meal.quantityUsed);
    return meals;
}

QList<GridColumn> useColumns()
{
    return {roomNumber,
            {"descript", "descript", 150},
            {"quantity", "article_num", 70},
            {"createUser", "create_user", 90},
            {"createDatetime", "datetime", 110, GridColumn::Text, "MM-DD JJ:NN"}};
}

// Uses of the day that stand, or that were taken back.
ListSource usesOfDay(const QString &sta)
{
    return [sta](const ListQuery &query, const ListAnswer &answer) {
        breakFastCostList({}, query.fields["rmno"].toString(), sta, answer);
    };
}

// A list of the day; of uses, one may be taken back.
QWidget *pageOf(const ListView::Table &table, const Reply<> &takenBack = {})
{
    auto *list = new ListView(table);
    auto *page = new OCContainer;
    const Column column{noMargin, {list, 1}};
    if (takenBack) {
        auto *actions = new ListActions(
            list,
            {{.caption = "meal_take_back",
              .icon = "undo",
              .works = [](const QVariant &use) { return use.isValid(); },
              .question = "meal_take_back_question",
              .call = [](const QVariant &use, const Done &done) { breakFastCancel(toRecord<PosBfCost>(use), done); }}});
        QObject::connect(actions, &ActionList::done, list, [takenBack] { takenBack(); });
        column->addWidget(new ActionBar(actions));
    }
    column.attachTo(page);
    return page;
}

void listAllMeals(const ListQuery &, const ListAnswer &answer)
{
    breakFastInfoAll({qApp, [answer](const QList<PackageBfDetail> &meals) { answer(asRows(counted(meals))); }});
}

} // namespace

PackagesBlendClient::PackagesBlendClient()
    : room(new RetypedInput)
    , packagesSearchMode(new QCheckBox)
    , stationBtn(new QPushButton)
    , readDoorCard(pushButton("door_card_read", this, [this] { readCard(); }))
    , timerBt(pushButton("vuz_cycle_readcard", this, [this] { setCycling(!cycle.isActive()); }))
    , timeTi(new CusNumericStepper(1, 60))
    , sign(new QLabel)
    , reader(new QLabel)
    , figures(new QLabel)
    , tabs(new Tabs(
          {{"vuz_guest_information", [this] { return roomPage(); }},
           {"vuz_available_andused",
            [] {
                return pageOf(
                    {.source = listAllMeals, .columns = mealColumns(), .opensLoaded = true, .figures = mealFigures()});
            }},
           {"vuz_todayused_and_detail",
            [this] {
                return pageOf({.source = usesOfDay("I"), .columns = useColumns(), .opensLoaded = true},
                              {this, [this] { readDay(); }});
            }},
           {"vuz_revocation_details",
            [] { return pageOf({.source = usesOfDay("X"), .columns = useColumns(), .opensLoaded = true}); }}}))
{
    setRefreshEnable(true);
    setText(packagesSearchMode, "meal_use_on_check");
    setPlaceholder(room, "room_no");
    setLook(room, "figure");
    room->setFixedWidth(Theme::size(110));
    setLook(reader, "muted");
    sign->setAlignment(Qt::AlignCenter);
    sign->setMinimumHeight(Theme::size(124));
    sign->setWordWrap(true);
    connect(stationBtn, &QPushButton::clicked, this, [this] {
        if (UserManager::checkAuthAndAlert("mdf_point_set"))
            setUp(station.value_or(PosBfStation()));
    });
    patience.setSingleShot(true);
    connect(&patience, &QTimer::timeout, this, [this] { end(Doubt, said("meal_slow", guest->rmno)); });
    connect(&cycle, &QTimer::timeout, this, [this] {
        if (!guest && !Popup::covers(this) && replyDue.hasExpired())
            readCard();
    });
    auto *search = pushButton("search_label", this, [this] { searchTyped(); });
    Column{Row{noMargin, room, search, packagesSearchMode, readDoorCard, timeTi, timerBt, reader, stretch, stationBtn,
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
    entitled =
        new ListView({.source = [this](const ListQuery &, const ListAnswer &answer) { answer(asRows(counted(shown))); },
                      .columns = mealColumns(),
                      .figures = mealFigures()});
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
                     {"remark", "remark", 150}},
         .identity = "accnt"});
    auto *uses = pageOf({.source = usesOfDay("I"), .columns = useColumns()}, {this, [this] {
                                                                                  readRoom();
                                                                                  readDay();
                                                                              }});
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
        stationBtn->setText({});
        room->clear();
        shownRoom.clear();
        readRoom();
    }
    const int seconds = option("package", "auto_read_second").toInt();
    if (!encoder)
        timeTi->setValue(seconds > 0 ? seconds : 3);
    encoder = new DeviceChannel(
        IntSocketUtil::DOORCARD, whileOpen(), [this](const DeviceReply &reply) { cardRead(reply); },
        [this](const QString &error) {
            replyDue = {};
            reader->setText(error);
            if (!cycle.isActive())
                show(Bad, error);
        });
    show(Quiet, Language::text("meal_welcome"));
    bfStationget({whileOpen(), [this](const std::optional<PosBfStation> &found) {
                      if (!found || found->taCode.isEmpty())
                          return setUp(found.value_or(PosBfStation()));
                      if (!take(*found))
                          rebuild();
                  }});
    room->setFocus();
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
    readRoom();
    readDay();
    if (tabs->currentIndex() > 0)
        tabs->currentWidget()->findChild<ListView *>()->reload();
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

void PackagesBlendClient::searchTyped()
{
    const auto typed = room->text().trimmed();
    if (rules.goesByAccount) {
        TheAlert::show(Language::text("meal_needs_card"));
        return;
    }
    if (typed.isEmpty()) {
        TheAlert::show(Language::text("vuz_querycontent_isnotnull"), Language::text("system_hint_colon"), TheAlert::OK,
                       nullptr, {whileOpen(), [this](TheAlert::Button) { room->setFocus(); }});
        return;
    }
    if (!UserManager::checkAuthAndAlert("rmno_use_pkg"))
        return;
    room->selectAll(); // the next number takes its place
    room->setModified(false);
    check({.rmno = typed});
}

void PackagesBlendClient::check(const MealCheck &next)
{
    if (!station)
        return show(Doubt, Language::text("meal_no_station"));
    if (guest)
        return waiting.append(next);
    guest = next;
    guest->onlyShows = !packagesSearchMode->isChecked();
    name(next.rmno);
    show(Quiet, next.rmno);
    const Reply<QList<PackageBfDetail>> found{whileOpen(), ofGuest([this](const QList<PackageBfDetail> &meals) {
                                                  guest->meals = shown = meals;
                                                  decide();
                                              })};
    if (rules.goesByAccount)
        breakFastInfoByRmnoAccnt(next.accnt, next.rmno, found, failed());
    else
        breakFastInfo(next.rmno, found, failed());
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
        TheAlert::show(said("vuz_guest_checkout_isblending", guest->rmno), Language::text("system_hint_colon"),
                       TheAlert::OK | TheAlert::CANCEL, nullptr,
                       {whileOpen(), [=](TheAlert::Button pressed) { pressed == TheAlert::OK ? use() : nobodyEats(); }},
                       {.isRisky = true});
        return;
    case MealCheck::Choose:
        return choosePortions(
            *guest,
            {whileOpen(), [=, this](const QList<MealPortions> &meals) { meals.isEmpty() ? nobodyEats() : eat(meals); }},
            nobodyEats);
    case MealCheck::OfferToPay:
        return offerToPay();
    case MealCheck::Refuse:
        return end(Bad, said(guest->meals.isEmpty() ? "meal_none" : "meal_all_used", guest->rmno));
    }
}

// One kind after the other.
void PackagesBlendClient::eat(const QList<MealPortions> &meals, int eaten)
{
    const int all = eaten + meals.first().portions;
    useMeal(meals.first().meal, meals.first().portions, *station,
            {whileOpen(), ofGuest([=, this] {
                 if (meals.size() > 1)
                     return eat(meals.mid(1), all);
                 end(Good, said("meal_eaten", guest->rmno, all, guest->left() - all));
             })},
            failed());
}

void PackagesBlendClient::offerToPay()
{
    const bool hasNone = guest->meals.isEmpty();
    const auto refuse = [=, this] { end(Bad, said(hasNone ? "meal_none" : "meal_all_used", guest->rmno)); };
    const auto payment = rules.payment();
    const auto how = payment == MealRules::Room     ? "meal_offer_room"
                     : payment == MealRules::Points ? "meal_offer_points"
                                                    : "meal_offer_both";
    show(Bad, said(hasNone ? "meal_none" : "meal_all_used", guest->rmno));
    const auto yes = [=, this] {
        if (payment == MealRules::Room)
            return post();
        askForPoints(
            guest->rmno, payment == MealRules::PointsOrRoom,
            {whileOpen(), [this](const PointPayment &chosen) { chosen.onRoom ? post() : payWithPoints(chosen); }},
            {whileOpen(), refuse});
    };
    TheAlert::show(said(hasNone ? "meal_none_question" : "meal_used_question", guest->rmno, Language::text(how)), {},
                   TheAlert::YES | TheAlert::NO, nullptr,
                   {whileOpen(), [=](TheAlert::Button pressed) { pressed == TheAlert::YES ? yes() : refuse(); }},
                   {.defaultButtonFlag = TheAlert::YES, .isRisky = true});
}

void PackagesBlendClient::post()
{
    postMeal(guest->rmno, *station, {whileOpen(), ofGuest([this] { end(Good, said("meal_posted", guest->rmno)); })},
             failed());
}

void PackagesBlendClient::payWithPoints(const PointPayment &payment)
{
    packagePointExchange({}, payment.cardNo, payment.points, guest->rmno, {},
                         {whileOpen(), ofGuest([this] { end(Good, said("meal_points_paid", guest->rmno)); })},
                         failed());
}

void PackagesBlendClient::end(Tone tone, const QString &text)
{
    show(tone, text);
    if (!waiting.isEmpty() && tone != Good)
        sayInPassing(text, Passing::Fault); // the next one has the sign already
    const auto files = option("package", "package_sound_file").split(u';');
    const auto mode = station ? station->isSound : QString();
    if (mode == u"1" && tone != Quiet)
        sounds.play({Sounds::file(files.value(tone == Good ? 0 : 1))}, {});
    else if ((mode == u"2" || mode == u"T") && tone == Good)
        sounds.say(guest->rmno);
    readRoom();
    readDay();
    guest.reset();
    ++served;
    if (!cycle.isActive() && !Popup::covers(this))
        room->setFocus();
    if (!waiting.isEmpty())
        check(waiting.takeFirst());
}

Reply<Fault> PackagesBlendClient::failed()
{
    return {whileOpen(), ofGuest([this](const Fault &fault) {
                const bool isRefused = Underway::isRefused(fault);
                end(isRefused ? Bad : Doubt, guest->rmno + u'\n' + faultText(fault));
            })};
}

void PackagesBlendClient::show(Tone tone, const QString &text)
{
    sign->setText(text);
    setLook(sign, tone == Good ? "signGood" : tone == Bad ? "signBad" : tone == Doubt ? "signDoubt" : "signQuiet");
}

// In the field, unless somebody is typing the next room there.
void PackagesBlendClient::name(const QString &rmno)
{
    shownRoom = rmno;
    if (room->isModified() && room->text().trimmed() != rmno)
        return;
    room->setText(rmno);
    room->selectAll();
}

void PackagesBlendClient::readRoom()
{
    const auto rmno = shownRoom;
    if (rmno.isEmpty()) {
        shown.clear();
        for (auto *list : {entitled, guests, eatenHere})
            list->clear();
        return;
    }
    const Unheard background;
    breakFastInfo(rmno, {whileOpen(), latestRoom([this](const QList<PackageBfDetail> &meals) {
                             shown = meals;
                             entitled->search();
                         })});
    const ListQuery here{.fields = {{"rmno", rmno}}};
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

void PackagesBlendClient::readCard()
{
    replyDue.setRemainingTime(longestRead);
    encoder->send(IntSocketUtil::doorCard("20"));
}

void PackagesBlendClient::cardRead(const DeviceReply &reply)
{
    replyDue = {};
    const bool cycles = cycle.isActive();
    if (!reply.isSuccess()) {
        reader->setText(cycles ? Language::text("meal_card_wanted") + "  " + reply.text.section(u'|', -1) : QString());
        laid.takeAway();
        if (!cycles)
            show(Bad, Language::text("read_doorcard_failed"));
        return;
    }
    reader->clear();
    if (!cycles || laid.isNew(reply.text))
        findRoom(reply);
}

void PackagesBlendClient::findRoom(const DeviceReply &reply)
{
    const auto unknown = [this] {
        name({});
        readRoom();
        show(Bad, Language::text("read_doorcard_failed") + u'\n' + Language::text("no_room_no"));
    };
    const auto serve = [=, this](const QString &rmno, const QString &accnt) {
        if (rmno.isEmpty())
            return unknown();
        const bool isNew = laid.isNewRoom(rmno);
        if (isNew || !cycle.isActive() || option("package", "auto_read_card_model") != u"1")
            check({.rmno = rmno, .accnt = accnt});
    };
    const Reply<Fault> lost{whileOpen(), [=](const Fault &) { unknown(); }};
    const Unheard background;
    const auto kind = reply.field(2), number = reply.field(3);
    if (kind == u"20" || kind == u"21" || kind == u"22")
        DoorcardFacadeService::readDoorcardMapbyLockNo(number,
                                                       {whileOpen(),
                                                        [=, this](const std::optional<DoorcardMap> &lock) {
                                                            serve(lock ? lock->rmno : QString(), {});
                                                            const int pause =
                                                                option("package", "auto_read_card_delay_set").toInt();
                                                            if (lock && pause > 0 && cycle.isActive())
                                                                cycle.setInterval(pause * second);
                                                        }},
                                                       lost);
    else if (kind == u"23")
        DoorcardFacadeService::fingLastDoorCardLogByCardno(
            number, {},
            {whileOpen(),
             [=](const std::optional<DoorcardLog> &card) { card ? serve(card->rmno, card->accnt) : unknown(); }},
            lost);
    else
        show(Bad, Language::text(kind.isEmpty() ? "interface_no_data" : "instruct_error"));
}

void PackagesBlendClient::setCycling(bool on)
{
    if (on)
        cycle.start(timeTi->value() * second);
    else
        cycle.stop();
    laid.takeAway();
    reader->clear();
    timeTi->setEnabled(!on);
    setText(timerBt, on ? "vuz_stop" : "vuz_cycle_readcard");
    if (openFlag())
        room->setFocus();
}
