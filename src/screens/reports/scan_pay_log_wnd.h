#pragma once

#include "app/window/module_area.h"
#include "base/entity.h"
#include "ui/forms/layout.h"

class ChoiceBox;
class DateField;
class ListCallback;
class ListView;
struct ListQuery;

// Payments by phone that the guest has made and no folio has. Somebody who may has the hotel post them.
class ScanPayLogWnd : public OCContainer
{
    Q_OBJECT

public:
    ScanPayLogWnd();
    void opened() override;

    QString fromType = "ALL"; // "FO" or "AR": only of such accounts, whatever the user chooses
    QString selectAccnt;      // only of this account

private:
    void fetchPayments(const ListQuery &query, const ListCallback &show);
    void repair(const QVariant &row);
    void openAccount(const QVariant &row);

    QVariant lastRepaired; // until the log tells how it went
    ChoiceBox *scanStatus, *scanChannel, *accntType;
    DateField *dateStart, *dateEnd;
    ListView *list;
};

class ScanPayLogClient : public HistroyClient
{
    Q_OBJECT

public:
    ScanPayLogClient() { Column{new ScanPayLogWnd}.attachTo(this); }
};
