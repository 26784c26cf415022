#pragma once

#include "base/callback.h"

#include <QVariant>

class Popup;
class QWidget;

struct InvoiceAccount
{
    QString accntType; // "FO" for a stay
    QString accnt, filterSql;
};

// What the main window opens but screens make. connectWindows() in screens/screens.cpp names each of them. What has no
// screen yet has no button either, and a short key says so.
struct WindowHooks
{
    // In the top bar; panels open beside the button that was pressed.
    using OpenPanelAt = std::function<void(QWidget *button)>;
    struct Version
    {
        QString description, url; // of the latest one, empty until the server was asked
    };
    std::function<QWidget *()> quickSearch;
    OpenPanelAt tray, dayUse, staffLink, userInfo, changePassword;
    std::function<bool()> hasUnsavedWork; // the tray
    std::function<Version()> latestVersion;
    std::function<QWidget *()> marquee; // below the bar, while EventTypes::MARQUEE says so

    std::function<void()> lock;         // over everything, when the session is lost
    std::function<void()> checkVersion; // now and then, without a word while there is none

    // These answer the window, in which their short key works as well.
    std::function<Popup *()> readDoorCard; // opens the compact form unless it is open, and reads the card
    std::function<Popup *(const QString &use, Callback<QString, QVariant> picked)> findMember; // action and card
    std::function<Popup *(bool choose)> rebuildReports;

    std::function<void(const InvoiceAccount &account)> invoice;
};

extern WindowHooks windowHooks;

// Tells that this version hasn't got what was asked for, by the key of its name.
void showMissingFeature(const QString &caption);
