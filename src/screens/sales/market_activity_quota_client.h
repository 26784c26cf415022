#pragma once

#include "app/window/module_area.h"
#include "hotel/sales/activity_quota.h"

class ActionList;
class ChoiceBox;
class CompletionHandler;
class DatePad;
class ListView;
class QLabel;
class SuggestedRecordsCallback;
class SuggestDataInput;
struct FormField;
struct QuotaKindDefinition;

// Sets how many rooms can be sold each day in a marketing activity or a group of activities.
class MarketActivityQuotaClient : public HistroyClient
{
    Q_OBJECT

public:
    void opened() override;
    void closed() override;
    void refresh() override;
    void dealWithData(const QVariant &activity) override;
    // When the user comes back to this screen, dealWithData() gets this activity again.
    QVariant returnHistroyData() override { return QVariant::fromValue(marketActivity); }

protected:
    explicit MarketActivityQuotaClient(const QuotaKindDefinition &quotaKind);

private:
    ActionList *createActions();
    void selectFirstRoomTypeWithQuota();
    void fetchRoomTypesWithQuota(const SuggestedRecordsCallback &answer);
    void showDailyQuotas();
    // `weekdayValues` are the present values of the quota: see QuotaFormData. Empty for a new quota.
    QList<FormField> createWeekdayQuotaFields(int weekday, const QVariantMap &weekdayValues) const;
    ChoiceBox *createPriceRuleBox(const QString &currentRule) const;
    // `quota` is the row to edit. If it is invalid, the user adds a quota.
    void openQuotaForm(const QVariant &quota, const CompletionHandler &done);
    QVariantMap periodAndRoomTypesOfQuota(const QVariant &quota) const;
    QVariantMap defaultPeriodOfNewQuota() const;
    void saveQuota(const QVariantMap &typed, const CompletionHandler &saved);

    const QuotaKindDefinition &quotaKind;
    MarketActivity marketActivity;
    RoomQuotaLimits allowedRoomCountRange; // the lowest and the highest possible quota, apart from 0
    QVariantList selectablePriceRules;     // the price changes that the user can select
    QVariantList dailyQuotas;              // a row for each day of the activity, with a text for each room type
    QLabel *title;
    ListView *quotaListView;
    SuggestDataInput *roomTypeFilterInput;
    DatePad *quotaCalendar;
};

// The quotas of a single activity.
struct MktHotelLimit : MarketActivityQuotaClient
{
    MktHotelLimit();
};

// The quotas of a group of activities.
struct MktGroupLimit : MarketActivityQuotaClient
{
    MktGroupLimit();
};
