#pragma once

#include "base/record.h"
#include "local/store/sealed_store.h"
#include "remote/fault.h"

#include <chrono>

struct RemoteCall;

// Prefixes of PendingRequest::subject that several parts of the program use. Subjects are stored, so a prefix must not
// change.
namespace SubjectPrefix {
inline constexpr QLatin1String CheckInRequests{"stay "};      // followed by the stay's serial number or room number
inline constexpr QLatin1String NewSharerRequests{"sharers "}; // followed by the id of the main guest's stay
inline constexpr QLatin1String NightAuditRequests{"night_audit "};
inline constexpr QLatin1String MealRequests{"meal of "};
} // namespace SubjectPrefix

// A request that changes data on the server, such as a payment, and that must not be processed twice. It is stored on
// this computer before it is sent. So it isn't forgotten after a restart, and other processes of the program can see
// it. `isDone` and `foundAt` tell its state:
//     isDone  foundAt
//     false   unset    No reply yet: the request is in transit or lost.
//     false   set      The reply was lost, but a search on the server has found the result. The user doesn't know yet.
//     true    unset    The request is complete. The user may enter the same content again.
//     true    set      Complete without a reply. If the user enters the same content again, this may be a mistake.
// The store keeps one request for each subject, so the next one overwrites it. If it is still needed,
// saveArchivedCopy() saves a copy first. The fields are stored under their names, so these must not change.
struct PendingRequest : Record
{
    Q_GADGET
    FIELD(QString, subject) // the record that the request changes, such as "stay 123"
    FIELD(QString, key)     // identifies the content: two payments of the same kind and amount have the same key
    // Time when the user opened the form or started the action. If the user tries again in the same form, the time
    // stays the same. A new request with the same key has another time.
    FIELD(QDateTime, begun)
    FIELD(QString, text)      // description for the user, such as "Payment of 100.00"
    FIELD(QString, amount)    // amount of a payment or charge; empty for other requests
    FIELD(bool, isCharge)     // the amount is a charge, not a payment
    FIELD(QString, settled)   // ids of the account lines that the payment settles
    FIELD(QVariant, what)     // the sent data, such as the stay or the payment; used to find the result on the server
    FIELD(QVariant, call)     // the server call with its arguments, which resend() repeats
    FIELD(QDateTime, sentAt)  // time of the last attempt; after the request is complete, the time of its completion
    FIELD(QDateTime, until)   // time after which the request can't arrive on the server any more
    FIELD(qint64, program)    // process id of the sender
    FIELD(QString, user)      // user who sent the request first
    FIELD(bool, onPhone)      // the guest pays on the phone, and may still confirm the payment there
    FIELD(bool, isDone)       // the request is complete; it stays stored, so that old copies of it aren't sent again
    FIELD(QDateTime, foundAt) // time when a search found the result on the server
    FIELD(Num, last)          // highest id of the similar records that existed before; the result has a higher one

