#include "screens/rooms/doorcard/door_card_make.h"

#include "app/records/action_views.h"
#include "base/date_parts.h"
#include "base/date_utils.h"
#include "hotel/doorcard/door_card_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_desk.h"
#include "local/options.h"
#include "screens/rooms/doorcard/card_guests.h"
#include "screens/rooms/doorcard/card_log.h"
#include "ui/dates/date_inputs.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/refusal.h"
#include "ui/grids/grid.h"
#include "ui/hands/second_press.h"
#include "ui/hands/shortcut.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>

namespace {

const QString minutes = QStringLiteral("YYYY-MM-DD JJ:NN");

// A card ends with the stay at the latest.
GridColumn moment(const char *field, const char *title, bool isEnd = false)
{
    GridColumn column{field, title, 135, GridColumn::Text, minutes};
    column.editor = [isEnd](QWidget *parent, const QVariant &row) {
        auto *field = new DoubleDateField(parent);
        field->setFormatString(minutes);
        if (isEnd)
            field->selectableRange = {value(row, "arr").toDate(), value(row, "masterDep").toDate()};
        return field;
    };
    return column;
}

GridColumn nights()
{
    return {.title = "check_in_nights", .width = 65, .text = [](const QVariant &row) {
                return DateUtils::dayDifference(value(row, "arr").toDateTime(), value(row, "dep").toDateTime());
            }};
}

GridColumn people(int limit)
{
    GridColumn column{"adult", "card_count_gridColumn", 60};
    column.editor = [limit](QWidget *parent, const QVariant &) {
        auto *field = new CusNumericStepper(1, limit > 0 ? limit : 99, parent);
        field->setButtonSymbols(QSpinBox::NoButtons); // the column is narrow
        return field;
    };
    return column;
}

struct AtDesk
{
    const CardRules &rules;
    std::optional<DoorcardMakeDto> card; // that is selected
};

// Shows while the encoder works, and keeps nobody from anything else.
void followDesk(QLabel *state, CardDesk *desk)
{
    const auto show = [=] { state->setText(desk->encoder.isWorking() ? Language::text("encoder_works") : QString()); };
    QObject::connect(&desk->encoder, &CardEncoder::workingChanged, state, show);
    show();
}

using CardChosen = std::function<void(const DoorcardMakeDto &card)>;

auto demandOrder(const char *error, const CardChosen &chosen)
{
    return [=](const DoorcardMakeDto &card, const Done &done) {
        if (card.arr.isValid() && card.dep.isValid() && card.arr > card.dep) {
            TheAlert::show(Language::text(error));
            return;
        }
        done();
        chosen(card);
    };
}

// The field's time, moved by the button beside it.
QPushButton *hourButton(const char *caption, DateTimeField *field, int hours)
{
    auto *button =
        pushButton(caption, field, [=] { field->setSelectedDate(field->selectedDate().addSecs(hours * 3600)); });
    SecondPress::steps(button);
    return button;
}

QString encoderOf(const CardDesk *desk)
{
    return desk->encoder.place ? LanguageUtil::getMessage(Language::text("door_card_encoder"), desk->encoderName,
                                                          desk->encoder.place->host)
                               : QString();
}

} // namespace

void connectCardDesk()
{
    CardDesk::ask = [](const CardDesk::Question &question, const CardDesk::Answered &answered) {
        const std::pair<TheAlert::Button, QString> offered[] = {
            {TheAlert::YES, question.yes}, {TheAlert::NO, question.no}, {TheAlert::CANCEL, question.cancel}};
        TheAlert::Buttons buttons;
        for (const auto &[button, label] : offered)
            if (!label.isEmpty())
                buttons |= button;
        TheAlert::show(question.text, question.title, buttons ? buttons : TheAlert::OK, nullptr,
                       {UserManager::whileLoggedIn(),
                        [answered](TheAlert::Button pressed) {
                            answered(pressed == TheAlert::YES || pressed == TheAlert::OK ? CardDesk::Yes
                                     : pressed == TheAlert::NO                           ? CardDesk::No
                                                                                         : CardDesk::Cancel);
                        }},
                       {.defaultButtonFlag = buttons ? TheAlert::YES : TheAlert::OK,
                        .cancelLabel = question.cancel,
                        .yesLabel = question.yes,
                        .noLabel = question.no});
    };
    CardDesk::choose = [](const QList<DoorcardReadMasterDto> &guests, const auto &chosen) {
        auto *wnd = new CardGuests(LanguageUtil::getMessage(Language::text("door_card_choose_guest"), guests[0].rmno),
                                   {}, {{"okLabel", chosen}});
        wnd->open();
        wnd->show(asRows(guests));
    };
}

