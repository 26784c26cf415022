#include "screens/rooms/board/room_check_client.h"

#include "app/records/list_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/housekeeping/room_check_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/theme/icon.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>

using namespace RoomCheckQueue;

namespace {

constexpr struct
{
    const char *text, *sound;
    QRgb colour;
} typeStyles[] = {{"roomCheck", "sound_checkroom", 0xFF3333},
                  {"the_room", "sound_openroom", 0x00FFFF},
                  {"queue_quick", "sound_qroom", 0xFFFF55}};

int intervalOption(const char *item, int defaultSeconds)
{
    const int seconds = int(optionValue("house", item).toDouble());
    return seconds == 0 ? defaultSeconds : std::max(5, seconds);
}

auto toRequest(const QVariant &row) { return toRecord<RoomCheckReportInfoDto>(row); }

// Requests of different types may have the same id.
QString requestKey(const QVariant &row)
{
    const auto request = toRequest(row);
    return request.checkType + request.id.toString();
}

GridColumn computedColumn(const char *title, int width, std::function<QVariant(const RoomCheckReportInfoDto &)> text)
{
    GridColumn column{{}, title, width};
    column.text = [text = std::move(text)](const QVariant &row) { return text(toRequest(row)); };
    return column;
}

GridColumn timeColumn(const char *title, QDateTime RoomCheckReportInfoDto::*field)
{
    auto column = computedColumn(title, 140, [field](const auto &request) { return request.*field; });
    column.format = "YYYY-MM-DD J:NN:SS";
    return column;
}

QList<GridColumn> columns()
{
    auto type = computedColumn("clazz", 130, [](const auto &request) {
        const auto kind = kindOf(request);
        return kind ? Language::text(typeStyles[*kind].text) : QString();
    });
    type.icon = [](const QVariant &row) {
        const auto kind = kindOf(toRequest(row));
        return kind ? colourSwatch(QColor::fromRgb(typeStyles[*kind].colour)) : QIcon();
    };
    auto rental =
        computedColumn("rental", 75, [](const auto &request) { return request.isRental == u"0" ? "F" : "T"; });
    rental.icon = [](const QVariant &row) { return toRequest(row).isRental == u"0" ? QIcon() : colourSwatch(Qt::red); };
    const auto state = [](const RoomCheckReportInfoDto &request) {
        return Language::text(isDone(request) ? "complete" : request.sta == u"1" ? "reply" : "the_report");
    };
    return {{"rmno", "room_no", 85},
            type,
            computedColumn("status", 80, state),
            computedColumn("queue_wait", 105,
                           [](const auto &request) { return waitingTimeText(request, QDateTime::currentDateTime()); }),
            {"allName", "guest_name", 140},
            computedColumn("vip_gridColum", 80,
                           [](const auto &request) {
                               return request.memberType == u"0" ? Language::text("no_vip") : request.memberType;
                           }),
            rental,
            {"amenities", "guest_info4_arrange", 100},
            {"remarkAsk", "remark", 140},
            {"createUser", "create_user", 100},
            timeColumn("queue_asked", &RoomCheckReportInfoDto::createDatetime),
            {"answerUser", "queue_answered_by", 110},
            timeColumn("queue_answered", &RoomCheckReportInfoDto::answerDatetime),
            {"doneUser", "queue_done_by", 90},
            timeColumn("queue_done", &RoomCheckReportInfoDto::doneDatetime),
            {"groupName", "group", 120},
            {"creditCompany", "company", 120},
            {"hasInterest", "guest_info4_interest", 75},
            {"arr", "arr", 100, GridColumn::Text, "MM-DD JJ:NN"},
            {"dep", "dep", 100, GridColumn::Text, "MM-DD JJ:NN"}};
}

// The requests to which an action applies: all selected ones that are unfinished and have the same type as the request
// that was selected last.
struct SelectedRequests
{
    std::optional<Kind> kind;
    QList<RoomCheckReportInfoDto> requests;
};

auto matchesQuickRoom(bool isQuick)
{
    return [isQuick](const SelectedRequests &selected) { return selected.kind && (selected.kind == Quick) == isQuick; };
}

QString selectionError(const SelectedRequests &selected)
{
    return selected.requests.isEmpty() ? "no_selected_valid" : "";
}

void clearQuickRooms(const SelectedRequests &selected, const CompletionHandler &done)
{
    QStringList ids;
    for (const auto &request : selected.requests)
        ids << request.id.toString();
    QRoomFacadeService::updateQroomClearByIds(ids, done);
}

using Requests = QList<RoomCheckReportInfoDto>;
using FetchRequests = std::function<void(const Callback<Requests> &current)>;

// Returns a function that answers or finishes the selected requests. It fetches the current requests first, because a
// colleague may have finished or answered some of them meanwhile. These aren't changed again.
auto updateRequests(const FetchRequests &fetchRequests, RoomCheck (RoomCheckReportInfoDto::*createUpdate)() const)
{
    return [=](const SelectedRequests &selected, const CompletionHandler &done) {
        const auto send = [=](const Requests &all) {
            QList<RoomCheck> changes;
            for (const auto &request : selected.requests) {
                const auto current = std::ranges::find_if(all, [&](const RoomCheckReportInfoDto &candidate) {
                    return candidate.checkType == request.checkType && candidate.id == request.id;
                });
                const bool isAnswering = createUpdate == &RoomCheckReportInfoDto::toAnsweredCheck;
                if (current != all.end() && !isDone(*current) && (!isAnswering || current->sta == request.sta))
                    changes << ((*current).*createUpdate)();
            }
            if (changes.isEmpty())
                done();
            else
                RoomCheckReportFacadeService::updateRoomCheck(changes, done);
        };
        fetchRequests({UserManager::sessionContext(), send});
    };
}

QList<Action<SelectedRequests>> queueActions(const FetchRequests &fetchRequests)
{
    return {{.caption = "queue_accept",
             .keys = '1',
             .isShown = matchesQuickRoom(false),
             .refusalReason = selectionError,
             .call = updateRequests(fetchRequests, &RoomCheckReportInfoDto::toAnsweredCheck)},
            {.caption = "queue_finish",
             .keys = '2',
             .isShown = matchesQuickRoom(false),
             .refusalReason = selectionError,
             .call = updateRequests(fetchRequests, &RoomCheckReportInfoDto::toDoneCheck)},
            {.caption = "queue_clear",
             .keys = '1',
             .isShown = matchesQuickRoom(true),
             .refusalReason = selectionError,
             .question =
                 [](const SelectedRequests &selected) {
                     return LanguageUtil::getMessage(Language::text("queue_clear_question"), selected.requests.size());
                 },
             .call = clearQuickRooms}};
}

} // namespace

