#include "screens/reservation/detail_client.h"

#include "screens/reservation/summaries.h"
#include "screens/stay/record/summaries.h"
#include "ui/forms/layout.h"

#include <QPushButton>

ResrvDetailClient::ResrvDetailClient()
{
    stay.isReadOnlyOverview = true; // the panels read this when they are created
    auto *blocks = createBlocksStepSummaryPanel(stay);
    auto *booker = createBookerStepSummaryPanel(stay);
    auto *sales = createSalesStepSummaryPanel(stay);
    auto *details = createActionsStepSummary(stay); // such as the remark, messages and wake-up calls
    auto *payments = new StepReciveMoney(stay);
    blocks->setTitleKey("res_detail_model");
    booker->setTitleKey("res_person");
    sales->setTitleKey("market");
    details->setTitleKey("details");
    payments->setTitleKey("resrv_money"); // "Deposit"
    summaryWidgets = {blocks, booker, sales, details, payments};
    Column{Row{Column{noMargin, blocks, booker, stretch}, Column{noMargin, sales, details, stretch},
               Column{noMargin, payments, stretch}},
           stretch, Row{stretch, createPushButton("close_label", this, [this] { container()->pop(); })}}
        .attachTo(this);
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        for (auto *summary : std::as_const(summaryWidgets))
            summary->setPageValues();
    });
}

void ResrvDetailClient::dealWithData(const QVariant &data)
{
    if (!data.isValid()) // the overview keeps the reservation that it already shows
        return;
    stay.replaceRecord(toRecord<FMasterDto>(data));
    stay.notifyRecordChanged();
    stay.fetchNotes(); // such as messages and wake-up calls, for the panel with the details
}
