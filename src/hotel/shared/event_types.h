#pragma once

#include "base/event_bus.h"
#include "base/value.h"

#include <QVariant>

struct ArAccountDto;
struct CompanyProfileDto;
struct EntryFilter;
struct FMasterDto;
struct ResrvListDto;
struct UserAuthAllowDto;
struct VipGuestInfoDto;

// What screens tell each other over the bus.
namespace EventTypes {

// Window and session
inline constexpr CommonEvent<QString> SWITCH_WINDOW{"SWITCH_WINDOW"}; // StaticConst::LOGIN, LOGOUT or EXIT
inline constexpr CommonEvent<> LOGOUT{"LOGOUT", true};                // the login form is back
inline constexpr CommonEvent<> SYNC_SUCCESS{"SYNC_SUCCESS", true};    // code tables are up to date after a login
inline constexpr CommonEvent<> RESET_GETCODECACHE{"reset_get_codecache", true}; // so are the options
inline constexpr CommonEvent<> MINSIZE_WINDOW{"minsize_window"};
inline constexpr CommonEvent<> TASKBAR_TRIGGER_CHANGE{"taskbar_trigger_change"};
inline constexpr CommonEvent<> CLIENT_SESSION_INVALID{"CLIENT_SESSION_INVALID", true};
inline constexpr CommonEvent<QString, QString, QString> // title, faultString, faultDetail
    CLIENT_ERROR_MSG{"CLIENT_ERROR_MSG"}, CLIENT_ERROR_BIZ_MSG{"CLIENT_ERROR_BIZ_MSG"};

// Top bar
inline constexpr CommonEvent<bool> MARQUEE{"marquee"}; // shown or hidden
inline constexpr CommonEvent<> DAYUSECHANGE{"DAYUSECHANGE"};
inline constexpr CommonEvent<> AUDIT_COMPLETE{"auditComplate"};
inline constexpr CommonEvent<QString, QVariant> // action and card of a member found by short key
    MAINVIPSEL{"MAINVIPSEL"}, ACCOUNTVIPSEL{"ACCOUNTVIPSEL"};

// Reservation and check-in. A step is named by StaticConst; an empty one stays where it is.
inline constexpr CommonEvent<std::optional<FMasterDto>, bool, bool> // the reservation; reset its pages, its lists
    RESRV_DTO_CHANGED{"resrvDtoChanged"};
inline constexpr CommonEvent<> RESRV_REFRESH_RESRV_LIST{"refreshResrvList"};
inline constexpr CommonEvent<QString> RESRV_REFRESH_RESRV{"refreshResrvView"}; // step
inline constexpr CommonEvent<> RESRV_STATISTIC_PRODUCTION_RM{"RESRV_STATISTIC_PRODUCTION_RM"};
inline constexpr CommonEvent<QString> MASTER_REFRESH{"master_refresh"}; // step
inline constexpr CommonEvent<> MASTER_QUICK_REFRESH_DETAIL_LIST{"refreshMasterQuickDetailList"};
inline constexpr CommonEvent<std::optional<FMasterDto>> MASTER_QUICK_CURRENT_DTO_CHANGED{
    "masterQuickCurrentDtoChanged"};
inline constexpr CommonEvent<ResrvListDto> MASTER_QUICK_SELECTED_RESRVLISTDTO_CHANGED{
    "masterQuickSelectedResrvListDtoChanged"};
inline constexpr CommonEvent<> MASTER_QUICK_CLOSE_CLIENT{"masterQuickCloseClient"};
inline constexpr CommonEvent<VipGuestInfoDto, bool> VIP_WALKIN{"vipWalkinEvent"}; // is the holder the guest?
inline constexpr CommonEvent<> VIP_WALKIN_LBL{"vipWalkinLblEvent"};
inline constexpr CommonEvent<> VIP_WALKOUT{"vipWalkOutEvent"};
inline constexpr CommonEvent<QString> VIP_NO_CHANGE{"vip_no_change"};                         // card number
inline constexpr CommonEvent<QString, Num> VIP_NO_CHANGE_WECHAT{"vip_no_change_wechat"};      // card number, stay
inline constexpr CommonEvent<QString> MASTER_CHANNEL_WECHATLINK{"master_channel_wechatlink"}; // channel code
inline constexpr CommonEvent<QString> COMPANY_DELAY_CHECKOUT{"company_delay_checkout"};
inline constexpr CommonEvent<QVariantMap> REGISTSUCCESS{"registSuccess"}; // "CardBase" is the new card
inline constexpr CommonEvent<> INCLUDE_AGENT{"INCLUDE_AGENT"};

// Folios and receivables
inline constexpr CommonEvent<QVariantList> DATAGRID_CHANGE{"dgDataChange"};            // selected lines
inline constexpr CommonEvent<bool, bool> AC_CUR_ROOM_SELECTED{"AC_CUR_ROOM_SELECTED"}; // this room only, valid only
inline constexpr CommonEvent<> AC_CUR_ROOM_SELECTED_ACK{"AC_CUR_ROOM_SELECTED_ACK"};   // asks for the one above
inline constexpr CommonEvent<QList<Num>> DATAGRID_REFRESH{"dgDataRefresh", true};      // lines to select again
inline constexpr CommonEvent<Num> OPEN_ME{"openMe"}; // the other account of a transfer
// What the shown stay owes: balance, the same less pre-authorisations, and both for the linked rooms. Asked and
// answered.
inline constexpr CommonEvent<> ASK_MONEY{"AskMoneyEvent"};
inline constexpr CommonEvent<QString, QString, QString, QString> ANSWER_MONEY{"AnswerMoneyEvent"};
inline constexpr CommonEvent<QVariantList> DATAGRID_CHANGE_AR{"dgDataChangeAr"}; // selected entries
inline constexpr CommonEvent<EntryFilter> AR_ACCOUNT_SEL{"arAccountSel"};        // selects them
inline constexpr CommonEvent<> ARMASTERREFRESH{"armasterfresh"};
inline constexpr CommonEvent<> ARLINKDEL{"arlinkdel"};
inline constexpr CommonEvent<> ARSTEPINFO5REFRESH{"arstep5fresh"};
inline constexpr CommonEvent<> AROPENLINK{"openarlink"};
inline constexpr CommonEvent<Num> ARDTOCHANGE{"ardtochange"}; // linked account
inline constexpr CommonEvent<CompanyProfileDto> ARPROFILECHANGE{"arprofilechange"};
inline constexpr CommonEvent<ArAccountDto> ARACCOUNTDTOCHANGE{"araccountdtochange"};

// Settings
inline constexpr CommonEvent<> SYS_DATA_REFRESH{"sys_data_refresh"};
inline constexpr CommonEvent<UserAuthAllowDto> USER_AUATH_SELECT_CHANGE{"user_auth_select_change"};

} // namespace EventTypes
