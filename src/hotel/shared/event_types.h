#pragma once

#include "base/event_bus.h"
#include "base/value.h"

#include <QVariant>

struct ArAccountDto;
struct EntryFilter;
struct FMasterDto;

// What screens tell each other over the bus.
namespace EventTypes {

// Window and session
inline constexpr CommonEvent<QString> SWITCH_WINDOW{"SWITCH_WINDOW"}; // StaticConst::LOGIN, LOGOUT or EXIT
inline constexpr CommonEvent<> LOGOUT{"LOGOUT", true};                // the login form is back
inline constexpr CommonEvent<> SYNC_SUCCESS{"SYNC_SUCCESS", true};    // code tables are up to date after a login
inline constexpr CommonEvent<> RESET_GETCODECACHE{"reset_get_codecache", true}; // so are the options
inline constexpr CommonEvent<> MINSIZE_WINDOW{"minsize_window"};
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
inline constexpr CommonEvent<QString> RESRV_REFRESH_RESRV{"refreshResrvView"}; // step
inline constexpr CommonEvent<QString> MASTER_REFRESH{"master_refresh"};        // step
inline constexpr CommonEvent<> MASTER_QUICK_REFRESH_DETAIL_LIST{"refreshMasterQuickDetailList"};
inline constexpr CommonEvent<std::optional<FMasterDto>> MASTER_QUICK_CURRENT_DTO_CHANGED{
    "masterQuickCurrentDtoChanged"};
inline constexpr CommonEvent<QString> COMPANY_DELAY_CHECKOUT{"company_delay_checkout"};

// Folios, receivables and members' cards
inline constexpr CommonEvent<QList<Num>> DATAGRID_REFRESH{"dgDataRefresh", true}; // lines to select again
inline constexpr CommonEvent<Num> OPEN_ME{"openMe"};                              // the other account of a transfer
inline constexpr CommonEvent<EntryFilter> AR_ACCOUNT_SEL{"arAccountSel"};         // selects them
inline constexpr CommonEvent<> ARMASTERREFRESH{"armasterfresh"};
inline constexpr CommonEvent<ArAccountDto> ARACCOUNTDTOCHANGE{"araccountdtochange"}; // is shown from now on
inline constexpr CommonEvent<> CARD_REFRESH{"Card_Account_list_refresh"};

} // namespace EventTypes
