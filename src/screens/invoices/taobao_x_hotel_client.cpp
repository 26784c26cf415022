#include "screens/invoices/taobao_x_hotel_client.h"

#include "screens/invoices/taobao_facescan_wnd.h"
#include "screens/invoices/taobao_invoice_wnd.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"

TaobaoXHotelClient::TaobaoXHotelClient()
    : kinds(new ButtonBar({"menu_marketplace", "face_scans"}, 220))
    , pages(new QStackedWidget)
{
    setRefreshEnable(true);
    pages->addWidget(new TaobaoInvoiceWnd);
    pages->addWidget(new TaobaoFacescanWnd);
    connect(kinds, &ButtonBar::changed, pages, &QStackedWidget::setCurrentIndex);
    Column{Row{noMargin, kinds, stretch}, {pages, 1}}.attachTo(this);
}

void TaobaoXHotelClient::closed()
{
    kinds->setSelectedIndex(0);
    pages->setCurrentIndex(0);
}

void TaobaoXHotelClient::refresh()
{
    if (auto *invoices = qobject_cast<TaobaoInvoiceWnd *>(pages->currentWidget()))
        invoices->refresh();
    else
        static_cast<TaobaoFacescanWnd *>(pages->currentWidget())->refresh();
}
