#pragma once

#include "app/window/module_area.h"
#include "base/callback.h"

class ActionList;
class CalloutPanel;
class CompletionHandler;
class FieldTable;
class ListView;
class QCheckBox;

// Lists the invoices that guests requested when they booked on the online marketplace. Each invoice can be issued only
// once.
class TaobaoInvoiceWnd : public HistroyClient
{
    Q_OBJECT

public:
    TaobaoInvoiceWnd();
    void opened() override;
    void refresh() override;

private:
    void issueInvoice(const QVariant &row, const CompletionHandler &done);
    void showInvoiceDetails(const QVariant &row);

    QCheckBox *invoicedCB, *notInvoicedCB;
    ListView *list;
    ActionList *actions;
    CalloutPanel *detailPanel;
    QPushButton *quitBtn; // closes `detailPanel`
    FieldTable *detailForm;
    StaleReplyFilter latestGuestRequest;
};
