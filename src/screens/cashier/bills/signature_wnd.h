#pragma once

#include "hotel/bill/bill.h"

#include <QWidget>

class ReportSignWnd;
class ReportView;

// Displays a bill on the guest's screen and asks for a signature. It never takes the keyboard focus, and its requests
// don't block the main window, so that reception can go on working.
class SignatureWnd : public QWidget
{
    Q_OBJECT

public:
    explicit SignatureWnd(const BillView &bill);

    // Opens the window for the guest. `desk` is the receptionist's screen; if the workstation has another screen, the
    // window opens there.
    void open(QScreen *desk);

    // Asks the guest to sign. Can be called again if another signature is necessary.
    void requestSignature();

Q_SIGNALS:
    void finished(); // the server has the signature
    void failed(const QString &error);

private:
    void handleBillLoaded();

    const BillView bill;
    ReportView *view;
    ReportSignWnd *signwnd;
    bool isFirstLoad = true;
};