RoomCheckClient::RoomCheckClient()
    : poll(20, [this] { load(true); })
    , secondTimer(1, [this] { updateEachSecond(); })
    , guestClass(new ButtonBar({"all", "trav_guest", "group", "vip_gridColum"}, 90))
    , rmnoInput(new TextInputEx(icon("search"), "room_no"))
    , depDateDf(new DateField)
    , cbjilu(new QCheckBox)
    , cbRefresh(new QCheckBox)
    , cbSound(new QCheckBox)
    , alertLabel(new QLabel)
    , list(new ListView({.source = [this](const ListQuery &, const ListCallback &show) { fetchRequests(show); },
                         .columns = columns(),
                         .identity = requestKey,
                         .allowsMultiSelection = true,
                         .arrangeRows = [this](const QVariantList &rows) { return filterRows(rows); }}))
    , taStr(new QPlainTextEdit)
{
    setRefreshEnable(true);
    setText(cbjilu, "queue_record");
    setText(cbRefresh, "queue_refresh");
    setText(cbSound, "queue_call");
    cbRefresh->setChecked(true);
    cbSound->setChecked(true);
    rmnoInput->setFixedWidth(Theme::size(110));
    setStyleClass(alertLabel, "warning");
    alertLabel->hide();
    taStr->setReadOnly(true);
    taStr->setFixedHeight(Theme::size(90));

    Row bar{noMargin};
    bar->setSpacing(Theme::size(3));
    for (int i = 0; i <= kindCount; ++i) {
        auto *type = new QPushButton;
        type->setCheckable(true);
        setStyleClass(type, "segment");
        connect(type, &QPushButton::clicked, this, [this, i](bool on) { toggleType(i, on); });
        typeButtons << type;
    }
    bar->addWidget(typeButtons.last());
    for (int i = 0; i < kindCount; ++i)
        bar->addWidget(typeButtons[i]);
    bar->addStretch();
    bar->addWidget(guestClass);
    bar->addWidget(rmnoInput);
    const auto fetchCurrent = [this](const Callback<Requests> &current) { fetchRequests(current); };
    actions = new Actions<SelectedRequests>(this, queueActions(fetchCurrent), [this] {
        auto requests = list->grid->selectedItems<RoomCheckReportInfoDto>();
        requests.removeIf([this](const auto &request) { return kindOf(request) != selectedType || isDone(request); });
        return SelectedRequests{selectedType, requests};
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
           alertLabel,
           {list, 1},
           taStr}
        .attachTo(this);

    actions->bindToSelection(list);
    connect(list, &ListView::filled, this, [this] {
        showCounts();
        if (secondsToNextAlert == 0 && !isAlertPlaying)
            playAlert();
        else
            updateAlertLabel();
    });
    connect(guestClass, &ButtonBar::changed, list, &ListView::updateRows);
    connect(rmnoInput, &QLineEdit::returnPressed, this, &RoomCheckClient::findRoom);
    connect(rmnoInput, &TextInputEx::iconClick, this, &RoomCheckClient::findRoom);
    connect(depDateDf, &DropField::changed, this, [this] {
        dateFilter = DateUtils::format(depDateDf->selectedDate(), "YYYY-MM-DD");
        const QSignalBlocker quiet(cbjilu);
        cbjilu->setChecked(false);
        load(false);
    });
    connect(cbjilu, &QCheckBox::clicked, this, [this](bool on) {
        dateFilter.clear();
        depDateDf->setSelectedDate(on ? DateUtils::bizDate.value() : QDateTime());
        load(false);
    });
    connect(cbRefresh, &QCheckBox::toggled, this, [this](bool on) { on ? poll.start() : poll.stop(); });
    connect(cbSound, &QCheckBox::toggled, this, &RoomCheckClient::playAlert);
    connect(btnShuaxin, &QPushButton::clicked, this, &RoomCheckClient::refresh);
    connect(list->grid, &Grid::rowsSelected, this, &RoomCheckClient::showSelectedRequest);
    followLanguage(this, [this] { showCounts(); });
}

void RoomCheckClient::opened()
{
    const auto preset = optionValue("house", "def_chk_repsel");
    const bool showsAll = preset.isEmpty() || preset.mid(3, 1) == u"1" || !preset.left(kindCount).contains(u'1');
    for (int i = 0; i <= kindCount; ++i)
        typeButtons[i]->setChecked(i == kindCount ? showsAll : !showsAll && preset.mid(i, 1) == u"1");
    poll.setInterval(intervalOption("roomCheck_refresh", 20));
    secondsToNextAlert = 0;
    isAlertPlaying = false;
    if (cbRefresh->isChecked())
        poll.start();
    secondTimer.start();
    load(false);
    list->setFocus();
}

void RoomCheckClient::closed()
{
    poll.stop();
    secondTimer.stop();
    sounds.stop();
}

void RoomCheckClient::fetchRequests(const Callback<QList<RoomCheckReportInfoDto>> &requests) const
{
    RoomCheckReportFacadeService::findRoomCheckReportInfoDtoBySql({}, cbjilu->isChecked() ? "s" : QString(), dateFilter,
                                                                  requests);
}

void RoomCheckClient::load(bool quietly)
{
    poll.reset();
    std::optional<IgnoreFailures> background;
    if (quietly)
        background.emplace();
    list->reload();
}

QVariantList RoomCheckClient::filterRows(QVariantList rows) const
{
    rows.removeIf([this](const QVariant &row) {
        const auto request = toRequest(row);
        const auto kind = kindOf(request);
        return !matchesGuestClass(request, selectedGuestClass()) ||
               (kind && !typeButtons[kindCount]->isChecked() && !typeButtons[*kind]->isChecked());
    });
    return rows;
}

// Handles a click on the button for a type of request. The last button, `kindCount`, selects all types.
void RoomCheckClient::toggleType(int kind, bool on)
{
    if (kind == kindCount)
        for (int i = 0; i <= kindCount; ++i)
            typeButtons[i]->setChecked(i == kindCount);
    else if (on)
        typeButtons[kindCount]->setChecked(false);
    list->updateRows();
    list->setFocus();
}

GuestClass RoomCheckClient::selectedGuestClass() const { return GuestClass(guestClass->selectedIndex()); }

void RoomCheckClient::showCounts()
{
    const auto counts = count(toRecords<RoomCheckReportInfoDto>(list->rows()), selectedGuestClass());
    Count sum;
    const auto setButtonText = [this](int i, const char *text, const Count &count) {
        typeButtons[i]->setText(
            QStringLiteral("%1(%2/%3)").arg(Language::text(text)).arg(count.waiting).arg(count.all));
    };
    for (int i = 0; i < kindCount; ++i) {
        setButtonText(i, typeStyles[i].text, counts[i]);
        sum.waiting += counts[i].waiting;
        sum.all += counts[i].all;
    }
    setButtonText(kindCount, "all", sum);
}

void RoomCheckClient::showSelectedRequest()
{
    const auto row = list->grid->selectedItem();
    if (!row.isValid()) {
        latestSummary.discardPending();
        return taStr->clear();
    }
    const auto request = toRequest(row);
    if (const auto kind = kindOf(request))
        selectedType = kind;
    actions->refresh();
    const IgnoreFailures quiet;
    MasterFacadeService::updateMasterInfoStrByProc(
        request.accnt, {openContext(), latestSummary([this](const QString &text) { taStr->setPlainText(text); })});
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

QStringList RoomCheckClient::updateAlertLabel()
{
    ignoresAnswered = ignoresAnswered || isOptionOn("house", "check_open_close_sound");
    const auto counts = count(toRecords<RoomCheckReportInfoDto>(list->rows()), selectedGuestClass(), ignoresAnswered);
    QStringList waiting, files;
    for (const auto kind : {Arrival, Departure, Quick})
        if (counts[kind].waiting > 0) {
            waiting << Language::text(typeStyles[kind].text) + u' ' + QString::number(counts[kind].waiting);
            files << SoundPlayer::filePath(optionValue("house", typeStyles[kind].sound));
        }
    files.removeAll({});
    alertLabel->setVisible(cbSound->isChecked() && !waiting.isEmpty());
    alertLabel->setText(LanguageUtil::getMessage(Language::text("queue_waiting"), waiting.join(u"  ·  ")));
    return files;
}

// The alert also marks the window in the taskbar, and repeats until no request is waiting.
void RoomCheckClient::playAlert()
{
    const auto files = updateAlertLabel();
    isAlertPlaying = !alertLabel->isHidden();
    secondsToNextAlert = 0;
    if (!isAlertPlaying)
        return sounds.stop();
    QApplication::alert(window());
    sounds.play(files, {openContext(), [this] {
                            isAlertPlaying = false;
                            secondsToNextAlert = intervalOption("sound_delay_play", 10);
                        }});
}

void RoomCheckClient::updateEachSecond()
{
    list->grid->viewport()->update(); // updates the waiting times
    if (!alertLabel->isHidden())
        setStyleClass(alertLabel, secondsToNextAlert % 2 ? "warning" : "");
    if (secondsToNextAlert > 0 && --secondsToNextAlert == 0)
        playAlert();
}
