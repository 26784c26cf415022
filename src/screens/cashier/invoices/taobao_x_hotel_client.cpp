#include "screens/cashier/invoices/taobao_x_hotel_client.h"

#include "screens/cashier/invoices/taobao_facescan_wnd.h"
#include "screens/cashier/invoices/taobao_invoice_wnd.h"

TaobaoXHotelClient::TaobaoXHotelClient()
    : TabbedScreen({{"menu_marketplace", [] { return new TaobaoInvoiceWnd; }},
                    {"face_scans", [] { return new TaobaoFacescanWnd; }}})
{}
