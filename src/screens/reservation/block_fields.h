#pragma once

#include "hotel/stay/stay_period.h"
#include "screens/stay/record/shown_stay.h"
#include "ui/forms/field_table.h"

class CusNumericStepper;
class DateTimeField;
class Pricing;
class SuggestDataInput;
class SuggestedRecordsCallback;
struct RsvSrc; // a block

// The form fields for one block of a reservation: a number of rooms with the same type, dates and price. Edits the
// block that `pricing` has loaded. The screens add `fieldTable` to their layouts.
class BlockFields : public QObject
{
    Q_OBJECT

public:
    // `additionalFields` follow the block's own fields in the same table.
    BlockFields(QObject *owner, ShownStay &stay, Pricing &pricing, const QList<FormField> &additionalFields = {});

    // Call after another record or block was loaded.
    void showBlock();
    void writeEditsToBlock();
    void updateFieldLocks();
    // Focuses the first editable field. Returns false if there is none.
    bool setFocus();
    bool isArrivalEditable() const;
    // Returns the input widget of a field that validateBlock() has rejected, such as "arrDate"; null if it isn't in
    // this form.
    QWidget *findInputByFieldName(QByteArrayView rejectedField) const;

    // Writes the fields to the block, and fetches its price.
    void applyEditsAndFetchPrice();
    // If the user still has to decide about an upgrade of the room type, waits for the answer. Then calls `allowed` if
    // the rate code and the price are valid.
    void confirmUpgradeAndValidatePrice(const Callback<> &allowed);

    FieldTable *fieldTable;

private:
    void createRoomTypeInputs();
    void createFieldTable(const QList<FormField> &additionalFields);
    void connectFields();
    RsvSrc &currentBlock();
    void keepLengthOfBlockEnteredAtNight();
    StayPeriod currentPeriod() const;
    void keepLengthIfArrivalChanges(const SelectedStayLength &length);
    void fetchRoomTypes(const SuggestedRecordsCallback &answer);
    void showNameOfUnlistedRoomType();
    void showDates(const StayPeriod &period);
    QTime usualDepartureTime() const;
    void selectNights(int nights);
    void handleArrivalEdited();
    void handleDepartureEdited();
    void handleRoomTypeEdited();
    void askIfUpgradeIsFree();
    void applyUpgradeAnswer(bool isFree);
    void restoreRoomTypeIfUnanswered();
    void cancelUpgrade();

    ShownStay &stay;
    Pricing &pricing;
    DateTimeField *arrDF, *leaveDate;        // arrival and departure
    CusNumericStepper *livedayNum, *rmnumNs; // number of nights and of rooms
    SuggestDataInput *rmtypeInput;           // the type of room that the guest gets
    SuggestDataInput *upRmtypeInput;         // after a free upgrade, the cheaper type that the guest still pays for
    // The question whether the guest gets a better room type free of charge.
    enum {
        UpgradeQuestionNotPending,
        UpgradeQuestionScheduled,
        AwaitingUpgradeAnswer
    } upgradeQuestionState = UpgradeQuestionNotPending;
    QString rmtypeBeforeEdit;           // restored if the user doesn't answer the question
    Callback<> upgradeAnsweredCallback; // runs when the user has answered the question about the upgrade
};

// Deletes a block. If the block is stored on the server, asks for confirmation first. Keeps the user's edits of other
// blocks.
void confirmAndDeleteBlock(ShownStay &stay, int index, const Callback<> &deleted);
