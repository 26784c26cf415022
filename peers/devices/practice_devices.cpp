#include "practice_devices.h"

#include "device/commands.h"

#include <QBuffer>
#include <QDateTime>
#include <QDir>
#include <QImage>
#include <QPainter>
#include <QTimer>
#include <functional>

using namespace IntSocketUtil;

// Commands for the scanner. In batch mode, the user puts one document after another on it.
constexpr QLatin1String readDocument{"E"}, takePhoto{"F"}, batchMode{"20"};
// Kinds of print jobs. All others are reports.
constexpr QLatin1String billJob{"2"}, fileJob{"3"}, fileWithTextJob{"4"};
// Operations of the card terminal. `queryOutcome` requests the result of an earlier operation again.
constexpr QLatin1String queryOutcome{"retry"}, storeSignedSlip{"saveSignRequisitions"};
// The command that reads the registered guests from the police system.
constexpr QLatin1String readRegisteredGuests{"M"};
// Reply codes of the door card encoder for staff cards. A reply for a guest's card repeats the command instead.
constexpr auto staffCardWritten = "11", staffCardRead = "24", staffCardCancelled = "34";
// Reply codes of the card terminal.
constexpr QLatin1String insufficientFunds{"51"}, unknownTransaction{"25"}, terminalFailure{"XX"};

// The documents that are put on the scanner, in this order: name, sex, ethnic group, date of birth, address, number,
// two empty fields, nationality and kind of document. The ID numbers belong to a region that doesn't exist, so that no
// real person has them.
static const QString scannerDocuments[] = {
    "周敏,女,汉,1990年05月17日,湖滨路12号,990101199005170220,,,中国,身份证",
    "郑伟,男,回,1985年09月23日,东山街3号,990101198509230130,,,中国,身份证",
    "SMITH JOHN,男,,1978年11月02日,,P5123456,,,美国,护照",
    "陈晓峰,男,汉,1979年03月04日,南门路8号,990101197903040154,,,中国,身份证",
    "陈雨桐,女,汉,2001年08月12日,南门路8号,990101200108120280,,,中国,身份证",
    "高建军,男,满,1968年01月19日,钟楼街21号,990101196801190317,,,中国,身份证",
    "林婉清,女,汉,1992年06月30日,渔港路5号,99010119920630044X,,,中国,身份证",
    "马志远,男,回,1983年11月08日,西城路17号,990101198311080579,,,中国,身份证",
    "唐静怡,女,汉,1997年02月25日,桥头街2号,990101199702250605,,,中国,身份证",
    "徐海波,男,汉,1974年07月17日,湖滨路90号,990101197407170734,,,中国,身份证",
};

static QByteArray makePassportPhoto(int documentIndex)
{
    static constexpr QRgb clothesColors[] = {0x3b6ea5, 0x4a5568, 0x2f7d5b};
    QImage image(102, 126, QImage::Format_RGB32);
    image.fill(0xf2f4f7);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(clothesColors[size_t(documentIndex) % std::size(clothesColors)]));
    painter.drawEllipse(QRect(6, 92, 90, 80)); // the shoulders
    painter.setBrush(QColor(0x2b2420));
    painter.drawEllipse(QRect(25, 16, 52, 62)); // the hair
    painter.setBrush(QColor(0xe8c1a0));
    painter.drawEllipse(QRect(30, 28, 42, 56)); // the face
    painter.end();
    QByteArray png;
    QBuffer buffer(&png);
    image.save(&buffer, "PNG");
    return png;
}

PracticeDevices::PracticeDevices(const QString &folder)
    : outputFolder(folder)
{
    const auto noonTimestamp = [](int days) {
        return QDateTime(QDate::currentDate().addDays(days), QTime(12, 0)).toString("yyyyMMddHHmmss");
    };
    doorCard = {"0301", noonTimestamp(-1), noonTimestamp(1), "1", "C1001", "10001", "M1001"}; // see DoorCardField
    memberCardContent = "MIVOGROUP,1001,8800001001,7F3A";
    connect(this, &QTcpServer::newConnection, this, [this] {
        auto *socket = nextPendingConnection();
        connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        connect(socket, &QTcpSocket::readyRead, this, [this, socket, reader = std::make_shared<FrameReader>()] {
            for (const auto &text : reader->readCompleteMessages(socket->readAll()))
                replyToCommand(socket, text);
        });
    });
}

