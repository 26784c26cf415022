#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_query.h"

class CompletionHandler;
class ListView;
class QLabel;
class RPDatePad;

// Lists the products that are sold online. A calendar shows how many rooms of the selected product can be sold each
// day, and on which days it isn't sold.
class WechatRmsumClient : public HistroyClient
{
    Q_OBJECT

public:
    WechatRmsumClient();
    void opened() override;
    void refresh() override;

private:
    void fetchAndShowDailyAvailability();
    // What the user edits for each weekday: how many rooms can be sold, or whether the product is sold at all.
    enum WeekdaySetting { RoomsForSale, OpenOrClosed };
    void openWeekdayAvailabilityForm(WeekdaySetting setting, const QVariant &product, const CompletionHandler &done);

    QList<CodeRuleDto> paymentMethodCodes;
    QList<MetaOtaDto> channels;
    ListView *productListView;
    QLabel *title;
    RPDatePad *availabilityCalendar;
    StaleReplyFilter latestAvailabilityRequest;
};
