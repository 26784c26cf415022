#pragma once

#include <QDateTime>

// How this program is connected to the device that writes door cards. Its replies have different fields for each kind
// of connection.
enum class EncoderLink {
    Gateway,
    WithoutGateway,   // without the device gateway
    StaffCardGateway, // through the device gateway, for staff cards
};

// The encoder's reply to a command. Fields that it hasn't reported are empty.
struct EncoderReply
{
    enum Operation { Unknown, WriteCard, ReadCard, CancelCard };

    Operation operation = Unknown;
    bool isDone = false;           // the encoder has carried out the command
    bool hasReply = true;          // false after a timeout, or if the command couldn't be sent
    bool isOutcomeUnknown = false; // there was no clear reply, so the card may have been written
    QString errorText;             // error text for the user

    QString lockNo;
    QString lotNo; // a new card and its copies have the same lot number
    QString cardNo;
    // Identify the card: its own number, the id of the stay, and a mark that was written on it.
    QString physicalNo, stay, uniqueFlag;
    QDateTime begin, end;
    QString remark;
    QString staffCardKind;

    // Data of the guest's card that was overwritten, if any.
    QString overwrittenCardId;
    QDateTime overwrittenCardValidFrom, overwrittenCardValidUntil;

    bool identifiesCard() const { return !(physicalNo + stay + uniqueFlag).isEmpty(); }

    static EncoderReply parse(const QString &text, EncoderLink link);
    static EncoderReply noReply(const QString &reason);
};
