#include "screens/rooms/board/room_check_client.h"

#include "app/records/selected_row_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/housekeeping/room_check_service.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_service.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/input/type_ahead.h"
#include "ui/theme/icon.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>

using namespace RoomCheckQueue;

namespace {

constexpr int defaultRefreshSeconds = 20, defaultSecondsBetweenAlerts = 10;
constexpr int maxGuestClassButtonWidth = 90;
constexpr int allKindsButtonIndex = checkKindCount; // follows the buttons for the kinds of requests

// In the order of RoomCheckQueue::Kind.
constexpr struct
{
    const char *text, *soundFileOptionName;
    QRgb colour;
} requestKindStyles[] = {{"roomCheck", "sound_checkroom", 0xFF3333}, // Departure: "Inspection"
                         {"the_room", "sound_openroom", 0x00FFFF},   // Arrival: "Check-in"
                         {"queue_quick", "sound_qroom", 0xFFFF55}};  // GuestWaitingForRoom: "Q-room"

constexpr Kind alertOrder[] = {Arrival, Departure, GuestWaitingForRoom}; // of the texts and sounds of an alert

int secondsFromHotelOption(const char *item, int defaultSeconds)
{
    constexpr int minSeconds = 5;
    const int seconds = int(optionValue("house", item).toDouble());
    const bool isConfigured = seconds != 0;
    return isConfigured ? std::max(minSeconds, seconds) : defaultSeconds;
}

auto toRequest(const QVariant &row) { return toRecord<RoomCheckReportInfoDto>(row); }

// `isRental` is "0" if the guest has borrowed nothing.
bool hasBorrowedItems(const RoomCheckReportInfoDto &request) { return request.isRental != u"0"; }

QString memberTypeText(const RoomCheckReportInfoDto &request)
{
    const bool isMember = request.memberType != u"0";
    return isMember ? request.memberType : Language::text("no_vip");
}

// Requests of different kinds may have the same id.
QString requestKey(const QVariant &row)
{
    const auto request = toRequest(row);
    return request.checkType + request.id.toString();
}

GridColumn createComputedColumn(const char *title, int width,
                                std::function<QVariant(const RoomCheckReportInfoDto &)> text)
{
    return {.title = title, .width = width, .text = [text = std::move(text)](const QVariant &row) {
                return text(toRequest(row));
            }};
}

GridColumn createTimeColumn(const char *title, QDateTime RoomCheckReportInfoDto::*field)
{
    auto column = createComputedColumn(title, 140, [field](const auto &request) { return request.*field; });
    column.format = "YYYY-MM-DD J:NN:SS"; // J and NN are the hour and the minutes
    return column;
}

QList<GridColumn> createRequestColumns()
{
    auto kindColumn = createComputedColumn("clazz", 130, [](const auto &request) {
        const auto kind = kindOf(request);
        return kind ? Language::text(requestKindStyles[*kind].text) : QString();
    });
    kindColumn.icon = [](const QVariant &row) {
        const auto kind = kindOf(toRequest(row));
        return kind ? createColourSquareIcon(QColor::fromRgb(requestKindStyles[*kind].colour)) : QIcon();
    };
    auto rentalColumn =
        createComputedColumn("rental", 75, [](const auto &request) { return hasBorrowedItems(request) ? "T" : "F"; });
    rentalColumn.icon = [](const QVariant &row) {
        return hasBorrowedItems(toRequest(row)) ? createColourSquareIcon(Qt::red) : QIcon();
    };
    const auto requestStateText = [](const RoomCheckReportInfoDto &request) {
        if (isDone(request))
            return Language::text("complete");
        return Language::text(request.isAnswered() ? "reply" : "the_report");
    };
    return {{"rmno", "room_no", 85},
            kindColumn,
            createComputedColumn("status", 80, requestStateText),
            createComputedColumn(
                "queue_wait", 105,
                [](const auto &request) { return waitingTimeText(request, QDateTime::currentDateTime()); }),
            {"allName", "guest_name", 140},
            createComputedColumn("vip_gridColum", 80, memberTypeText),
            rentalColumn,
            {"amenities", "guest_info4_arrange", 100},
            {"remarkAsk", "remark", 140},
            {"createUser", "create_user", 100},
            createTimeColumn("queue_asked", &RoomCheckReportInfoDto::createDatetime),
            {"answerUser", "queue_answered_by", 110},
            createTimeColumn("queue_answered", &RoomCheckReportInfoDto::answerDatetime),
            {"doneUser", "queue_done_by", 90},
            createTimeColumn("queue_done", &RoomCheckReportInfoDto::doneDatetime),
            {"groupName", "group", 120},
            {"creditCompany", "company", 120},
            {"hasInterest", "guest_info4_interest", 75},
            {"arr", "arr", 100, GridColumn::Text, DateUtils::dayAndTimeMask},
            {"dep", "dep", 100, GridColumn::Text, DateUtils::dayAndTimeMask}};
}

using Requests = QList<RoomCheckReportInfoDto>;

// The requests to which an action applies. These are the selected requests that are of the same kind as the one that
// was selected last. Finished requests are left out.
struct SelectedRequests
{
    std::optional<Kind> kind;
    Requests requests;
};

bool areGuestsWaitingForRoomSelected(const SelectedRequests &selected) { return selected.kind == GuestWaitingForRoom; }

bool areRoomChecksSelected(const SelectedRequests &selected)
{
    return selected.kind && selected.kind != GuestWaitingForRoom;
}

QString noValidSelectionError(const SelectedRequests &selected)
{
    return selected.requests.isEmpty() ? "no_selected_valid" : "";
}

void dismissSelectedRequests(const SelectedRequests &selected, const CompletionHandler &done)
{
    QStringList ids;
    for (const auto &request : selected.requests)
        ids << request.id.toString();
    QRoomFacadeService::updateQroomClearByIds(ids, done);
}

using FetchRoomCheckRequests = std::function<void(const Callback<Requests> &fetched)>;

enum class RequestChange { Answer, Finish };

// Returns the changes to save. Leaves out the requests that a colleague has finished meanwhile. An answer isn't
// replaced either if a colleague was faster.
QList<RoomCheck> createRequestChanges(const Requests &selectedRequests, const Requests &currentRequests,
                                      RequestChange change)
{
    QList<RoomCheck> changes;
    for (const auto &request : selectedRequests) {
        const auto current = std::ranges::find_if(currentRequests, [&](const RoomCheckReportInfoDto &candidate) {
            return candidate.checkType == request.checkType && candidate.id == request.id;
        });
        if (current == currentRequests.end() || isDone(*current))
            continue;
        const bool isAnsweredByColleague = current->sta != request.sta;
        if (change == RequestChange::Finish)
            changes << current->toDoneCheck();
        else if (!isAnsweredByColleague)
            changes << current->toAnsweredCheck();
    }
    return changes;
}

// Returns a function that answers or finishes the selected requests.
auto createRequestUpdater(const FetchRoomCheckRequests &fetchRequests, RequestChange change)
{
    return [=](const SelectedRequests &selected, const CompletionHandler &done) {
        const auto sendChanges = [=](const Requests &currentRequests) {
            const auto changes = createRequestChanges(selected.requests, currentRequests, change);
            if (changes.isEmpty())
                done();
            else
                RoomCheckReportFacadeService::updateRoomCheck(changes, done);
        };
        fetchRequests({UserManager::sessionContext(), sendChanges});
    };
}

QList<Action<SelectedRequests>> createRequestActions(const FetchRoomCheckRequests &fetchRequests)
{
    const auto clearQuestion = [](const SelectedRequests &selected) {
        return Language::text("queue_clear_question", selected.requests.size());
    };
    return {{.caption = "queue_accept",
             .shortcut = '1',
             .isShown = areRoomChecksSelected,
             .refusalReason = noValidSelectionError,
             .execute = createRequestUpdater(fetchRequests, RequestChange::Answer)},
            {.caption = "queue_finish",
             .shortcut = '2',
             .isShown = areRoomChecksSelected,
             .refusalReason = noValidSelectionError,
             .execute = createRequestUpdater(fetchRequests, RequestChange::Finish)},
            {.caption = "queue_clear",
             .shortcut = '1', // free, because the action "queue_accept" is hidden then
             .isShown = areGuestsWaitingForRoomSelected,
             .refusalReason = noValidSelectionError,
             .question = clearQuestion,
             .execute = dismissSelectedRequests}};
}

} // namespace

