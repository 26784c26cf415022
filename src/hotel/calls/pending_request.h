#pragma once

#include "base/record.h"
#include "local/store/sealed_store.h"
#include "remote/fault.h"

#include <chrono>

struct RemoteCall;

// Prefixes of PendingRequest::subject that several parts of the program use. Subjects are stored, so a prefix must not
// change.
namespace SubjectPrefix {
inline constexpr QLatin1String CheckIn{"stay "}; // followed by the stay's serial number, or by the number of its room
inline constexpr QLatin1String NewSharers{"sharers "}; // followed by the id of the main guest's stay
inline constexpr QLatin1String NightAudit{"night_audit "};
inline constexpr QLatin1String Meal{"meal of "};
} // namespace SubjectPrefix

// A request that changes data on the server, such as a payment, and may not have arrived yet. It is stored on this
// computer before it is sent. So it isn't forgotten after a restart, and other processes of the program can see it.
//     isDone  foundAt
//     no      unset    in transit or lost, see saveAsSent()
//     no      set      found on the server after its reply got lost; the user hasn't been informed yet
//     yes     unset    completed, see markDone()
//     yes     set      completed without a reply; a repeated input is still detected, see markDoneUnreported()
// The next request for the same subject overwrites this one. If it is still needed, archive() saves a copy first.
struct PendingRequest : Record
{
    Q_GADGET
    FIELD(QString, subject) // what the request changes, such as "stay 123"; has at most one pending request
    FIELD(QString, key)     // describes the content; two equal payments have the same key
    FIELD(QDateTime, begun) // start time, which distinguishes requests with the same key
    FIELD(QString, text)    // description for the user
    FIELD(QString, amount)
    FIELD(bool, isCharge)
    FIELD(QString, settled) // account lines that the payment settles
    FIELD(QVariant, what)
    FIELD(QVariant, call)
    FIELD(QDateTime, sentAt)
    FIELD(QDateTime, until)   // time after which the request can't arrive on the server any more
    FIELD(qint64, program)    // process id of the sender
    FIELD(QString, user)      // user who sent the request first
    FIELD(bool, onPhone)      // the guest pays on the phone, and may still confirm it
    FIELD(bool, isDone)       // completed; still stored, so that old copies aren't sent again
    FIELD(QDateTime, foundAt) // time when the request was found on the server
    FIELD(Num, last)          // highest row id on the server before the request was sent

    // Returns a description of a payment, or of a refund if the amount is negative. `way` is the payment method.
    static QString paymentText(Money payment, const QString &way = {});
    static QString chargeText(Money charge, const QString &code);
    static std::optional<PendingRequest> find(const QString &subject);
    // Returns the last request for the same subject. If the server has already processed that one, an archived request
    // with the same content takes precedence.
    std::optional<PendingRequest> findEarlier() const;
    static QList<PendingRequest> find(const Fault &fault);
    static QStringList subjectsOf(const Fault &fault) { return fault.extendedData.value("underway").toStringList(); }
    static QList<PendingRequest> all(); // excludes requests that markDone() has completed
    void save() const;
    void saveAsSent();
    bool canResend() const { return call.isValid() && !onPhone; }
    void saveCall(const QList<RemoteCall> &recordedCalls);
    void resend(const Callback<QVariant> &answered, const Callback<Fault> &failed) const;
    // Called if the sender has stopped waiting for the reply, or can't receive it any more.
    void markUnanswered(const Fault &fault) const;
    static inline std::function<void(const PendingRequest &sent)> onUnanswered;
    void discard() const;
    // Whether one of the two is a retry of the other, and not a new request with the same content.
    bool isSameRequest(const PendingRequest &other) const;
    // False if the request was processed or sent again after this copy was made.
    bool isStillPending() const;
    bool isFoundOnServer() const { return foundAt.isValid(); }
    // Whether the server has processed the request, even if the reply was lost.
    bool isProcessed() const { return isDone || isFoundOnServer(); }
    // Marks the request as processed, so that old copies of it aren't sent again. An archived request is deleted
    // instead, because it was only stored until the user was informed.
    void markDone() const;
    void markDoneUnreported() const;
    // Saves a copy under a subject of its own, because the next request for this subject overwrites the original.
    void archive() const;
    // If this payment was made for certain account lines, archives it. The next payment for these lines only pays the
    // rest, and the lines are settled by both payments together.
    void archiveForSettledLines() const;
    // Reserves the request for the caller. Until the returned claim is released, the background check for lost requests
    // ignores this one.
    std::shared_ptr<SealedStore::Claim> claim() const;
    bool isClaimed() const;

