#pragma once

#include "app/window/module_area.h"
#include "screens/stay/record/summaries.h"

class QGridLayout;
class QHBoxLayout;
class QLabel;

// A stay for MasterDetailClient, with the totals of its folio (account) if the calling screen has already loaded them.
struct StayWithFolioTotals
{
    FMasterDto stay;
    std::optional<FolioSummary> ownTotals{}, linkedRoomsTotals{};
};

// The screen with a read-only overview of a stay: rooms, guests, rate, folio totals and notes. It is opened with a
// StayWithFolioTotals, or with only a stay. In that case, it fetches the totals itself. HistroyClient is the base class
// of all screens; the user can go back to them.
class MasterDetailClient : public HistroyClient
{
    Q_OBJECT

public:
    MasterDetailClient();
    void dealWithData(const QVariant &data) override; // shows the stay in `data`
    QVariant returnHistroyData() override { return dataToReopenScreen; }
    void opened() override;

private:
    QWidget *createFolioPanel();
    QWidget *createGuestArea();
    StayFieldSummary *addSummary(StayFieldSummary *summary, const char *titleKey);
    void showTitle();
    void showGuests();
    void showFolioTotalsInColumn(FolioTotals::Column column, const std::optional<FolioSummary> &sum);
    void fetchAndShowFolioSummaries();

    struct GuestPanelAndStay;
    QVariant dataToReopenScreen;
    ShownStay stay;
    QLabel *title;
    QList<StayFieldSummary *> summaries;
    StayFieldSummary *notesSummary;            // also lists the linked rooms
    static constexpr int folioAmountCount = 5; // charges, deposits, pre-authorisations and two balances
    QLabel *folioAmountLabels[FolioTotals::ColumnCount][folioAmountCount];
    QLabel *linkedRoomsTotalsCaption;
    QGridLayout *guestsLayout;
    std::vector<std::shared_ptr<GuestPanelAndStay>> guests; // widgets that are reused for the next stay
    QPushButton *btnClose;
    StaleReplyFilter latestFolioTotalsRequests[FolioTotals::ColumnCount];
};
