#include "screens/screens.h"

#include "app/main_window_dependencies.h"
#include "app/open_stay.h"
#include "app/window/tray.h"
#include "hotel/shared/constants.h"
#include "hotel/shared/event_types.h"
#include "hotel/workstation/update_chain.h"
#include "hotel/workstation/version_util.h"
#include "screens/audit/bursar_client.h"
#include "screens/audit/deal_record_client.h"
#include "screens/audit/night_audit_client.h"
#include "screens/audit/rebuild_reports.h"
#include "screens/audit/rep_modify_client.h"
#include "screens/breakfast/packages_blend_client.h"
#include "screens/cards/card_account_client.h"
#include "screens/cards/card_point_client.h"
#include "screens/cards/coupons/coupon_client.h"
#include "screens/cards/coupons/coupon_member_detail_client.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/cards/member_cards.h"
#include "screens/cashier/bills/bill_viewer_client.h"
#include "screens/cashier/bills/list_bill_file.h"
#include "screens/cashier/commissions/cms_client.h"
#include "screens/cashier/commissions/cms_code_client.h"
#include "screens/cashier/invoices/invoice_client.h"
#include "screens/cashier/invoices/invoice_request.h"
#include "screens/cashier/invoices/taobao_x_hotel_client.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/pay_client.h"
#include "screens/cashier/receivables/ar_account_client.h"
#include "screens/cashier/receivables/ar_client.h"
#include "screens/cashier/receivables/grp_ar_client.h"
#include "screens/checkin/one_page/simple_f_master_client.h"
#include "screens/checkin/one_page/simple_resrv_client.h"
#include "screens/checkin/quick/master_quick_client.h"
#include "screens/checkin/steps/master_client.h"
#include "screens/home/day_uses_ending_soon_panel.h"
#include "screens/home/home_client.h"
#include "screens/home/marquee.h"
#include "screens/home/messages_client.h"
#include "screens/home/quick_search.h"
#include "screens/home/unfinished_records_panel.h"
#include "screens/login/staff_links.h"
#include "screens/login/time_out_wnd.h"
#include "screens/login/user_windows.h"
#include "screens/prices/codes/rate_code_expire_wnd.h"
#include "screens/prices/codes/room_price_client.h"
#include "screens/profiles/company_profiles.h"
#include "screens/profiles/contact_client.h"
#include "screens/profiles/guest_profiles.h"
#include "screens/reports/front_query_client.h"
#include "screens/reports/rep_audit_client.h"
#include "screens/reports/report_client.h"
#include "screens/reports/report_viewer_client.h"
#include "screens/reports/scan_pay_log_wnd.h"
#include "screens/reservation/detail_client.h"
#include "screens/reservation/resrv_client.h"
#include "screens/rooms/availability/room_info_client.h"
#include "screens/rooms/availability/rsv_limit_client.h"
#include "screens/rooms/board/room_check_client.h"
#include "screens/rooms/board/room_client.h"
#include "screens/rooms/doorcard/card_log.h"
#include "screens/rooms/doorcard/door_card_make.h"
#include "screens/rooms/doorcard/staff_cards_client.h"
#include "screens/rooms/housekeeping/article_receipt_client.h"
#include "screens/rooms/housekeeping/house_keeping_client.h"
#include "screens/rooms/housekeeping/lost_found_client.h"
#include "screens/rooms/housekeeping/rental_client.h"
#include "screens/rooms/housekeeping/self_client.h"
#include "screens/sales/budget_enter_client.h"
#include "screens/sales/internet_sale_client.h"
#include "screens/sales/market_activity_quota_client.h"
#include "screens/sales/mkt_hotel_client.h"
#include "screens/sales/sales_channel_client.h"
#include "screens/sales/sales_people.h"
#include "screens/sales/wechat_rmsum_client.h"
#include "screens/settings/auth_client.h"
#include "screens/settings/sys_client.h"
#include "screens/stay/lists/house_accounts_client.h"
#include "screens/stay/lists/stay_lists_client.h"
#include "screens/stay/record/master_detail_client.h"
#include "screens/stay/saving/nameless_rooms.h"
#include "screens/stay/saving/stored_follow_up.h"
#include "screens/stay/saving/unanswered_check_ins.h"
#include "ui/theme/message_link.h"

