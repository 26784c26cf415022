#pragma once

#include "screens/stay/guests/room_guests.h"
#include "screens/stay/record/stay_step.h"

class ButtonBar;
class DocumentScanner;
class GuestForm;
class MemberCardReader;
class SuggestAnswer;
class SuggestDataInput;
struct ScannedGuest;

// Who stays in the room: the guest of the stay and up to four who share it, one at a time. They are typed or read from
// their documents.
class MasterStepContainer2 : public StayStep, public GuestEntry
{
    Q_OBJECT

public:
    explicit MasterStepContainer2(ShownStay &stay);

    // Reads documents also while other steps are shown, from the day of arrival until the guests are in the house.
    void listen(QObject *owner);
    void opened() override;
    void closed() override;
    void setPageValues() override;
    void getPageValues() override;
    int shownPart() const override { return shown; }
    void showPart(int index) override;
    QString memberUse() const override { return QStringLiteral("use"); }
    bool validate() override;
    void confirm(const Reply<> &allowed) override;

    void addGuest();
    // The same by hand: what was refused of the shown guest isn't left behind.
    void typeNext();
    const FMasterDto &shownGuest() override { return guest(); }
    QHash<QString, ScannedGuest> documents() const override;
    void saved(const FMasterDto &answer) override;

protected:
    // For another way into the house.
    MasterStepContainer2(ShownStay &stay, RoomGuests::Ways ways, DocumentScanner *scanner);

    // What lies on the scanner, to be chosen from.
    virtual void offered(const QList<ScannedGuest> &documents);
    virtual void findName(const QString &typed, const SuggestAnswer &answer);
    virtual void removeGuest();
    // After somebody came or went.
    void turnTo(int index);

    // Who was shown may just have left the room.
    FMasterDto &guest() { return guests->at(std::min(shown, guests->count() - 1)); }

    SuggestDataInput *nameinput;
    GuestForm *form;
    DocumentScanner *warnBtn;
    MemberCardReader *memReadCard;
    QPushButton *btn_addvip;
    ButtonBar *btnbar; // a number for each of several guests
    RoomGuests *guests;
    int shown = 0;

private:
    void show(int index);
    void showGuest();
    void showGuests();
    void lock();
    void searchName(const QString &typed, const SuggestAnswer &answer);
    void nameLeft();
    // Shows what stands on the guest's card, or makes them a member.
    void openMember();
    void applyForCard(); // where the group has its members in another system
    void openProfile();
    void listenEarly();

    QPushButton *addBtn, *subBtn, *btn_guest_file;

    QPointer<QObject> screen, listening;
    Num shownStay;
    FMasterDto cardOf;      // whose card is being read
    QVariantList onScanner; // offered as long as no name is typed
};
