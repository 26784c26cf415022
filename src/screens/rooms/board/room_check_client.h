#pragma once

#include "app/window/module_area.h"
#include "base/callback.h"
#include "base/timer.h"
#include "device/sound_player.h"
#include "hotel/housekeeping/room_check_queue.h"

class ActionList;
class ButtonBar;
class DateField;
class ListView;
class QCheckBox;
class QLabel;
class QPlainTextEdit;
class TextInputEx;

// Housekeeping's queue: which rooms are to be looked after, for how long they wait, and who is on the way. It calls
// while somebody waits.
class RoomCheckClient : public HistroyClient
{
    Q_OBJECT

public:
    RoomCheckClient();

    void opened() override;
    void closed() override;
    void refresh() override { load(false); }

private:
    void fetchRequests(const Callback<QList<RoomCheckReportInfoDto>> &requests) const;
    void load(bool quietly);
    QVariantList filterRows(QVariantList rows) const;
    void toggleType(int kind, bool on);
    void showCounts();
    RoomCheckQueue::GuestClass selectedGuestClass() const;
    void showSelectedRequest();
    void findRoom();
    QStringList updateAlertLabel();
    void playAlert();
    void tick();

    std::optional<RoomCheckQueue::Kind> selectedType; // of the request that was selected last
    QString dateFilter;                               // that the user has chosen
    bool ignoresAnswered = false;                     // requests that somebody has answered call no more
    int secondsToNextAlert = 0;                       // seconds until the next call
    bool isAlertPlaying = false;
    SoundPlayer sounds;
    StaleReplyFilter latestSummary;
    PeriodicTask poll, secondTimer;

    QList<QPushButton *> typeButtons; // by kind, and all of them last
    ButtonBar *guestClass;
    TextInputEx *rmnoInput;
    DateField *depDateDf;
    QCheckBox *cbjilu, *cbRefresh, *cbSound;
    ActionList *actions;
    QLabel *alertLabel;
    ListView *list;
    QPlainTextEdit *taStr;
};