void DoorCardMake::make(const FMasterDto &stay, bool atOnce)
{
    if (!UserManager::checkAuthAndAlert("door!make"))
        return;
    // The card opens the room that the hotel has for the guest, not one that is being typed.
    auto *login = UserManager::whileLoggedIn();
    StayDesk::load(stay.masterBase.id, false,
                   {login,
                    [atOnce](const std::optional<FMasterDto> &now) {
                        if (now)
                            (new DoorCardMake(CardStay::of(*now), atOnce))->open();
                        else
                            TheAlert::show(Language::text("stay_gone"));
                    }},
                   tellFault(login));
}

void DoorCardMake::makeAll(const QList<Num> &stays)
{
    CardStay several;
    several.kind = CardStay::Several;
    for (const auto &stay : stays)
        several.stays.append(stay.toString());
    if (UserManager::checkAuthAndAlert("door!make"))
        (new DoorCardMake(several, false))->open();
}

DoorCardMake::DoorCardMake(const CardStay &stay, bool atOnce)
    : AbstractWnd("door_card_make")
    , stay(stay)
    , desk(CardDesk::desk())
    , atOnce(atOnce)
    , tabs(new ButtonBar)
    , grid(new Grid)
    , times(new QLabel)
    , figures(new QLabel)
    , state(new QLabel)
    , depChange(new QPushButton)
    , invertChoice(pushButton("door_card_invert", this,
                              [this] { changeShown([](DoorcardMakeDto &row) { row.selected = !row.selected; }); }))
{
    auto *markDoorCard = pushButton("door_card_make", this, [this] { makeCards(true); });
    shortcut(markDoorCard, Qt::ALT | Qt::Key_M);
    setLook(markDoorCard, "primary");
    quitBtn = markDoorCard;
    const QList<Action<AtDesk>> table{
        {.caption = "door_card_refresh",
         .shows = [](const AtDesk &at) { return at.rules.refreshes; },
         .call = [this](const AtDesk &, const Done &) { makeCards(false); }},
        {.caption = "door_card_read",
         .keys = 'R',
         .call =
             [this](const AtDesk &, const Done &) {
                 if (!desk->isBusy())
                     desk->read({whileOpen(), [this](const CardOwner &owner) { showCardOwner(owner, this); }});
             }},
        {.caption = "door_card_cancel",
         .keys = 'X',
         .call =
             [this](const AtDesk &at, const Done &) {
                 if (!desk->isBusy())
                     desk->cancel(at.card);
             }},
        {.caption = "door_card_lost",
         .keys = 'L',
         .right = [](const AtDesk &at) { return QString(at.rules.isDirect ? "" : "sys!noDoorcard"); },
         .grantable = true,
         .concerning =
             [](const AtDesk &at) {
                 return CheckUserAuth::Concerning{at.card ? at.card->id.toString() : QString(),
                                                  at.card ? at.card->name : QString()};
             },
         .call = [this](const AtDesk &at, const Done &) { desk->cancelWithoutCard(at.card); }},
        {.caption = "temporary_write_card",
         .keys = 'T',
         .shows = [](const AtDesk &at) { return at.rules.temporary; },
         .call = [](const AtDesk &, const Done &) { quickdoorcardMake(); }},
        {.caption = "door_card_log",
         .call = [this](const AtDesk &, const Done &) { (new DoorcardLogDiolog(this->stay.id.toString()))->open(); }}};
    actions = new Actions<AtDesk>(this, table, [this] { return AtDesk{desk->rules, selected()}; });
    connect(depChange, &QPushButton::clicked, this, [this] {
        changeShown([this](DoorcardMakeDto &row) { row.dep = momentAt(row.dep.date(), desk->rules.until); });
    });
    grid->setIdentity("uid");
    grid->setMinimumWidth(Theme::size(860));
    grid->setFixedHeight(Theme::size(210));
    connect(tabs, &ButtonBar::changed, this, &DoorCardMake::showPage);
    connect(grid, &Grid::edited, this, &DoorCardMake::edited, Qt::QueuedConnection);
    followDesk(state, desk);
    Column{Row{noMargin, tabs, stretch, figures}, grid,
           Row{noMargin, times, stretch, state, invertChoice,
               pushButton("door_card_times", this, [this] { changeTimes(); }), depChange},
           Row{noMargin,
               markDoorCard,
               {new ActionBar(actions), 1},
               pushButton("close_label", this, [this] { close(false); })}}
        .attachTo(content());
}

