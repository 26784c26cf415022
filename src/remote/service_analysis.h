#pragma once

#include "remote/envelope.h"
#include "remote/fault.h"

// Counts, times and logs the remote calls while the description that the program is started with (MIVO_DESCRIPTION)
// begins with "@". Passwords and tokens stay out of the log.
namespace ServiceAnalysis {

struct OperationVO
{
    QString endpoint, destination, operation;
    int count = 0;                    // calls and answers
    qint64 request = 0, response = 0; // bytes
    double average = 0;               // milliseconds, the last answers counting most
};

bool isDebuger();

void invokeHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size);
void resultHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size);
void faultHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size, const Fault &fault);

QList<OperationVO> operations();
void printTraffic();

// The arguments as they are logged.
QString argumentText(const RemotingMessage &call);

} // namespace ServiceAnalysis
