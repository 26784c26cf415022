#pragma once

#include "base/callback.h"

#include <QVariant>

class Popup;
class QWidget;

// The account whose charges the hotel invoices to a guest or company.
struct AccountToInvoice
{
    QString accntType;   // one of the constants in AccntType
    QString accnt;       // the account's number; "0" for the bills of an outlet, such as a restaurant
    QString filterSql{}; // SQL condition for the charges of a folio; if empty, all of its charges can be invoiced
};

// Functions that open windows for the main window. The windows belong to the screens, on which the main window must not
// depend, so setMainWindowDependencies() in screens/screens.cpp sets these functions. If one isn't set, its button is
// hidden, and its keyboard shortcut shows a message.
struct MainWindowDependencies
{
    // Opens a panel next to a button of the top bar.
    using OpenPanelNextToButton = std::function<void(QWidget *button)>;
    struct LatestVersion
    {
        QString description, url; // of the latest version; empty until it was fetched
    };
    std::function<QWidget *()> createQuickSearch;    // the search field in the top bar
    OpenPanelNextToButton openUnfinishedRecords;     // the tray, a list of unfinished stays
    OpenPanelNextToButton openEndingDayUses;         // guests who stay by the hour and have to leave soon
    OpenPanelNextToButton openUserPhoneActionsPanel; // links the user's phone, or logs them in to the mobile app
    OpenPanelNextToButton openUserInfo, openPasswordChange;
    std::function<bool()> hasUnsavedWork; // whether the tray contains records that aren't saved on the server
    std::function<LatestVersion()> latestVersion;
    // The hotel's scrolling announcements. EventTypes::MARQUEE shows and hides them.
    std::function<QWidget *()> createMarquee;

    std::function<void()> openLockWindow; // shows the lock window when the session is lost
    std::function<void()> checkVersion;   // called periodically; fetches latestVersion(), and informs the user of it

    // These functions return the window that they open.
    std::function<Popup *()> readDoorCard; // opens the small door-card window and reads the card on the encoder
    // `purpose` is what the current screen does with the member: "use" (as the guest), "account" (for the payment) or
    // "list" (nothing). `picked` gets the name of the action that the user has chosen, and the member's card.
    std::function<Popup *(const QString &purpose, Callback<QString, QVariant> picked)> openMemberSearch;
    // Creates incorrect reports of the night audit again: those that the user selects, or all of them.
    std::function<Popup *(bool letsUserChooseReports)> openReportRebuild;

    std::function<void(const AccountToInvoice &account)> openInvoiceRequestForm;
};

extern MainWindowDependencies mainWindowDependencies;

// Informs the user that this version lacks a feature. `caption` is the text key of the feature's name.
void showMissingFeatureMessage(const QString &caption);
