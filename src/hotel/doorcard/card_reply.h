#pragma once

#include <QDateTime>

// Who speaks to the encoder, which answers each of them with fields of its own.
enum class EncoderLink {
    Gateway, // the device gateway
    Direct,  // this program itself
    Special, // the gateway, for cards of the staff
};

// What the encoder has done.
struct CardReply
{
    enum Operation { Unknown, Write, Read, Cancel };

    Operation operation = Unknown;
    bool isDone = false;
    bool isAnswered = true;
    bool isInDoubt = false; // the card may be written all the same
    QString reason;         // why it isn't done, for the user

    QString lockNo, lotNo, cardNo;
    QString physicalNo, stay, mark; // whose card it is
    QDateTime begin, end;
    QString remark;
    QString kind; // of a card of the staff

    // The guest's card that was on it before.
    QString oldMark;
    QDateTime oldBegin, oldEnd;

    bool namesCard() const { return !(physicalNo + stay + mark).isEmpty(); }

    static CardReply of(const QString &text, EncoderLink link);
    static CardReply noAnswer(const QString &reason);
};
