#pragma once

#include "app/window/module_area.h"
#include "hotel/folio/folio_summary.h"
#include "screens/stay/record/shown_stay.h"

class QGridLayout;
class QHBoxLayout;
class QLabel;
class StayLines;

// A stay as the screen that opens its details has it, with what that knows of the money.
struct StayDetail
{
    FMasterDto stay;
    std::optional<FolioSummary> ownFolio, linkedFolio;
};

// Everything about one stay on a page: its rooms, its guests, its rate, its money and what there is to know besides.
// Nothing is changed here. Opened with a StayDetail, or with a stay alone, whose figures are asked for then.
class MasterDetailClient : public HistroyClient
{
    Q_OBJECT

public:
    MasterDetailClient();
    void dealWithData(const QVariant &data) override;
    QVariant returnHistroyData() override { return openedData; }
    void opened() override;

private:
    void showTitle();
    void showGuests();
    void showFolioSummary(int column, const std::optional<FolioSummary> &sum);
    void fetchFolioSummaries();

    struct Guest;
    QVariant openedData;
    ShownStay stay;
    QLabel *title;
    QList<StayLines *> summaries;
    QLabel *figures[2][5], *linkedCaption;
    QGridLayout *guestRow;
    std::vector<std::shared_ptr<Guest>> guests; // used again for the next stay
    QPushButton *btnClose;
    StaleReplyFilter latest[2];
};
