#pragma once

#include <QDateTime>

// Who speaks to the encoder, which answers each of them with fields of its own.
enum class EncoderLink {
    Gateway,      // the device gateway
    Direct,       // this program itself
    StaffGateway, // the gateway, for cards of the staff
};

// What the encoder has done.
struct EncoderReply
{
    enum Operation { Unknown, Write, Read, Cancel };

    Operation operation = Unknown;
    bool isDone = false;
    bool hasReply = true;
    bool isOutcomeUnknown = false; // the card may be written all the same
    QString reason;                // why it isn't done, for the user

    QString lockNo, lotNo, cardNo;
    QString physicalNo, stay, uniqueFlag; // whose card it is
    QDateTime begin, end;
    QString remark;
    QString kind; // of a card of the staff

    // The guest's card that was on it before.
    QString oldUniqueFlag;
    QDateTime oldBegin, oldEnd;

    bool identifiesCard() const { return !(physicalNo + stay + uniqueFlag).isEmpty(); }

    static EncoderReply parse(const QString &text, EncoderLink link);
    static EncoderReply noReply(const QString &reason);
};
