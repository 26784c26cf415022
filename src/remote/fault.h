#pragma once

#include "base/callback.h"

#include <QVariantMap>

// Why a remote call or the HTTP login did not succeed.
struct Fault
{
    // What the program refuses by the hotel's rules.
    static Fault businessFault(const QString &why);

    enum Kind {
        NoSession, // nothing was done: there is no valid session
        TimedOut,  // sent, but no answer came in time
        Transport, // the server was not reached, or its answer was cut off or unreadable
        Server,    // the server's messaging or program failed
        Business   // the hotel's rules say no
    };

    Kind kind = Transport;
    QString faultCode;
    QString faultString;
    QString faultDetail;
    QVariantMap extendedData;
    QString messageId;
    QString destination;
    QString operation;
    bool isReadOnly = false; // and nothing was changed
    // Looks for what was sent, and sends it once more where it can't arrive any longer.
    Callback<> retry;
    // Sends as it was kept what got lost earlier and stands in the way, and then does the same.
    Callback<> resendEarlierAndRetry;
    // Only sends it, and tells of it.
    Callback<> resendEarlier;
    // The user knows of it, and what is shown is read again.
    bool isReported = false;

    // The server no longer knows the session, whichever call was told so.
    bool isSessionLost() const { return faultDetail == QLatin1String("SESSION_INVALID"); }
    // What was asked may be done all the same, as the fault's text says.
    bool isReplyLost() const;
};

// The user's words for a fault of the connection; empty for the codes of other faults.
QString connectionFaultText(const QString &faultCode);
// What a message box says of a fault.
QString faultText(const Fault &fault);
