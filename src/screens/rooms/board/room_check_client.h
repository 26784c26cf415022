#pragma once

#include "app/window/module_area.h"
#include "base/callback.h"
#include "base/timer.h"
#include "device/sound_player.h"
#include "hotel/housekeeping/room_check_queue.h"

class ActionList;
class SingleChoiceButtonBar;
class DateField;
class ListView;
class QCheckBox;
class QLabel;
class QPlainTextEdit;
class TextInputEx;

// Lists requests to housekeeping, with the room, the waiting time and the person who handles the request. A sound
// repeats while requests are waiting.
class RoomCheckClient : public HistroyClient
{
    Q_OBJECT

public:
    RoomCheckClient();

    void opened() override;
    void closed() override;
    void refresh() override { reloadRequestList(); }

private:
    void createLayout();
    void connectListAndFilters();
    void fetchRequests(const Callback<QList<RoomCheckReportInfoDto>> &fetched) const;
    void reloadRequestList();
    QVariantList filterRows(QVariantList rows) const;
    void handleRequestKindToggled(int button, bool on); // `button` is an index of requestKindButtons
    void showRequestCountsByKind();
    RoomCheckQueue::GuestClass selectedGuestClass() const;
    void handleRequestSelectionChanged();
    void selectRequestOfEnteredRoom();
    std::array<RoomCheckQueue::RoomCounts, RoomCheckQueue::checkKindCount> countRequestsForAlert();
    void updateAlertLabel();
    QStringList listAlertSoundFiles();
    void startOrStopAlert();
    void updateWaitingTimesAndAlertCountdown();

    std::optional<RoomCheckQueue::Kind> kindOfLastSelectedRequest; // actions only apply to requests of this kind
    QString filterDateText;             // the day that the user has selected, such as "2026-01-31"; otherwise empty
    bool mutesAnsweredRequests = false; // no sound for requests that a housekeeper has answered
    int secondsToNextAlert = 0;         // 0 while an alert is playing, and if none is needed
    bool isAlertPlaying = false;
    SoundPlayer soundPlayer;
    StaleReplyFilter latestGuestSummaryRequest;
    PeriodicTask requestListRefreshTask, oneSecondTimer;

    QList<QPushButton *> requestKindButtons; // one for each kind of request; the last one is for all kinds
    SingleChoiceButtonBar *guestClassButtons;
    TextInputEx *rmnoInput;
    DateField *depDateDf;           // the day whose requests are listed
    QCheckBox *cbjilu;              // lists all requests of today, not only the open ones
    QCheckBox *cbRefresh, *cbSound; // switch the automatic refresh and the alert on and off
    ActionList *requestActions;
    QLabel *alertLabel;
    ListView *requestListView;
    QPlainTextEdit *taStr; // a summary of the stay that the selected request belongs to
};