void DoorCardMake::opened()
{
    desk->prepare({this, [this] { showSources(); }}, {this, [this] { close(false); }});
}

void DoorCardMake::showSources()
{
    const auto &rules = desk->rules;
    QStringList captions;
    for (const auto &source : cardSources(rules.isDirect))
        if (source.isThere(stay)) {
            pages.append({source});
            captions.append(source.caption);
        }
    tabs->setTexts(captions);
    actions->refresh();
    depChange->setVisible(rules.isDirect);
    depChange->setText(LanguageUtil::getMessage(Language::text("door_card_until"), rules.until.hour()));

    const auto early = rules.early.value_or(0), later = rules.later.value_or(0);
    const auto before =
        early ? Language::text("compare_with_reg_form") + QString::number(early) + Language::text("minute") : QString();
    times->setText(!later  ? before
                   : early ? LanguageUtil::getMessage(Language::text("remark_text1"), before, later)
                           : LanguageUtil::getMessage(Language::text("remark_text2"), later));
    if (rules.isDirect)
        times->setText(encoderOf(desk) + "  " + times->text());

    const bool isShared = isOn("interface", "doorcard_tongzhu");
    const auto first = isShared && !rules.isDirect ? captions.indexOf("door_card_sharers") : 0;
    tabs->setSelectedIndex(int(qMax(0, first)));
    showPage(int(qMax(0, first)));
    connect(desk, &CardDesk::counted, this, &DoorCardMake::count);
    connect(desk, &CardDesk::recounted, this, &DoorCardMake::recount);
    connect(desk, &CardDesk::lost, this, &DoorCardMake::replaceLost);
    connect(desk, &CardDesk::moved, this, &DoorCardMake::readAgain);
    connect(desk, &CardDesk::cancelledFor, this, [this](const QString &rmno) {
        for (const auto &row : cards())
            if (row.rmno == rmno)
                DoorcardFacadeService::sumDoorcardByaccnt(row.id, rmno,
                                                          {this, [this, id = row.id](Num made) { recount(id, made); }});
    });
}

void DoorCardMake::keepPage()
{
    if (pages[page].cards)
        pages[page].cards = cards();
}

void DoorCardMake::showCards()
{
    const auto &loaded = pages[page].cards;
    setCards(loaded.value_or(QList<DoorcardMakeDto>()));
    if (loaded && loaded->isEmpty())
        figures->setText(Language::text("list_nothing_found"));
}

void DoorCardMake::showPage(int index)
{
    if (index != page)
        keepPage();
    page = index;
    const auto &source = pages[page];
    invertChoice->setVisible(source.oneByOne);
    QList<GridColumn> columns{{"selected", "sure_take_card", 95, GridColumn::Tick},
                              {"rmno", "room_no", 80},
                              {"name", "guest_name", 130},
                              moment("arr", "door_card_begin_date"),
                              nights(),
                              moment("dep", "door_card_end_date", true),
                              {"cardType", "door_card_locks_out", 115, GridColumn::Tick},
                              {"num", "door_card_made", 60}};
    if (source.byPerson)
        columns.append(people(desk->rules.stayLimit));
    grid->setColumns(columns);
    showCards();
    if (!source.cards)
        source.load(stay, {this, [=, this](const QList<DoorcardMakeDto> &loaded) { prepare(index, loaded); }});
}

void DoorCardMake::prepare(int index, const QList<DoorcardMakeDto> &loaded)
{
    auto cards = loaded;
    prepareCards(cards, desk->rules, DateUtils::serverTime(), desk->lostCards());
    beginWithOriginals(cards, desk->rules, {this, [=, this](const QList<DoorcardMakeDto> &cards) {
                                                pages[index].cards = cards;
                                                showCards();
                                                if (std::exchange(atOnce, false))
                                                    makeCards(true);
                                            }});
}

QList<DoorcardMakeDto> DoorCardMake::cards() const { return grid->rows<DoorcardMakeDto>(); }

void DoorCardMake::setCards(const QList<DoorcardMakeDto> &cards)
{
    grid->setRows(cards);
    if (!cards.isEmpty() && !grid->selectedItem().isValid())
        grid->selectRow(0);
    const auto made = figuresOf(cards);
    figures->setText(LanguageUtil::getMessage(Language::text("door_card_figures"), made.rooms, made.cards));
}

