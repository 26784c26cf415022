#pragma once

#include "base/record.h"

#include <memory>

// The request and the response of a card terminal. Amounts are decimal strings.
struct PosSt : Record
{
    Q_GADGET
    FIELDS_WITH_DEFAULT(QString, "", amount, cardNo)
    FIELD(QString, validDate, "")                // the card's expiry date: "2712" for December 2027
    FIELD(QString, cvv2, "")                     // the card's security code; always empty
    FIELDS_WITH_DEFAULT(QString, "", name, idno) // name and identity number of the card holder
    FIELD(QString, channel, "")                  // "G" if this program has started the payment
    FIELD(QString, authNo, "")                   // the bank's authorisation number of a hold
    FIELD(QString, oldDate, "")                  // date of the earlier hold that the operation captures or releases
    FIELD(QString, referNo, "")   // the terminal's reference number of the transaction, which is printed on the slip
    FIELD(QString, creditId, "")  // id of the hold
    FIELD(QString, accountId, "") // id of the account line whose payment is refunded
    FIELD(QString, creditNo, "")  // unique number of the operation; the terminal uses it, too
    // Amount and date of the earlier payment that is refunded: "80.00", "0115" and "20240115".
    FIELDS_WITH_DEFAULT(QString, "", money, cdate, dealDate)
    FIELDS_WITH_DEFAULT(QString, "", transDate, transTime) // time of the transaction: "20240115" and "181530"
    FIELD(QString, returnCode, "")                         // why the operation has failed
    FIELD(QString, signId, "")                             // id of the slip that the guest has signed, if any
};

// What a card terminal can do. A hold is an amount that is reserved on a card (a pre-authorisation). To capture it
// means to charge it to the card.
namespace CardTerminalOperation {
inline constexpr QLatin1String Charge{"consumeLow"}, Refund{"consumeCancel"};
inline constexpr QLatin1String Hold{"creditCardAuthorization"}, ReleaseHold{"creditCardAuthorizationCancel"};
inline constexpr QLatin1String CaptureHold{"creditCardAuthorizationFinish"},
    RefundCapturedHold{"creditCardAuthorizationFinishCancel"};
inline constexpr QLatin1String StoreSignedSlip{"saveSignRequisitions"}; // for a payment that was entered by hand
inline constexpr QLatin1String QueryOutcome{"retry"};                   // of an earlier operation
} // namespace CardTerminalOperation

// The driver for one type of card terminal. Every operation calls its `answer` exactly once. If the outcome is Unknown,
// for example because the connection was lost, call queryOutcome() to find out whether the card was charged.
class IPosMisService
{
public:
    enum CardTerminalOutcome { Done, Refused, Unknown };
    using CardTerminalOutcomeHandler =
        std::function<void(CardTerminalOutcome outcome, const PosSt &result, const QString &why)>;

    virtual ~IPosMisService() = default;
    // `operation` is one of CardTerminalOperation.
    virtual void startCardTerminalOperation(const QString &operation, const PosSt &request,
                                            const CardTerminalOutcomeHandler &answer) = 0;
    virtual void queryOutcome(const PosSt &request, const CardTerminalOutcomeHandler &answer) = 0;

    // Returns the driver for the terminal that is configured for the payment code. Returns null if there is none, or if
    // this program doesn't support it.
    static std::unique_ptr<IPosMisService> createCardTerminalForPaymentCode(const QString &taCode);
    // Timeout of startCardTerminalOperation(). A little more than the three minutes in which the guest has to insert
    // the card and to enter the PIN.
    static inline std::chrono::milliseconds cardTerminalOperationTimeout{200000};
    // Timeout of queryOutcome(), which is shorter because the guest has nothing to do.
    static inline std::chrono::milliseconds outcomeQueryTimeout{30000};
};
