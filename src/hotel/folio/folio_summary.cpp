#include "hotel/folio/folio_summary.h"

#include "base/text/language.h"
#include "local/codes/code_table_cache.h"
#include "local/language_util.h"

#include <QRegularExpression>

// `sums` contains the deposits, their number, the pre-authorisations, their number, the balance and the consumption:
// "300.00,2,500.00,1,-120.50,179.50".
FolioSummary FolioSummary::parse(const QString &sums)
{
    const auto fields = sums.split(u',');
    const auto amountAt = [&](int i) {
        constexpr int decimals = 2;
        return Money::ofCents(parseScaledDecimal(fields.value(i).trimmed(), decimals).value_or(0));
    };
    const auto countAt = [&](int i) { return fields.value(i).toDouble(); };
    return {.deposit = amountAt(0),
            .preAuth = amountAt(2),
            .balance = amountAt(4),
            .consumption = amountAt(5),
            .depositCount = int(countAt(1)),
            .preAuthCount = int(countAt(3))};
}

QString amountTextRoundedIfLarge(Money amount)
{
    const Money largestAmountWithCents = 999999;
    if (std::abs(amount.cents()) <= largestAmountWithCents.cents())
        return (amount + Money(0)).toString(); // "0.00" if the amount is unset
    return QString::number(std::llround(amount.toDouble()));
}

FolioLineTotals FolioLineTotals::sumOfLines(const QList<AccountTransRmDto> &lines)
{
    FolioLineTotals totals;
    totals.lineCount = int(lines.size());
    for (const auto &line : lines) {
        if (line.isPayment()) {
            ++totals.paymentCount;
            totals.pay += line.pay;
        } else {
            ++totals.chargeCount;
            totals.charge += line.charge;
        }
    }
    return totals;
}

// `rooms` are the rows of createRoomSumRows(), in which the sums are Money.
FolioLineTotals FolioLineTotals::sumOfRooms(const QVariantList &rooms)
{
    FolioLineTotals totals;
    for (const auto &room : rooms) {
        totals.chargeCount += value(room, "chargeNum").toInt();
        totals.paymentCount += value(room, "payNum").toInt();
        totals.charge += value(room, "charge").value<Money>();
        totals.pay += value(room, "pay").value<Money>();
    }
    totals.lineCount = totals.chargeCount + totals.paymentCount;
    return totals;
}

namespace {

enum class GroupKey { Room, TransactionCode };

// Returns a row for each room or transaction code, with the sums and the ids of its lines. The row of a transaction
// code also has the lines as its children.
QVariantList groupLines(const QList<AccountTransRmDto> &lines, GroupKey key)
{
    const auto field = key == GroupKey::Room ? &AccountTransRmDto::rmno : &AccountTransRmDto::taCode;
    std::map<QString, QList<AccountTransRmDto>> groups;
    for (const auto &line : lines)
        groups[(line.*field).toUpper()].append(line); // ignores the case of the code
    QVariantList rows;
    for (const auto &[name, group] : groups) {
        const auto &first = group.first();
        Money charge = 0, pay = 0;
        QVariantList children, ids;
        for (const auto &line : group) {
            ids.append(line.id.toId());
            charge += line.charge;
            pay += line.pay;
            if (key == GroupKey::TransactionCode)
                children.append(QVariant::fromValue(line));
        }
        // "1 line" or "3 lines". In Chinese, lines are counted with the word for "pen".
        const auto lineCountText =
            group.size() == 1 ? Language::text("one_pan") : QString::number(group.size()) + Language::text("pen");
        QVariantMap row{{"id", "group " + name}, // identifies the row in the list
                        {"lines", ids},
                        {"arrangeCode", first.arrangeCode},
                        {"charge", QVariant::fromValue(charge)},
                        {"pay", QVariant::fromValue(pay)},
                        {"taRemark", lineCountText}}; // shown in the column of the remarks
        if (key == GroupKey::Room) {
            row.insert("rmno", first.rmno);
        } else {
            row.insert("taCode", first.taCode);
            row.insert("taDescript", first.taDescript);
            row.insert("taDescriptEn", first.taDescriptEn);
            row.insert("children", children);
        }
        rows.append(row);
    }
    return rows;
}

} // namespace

QVariantList groupLinesByRoom(const QList<AccountTransRmDto> &lines) { return groupLines(lines, GroupKey::Room); }

QVariantList groupLinesByCode(const QList<AccountTransRmDto> &lines)
{
    return groupLines(lines, GroupKey::TransactionCode);
}

QVariantList createRoomSumRows(const QVariantList &rooms)
{
    QVariantList rows;
    for (const auto &room : rooms) {
        auto row = toMap(room);
        row["id"] = "room " + row["rmno"].toString(); // identifies the row in the list
        for (const auto *sum : {"charge", "pay"})
            row[sum] = QVariant::fromValue(Money(value(room, sum).toDouble()));
        rows.append(row);
    }
    return rows;
}

bool hasUnfetchedLines(const QVariant &room)
{
    // Until the lines are loaded, the room's row has a placeholder as its only child.
    const auto firstChild = value(room, "children").toList().value(0);
    return value(firstChild, "id").toString() == u"Loading";
}

