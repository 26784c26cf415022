#include "screens/rooms/board/room_status_view.h"

#include "app/open_stay.h"
#include "app/rights.h"
#include "app/window/module_area.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/calls/common_service.h"
#include "hotel/room/room_service.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/shared_state.h"
#include "hotel/stay/new_stay_defaults.h"
#include "hotel/stay/stay.h"
#include "local/options.h"
#include "remote/background.h"
#include "screens/checkin/quick/master_check_in_by_police.h"
#include "screens/rooms/board/change_panel.h"
#include "screens/rooms/board/chart_container.h"
#include "screens/rooms/board/filter_panel.h"
#include "screens/rooms/board/quick_panel.h"
#include "screens/rooms/board/room_legend.h"
#include "screens/rooms/board/room_tip.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/grids/record_model.h"
#include "ui/hands/shortcut.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"

#include <QLabel>
#include <QPushButton>

using RoomBoard::Filter;

namespace {

constexpr int usualInterval = 300, shortestInterval = 10; // seconds

} // namespace

RoomStatusView::RoomStatusView()
    : search(new TextInputEx(icon("search"), "board_search"))
    , roomCount(new QLabel)
    , btnFilter(new QPushButton)
    , actions(new QWidget)
    , changePanel(new ChangePanel([this](const QString &typed) {
        const auto *room = chart->room(typed);
        return room ? room->rmno : QString();
    }))
    , quickCheckInContainer(new QuickPanel([this](const QString &rmno) {
        const auto *room = chart->room(rmno);
        return room && RoomBoard::stateOf(*room) == RoomBoard::VacantDirty;
    }))
    , filterPanel(new FilterPanel(itemFilter))
    , chart(new ChartContainer)
    , tip(new RoomToolTip(this))
    , poll(usualInterval + 1, [this] { load(true); })
{
    Row bar{noMargin, {search, 1}};
    bar->setSpacing(Theme::size(3));
    search->setMinimumWidth(Theme::size(80));
    search->setMaximumWidth(Theme::size(150));
    for (int i = 0; i < RoomBoard::toggles().size(); ++i) {
        auto *toggle = new QPushButton;
        toggle->setObjectName(RoomBoard::toggles()[i].text);
        toggle->setCheckable(true);
        setLook(toggle, "segment");
        connect(toggle, &QPushButton::clicked, this, [this, i] { roomFilter(i); });
        toggles << toggle;
        bar->addWidget(toggle);
    }
    bar->addWidget(roomCount);
    bar->addStretch();
    auto *help = new QPushButton(icon("help"), {});
    setTip(help, "board_legend");
    setLook(help, "narrow");
    auto *overview = new QPushButton;
    for (const auto &[button, picture, tip] :
         {std::tuple(overview, "board", "board_overview"), {btnFilter, "filter", "board_filter"}}) {
        button->setIcon(icon(picture));
        button->setCheckable(true);
        setTip(button, tip);
        setLook(button, "narrow");
    }

    makeActions();
    Row views{noMargin, {actions, 1}, overview, btnFilter, help};
    views->setSpacing(Theme::size(4));

    Column{bar, views, changePanel, quickCheckInContainer, filterPanel, {chart, 1}}.attachTo(this);
    changePanel->hide();
    quickCheckInContainer->hide();
    filterPanel->hide();
    for (const auto *line : std::initializer_list<QWidget *>{this, actions})
        for (auto *button : line->findChildren<QPushButton *>(Qt::FindDirectChildrenOnly))
            button->setFocusPolicy(Qt::TabFocus); // after a click the next room's number is typed

    connect(search, &QLineEdit::returnPressed, this, &RoomStatusView::roomQuery);
    connect(search, &TextInputEx::iconClick, this, &RoomStatusView::roomQuery);
    connect(search, &QLineEdit::textEdited, chart, &ChartContainer::goTo);
    connect(btnFilter, &QPushButton::toggled, this, [this](bool on) {
        filterPanel->setVisible(on);
        if (!on) {
            itemFilter.clear();
            for (auto *toggle : std::as_const(toggles))
                toggle->setChecked(false);
            chart->setItemFilter(itemFilter);
        }
    });
    connect(overview, &QPushButton::toggled, chart, &ChartContainer::setOverview);
    // The rooms are in other places then.
    for (auto *view : {overview, btnFilter})
        connect(view, &QPushButton::toggled, this, &RoomStatusView::hideTip);
    connect(help, &QPushButton::clicked, this,
            [this, help] { (new SubListRoomHelp(look.value_or(RoomStaClass())))->open(help, true); });
    connect(filterPanel, &FilterPanel::filterChanged, this, [this] {
        hideTip();
        chart->setItemFilter(itemFilter);
    });
    connect(quickCheckInContainer, &QuickPanel::checkedIn, this, &RoomStatusView::openCheckedIn);
    connect(quickCheckInContainer, &QuickPanel::guestKnown, chart, [this] { chart->setFocus(); });
    connect(changePanel, &ChangePanel::confirmed, this, &RoomStatusView::send);
    // Picked as if their tiles had been pressed, the last one first.
    connect(changePanel, &ChangePanel::roomsTyped, chart, [this](const QStringList &typed) {
        chart->select({typed.rbegin(), typed.rend()});
    });
    for (auto *panel : std::initializer_list<PickPanel *>{changePanel, quickCheckInContainer}) {
        connect(panel, &PickPanel::cancelled, this, &RoomStatusView::endMode);
        shortcut(panel, Qt::Key_Escape, [this] { endMode(); });
    }

    connect(chart, &ChartContainer::pressed, this, &RoomStatusView::pressed);
    connect(chart, &ChartContainer::opened, this, &RoomStatusView::openRoom);
    connect(chart, &ChartContainer::scrolled, this, &RoomStatusView::hideTip);
    connect(chart, &ChartContainer::dataChanged, this, &RoomStatusView::showCounts);
    tipDelay.setSingleShot(true);
    connect(&tipDelay, &QTimer::timeout, this, [this] { showTip(tipRoom); });
    connect(chart, &ChartContainer::hovered, this, [this](const QString &rmno) {
        if (!isOn("house", "mouse_over_is_show_tips") || isPicking())
            return;
        hideTip();
        tipRoom = rmno;
        if (!rmno.isEmpty())
            tipDelay.start(2000);
    });
    connect(tip, &RoomToolTip::stayChosen, this, [](Num id) { openStay(id); });
    connect(tip, &RoomToolTip::checkInChosen, this, &RoomStatusView::checkIn);
    connect(tip, &RoomToolTip::reservationChosen, this, &RoomStatusView::reserve);
    followLanguage(this, [this] { showCounts(counts, all); });
}

