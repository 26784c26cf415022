#pragma once

#include "remote/envelope.h"
#include "remote/fault.h"

// Counts and logs remote calls, and measures how long they take. It is enabled if the environment variable
// MIVO_DESCRIPTION begins with "@". Passwords and tokens aren't logged.
namespace ServiceAnalysis {

struct OperationVO
{
    QString endpoint, destination, operation;
    int count = 0;                    // number of calls plus number of replies
    qint64 request = 0, response = 0; // bytes
    double average = 0;               // milliseconds, weighted towards the latest replies
};

bool isDebuger();

// To be called when a request is sent, and when its result or a fault arrives.
void invokeHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size);
void resultHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size);
void faultHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size, const Fault &fault);

QList<OperationVO> statisticsOfAllOperations();
void printTraffic();

// Returns the arguments as JSON for the log, without passwords and other secrets.
QString argumentsTextForLog(const RemotingMessage &call);

} // namespace ServiceAnalysis
