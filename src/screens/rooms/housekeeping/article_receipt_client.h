#pragma once

#include "app/records/list_screen.h"

// What the hotel sells, what came into stock, and what is left.
class ArticleReceiptClient : public TabScreen
{
    Q_OBJECT

public:
    ArticleReceiptClient();
    void closed() override { tabs->open(0); }
};