// What is done to the rooms that are picked then.
void RoomStatusView::makeActions()
{
    const auto action = [this](const char *name, const char *picture, std::function<void()> press) {
        auto *button = pushButton(name, this, std::move(press));
        button->setIcon(icon(picture));
        return button;
    };
    auto *EditMasterFast = action("quick_reg_model", "key", [this] { beginQuick(true); }),
         *EditR = action("res_model", "calendar", [this] { beginQuick(false); }),
         *clean = action("clean_house", "cleaning", [this] { begin(*RoomChanges::find("C")); }),
         *DoorCard = action("door_card", "card", DoorCardReader::readCard),
         *quickCheckInByPolice = action("board_police_check_in", "identity", [this] {
             auto *registered = new MasterCheckInByPolice("roomSta", {});
             // Who was checked in there has a room by now.
             connect(registered, &QObject::destroyed, whileOpen(), [this] { load(true); });
             registered->open();
         });
    auto *states = new QPushButton(icon("down"), {});
    setText(states, "board_states");
    connect(states, &QPushButton::clicked, this, [this, states] {
        auto *callout = new CalloutPanel;
        callout->arrowStyle = "top";
        Column changes{};
        for (const auto &change : RoomChanges::table())
            if (change.mode != QByteArrayView("C"))
                changes->addWidget(callout->choice(change.name, [this, &change] { begin(change); }));
        changes.attachTo(callout->content());
        callout->open(states);
    });
    Row does{noMargin, EditMasterFast, EditR, clean, states, DoorCard, quickCheckInByPolice, stretch};
    does->setSpacing(Theme::size(4));
    does.attachTo(actions);
    auto inPlace = actions->sizePolicy();
    inPlace.setRetainSizeWhenHidden(true); // the views stay at the right
    actions->setSizePolicy(inPlace);
    EditR->setVisible(Views::hasClient(StaticConst::CLIENT_RESRV));
}

void RoomStatusView::opened()
{
    bool given = false;
    const int interval = option("house", "rmmap_interval").toDouble(&given);
    poll.setEvery(std::max(shortestInterval, given ? interval : usualInterval) + 1);
    poll.start();
    endMode();
    loadLists();
    loadLook();
    chart->setFocus();
}

void RoomStatusView::closed()
{
    poll.stop();
    mode = nullptr;
    changePanel->hide();
    quickCheckInContainer->hide();
    actions->show();
    chart->setMultiSelect(false);
    chart->setRooms({});
    searched.clear();
    search->clear();
    hideTip();
}

void RoomStatusView::refresh()
{
    if (look)
        load(false);
    else
        loadLook();
}