RoomCheckClient::RoomCheckClient()
    : requestListRefreshTask(defaultRefreshSeconds,
                             [this] {
                                 const IgnoreFailuresScope backgroundCallScope;
                                 reloadRequestList();
                             })
    , oneSecondTimer(1, [this] { updateWaitingTimesAndAlertCountdown(); })
    // In the order of GuestClass.
    , guestClassButtons(
          new SingleChoiceButtonBar({"all", "trav_guest", "group", "vip_gridColum"}, maxGuestClassButtonWidth))
    , rmnoInput(new TextInputEx(icon("search"), "room_no"))
    , depDateDf(new DateField) // the day whose requests are listed
    , cbjilu(new QCheckBox)    // lists all requests of today, not only the open ones
    , cbRefresh(new QCheckBox)
    , cbSound(new QCheckBox)
    , alertLabel(new QLabel)
    , requestListView(new ListView({.source = [this](const ListCallback &show) { fetchRequests(show); },
                                    .columns = createRequestColumns(),
                                    .identity = requestKey,
                                    .allowsMultiSelection = true,
                                    .filterOrSortRows = [this](const QVariantList &rows) { return filterRows(rows); }}))
    , taStr(new QPlainTextEdit) // a summary of the guest's stay
{
    setRefreshButtonEnabled(true);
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

    const auto fetchCurrentRequests = [this](const Callback<Requests> &fetched) { fetchRequests(fetched); };
    const auto selectedRequests = [this] {
        auto requests = requestListView->grid->selectedItems<RoomCheckReportInfoDto>();
        requests.removeIf(
            [this](const auto &request) { return kindOf(request) != kindOfLastSelectedRequest || isDone(request); });
        return SelectedRequests{kindOfLastSelectedRequest, requests};
    };
    requestActions =
        new ContextActionList<SelectedRequests>(this, createRequestActions(fetchCurrentRequests), selectedRequests);
    createLayout();
    requestActions->bindToSelection(requestListView);
    connectListAndFilters();
    callNowAndOnLanguageChange(this, [this] { showRequestCountsByKind(); });
}

