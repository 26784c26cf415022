#pragma once

#include "app/window/module_area.h"
#include "base/reply.h"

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
    void issue(const QVariant &row, const Done &done);
    void showDetail(const QVariant &row);

    QCheckBox *invoicedCB, *notInvoicedCB;
    ListView *list;
    ActionList *actions;
    CalloutPanel *detail;
    QPushButton *quitBtn; // of the detail
    FieldTable *fields;
    Latest latestGuest;
};
