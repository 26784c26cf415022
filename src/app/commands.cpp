#include "app/commands.h"

#include "app/main_window_dependencies.h"
#include "app/rights.h"
#include "app/window/module_area.h"
#include "base/program/config.h"
#include "hotel/folio/folio.h"
#include "hotel/staff/session.h"
#include "hotel/stay/stay_lists.h"
#include "hotel/workstation/query_text.h"
#include "local/options.h"
#include "ui/theme/web_page.h"

using namespace StaticConst;

static QString marketingPageUrl()
{
    const QString groupAndHotel = "g=" + UserManager::getHotelGroupCode() + "&h=" + UserManager::getHotelCode();
    return LoadConfig::platformURL + "fwhl/index.html?" + EncodeAndDecode::encode(groupAndHotel);
}

static void openOutletInvoiceWindow()
{
    const auto billsOfOutlet = QStringLiteral("0");
    mainWindowDependencies.openInvoiceRequestForm({.accntType = AccntType::Outlet, .accnt = billsOfOutlet});
}

const QList<Command> &screenOpeningCommands()
{
    using enum Command::MenuPosition;
    const char *const noIcon = nullptr;
    const QString noPermission;
    const QKeySequence noShortcut;
    const QLatin1String noScreen;
    constexpr int reservations = StayLists::Reservations, inHouseAndDeparted = StayLists::InHouseAndDeparted;
    static const QList<Command> table{
        // menu, screen, caption (with its text if the key is misleading), icon, permission, shortcut, hotel option

        {NotInMenu, {CLIENT_MASTER_INFO, reservations}, "all_prebook", noIcon, noPermission, Qt::Key_F2},
        {NotInMenu, {CLIENT_MASTER_INFO, inHouseAndDeparted}, "all_checkin", noIcon, noPermission, Qt::Key_F3},
        {NotInMenu, CLIENT_RSV_LIMIT, "availability_limits", noIcon, "rsv!setob!see"},
        {NotInMenu, CLIENT_SALESGROUP, "sales_team_manage", noIcon, "salesgrp!query"},
        {NotInMenu, CLIENT_REPMODIFY, "report_correct", noIcon, "rep!modify!rep"},

        {MenuBar, CLIENT_MASTER, "inlive_model", "walkIn", "recept!fit!ci", Qt::CTRL | Qt::Key_W},  // "Check-in"
        {MenuBar, CLIENT_RESRV, "res_model", "reservation", "resrv!fit!add", Qt::CTRL | Qt::Key_R}, // "Reservation"
        {MenuBar, CLIENT_PAY, "now_fee_model", "cash", "act!postingcenter", Qt::Key_F9},            // "Shop sale"
        {MenuBar, CLIENT_ROOM, "house_status_model", "board", "rsv!map", Qt::Key_F6},
        {MenuBar, CLIENT_ROOM_INFO, "house_situation_model", "bed", "rsv!status", Qt::Key_F4}, // "Availability"
        {MenuBar, CLIENT_REPORT, "report_model", "chart", noPermission, Qt::Key_F7},
        {.containingMenu = MenuBar,
         .target = CLIENT_NIGHT_AUDIT,
         .caption = "night_audit_model",
         .icon = "audit",
         .permission = "act!audit",
         .isHiddenWithoutPermission = true},

        {MoreMenu, CLIENT_MASTER_QUICK, "quick_reg_model", "walkIn", "recept!fit!ci"},
        {MoreMenu, CLIENT_AUTH, "house_keep_to_auth", "users"}, // "Users and permissions"
        {MoreMenu, CLIENT_SYS, "system_set", "settings", "interface!para"},
        {MoreMenu, CLIENT_CMS, "brokerage_model", "wallet", "cms!list!query"}, // "Commission"
        {MoreMenu, CLIENT_CMS_CODE, "commission_code", "list", "cms!code!query"},
        {MoreMenu, CLIENT_ROOM_PRICE, "house_price_set_model", "rate", "ratecode!query"}, // "Room rates"
        {MoreMenu, CLIENT_HMASTER, "exp_acc_model", "building", "act!h!billing"},         // "House accounts"
        {MoreMenu, CLIENT_COMPANY, "cmp_file_manage", "company", "company!l"},
        {MoreMenu, CLIENT_GUEST, "guest_file_model", "guest", "profile!list"},
        {MoreMenu, CLIENT_SALESMAN, "salesman_model", "group", "saleid!query"},
        {MoreMenu, CLIENT_AR, "ar_manage_model", "bill", "ar!list"}, // "AR accounts"
        {MoreMenu, CLIENT_GRP_AR, "group_ar", "bill", "ar!list"},
        {MoreMenu, CLIENT_REPAUDIT, "rep_audit", "done", "act!repaudit"},
        {MoreMenu, CLIENT_ACCOUNT_DEAL_RECORD, "account_deal_record", "history"}, // "Folio requests"
        {MoreMenu, CLIENT_FRONT_QUERY, "stage_findacc_model", "search"},          // "Search folio lines"
        {MoreMenu, CLIENT_LOST_FOUND, "lost_and_found", "luggage", "lf!list"},
        {MoreMenu, CLIENT_RENTAL, "rental", "key"},
        {MoreMenu, CLIENT_ARTICLE, "article_storage", "shop", "act!arcicleclent"}, // "Stock receipts"
        {MoreMenu, CLIENT_HOUSE_KEEPING, "house_keep_log", "cleaning", "hs!clean!work", noShortcut, "is_house_keeping"},
        {MoreMenu, CLIENT_ROOM_CHECK, "check_rooms", "door", "hs!repchk"}, // "Inspection"
        {MoreMenu, CLIENT_SALESCHANNEL, "saleschannel", "network", "channel"},
        {.containingMenu = MoreMenu,
         .target = CLIENT_PACKAGES,
         .caption = "dax_packages_blend",
         .icon = "breakfast",
         .permission = "package",
         .isHiddenWithoutPermission = true},
        {MoreMenu, {CLIENT_INTERNETSALE, LoadConfig::makerURL + "websales"}, "net_sale", "online"}, // opens this page
        {.containingMenu = MoreMenuForAllUsers,
         .target = noScreen,
         .caption = "net_marketing",
         .icon = "online",
         .webPageUrl = marketingPageUrl},
        {.containingMenu = MoreMenu,
         .target = CLIENT_MKT_HOTEL,
         .caption = "simple_m_active",
         .icon = "star",
         .permission = "mktact!hotel!open",
         .allowsSupervisorOverride = true},
        {MoreMenu, CLIENT_SELF, "self_service", "device"},
        {MoreMenu, CLIENT_CARD_LIST, "card_list", "member", "member!seeCardList"},
        {MoreMenu, CLIENT_RMSUM_WECHAT, "wechat_rooms", "phone", noPermission, noShortcut, "open_wechat_rmsum"},
        {MoreMenu, CLIENT_TAOBAO_INVOICE, "menu_marketplace", "bill"},
        {.containingMenu = MoreMenuForAllUsers,
         .target = noScreen,
         .caption = "outlet_invoice",
         .icon = "bill",
         .openWindow = openOutletInvoiceWindow},
        // "Accounting vouchers"
        {MoreMenu, CLIENT_CWPZ, "financial_certificate", "calculator", "int!fin!def,int!fin!out"},
        {MoreMenu, BUDGET_ENTER, "budget", "chart"},
        {.containingMenu = MoreMenu,
         .target = CLIENT_DOORCARD_MAKE,
         .caption = "menu_special_cards",
         .icon = "card",
         .permission = "door!make",
         .allowsSupervisorOverride = true},
        {MoreMenu, CLIENT_COUPON, "coupon", "gift"},
        {MoreMenu, CLIENT_SCANPAY, "menu_phone_payments", "scan"},
        {MoreMenu, CLIENT_LIST_BILL_FILE, "menu_signed_bills", "edit"},
        {MoreMenu, CLIENT_DOORCARD_LOG, "door_card_log", "history"},
    };
    return table;
}

