#pragma once

#include "app/window/module_area.h"
#include "base/callback.h"

class ActionList;
class CalloutPanel;
class CompletionHandler;
class FieldTable;
class ListCallback;
class ListView;
class QCheckBox;
struct FMasterDto;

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
    void createDetailPanel();
    void fetchInvoices(const ListCallback &show);
    void issueInvoice(const QVariant &row, const CompletionHandler &done);
    void showInvoiceDetails(const QVariant &row);
    void showGuests(const std::optional<FMasterDto> &stay);

    QCheckBox *invoicedCB, *notInvoicedCB; // select which invoices are listed
    ListView *list;
    ActionList *actions;
    CalloutPanel *detailPanel;
    QPushButton *quitBtn; // closes `detailPanel`
    FieldTable *detailForm;
    StaleReplyFilter latestGuestRequest;
};
