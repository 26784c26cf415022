#pragma once

#include "ui/panels/dialog.h"

class QLabel;
class QrPane;
struct QRCodeRSDto;
struct VyFansPolling;

// Actions for the user's phone: link it for the login, log in to the hotel's mobile app, or download that app.
class UserPhoneActionsPanel : public CalloutPanel
{
    Q_OBJECT

public:
    explicit UserPhoneActionsPanel(QWidget *owner = nullptr);
};

// Links the user to an account of the messaging platform. The user scans a QR code with the phone for this.
class MessagingAccountLinkWindow : public AbstractWnd
{
    Q_OBJECT

public:
    MessagingAccountLinkWindow();
    void opened() override;
    void closed() override;
    // If the user has no linked account, shows a notice that offers to link one.
    static void checkPopFirst();

private:
    void showTextsOfCode(const QRCodeRSDto &qrCode);
    void fetchLinkStatus(const QRCodeRSDto &qrCode);
    void handleLinkStatus(const std::optional<VyFansPolling> &status);
    void showErrorInsteadOfCode(const char *textKey);

    QrPane *qrPane;
    QLabel *promptMsg; // a text that the server sends with the QR code
};
