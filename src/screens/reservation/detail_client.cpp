#include "screens/reservation/detail_client.h"

#include "screens/reservation/summaries.h"
#include "screens/stay/record/summaries.h"
#include "ui/forms/layout.h"

#include <QPushButton>

ResrvDetailClient::ResrvDetailClient()
{
    stay.isOverview = true;
    const std::pair<StaySummary *, const char *> all[] = {{blocksSummary(stay), "res_detail_model"},
                                                          {bookerSummary(stay), "res_person"},
                                                          {salesSummary(stay), "market"},
                                                          {otherSummary(stay), "details"},
                                                          {new StepReciveMoney(stay), "resrv_money"}};
    for (const auto &[part, title] : all) {
        part->setTitle(title);
        parts.append(part);
    }
    Column{Row{Column{noMargin, parts[0], parts[1], stretch}, Column{noMargin, parts[2], parts[3], stretch},
               Column{noMargin, parts[4], stretch}},
           stretch, Row{stretch, pushButton("close_label", this, [this] { container()->pop(); })}}
        .attachTo(this);
    connect(&stay, &ShownStay::changed, this, [this] {
        for (auto *part : std::as_const(parts))
            part->setPageValues();
    });
}

void ResrvDetailClient::dealWithData(const QVariant &data)
{
    if (!data.isValid())
        return;
    stay.replace(toRecord<FMasterDto>(data));
    stay.notifyEdited();
    stay.fetchNotes();
}
