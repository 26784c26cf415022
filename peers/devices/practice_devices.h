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
    //
    // Commands for all devices:
    // - "works": the device works again.
    // - "fail": the device reports an error.
    // - "off": the device is switched off.
    // - "stall": the device doesn't reply.
    // - "close": the device closes the connection.
    // - "empty": the device replies without data.
    // - "halves": the reply comes in two parts.
    // - "lose": the device executes the command, but the reply is lost.
    // - "slow": the reply is only sent after the command "done".
    //
    // Commands for single devices:
    // - "card": puts a blank card on the door card encoder. "card,0301,..." puts the card of a room on it.
    // - "full": the encoder reports that the card is full.
    // - "wrong": the encoder writes cards for room 808.
    // - "lay": puts the next document on the scanner, which then sends its data.
    // - "blind": the scanner sends no photos.
    // - "file,/folder/name": the signature pad returns this file instead of an image.
    // - "card,6222...": the next guest pays with this bank card.
    // - "says,1,250.00": the card terminal reports this amount.
    // - "pin": the connection is lost while the guest types the PIN. "done" completes the payment.
    bool setSimulatedState(const QString &channel, const QString &command);

    // The commands received so far, without the length prefix: "206|20".
    QStringList receivedCommands;

private:
    using MessageFields = QStringList;
    void replyToCommand(QTcpSocket *socket, const QString &text);
    MessageFields createReply(const QString &channel, const MessageFields &fields);
    void sendReply(QTcpSocket *socket, const QString &channel, const QByteArray &bytes);
    MessageFields executeCommand(const MessageFields &channelAndFields);
    MessageFields printDocument(const MessageFields &fields);
    MessageFields handleDoorCardCommand(const MessageFields &fields);
    MessageFields writeGuestDoorCard(const MessageFields &fields);
    MessageFields handleMemberCardCommand(const MessageFields &fields);
    MessageFields handleCardPaymentCommand(const MessageFields &fields);
    MessageFields scanDocument(const MessageFields &fields);
    MessageFields handlePoliceSystemCommand(const MessageFields &fields);
    QString saveOutputFile(const QString &name, const QByteArray &content);

    QString outputFolder;
    QHash<QString, QString> simulatedStates;
    // By channel. They run when a test sets the channel's simulated state to "done".
    QHash<QString, QList<std::function<void()>>> delayedActions;
    // `Lot` is the lot number of the card, and `Mark` a text by which the hotel finds the card later.
    enum DoorCardField { Lock, Begin, End, Lot, CardNumber, Stay, Mark };
    MessageFields doorCard; // the values in the order of DoorCardField; empty for a blank card
    QString memberCardContent, insertedBankCard = "6222000011112222";
    // The results of earlier payments, by the operation number of the terminal.
    QHash<QString, MessageFields> paymentsByOperationNumber;
    QPointer<QTcpSocket> scannerConnection; // connection over which the scanner reports new documents without a request
    int currentDocumentIndex = 0;           // index of the document on the scanner
    int savedFileCount = 0;
};
