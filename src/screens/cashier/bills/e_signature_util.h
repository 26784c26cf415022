#pragma once

#include "device/commands.h"
#include "device/device_channel.h"
#include "hotel/bill/signature.h"

class TheAlert;

// Shows a message with the buttons "OK" and "Sign again", and passes on whether the user pressed "Sign again". Esc does
// the same as "OK", because it mustn't interrupt the guest.
TheAlert *offerToSignAgain(const QString &message, const Callback<bool> &answered);

// Lets a guest sign a bill on the signature pad. Afterwards, the pad displays the signed bill until the user closes it.
// The pad reads the bill from a folder shared with the device gateway. The files in this folder are deleted afterwards.
class ESignatureUtil : public QObject
{
    Q_OBJECT

public:
    static ESignatureUtil &getInstance();

    // If a guest is still signing another bill, asks the user whether to start again.
    void wacomSignature(const BillOrReportRequest &newBill, const SignaturePlaceholderParameters &newPlaceholder);
    // Removes the bill from the pad, whether or not it was signed.
    void closePdfView();

Q_SIGNALS:
    void signatureStored(); // the server has the signature, and stores the bill for all guests of the room
    void signingFailed();   // signing has failed; the pad may still display the bill

private:
    ESignatureUtil();
    void startSigning(const BillOrReportRequest &newBill, const SignaturePlaceholderParameters &newPlaceholder);
    void fetchBillAndSendToPad(const QString &fileName, const QString &operation); // one of SignaturePadOperation
    void handleSignatureReply(const DeviceReply &reply);
    void storeSignatureImage(const QByteArray &signatureImage);
    void finishSigning();
    void endSigningWithError(const QString &text, const QString &title);
    void storeSignedBill(BillOrReportRequest bill, const SignaturePlaceholderParameters &placeholder);

    BillOrReportRequest billToSign;
    SignaturePlaceholderParameters signaturePlaceholderParameters; // the place on `billToSign` for the signature
    QPointer<DeviceChannel> padChannel;
    bool isSigning = false;          // from the start until the server has stored the signature
    bool isStoringSignature = false; // the guest has signed, but the server hasn't replied yet
    bool isBillOnPad = false;        // signed or not
    // "register" after a signed registration form, "account" after a signed account bill. Other bills don't change it.
    QString billType;
    std::unique_ptr<QObject> signingCallbackContext; // a new signature cancels the requests of the previous one
};