using namespace StaticConst;

const QList<ScreenDefinition> &allScreenDefinitions()
{
    static const QList<ScreenDefinition> table{
        {CLIENT_HOME, createScreen<HomeClient>},
        {CLIENT_MASTER, createScreen<FMasterClient>},
        {CLIENT_SIMPLE_MASTER, createScreen<SimpleFMasterClient>},
        {CLIENT_MASTER_QUICK, createScreen<MasterQuickClient>},
        {CLIENT_MASTER_DETAIL, createScreen<MasterDetailClient>},
        {CLIENT_PAY, createScreen<PayClient>},
        {CLIENT_ROOM, createScreen<RoomClient>},
        {CLIENT_ROOM_INFO, createScreen<RoomInfoClient>},
        {CLIENT_RESRV, createScreen<ResrvClient>},
        {CLIENT_SIMPLE_RESRV, createScreen<SimpleResrvClient>},
        {CLIENT_RESRV_DETAIL, createScreen<ResrvDetailClient>},
        {CLIENT_REPORT, createScreen<ReportClient>},
        {CLIENT_REPORT_VIEWER, createScreen<ReportViewerClient>},
        {CLIENT_BILL_VIEWER, createScreen<BillViewerClient>},
        {CLIENT_MESSAGE, createScreen<MessagesClient>},
        {CLIENT_MASTER_INFO, createScreen<DetailDataGridClient>},
        {CLIENT_CONTACT, createScreen<ContactClient>},
        {CLIENT_NIGHT_AUDIT, createScreen<NightAuditClient>},
        {CLIENT_FRONT_QUERY, createScreen<FrontQueryClient>},
        {CLIENT_ROOM_PRICE, createScreen<RoomPriceClient>},
        {CLIENT_CMS, createScreen<CmsClient>},
        {CLIENT_CMS_CODE, createScreen<CmsCodeCient>},
        {CLIENT_AUTH, createScreen<AuthClient>},
        {CLIENT_SYS, createScreen<SysClient>},
        {CLIENT_COMPANY, createCompanyListScreen},
        {CLIENT_GUEST, createGuestProfileListScreen},
        {CLIENT_GUEST_DETAIL, createGuestProfileScreen},
        {CLIENT_SALESMAN, createScreen<SalesManClient>},
        {CLIENT_HMASTER, createScreen<HMasterClient>},
        {CLIENT_AR, createScreen<ArClient>},
        {CLIENT_ARACCOUNT, createScreen<ArAccountClient>},
        {CLIENT_GRP_AR, createScreen<GrpArClient>},
        {CLIENT_INTERNETSALE, createScreen<InternetSaleClient>},
        {CLIENT_ARTICLE, createScreen<ArticleReceiptClient>},
        {CLIENT_INVOICE, createScreen<InvoiceClient>},
        {CLIENT_SALESGROUP, createScreen<SalesGroupClient>},
        {CLENT_CARDPOINT, createScreen<CardPointClient>},
        {CLIENT_CARDACCOUNT, createScreen<CardAccountClient>},
        {CLIENT_COUPON_MEMBER_DETAIL, createScreen<CouponMemberDetailClient>},
        {CLIENT_LOST_FOUND, createScreen<LostFoundClient>},
        {CLIENT_REPMODIFY, createScreen<RepModifyClient>},
        {CLIENT_REPAUDIT, createScreen<RepAuditClient>},
        {CLIENT_ACCOUNT_DEAL_RECORD, createScreen<AccountDealRecordClient>},
        {CLIENT_RENTAL, createScreen<RentalClient>},
        {CLIENT_DETAIL_COMPANY, createCompanyProfileScreen},
        {CLIENT_SALESCHANNEL, createScreen<SalesChannelClient>},
        {CLIENT_PACKAGES, createScreen<PackagesBlendClient>},
        {CLIENT_HOUSE_KEEPING, createScreen<HouseKeepingClient>},
        {CLIENT_ROOM_CHECK, createScreen<RoomCheckClient>},
        {CLIENT_RSV_LIMIT, createScreen<RsvLimitClient>},
        {CLIENT_MKT_HOTEL, createScreen<MktHotelClient>},
        {CLIENT_MKT_LIMIT, createScreen<MktHotelLimit>},
        {CLIENT_MKT_GRP_LIMIT, createScreen<MktGroupLimit>},
        // This version doesn't have the next two screens.
        {CLIENT_MEMPRODUCTDETAILS},
        {CLIENT_MEMDURPRODUCTDETAILS},
        {CLIENT_SELF, createScreen<SelfClient>},
        {CLIENT_CARD_LIST, createCardListScreen},
        {CLIENT_RMSUM_WECHAT, createScreen<WechatRmsumClient>},
        {CLIENT_TAOBAO_INVOICE, createScreen<TaobaoXHotelClient>},
        {CLIENT_CWPZ, createScreen<BurSarClient>},
        {BUDGET_ENTER, createScreen<BudgetEnterClient>},
        {CLIENT_DOORCARD_MAKE, createScreen<DoorcardMakeClient>},
        {CLIENT_COUPON, createScreen<CouponClient>},
        {CLIENT_SCANPAY, createScreen<ScanPayLogClient>},
        {CLIENT_LIST_BILL_FILE, createScreen<ListBillFile>},
        {CLIENT_DOORCARD_LOG, createScreen<DoorcardLogWnd>},
    };
    return table;
}

