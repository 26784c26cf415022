#include "app/commands.h"

#include "app/rights.h"
#include "app/window/module_area.h"
#include "app/windows.h"
#include "base/program/config.h"
#include "hotel/staff/session.h"
#include "hotel/workstation/query_text.h"
#include "local/options.h"
#include "ui/theme/web_page.h"

using namespace StaticConst;

static QString marketingPage()
{
    const QString hotel = "g=" + UserManager::getHotelGroupCode() + "&h=" + UserManager::getHotelCode();
    return LoadConfig::platformURL + "fwhl/index.html?" + EncodeAndDecode::encode(hotel);
}

static void invoiceOutlet() { windows.invoice({"POS", "0", {}}); }

const QList<Command> &commands()
{
    using enum Command::Place;
    static const QList<Command> table{
        {Elsewhere, {CLIENT_MASTER_INFO, 6}, "all_prebook", {}, {}, Qt::Key_F2},
        {Elsewhere, {CLIENT_MASTER_INFO, 7}, "all_checkin", {}, {}, Qt::Key_F3},
        {Elsewhere, CLIENT_RSV_LIMIT, "availability_limits", {}, "rsv!setob!see"},
        {Elsewhere, CLIENT_SALESGROUP, "sales_team_manage", {}, "salesgrp!query"},
        {Elsewhere, CLIENT_REPMODIFY, "report_correct", {}, "rep!modify!rep"},

        {Bar, CLIENT_MASTER, "inlive_model", "walkIn", "recept!fit!ci", Qt::CTRL | Qt::Key_W},
        {Bar, CLIENT_RESRV, "res_model", "reservation", "resrv!fit!add", Qt::CTRL | Qt::Key_R},
        {Bar, CLIENT_PAY, "now_fee_model", "cash", "act!postingcenter", Qt::Key_F9},
        {Bar, CLIENT_ROOM, "house_status_model", "board", "rsv!map", Qt::Key_F6},
        {Bar, CLIENT_ROOM_INFO, "house_situation_model", "bed", "rsv!status", Qt::Key_F4},
        {Bar, CLIENT_REPORT, "report_model", "chart", {}, Qt::Key_F7},
        {Bar, CLIENT_NIGHT_AUDIT, "night_audit_model", "audit", "act!audit", {}, {}, true},

        {More, CLIENT_MASTER_QUICK, "quick_reg_model", "walkIn", "recept!fit!ci"},
        {More, CLIENT_AUTH, "house_keep_to_auth", "users"},
        {More, CLIENT_SYS, "system_set", "settings", "interface!para"},
        {More, CLIENT_CMS, "brokerage_model", "wallet", "cms!list!query"},
        {More, CLIENT_CMS_CODE, "commission_code", "list", "cms!code!query"},
        {More, CLIENT_ROOM_PRICE, "house_price_set_model", "rate", "ratecode!query"},
        {More, CLIENT_HMASTER, "exp_acc_model", "building", "act!h!billing"},
        {More, CLIENT_COMPANY, "cmp_file_manage", "company", "company!l"},
        {More, CLIENT_GUEST, "guest_file_model", "guest", "profile!list"},
        {More, CLIENT_SALESMAN, "salesman_model", "group", "saleid!query"},
        {More, CLIENT_AR, "ar_manage_model", "bill", "ar!list"},
        {More, CLIENT_GRP_AR, "group_ar", "bill", "ar!list"},
        {More, CLIENT_REPAUDIT, "rep_audit", "done", "act!repaudit"},
        {More, CLIENT_ACCOUNT_DEAL_RECORD, "account_deal_record", "history"},
        {More, CLIENT_FRONT_QUERY, "stage_findacc_model", "search"},
        {More, CLIENT_LOST_FOUND, "lost_and_found", "luggage", "lf!list"},
        {More, CLIENT_RENTAL, "rental", "key"},
        {More, CLIENT_ARTICLE, "article_storage", "shop", "act!arcicleclent"},
        {More, CLIENT_HOUSE_KEEPING, "house_keep_log", "cleaning", "hs!clean!work", {}, "is_house_keeping"},
        {More, CLIENT_ROOM_CHECK, "check_rooms", "door", "hs!repchk"},
        {More, CLIENT_SALESCHANNEL, "saleschannel", "network", "channel"},
        {More, CLIENT_PACKAGES, "dax_packages_blend", "breakfast", "package", {}, {}, true},
        {More, {CLIENT_INTERNETSALE, LoadConfig::makerURL + "websales"}, "net_sale", "online"},
        {.place = MoreForAll,
         .opens = QLatin1String(),
         .caption = "net_marketing",
         .icon = "online",
         .page = marketingPage},
        {.place = More,
         .opens = CLIENT_MKT_HOTEL,
         .caption = "simple_m_active",
         .icon = "star",
         .right = "mktact!hotel!open",
         .isGrantable = true},
        {More, CLIENT_SELF, "self_service", "device"},
        {More, CLIENT_CARD_LIST, "card_list", "member", "member!seeCardList"},
        {More, CLIENT_RMSUM_WECHAT, "wechat_rooms", "phone", {}, {}, "open_wechat_rmsum"},
        {More, CLIENT_TAOBAO_INVOICE, "menu_marketplace", "bill"},
        {.place = MoreForAll,
         .opens = QLatin1String(),
         .caption = "outlet_invoice",
         .icon = "bill",
         .window = invoiceOutlet},
        {More, CLIENT_CWPZ, "financial_certificate", "calculator", "int!fin!def,int!fin!out"},
        {More, BUDGET_ENTER, "budget", "chart"},
        {.place = More,
         .opens = CLIENT_DOORCARD_MAKE,
         .caption = "menu_special_cards",
         .icon = "card",
         .right = "door!make",
         .isGrantable = true},
        {More, CLIENT_COUPON, "coupon", "gift"},
        {More, CLIENT_SCANPAY, "menu_phone_payments", "scan"},
        {More, CLIENT_LIST_BILL_FILE, "menu_signed_bills", "edit"},
        {More, CLIENT_DOORCARD_LOG, "door_card_log", "history"},
    };
    return table;
}

bool Command::isVisible() const
{
    return place != Elsewhere && (place != More || UserManager::checkAuth("mivo!boss", true) == "1") &&
           (!hidesWithoutRight || UserManager::checkAuth(right, true) == "1") && (!option || isOn("house", option));
}

bool Command::isEnabled() const
{
    return window || (page ? !LoadConfig::platformURL.isEmpty() : Views::hasClient(Views::preferred(opens.screen)));
}

bool Command::run(const QVariant &data) const
{
    if (!isEnabled()) {
        sayMissing(caption);
        return false;
    }
    const auto open = [screen = opens.screen, data] { Views::openClient(Views::preferred(screen), data); };
    if (isGrantable) {
        CheckUserAuth::check(right, {}, {UserManager::whileLoggedIn(), open});
        return true;
    }
    if (!right.isEmpty() && !UserManager::checkAuthAndAlert(right))
        return false;
    if (page)
        openWebPage(page());
    else if (window)
        window();
    else
        open();
    return true;
}

bool openScreen(QLatin1String screen, const QVariant &data)
{
    for (const auto &command : commands())
        if (command.opens.screen == screen)
            return command.run(data);
    Views::openClient(screen, data);
    return true;
}
