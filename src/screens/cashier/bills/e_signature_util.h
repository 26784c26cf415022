#pragma once

#include "device/commands.h"
#include "device/device_channel.h"
#include "hotel/bill/signature.h"

// The signature pad: shows a bill to the guest, who signs on it, and then the signed bill until it is closed. It takes
// the bill as a file of a folder that the device gateway reaches too; nothing stays there.
class ESignatureUtil : public QObject
{
    Q_OBJECT

public:
    static ESignatureUtil &getInstance();

    // One bill at a time: while a guest is signing, the user decides whether to begin anew.
    void wacomSignature(const ReportDocument &bill, const SignAnchor &anchor);
    // Takes the bill off the pad, signed or not.
    void closePdfView();

Q_SIGNALS:
    void finish(); // the hotel has the signature, and keeps the bill for everybody who lives in the room
    void stop();   // it hasn't, and the pad may still show the bill

private:
    ESignatureUtil();
    void startSigning(const ReportDocument &bill, const SignAnchor &anchor);
    void showOnPad(const QString &fileName, const QString &command);
    void handleCapture(const DeviceReply &reply);
    void reportFailure(const QString &text, const QString &title);
    void storeSignedBill();

    ReportDocument bill;
    SignAnchor anchor;
    QPointer<DeviceChannel> pad;
    bool isSigning = false, isStoring = false, isOnPad = false;
    QString billType;                        // "register" or "account"
    std::unique_ptr<QObject> requestContext; // what is asked for one signature ends with the next one
};
