#pragma once

#include "base/record.h"
#include "local/codes/fields.h"

#include <memory>

// The request and the response of a card terminal. Amounts are decimal strings.
struct PosSt : Record
{
    Q_GADGET
    FIELDS(QString, "", amount, cardNo, validDate, cvv2, name, idno, channel, authNo, oldDate, referNo, creditId,
           accountId)
    FIELD(QString, creditNo, "") // unique number of the operation; the terminal uses it, too
    FIELDS(QString, "", money, cdate, dealDate, transDate, transTime, returnCode)
    FIELD(QString, signId, "") // id of the slip that the guest has signed, if any
};

// The driver for one type of card terminal. Every operation calls its `answer` exactly once. If the outcome is Unknown,
// for example because the connection was lost, call queryOutcome() to find out whether the card was charged.
class IPosMisService
{
public:
    enum CardTerminalOutcome { Done, Refused, Unknown };
    using CardTerminalOutcomeHandler =
        std::function<void(CardTerminalOutcome outcome, const PosSt &result, const QString &why)>;

    virtual ~IPosMisService() = default;
    // Starts an operation:
    // "consumeLow" charges a card, and "consumeCancel" refunds the payment.
    // "creditCardAuthorization" reserves an amount, and "creditCardAuthorizationCancel" releases it.
    // "creditCardAuthorizationFinish" charges a reserved amount, and "creditCardAuthorizationFinishCancel" refunds it.
    // "saveSignRequisitions" stores the signed slip of a payment that the user has entered by hand.
    virtual void startCardTerminalOperation(const QString &operation, const PosSt &request,
                                            const CardTerminalOutcomeHandler &answer) = 0;
    virtual void queryOutcome(const PosSt &request, const CardTerminalOutcomeHandler &answer) = 0;

    // Returns the driver for the terminal that is configured for the payment code. Returns null if there is none, or if
    // this program doesn't support it.
    static std::unique_ptr<IPosMisService> createCardTerminalForPaymentCode(const QString &taCode);
    // Timeout of startCardTerminalOperation(). The guest has three minutes to insert the card and to enter the PIN.
    static inline std::chrono::milliseconds cardTerminalOperationTimeout{200000};
    // Timeout of queryOutcome(), which is shorter because the guest has nothing to do.
    static inline std::chrono::milliseconds outcomeQueryTimeout{30000};
};
