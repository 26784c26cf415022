#pragma once

#include <QString>

// Data from a member card, in the format of the hotel's card provider.
struct ParsedMemberCardData
{
    QString cardNo;           // empty if the card only has an inner number
    QString innerCardNo, crc; // inner number, and the checksum that the server compares
    const char *errorTextKey = nullptr;

    static ParsedMemberCardData parse(const QString &provider, const QString &text, const QString &groupCode);
};
