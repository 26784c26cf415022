#pragma once

#include "hotel/stay/stay_time.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_table.h"

class CusNumericStepper;
class DateTimeField;
class Pricing;
class SuggestDataInput;
struct RsvSrc;
struct StayTime;

// The form fields for one block of a reservation, a number of rooms with the same type, dates and price. Edits the
// block that `pricing` has loaded. The screens place the table in their layouts.
class BlockFields : public QObject
{
    Q_OBJECT

public:
    // `others` are additional fields for the same table.
    BlockFields(QObject *owner, ShownStay &stay, Pricing &pricing, const QList<FormField> &others = {});

    // Call after another record or block was loaded.
    void setPageValues();
    // Writes only edited values, so that viewing a block doesn't change it.
    void getPageValues();
    void lock();
    // Focuses the first editable field. Returns false if there is none.
    bool setFocus();
    bool isArrivalEditable() const;
    // Returns the input for a field that validateBlock() has rejected, such as "arrDate".
    QWidget *input(QByteArrayView fault) const;

    // Updates the record and fetches the price.
    void applySelection();
    // Calls `allowed` when the user has answered the question about an upgrade, if any, and the rate code and
    // price are valid.
    void confirm(const Callback<> &allowed);

    FieldTable *blockFields;

private:
    RsvSrc &block();
    void updateRoomTypeName();
    void showTime(const StayTime &time);
    void arrivalChanged();
    void departureChanged();
    void rmtypeChanged();
    void confirmUpgrade();

    ShownStay &stay;
    Pricing &pricing;
    DateTimeField *arrDF, *leaveDate;
    CusNumericStepper *livedayNum, *rmnumNs;
    SuggestDataInput *rmtypeInput, *upRmtypeInput;
    enum { NoUpgrade, UpgradePending, UpgradePrompted } upgradeState = NoUpgrade;
    QString rmtypeBefore;
    Callback<> pendingSave; // the save that waits for the answer about the upgrade
};

// Deletes a block. If it is stored on the server, asks for confirmation first. Edits of the other blocks are kept.
void deleteBlock(ShownStay &stay, int index, const Callback<> &deleted);