std::optional<DoorcardMakeDto> DoorCardMake::selected() const
{
    const auto row = grid->selectedItem();
    return row.isValid() ? std::optional(toRecord<DoorcardMakeDto>(row)) : std::nullopt;
}

void DoorCardMake::edited(int row, const QByteArray &field)
{
    if (field != "cardType")
        return;
    auto rows = cards();
    chooseNewCard(rows, row, desk->rules, DateUtils::serverTime());
    setCards(rows);
    beginWithOriginals(rows, desk->rules,
                       {this, latest([this](const QList<DoorcardMakeDto> &cards) { setCards(cards); })});
}

void DoorCardMake::changeShown(const std::function<void(DoorcardMakeDto &row)> &change)
{
    auto rows = cards();
    std::for_each(rows.begin(), rows.end(), change);
    setCards(rows);
}

void DoorCardMake::changeAll(const std::function<void(const CardSource &source, DoorcardMakeDto &row)> &change)
{
    keepPage();
    for (auto &each : pages)
        if (each.cards)
            for (auto &row : *each.cards)
                change(each, row);
    showCards();
}

// A made card is done with, unless there is only one guest who may want another. After a new one all others of its room
// are copies.
void DoorCardMake::count(const DoorcardMakeDto &card, int made)
{
    changeAll([&](const CardSource &source, DoorcardMakeDto &row) {
        if (row.rmno != card.rmno)
            return;
        if (made > 0 && (card.cardType || row.id == card.id))
            row.cardType = false;
        if (row.id != card.id)
            return;
        row.num = qMax(0.0, row.num.orZero() + made);
        if (made == 0 || (made > 0 && source.oneByOne && !desk->rules.isDirect))
            row.selected = false;
    });
}

void DoorCardMake::recount(Num stay, Num made)
{
    changeAll([=](const CardSource &, DoorcardMakeDto &row) {
        if (row.id == stay)
            row.num = made;
    });
}

// Only a new card shuts the door to the lost one.
void DoorCardMake::replaceLost(const DoorcardMakeDto &card)
{
    keepPage();
    for (auto &each : pages) {
        if (!each.cards)
            continue;
        auto &rows = *each.cards;
        auto own = std::ranges::find_if(
            rows, [&](const DoorcardMakeDto &row) { return row.id == card.id && row.rmno == card.rmno; });
        if (own == rows.end())
            own = std::ranges::find(rows, card.rmno, &DoorcardMakeDto::rmno);
        if (own == rows.end())
            continue;
        own->cardType = true;
        chooseNewCard(rows, int(own - rows.begin()), desk->rules, DateUtils::serverTime());
    }
    showCards();
}

void DoorCardMake::readAgain()
{
    const auto show = [this] {
        for (auto &each : pages)
            each.cards.reset();
        showPage(page);
    };
    if (stay.kind == CardStay::Several)
        return show();
    StayDesk::load(stay.id, false,
                   {this,
                    [this, show](const std::optional<FMasterDto> &now) {
                        if (now)
                            stay = CardStay::of(*now);
                        show();
                    }},
                   tellFault(this));
}

void DoorCardMake::makeCards(bool counts)
{
    if (returnToLeft(grid)) // so many cards aren't known yet
        return;
    if (desk->isBusy() || pages.isEmpty())
        return;
    const auto &from = pages[page];
    const auto rows = cards();
    const auto chosen = std::count_if(rows.begin(), rows.end(), [](const auto &row) { return row.selected; });
    const CardDesk::Kind kind{.ofStay = from.ofStay,
                              .oneByOne = from.oneByOne && (!desk->rules.isDirect || chosen > 1),
                              .byPerson = from.byPerson,
                              .counts = counts,
                              .source = from.ofStay ? "1" : "4"};
    const auto now = DateUtils::serverTime();
    QStringList ended;
    for (const auto &row : rows)
        if (row.selected && row.dep.isValid() && row.dep <= now)
            ended << row.rmno + "  " + DateUtils::format(row.dep, minutes);
    ended.removeDuplicates();
    if (ended.isEmpty())
        return desk->make(rows, kind);
    TheAlert::offer(TheAlert::about(Language::text("door_card_ended"), ended),
                    {this, [=, this] { desk->make(rows, kind); }});
}

