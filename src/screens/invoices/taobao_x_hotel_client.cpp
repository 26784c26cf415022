#include "screens/invoices/taobao_x_hotel_client.h"

#include "screens/invoices/taobao_facescan_wnd.h"
#include "screens/invoices/taobao_invoice_wnd.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/lists/tabs.h"

TaobaoXHotelClient::TaobaoXHotelClient()
    : tabs(new Tabs({{"menu_marketplace", [] { return new TaobaoInvoiceWnd; }},
                     {"face_scans", [] { return new TaobaoFacescanWnd; }}}))
{
    setRefreshEnable(true);
    Column{Row{noMargin, tabs->buttons, stretch}, {tabs, 1}}.attachTo(this);
}

void TaobaoXHotelClient::closed() { tabs->open(0); }

void TaobaoXHotelClient::refresh()
{
    if (auto *invoices = tabs->page<TaobaoInvoiceWnd>())
        invoices->refresh();
    else
        tabs->page<TaobaoFacescanWnd>()->refresh();
}
