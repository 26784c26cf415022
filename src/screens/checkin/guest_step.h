#pragma once

#include "screens/stay/stay_step.h"

class ButtonBar;
class DocumentScanner;
class GuestForm;
class IdentityCheck;
class MemberCardReader;
class SuggestAnswer;
class SuggestDataInput;
struct MemberWithCardDto;
struct ScannedGuest;
struct VipGuestInfoDto;

// Who stays in the room: the guest of the stay and up to four who share it, one at a time. They are typed or read from
// their documents.
class MasterStepContainer2 : public StayStep
{
    Q_OBJECT

public:
    explicit MasterStepContainer2(ShownStay &stay);

    void opened() override;
    void closed() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;
    void confirm(const Reply<> &allowed) override;

    void addGuest();
    const FMasterDto &shownGuest() { return guest(); }
    // What the guests were read from, by number, with the photos that have come.
    QHash<QString, ScannedGuest> documents(const FMasterDto &stay) const;
    // The stay is saved: the documents of its guests are where they belong.
    void forgetDocuments(const FMasterDto &saved);

private:
    FMasterDto &guest() { return guestAt(shown); }
    FMasterDto &guestAt(int index);
    void show(int index);
    void showGuests();
    // A guest that something was asked about, as they stand now; nothing when they are gone.
    FMasterDto *stillHere(const FMasterDto &asked);
    bool hasNumberStill(const FMasterDto &asked);
    // Changes a guest for an answer that came, whoever is shown by now. What is being typed stays. Answers false when
    // the guest is gone.
    bool change(const FMasterDto &asked, const std::function<void(FMasterDto &guest)> &change);
    void removeGuest();
    // After somebody came or went.
    void turnTo(int index);
    void removed(const FMasterDto &gone, const FMasterDto &left);

    void searchName(const QString &typed, const SuggestAnswer &answer);
    void nameLeft();
    // The guest shown is who was read from a document or chosen from the list.
    void become(const QVariant &chosen);
    void splitName();
    void complete();
    void idNoLeft();

    // Of members and their cards
    void cardLeft();
    void findMember(const FMasterDto &asked, const QString &typed);
    void takeCard(const FMasterDto &asked, const QString &action, const QVariant &card);
    void takeMember(const FMasterDto &asked, const VipGuestInfoDto &member, bool isSelf, bool hasDocument = false);
    void cardRead(const MemberWithCardDto &read);
    // A card was made or linked for one of the guests elsewhere.
    void cardMade(const FMasterDto &asked, const QString &cardNo);
    void applyForCard();
    void openProfile();

    void takeLanguage();

    SuggestDataInput *nameinput;
    GuestForm *form;
    ButtonBar *btnbar;
    QPushButton *addBtn, *subBtn, *btn_addvip, *btn_guest_file;
    DocumentScanner *warnBtn;
    MemberCardReader *memReadCard;
    IdentityCheck *identity;

    int shown = 0;
    QString oldIdNo; // checked last
    QString countryLanguage;
    QString region;         // that a number told, in place of an address
    FMasterDto cardOf;      // whose card is being read
    QVariantList onScanner; // offered as long as no name is typed
};
