#pragma once

#include "device/frames.h"

#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>

// The devices of a front desk behind a gateway of their own: a card lies on the encoder and on the reader, a document
// on the scanner, and what is printed or reported becomes a file.
class PracticeDevices : public QTcpServer
{
public:
    explicit PracticeDevices(const QString &folder);

    // Makes the device behind a channel fail, be off, stall, answer in halves, close the connection, or lose it when
    // the work is done: a word of `troubles`. Programs ask for it with the text "tell|206|stall". A slow one
    // answers when it is told that it is "done", and the wrong encoder writes for room 808. With "pin" the line is lost
    // while the guest still types, who confirms when it is "done". "card" lays a blank card on
    // it, "card,0301,..." another one, and "lay" the next document on the scanner, which tells of it. At the terminal
    // "card,6222..." is the next guest's, and "says,1,250.00" the amount that it answers.
    bool setSimulatedState(const QString &channel, const QString &trouble);

    // What came in, without the length: "206|20".
    QStringList receivedCommands;

private:
    using Fields = QStringList;
    void handleCommand(QTcpSocket *socket, const QString &text);
    Fields execute(const Fields &fields);
    Fields print(const Fields &fields);
    Fields encodeDoorCard(const Fields &fields);
    Fields encodeMemberCard(const Fields &fields);
    Fields payByCard(const Fields &fields);
    Fields scan(const Fields &fields);
    Fields handlePoliceCommand(const Fields &fields);
    QString savePrint(const QString &name, const QByteArray &content);

    QString folder;
    QHash<QString, QString> simulatedStates;
    QHash<QString, QList<std::function<void()>>> delayedReplies; // what is still to be answered
    Fields doorCard; // lock number, begin, end, lot, card number, stay, mark; empty: a blank card
    QString memberCard, insertedBankCard = "6222000011112222";
    QHash<QString, Fields> paymentsByOperation; // at the card terminal, by the number of the operation
    QPointer<QTcpSocket> scanner;               // tells by itself what is laid down
    int currentDocument = 0;                    // the one on the scanner
    int fileCount = 0;
};