    // Returns a description of a payment, or of a refund if the amount is negative. `way` is the payment method.
    static QString describePayment(Money payment, const QString &way = {});
    static QString describeCharge(Money charge, const QString &code);
    static std::optional<PendingRequest> find(const QString &subject);
    // Returns the last stored request for the same subject. If the server has already processed that one, an archived
    // request with the same content takes precedence.
    std::optional<PendingRequest> findEarlierForSameSubject() const;
    // Returns the requests that the fault is about.
    static QList<PendingRequest> find(const Fault &fault);
    static QStringList subjectsOfFault(const Fault &fault) { return fault.requestState.pendingSubjects; }
    static QList<PendingRequest> all(); // excludes requests that markDone() has completed
    void save() const;
    // Saves the request with the current time and process as its sender. Call right before sending.
    void saveBeforeSending();
    bool hasRepeatableCall() const { return call.isValid() && !onPhone; }
    // Saves the server call that was made for this request, so that resend() can repeat it.
    void saveCallForResend(const QList<RemoteCall> &recordedCalls);
    void resend(const Callback<QVariant> &answered, const Callback<Fault> &failed) const;
    // Call if the request has failed with a fault that doesn't tell whether the server has processed it. Calls
    // `onUnanswered`, which starts the background check. When the connection is closed, it becomes known how long the
    // request may still arrive, and `until` is set to this time.
    void handleLostReply(const Fault &fault) const;
    static inline std::function<void(const PendingRequest &sent)> onUnanswered;
    // Deletes the request from the store. After that, the same content can be sent again.
    void deleteFromStore() const;
    // Whether `other` is another attempt of this request, and not a new request with the same content.
    bool isAttemptOfSameRequest(const PendingRequest &other) const;
    // Compares this copy with the store. Returns false if the request was processed, discarded or sent again since.
    bool isStillPending() const;
    bool wasFoundOnServer() const { return foundAt.isValid(); }
    // Whether the server has processed the request, even if the reply was lost.
    bool isProcessed() const { return isDone || wasFoundOnServer(); }
    // Whether the user knows that the request is complete, and may enter the same content again.
    bool isKnownToBeComplete() const { return isDone && !wasFoundOnServer(); }
    // Marks the request as processed, so that old copies of it aren't sent again. An archived copy is deleted instead:
    // it was only kept until the user knows that the request is complete.
    void markDone() const;
    // Marks the request as processed although no reply has arrived. The user may not know that, so the same content
    // counts as a duplicate if it is entered again.
    void markDoneWithoutReply() const;
    // Saves a copy under a subject of its own, because the next request for this subject overwrites the original.
    void saveArchivedCopy() const;
    // Call if this payment was posted, but the form that has sent it doesn't know that. If it pays for certain account
    // lines, keeps a copy. When the user pays for these lines again, Deposits::recoverLinesOfLostPayments() finds the
    // copy, so that only the rest has to be paid.
    void archiveSettlementPayment() const;
    // Reserves the request's subject, so that no other window or process sends a request for it. Until the claim is
    // released, the background check for lost requests waits. Returns nullptr if the subject is already reserved.
    std::shared_ptr<SealedStore::ValueLock> claim() const;
    bool isClaimed() const;

    // A request may still reach the server for this long after its connection was closed.
    static std::chrono::seconds maxTransitTimeAfterDisconnect;
    // Whether the request may still arrive on the server. Until then, it must not be sent again.
    bool mayBeInTransit() const;
    // Returns a copy whose field `last` is the highest id in `rows`. Call before sending a request that creates a
    // record, with the similar records that already exist.
    PendingRequest copyWithHighestRowId(const QVariantList &rows) const;
    // Returns the rows that were added since the request was sent, except for those that colleagues have created. The
    // record that this request has created is among them.
    QVariantList filterRowsCreatedSinceSending(const QVariantList &rows) const;
    // Returns a fault handler for the query of a phone payment's status. The query also makes the server book the
    // payment, so after a fault, it is unknown whether it is booked. The handler then calls `failed`. If the payment
    // wasn't sent yet, the fault doesn't matter, and the handler calls `proceed`.
    Callback<Fault> createStatusQueryFaultHandler(const Callback<> &proceed, const Callback<Fault> &failed) const;
    // Whether the sender of the request or the current user has created the record. Also true if it names no creator.
    bool mayUserHaveCreatedRow(const QVariant &row) const;
    static QString creatorOfServerRecord(const QVariant &row);
    // Returns a warning for the user: the record that was found names no creator, so a colleague may have created it.
    QString warningAboutFoundRowWithoutCreator() const;
    // Called when such a record was found.
    static inline std::function<void(const PendingRequest &sent)> onFoundRowWithoutCreator;

    // The following functions create and classify the faults that tell the user about requests.