void DoorCardMake::quickdoorcardMake(const QString &rmno)
{
    if (!UserManager::checkAuthAndAlert("door!make"))
        return;
    const auto time = [](const char *item, QTime usual) {
        const auto time = QTime::fromString(SysOptionUtil::getSysOptionByCatalogItem("interface", item), "HH:mm");
        return time.isValid() ? time : usual;
    };
    const auto today = DateUtils::localTime().date();
    DoorcardMakeDto card;
    card.rmno = rmno;
    card.id = card.linkId = card.rsvId = 0;
    card.name = Language::text("temporary_write_card");
    card.arr = momentAt(today, time("change_arr_time", QTime(0, 0)));
    card.dep = momentAt(today.addDays(1), time("change_dep_time", QTime(18, 0)));
    auto *begin = new DateTimeField, *end = new DateTimeField;
    const auto keepOrder = [=] {
        const auto day = begin->selectedDate().date();
        end->ddf->selectableRange.rangeStart = day;
        if (end->selectedDate().date() < day)
            end->setSelectedDate(momentAt(day.addDays(1), end->selectedDate().time()));
    };
    begin->ddf->selectableRange.rangeStart = DateUtils::bizDate.value().date();
    end->ddf->selectableRange.rangeStart = today;
    const auto make = [](const DoorcardMakeDto &card) {
        auto *desk = CardDesk::desk();
        desk->prepare({desk, [=] { desk->make({card}, {.source = "3"}); }});
    };
    (new FormDialog(
         "temporary_write_card", card,
         {{"rmno", "room_no", new QLineEdit, {.check = required("write_roomno")}},
          {"arr", "door_card_begin_date", begin, {.check = required("staff_card_begin_missing"), .edited = keepOrder}},
          {"dep", "door_card_end_date", end, {.check = required("staff_card_end_missing")}}},
         demandOrder("effect_time_error", make)))
        ->open();
}

void DoorCardMake::changeTimes()
{
    const auto card = selected();
    if (!card) {
        TheAlert::show(Language::text("door_card_select"));
        return;
    }
    const auto take = [self = QPointer(this)](const DoorcardMakeDto &times) {
        if (self)
            self->changeShown([&](DoorcardMakeDto &row) {
                row.arr = times.arr.isValid() ? times.arr : row.arr;
                row.dep = times.dep.isValid() ? times.dep : row.dep;
            });
    };
    auto *begin = new DateTimeField, *end = new DateTimeField;
    (new FormDialog("door_card_times_once", *card,
                    {{"arr", "door_card_begin_date", begin},
                     {{}, nullptr, hourButton("door_card_hour_earlier", begin, -1)},
                     {"dep", "door_card_end_date", end},
                     {{}, nullptr, hourButton("door_card_hour_later", end, 1)}},
                    demandOrder("door_card_times_error", take)))
        ->open();
}

Popup *DoorCardReader::readCard()
{
    static QPointer<DoorCardReader> window;
    if (!window) {
        window = new DoorCardReader;
        window->open();
    }
    auto *desk = CardDesk::desk();
    if (!desk->isBusy())
        desk->prepare({window, [] { window->read(); }}, {window, [] { window->close(false); }});
    return window;
}

void DoorCardReader::read()
{
    encoder->setText(encoderOf(desk));
    encoder->setHidden(encoder->text().isEmpty());
    desk->read({this, [this](const CardOwner &owner) { showCardOwner(owner, this); }});
}

DoorCardReader::DoorCardReader()
    : AbstractWnd("door_card")
    , desk(CardDesk::desk())
    , encoder(new QLabel)
{
    auto *readB = pushButton("door_card_read", this, readCard);
    auto *cancelB = pushButton("door_card_cancel", this, [this] {
        if (!desk->isBusy())
            desk->cancel({});
    });
    shortcut(readB, Qt::ALT | Qt::Key_R);
    shortcut(cancelB, Qt::ALT | Qt::Key_X);
    setLook(readB, "primary");
    quitBtn = readB;
    auto *logB = pushButton("door_card_log", this, [this] {
        close(false);
        (new DoorcardLogDiolog)->open();
    });
    auto *state = new QLabel;
    followDesk(state, desk);
    state->setMinimumWidth(Theme::size(200));
    Column{encoder, state,
           Row{noMargin, readB, cancelB, logB, stretch, pushButton("close_label", this, [this] { close(false); })}}
        .attachTo(content());
}
