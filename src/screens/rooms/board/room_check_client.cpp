#include "screens/rooms/board/room_check_client.h"

#include "app/records/list_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/housekeeping/room_check_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/background.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/theme/icon.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>

using namespace CheckQueue;

namespace {

constexpr struct
{
    const char *text, *sound;
    QRgb colour;
} looks[] = {{"roomCheck", "sound_checkroom", 0xFF3333},
             {"the_room", "sound_openroom", 0x00FFFF},
             {"queue_quick", "sound_qroom", 0xFFFF55}};

int seconds(const char *item, int usual)
{
    const int given = int(option("house", item).toDouble());
    return given == 0 ? usual : std::max(5, given);
}

auto asRequest(const QVariant &row) { return toRecord<RoomCheckReportInfoDto>(row); }

// Requests of different types may have one number.
QString keyOf(const QVariant &row)
{
    const auto request = asRequest(row);
    return request.checkType + request.id.toString();
}

GridColumn computed(const char *title, int width, std::function<QVariant(const RoomCheckReportInfoDto &)> text)
{
    GridColumn column{{}, title, width};
    column.text = [text = std::move(text)](const QVariant &row) { return text(asRequest(row)); };
    return column;
}

GridColumn time(const char *title, QDateTime RoomCheckReportInfoDto::*field)
{
    auto column = computed(title, 140, [field](const auto &request) { return request.*field; });
    column.format = "YYYY-MM-DD J:NN:SS";
    return column;
}

QList<GridColumn> columns()
{
    auto type = computed("clazz", 130, [](const auto &request) {
        const auto kind = kindOf(request);
        return kind ? Language::text(looks[*kind].text) : QString();
    });
    type.icon = [](const QVariant &row) {
        const auto kind = kindOf(asRequest(row));
        return kind ? swatch(QColor::fromRgb(looks[*kind].colour)) : QIcon();
    };
    auto rental = computed("rental", 75, [](const auto &request) { return request.isRental == u"0" ? "F" : "T"; });
    rental.icon = [](const QVariant &row) { return asRequest(row).isRental == u"0" ? QIcon() : swatch(Qt::red); };
    const auto state = [](const RoomCheckReportInfoDto &request) {
        return Language::text(isDone(request) ? "complete" : request.sta == u"1" ? "reply" : "the_report");
    };
    return {
        {"rmno", "room_no", 85},
        type,
        computed("status", 80, state),
        computed("queue_wait", 105, [](const auto &request) { return waitOf(request, QDateTime::currentDateTime()); }),
        {"allName", "guest_name", 140},
        computed("vip_gridColum", 80,
                 [](const auto &request) {
                     return request.memberType == u"0" ? Language::text("no_vip") : request.memberType;
                 }),
        rental,
        {"amenities", "guest_info4_arrange", 100},
        {"remarkAsk", "remark", 140},
        {"createUser", "create_user", 100},
        time("queue_asked", &RoomCheckReportInfoDto::createDatetime),
        {"answerUser", "queue_answered_by", 110},
        time("queue_answered", &RoomCheckReportInfoDto::answerDatetime),
        {"doneUser", "queue_done_by", 90},
        time("queue_done", &RoomCheckReportInfoDto::doneDatetime),
        {"groupName", "group", 120},
        {"creditCompany", "company", 120},
        {"hasInterest", "guest_info4_interest", 75},
        {"arr", "arr", 100, GridColumn::Text, "MM-DD JJ:NN"},
        {"dep", "dep", 100, GridColumn::Text, "MM-DD JJ:NN"}};
}

// The selected requests of the kind that was selected last, those that are done left out.
struct Chosen
{
    std::optional<Kind> kind;
    QList<RoomCheckReportInfoDto> requests;
};

auto whenQuick(bool isQuick)
{
    return [isQuick](const Chosen &at) { return at.kind && (at.kind == Quick) == isQuick; };
}

QString none(const Chosen &at) { return at.requests.isEmpty() ? "no_selected_valid" : ""; }

void clearQuick(const Chosen &at, const Done &done)
{
    QStringList ids;
    for (const auto &request : at.requests)
        ids << request.id.toString();
    QRoomFacadeService::updateQroomClearByIds(ids, done);
}

using Requests = QList<RoomCheckReportInfoDto>;
using AskRequests = std::function<void(const Reply<Requests> &now)>;

// What colleagues have done with them meanwhile stays: nobody opens a finished one again, or answers in another's
// place.
auto change(const AskRequests &ask, RoomCheck (RoomCheckReportInfoDto::*next)() const)
{
    return [=](const Chosen &at, const Done &done) {
        const auto send = [=](const Requests &all) {
            QList<RoomCheck> changes;
            for (const auto &request : at.requests) {
                const auto now = std::ranges::find_if(all, [&](const RoomCheckReportInfoDto &one) {
                    return one.checkType == request.checkType && one.id == request.id;
                });
                const bool isAnswered = next == &RoomCheckReportInfoDto::answered;
                if (now != all.end() && !isDone(*now) && (!isAnswered || now->sta == request.sta))
                    changes << ((*now).*next)();
            }
            if (changes.isEmpty())
                done();
            else
                RoomCheckReportFacadeService::updateRoomCheck(changes, done);
        };
        ask({UserManager::whileLoggedIn(), send});
    };
}

QList<Action<Chosen>> queueActions(const AskRequests &ask)
{
    return {{.caption = "queue_accept",
             .keys = '1',
             .shows = whenQuick(false),
             .refusal = none,
             .call = change(ask, &RoomCheckReportInfoDto::answered)},
            {.caption = "queue_finish",
             .keys = '2',
             .shows = whenQuick(false),
             .refusal = none,
             .call = change(ask, &RoomCheckReportInfoDto::done)},
            {.caption = "queue_clear",
             .keys = '1',
             .shows = whenQuick(true),
             .refusal = none,
             .question =
                 [](const Chosen &at) {
                     return LanguageUtil::getMessage(Language::text("queue_clear_question"), at.requests.size());
                 },
             .call = clearQuick}};
}

} // namespace