    // Returns a fault that tells the user the state of this request, and why it isn't sent again. If the request is
    // still pending, isPendingFault() recognises the fault.
    Fault createPendingFault() const;
    static bool isPendingFault(const Fault &fault) { return !subjectsOfFault(fault).isEmpty(); }
    // Returns a pending fault for `newer`, an attempt to send this request again after the user has edited it. The
    // message also names the new content.
    Fault createPendingFaultForEditedRetry(const PendingRequest &newer) const;
    // Returns a pending fault for `next`, a new request for the same subject, which has to wait for this one. If both
    // have the same content, `next` may be a duplicate.
    Fault createBlockedRequestFault(const PendingRequest &next) const;
    // Whether the fault is about an earlier request for the same subject, and not about the one that has failed.
    static bool isFaultAboutEarlierRequest(const Fault &fault) { return fault.requestState.isEarlierRequest; }
    // Whether the request that has failed has the same content as the earlier one.
    static bool isDuplicateOfEarlierRequest(const Fault &fault) { return fault.requestState.isDuplicate; }
    // Returns a fault for `next`, which tells the user that the server already has this earlier request. `next` counts
    // as a duplicate if the same user has entered the same content again within ten minutes.
    Fault createAlreadyProcessedFault(const PendingRequest &next) const;
    // Returns a fault for a new payment that isn't sent, because the user has sent this earlier one again instead,
    // which has changed the balance.
    Fault createRequestResentFault() const;
    // Returns a fault handler for the payment of a balance. If an earlier payment was lost, the user can send that one
    // again, but not both: the earlier payment reduces the balance, so the new amount would be too high.
    static Callback<Fault> createFaultHandlerWithEarlierResend(const Callback<Fault> &reportFault);
    // Returns a fault handler that calls `reportFault`. If the fault is about an earlier request, the handler first
    // adds a note to the message: this request hasn't been sent yet.
    Callback<Fault> addNotSentNoteToFaults(const Callback<Fault> &reportFault) const;
    // Whether the fault says that the server already has this request, or an earlier one for the same subject.
    static bool isAlreadyProcessedFault(const Fault &fault) { return fault.requestState.isAlreadyProcessed; }
    // Whether the user has entered a request again that the server already has. The form then has nothing left to send.
    static bool isDuplicateOfProcessedRequest(const Fault &fault)
    {
        return isAlreadyProcessedFault(fault) && isDuplicateOfEarlierRequest(fault);
    }
    // Returns a fault that says that the outcome of this request is unknown, because the search for its result has
    // failed with `fault`. No other request for the subject is sent until the outcome is known. `isEarlier` is true if
    // the user was sending another request, for which this one had to be checked first.
    Fault createOutcomeUnknownFault(const Fault &fault, bool isEarlier = false) const;
    // Whether the request hasn't reached the server, and can't reach it any more. Only then may it be sent again.
    static bool isSafeToResend(const Fault &fault) { return fault.requestState.isSafeToResend; }
    static bool isPhonePaymentFault(const Fault &fault) { return fault.requestState.isPhonePayment; }
    // Combines the faults of several requests into one, so that the user sees a single message.
    static Fault mergeFaultsOfRequests(const QList<Fault> &faults);
    // Returns a fault handler that adds `retry` to the faults of pending requests, so that the message offers to check
    // the outcome again. `retry` has to search for the result before it sends anything.
    static Callback<Fault> createFaultHandlerOfferingRecheck(const Callback<Fault> &failed,
                                                             const std::function<void()> &retry);
    // Whether the server certainly hasn't processed the request, because it has refused or never received it.
    static bool isCertainlyNotProcessed(const Fault &fault);
    // Whether the server may have processed the request that has failed.
    static bool isOutcomeUnknown(const Fault &fault)
    {
        const bool mayHaveChangedData = !fault.hasActionOnlyReadData && !isCertainlyNotProcessed(fault);
        return isPendingFault(fault) || mayHaveChangedData;
    }
    // Marks the fault of a request whose result isn't on the server. isCertainlyNotProcessed() then returns true.
    static Fault toNotReceivedFault(Fault fault);
    // Marks the fault of a query that was needed before the request. The request itself wasn't sent, so
    // isCertainlyNotProcessed() returns true.
    static Fault toNotSentFault(Fault fault);
};

// Returns the server's time. Each result is at least one second later than the previous one, so that two equal postings
// have different times.
QDateTime createUniqueTimestamp();

// Paths in the local store: the first is shared by all users of the hotel, the second belongs to the logged-in user.
QString hotelStorePath(const char *kind);
QString userStorePath();