QVariant createRoomRowWithLines(QVariantMap room, const QVariantList &reply, QList<AccountTransRmDto> &linesOfAllRooms)
{
    QVariantList children, ids;
    for (const auto &row : reply) {
        auto line = toRecord<AccountTransRmDto>(value(row, "account"));
        line.rmno = room["rmno"].toString();
        linesOfAllRooms.append(line);
        children.append(QVariant::fromValue(line));
        ids.append(line.id.toId());
    }
    room["children"] = children;
    room["lines"] = ids;
    return room;
}

QList<AccountTransRmDto> findSelectedLines(const QList<AccountTransRmDto> &lines, const QVariantList &rows)
{
    QSet<qint64> selectedIds;
    for (const auto &row : rows) {
        const auto lineIdsOfGroup = value(row, "lines").toList();
        for (const auto &id : lineIdsOfGroup)
            selectedIds.insert(id.toLongLong());
        const bool isSingleLine = lineIdsOfGroup.isEmpty();
        if (isSingleLine)
            selectedIds.insert(value(row, "id").value<Num>().toId());
    }
    QList<AccountTransRmDto> selectedLines;
    std::copy_if(lines.begin(), lines.end(), std::back_inserter(selectedLines),
                 [&](const AccountTransRmDto &line) { return selectedIds.contains(line.id.toId()); });
    return selectedLines;
}

QString settlementAndTransferMarks(const QVariant &line)
{
    const auto fieldText = [&](const char *field) { return value(line, field).toString(); };
    QString marks;
    const auto closeFlag = fieldText("closeFlag"), action = fieldText("actFlag");
    if (closeFlag == Account::Settled)
        marks += closeFlag + fieldText("closeId") + ';';
    else if (closeFlag == Account::CancelledOut)
        marks += action + fieldText("closeId") + ';'; // the action says why: "CO77;" was reversed
    const bool isTransferred = !fieldText("transFlag").isEmpty() && value(line, "transAccnt").toDouble() > 0;
    // The letter after Account::Transferred says what the mark shows: the other room ("T" or "L"), or the other
    // account.
    const bool isBetweenRooms = action == u"LT" || action == u"LL", isBetweenAccounts = action == u"LA";
    if (isTransferred && isBetweenRooms)
        marks += fieldText("transFlag") + fieldText("transRmno") + ';';
    else if (isTransferred && isBetweenAccounts)
        marks += fieldText("transFlag") + fieldText("transAccnt") + ';';
    return marks;
}

QString settlementTimeAndAmount(const QVariant &settlement)
{
    const auto settledAt = value(settlement, "genDate").toDateTime().toString(QStringLiteral("yyyy-MM-dd HH:mm"));
    return (settledAt + "  " + Money(value(settlement, "charge").toDouble()).toString()).trimmed();
}

// Matches the part of a remark that contains the data of a card terminal, such as
// "A:6222****2222;0115;240115000001;;;G;2712;;80.00;20240115". Captures the numbers of the card and the transaction.
// The last two fields, amount and date, may be missing.
static const auto cardRemarkPattern =
    QStringLiteral("A:([^;]*);[^;]*;([^;]*);[^;]*;[^;]*;[^;]*;[^;]*;(?:;[\\d.]*;\\d*)?");

LineRemark LineRemark::parse(const QString &taRemark)
{
    // The Chinese text stands for a captured pre-authorisation. It is followed by the card number and the amount.
    static const QRegularExpression terminalPattern("^(?:" + cardRemarkPattern + "|预授权确认；[^；]*；[^；]*；)");
    const auto terminal = terminalPattern.match(taRemark).captured();
    auto userText = taRemark.mid(terminal.size());
    const bool hasSeparator = terminal.startsWith(u'A') && userText.startsWith(u';');
    if (hasSeparator)
        userText.remove(0, 1);
    return {terminal, userText};
}

QString LineRemark::fullText() const
{
    const bool needsSeparator = terminalText.startsWith(u'A') && !userText.isEmpty();
    return terminalText + (needsSeparator ? ";" : "") + userText;
}

// Returns the text for a reason. Usually it is a code, but for reversed lines, the user can enter any text.
static QString reasonText(const QString &reason)
{
    const auto reasonCode = reason.isEmpty() ? std::nullopt : findCodeRowByCondition<CodeReason>("code = ?", {reason});
    return reasonCode ? LanguageUtil::localizedName(reasonCode->descript, reasonCode->descriptEn) : reason;
}

// Returns the reason and the remark of a line as they are shown to the user. From the data of a card terminal, only the
// numbers of the card and of the transaction are included.
QString lineReasonAndRemarkText(const QVariant &line)
{
    static const QRegularExpression terminalPattern(cardRemarkPattern + "[; ]?");
    QStringList texts{
        reasonText(value(line, "reason").toString()),
        value(line, "taRemark").toString().replace(terminalPattern, QStringLiteral("\\1 \\2 ")).trimmed()};
    texts.removeAll(QString());
    return maskCardAndIdNumbers(texts.join(QStringLiteral(" · ")));
}
