#pragma once

#include "base/callback.h"
#include "base/value.h"

#include <QStringList>
#include <QVariantMap>

// What is known about a request that must not be processed twice, such as a payment.
struct RequestState
{
    QStringList pendingSubjects;     // the records that the pending requests change, such as "stay 123"
    bool isSafeToResend = false;     // the request hasn't reached the server, and can't reach it any more
    bool isPhonePayment = false;     // the guest pays on the phone
    bool isEarlierRequest = false;   // the fault is about an earlier request for the same record
    bool isDuplicate = false;        // the request has the same content as the earlier one
    bool isNotReceived = false;      // the server certainly hasn't processed the request
    bool isAlreadyProcessed = false; // the server already has this request, or an earlier one for the same record
    Num createdRecordId;             // record that the server has created for the request, if known
};

// Why a remote call or the HTTP login failed.
struct Fault
{
    // Creates a fault for a request that the program itself refuses because of the hotel's rules.
    static Fault createLocalBusinessFault(const QString &reason);

    enum Kind {
        NoSession,             // the call wasn't executed, because the session has ended or was lost
        TimedOut,              // sent, but no reply arrived in time
        Transport,             // the server wasn't reached, or its reply was incomplete or unreadable
        UnexpectedServerError, // an unexpected error in the server's software
        Business               // the server refused the request because of the hotel's rules
    };

    Kind kind = Transport;
    QString faultCode;
    QString faultString;
    QString faultDetail;
    QVariantMap extendedData;
    RequestState requestState;
    QString messageId;
    QString destination;
    QString operation;
    bool hasActionOnlyReadData = false; // neither this call nor earlier calls of the same action change data
    // Tries again. If the request must not be executed twice, only checks whether the server has it.
    Callback<> retry;
    // Set if this request must wait for an earlier one that was lost. Resends the earlier request first, then this one.
    Callback<> resendEarlierRequestAndRetry;
    // Resends the earlier request, but not this one.
    Callback<> resendEarlierRequest;
    // The user has already been informed of this fault, so no other message is needed.
    bool isUserInformed = false;

    // Whether the text is a notice for the user, not a technical error.
    bool isNotice() const;
    bool isSessionLost() const { return faultDetail == QLatin1String("SESSION_INVALID"); }
    // Whether the request may have been executed although its reply is missing.
    bool isReplyLost() const;
};

// Returns the message for a fault of the connection, such as a timeout. Returns an empty text for other fault codes.
QString connectionFaultText(const QString &faultCode);
QString faultText(const Fault &fault);
