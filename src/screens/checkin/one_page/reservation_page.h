#pragma once

#include "hotel/rate/guest_type_definition.h"
#include "screens/stay/record/stay_screen_step.h"

class BookerAndGuestNameFields;
class SingleChoiceButtonBar;
class DocumentScanner;
class FieldTable;
class RateCategoryFields;
class QLabel;
class QPushButton;
class QScrollArea;
class QVBoxLayout;
class RsvSrcItem;
struct ScannedGuest;

// All fields of a reservation on one page. There is a row for each block, which is a number of rooms with the same
// type, dates and price.
class ReservationPage : public StayScreenStep
{
    Q_OBJECT

public:
    ReservationPage(ShownStay &stay, BookerAndGuestNameFields *nameFields);

    void opened() override;
    void setPageValues() override; // fills the fields from the record
    void getPageValues() override; // writes the fields into the record
    bool validate() override;
    void runSaveChecks(const Callback<> &allowed) override;

    BookerAndGuestNameFields *const bookerAndGuestNameFields;
    RateCategoryFields *rateCategoryFields; // shared by all blocks

Q_SIGNALS:
    void blockPriceChanged();

private:
    void createBookerAndGuestFields();
    void createPayerFields();
    void createReservationDetailFields();
    void createLayout();
    QScrollArea *createBlockRowsArea();
    void connectDocumentScanner();
    void handleScannedDocument(const ScannedGuest &document);
    // Applies a selected company, member card or rate code also to the other blocks, because all have the same payer.
    void connectPayerToOtherBlocks();
    void checkPricesFromBlockOnwards(int index, const Callback<> &allowed);

    // Shows the blocks from the index `from` onwards. The rows before it stay unchanged.
    void updateBlockRows(int from = 0);
    void addBlock();
    RsvSrcItem *createBlockRow();
    void applySelectedGuestType(GuestTypeDefinition::Type type);
    void updateArrivalAndHoldDeadline();
    void updatePayerFields();
    void updateFieldLocks();

    SingleChoiceButtonBar *guestGroup; // the type of guest, such as a member or a group
    FieldTable *bookerAndGuestFields, *payerFields, *reservationDetailFields;
    DocumentScanner *documentScanner;
    bool isScanStartedByUser = false;
    QPushButton *addRsvSrc;   // adds a block
    QLabel *rsvNo;            // the reservation's number
    QVBoxLayout *rsvSrcGroup; // contains the rows of the blocks
    QList<RsvSrcItem *> blockRows;
};
