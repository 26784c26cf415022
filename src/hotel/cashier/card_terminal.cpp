#include "hotel/cashier/card_terminal.h"

#include "base/text/language.h"
#include "device/commands.h"
#include "local/codes/pos_util.h"

#include <QTimer>

#include "moc_card_terminal.cpp"

RECORDS(PosSt)

namespace {

constexpr QLatin1String transactionNotFoundCode{"25"};

// A card terminal that is connected through the device gateway. Messages consist of fields that are separated by "|".
// "301" is the type of the terminal, and "trace" the unique number of the operation, such as "202401151200000001":
//     301|consumeLow|trace|amount|card|holder|authorisation|reference|expiry date|date of the original payment or hold
//     301|SUCCESS|trace|amount|card|expiry date|holder|date|time|reference|authorisation|id of the signed slip
//     301|FAILED|trace|return code|error text
class DeviceGatewayTerminal : public IPosMisService
{
public:
    explicit DeviceGatewayTerminal(QLatin1String terminalChannel)
        : channelName(terminalChannel)
        , channel(
              terminalChannel, noOwner, [this](const DeviceReply &reply) { handleReply(reply); },
              [this](const QString &error) { reportConnectionError(error); })
    {
        timeoutTimer.setSingleShot(true);
        // The timer is also the context, because this class is no QObject.
        QObject::connect(&timeoutTimer, &QTimer::timeout, &timeoutTimer,
                         [this] { reportError(Unknown, Language::text("card_terminal_silent")); });
    }

    void startCardTerminalOperation(const QString &operation, const PosSt &request,
                                    const CardTerminalOutcomeHandler &answer) override
    {
        outcomeHandler = answer;
        sentPaymentNumber = request.creditNo; // not a card number, but unique for each operation
        // A hold that is captured or released has an `oldDate`, and a payment that is refunded a `dealDate`.
        const auto originalDate = request.oldDate.isEmpty() ? request.dealDate : request.oldDate;
        const QStringList fields{operation,      sentPaymentNumber, request.amount,    request.cardNo, request.name,
                                 request.authNo, request.referNo,   request.validDate, originalDate};
        isStatusQuery = operation == CardTerminalOperation::QueryOutcome;
        isRequestDelivered = isStatusQuery; // a status query is about a payment that the terminal has received before
        timeoutTimer.start(isStatusQuery ? outcomeQueryTimeout : cardTerminalOperationTimeout);
        const bool isAccepted = channel.send({channelName, fields}, [this] { isRequestDelivered = true; });
        if (!isAccepted) // a field contains the separator "|"
            reportConnectionError(Language::text("kestrin_order_check"));
    }
    void queryOutcome(const PosSt &request, const CardTerminalOutcomeHandler &answer) override
    {
        startCardTerminalOperation(CardTerminalOperation::QueryOutcome, request, answer);
    }

private:
    void handleReply(const DeviceReply &reply)
    {
        const auto repliedPaymentNumber = reply.field(2);
        if (repliedPaymentNumber != sentPaymentNumber) // a late reply to an earlier operation
            return;
        PosSt result;
        if (!reply.isSuccess()) {
            result.returnCode = reply.field(3);
            // If a status query fails, it is still unknown whether the card was charged, unless the terminal doesn't
            // know the payment.
            const bool isUnknown = isStatusQuery && result.returnCode != transactionNotFoundCode;
            const auto errorText = reply.field(4);
            return reportOutcome(isUnknown ? Unknown : Refused, result, errorText);
        }
        result.creditNo = sentPaymentNumber;
        result.amount = reply.field(3);
        result.cardNo = reply.field(4);
        result.validDate = reply.field(5);
        result.name = reply.field(6);
        result.transDate = reply.field(7);
        result.transTime = reply.field(8);
        result.referNo = reply.field(9);
        result.authNo = reply.field(10);
        result.signId = reply.field(11);
        reportOutcome(Done, result);
    }
    // If the terminal hasn't received the request, the card certainly wasn't charged.
    void reportConnectionError(const QString &why) { reportError(isRequestDelivered ? Unknown : Refused, why); }
    void reportError(CardTerminalOutcome outcome, const QString &why) { reportOutcome(outcome, PosSt(), why); }
    void reportOutcome(CardTerminalOutcome outcome, const PosSt &result, const QString &why = {})
    {
        timeoutTimer.stop();
        const auto answer = std::exchange(outcomeHandler, nullptr); // it is called only once
        if (answer)
            answer(outcome, result, why);
    }

    static constexpr QObject *noOwner = nullptr; // `channel` is a member, and is deleted with this object
    const QLatin1String channelName;
    DeviceChannel channel;
    QTimer timeoutTimer;
    CardTerminalOutcomeHandler outcomeHandler;
    QString sentPaymentNumber;
    bool isRequestDelivered = false; // the terminal has received the request
    bool isStatusQuery = false;
};

} // namespace

std::unique_ptr<IPosMisService> IPosMisService::createCardTerminalForPaymentCode(const QString &taCode)
{
    // HSMIS is the only supported type of terminal.
    if (PosUtil::posType(taCode) == PosUtil::HSMIS)
        return std::make_unique<DeviceGatewayTerminal>(IntSocketUtil::POS301);
    return nullptr;
}