RoomCheckClient::RoomCheckClient()
    : poll(20, [this] { load(true); })
    , second(1, [this] { tick(); })
    , guestClass(new ButtonBar({"all", "trav_guest", "group", "vip_gridColum"}, 90))
    , rmnoInput(new TextInputEx(icon("search"), "room_no"))
    , depDateDf(new DateField)
    , cbjilu(new QCheckBox)
    , cbRefresh(new QCheckBox)
    , cbSound(new QCheckBox)
    , calls(new QLabel)
    , list(new ListView({.source = [this](const ListQuery &, const ListAnswer &show) { ask(show); },
                         .columns = columns(),
                         .identity = keyOf,
                         .severalSelected = true,
                         .show = [this](const QVariantList &rows) { return wanted(rows); }}))
    , taStr(new QPlainTextEdit)
{
    setRefreshEnable(true);
    setText(cbjilu, "queue_record");
    setText(cbRefresh, "queue_refresh");
    setText(cbSound, "queue_call");
    cbRefresh->setChecked(true);
    cbSound->setChecked(true);
    rmnoInput->setFixedWidth(Theme::size(110));
    setLook(calls, "warning");
    calls->hide();
    taStr->setReadOnly(true);
    taStr->setFixedHeight(Theme::size(90));

    Row bar{noMargin};
    bar->setSpacing(Theme::size(3));
    for (int i = 0; i <= kinds; ++i) {
        auto *type = new QPushButton;
        type->setCheckable(true);
        setLook(type, "segment");
        connect(type, &QPushButton::clicked, this, [this, i](bool on) { press(i, on); });
        types << type;
    }
    bar->addWidget(types.last());
    for (int i = 0; i < kinds; ++i)
        bar->addWidget(types[i]);
    bar->addStretch();
    bar->addWidget(guestClass);
    bar->addWidget(rmnoInput);
    const auto askNow = [this](const Reply<Requests> &now) { ask(now); };
    actions = new Actions<Chosen>(this, queueActions(askNow), [this] {
        auto requests = list->grid->selectedItems<RoomCheckReportInfoDto>();
        requests.removeIf([this](const auto &request) { return kindOf(request) != state || isDone(request); });
        return Chosen{state, requests};
    });
    auto *btnShuaxin = new QPushButton(icon("refresh"), {});
    setTip(btnShuaxin, "refurbish");
    Column{bar,
           Row{noMargin,
               {new ActionBar(actions), 1},
               depDateDf,
               cbjilu,
               cbRefresh,
               cbSound,
               btnShuaxin,
               pushButton("quit", this, [] { Views::openClient(StaticConst::CLIENT_HOME); })},
           calls,
           {list, 1},
           taStr}
        .attachTo(this);

    actions->actOn(list);
    connect(list, &ListView::filled, this, [this] {
        showCounts();
        if (pause == 0 && !isCalling)
            call();
        else
            showWaiting();
    });
    connect(guestClass, &ButtonBar::changed, list, &ListView::refill);
    connect(rmnoInput, &QLineEdit::returnPressed, this, &RoomCheckClient::findRoom);
    connect(rmnoInput, &TextInputEx::iconClick, this, &RoomCheckClient::findRoom);
    connect(depDateDf, &DropField::changed, this, [this] {
        day = DateUtils::format(depDateDf->selectedDate(), "YYYY-MM-DD");
        const QSignalBlocker quiet(cbjilu);
        cbjilu->setChecked(false);
        load(false);
    });
    connect(cbjilu, &QCheckBox::clicked, this, [this](bool on) {
        day.clear();
        depDateDf->setSelectedDate(on ? DateUtils::bizDate.value() : QDateTime());
        load(false);
    });
    connect(cbRefresh, &QCheckBox::toggled, this, [this](bool on) { on ? poll.start() : poll.stop(); });
    connect(cbSound, &QCheckBox::toggled, this, &RoomCheckClient::call);
    connect(btnShuaxin, &QPushButton::clicked, this, &RoomCheckClient::refresh);
    connect(list->grid, &Grid::rowsSelected, this, &RoomCheckClient::select);
    followLanguage(this, [this] { showCounts(); });
}