    // A request may still reach the server for this long after its connection was closed.
    static std::chrono::seconds maxDeliveryTime;
    bool mayBeInTransit() const;
    // These functions find the record that a request has created. excludingRows() stores the highest id that exists
    // before the request is sent. newRows() returns the rows with higher ids, except for those that colleagues have
    // created.
    PendingRequest excludingRows(const QVariantList &rows) const;
    QVariantList newRows(const QVariantList &rows) const;
    // The server books a phone payment only when it is queried. Returns a handler for faults of this query. Before the
    // payment is sent there is nothing to book, so the handler ignores the fault and calls `list`.
    Callback<Fault> ignoreFaultBeforeSend(const Callback<> &list, const Callback<Fault> &failed) const;
    bool isCreatedByUser(const QVariant &row) const; // also true if the row names no creator
    static QString creatorOf(const QVariant &row);
    // Returns a warning for the user: the record that was found names no creator, so a colleague may have created it.
    QString unknownCreatorText() const;
    static inline std::function<void(const PendingRequest &sent)> onUnknownCreator;

    // Returns a fault that tells the user why this request isn't sent again. If it is still pending, isPendingFault()
    // recognises the fault.
    Fault fault() const;
    static bool isPendingFault(const Fault &fault) { return fault.extendedData.contains("underway"); }
    // Variants of fault() for a request that can't be sent because this one is still pending. It is either a newer
    // version of this request, or the next request for the same subject. The next request may be a duplicate.
    Fault faultForNewerCopy(const PendingRequest &newer) const;
    Fault faultForNextRequest(const PendingRequest &next) const;
    static bool isAboutEarlierRequest(const Fault &fault) { return fault.extendedData.value("isEarlier").toBool(); }
    static bool isDuplicate(const Fault &fault) { return fault.extendedData.value("isTypedAgain").toBool(); }
    // Tells the user that the server already has this request. If the same user enters the same content again within
    // ten minutes, `next` counts as a duplicate.
    Fault alreadySentFault(const PendingRequest &next) const;
    // Tells the user that this request has now been sent again. The next payment stops with this fault, because the
    // balance has changed.
    Fault resentFault() const;
    // For payments of a balance. If an earlier payment was lost, the user can only send that one again. The new payment
    // isn't sent right after it, because its amount has to change.
    static Callback<Fault> offerResendOfEarlierOnly(const Callback<Fault> &reportFault);
    // If a fault is about an earlier request, tells the user that this one hasn't been sent yet.
    Callback<Fault> reportAsUnsent(const Callback<Fault> &reportFault) const;
    // Whether the fault says that the server already has this request, or an earlier one for the same subject.
    static bool isAlreadySent(const Fault &fault) { return fault.extendedData.contains("arrived"); }
    // Whether the user has entered a request again that the server already has. The form then has nothing left to send.
    static bool isDuplicateAlreadySent(const Fault &fault) { return isAlreadySent(fault) && isDuplicate(fault); }
    // Returns a fault for a request if the search for its result has failed. The next request for the subject isn't
    // sent until the result is known.
    Fault unverifiedFault(const Fault &fault, bool isEarlier = false) const;
    // Whether the request hasn't reached the server, and can't reach it any more.
    static bool isSafeToResend(const Fault &fault) { return fault.extendedData.value("isLate").toBool(); }
    static bool isPhonePayment(const Fault &fault) { return fault.extendedData.value("onPhone").toBool(); }
    static Fault mergeFaults(const QList<Fault> &faults);
    // Adds a retry function to the faults of pending requests. A retry first checks whether the server has the request.
    static Callback<Fault> withRetry(const Callback<Fault> &failed, const std::function<void()> &again);
    // Whether the server refused the request or never got it.
    static bool isNotProcessed(const Fault &fault);
    // Whether the server may have processed the request.
    static bool isOutcomeUnknown(const Fault &fault)
    {
        return isPendingFault(fault) || !(fault.isReadOnly || isNotProcessed(fault));
    }
    static Fault markNotReceived(Fault fault);
    // Marks the fault of a query that was needed before the request. The request itself wasn't sent.
    static Fault markNotSent(Fault fault);
};

// Returns the server's time. Each result is at least one second later than the previous one, so that two equal postings
// have different times.
QDateTime newTimestamp();

// Paths in the local store: the first is shared by all users of the hotel, the second belongs to the logged-in user.
QString hotelStorePath(const char *what);
QString userStorePath();
