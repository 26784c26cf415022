#pragma once

#include <QString>

// What stands on a member card, as the provider of the hotel's cards writes it.
struct MemberCardData
{
    QString cardNo;           // or the server knows the card by its inner number
    QString innerCardNo, crc; // with which it is checked then
    const char *errorKey = nullptr;

    // The provider is the setting of the hotel, the group that of the login.
    static MemberCardData parse(const QString &provider, const QString &text, const QString &groupCode);
};
