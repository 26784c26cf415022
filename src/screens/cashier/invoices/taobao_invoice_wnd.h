#pragma once

#include "app/window/module_area.h"
#include "base/callback.h"

class ActionList;
class CalloutPanel;
class Done;
class FieldTable;
class ListView;
class QCheckBox;

// Invoices that guests asked for when they booked. Each one is issued once.
class TaobaoInvoiceWnd : public HistroyClient
{
    Q_OBJECT

public:
    TaobaoInvoiceWnd();
    void opened() override;
    void refresh() override;

private:
    void issueInvoice(const QVariant &row, const CompletionHandler &done);
    void showDetail(const QVariant &row);

    QCheckBox *invoicedCB, *notInvoicedCB;
    ListView *list;
    ActionList *actions;
    CalloutPanel *detail;
    QPushButton *quitBtn; // of the detail
    FieldTable *fields;
    StaleReplyFilter latestGuest;
};
