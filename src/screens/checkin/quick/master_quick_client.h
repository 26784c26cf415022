#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_query.h"
#include "screens/stay/record/shown_stay.h"

class AdvanceReceipt;
class Grid;
class MasterQuickClieckStepContainer2;
class QLabel;
class StepContainer;
struct ScannedGuest;

// Rooms that are checked in together, such as those of a bus: one after the other gets its guests, and then its
// deposit.
class MasterQuickClient : public HistroyClient
{
    Q_OBJECT

public:
    MasterQuickClient();

    // The rooms; without them those of the last time.
    void dealWithData(const QVariant &data) override;
    QVariant returnHistroyData() override;
    void opened() override;
    void closed() override { inputPause.reset(); }
    void refresh() override;
    void confirmLeave(const Callback<> &go) override;
    bool isRecordEditor() const override { return true; }

private:
    void makeSummaries();
    // As the hotel has the rooms now.
    void reload();
    void showLines(const QList<ResrvListDto> &lines);
    // The place of a room; -1 for none.
    int indexOfStay(Num stay) const;
    int currentLine() const { return indexOfStay(room.sharedRecord()->masterBase.id); }
    // From there on, the first room that waits for its guests; people come in any order.
    int nextWaitingLine(int line) const;
    void goToLine(int line);
    // People come in any order: who was typed into one of the rooms has that one, and whose name stands in one that is
    // still reserved. Others have the one whose question stood there when they laid down their document. Answers what
    // turns there; nothing where it is this one.
    std::function<void()> findRoomSwitch(const ScannedGuest &document, const QString &laidFor);
    void load(int line, const Callback<> &shown = {});
    void showStay(const FMasterDto &stay);
    // Whose stay the summaries and the deposit are about.
    void showGuest(const FMasterDto &shown);
    void showTitle();

    // Saves first what was typed, or lets it go.
    void confirmUnsavedGuests(const Callback<> &go);
    // Who booked comes without a document only when the user says so.
    void save(const std::function<void()> &then, bool isLetIn = false);
    void confirmAndSend(const std::function<void()> &then);
    void sendConfirmed(const std::function<void()> &then);
    void setSaving(bool isOn);
    // Once the guests of a room are saved.
    void showNextRoom();
    // What was typed isn't wanted.
    void cancel();
    void offerReservationDeposit();
    void openMaster();

    QList<ResrvListDto> resrvDetailList;
    ShownStay room, guest;
    StaleReplyFilter latest, latestLines, latestConfirmation;
    std::shared_ptr<void> inputPause; // held by the keys and documents that wait for it
    std::weak_ptr<void> activeSave;   // the same while this one is being saved
    Num reservation;                  // of the rooms that came in, and may take over its deposit
    Num roomToReturnTo;               // the room that was left for one of them
    // Those that were shown before, by the room's number.
    QHash<QString, FMasterDto> previousStays;

    Grid *dgDetail;
    QLabel *title, *notice;
    QWidget *summaries;
    StepContainer *steps;
    MasterQuickClieckStepContainer2 *guestStep;
    AdvanceReceipt *deposit;
    QPushButton *preBtn, *nextBtn, *okBtn, *cxlBtn, *openMasterBtn, *cardsBtn, *printBtn, *closeBtn;
};
