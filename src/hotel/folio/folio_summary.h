#pragma once

#include "base/text/string_utils.h"
#include "hotel/folio/folio.h"

// What was taken in advance for a stay, or for the rooms linked with it, as the server packs it:
// "deposits,count,pre-authorisations,count,balance,consumption".
struct FolioSummary
{
    Money deposit = 0, preAuth = 0, balance = 0, consumption = 0;
    int deposits = 0, preAuths = 0;

    static FolioSummary of(const QString &packed);
    Money balanceLessPreAuth() const { return balance - preAuth; }
    // Another deposit, or an amount that a card holds.
    void add(Money amount, bool isHeld)
    {
        (isHeld ? preAuth : deposit) += amount;
        ++(isHeld ? preAuths : deposits);
        if (!isHeld)
            balance -= amount;
    }
};

// Large amounts lose their cents so that they fit.
QString shortAmount(Money amount);

// What some lines of a folio come to.
struct FolioTotals
{
    int lines = 0, charges = 0, payments = 0;
    Money charge = 0, pay = 0;

    static FolioTotals of(const QList<AccountTransRmDto> &lines);
    static FolioTotals ofRooms(const QVariantList &rooms);
    Money balance() const { return charge - pay; }
};

// A folio by room or by transaction code: a row for each, in their order, with the number of its lines in `taRemark`.
QVariantList folioByRoom(const QList<AccountTransRmDto> &lines);
QVariantList folioByCode(const QList<AccountTransRmDto> &lines);
// The rooms of a whole reservation, each with the sums that the hotel has for it. Their lines come when one is opened.
QVariantList reservationFolios(const QVariantList &rooms);
bool isNotLoaded(const QVariant &room);
// A room with its lines, which are also added to the others.
QVariant addRoomLines(QVariantMap room, const QVariantList &answer, QList<AccountTransRmDto> &lines);
// The lines behind rows that were chosen in any of these lists, each once and in the order of the folio: a row of a
// group stands for its lines.
QList<AccountTransRmDto> selectedLines(const QList<AccountTransRmDto> &lines, const QVariantList &rows);
// "B77;" for settled lines, "LT801;" for transferred ones
QString folioFlags(const QVariant &line);
// "2026-12-24 18:10  406.00"
QString settlementText(const QVariant &settlement);

// What a card terminal wrote into the remark of a line, which a refund needs, and what people remark behind it.
struct LineRemark
{
    QString terminalText, userText;

    static LineRemark of(const QString &taRemark);
    QString fullText() const;
    // What is typed, as screens show it, and the whole with what somebody made of that.
    QString maskedText() const { return maskNumbers(userText); }
    QString withEditedText(const QString &shown) const
    {
        return LineRemark{terminalText, restoreMaskedNumbers(shown, userText)}.fullText();
    }
};
// All of it in short.
QString displayRemark(const QVariant &line);
