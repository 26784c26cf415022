#include "base/callback.h"

#include <QDebug>
#include <optional>

namespace {

std::function<void(const QString &)> &uncaughtErrorHandler()
{
    static std::function<void(const QString &)> handler;
    return handler;
}

} // namespace

void reportUncaughtError(const QString &error)
{
    if (uncaughtErrorHandler())
        uncaughtErrorHandler()(error);
    else
        qCritical().noquote() << "uncaught error:" << error;
}

void setUncaughtErrorHandler(std::function<void(const QString &)> handler)
{
    uncaughtErrorHandler() = std::move(handler);
}

void runCatchingErrors(const std::function<void()> &handler)
{
    try {
        handler();
    } catch (const std::exception &error) {
        reportUncaughtError(QString::fromUtf8(error.what()));
    } catch (...) {
        reportUncaughtError(QStringLiteral("unknown error"));
    }
}

void CallbackBase::call(const void *const *arguments) const
{
    if (!*this)
        return;
    // The function may destroy this callback while it runs. This copy of the pointer keeps the function alive.
    const auto keptFunction = function;
    // The function acts for the key press or click that created this callback, unless a newer one is calling it.
    std::optional<UserActionScope> scope;
    if (originUserAction.isNewerThan(UserActionId::current()))
        scope.emplace(originUserAction);
    runCatchingErrors([&] { keptFunction->call(arguments); });
}
