#include "device/commands.h"

#include "base/date_utils.h"
#include "local/options.h"
#include "remote/remote_conn.h"

#include <QJsonDocument>
#include <QJsonObject>

namespace IntSocketUtil {

namespace {

// Kinds of print jobs.
constexpr QLatin1String reportJob{"1"}, billJob{"2"}, fileJob{"3"}, fileWithTextJob{"4"};

// "20240503140500"
QString timeToDigits(const QDateTime &time) { return DateUtils::format(time, QStringLiteral("YYYYMMDDJJNNSS")); }

QString toBase64Lines(const QByteArray &file)
{
    constexpr qsizetype lineLength = 76;
    const auto text = QString::fromLatin1(file.toBase64());
    QString lines;
    for (qsizetype i = 0; i < text.size(); i += lineLength) {
        const auto line = text.mid(i, lineLength);
        lines += line;
        if (line.size() == lineLength) // also the last line, if it is full
            lines += u'\n';
    }
    return lines;
}

// "Fri May 3 14:05:00 GMT+0800 2024"
QString formatDateWithGmtOffset(const QDateTime &date)
{
    const auto local = date.toLocalTime();
    const int offset = local.offsetFromUtc() / 60; // in minutes
    const int hours = std::abs(offset) / 60, minutes = std::abs(offset) % 60;
    const auto zone = QStringLiteral("GMT%1%2%3")
                          .arg(QChar(offset < 0 ? u'-' : u'+'))
                          .arg(hours, 2, 10, QChar(u'0'))
                          .arg(minutes, 2, 10, QChar(u'0'));
    return QLocale::c().toString(local, QStringLiteral("ddd MMM d HH:mm:ss '%1' yyyy").arg(zone));
}

QString parametersToJson(QVariantMap parameters)
{
    if (parameters.isEmpty())
        return QStringLiteral("null");
    for (auto &value : parameters) {
        if (value.metaType() == QMetaType::fromType<QDateTime>()) {
            value = formatDateWithGmtOffset(value.toDateTime());
        } else if (value.metaType() == QMetaType::fromType<Num>()) {
            const auto number = value.value<Num>();
            value = number.hasValue() ? QVariant(number.toDouble()) : QVariant::fromValue(nullptr);
        }
    }
    return QString::fromUtf8(QJsonDocument(QJsonObject::fromVariantMap(parameters)).toJson(QJsonDocument::Compact));
}

// "1" means a new card, and "2" a copy.
QString guestCardKind(const DoorCardData &card) { return card.cardType == u"true" ? "1" : "2"; }

} // namespace

DeviceCommand printReport(const WorkstationAndUser &origin, const BillOrReportRequest &report)
{
    return {PRINT,
            {reportJob, origin.hotelGroupId.toString(), origin.hotelId.toString(), origin.workStationId.toString(),
             origin.userCode, report.code, report.listMetaCode, report.filterSql, parametersToJson(report.parameters),
             RemoteConn::endpoint()}};
}

DeviceCommand printBill(const WorkstationAndUser &origin, const BillOrReportRequest &bill, int copies)
{
    return {PRINT,
            {billJob, origin.hotelGroupId.toString(), origin.hotelId.toString(), origin.workStationId.toString(),
             origin.workStationCode, origin.userCode, bill.printedRecordId, bill.code, bill.listMetaCode,
             bill.filterSql, parametersToJson(bill.parameters), bill.language, QString::number(copies),
             RemoteConn::endpoint()}};
}

DeviceCommand printFile(const QByteArray &file) { return {PRINT, {fileJob, toBase64Lines(file)}}; }

DeviceCommand printFile2(const QString &text, int number, const QByteArray &file)
{
    return {PRINT, {fileWithTextJob, text, QString::number(number), toBase64Lines(file)}};
}

DeviceCommand scanIdCard(const QString &command, int number) { return {SCAN, {command, QString::number(number)}}; }

DeviceCommand scanIdCardPic(const QString &idNo, const QString &command) { return {SCAN, {command, idNo}}; }

DeviceCommand scanPolice(const QString &command, int number) { return {POLICE, {command, QString::number(number)}}; }

DeviceCommand policeInfo(const PoliceReport &report)
{
    const auto &[flag, masterId, name, sex, race, birth, idCode, idNo, division, street, arr, dep, rmno] = report;
    constexpr auto reportGuest = "A";
    return {POLICE,
            {reportGuest, flag, masterId, name, sex, race, birth, idCode, idNo, division, street, arr, dep, rmno}};
}

DeviceCommand memCard(const QString &operation, const QString &data, const QString &text)
{
    if (operation == MemberCardOperation::PrintOnSurface)
        return {MEMCARD, {operation, data, text}};
    const auto cardAccessKey = SysOptionUtil::workstationOrHotelDeviceSetting("membercard_key", "A37C05D9E2B4");
    const QString serialPort = "1", baudRate = "115200", blockOnCard = "4";
    QStringList fields{operation, serialPort, baudRate, blockOnCard, cardAccessKey};
    if (!data.isEmpty())
        fields += data;
    return {MEMCARD, fields};
}

DeviceCommand doorCard(const QString &operation, const DoorCardData &card,
                       const std::optional<StaffDoorCard> &staffCard)
{
    using namespace DoorCardOperation;
    // WriteAndReportOverwritten needs the fields of a guest card even for staff.
    const bool hasGuestCardFields = !staffCard || operation == WriteAndReportOverwritten;
    QStringList fields{operation};
    if (operation != Read && operation != Cancel) {
        fields << card.rmno << card.lockNo << (hasGuestCardFields ? guestCardKind(card) : card.cardType)
               << timeToDigits(card.arr) << timeToDigits(card.dep) << card.name << card.lotno << card.building
               << card.floor;
        const QString unusedField;
        if (hasGuestCardFields)
            fields << card.accnt << unusedField << card.vyRsvNo;
    }
    if (!hasGuestCardFields)
        fields << staffCard->kind << staffCard->port << staffCard->no << staffCard->type;
    return {DOORCARD, fields};
}

DeviceCommand createCommandForDirectEncoder(const QString &operation, const DoorCardData &card)
{
    using namespace DoorCardOperation;
    const bool hasRoomAndLock = !card.rmno.isEmpty() && !card.lockNo.isEmpty();
    if (operation == Cancel && hasRoomAndLock)
        return {DOORCARD, {operation, card.rmno, card.lockNo}};
    if (operation == Read || operation == Cancel)
        return {DOORCARD, {operation}};
    const auto lotNumber = QString::number(card.lotno.toLongLong()); // without leading zeros; 0 if it isn't a number
    return {DOORCARD,
            {operation, card.rmno, card.lockNo, guestCardKind(card), timeToDigits(card.arr), timeToDigits(card.dep),
             card.name, lotNumber, card.building, card.floor, card.accnt, card.extFlag}};
}

DeviceCommand ipdaSignature(const WorkstationAndUser &origin, const BillOrReportRequest &bill)
{
    const auto setting = [](const char *item) {
        const QString valueIfMissing = "config";
        return SysOptionUtil::workstationOrHotelDeviceSetting(item, valueIfMissing);
    };
    return {PADSIGN,
            {origin.userCode, bill.printedRecordId, origin.workStationId.toString(), bill.code, bill.listMetaCode,
             bill.filterSql, bill.language, parametersToJson(bill.parameters), RemoteConn::endpoint(),
             RemoteConn::serverContextUrl() + "fileupload", origin.hotelGroupId.toString(), origin.hotelId.toString(),
             setting("ipadSignature_close"), setting("ipadSignature_page"), setting("signature_size"), "Mivo"}};
}

DeviceCommand wacomSignature(const QString &operation, const WorkstationAndUser &origin, const QString &path)
{
    // The gateway could also create a bill and show it. Here, the document already exists, so it needs only its path.
    // The fields "2" and "T" are the same in all commands.
    const QString billId, billCode, listMetaCode, filterSql, language, content;
    const auto parameters = parametersToJson({});
    return {.channel = WACOM,
            .fields = {operation, "2", origin.hotelGroupId.toString(), origin.hotelId.toString(),
                       origin.workStationId.toString(), origin.workStationCode, origin.userCode, billId, billCode,
                       listMetaCode, filterSql, parameters, language, RemoteConn::endpoint(), content, path, "T"},
            .expectsReply = operation == SignaturePadOperation::CaptureSignature};
}

DeviceCommand helper(const QString &operation)
{
    return {.channel = FUZHU, .fields = {operation}, .expectsReply = false};
}

DeviceCommand bursarOut(int number, const QStringList &texts)
{
    return {BURSAR, QStringList{QString::number(number)} + texts};
}

DeviceCommand bursarOut1(const QStringList &fields) { return posSend(BURSAR, fields.join(u'|')); }

DeviceCommand posSend(QLatin1String channel, const QString &text) { return {channel, text.split(u'|')}; }

} // namespace IntSocketUtil
