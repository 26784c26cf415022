#pragma once

#include "hotel/police/registered_guests.h"
#include "hotel/rate/pricing.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/panels/dialog.h"

class ElidedLabel;
class FieldTable;
class Grid;
class PaymentForm;
class QCheckBox;
class QLineEdit;
class RateFields;
class StaySave;
class SuggestDataInput;

// Checks in whom the police system has registered already: into a room of their own with those who came along, to
// somebody who lives there, or into a room that was reserved.
class MasterCheckInByPolice : public AbstractWnd
{
    Q_OBJECT

public:
    // From the room board ("roomSta") for every room, or from a screen that shows one stay ("roomItem") for its room.
    MasterCheckInByPolice(const QString &orgPage, const QString &rmno);

private:
    void makeDetails();
    void opened() override;
    void closeRequested() override;
    void answered(const DeviceReply &reply);
    void failed(const QString &reason);
    void match();
    void list();
    void select(const std::optional<PoliceGuestLog> &guest);
    void choose();
    void show(const std::optional<PoliceGuestLog> &guest);
    void takeHolder(const QString &cardNo);
    void showCompanions(const RegisteredGuests::Guests &guests);
    RegisteredGuests::Guests comingAlong() const;
    void lock();

    void edited(const QByteArray &name);
    void chooseHours(bool byHour);
    void lineChosen();
    void checkIdNo();

    void confirm();
    void findElsewhere(const QStringList &numbers, const Reply<> &goOn);
    void join(const PoliceGuestLog &guest);
    void moveIn(const PoliceGuestLog &guest);
    void walkIn(const PoliceGuestLog &guest);
    void begin(StaySave *save);
    void finish(Num id, const QVariant &refused);
    void setBusy(bool busy);

    const QString orgPage, rmno;
    ShownStay stay;
    Pricing pricing;
    QVariantList registered;
    RegisteredGuests::Guests matched;
    RegisteredGuests::Guests companions;
    QList<QCheckBox *> boxes;
    QString whyEmpty;      // stands beside the list then
    QString nightRatecode; // while the stay is by the hour
    std::optional<PoliceGuestLog> shown;
    bool isTyped = false, isArrivalTyped = false;
    StayLength length;
    Latest latestMatch, latestId;
    bool busy = false;

    QLineEdit *filterRmno;
    QCheckBox *is_done, *dur;
    Grid *records;
    SuggestDataInput *listResrv;
    FieldTable *guestFields;
    RateFields *rateFields;
    PaymentForm *payment;
    ElidedLabel *daysCaption, *state; // of the list
    QWidget *detailStep, *liveG, *rates;
    QPushButton *okBtn, *cancel;
};
