#pragma once

#include "base/event_bus.h"
#include "base/value.h"

#include <QVariant>

struct ArAccountDto;
struct ReceivableEntryFilter;
struct FMasterDto;

// Events by which screens notify each other.
namespace EventTypes {

inline constexpr bool AllowsSeveralHandlers = true;

// Events of the window and the session.
inline constexpr CommonEvent<QString> SWITCH_WINDOW{"SWITCH_WINDOW"};   // StaticConst::LOGIN, LOGOUT or EXIT
inline constexpr CommonEvent<> LOGOUT{"LOGOUT", AllowsSeveralHandlers}; // sent when the login form is shown again
// Sent after each login, as soon as the code tables are up to date.
inline constexpr CommonEvent<> SYNC_SUCCESS{"SYNC_SUCCESS", AllowsSeveralHandlers};
// Sent after SYNC_SUCCESS, as soon as the hotel's settings are up to date, too.
inline constexpr CommonEvent<> RESET_GETCODECACHE{"reset_get_codecache", AllowsSeveralHandlers};
inline constexpr CommonEvent<> MINSIZE_WINDOW{"minsize_window"}; // minimises the window
// The server has lost the session, so the user has to enter the password again.
inline constexpr CommonEvent<> CLIENT_SESSION_INVALID{"CLIENT_SESSION_INVALID", AllowsSeveralHandlers};
// Messages for the user. The first event is for errors, the second one for notices.
inline constexpr CommonEvent<QString, QString, QString> // title, short and detailed error text
    CLIENT_ERROR_MSG{"CLIENT_ERROR_MSG"}, CLIENT_ERROR_BIZ_MSG{"CLIENT_ERROR_BIZ_MSG"};

// Events of the top bar.
inline constexpr CommonEvent<bool> MARQUEE{"marquee"};          // whether the scrolling message is shown
inline constexpr CommonEvent<> DAYUSECHANGE{"DAYUSECHANGE"};    // a stay by the hour ends soon or is overdue
inline constexpr CommonEvent<> AUDIT_COMPLETE{"auditComplate"}; // a new business day has begun
// The user has found a member with the search in the top bar. The first event is for the check-in and the room
// overview, the second one for the cashier.
inline constexpr CommonEvent<QString, QVariant> // action, and the card of the member that was found
    MAINVIPSEL{"MAINVIPSEL"}, ACCOUNTVIPSEL{"ACCOUNTVIPSEL"};

// Events of the forms for reservations and check-ins. "step" is the step that the form shows after the refresh, such as
// StaticConst::MASTER_STEP1. If it is empty, the form keeps its current step.
inline constexpr CommonEvent<QString> RESRV_REFRESH_RESRV{"refreshResrvView"}; // step
inline constexpr CommonEvent<QString> MASTER_REFRESH{"master_refresh"};        // step
// Events of the check-in for several rooms: reloads the list of rooms, and passes the guest that is now shown.
inline constexpr CommonEvent<> MASTER_QUICK_REFRESH_DETAIL_LIST{"refreshMasterQuickDetailList"};
inline constexpr CommonEvent<std::optional<FMasterDto>> MASTER_QUICK_CURRENT_DTO_CHANGED{
    "masterQuickCurrentDtoChanged"};
// Passes "T" if the guest can check out late.
inline constexpr CommonEvent<QString> COMPANY_DELAY_CHECKOUT{"company_delay_checkout"};

// Events for folios, receivables and members' cards. DATAGRID_REFRESH passes the ids of the lines to select after the
// refresh.
inline constexpr CommonEvent<QList<Num>> DATAGRID_REFRESH{"dgDataRefresh", AllowsSeveralHandlers};
// Sent after a line was transferred between accounts. The argument is the id of the account to open.
inline constexpr CommonEvent<Num> OPEN_ACCOUNT_OF_TRANSFER{"openMe"};
// Passes the criteria for the entries to select.
inline constexpr CommonEvent<ReceivableEntryFilter> SELECT_AR_ENTRIES{"arAccountSel"};
inline constexpr CommonEvent<> ARMASTERREFRESH{"armasterfresh"};                     // reloads the receivable account
inline constexpr CommonEvent<ArAccountDto> ARACCOUNTDTOCHANGE{"araccountdtochange"}; // the account to show
inline constexpr CommonEvent<> CARD_REFRESH{"Card_Account_list_refresh"};            // reloads the member cards

} // namespace EventTypes
