#pragma once

#include "app/window/module_area.h"
#include "hotel/stay/stay_query.h"

class CompletionHandler;
class ListView;
class QLabel;
class RPDatePad;

// What is sold through online channels, how many rooms of it a day, and on which days not at all.
class WechatRmsumClient : public HistroyClient
{
    Q_OBJECT

public:
    WechatRmsumClient();
    void opened() override;
    void refresh() override;

private:
    void showDays();
    void editWeekdays(bool isOpening, const QVariant &product, const CompletionHandler &done);

    QList<CodeRuleDto> payMethods;
    QList<MetaOtaDto> channels;
    ListView *products;
    QLabel *title;
    RPDatePad *days;
    StaleReplyFilter latest;
};
