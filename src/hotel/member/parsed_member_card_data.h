#pragma once

#include <QString>

// Data from a member card, in the format of the hotel's card provider.
struct ParsedMemberCardData
{
    QString cardNo;           // only set if the card contains no internal number
    QString innerCardNo, crc; // internal number, and the checksum that the server compares
    const char *errorTextKey = nullptr;

    static ParsedMemberCardData parse(const QString &provider, const QString &text, const QString &groupCode);
};
