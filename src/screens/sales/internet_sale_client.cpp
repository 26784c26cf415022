#include "screens/sales/internet_sale_client.h"

#include "local/options.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/web_page.h"

void InternetSaleClient::dealWithData(const QVariant &data)
{
    if (data.isValid())
        url = data.toString();
}

void InternetSaleClient::opened()
{
    const auto option = SysOptionUtil::getSysOptionByCatalogItem("hotel", "websales_derby");
    if (option.compare(u"on", Qt::CaseInsensitive) != 0)
        return;
    TheAlert::show(Language::text("no_load_webpage"), Language::infoAlert(), TheAlert::OK, nullptr,
                   {contextWhileOpen(), [this](TheAlert::Button) {
                        openWebPage(url);
                        container()->pop(); // the screen itself is empty
                    }});
}