bool PracticeDevices::setSimulatedState(const QString &channel, const QString &command)
{
    // The header describes them.
    static const QStringList knownStates{"works", "fail",  "off",  "stall", "halves", "close", "lose",  "slow",
                                         "done",  "wrong", "full", "empty", "pin",    "says",  "blind", "file"};
    if (channel == DOORCARD && command.startsWith("card")) {
        const bool isBlank = command == "card";
        doorCard = isBlank ? MessageFields{} : command.section(',', 1).split(',');
        return true;
    }
    if (channel == POS301 && command.startsWith("card,")) {
        insertedBankCard = command.section(',', 1);
        return true;
    }
    if (channel == SCAN && command == "lay") { // the scanner reports it without a request, as in batch mode
        if (scannerConnection)
            scannerConnection->write(encodeFrame(channel + '|' + scanDocument({readDocument, batchMode}).join('|')));
        return !scannerConnection.isNull();
    }
    simulatedStates[channel] = command;
    if (command == "done")
        for (const auto &runAction : delayedActions.take(channel))
            runAction();
    return knownStates.contains(command.section(',', 0, 0));
}

void PracticeDevices::replyToCommand(QTcpSocket *socket, const QString &text)
{
    auto fields = text.split('|');
    if (fields[0] == "tell") {
        socket->write(
            encodeFrame(setSimulatedState(fields.value(1), fields.value(2)) ? "tell|SUCCESS" : "tell|FAILED"));
        return;
    }
    receivedCommands += text;
    const auto channel = fields.takeFirst();
    const auto operation = fields.value(0);
    const auto state = simulatedStates.value(channel);
    if (channel == SCAN)
        scannerConnection = socket;
    const bool isClosedByClient = text == "close";
    if (isClosedByClient || state == "close") {
        socket->disconnectFromHost();
        return;
    }
    if (state == "stall" || (state == "blind" && operation == takePhoto))
        return;
    if (state == "pin" && operation != queryOutcome) {
        // After the guest has typed the PIN, the terminal still charges the card.
        delayedActions[channel].append([this, command = QStringList{channel} + fields] { executeCommand(command); });
        socket->disconnectFromHost();
        return;
    }
    const auto reply = createReply(channel, fields);
    if (state == "lose") {
        socket->disconnectFromHost();
        return;
    }
    if (reply.isEmpty()) // the guest's screen doesn't reply
        return;
    sendReply(socket, channel, encodeFrame(channel + '|' + reply.join('|')));
}

// Executes a command, unless the simulated state of the device prevents this. Returns the reply.
PracticeDevices::MessageFields PracticeDevices::createReply(const QString &channel, const MessageFields &fields)
{
    const auto state = simulatedStates.value(channel);
    // A card terminal also returns the operation number.
    const auto makeError = [&](const char *message) {
        return channel == POS301 ? MessageFields{"FAILED", fields.value(1), terminalFailure, message}
                                 : MessageFields{"FAILED", message};
    };
    if (state == "fail")
        return makeError("设备故障"); // device fault
    if (state == "off")
        return makeError("服务未开启"); // not switched on
    if (state == "empty")
        return {"SUCCESS", ""};
    auto reply = executeCommand(QStringList{channel} + fields);
    if (state.startsWith("says,")) {
        constexpr int amountField = 2;
        reply[amountField] = state.section(',', 1);
    }
    return reply;
}

void PracticeDevices::sendReply(QTcpSocket *socket, const QString &channel, const QByteArray &bytes)
{
    const auto state = simulatedStates.value(channel);
    if (state == "slow") {
        delayedActions[channel].append([socket = QPointer(socket), bytes] {
            if (socket)
                socket->write(bytes);
        });
        return;
    }
    if (state != "halves") {
        socket->write(bytes);
        return;
    }
    // Sends the reply in two parts, to test that the client joins them. If the reply contains Chinese characters,
    // splits it within the bytes of the first one.
    const auto nonAscii = std::find_if(bytes.begin(), bytes.end(), [](char byte) { return byte < 0; });
    const auto splitPosition = nonAscii == bytes.end() ? bytes.size() / 2 : nonAscii - bytes.begin() + 1;
    socket->write(bytes.first(splitPosition));
    QTimer::singleShot(100, socket, [socket, rest = bytes.sliced(splitPosition)] { socket->write(rest); });
}

