/*
 * Shows a message, and once it is answered opens a web page in the browser and leaves the screen.
 * The address is the one last stored by dealWithData(), and nothing happens unless the hotel's
 * option is on.
 */
#include "screens/sales/internet_sale_client.h"

#include "local/options.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/web_page.h"

void InternetSaleClient::dealWithData(const QVariant &pageAddress)
{
    if (pageAddress.isValid())
        url = pageAddress.toString();
}

void InternetSaleClient::opened()
{
    const auto onOrOff = SysOptionUtil::getSysOptionByCatalogItem("hotel", "websales_derby");
    const bool areOnlineSalesEnabled = onOrOff.compare(u"on", Qt::CaseInsensitive) == 0;
    if (!areOnlineSalesEnabled)
        return; // the screen stays empty
    // The button isn't looked at, so each answer to the message opens the page.
    const auto openPageAndLeave = [this](TheAlert::Button) {
        openWebPage(url);
        container()->pop(); // returns to the previous screen, because this one is empty
    };
    constexpr auto pageOpensInBrowser = "no_load_webpage";
    TheAlert::showThen(Language::text(pageOpensInBrowser), {contextWhileOpen(), openPageAndLeave});
}
