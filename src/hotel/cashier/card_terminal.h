#pragma once

#include "base/record.h"
#include "local/codes/fields.h"

#include <memory>

// What a card terminal is told and what it answers. Amounts are decimal texts.
struct PosSt : Record
{
    Q_GADGET
    FIELDS(QString, "", amount, cardNo, validDate, cvv2, name, idno, channel, authNo, oldDate, referNo, creditId,
           accountId)
    FIELD(QString, creditNo, "") // tells one operation from all others, also to the terminal
    FIELDS(QString, "", money, cdate, dealDate, transDate, transTime, returnCode)
    FIELD(QString, signId, "") // of the slip that the guest signed, where there is one
};

// The driver of a family of terminals. Each operation has one answer; where the line breaks off, nobody knows whether
// the card was charged until retry() has asked.
class IPosMisService
{
public:
    enum Outcome { Done, Refused, Unknown };
    using Answer = std::function<void(Outcome outcome, const PosSt &result, const QString &why)>;

    virtual ~IPosMisService() = default;
    // "consumeLow" charges a card, "consumeCancel" gives the amount back; "creditCardAuthorization" holds an amount,
    // "...Finish" takes it, "...Cancel" and "...FinishCancel" undo that. "saveSignRequisitions" keeps the slip of a
    // payment that was entered by hand.
    virtual void operate(const QString &operation, const PosSt &asked, const Answer &answer) = 0;
    // What became of an operation.
    virtual void retry(const PosSt &asked, const Answer &answer) = 0;

    // None for payment codes without a terminal, or one that this program can't drive.
    static std::unique_ptr<IPosMisService> of(const QString &taCode);
    // A guest has three minutes for the card and its secret number, once the terminal is reached.
    static inline std::chrono::milliseconds operationTimeout{200000};
    // What became of an operation it knows by itself.
    static inline std::chrono::milliseconds statusTimeout{30000};
};
