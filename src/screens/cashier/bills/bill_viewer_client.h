#pragma once

#include "app/window/module_area.h"
#include "base/callback.h"
#include "hotel/bill/bill.h"

class BillEditWnd;
class ReportView;
class SignatureWnd;

// Looks a bill through, prints it, and lets the guest sign it: on a screen of their own, a tablet or a signature pad,
// as the workstation has it. Opened with a BillView.
class BillViewerClient : public HistroyClient
{
    Q_OBJECT

public:
    BillViewerClient();

    void dealWithData(const QVariant &data) override;
    QVariant returnHistroyData() override { return QVariant::fromValue(bill); }
    void confirmLeave(const Callback<> &go) override;
    void closed() override;

private:
    void handlePagesLoaded();
    void print();
    void printPages(int copies, const Callback<bool> &printed);
    void sign();
    void signOnSecondScreen(BillView wanted);
    void confirmGuestSignature(const BillView &wanted);
    void signOnPad();
    void toggleEditor();
    void updateButtons();

    BillView bill;
    QPushButton *printBtn, *editBtn, *signBtn, *closePdfBtn;
    ReportView *view;
    QPointer<BillEditWnd> editor;
    QPointer<SignatureWnd> signatureWindow;
};
