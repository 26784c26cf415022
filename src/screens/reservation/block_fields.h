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

// The fields for the block of a reservation that is being priced: its days, its room type and how many rooms. Screens
// lay the table out.
class BlockFields : public QObject
{
    Q_OBJECT

public:
    // Others may stand in the same table.
    BlockFields(QObject *owner, ShownStay &stay, Pricing &pricing, const QList<FormField> &others = {});

    // After another record, or another of its blocks, came.
    void setPageValues();
    // Only what the user changed is written, so that who looks at a block changes nothing.
    void getPageValues();
    void lock();
    // To the first field that can be changed; false when there is none.
    bool setFocus();
    bool isArrivalEditable() const;
    // By its name in a BlockFault.
    QWidget *input(QByteArrayView fault) const;

    // The user chose something: the record has it, and the price is on its way.
    void applySelection();
    // For a save: with all questions answered, the rate code on sale, the price there, and allowed.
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
    Callback<> pendingSave; // a save, for the answer
};

// Asks where the hotel has the block already. What was typed for the others stays.
void deleteBlock(ShownStay &stay, int index, const Callback<> &gone);
