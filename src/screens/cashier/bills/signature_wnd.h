#pragma once

#include "hotel/bill/bill.h"

#include <QWidget>

class ReportSignWnd;
class ReportView;

// Displays a bill on the guest's screen and asks for a signature. The window never takes the keyboard focus, and its
// requests don't block the main window, so that the receptionist can go on working.
class SignatureWnd : public QWidget
{
    Q_OBJECT

public:
    explicit SignatureWnd(const BillView &bill);

    // Opens the window on the guest's screen. If the workstation has only `receptionScreen`, opens the window there.
    void open(QScreen *receptionScreen);

    // Asks the guest to sign. Can be called again if another signature is necessary.
    void openSignatureField();

Q_SIGNALS:
    void signatureStored(); // emitted after the server has stored the signature
    void signatureRequestFailed(const QString &error);

private:
    void openSignatureFieldOnFirstLoad();

    const BillView bill;
    ReportView *reportView;
    ReportSignWnd *signwnd;
    bool isFirstLoad = true; // the bill is loaded again after each signature
};
