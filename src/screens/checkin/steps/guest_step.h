#pragma once

#include "screens/stay/guests/room_guests.h"
#include "screens/stay/record/stay_step.h"

class ButtonBar;
class DocumentScanner;
class GuestForm;
class MemberCardReader;
class SuggestCallback;
class SuggestDataInput;
struct ScannedGuest;

// Who stays in the room: the guest of the stay and up to four who share it, one at a time. They are typed or read from
// their documents.
class MasterStepContainer2 : public StayStep, public GuestEditor
{
    Q_OBJECT

public:
    explicit MasterStepContainer2(ShownStay &stay);

    // Reads documents also while other steps are shown, from the day of arrival until the guests are in the house.
    void listenForDocuments(QObject *owner);
    void opened() override;
    void closed() override;
    void setPageValues() override;
    void getPageValues() override;
    int shownPart() const override { return shownIndex; }
    void showPart(int index) override;
    QString memberSearchPurpose() const override { return QStringLiteral("use"); }
    bool validate() override;
    void confirm(const Callback<> &allowed) override;

    void addGuest();
    // The same by hand: what was refused of the shown guest isn't left behind.
    void submitAndAddGuest();
    const FMasterDto &shownGuest() override { return guest(); }
    QHash<QString, ScannedGuest> documents() const override;
    void handleSaved(const FMasterDto &answer) override;

protected:
    // For another way into the house.
    MasterStepContainer2(ShownStay &stay, RoomGuests::Options ways, DocumentScanner *scanner);

    // What lies on the scanner, to be chosen from.
    virtual void showFoundDocuments(const QList<ScannedGuest> &documents);
    virtual void findName(const QString &typed, const SuggestCallback &answer);
    virtual void removeGuest();
    // After somebody came or went.
    void switchToGuest(int index);

    // Who was shown may just have left the room.
    FMasterDto &guest() { return guests->at(std::min(shownIndex, guests->count() - 1)); }

    SuggestDataInput *nameinput;
    GuestForm *form;
    DocumentScanner *warnBtn;
    MemberCardReader *memReadCard;
    QPushButton *btn_addvip;
    ButtonBar *btnbar; // a number for each of several guests
    RoomGuests *guests;
    int shownIndex = 0;

private:
    void showGuestAt(int index);
    void showGuest();
    void showGuests();
    void lock();
    void searchName(const QString &typed, const SuggestCallback &answer);
    void handleNameEdited();
    // Shows what stands on the guest's card, or makes them a member.
    void openMember();
    void applyForCard(); // where the group has its members in another system
    void openProfile();
    void updateEarlyScanning();

    QPushButton *addBtn, *subBtn, *btn_guest_file;

    QPointer<QObject> screen, earlyScanContext;
    Num shownStay;
    FMasterDto cardGuest;        // whose card is being read
    QVariantList foundDocuments; // offered as long as no name is typed
};
