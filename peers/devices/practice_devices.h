#pragma once

#include "device/frames.h"

#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

// Simulates the devices of a front desk behind their gateway. There is always a card on the encoder and on the card
// reader, and a document on the scanner. Printed pages and reports to the police are saved as files.
class PracticeDevices : public QTcpServer
{
public:
    explicit PracticeDevices(const QString &folder);

    // Simulates a fault of the device behind a channel, or an action of a user at the device. Returns false if
    // `command` is unknown. Other programs send it as a text such as "tell|206|stall".
    // - "works": the device works again.
    // - "fail", "off", "stall", "close": the device reports an error, is switched off, doesn't reply, or closes the
    // connection.
    // - "halves", "lose", "slow": the reply comes in two parts, is lost after the device has executed the command, or
    // is sent after the command "done".
    // - "pin": the connection is lost while the guest types the PIN. "done" completes the payment.
    // - "card", "card,0301,...": puts a blank card or the card of a room on the encoder.
    // - "full", "wrong": the encoder reports that the card is full, or writes cards for room 808.
    // - "lay": puts the next document on the scanner, which then sends its data.
    // - "blind": the scanner sends no photos.
    // - "card,6222...", "says,1,250.00": the bank card of the next guest, and the amount that the card terminal
    // reports.
    bool setSimulatedState(const QString &channel, const QString &command);

    // The commands received so far, without the length prefix: "206|20".
    QStringList receivedCommands;

private:
    using MessageFields = QStringList;
    void replyToCommand(QTcpSocket *socket, const QString &text);
    MessageFields executeCommand(const MessageFields &fields);
    MessageFields printDocument(const MessageFields &fields);
    MessageFields handleDoorCardCommand(const MessageFields &fields);
    MessageFields handleMemberCardCommand(const MessageFields &fields);
    MessageFields handleCardPaymentCommand(const MessageFields &fields);
    MessageFields scanDocument(const MessageFields &fields);
    MessageFields handlePoliceSystemCommand(const MessageFields &fields);
    QString saveOutputFile(const QString &name, const QByteArray &content);

    QString outputFolder;
    QHash<QString, QString> simulatedStates;
    QHash<QString, QList<std::function<void()>>>
        delayedReplies;     // by channel; run when a test sets the channel's simulated state to "done"
    MessageFields doorCard; // lock number, begin, end, lot, card number, stay, mark; empty for a blank card
    QString memberCardContent, insertedBankCard = "6222000011112222";
    QHash<QString, MessageFields>
        paymentsByOperationNumber;          // results of earlier payments, by the operation number of the terminal
    QPointer<QTcpSocket> scannerConnection; // connection over which the scanner reports new documents without a request
    int currentDocumentIndex = 0;           // index of the document on the scanner
    int savedFileCount = 0;
};
