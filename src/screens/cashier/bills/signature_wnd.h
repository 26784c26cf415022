#pragma once

#include "hotel/bill/bill.h"

#include <QWidget>

class ReportSignWnd;
class ReportView;

// A bill on the guest's own screen, where the guest signs it. Reception works on meanwhile: this window never takes the
// keyboard, and nothing that waits for an answer there stops it.
class SignatureWnd : public QWidget
{
    Q_OBJECT

public:
    explicit SignatureWnd(const BillView &bill);

    // On the guest's screen, where the desk has a second one.
    void open(QScreen *desk);

    // Asks for the signature, also once more.
    void requestSignature();

Q_SIGNALS:
    void finished(); // the hotel has the signature
    void failed(const QString &why);

private:
    void handleBillLoaded();

    const BillView bill;
    ReportView *view;
    ReportSignWnd *signwnd;
    bool isFirstLoad = true;
};
