#pragma once

#include "hotel/rate/guest_kind.h"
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
    void confirm(const Reply<> &allowed) override;

    BookerNames *const names;
    PartnerFields *partners; // of all blocks

Q_SIGNALS:
    // A block's price came.
    void priced();

private:
    void showBlocks(int from = 0);
    void addBlock();
    RsvSrcItem *newBlock();
    void chooseGuest(GuestKind::Order type);
    void showGuest();
    void lock();

    ButtonBar *guestGroup;
    FieldTable *who, *payer, *rest;
    DocumentScanner *scanner;
    bool isScanWanted = false;
    QPushButton *addRsvSrc;
    QLabel *rsvNo;
    QVBoxLayout *rsvSrcGroup;
    QList<RsvSrcItem *> blocks;
};
