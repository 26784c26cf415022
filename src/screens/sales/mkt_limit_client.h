#pragma once

#include "app/window/module_area.h"
#include "hotel/sales/activity_quota.h"

class DatePad;
class Done;
class ListView;
class QLabel;
class SuggestAnswer;
class SuggestDataInput;
class WeekdayRows;
struct QuotaKind;

// How many rooms go to an activity, or to a group of them, on which days.
class MktLimitClient : public HistroyClient
{
    Q_OBJECT

public:
    void opened() override;
    void closed() override;
    void refresh() override;
    void dealWithData(const QVariant &data) override;
    QVariant returnHistroyData() override { return QVariant::fromValue(activity); }

protected:
    explicit MktLimitClient(const QuotaKind &kind);

private:
    void edit(const QVariant &quota, const Done &done);
    WeekdayRows *weekdays(const QVariantMap &stored) const;
    void showDays();
    void listRoomTypes(const SuggestAnswer &answer);

    const QuotaKind &kind;
    MarketActivity activity;
    QuotaBounds bounds;
    QVariantList rules; // what may be done to the price
    QVariantList calendar;
    QLabel *title;
    ListView *quotas;
    SuggestDataInput *rmtype;
    DatePad *month;
};

struct MktHotelLimit : MktLimitClient
{
    MktHotelLimit();
};

struct MktGroupLimit : MktLimitClient
{
    MktGroupLimit();
};
