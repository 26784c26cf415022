#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_query.h"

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
    ListView *createProductListView();
    void fetchPaymentMethodsAndChannels();
    void fetchAndShowDailyAvailability();

    QList<CodeRuleDto> paymentMethodCodes;
    QList<MetaOtaDto> channels;
    ListView *const productListView;
    QLabel *const productTitle; // above the calendar
    RPDatePad *const availabilityCalendar;
    StaleReplyFilter latestAvailabilityRequest;
};
