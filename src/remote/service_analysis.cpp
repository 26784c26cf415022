#include "remote/service_analysis.h"

#include "base/text/string_utils.h"

#include <QElapsedTimer>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLoggingCategory>
#include <QRegularExpression>

namespace ServiceAnalysis {

namespace {

Q_LOGGING_CATEGORY(log, "com.ostrel.ServiceAnalysis")

struct TotalCallStatistics
{
    qint64 request = 0, response = 0;
    QDateTime beginDate = QDateTime::currentDateTime();
    QMap<QString, OperationVO> operations;
    QHash<QString, QElapsedTimer> requestTimers; // by message id
};

TotalCallStatistics &statistics()
{
    static TotalCallStatistics statistics;
    return statistics;
}

OperationVO &statisticsOfOperation(const QString &endpoint, const RemotingMessage &call)
{
    auto &entry = statistics().operations[endpoint + u'?' + call.destination + u'#' + call.operation];
    entry.endpoint = endpoint;
    entry.destination = call.destination;
    entry.operation = call.operation;
    return entry;
}

// Matches the names of secret fields, and of methods with secret text arguments.
bool isSecret(const QString &name)
{
    static const QRegularExpression secretNamePattern(
        QStringLiteral("pass|pwd|token|secret|closeuser|paycode|unlock|userauthtemp|chargeown|"
                       "idno$|cardno$|certificatenum|cvv"),
        QRegularExpression::CaseInsensitiveOption);
    return secretNamePattern.match(name).hasMatch();
}

// `name` is the name of the value's field or, for an argument, of the method.
QJsonValue loggableValue(const QString &name, const QVariant &value)
{
    if (value.typeId() == QMetaType::QByteArray)
        return QStringLiteral("%1 bytes").arg(value.toByteArray().size());
    const bool isText = value.typeId() == QMetaType::QString; // Qt could convert it to a list or a number
    if (!isText && value.canConvert<QVariantList>()) {
        QJsonArray list;
        for (const auto &item : value.value<QVariantList>())
            list.append(loggableValue(name, item));
        return list;
    }
    if (value.typeId() == QMetaType::QVariantMap || RecordType::of(value.metaType())) {
        QJsonObject object;
        const auto map = toMap(value);
        for (auto field = map.begin(); field != map.end(); ++field)
            object.insert(field.key(), loggableValue(field.key(), *field));
        return object;
    }
    if (isSecret(name) && !value.toString().isEmpty())
        return QStringLiteral("***");
    if (!isText && value.canConvert<double>())
        return value.toDouble();
    return maskCardAndIdNumbers(value.toString());
}

void countReply(const char *event, const QString &endpoint, const RemotingMessage &call, qsizetype size,
                const QString &fault)
{
    statistics().response += size;
    auto &operation = statisticsOfOperation(endpoint, call);
    ++operation.count; // the request was also counted
    operation.response += size;
    Num elapsed; // stays unset if the request wasn't recorded
    const auto requestTimer = statistics().requestTimers.take(call.messageId);
    if (requestTimer.isValid()) {
        elapsed = double(requestTimer.elapsed());
        const bool isFirstReply = operation.average == 0;
        // Not an exact average: the latest reply counts as much as all earlier ones together.
        operation.average = isFirstReply ? elapsed.toDouble() : (operation.average + elapsed.toDouble()) / 2;
    }
    // "... request bytes ... response bytes ... time of this call ... average time ... count ..."
    qCDebug(log).noquote().nospace() << event << "  请求:" << operation.request << " 响应:" << operation.response
                                     << " messageId:" << call.messageId << " 本次耗时:"
                                     << (elapsed.hasValue() ? elapsed.toString() : QStringLiteral("NaN"))
                                     << " 平均耗时:" << operation.average << "统计:" << operation.count << fault;
}

} // namespace

bool isDebuger()
{
    // Despite its name, this variable contains no description. It only switches the debug mode on.
    static const bool isEnabled = qEnvironmentVariable("MIVO_DESCRIPTION").startsWith(u'@');
    return isEnabled;
}

// Records a request that is being sent.
void invokeHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size)
{
    if (!isDebuger())
        return;
    statistics().request += size;
    auto &operation = statisticsOfOperation(endpoint, call);
    ++operation.count;
    operation.request += size;
    statistics().requestTimers[call.messageId].start();
    // "sending, request bytes ... destination ... method ... arguments ..."
    qCDebug(log).noquote().nospace() << "发送  请求:" << operation.request << " messageId:" << call.messageId
                                     << "目录:" << call.destination << "方法:" << call.operation
                                     << "参数:" << argumentsTextForLog(call);
}

void resultHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size)
{
    const auto *const received = "接受数据";
    const QString noFault;
    if (isDebuger())
        countReply(received, endpoint, call, size, noFault);
}

void faultHandler(const QString &endpoint, const RemotingMessage &call, qsizetype size, const Fault &fault)
{
    const auto *const failed = "失败";
    if (isDebuger())
        countReply(failed, endpoint, call, size,
                   QStringLiteral(" fault:[%1] %2 , %3").arg(fault.faultCode, fault.faultString, fault.faultDetail));
}

QList<OperationVO> statisticsOfAllOperations() { return statistics().operations.values(); }

void printTraffic()
{
    qCDebug(log) << "操作统计"; // "statistics of the operations"
    for (const auto &operation : statisticsOfAllOperations())
        qCDebug(log).noquote().nospace() << operation.endpoint << '?' << operation.destination << '#'
                                         << operation.operation << " count:" << operation.count
                                         << " request:" << operation.request << " response:" << operation.response;
    qCDebug(log) << "处理中Token统计"; // "ids of the pending calls"
    for (const auto &id : statistics().requestTimers.keys())
        qCDebug(log).noquote() << id;
}

QString argumentsTextForLog(const RemotingMessage &call)
{
    // Arguments have no names. The name of the method says whether they are secret.
    const auto &nameForArguments = call.operation;
    const auto arguments = loggableValue(nameForArguments, call.body).toArray();
    return QString::fromUtf8(QJsonDocument(arguments).toJson(QJsonDocument::Compact));
}

} // namespace ServiceAnalysis