namespace {

// Opens a panel next to its button in the top bar.
template <class Panel>
void openPanel(QWidget *button)
{
    static QPointer<Panel> panel;
    if (!panel)
        panel = new Panel;
    panel->open(button);
}

} // namespace

void setMainWindowDependencies()
{
    mainWindowDependencies = {
        .createQuickSearch = []() -> QWidget * { return new QuickSearch; },
        .openUnfinishedRecords = openPanel<UnfinishedRecordsPanel>,
        .openEndingDayUses = openPanel<DayUsesEndingSoonPanel>,
        .openUserPhoneActionsPanel = openPanel<UserPhoneActionsPanel>,
        .openUserInfo = [](QWidget *) { UserInfoView::open(); },
        .openPasswordChange = [](QWidget *) { PwdUpdateView::open(); },
        .hasUnsavedWork = [] { return TrayManager::getInstance().hasUnsavedItems(); },
        .latestVersion =
            [] {
                const auto &version = VersionUtil::getInstance();
                return MainWindowDependencies::LatestVersion{version.description, version.versionUrl};
            },
        .createMarquee = []() -> QWidget * { return new MarqueeClient; },
        .openLockWindow = TimeOutWnd::lock,
        .checkVersion = [] { UpdateChain::getInstance().checkVersion(); },
        .readDoorCard = ReadDoorCardDialog::openAndReadCard,
        .openMemberSearch =
            [](const QString &purpose, const auto &picked) {
                const QString noSearchText;
                return ListMemberQueryWnd::open(noSearchText, picked, purpose);
            },
        .openReportRebuild = NightAuditReBuildReportFlowProcessWnd::open,
        .openInvoiceRequestForm = openInvoiceRequestForm,
    };
    MessageLink::openStay = [](Num id) { openStay(id); };
    installDoorCardPromptHandlers();
}

void resumeInterruptedWork()
{
    deleteAllPreviews();
    resolveInterruptedCardPayments();
    // These tasks begin after each login, when the code tables have been downloaded.
    for (auto *task : {&StoredFollowUp::resumeAll, &NamelessRooms::resumeMissingGuestNameNotices,
                       &UnansweredCheckIns::resumeCheckInQueries, &RateCodeExpireWnd::checkRateCodeExpireDate})
        EventLocator::listen(EventTypes::SYNC_SUCCESS, qApp, task);
}