void RoomCheckClient::opened()
{
    const auto preset = option("house", "def_chk_repsel");
    const bool showsAll = preset.isEmpty() || preset.mid(3, 1) == u"1" || !preset.left(kinds).contains(u'1');
    for (int i = 0; i <= kinds; ++i)
        types[i]->setChecked(i == kinds ? showsAll : !showsAll && preset.mid(i, 1) == u"1");
    poll.setEvery(seconds("roomCheck_refresh", 20));
    pause = 0;
    isCalling = false;
    if (cbRefresh->isChecked())
        poll.start();
    second.start();
    load(false);
    list->setFocus();
}

void RoomCheckClient::closed()
{
    poll.stop();
    second.stop();
    sounds.stop();
}

void RoomCheckClient::ask(const Reply<QList<RoomCheckReportInfoDto>> &requests) const
{
    RoomCheckReportFacadeService::findRoomCheckReportInfoDtoBySql({}, cbjilu->isChecked() ? "s" : QString(), day,
                                                                  requests);
}

void RoomCheckClient::load(bool quietly)
{
    poll.reset();
    std::optional<Unheard> background;
    if (quietly)
        background.emplace();
    list->reload();
}

QVariantList RoomCheckClient::wanted(QVariantList rows) const
{
    rows.removeIf([this](const QVariant &row) {
        const auto request = asRequest(row);
        const auto kind = kindOf(request);
        return !isOf(request, guests()) || (kind && !types[kinds]->isChecked() && !types[*kind]->isChecked());
    });
    return rows;
}

// All of them, or those that are chosen.
void RoomCheckClient::press(int kind, bool on)
{
    if (kind == kinds)
        for (int i = 0; i <= kinds; ++i)
            types[i]->setChecked(i == kinds);
    else if (on)
        types[kinds]->setChecked(false);
    list->refill();
    list->setFocus();
}

GuestClass RoomCheckClient::guests() const { return GuestClass(guestClass->selectedIndex()); }

void RoomCheckClient::showCounts()
{
    const auto counts = count(asRecords<RoomCheckReportInfoDto>(list->rows()), guests());
    Count sum;
    const auto say = [this](int i, const char *text, const Count &count) {
        types[i]->setText(QStringLiteral("%1(%2/%3)").arg(Language::text(text)).arg(count.waiting).arg(count.all));
    };
    for (int i = 0; i < kinds; ++i) {
        say(i, looks[i].text, counts[i]);
        sum.waiting += counts[i].waiting;
        sum.all += counts[i].all;
    }
    say(kinds, "all", sum);
}

void RoomCheckClient::select()
{
    const auto row = list->grid->selectedItem();
    if (!row.isValid()) {
        summaries.forget();
        return taStr->clear();
    }
    const auto request = asRequest(row);
    if (const auto kind = kindOf(request))
        state = kind;
    actions->refresh();
    const Unheard quiet;
    MasterFacadeService::updateMasterInfoStrByProc(
        request.accnt, {whileOpen(), summaries([this](const QString &text) { taStr->setPlainText(text); })});
}

void RoomCheckClient::findRoom()
{
    const auto *rows = list->grid->model();
    for (int i = 0; i < rows->rowCount(); ++i)
        if (value(rows->row(i), "rmno").toString() == rmnoInput->text()) {
            list->grid->selectRow(i);
            list->setFocus();
            return;
        }
    rmnoInput->selectAll();
}

// Answers the sounds that call for it.
QStringList RoomCheckClient::showWaiting()
{
    isSilenced = isSilenced || isOn("house", "check_open_close_sound");
    const auto counts = count(asRecords<RoomCheckReportInfoDto>(list->rows()), guests(), isSilenced);
    QStringList waiting, files;
    for (const auto kind : {Arrival, Departure, Quick})
        if (counts[kind].waiting > 0) {
            waiting << Language::text(looks[kind].text) + u' ' + QString::number(counts[kind].waiting);
            files << Sounds::file(option("house", looks[kind].sound));
        }
    files.removeAll({});
    calls->setVisible(cbSound->isChecked() && !waiting.isEmpty());
    calls->setText(LanguageUtil::getMessage(Language::text("queue_waiting"), waiting.join(u"  ·  ")));
    return files;
}

// Whoever looks elsewhere is called back to the screen, again and again, until nobody waits.
void RoomCheckClient::call()
{
    const auto files = showWaiting();
    isCalling = !calls->isHidden();
    pause = 0;
    if (!isCalling)
        return sounds.stop();
    QApplication::alert(window());
    sounds.play(files, {whileOpen(), [this] {
                            isCalling = false;
                            pause = seconds("sound_delay_play", 10);
                        }});
}

void RoomCheckClient::tick()
{
    list->grid->viewport()->update(); // the waiting times
    if (!calls->isHidden())
        setLook(calls, pause % 2 ? "warning" : "");
    if (pause > 0 && --pause == 0)
        call();
}