// Most screens in the "More" menu belong to the back office.
static bool hasAccessToBackOffice() { return UserManager::hasRights("mivo!boss"); }

bool Command::isVisible() const
{
    if (containingMenu == NotInMenu)
        return false;
    if (containingMenu == MoreMenu && !hasAccessToBackOffice())
        return false;
    if (isHiddenWithoutPermission && !UserManager::hasRights(permission))
        return false;
    return !requiredHotelOption || isOptionOn("house", requiredHotelOption);
}

bool Command::isTargetAvailable() const
{
    if (openWindow)
        return true;
    if (webPageUrl)
        return !LoadConfig::platformURL.isEmpty(); // the page is on this server
    return Views::hasScreen(Views::screenPreferredByHotel(target.screen));
}

// Opens the screen with `data` instead of target.data, which run() without an argument passes.
bool Command::run(const QVariant &data) const
{
    if (!isTargetAvailable()) {
        showMissingFeatureMessage(caption);
        return false;
    }
    // Some hotels use a simple form instead of the usual screen for new stays.
    const auto openScreen = [screen = target.screen, data] {
        Views::openClient(Views::screenPreferredByHotel(screen), data);
    };
    if (allowsSupervisorOverride) {
        const CheckUserAuth::AffectedRecords noAffectedRecords;
        CheckUserAuth::check(permission, noAffectedRecords, {UserManager::sessionContext(), openScreen});
        return true; // if a supervisor has to allow it, the screen opens later
    }
    if (!permission.isEmpty() && !UserManager::checkAuthAndAlert(permission))
        return false;
    if (webPageUrl)
        openWebPage(webPageUrl());
    else if (openWindow)
        openWindow();
    else
        openScreen();
    return true;
}

bool openScreenIfPermitted(QLatin1String screen, const QVariant &data)
{
    for (const auto &command : screenOpeningCommands())
        if (command.target.screen == screen)
            return command.run(data);
    Views::openClient(screen, data); // a screen without a command requires no right
    return true;
}
