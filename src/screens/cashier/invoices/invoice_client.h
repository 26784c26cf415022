#pragma once

#include "app/window/module_area.h"
#include "hotel/invoice/stay_invoices.h"
#include "hotel/stay/stay.h"

class ActionList;
class CompletionHandler;
class ListCallback;
class ListView;
class QLabel;
template <class T>
struct RecordStore;

// Lists the invoices that were issued for a stay. If the screen is opened without a stay, it shows the previous one.
class InvoiceClient : public HistroyClient
{
    Q_OBJECT

public:
    InvoiceClient();
    void dealWithData(const QVariant &newStay) override;
    // When the user comes back to this screen, dealWithData() gets this stay again. Meanwhile, the screen may have
    // shown another one.
    QVariant returnHistroyData() override { return QVariant::fromValue(stay); }
    void opened() override;
    void refresh() override;

private:
    void fetchInvoices(const QString &number, const ListCallback &show);
    // An invalid `row` opens the form for a new invoice.
    void openInvoiceEditForm(const QVariant &row, const CompletionHandler &saved);
    QVariantMap createDefaultInvoice() const;
    // Errors are shown at `amountField`, for example if the amount is higher than the rest that can be invoiced.
    RecordStore<QVariantMap> createInvoiceStore(QWidget *amountField);
    void findCurrentInvoice(const QVariantMap &shownInvoice, const Callback<std::optional<QVariantMap>> &current);
    void saveInvoice(const QVariantMap &entry, const QDateTime &startedAt, const Callback<> &saved,
                     const Callback<QString> &showError);

    FMasterDto stay;
    StayInvoices issuedInvoices;
    QLabel *guestAndRoomLabel, *totalsLabel;
    ListView *invoiceList;
    ActionList *actions;
};
