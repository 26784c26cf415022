#pragma once

#include "app/window/module_area.h"
#include "hotel/sales/activity_quota.h"

class DatePad;
class CompletionHandler;
class ListView;
class QLabel;
class SuggestedRecordsCallback;
class SuggestDataInput;
class WeekdayForm;
struct QuotaKindDefinition;

// Sets how many rooms can be sold each day in a marketing activity or a group of activities.
class MarketActivityQuotaClient : public HistroyClient
{
    Q_OBJECT

public:
    void opened() override;
    void closed() override;
    void refresh() override;
    void dealWithData(const QVariant &data) override;
    QVariant returnHistroyData() override { return QVariant::fromValue(marketActivity); }

protected:
    explicit MarketActivityQuotaClient(const QuotaKindDefinition &quotaKind);

private:
    void openQuotaForm(const QVariant &quota, const CompletionHandler &done);
    WeekdayForm *createWeekdayQuotaForm(const QVariantMap &weekdayValues) const;
    void showDailyQuotas();
    void fetchRoomTypesWithQuota(const SuggestedRecordsCallback &answer);

    const QuotaKindDefinition &quotaKind;
    MarketActivity marketActivity;
    RoomQuotaLimits allowedRoomCountRange;
    QVariantList selectablePriceRules; // the price changes that the user can select
    QVariantList dayQuotas;
    QLabel *title;
    ListView *quotaListView;
    SuggestDataInput *roomTypeFilterInput;
    DatePad *quotaCalendar;
};

struct MktHotelLimit : MarketActivityQuotaClient
{
    MktHotelLimit();
};

struct MktGroupLimit : MarketActivityQuotaClient
{
    MktGroupLimit();
};
