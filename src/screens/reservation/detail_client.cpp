#include "screens/reservation/detail_client.h"

#include "screens/reservation/summaries.h"
#include "screens/stay/record/summaries.h"
#include "ui/forms/layout.h"

#include <QPushButton>

ResrvDetailClient::ResrvDetailClient()
{
    stay.isReadOnlyOverview = true;
    const std::pair<StepSummaryPanel *, const char *> titledSummaries[] = {
        {createBlocksStepSummaryPanel(stay), "res_detail_model"},
        {createBookerStepSummaryPanel(stay), "res_person"},
        {createSalesStepSummaryPanel(stay), "market"},
        {createActionsStepSummary(stay), "details"},
        {new StepReciveMoney(stay), "resrv_money"}};
    for (const auto &[summary, title] : titledSummaries) {
        summary->setTitleKey(title);
        summaryWidgets.append(summary);
    }
    Column{Row{Column{noMargin, summaryWidgets[0], summaryWidgets[1], stretch},
               Column{noMargin, summaryWidgets[2], summaryWidgets[3], stretch},
               Column{noMargin, summaryWidgets[4], stretch}},
           stretch, Row{stretch, createPushButton("close_label", this, [this] { container()->pop(); })}}
        .attachTo(this);
    connect(&stay, &ShownStay::recordChanged, this, [this] {
        for (auto *summary : std::as_const(summaryWidgets))
            summary->setPageValues();
    });
}

void ResrvDetailClient::dealWithData(const QVariant &data)
{
    if (!data.isValid())
        return;
    stay.replaceRecord(toRecord<FMasterDto>(data));
    stay.notifyRecordChanged();
    stay.fetchNotes();
}
