#pragma once

#include "base/text/string_utils.h"
#include "hotel/folio/folio.h"

// Sums of a guest's account, or of the accounts of all linked rooms. The server sends them as a string:
// "deposits,count,pre-authorisations,count,balance,consumption". The balance is what the guest still owes.
struct FolioSummary
{
    Money deposit = 0, preAuth = 0, balance = 0, consumption = 0;
    int depositCount = 0, preAuthCount = 0;

    static FolioSummary parse(const QString &sums);
    Money balanceLessPreAuth() const { return balance - preAuth; }
    void addPayment(Money amount, bool isOnlyReserved) // reserved on a card, but not charged
    {
        if (isOnlyReserved) {
            preAuth += amount;
            ++preAuthCount;
        } else {
            deposit += amount;
            ++depositCount;
            balance -= amount;
        }
    }
};

// Returns the amount as a text. The cents of large amounts are omitted to save space.
QString amountTextRoundedIfLarge(Money amount);

struct FolioLineTotals
{
    int lineCount = 0, chargeCount = 0, paymentCount = 0;
    Money charge = 0, pay = 0;

    static FolioLineTotals sumOfLines(const QList<AccountTransRmDto> &lines);
    static FolioLineTotals sumOfRooms(const QVariantList &rooms);
    Money balance() const { return charge - pay; }
};

// Return a row with the sums of each room or transaction code. Its `taRemark` is the number of account lines. The rows
// of groupLinesByCode() also have these lines as children.
QVariantList groupLinesByRoom(const QList<AccountTransRmDto> &lines);
QVariantList groupLinesByCode(const QList<AccountTransRmDto> &lines);
// Returns a row for each room of a reservation, with its sums. The lines of a room are only fetched when the user
// expands its row.
QVariantList createRoomSumRows(const QVariantList &rooms);
bool hasUnfetchedLines(const QVariant &room);
// Returns the row of a room with its lines from the server's reply as children. Also appends them to `linesOfAllRooms`.
QVariant createRoomRowWithLines(QVariantMap room, const QVariantList &reply, QList<AccountTransRmDto> &linesOfAllRooms);
// Returns the account lines for the rows that the user has selected in one of these lists. If the row of a group is
// selected, all of its lines are returned. The order is that of `lines`.
QList<AccountTransRmDto> findSelectedLines(const QList<AccountTransRmDto> &lines, const QVariantList &rows);
// Returns short marks for a line, such as "B77;" if it belongs to the settlement 77, or "TO801;" if it was transferred
// to room 801. Their letters are the codes of Account::closeFlag, `actFlag` and `transFlag`.
QString settlementAndTransferMarks(const QVariant &line);
// Returns the time and the amount of a settlement, such as "2026-12-24 18:10  406.00".
QString settlementTimeAndAmount(const QVariant &settlement);

// The remark of an account line. For card payments, it begins with a text from the card terminal, which is needed for
// refunds. The user's own text follows.
struct LineRemark
{
    QString terminalText, userText;

    static LineRemark parse(const QString &taRemark);
    QString fullText() const;
    // The user only sees a masked text, in which long numbers are hidden. fullTextAfterEdit() restores these numbers
    // after the user has edited the masked text, and returns the full remark.
    QString maskedText() const { return maskCardAndIdNumbers(userText); }
    QString fullTextAfterEdit(const QString &shown) const
    {
        return LineRemark{terminalText, restoreMaskedNumbers(shown, userText)}.fullText();
    }
};
// Returns the reason and the remark of a line as they are shown to the user.
QString lineReasonAndRemarkText(const QVariant &line);
