#pragma once

#include "app/window/module_area.h"
#include "base/reply.h"
#include "base/timer.h"
#include "device/sounds.h"
#include "hotel/housekeeping/check_queue.h"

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
    void ask(const Reply<QList<RoomCheckReportInfoDto>> &requests) const;
    void load(bool quietly);
    QVariantList wanted(QVariantList rows) const;
    void press(int kind, bool on);
    void showCounts();
    CheckQueue::GuestClass guests() const;
    void select();
    void findRoom();
    QStringList showWaiting();
    void call();
    void tick();

    std::optional<CheckQueue::Kind> state; // of the request that was selected last
    QString day;                           // that the user has chosen
    bool isSilenced = false;               // requests that somebody has answered call no more
    int pause = 0;                         // seconds until the next call
    bool isCalling = false;
    Sounds sounds;
    Latest summaries;
    TickJob poll, second;

    QList<QPushButton *> types; // by kind, and all of them last
    ButtonBar *guestClass;
    TextInputEx *rmnoInput;
    DateField *depDateDf;
    QCheckBox *cbjilu, *cbRefresh, *cbSound;
    ActionList *actions;
    QLabel *calls;
    ListView *list;
    QPlainTextEdit *taStr;
};