PracticeDevices::MessageFields PracticeDevices::executeCommand(const MessageFields &channelAndFields)
{
    const auto acceptCommand = [](const MessageFields &) { return MessageFields{"SUCCESS", "完成"}; };
    const auto signatureFile = simulatedStates.value(WACOM).section("file,", 1);
    // The guest's screen has the same channel as the signature pad, but its command has only one field.
    const auto captureSignature = [&](const MessageFields &fields) {
        const bool isForSignaturePad = fields.size() > 1;
        if (!isForSignaturePad || fields[0] != SignaturePadOperation::CaptureSignature)
            return MessageFields{};
        // Any picture can stand for the signature.
        const auto image = signatureFile.isEmpty() ? makePassportPhoto(0).toBase64() : QByteArray();
        return MessageFields{"SUCCESS", "签名完成", QString::fromLatin1(image), signatureFile};
    };
    const QHash<QString, std::function<MessageFields(const MessageFields &)>> handlersByChannel{
        {SCAN, std::bind_front(&PracticeDevices::scanDocument, this)},
        {PRINT, std::bind_front(&PracticeDevices::printDocument, this)},
        {BURSAR, acceptCommand},
        {DOORCARD, std::bind_front(&PracticeDevices::handleDoorCardCommand, this)},
        {MEMCARD, std::bind_front(&PracticeDevices::handleMemberCardCommand, this)},
        {POLICE, std::bind_front(&PracticeDevices::handlePoliceSystemCommand, this)},
        {WACOM, captureSignature},
        {PADSIGN, acceptCommand},
        {POS301, std::bind_front(&PracticeDevices::handleCardPaymentCommand, this)},
        {POS302, acceptCommand},
        {POS303, acceptCommand},
    };
    const auto handler = handlersByChannel.value(channelAndFields[0]);
    return handler ? handler(channelAndFields.mid(1)) : MessageFields{"FAILED", "服务未开启"};
}

PracticeDevices::MessageFields PracticeDevices::printDocument(const MessageFields &fields)
{
    const bool isBill = fields[0] == billJob, isFile = fields[0] == fileJob || fields[0] == fileWithTextJob;
    const auto file = isFile ? saveOutputFile("file.pdf", QByteArray::fromBase64(fields.last().toLatin1()))
                             : saveOutputFile(isBill ? "bill.txt" : "report.txt", fields.join('\n').toUtf8());
    if (file.isEmpty())
        return {"FAILED", "打印机缺纸"}; // out of paper
    if (!isBill)
        return {"SUCCESS", file};
    const auto billCode = fields.value(7), printedRecordId = fields.value(6), copies = fields.value(12);
    return {"SUCCESS", file, billCode, printedRecordId, copies};
}

static const char *staffCardReplyCode(const QString &command)
{
    if (command == DoorCardOperation::Read)
        return staffCardRead;
    if (command == DoorCardOperation::Cancel)
        return staffCardCancelled;
    return staffCardWritten;
}

PracticeDevices::MessageFields PracticeDevices::handleDoorCardCommand(const MessageFields &fields)
{
    const auto command = fields[0];
    const bool isWriting =
        command == DoorCardOperation::Write || command == DoorCardOperation::WriteAndReportOverwritten;
    // A command for a staff card has more fields than one for a guest's card.
    const int staffCardFieldCount = isWriting ? 14 : 5;
    if (fields.size() == staffCardFieldCount) {
        // Only a command for writing contains a lock. Otherwise, the reply contains the number of the card instead.
        const int kindField = isWriting ? 10 : 1, lockOrCardField = isWriting ? 2 : 3;
        constexpr auto lotNumber = "1";
        return {"SUCCESS", staffCardReplyCode(command), fields[kindField], fields[lockOrCardField], lotNumber, "完成"};
    }
    if (isWriting)
        return writeGuestDoorCard(fields);
    const auto previousCard = doorCard;
    if (previousCard.isEmpty())
        return {"FAILED", command, "空白卡"}; // blank card
    const bool isCancelling = command == DoorCardOperation::Cancel;
    if (isCancelling)
        doorCard.clear();
    // The reply contains a remark instead of the lot number.
    return MessageFields{"SUCCESS", command} + previousCard.first(Lot) + MessageFields{isCancelling ? "已注销" : ""} +
           previousCard.mid(CardNumber);
}

PracticeDevices::MessageFields PracticeDevices::writeGuestDoorCard(const MessageFields &fields)
{
    const auto command = fields[0];
    const auto state = simulatedStates.value(DOORCARD);
    if (state == "full")
        return {"FAILED", command, "卡片已满，请换一张卡"}; // the card is full
    const auto previousCard = doorCard;
    const auto lock = fields.value(2), begin = fields.value(4), end = fields.value(5), lot = fields.value(7),
               stay = fields.value(10);
    const auto cardNumber = QString::number(2000 + receivedCommands.size()); // differs for each card
    const bool hasWrongRoom = state == "wrong";
    doorCard = {hasWrongRoom ? "0808" : lock, begin, end, lot, 'C' + cardNumber, stay, 'M' + cardNumber};
    if (command == DoorCardOperation::Write)
        return MessageFields{"SUCCESS", command} + doorCard;
    MessageFields replacedCardFields;
    if (!previousCard.isEmpty())
        replacedCardFields = {previousCard[Mark], previousCard[Begin], previousCard[End], "已覆盖原卡"};
    return MessageFields{"SUCCESS", command} + doorCard.first(CardNumber) + replacedCardFields;
}

