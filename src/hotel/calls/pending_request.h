#pragma once

#include "base/record.h"
#include "local/store/sealed_store.h"
#include "remote/fault.h"

#include <chrono>

struct RemoteCall;

// What left for the hotel and isn't known to have arrived. It is written down before it leaves, so another start of the
// program, and another program on the same workstation, know of it.
//     isDone  foundAt
//     no      none     on its way, or lost: leave()
//     no      set      arrived, and nobody has heard: LostWork
//     yes     none     answered: close()
//     yes     set      arrived unheard, and dealt with: closeUnheard()
// Something else that is sent for the subject takes its place: putAside() keeps a copy under another subject, and
// keepForLines() one of what paid for chosen lines, as dealt with.
struct PendingRequest : Record
{
    Q_GADGET
    FIELD(QString, subject) // nothing else is sent for it meanwhile: a new stay, an account
    FIELD(QString, key)     // what it is: two guests may each pay the same
    FIELD(QDateTime, begun) // tells those apart
    FIELD(QString, text)    // what the user calls it
    FIELD(QString, amount)  // of what is paid or charged
    FIELD(bool, isCharge)
    FIELD(QString, settled) // the chosen lines that it pays for
    FIELD(QVariant, what)
    FIELD(QVariant, call) // as it left
    FIELD(QDateTime, sentAt)
    FIELD(QDateTime, until)   // it may arrive
    FIELD(qint64, program)    // that sent it
    FIELD(QString, user)      // who sent it first
    FIELD(bool, onPhone)      // the guest may confirm it there until somebody has seen that nothing was paid
    FIELD(bool, isDone)       // is told to who comes with an old copy of it
    FIELD(QDateTime, foundAt) // at the hotel, unheard by who sent it: who wants the like of it next is told
    FIELD(Num, last)          // of the records that were there before it left

    // What the user calls a payment; a negative one is a refund. With its way nobody takes it for the like of it that
    // is paid in another.
    static QString paymentText(Money payment, const QString &way = {});
    static std::optional<PendingRequest> find(const QString &subject);
    // What left last for the same subject, or the like of this which was put aside.
    std::optional<PendingRequest> findEarlier() const;
    static QList<PendingRequest> find(const Fault &fault);
    static QStringList subjectsOf(const Fault &fault) { return fault.extendedData.value("underway").toStringList(); }
    static QList<PendingRequest> all(); // but those that were answered
    void save() const;
    void saveAsSent(); // is kept as sent now
    // Once more as it was kept, where that is possible.
    bool canResend() const { return call.isValid() && !onPhone; }
    void saveCall(const QList<RemoteCall> &left);
    void resend(const Callback<QVariant> &answered, const Callback<Fault> &failed) const;
    // Nobody waits for the answer any longer, or it can't come.
    void markUnanswered(const Fault &fault) const;
    static inline std::function<void(const PendingRequest &sent)> onUnanswered; // told of each such
    void discard() const;
    // Sent again, not begun anew.
    bool isSameRequest(const PendingRequest &other) const;
    // The call wasn't sent again since, and nobody has heard of it.
    bool isStillPending() const;
    bool isFoundOnServer() const { return foundAt.isValid(); }
    // Whether or not whoever sent it has heard.
    bool isProcessed() const { return isDone || isFoundOnServer(); }
    // The call arrived; who comes with it once more, or with an old copy, sends nothing. What was put aside was only
    // kept until somebody hears of it.
    void markDone() const;
    void markDoneUnreported() const;
    // What arrived unheard isn't forgotten for something else that is sent.
    void archive() const;
    // It went before something else for the same lines, which are settled with both.
    void archiveForSettledLines() const;
    // Meanwhile nobody follows it up in the background.
    std::shared_ptr<SealedStore::Claim> claim() const;
    bool isClaimed() const;

