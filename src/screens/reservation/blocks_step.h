#pragma once

#include "screens/stay/record/stay_screen_step.h"

class BlockFields;
class SingleChoiceButtonBar;
class Pricing;
class QPushButton;
class RateFields;

// Edits the blocks of a reservation, one at a time. A block is a number of rooms with the same type, dates and price.
class BlocksStep : public StayScreenStep
{
    Q_OBJECT

public:
    BlocksStep(ShownStay &stay, Pricing &pricing, RateFields *rateFields);

    void opened() override;
    void setPageValues() override; // fills the fields from the record
    void getPageValues() override; // writes the fields into the record
    // Finds the shown block in another version of the reservation, such as the server's reply to a save.
    int shownGuestOrBlockIndex(const FMasterDto &otherVersion) const override;
    void showGuestOrBlockAtIndex(int index) override;
    bool validate() override;
    bool isAwaitingReply() const override;
    bool focusPreferredInitialField() override;
    // Calls `allowed` when the prices of all blocks have arrived and the user has the right to grant them.
    void runSaveChecks(const Callback<> &allowed) override;

    void addBlock();

private:
    void connectControls();
    void selectBlockIfCurrentIsValid(int index);
    void applySelectedStayClass(int button);
    RsvSrc &currentBlock();
    // Writes the edits into the record before another block is shown.
    void applyEditsAndShowBlock(int index);
    void showBlock(int index);
    void updateBlockButtonsAndFields();
    void deleteCurrentBlock();
    // Checks the blocks one after the other. The block `checkedIndex` was shown before the save, and is already
    // checked. It is shown again at the end.
    void checkPricesFromBlockOnwards(int index, int checkedIndex, const Callback<> &allowed);
    bool validateBlocks();
    // Like the function of BlockFields, but also finds the inputs for the rate.
    QWidget *findInputByFieldName(QByteArrayView rejectedField) const;
    void updateFieldLocks();

    Pricing &pricing;
    RateFields *const rateFields;       // SalesStep shows the rest of these fields
    SingleChoiceButtonBar *btnbar;      // selects the block by its number
    SingleChoiceButtonBar *rbgRsvClass; // selects the class: ordinary stays, a group or long stays
    QPushButton *addResrvBtn, *delResrvBtn;
    BlockFields *blockForm;
};