void RoomCheckClient::createLayout()
{
    Row filterBar{noMargin};
    filterBar->setSpacing(Theme::size(3));
    for (int i = 0; i <= allKindsButtonIndex; ++i) {
        auto *kindButton = new QPushButton;
        kindButton->setCheckable(true);
        setStyleClass(kindButton, "segment");
        connect(kindButton, &QPushButton::clicked, this, [this, i](bool on) { handleRequestKindToggled(i, on); });
        requestKindButtons << kindButton;
    }
    filterBar->addWidget(requestKindButtons[allKindsButtonIndex]); // is displayed before the others
    for (int i = 0; i < checkKindCount; ++i)
        filterBar->addWidget(requestKindButtons[i]);
    filterBar->addStretch();
    filterBar->addWidget(guestClassButtons);
    filterBar->addWidget(rmnoInput);
    auto *btnShuaxin = new QPushButton(icon("refresh"), {});
    setTip(btnShuaxin, "refurbish"); // "Refresh"
    connect(btnShuaxin, &QPushButton::clicked, this, &RoomCheckClient::refresh);
    Column{filterBar,
           Row{noMargin,
               {new ActionBar(requestActions), 1},
               depDateDf,
               cbjilu,
               cbRefresh,
               cbSound,
               btnShuaxin,
               createPushButton("quit", this, [] { Views::openClient(StaticConst::CLIENT_HOME); })},
           alertLabel,
           {requestListView, 1},
           taStr}
        .attachTo(this);
}

void RoomCheckClient::connectListAndFilters()
{
    connect(requestListView, &ListView::displayedRowsChanged, this, [this] {
        showRequestCountsByKind();
        const bool isAlertRepeating = isAlertPlaying || secondsToNextAlert != 0;
        if (isAlertRepeating)
            updateAlertLabel(); // the next sound follows by itself
        else
            startOrStopAlert();
    });
    connect(guestClassButtons, &SingleChoiceButtonBar::changedByUser, requestListView, &ListView::refilterLoadedRows);
    // While the user types a room number, no request is selected. Otherwise, an action could apply to the previous
    // room.
    connect(rmnoInput, &QLineEdit::textEdited, requestListView->grid, &Grid::clearSelection);
    connect(rmnoInput, &QLineEdit::returnPressed, this, &RoomCheckClient::selectRequestOfEnteredRoom);
    connect(rmnoInput, &TextInputEx::iconClick, this, &RoomCheckClient::selectRequestOfEnteredRoom);
    connect(depDateDf, &DropField::changedByUser, this, [this] {
        filterDateText = DateUtils::format(depDateDf->selectedDate(), "YYYY-MM-DD");
        cbjilu->setChecked(false);
        reloadRequestList();
    });
    connect(cbjilu, &QCheckBox::clicked, this, [this](bool on) {
        filterDateText.clear(); // the server needs no date to find today's requests
        depDateDf->setSelectedDate(on ? DateUtils::bizDate.value() : QDateTime());
        reloadRequestList();
    });
    connect(cbRefresh, &QCheckBox::toggled, this, [this](bool on) {
        if (on)
            requestListRefreshTask.start();
        else
            requestListRefreshTask.stop();
    });
    connect(cbSound, &QCheckBox::toggled, this, &RoomCheckClient::startOrStopAlert);
    connect(requestListView->grid, &Grid::rowSelectionChanged, this, &RoomCheckClient::handleRequestSelectionChanged);
}

