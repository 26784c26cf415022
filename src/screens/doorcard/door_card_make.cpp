#include "screens/doorcard/door_card_make.h"

#include "app/rights.h"
#include "base/date_utils.h"
#include "hotel/staff/session.h"
#include "local/options.h"
#include "screens/doorcard/card_guests.h"
#include "screens/doorcard/card_log.h"
#include "ui/dates/date_inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/form_dialog.h"
#include "ui/forms/shortcut.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"

#include <QLineEdit>
#include <QSpinBox>

namespace {

const QString minutes = QStringLiteral("YYYY-MM-DD JJ:NN");

GridColumn moment(const char *field, const char *title)
{
    GridColumn column{field, title, 130, GridColumn::Text, minutes};
    column.editor = [](QWidget *parent, const QVariant &) {
        auto *field = new DateField(parent);
        field->setFormatString(minutes);
        return field;
    };
    return column;
}

GridColumn nights()
{
    GridColumn column{{}, "check_in_nights", 60};
    column.text = [](const QVariant &row) {
        return DateUtils::dayDifference(value(row, "arr").toDateTime(), value(row, "dep").toDateTime());
    };
    return column;
}

GridColumn people(int limit)
{
    GridColumn column{"adult", "card_count_gridColumn", 60};
    column.editor = [limit](QWidget *parent, const QVariant &) {
        auto *field = new QSpinBox(parent);
        field->setRange(1, limit > 0 ? limit : 99);
        return field;
    };
    return column;
}

QPushButton *button(const char *caption, const QKeySequence &keys = {})
{
    auto *made = new QPushButton;
    setText(made, caption);
    if (!keys.isEmpty())
        shortcut(made, keys);
    return made;
}

// Shows while the encoder works, and keeps nobody from anything else.
void followDesk(QLabel *state, CardDesk *desk)
{
    const auto show = [=] { state->setText(desk->isBusy() ? Language::text("encoder_works") : QString()); };
    QObject::connect(desk, &CardDesk::busyChanged, state, show);
    show();
}

void askTimes(const char *title, const DoorcardMakeDto &card, const char *error,
              const std::function<void(const DoorcardMakeDto &)> &chosen, const QList<FormField> &before = {})
{
    auto *dialog = new FormDialog(title, card,
                                  before + QList<FormField>{{"arr", "door_card_begin_date", new DateTimeField},
                                                            {"dep", "door_card_end_date", new DateTimeField}},
                                  [=](const DoorcardMakeDto &card, const FormDialog::Done &done) {
                                      if (card.arr.isValid() && card.dep.isValid() && card.arr > card.dep) {
                                          TheAlert::show(Language::text(error));
                                          return;
                                      }
                                      done();
                                      chosen(card);
                                  });
    dialog->open();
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
        QVariantList rows;
        for (const auto &guest : guests)
            rows.append(QVariant::fromValue(guest));
        wnd->open();
        wnd->show(rows);
    };
}

