#pragma once

#include "device/scan.h"
#include "screens/stay/stay_step.h"

#include <QSet>

class ButtonBar;
class DateField;
class DeviceChannel;
class QLineEdit;
class QPushButton;
class QToolButton;
class SexButtonBar;
class SuggestDataInput;

// Who stays in the room: the guest of the stay and up to four who share it, one at a time. They are typed or read from
// their documents.
class MasterStepContainer2 : public StayStep
{
    Q_OBJECT

public:
    explicit MasterStepContainer2(ShownStay &stay);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;

    void addGuest();
    // The document that a guest was read from, with its photo once that has come.
    const ScannedGuest *documentOf(const QString &idNo) const;
    // The stay is saved: the documents of its guests are where they belong.
    void forgetDocuments(const FMasterDto &saved);

private:
    FMasterDto &guest() { return guestAt(shown); }
    FMasterDto &guestAt(int index);
    void show(int index);
    void showGuests();
    void removeGuest();
    void removed(const FMasterDto &gone, const FMasterDto &left);
    void taken(const ScannedGuest &document);
    void scannerSaid(const DeviceReply &reply);
    void setScanner(const QString &error);
    void splitName();
    void idNoTyped();
    void checkIdNo(bool typed);
    void takeProfile(const QVariant &known, bool typed);
    void takeHolder(const QVariantMap &holder);
    void askSameId();
    bool isKnown(const FMasterDto &who) const;
    void lock();

    ButtonBar *btnbar;
    QPushButton *addBtn, *subBtn;
    QToolButton *warnBtn;
    SuggestDataInput *nameinput, *idCodeInput, *countryInput, *language, *race, *amenities;
    QLineEdit *name2, *idNoInput, *addressinput, *phoneinput, *emailinput, *vipnoinput, *preferFront, *plateNo;
    SexButtonBar *sexinput;
    QVariantList sexes;
    int shownSex = 0;
    DateField *birth;

    int shown = 0;
    QString oldIdNo;           // checked last
    QSet<QString> refusedIdNo; // another guest in the house has them
    QHash<QString, ScannedGuest> documents;
    QPointer<DeviceChannel> scanner;
    QStringList photosDue;
    bool askedToScan = false; // the first answer after the step opened only offers what lies there
    Latest latinName, profile;
};
