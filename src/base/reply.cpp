#include "base/reply.h"

#include <QDebug>
#include <optional>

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

template <class F>
static void guard(const F &handler)
{
    try {
        handler();
    } catch (const std::exception &error) {
        report(QString::fromUtf8(error.what()));
    } catch (...) {
        report(QStringLiteral("unknown error"));
    }
}

void guarded(const std::function<void()> &handler) { guard(handler); }

void AnyReply::call(const void *const *arguments) const
{
    if (!*this)
        return;
    // What is called may drop this reply.
    const auto held = function;
    std::optional<Following> pressed;
    if (occasion.isAfter(Occasion::now()))
        pressed.emplace(occasion);
    guard([&] { held->call(arguments); });
}