void RoomCheckClient::opened()
{
    // Contains a character for each button, such as "0100". A "1" selects the kind.
    const auto presetKinds = optionValue("house", "def_chk_repsel");
    const auto isPreset = [&](int button) { return presetKinds.mid(button, 1) == u"1"; };
    const bool isAnyKindPreset = presetKinds.left(checkKindCount).contains(u'1');
    const bool showsAllKinds = isPreset(allKindsButtonIndex) || !isAnyKindPreset;
    for (int i = 0; i < checkKindCount; ++i)
        requestKindButtons[i]->setChecked(!showsAllKinds && isPreset(i));
    requestKindButtons[allKindsButtonIndex]->setChecked(showsAllKinds);
    requestListRefreshTask.setInterval(secondsFromHotelOption("roomCheck_refresh", defaultRefreshSeconds));
    secondsToNextAlert = 0;
    isAlertPlaying = false;
    if (cbRefresh->isChecked())
        requestListRefreshTask.start();
    oneSecondTimer.start();
    reloadRequestList();
    requestListView->setFocus();
}

void RoomCheckClient::closed()
{
    requestListRefreshTask.stop();
    oneSecondTimer.stop();
    soundPlayer.stop();
}

void RoomCheckClient::fetchRequests(const Callback<QList<RoomCheckReportInfoDto>> &fetched) const
{
    const QString alwaysNull; // the server expects this argument, but its meaning isn't known
    const QString openRequests, requestsOfToday = "s";
    const auto scope = cbjilu->isChecked() ? requestsOfToday : openRequests;
    RoomCheckReportFacadeService::findRoomCheckReportInfoDtoBySql(alwaysNull, scope, filterDateText, fetched);
}

void RoomCheckClient::reloadRequestList()
{
    requestListRefreshTask.reset(); // the next automatic refresh follows after a full interval
    requestListView->reload();
}

QVariantList RoomCheckClient::filterRows(QVariantList rows) const
{
    rows.removeIf([this](const QVariant &row) {
        const auto request = toRequest(row);
        const auto kind = kindOf(request);
        const bool isUnknownKind = !kind; // has no button, and is therefore always listed
        const bool isKindSelected = isUnknownKind || requestKindButtons[allKindsButtonIndex]->isChecked() ||
                                    requestKindButtons[*kind]->isChecked();
        return !isKindSelected || !matchesGuestClass(request, selectedGuestClass());
    });
    return rows;
}

// The button for all kinds can only be released by pressing another one. If no button is pressed, the list
// only contains requests of an unknown kind.
void RoomCheckClient::handleRequestKindToggled(int button, bool on)
{
    if (button == allKindsButtonIndex) {
        for (int i = 0; i < checkKindCount; ++i)
            requestKindButtons[i]->setChecked(false);
        requestKindButtons[allKindsButtonIndex]->setChecked(true);
    } else if (on) {
        requestKindButtons[allKindsButtonIndex]->setChecked(false);
    }
    requestListView->refilterLoadedRows();
    requestListView->setFocus();
}

GuestClass RoomCheckClient::selectedGuestClass() const { return GuestClass(guestClassButtons->selectedIndex()); }

void RoomCheckClient::showRequestCountsByKind()
{
    const auto counts =
        countRoomsByKind(toRecords<RoomCheckReportInfoDto>(requestListView->fetchedRows()), selectedGuestClass());
    RoomCounts totalCount;
    // The text contains the number of waiting and of all rooms, for example "Check-in(2/5)".
    const auto setButtonText = [this](int button, const char *text, const RoomCounts &count) {
        requestKindButtons[button]->setText(
            QStringLiteral("%1(%2/%3)").arg(Language::text(text)).arg(count.waiting).arg(count.all));
    };
    for (int i = 0; i < checkKindCount; ++i) {
        setButtonText(i, requestKindStyles[i].text, counts[i]);
        totalCount.waiting += counts[i].waiting;
        totalCount.all += counts[i].all;
    }
    setButtonText(allKindsButtonIndex, "all", totalCount);
}