void RoomStatusView::loadLists()
{
    const std::pair<const char *, const char *> lists[] = {{Filter::Feature, "list_room_feature_f"},
                                                           {Filter::Type, "list_I_rmtype_f"},
                                                           {Filter::Floor, "list_I_room_floor_f"},
                                                           {Filter::CardLevel, "card_level_f"}};
    const Unheard background;
    for (const auto &[category, list] : lists) {
        if (category == Filter::CardLevel && !isOn("house", "is_card_level"))
            continue;
        FCommonFacadeService::listBySyslistMeta(
            {}, list, {}, {whileOpen(), [this, category = QString(category)](const QVariantList &rows) {
                               filterPanel->setItems(category, rows);
                               if (category != QLatin1String(Filter::Floor))
                                   return;
                               QHash<QString, QString> names;
                               for (const auto &row : rows)
                                   names.insert(value(row, "code").toString(),
                                                localValue(row, "descript|descriptEn").toString());
                               chart->setFloorNames(names);
                           }});
    }
}

void RoomStatusView::loadLook()
{
    FRoomFacadeService::findRoomStaClass(
        {}, {whileOpen(), [this](const std::optional<RoomStaClass> &found) {
                 look = found;
                 if (!look)
                     return void(TheAlert::show(Language::text("no_query_house_sta_style"), {}));
                 RoomBoard::correctLook(*look);
                 StaticVar::roomStaClass = std::make_shared<RoomStaClass>(*look);
                 chart->setRoomStaClass(*look);
                 load(false);
             }});
}

// What the user asked for is waited for; the rest changes the board under the user's hands and takes nothing away.
void RoomStatusView::load(bool quietly)
{
    if (!look)
        return;
    poll.reset();
    RoomStaQueryDto query;
    query.orderByColumn = look->orderByColumn;
    query.orderBySql = look->orderBySql;
    std::optional<Unheard> background;
    if (quietly)
        background.emplace();
    FRoomFacadeService::findRealTimeRoomSta("1", lastUpdate, searched, query, look->isColumn, {},
                                            {whileOpen(), rooms([this](const std::optional<RealTimeRoomStaPag> &page) {
                                                 if (!page)
                                                     return; // nothing has changed
                                                 lastUpdate = page->updateTime;
                                                 chart->setRooms(page->rtrs);
                                             })});
}

void RoomStatusView::roomQuery()
{
    hideTip();
    searched = search->text().trimmed();
    search->selectAll();
    load(false);
}

void RoomStatusView::roomFilter(int pressedToggle)
{
    hideTip();
    itemFilter.clear(Filter::Status);
    for (int i = 0; i < toggles.size(); ++i)
        if (i != pressedToggle)
            toggles[i]->setChecked(false);
    if (toggles[pressedToggle]->isChecked())
        itemFilter.set(Filter::Status, RoomBoard::toggles()[pressedToggle].code, true);
    chart->setItemFilter(itemFilter);
}

void RoomStatusView::showCounts(const QList<int> &newCounts, int newAll)
{
    counts = newCounts;
    all = newAll;
    for (int i = 0; i < toggles.size(); ++i)
        toggles[i]->setText(Language::text(RoomBoard::toggles()[i].text) + u' ' + QString::number(counts.value(i)));
    for (int i = RoomBoard::VacantClean; i < RoomBoard::Inspected; ++i)
        toggles[i]->setIcon(swatch(ChartContainer::stateColour(look.value_or(RoomStaClass()), RoomBoard::State(i))));
    roomCount->setText(LanguageUtil::getMessage(Language::text("board_rooms_counted"), all));
}

void RoomStatusView::begin(const RoomChange &change)
{
    if (!UserManager::checkAuthAndAlert(change.right))
        return;
    beginPicking();
    mode = &change;
    changePanel->begin(change);
    chart->setFocus();
}

void RoomStatusView::beginQuick(bool checkIn)
{
    if (!UserManager::checkAuthAndAlert(checkIn ? "recept!fit!ci" : "resrv!fit!add"))
        return;
    beginPicking();
    quickCheckInContainer->begin(checkIn ? QuickPanel::CheckIn : QuickPanel::Reserve);
    chart->setFocus();
}

void RoomStatusView::beginPicking()
{
    hideTip();
    actions->hide();
    chart->setMultiSelect(true);
}

bool RoomStatusView::isPicking() const { return mode || !quickCheckInContainer->isHidden(); }
bool RoomStatusView::checksIn() const { return quickCheckInContainer->checksIn(); }

void RoomStatusView::endMode()
{
    mode = nullptr;
    hideTip();
    changePanel->hide();
    quickCheckInContainer->hide();
    actions->show();
    chart->setMultiSelect(false);
    chart->setFocus();
}