    // As long as a request may be held up on its way when its connection is gone.
    static std::chrono::seconds maxDeliveryTime;
    bool mayBeInTransit() const;
    // None of these rows is what is sent now. Of those that are there later it is one that no colleague made.
    PendingRequest excludingRows(const QVariantList &rows) const;
    QVariantList newRows(const QVariantList &rows) const;
    // What a phone has paid is in those rows once the hotel has looked at it. Before this one leaves there may be none
    // to look at, so that a refusal is no reason to stay.
    Callback<Fault> ignoreFaultBeforeSend(const Callback<> &list, const Callback<Fault> &failed) const;
    bool isCreatedByUser(const QVariant &row) const; // or doesn't say whose it is
    static QString creatorOf(const QVariant &row);
    // What was found doesn't say so, and a colleague may have done the same.
    QString unknownCreatorText() const;
    static inline std::function<void(const PendingRequest &sent)> onUnknownCreator; // told of each such

    // Why it isn't sent again; isOpen() tells it from other faults.
    Fault fault() const;
    static bool isPendingFault(const Fault &fault) { return fault.extendedData.contains("underway"); }
    // The same where another one waits for it: a newer copy of it, which would go in its place, or something else that
    // goes after it and may be the same, typed again.
    Fault faultForNewerCopy(const PendingRequest &newer) const;
    Fault faultForNextRequest(const PendingRequest &next) const;
    static bool isAboutEarlierRequest(const Fault &fault) { return fault.extendedData.value("isEarlier").toBool(); }
    static bool isDuplicate(const Fault &fault) { return fault.extendedData.value("isTypedAgain").toBool(); }
    // The earlier one did arrive, when another of its kind was to be sent, or the same typed again: by whoever sent it,
    // soon after it could be known. Later, or from somebody else, the same is another one.
    Fault alreadySentFault(const PendingRequest &next) const;
    // It was sent once more, as the user said, and changes what is owed.
    Fault resentFault() const;
    // For whoever pays what is owed: what got lost earlier is posted alone, and the rest is asked for.
    static Callback<Fault> offerResendOfEarlierOnly(const Callback<Fault> &told);
    // The hotel has what was to be sent, or the earlier one.
    static bool isAlreadySent(const Fault &fault) { return fault.extendedData.contains("arrived"); }
    // So the form in which it was typed again has nothing left to do.
    static bool isDuplicateAlreadySent(const Fault &fault) { return isAlreadySent(fault) && isDuplicate(fault); }
    // The hotel couldn't be asked whether it has it, nor was what goes after it sent.
    Fault unverifiedFault(const Fault &fault, bool isEarlier = false) const;
    // The hotel doesn't have it, and it can't arrive any more.
    static bool isSafeToResend(const Fault &fault) { return fault.extendedData.value("isLate").toBool(); }
    // Of a payment that the guest may confirm on the phone.
    static bool isPhonePayment(const Fault &fault) { return fault.extendedData.value("onPhone").toBool(); }
    // One fault for several things; what is said of all of them is said once.
    static Fault mergeFaults(const QList<Fault> &faults);
    // To whoever hears of a fault it brings a way to begin anew, which looks first.
    static Callback<Fault> withRetry(const Callback<Fault> &failed, const std::function<void()> &again);
    // What the hotel has refused, or never got.
    static bool isNotProcessed(const Fault &fault);
    // Nobody knows whether the hotel did it.
    static bool isOutcomeUnknown(const Fault &fault)
    {
        return isPendingFault(fault) || !(fault.isReadOnly || isNotProcessed(fault));
    }
    // The call was looked for, and the hotel doesn't have it.
    static Fault markNotReceived(Fault fault);
    // What had to be asked before wasn't answered.
    static Fault markNotSent(Fault fault);
};

// The moment of a posting, by the hotel's clock: two of a kind are told apart by it.
QDateTime newTimestamp();

// Where what this workstation keeps for the hotel is found, whoever works at it, or for one user.
QString hotelStorePath(const char *what);
QString userStorePath();