void RoomCheckClient::handleRequestSelectionChanged()
{
    const auto row = requestListView->grid->selectedItem();
    if (!row.isValid()) {
        latestGuestSummaryRequest.discardPending();
        return taStr->clear();
    }
    const auto request = toRequest(row);
    if (const auto kind = kindOf(request))
        kindOfLastSelectedRequest = kind;
    requestActions->refresh();
    const IgnoreFailuresScope backgroundCallScope;
    // In spite of its name, this request only fetches a summary of the stay.
    MasterFacadeService::updateMasterInfoStrByProc(
        request.accnt,
        {contextWhileOpen(), latestGuestSummaryRequest([this](const QString &text) { taStr->setPlainText(text); })});
}

void RoomCheckClient::selectRequestOfEnteredRoom()
{
    const auto *rows = requestListView->grid->model();
    for (int i = 0; i < rows->rowCount(); ++i)
        if (value(rows->row(i), "rmno").toString() == rmnoInput->text()) {
            requestListView->grid->selectRow(i);
            requestListView->setFocus();
            return;
        }
    if (rmnoInput->text().isEmpty())
        return;
    rmnoInput->selectAll();
    requestListView->grid->clearSelection();
    TypeAhead::ignoreKeysUntilPause(LanguageUtil::getMessage(Language::text("search_refused"), rmnoInput->text()));
}

std::array<RoomCounts, checkKindCount> RoomCheckClient::countRequestsForAlert()
{
    if (isOptionOn("house", "check_open_close_sound"))
        mutesAnsweredRequests = true; // stays on for this screen, even if the option is switched off later
    return countRoomsByKind(toRecords<RoomCheckReportInfoDto>(requestListView->fetchedRows()), selectedGuestClass(),
                            mutesAnsweredRequests);
}

// Shows how many requests are waiting.
void RoomCheckClient::updateAlertLabel()
{
    const auto counts = countRequestsForAlert();
    QStringList waitingTexts;
    for (const auto kind : alertOrder)
        if (counts[kind].waiting > 0)
            waitingTexts << Language::text(requestKindStyles[kind].text) + u' ' + QString::number(counts[kind].waiting);
    alertLabel->setVisible(cbSound->isChecked() && !waitingTexts.isEmpty());
    alertLabel->setText(Language::text("queue_waiting", waitingTexts.join(u"  ·  ")));
}

// Returns a sound for each kind of request that is waiting.
QStringList RoomCheckClient::listAlertSoundFiles()
{
    const auto counts = countRequestsForAlert();
    QStringList soundFiles;
    for (const auto kind : alertOrder)
        if (counts[kind].waiting > 0)
            soundFiles << SoundPlayer::filePath(optionValue("house", requestKindStyles[kind].soundFileOptionName));
    soundFiles.removeAll(QString()); // if the hotel hasn't configured a sound for each kind
    return soundFiles;
}

// The alert also marks the window in the taskbar, and repeats until no request is waiting.
void RoomCheckClient::startOrStopAlert()
{
    updateAlertLabel();
    isAlertPlaying = !alertLabel->isHidden(); // the label is visible while requests are waiting
    secondsToNextAlert = 0;
    if (!isAlertPlaying)
        return soundPlayer.stop();
    QApplication::alert(window());
    const auto scheduleNextAlert = [this] {
        isAlertPlaying = false;
        secondsToNextAlert = secondsFromHotelOption("sound_delay_play", defaultSecondsBetweenAlerts);
    };
    soundPlayer.playFiles(listAlertSoundFiles(), {contextWhileOpen(), scheduleNextAlert});
}

void RoomCheckClient::updateWaitingTimesAndAlertCountdown()
{
    requestListView->grid->viewport()->update(); // updates the waiting times
    if (!alertLabel->isHidden()) {
        const bool isEvenSecond = secondsToNextAlert % 2 == 0;
        setStyleClass(alertLabel, isEvenSecond ? "" : "warning"); // so that the text blinks
    }
    if (secondsToNextAlert <= 0)
        return;
    --secondsToNextAlert;
    if (secondsToNextAlert == 0)
        startOrStopAlert();
}