PracticeDevices::MessageFields PracticeDevices::handleMemberCardCommand(const MessageFields &fields)
{
    const bool isWriting = fields[0] == MemberCardOperation::Write, isReading = fields[0] == MemberCardOperation::Read;
    if (isWriting)
        memberCardContent = fields.last();
    return {"SUCCESS", fields[0], isReading ? memberCardContent : "完成"};
}

// Processes a payment. A repeated operation number returns the first result without a second charge. Amounts that end
// in .13 are rejected.
PracticeDevices::MessageFields PracticeDevices::handleCardPaymentCommand(const MessageFields &fields)
{
    const auto number = fields.value(1), amount = fields.value(2);
    const bool isQuery = fields[0] == queryOutcome;
    if (!isQuery && amount.endsWith(".13"))
        return {"FAILED", number, insufficientFunds, "余额不足"};
    if (fields[0] == storeSignedSlip) {
        // The fields of a payment are empty. The last field is the id of the slip.
        const MessageFields emptyPaymentFields(8);
        const auto reference = fields.value(6);
        return MessageFields{"SUCCESS", number} + emptyPaymentFields + MessageFields{'S' + reference};
    }
    if (!isQuery && !paymentsByOperationNumber.contains(number)) {
        const auto now = QDateTime::currentDateTime();
        const auto reference = QString::number(700000 + paymentsByOperationNumber.size()); // differs for each payment
        const auto requestedCard = fields.value(3);
        paymentsByOperationNumber[number] = {number,
                                             amount,
                                             requestedCard.isEmpty() ? insertedBankCard : requestedCard,
                                             "2912", // the card's expiry date
                                             "PRACTICE GUEST",
                                             now.toString("yyyyMMdd"),
                                             now.toString("HHmmss"),
                                             reference,
                                             'A' + reference,  // the authorisation
                                             'S' + reference}; // the signed slip
    }
    if (!paymentsByOperationNumber.contains(number))
        return {"FAILED", number, unknownTransaction, "无此交易"};
    return MessageFields{"SUCCESS"} + paymentsByOperationNumber[number];
}

PracticeDevices::MessageFields PracticeDevices::scanDocument(const MessageFields &fields)
{
    const int scannedDocument = currentDocumentIndex;
    const bool isPhoto = fields[0] == takePhoto, isBatchMode = fields.value(1) == batchMode;
    // After the photo is taken, the next document is put on the scanner. In batch mode, this happens without a photo.
    if (isPhoto || isBatchMode)
        currentDocumentIndex = (currentDocumentIndex + 1) % int(std::size(scannerDocuments));
    if (!isPhoto)
        return {"SUCCESS", "TEXT:" + scannerDocuments[scannedDocument]};
    const auto photo = makePassportPhoto(scannedDocument);
    return {"SUCCESS", "IMAGE:" + QString::fromLatin1(photo.toBase64())};
}

// Guests that the police system has registered: a couple, a visitor of a guest in the hotel, and a member with a
// reservation.
static QString policeGuestRecords()
{
    const std::pair<QString, const char *> guests[] = {
        {scannerDocuments[0], "506"},
        {scannerDocuments[1], "506"},
        {scannerDocuments[2], "302"},
        {"沈若兰,女,汉,1988年03月12日,湖滨路12号,990101198803121226,,,中国,身份证", "703"}};
    QStringList records;
    for (const auto &[document, room] : guests) {
        constexpr int roomField = 19, serialNumberField = 22;
        auto fields = document.split(',');
        fields.resize(serialNumberField + 1);
        fields[roomField] = room;
        fields[serialNumberField] = "S000" + QString::number(records.size() + 1);
        records << fields.join(',');
    }
    return records.join('|');
}

PracticeDevices::MessageFields PracticeDevices::handlePoliceSystemCommand(const MessageFields &fields)
{
    if (fields[0] == readRegisteredGuests)
        return {"SUCCESS", "TEXT:" + policeGuestRecords()};
    const auto reportFile = saveOutputFile("police.txt", fields.join('\n').toUtf8());
    if (reportFile.isEmpty())
        return {"FAILED", "无法保存"};
    return {"SUCCESS", "已接收"};
}

// Returns the file name, or an empty text if the file can't be written.
QString PracticeDevices::saveOutputFile(const QString &name, const QByteArray &content)
{
    const auto fileName = QString("%1-%2").arg(++savedFileCount, 3, 10, QChar('0')).arg(name);
    QFile file(outputFolder + '/' + fileName);
    if (!QDir().mkpath(outputFolder) || !file.open(QFile::WriteOnly))
        return {};
    const bool isSaved = file.write(content) == content.size();
    return isSaved ? fileName : QString();
}
