#pragma once

#include "hotel/rate/rate_guest_type.h"
#include "screens/stay/record/stay_step.h"

class BookerNames;
class ButtonBar;
class DocumentScanner;
class FieldTable;
class PartnerFields;
class QLabel;
class QPushButton;
class QVBoxLayout;
class RsvSrcItem;

// All that a reservation takes: who books and who comes, who pays, and a row for each of its blocks.
class ReservationPage : public StayStep
{
    Q_OBJECT

public:
    ReservationPage(ShownStay &stay, BookerNames *booker);

    void opened() override;
    void setPageValues() override;
    void getPageValues() override;
    bool validate() override;
    void confirm(const Callback<> &allowed) override;

    BookerNames *const bookerNames;
    PartnerFields *partners; // of all blocks

Q_SIGNALS:
    // A block's price came.
    void priceLoaded();

private:
    void showBlocks(int from = 0);
    void addBlock();
    RsvSrcItem *newBlock();
    void setGuestType(RateGuestType::Type type);
    void showGuest();
    void lock();

    ButtonBar *guestGroup;
    FieldTable *guestFields, *payerFields, *otherFields;
    DocumentScanner *scanner;
    bool isScanRequested = false;
    QPushButton *addRsvSrc;
    QLabel *rsvNo;
    QVBoxLayout *rsvSrcGroup;
    QList<RsvSrcItem *> blocks;
};
