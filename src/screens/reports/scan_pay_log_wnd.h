#pragma once

#include "app/window/module_area.h"
#include "ui/forms/layout.h"

class ChoiceBox;
class DateField;
class ListCallback;
class ListView;
struct ListQuery;
struct MasterBase;

// Lists payments that guests have made by phone, but that are missing in their folios. Users with the necessary right
// can post such payments afterwards.
class ScanPayLogWnd : public OCContainer
{
    Q_OBJECT

public:
    ScanPayLogWnd();
    void opened() override;

    static constexpr QLatin1String allAccountTypes{"ALL"};
    // The window can be opened for one kind of account, which is an AccntType, or for a single account.
    QString fromType = allAccountTypes;
    QString selectAccnt; // the number of this account; empty for all

private:
    void fetchUnpostedPayments(const ListQuery &query, const ListCallback &show);
    void checkAccountAndPostPayment(const QVariant &row);
    void confirmAndPostPaymentOfStay(const QVariant &row, const std::optional<MasterBase> &stay);
    void postPayment(const QVariant &row);
    void showPostingErrorOrReload(const QVariant &row, const QString &error); // `error` is empty after a success
    void openAccountOfPayment(const QVariant &row);

    QVariant lastPostedPayment; // the payment that the user has just posted, until the result is shown
    ChoiceBox *scanStatus, *scanChannel, *accntType;
    DateField *dateStart, *dateEnd;
    ListView *paymentListView;
};

class ScanPayLogClient : public HistroyClient
{
    Q_OBJECT

public:
    ScanPayLogClient() { Column{new ScanPayLogWnd}.attachTo(this); }
};
