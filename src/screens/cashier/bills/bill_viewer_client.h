#pragma once

#include "app/window/module_area.h"
#include "base/callback.h"
#include "hotel/bill/bill.h"

class BillEditWnd;
class ReportView;
class SignatureWnd;

// Displays and prints a bill, and lets the guest sign it. Depending on the workstation's settings, the guest signs on a
// second screen, a tablet or a signature pad. The screen is opened with a BillView.
class BillViewerClient : public HistroyClient
{
    Q_OBJECT

public:
    BillViewerClient();

    void dealWithData(const QVariant &data) override; // shows the BillView in `data`
    // Returns the bill, so that it is shown again when the user comes back to this screen.
    QVariant returnHistroyData() override { return QVariant::fromValue(bill); }
    void confirmLeave(const Callback<> &leave) override;
    void closed() override;

private:
    void signOrPrintIfRequested();
    void printDisplayedBill();
    void printPages(int copies, const Callback<bool> &printed);
    void startGuestSignature();
    void startSignatureOnSecondScreen(BillView billToSign);
    void promptUserToAcceptGuestSignature(const BillView &signedBill);
    void startSignatureOnTablet();
    void startSignatureOnPad();
    void toggleBillEditor();
    void closeBillEditor();
    void updateButtonStates();

    BillView bill;
    QPushButton *printBtn, *editBtn, *signBtn, *removeBillFromPadButton;
    ReportView *view;
    QPointer<BillEditWnd> billEditor;       // null unless the user is correcting the bill
    QPointer<SignatureWnd> signatureWindow; // on the guest's screen; null when it is closed
};
