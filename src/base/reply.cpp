#include "base/reply.h"

#include <QDebug>

namespace {

std::function<void(const QString &)> &uncaught()
{
    static std::function<void(const QString &)> handler;
    return handler;
}

void report(const QString &error)
{
    if (uncaught())
        uncaught()(error);
    else
        qCritical().noquote() << "uncaught error:" << error;
}

} // namespace

void setUncaughtErrorHandler(std::function<void(const QString &)> handler) { uncaught() = std::move(handler); }

void guarded(const std::function<void()> &handler)
{
    try {
        handler();
    } catch (const std::exception &error) {
        report(QString::fromUtf8(error.what()));
    } catch (...) {
        report(QStringLiteral("unknown error"));
    }
}