void DoorCardMake::make(const FMasterDto &stay, bool atOnce)
{
    if (UserManager::checkAuthAndAlert("door!make"))
        (new DoorCardMake(CardStay::of(stay), atOnce))->open();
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
    , markDoorCard(button("door_card_make", Qt::ALT | Qt::Key_M))
    , readDoorCard(button("door_card_read", Qt::ALT | Qt::Key_R))
    , killDoorCard(button("door_card_cancel", Qt::ALT | Qt::Key_X))
    , noCardCancle(button("door_card_lost", Qt::ALT | Qt::Key_L))
    , temporary1(button("temporary_write_card", Qt::ALT | Qt::Key_T))
    , handTime(button("door_card_times"))
    , depChange(new QPushButton)
    , cardRefresh(button("door_card_refresh"))
{
    setLook(markDoorCard, "primary");
    quitBtn = markDoorCard;
    grid->setIdentity("uid");
    grid->setFixedSize(Theme::size(820), Theme::size(210));
    connect(tabs, &ButtonBar::changed, this, &DoorCardMake::load);
    connect(grid, &Grid::edited, this, &DoorCardMake::edited, Qt::QueuedConnection);
    connect(desk, &CardDesk::counted, this, &DoorCardMake::count);
    connect(desk, &CardDesk::recounted, this, [this](Num stay, Num made) {
        auto rows = cards();
        for (auto &row : rows)
            if (row.id == stay)
                row.num = made;
        setCards(rows);
    });
    connect(markDoorCard, &QPushButton::clicked, this, [this] { makeCards(true); });
    connect(cardRefresh, &QPushButton::clicked, this, [this] { makeCards(false); });
    connect(readDoorCard, &QPushButton::clicked, this, [this] {
        if (!desk->isBusy())
            desk->read({whileOpen(), showCardOwner});
    });
    connect(killDoorCard, &QPushButton::clicked, this, [this] {
        if (!desk->isBusy())
            desk->cancel(selected());
    });
    connect(noCardCancle, &QPushButton::clicked, this, [this] {
        const auto card = selected();
        CheckUserAuth::check("sys!noDoorcard", {card ? card->id.toString() : QString(), card ? card->name : QString()},
                             {whileOpen(), [this, card] { desk->cancelWithoutCard(card); }});
    });
    connect(temporary1, &QPushButton::clicked, this, &DoorCardMake::makeTemporary);
    connect(handTime, &QPushButton::clicked, this, &DoorCardMake::changeTimes);
    connect(depChange, &QPushButton::clicked, this, [this] {
        auto rows = cards();
        for (auto &row : rows)
            row.dep = QDateTime(row.dep.date(), desk->rules.until);
        setCards(rows);
    });
    auto *logMaster = button("door_card_log");
    connect(logMaster, &QPushButton::clicked, this,
            [this] { (new DoorcardLogDiolog(this->stay.id.toString()))->open(); });
    auto *exit = button("close_label");
    connect(exit, &QPushButton::clicked, this, [this] { close(false); });
    followDesk(state, desk);
    Column{Row{noMargin, tabs, stretch, figures}, grid, Row{noMargin, times, stretch, state, handTime, depChange},
           Row{noMargin, markDoorCard, cardRefresh, readDoorCard, killDoorCard, noCardCancle, temporary1, logMaster,
               stretch, exit}}
        .attachTo(content());
}

void DoorCardMake::opened()
{
    desk->prepare({this, [this] { showSources(); }}, {this, [this] { close(false); }});
}

void DoorCardMake::showSources()
{
    const auto &rules = desk->rules;
    sources.clear();
    QStringList captions;
    for (const auto &each : cardSources(rules.isDirect))
        if (each.isThere(stay)) {
            sources.append(each);
            captions.append(each.caption);
        }
    tabs->setTexts(captions);
    temporary1->setVisible(rules.temporary);
    cardRefresh->setVisible(rules.refreshes);
    depChange->setVisible(rules.isDirect);
    depChange->setText(LanguageUtil::getMessage(Language::text("door_card_until"), rules.until.hour()));

    const auto early = rules.early.value_or(0), later = rules.later.value_or(0);
    const auto before =
        early ? Language::text("compare_with_reg_form") + QString::number(early) + Language::text("minute") : QString();
    times->setText(!later  ? before
                   : early ? LanguageUtil::getMessage(Language::text("remark_text1"), before, later)
                           : LanguageUtil::getMessage(Language::text("remark_text2"), later));
    if (rules.isDirect)
        times->setText(LanguageUtil::getMessage(Language::text("door_card_encoder"), desk->encoderName,
                                                desk->encoder.place->host) +
                       "  " + times->text());

    const bool isShared = LocalDBUtil::getSysOptionByCatalogItem("interface", "doorcard_tongzhu") == u"T";
    const auto first = isShared && !rules.isDirect ? captions.indexOf("door_card_sharers") : 0;
    tabs->setSelectedIndex(int(qMax(0, first)));
    load(int(qMax(0, first)));
}

void DoorCardMake::load(int index)
{
    source = index;
    QList<GridColumn> columns{{"selected", "sure_take_card", 85, GridColumn::Tick},
                              {"rmno", "room_no", 80},
                              {"name", "guest_name", 140},
                              moment("arr", "door_card_begin_date"),
                              nights(),
                              moment("dep", "door_card_end_date"),
                              {"cardType", "new_card", 80, GridColumn::Tick},
                              {"num", "door_card_made", 60}};
    if (sources[index].byPerson)
        columns.append(people(desk->rules.stayLimit));
    grid->setColumns(columns);
    setCards({});
    sources[index].load(stay, {this, latest([this](const QList<DoorcardMakeDto> &loaded) { prepare(loaded); })});
}

void DoorCardMake::prepare(const QList<DoorcardMakeDto> &loaded)
{
    auto cards = loaded;
    prepareCards(cards, desk->rules, DateUtils::serverTime());
    setCards(cards);
    if (std::exchange(atOnce, false))
        makeCards(true);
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
}

// A made card is done with, unless there is only one guest who may want another.
void DoorCardMake::count(const DoorcardMakeDto &card, int made)
{
    auto rows = cards();
    for (auto &row : rows)
        if (row.uid == card.uid && row.id == card.id) {
            row.num = qMax(0.0, row.num.orZero() + made);
            if (made > 0)
                row.cardType = false;
            if (made == 0 || (made > 0 && sources[source].oneByOne && !desk->rules.isDirect))
                row.selected = false;
        }
    setCards(rows);
}

void DoorCardMake::makeCards(bool counts)
{
    if (desk->isBusy() || sources.isEmpty())
        return;
    const auto &from = sources[source];
    const auto rows = cards();
    const auto chosen = std::count_if(rows.begin(), rows.end(), [](const auto &row) { return row.selected; });
    desk->make(rows, {.ofStay = from.ofStay,
                      .oneByOne = from.oneByOne && (!desk->rules.isDirect || chosen > 1),
                      .byPerson = from.byPerson,
                      .counts = counts});
}

void DoorCardMake::makeTemporary()
{
    const auto time = [](const char *item, QTime usual) {
        const auto time = QTime::fromString(SysOptionUtil::getSysOptionByCatalogItem("interface", item), "HH:mm");
        return time.isValid() ? time : usual;
    };
    const auto today = DateUtils::localTime().date();
    DoorcardMakeDto card;
    card.id = card.linkId = card.rsvId = 0;
    card.name = Language::text("temporary_write_card");
    card.arr = QDateTime(today, time("change_arr_time", QTime(0, 0)));
    card.dep = QDateTime(today.addDays(1), time("change_dep_time", QTime(18, 0)));
    askTimes("temporary_write_card", card, "effect_time_error",
             [desk = desk](const DoorcardMakeDto &card) { desk->make({card}, {.source = "3"}); },
             {{"rmno", "room_no", new QLineEdit, {.check = required("write_roomno")}}});
}

void DoorCardMake::changeTimes()
{
    const auto card = selected();
    if (!card)
        return;
    askTimes("door_card_times_once", *card, "door_card_times_error",
             [self = QPointer(this)](const DoorcardMakeDto &times) {
                 if (!self)
                     return;
                 auto rows = self->cards();
                 for (auto &row : rows) {
                     row.arr = times.arr.isValid() ? times.arr : row.arr;
                     row.dep = times.dep.isValid() ? times.dep : row.dep;
                 }
                 self->setCards(rows);
             });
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
        desk->prepare({window, [desk] { desk->read({desk, showCardOwner}); }}, {window, [] { window->close(false); }});
    return window;
}

DoorCardReader::DoorCardReader()
    : AbstractWnd("door_card")
    , state(new QLabel)
{
    auto *desk = CardDesk::desk();
    auto *readB = button("door_card_read", Qt::ALT | Qt::Key_R);
    auto *cancelB = button("door_card_cancel", Qt::ALT | Qt::Key_X);
    auto *logB = button("door_card_log");
    auto *simpleClose = button("close_label");
    setLook(readB, "primary");
    quitBtn = readB;
    connect(readB, &QPushButton::clicked, this, &DoorCardReader::readCard);
    connect(cancelB, &QPushButton::clicked, this, [desk] {
        if (!desk->isBusy())
            desk->cancel({});
    });
    connect(logB, &QPushButton::clicked, this, [this] {
        close(false);
        (new DoorcardLogDiolog)->open();
    });
    connect(simpleClose, &QPushButton::clicked, this, [this] { close(false); });
    followDesk(state, desk);
    state->setMinimumWidth(Theme::size(200));
    Column{state, Row{noMargin, readB, cancelB, logB, stretch, simpleClose}}.attachTo(content());
}
