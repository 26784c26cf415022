#pragma once

#include "app/records/list_screen.h"

// Lists the articles for sale, their deliveries and the stock.
class ArticleReceiptClient : public TabbedScreen
{
    Q_OBJECT

public:
    ArticleReceiptClient();
    void closed() override { tabs->open(0); } // the next time, the screen begins with the first tab
};