void RoomStatusView::send(const QStringList &numbers, const RoomChangeDetails &details)
{
    QStringList fitting = numbers, others;
    if (mode->fits) {
        fitting.removeIf([this](const QString &rmno) {
            const auto *room = chart->room(rmno);
            return !room || !mode->fits(*room);
        });
        for (const auto &rmno : numbers)
            if (!fitting.contains(rmno))
                others << rmno;
    }
    const auto passedOver =
        others.isEmpty() ? QString() : LanguageUtil::getMessage(Language::text("board_rooms_unfit"), others.join(u','));
    if (fitting.isEmpty())
        return void(TheAlert::show(passedOver));
    const auto &change = *mode;
    endMode();
    restOn(chart); // a second Enter opens no room
    RoomChanges::send(change, fitting, details,
                      {whileOpen(), [this, passedOver](const QString &refused) {
                           load(false);
                           const auto notice = QStringList{passedOver, refused}.join(u'\n').trimmed();
                           if (!notice.isEmpty())
                               TheAlert::show(notice);
                       }});
}

void RoomStatusView::pressed(const QString &rmno)
{
    if (mode) {
        auto picked = chart->selectItems();
        std::reverse(picked.begin(), picked.end());
        return changePanel->showRooms(picked);
    }
    if (isPicking()) {
        QList<RealTimeRoomSta> picked;
        for (const auto &number : chart->selectItems())
            if (const auto *room = chart->room(number))
                picked << *room;
        return chart->select(quickCheckInContainer->pick(picked));
    }
    if (!isOn("house", "mouse_over_is_show_tips"))
        showTip(rmno);
}

void RoomStatusView::showTip(const QString &rmno)
{
    if (isPicking() || rmno.isEmpty())
        return;
    tipRoom = rmno;
    const Unheard background;
    FRoomFacadeService::findRoomToopTipByRoomNo(
        rmno, {}, {whileOpen(), tips([this, rmno](const RoomToopTip &answer) {
                       const auto *room = chart->room(rmno);
                       const auto tile = chart->tileOf(rmno);
                       if (!room || tile.isEmpty() || tipRoom != rmno)
                           return;
                       const auto corner = chart->viewport()->mapTo(this, QPoint());
                       tip->show(*room, answer, tile.translated(corner), {corner, chart->viewport()->size()});
                   })});
}

void RoomStatusView::hideTip()
{
    tipDelay.stop();
    tips.forget();
    tipRoom.clear();
    tip->hide();
}

// Whoever is in the room, else whoever comes to the desk now.
void RoomStatusView::openRoom(const QString &rmno)
{
    if (mode)
        return changePanel->press();
    if (isPicking())
        return quickCheckInContainer->press();
    const auto *room = chart->room(rmno);
    if (!room)
        return;
    if (room->occSta != u"O")
        return room->roomSta == u"O" || room->roomSta == u"S" ? showTip(rmno) : checkIn(rmno);
    hideTip();
    FRoomFacadeService::openRoomByRoomNo(rmno, {}, {whileOpen(), [](const RoomToopTip &answer) {
                                                        for (const auto &stay : answer.lrif)
                                                            if (stay.sta == StaySta::IN_HOUSE)
                                                                return openStay(stay.accntId.toDouble());
                                                    }});
}

// Who is due there, or a walk-in.
void RoomStatusView::checkIn(const QString &rmno)
{
    const auto *room = chart->room(rmno);
    if (!room || !UserManager::checkAuthAndAlert("recept!fit!ci"))
        return;
    const auto open = [rmno, rmtype = room->rmtype](const RoomToopTip &answer) {
        for (const auto &stay : answer.lrif)
            if (stay.sta == StaySta::RESERVED && stay.arr.date() <= DateUtils::serverTime().date())
                return openStay(stay.accntId.toDouble(), OpenStay::Any,
                                StaticConst::MASTER_STEP5); // where "Check in" is
        auto stay = DataUtil::generateInitFMasterDto();
        stay.masterBase.rmno = rmno;
        stay.masterBase.rmtype = rmtype;
        Views::openClient(Views::preferred(StaticConst::CLIENT_MASTER), QVariant::fromValue(stay));
    };
    hideTip();
    FRoomFacadeService::openRoomByRoomNo(rmno, {}, {whileOpen(), open});
}

void RoomStatusView::openCheckedIn(const QList<ResrvListDto> &stays)
{
    if (stays.isEmpty())
        return load(true); // a colleague may have sold the room meanwhile
    endMode();
    load(false);
    Views::openClient(StaticConst::CLIENT_MASTER_QUICK, QVariant::fromValue(stays));
}

void RoomStatusView::reserve(const QString &rmno)
{
    const auto *room = chart->room(rmno);
    if (!room || !UserManager::checkAuthAndAlert("resrv!fit!add"))
        return;
    FMasterDto reservation;
    MivoUtil::resetDefaultReserveValues(reservation);
    reservation.masterBase.sta = StaySta::RESERVED;
    reservation.value = QVariantMap{{"rmtypeMap", QVariantMap{{room->rmtype, rmno}}}, {"days", 1}};
    Views::openClient(Views::preferred(StaticConst::CLIENT_RESRV), QVariant::fromValue(reservation));
}
