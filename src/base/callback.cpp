#include "base/callback.h"

#include <QDebug>
#include <optional>

namespace {

std::function<void(const QString &)> &uncaughtErrorHandler()
{
    static std::function<void(const QString &)> handler;
    return handler;
}

void report(const QString &error)
{
    if (uncaughtErrorHandler())
        uncaughtErrorHandler()(error);
    else
        qCritical().noquote() << "uncaught error:" << error;
}

} // namespace

void setUncaughtErrorHandler(std::function<void(const QString &)> handler)
{
    uncaughtErrorHandler() = std::move(handler);
}

template <class F>
static void catchErrors(const F &handler)
{
    try {
        handler();
    } catch (const std::exception &error) {
        report(QString::fromUtf8(error.what()));
    } catch (...) {
        report(QStringLiteral("unknown error"));
    }
}

void runCatchingErrors(const std::function<void()> &handler) { catchErrors(handler); }

void AnyCallback::call(const void *const *arguments) const
{
    if (!*this)
        return;
    // Keeps the function alive, because it may destroy this callback while it runs.
    const auto held = function;
    std::optional<UserActionScope> scope;
    if (userAction.isAfter(UserAction::current()))
        scope.emplace(userAction);
    catchErrors([&] { held->call(arguments); });
}
